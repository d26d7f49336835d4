#pragma once

#include "Include/ptr.h"

// Up to two numbers that may describe an array, each of them set or not. Every array carries such an object and hands
// it out; no operation consults it.
class GArray_Constraints : public GPtr_Object
{
public:
    // The flags of the values that are set.
    static constexpr uint32_t FirstValue = 2;
    static constexpr uint32_t SecondValue = 4;

    // 5012: constraints are shared, never copied.
    virtual ErrorCode Copy(GArray_Constraints*& copy) const = 0;
    virtual ErrorCode GetFlags(uint32_t& flags) const = 0;
    // 5505 for a value that is not set.
    virtual ErrorCode GetFirstValue(int32_t& value) const = 0;
    virtual ErrorCode GetSecondValue(int32_t& value) const = 0;

protected:
    GArray_Constraints() = default;
};

// What an array has from the start: neither value is set.
class PArray_Constraints : public GArray_Constraints
{
public:
    ErrorCode Copy(GArray_Constraints*& copy) const override;
    ErrorCode GetFlags(uint32_t& flags) const override;
    ErrorCode GetFirstValue(int32_t& value) const override;
    ErrorCode GetSecondValue(int32_t& value) const override;

private:
    int32_t m_first = 0;
    int32_t m_second = 0;
    uint32_t m_flags = 0;
};
