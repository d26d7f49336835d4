#pragma once

// An extension for Cell Information: a shared library that the setting CellInfo names. For each command it is loaded,
// told about the current cell in the order below, run, and let go. Only Run must be there. Each function answers 0, or
// another number, which ends the command. Texts are UTF-8 and lent for the time of the call. Languages count from 1,
// English, to 12 (Packages/Lang/lang.h).

#ifdef __cplusplus
extern "C" {
#endif

int SetUserData(const char* text); // the setting CellInfoUserData
int SetApplicationLanguage(int language);
int SetVersion(const char* version); // of this interface: "1"
int SetTableLanguage(int language);
int SetCategory(const char* category);
int SetSource(const char* author);
int SetTableName(const char* path);
int SetDimensionItem(const char* dimension, const char* code, const char* label); // once for each dimension
int Run(void);

#ifdef __cplusplus
}
#endif
