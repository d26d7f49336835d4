#pragma once

#include "Platform/Log/log.h"

#include <utility>

// One object on the heap, with failures as codes: ERROR_OUT_OF_MEMORY without memory, or what its constructor throws.
template <class T, class... Arguments>
ErrorCode GUtil_New(T*& object, Arguments&&... arguments)
{
    object = nullptr;
    return GLog_Guard([&]() -> ErrorCode {
        object = new T(std::forward<Arguments>(arguments)...);
        return 0;
    });
}

template <class T>
ErrorCode GUtil_Delete(T*& object)
{
    delete std::exchange(object, nullptr);
    return 0;
}
