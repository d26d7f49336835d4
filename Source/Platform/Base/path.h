#pragma once

#include "Platform/Base/text.h"

#include <string>
#include <string_view>

// Paths are the operating system's own bytes with "/" between folders; they are never squeezed through a code page.
// A text is made of one only where people or stored files need it.
namespace Path {

// "data/new/" of "data/new/table.qvt"; empty for a bare name.
std::string_view Folder(std::string_view path);
// "table.qvt" of "data/new/table.qvt"
std::string_view Name(std::string_view path);
// With exactly one "/" between; without a folder the name alone, and an absolute name stands for itself.
std::string Join(std::string_view folder, std::string_view name);
// Absolute, without "." and "..", and without a "/" at the end. Nothing needs to exist. Links are not followed,
// but for one that stands before "..".
std::string Full(std::string_view path);

// Ends without "/". The folder of the running program, with its language modules and help.
const std::string& ProgramFolder();
// The user's own folders, closed to others and made at the first use; empty when that is impossible.
std::string SettingsFolder();
std::string StateFolder();   // logs and what the program remembers
std::string RuntimeFolder(); // sockets and locks: gone after the session
std::string TemporaryFolder();
std::string SystemTemporaryFolder(); // of all users, in which that one is made
// Where TEMP or TMP wants files that are not kept; empty when neither is set. Others may see what lies there.
std::string NamedTemporaryFolder();

// For titles, messages and lists.
CString Shown(std::string_view path);

// A path that stands inside a stored file, written by any system: in code page 1252, with "\" or "/", in any letter
// case. Relative ones start at the folder. The answer is the path of what exists, an exact name first; where nothing
// does, the exact path.
std::string FromStored(std::string_view folder, std::string_view stored);
// The path as other systems that read the stored file understand it.
CString ToStored(std::string_view path);

} // namespace Path
