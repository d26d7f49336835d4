#pragma once

#include "Packages/Blddef/blddef.h"

// Record layouts (.qvs): which field stands where in a record, and the fields that are made of them. See
// Docs/record-files.md.

// Gives the definition its fields anew: from its layout file or, without one, from its driver and the file of records.
// Missing values that a layout names are added to the definition's table. A layout that fails leaves the fields of the
// lines before, and the definition has no layout file any more.
ErrorCode GLdqvs_LoadRecordLayout(GBlddef_Definition& definition);
// Replaces the file whole or not at all. It is the definition's layout file afterwards.
ErrorCode GLdqvs_WriteFile(GBlddef_Definition& definition, const std::string& path);

// "AutoCRLF", "AutoLF", "AutoCR", or a length of 1 to 65534 (ERROR_FAILED below, 5936 above).
ErrorCode GLdqvs_ParseRecLen(const CString& text, GBlddef_Input& input);
// ERROR_FAILED when the driver tells the records.
ErrorCode GLdqvs_WriteRecLen(const GBlddef_Input& input, CString& text);
