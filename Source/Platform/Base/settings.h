#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Values kept in a settings file: sections in square brackets, lines of a key, "=" and a value. Reads give what is in
// the file now, also when another program changed it; changes stay in memory until Flush writes them in one go, into
// the file as it is then, with every other line and their order kept. The program calls Flush when it is idle and at
// its end. An empty path is a file without values that keeps nothing.
namespace Settings {

// The default for a value that is missing. A text may have several lines (ended by a line feed).
CString Get(std::string_view path, std::string_view section, std::string_view key, std::string_view defaultValue = {});
// The digits that the value begins with.
int32_t GetInt(std::string_view path, std::string_view section, std::string_view key, int32_t defaultValue);
bool Has(std::string_view path, std::string_view section, std::string_view key);

// Refused as invalid (EINVAL): names that would not read back, such as a key with "=" or a line end.
SystemError Set(std::string_view path, std::string_view section, std::string_view key, std::string_view value);
void Remove(std::string_view path, std::string_view section, std::string_view key);

// Writes every changed file; the first failure is the answer. What could not be written is kept for the next time.
SystemError Flush();
SystemError Flush(std::string_view path); // that one alone
// Whether something was changed since Flush last tried.
bool HasNewChanges();

// The same kind of file for facts about the system: first that of the user, "system.ini" in Path::SettingsFolder, then
// that of all users, "/etc/tabvue/system.ini".
bool FindSystem(std::string_view section, std::string_view key, CString& value);
bool HasSystemSection(std::string_view section);

// How the user writes numbers and lists: [Intl] sDecimal, sThousand and sList of the system's settings, else by the
// locale. The default for other keys.
CString GetRegional(std::string_view key, std::string_view defaultValue);

} // namespace Settings
