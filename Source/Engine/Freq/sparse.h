#pragma once

#include "Engine/Freq/freq.h"

// Numbers, from the first to the last, and again after each rewind.
class GFreq_ValueSource
{
public:
    virtual ~GFreq_ValueSource() = default;
    virtual ErrorCode Next(uint32_t& value, bool& end) = 0; // with the end comes no value
    virtual ErrorCode Rewind() = 0;
};

// Counts those numbers alone that a source has named: ERROR_CODE_IS_NO_ITEM for the others, ERROR_NOT_INITIALIZED
// before Build and after Free, ERROR_NOT_SUPPORTED for SetSize.
class GFreq_SparseFrequencies : public GFreq_Frequencies
{
public:
    // ERROR_FAILED for a source that names other numbers the second time.
    ErrorCode Build(GFreq_ValueSource& source);

    ErrorCode SetSize(uint32_t) override { return GLOG_FAIL(ERROR_NOT_SUPPORTED); }
    void Free() override { m_built = false; }
    ErrorCode GetCount(uint32_t value, uint32_t& count) const override;
    ErrorCode SetCount(uint32_t value, uint32_t count) override;
    ErrorCode Increment(uint32_t value) override;
    ErrorCode Reset() override;
    ErrorCode ForEach(Visitor visit) const override; // upwards

private:
    ErrorCode CheckPresent(uint32_t value) const;

    bool m_built = false;
    std::vector<bool> m_present;
};
