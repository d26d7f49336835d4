#pragma once

#include "Platform/Base/error.h"
#include "Platform/Log/log.h"

#include <cerrno>
#include <string>

// The code of a system error as file objects answer it: ERROR_FILE_NOT_FOUND no such file, ERROR_FILE_EXISTS the file
// exists, ERROR_ACCESS_DENIED access denied, ERROR_DISK_FULL the disk is full, …; logged with the caller's place. 0
// stays 0.
inline ErrorCode GFile_ErrorToCode(SystemError error, const GLog_Place& place = GLog_Place::current())
{
    if (error == EEXIST) return GLog_LogError(ERROR_FILE_EXISTS, place);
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
    bool IsReadOnlyOpen() const { return IsReadable() && !IsWritable(); }
};
