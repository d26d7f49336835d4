#pragma once

// While one lives, the n-th allocation of this thread from now on fails, and no other.
class FailingMemory
{
public:
    explicit FailingMemory(int nth);
    ~FailingMemory();
    FailingMemory(const FailingMemory&) = delete;
};
