#pragma once

#include "Platform/Base/codes.h"

// An error number of the operating system (errno), 0 for success: what Platform/Base answers. The packages above turn
// it into codes, each into those that its callers expect.
using SystemError = int;

// What the program throws besides an error code. Exceptions end at the edge that a caller sees (GLog_Guard), which
// turns them into codes.
class CException
{
public:
    virtual ~CException() = default;
};

class CMemoryException : public CException
{
};

class CNotSupportedException : public CException
{
};

// The user cancelled, or has already been told.
class CUserException : public CException
{
};

class CFileException : public CException
{
public:
    enum Cause
    {
        none,
        genericException,
        fileNotFound,
        badPath,
        tooManyOpenFiles,
        accessDenied,
        invalidFile,
        removeCurrentDir,
        directoryFull,
        badSeek,
        hardIO,
        sharingViolation,
        lockViolation,
        diskFull,
        endOfFile
    };

    explicit CFileException(int cause) : m_cause(cause) {}

    // The cause that fits an error number of the operating system.
    static int CauseOf(SystemError error);

    int m_cause;
};
