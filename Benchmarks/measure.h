#pragma once

#include "Platform/Base/error.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>

// What the benchmarks of the engine share.

inline void Must(ErrorCode code)
{
    if (code == 0) return;
    std::printf("the engine answers %u\n", code);
    std::exit(1);
}

template <class Work>
double Time(Work&& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}
