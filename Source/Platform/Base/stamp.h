#pragma once

#include "Platform/Base/error.h"

#include <cstdint>
#include <string>

// For those who keep what they have read from a file: between these two moments it became what it is, under this name.
// They differ where it was renamed, or copied with its date. Nanoseconds since 1970.
struct FileStamp
{
    int64_t earliest = 0;
    int64_t latest = 0;
    int64_t size = 0; // a file that is being emptied has its new size before its new time
};
// Links are followed. EISDIR for whatever is no ordinary file.
[[nodiscard]] SystemError GetFileStamp(const std::string& path, FileStamp& stamp);
