#pragma once

#include "Platform/Base/text.h"

#include <string>

// How a definition file, the holder, names other files. An empty path stays empty both ways.

// The file that is meant, see Path::FromStored: a relative path starts in the holder's folder.
std::string GLinef_ResolvePath(const std::string& holder, const CString& stored);
// The bare name of a file beside the holder, the whole path of any other.
CString GLinef_StorePath(const std::string& holder, const std::string& path);
