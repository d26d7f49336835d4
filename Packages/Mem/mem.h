#pragma once

#include "Platform/Base/error.h"

#include <cstddef>
#include <type_traits>

// Plain blocks of memory for buffers and cells, whose size only a file or a table knows. Every size is in bytes; an
// allocation that fails is logged and answered with 6080. The variable that is passed owns the block, and is null when
// it holds none. Objects with a constructor never live here.

[[nodiscard]] ErrorCode GMem_Allocate(size_t size, void*& block);
[[nodiscard]] ErrorCode GMem_AllocateZeroed(size_t size, void*& block);
[[nodiscard]] ErrorCode GMem_Calloc(size_t count, size_t size, void*& block);
// Keeps the contents up to the smaller size. On failure the old block stays, whole.
[[nodiscard]] ErrorCode GMem_Reallocate(size_t size, void*& block);
// Harmless for a null variable, which every block's variable is afterwards.
ErrorCode GMem_Free(void*& block);
ErrorCode GMem_FreeIfSet(void*& block);

// The ranges must not overlap.
ErrorCode GMem_Copy(void* destination, const void* source, size_t count);
// Only the low 8 bits of the value count.
ErrorCode GMem_Fill(void* destination, int value, size_t count);

// The same for variables that know what they point to.
template <class T>
concept GMem_Plain = std::is_trivially_copyable_v<T> && !std::is_void_v<T>;

template <GMem_Plain T, class Call>
ErrorCode PMem_WithVoid(T*& block, Call&& call)
{
    void* plain = block;
    const ErrorCode code = call(plain);
    block = static_cast<T*>(plain);
    return code;
}
template <GMem_Plain T>
[[nodiscard]] ErrorCode GMem_Allocate(size_t size, T*& block)
{
    return PMem_WithVoid(block, [=](void*& plain) { return GMem_Allocate(size, plain); });
}
template <GMem_Plain T>
[[nodiscard]] ErrorCode GMem_AllocateZeroed(size_t size, T*& block)
{
    return PMem_WithVoid(block, [=](void*& plain) { return GMem_AllocateZeroed(size, plain); });
}
template <GMem_Plain T>
[[nodiscard]] ErrorCode GMem_Calloc(size_t count, size_t size, T*& block)
{
    return PMem_WithVoid(block, [=](void*& plain) { return GMem_Calloc(count, size, plain); });
}
template <GMem_Plain T>
[[nodiscard]] ErrorCode GMem_Reallocate(size_t size, T*& block)
{
    return PMem_WithVoid(block, [=](void*& plain) { return GMem_Reallocate(size, plain); });
}
template <GMem_Plain T>
ErrorCode GMem_Free(T*& block)
{
    return PMem_WithVoid(block, [](void*& plain) { return GMem_Free(plain); });
}
template <GMem_Plain T>
ErrorCode GMem_FreeIfSet(T*& block)
{
    return PMem_WithVoid(block, [](void*& plain) { return GMem_FreeIfSet(plain); });
}
