#pragma once

#include "Platform/Base/error.h"

#include <string>

// Reads a list that people make with other programs, whole and without a byte order mark. Valid UTF-8 with letters
// outside ASCII comes in code page 1252, and `wasUtf8` says so; any other file comes as it is. ERROR_FAILED, with a
// message that names the line, for a letter that the code page lacks.
ErrorCode GLnfile_ReadList(const std::string& path, std::string& text, bool& wasUtf8);
