#pragma once

#include <functional>
#include <memory>

// Calls a function from the event loop whenever a descriptor (a socket, a pipe) has something to read.
class CReadWatch
{
public:
    CReadWatch();
    ~CReadWatch();
    void Start(int descriptor, std::function<void()> ready);
    void Stop();

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};
