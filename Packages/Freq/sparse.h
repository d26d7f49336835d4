#pragma once

#include "Packages/Freq/freq.h"

// Numbers, from the first to the last, and again after each rewind.
class GFreq_ValueSource
{
public:
    virtual ~GFreq_ValueSource() = default;
    virtual ErrorCode Next(uint32_t& value, bool& end) = 0; // with the end comes no value
    virtual ErrorCode Rewind() = 0;
};

// Counts those numbers alone that a source has named: ERROR_CODE_IS_NO_ITEM for the others, ERROR_NOT_INITIALIZED
// before Build.
class GFreq_SparseFrequencies
{
public:
    // ERROR_FAILED for a source that names other numbers the second time.
    ErrorCode Build(GFreq_ValueSource& source);
    ErrorCode GetCount(uint32_t value, uint32_t& count) const;
    ErrorCode SetCount(uint32_t value, uint32_t count);
    ErrorCode Increment(uint32_t value);
    ErrorCode Reset();
    ErrorCode ForEach(GFreq_Frequencies::Visitor visit) const; // upwards

private:
    ErrorCode CheckPresent(uint32_t value) const;

    bool m_built = false;
    std::vector<bool> m_present;
    GFreq_Frequencies m_counts;
};
