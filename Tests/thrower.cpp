#include "Platform/Base/error.h"

// What an extension of the program may do to it.
extern "C" void ThrowCode(ErrorCode code)
{
    throw code;
}

extern "C" void ThrowFileException(int cause)
{
    throw CFileException(cause);
}
