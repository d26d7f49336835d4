#include "Platform/Base/stamp.h"

#include <algorithm>
#include <cerrno>
#include <sys/stat.h>

static int64_t Nanoseconds(const timespec& time)
{
    constexpr int64_t Billion = 1'000'000'000, MostSeconds = INT64_MAX / Billion - 1;
    return std::clamp<int64_t>(time.tv_sec, 0, MostSeconds) * Billion + time.tv_nsec;
}

SystemError GetFileStamp(const std::string& path, FileStamp& stamp)
{
    struct stat status = {};
    if (stat(path.c_str(), &status) != 0) return errno;
    if (!S_ISREG(status.st_mode)) return EISDIR;
    const int64_t written = Nanoseconds(status.st_mtim), changed = Nanoseconds(status.st_ctim);
    stamp = {std::min(written, changed), std::max(written, changed), status.st_size};
    return 0;
}
