#pragma once

#include "Platform/Base/error.h"

#include <string>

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
