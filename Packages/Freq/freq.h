#pragma once

#include "Include/function.h"
#include "Packages/Log/log.h"

#include <cstdint>
#include <memory>
#include <vector>

// How often each of the numbers 0 to size - 1 occurs. Counts live in pages that are made at the first write, so that a
// wide range with few numbers in it costs little. ERROR_INDEX_OUT_OF_RANGE for a number past the range.
class GFreq_Frequencies
{
public:
    using Visitor = FunctionRef<ErrorCode(uint32_t value, uint32_t count, bool& stop)>;

    void SetSize(uint32_t size); // every count is 0 again
    uint32_t GetSize() const { return m_size; }
    ErrorCode GetCount(uint32_t value, uint32_t& count) const;
    ErrorCode SetCount(uint32_t value, uint32_t count);
    ErrorCode Increment(uint32_t value);
    void Reset(); // counts are 0, pages stay
    ErrorCode ForEach(Visitor visit) const;

private:
    static constexpr uint32_t PageBits = 13;
    static constexpr uint32_t PageSize = 1 << PageBits;

    ErrorCode Find(uint32_t value, uint32_t*& count);

    uint32_t m_size = 0;
    std::vector<std::unique_ptr<uint32_t[]>> m_pages;
};
