#pragma once

#include "Packages/Log/log.h"
#include "Platform/Base/error.h"

#include <cerrno>
#include <string>

// The code of a system error as file objects answer it: 5026 no such file, 5010 the file exists, 5017 access denied,
// 5024 the disk is full, …; logged with the caller's place. 0 stays 0.
inline ErrorCode GFile_ErrorToCode(SystemError error, const GLog_Place& place = GLog_Place::current())
{
    if (error == EEXIST) return GLog_LogError(5010, place);
    return error == 0 ? 0 : GLog_FileExceptionToCode(CFileException(CFileException::CauseOf(error)), place);
}

// What all file objects of the system have in common.
class GFile_Object
{
public:
    virtual ~GFile_Object() = default;

    virtual ErrorCode Delete() = 0; // removes the file and closes the object
    virtual ErrorCode Close() = 0;
    virtual ErrorCode Flush() = 0; // writes what is held back
    virtual ErrorCode GetFileName(std::string& path) const = 0;
    virtual bool IsOpen() const = 0;
    virtual bool IsReadable() const = 0;
    virtual bool IsWritable() const = 0;
};
