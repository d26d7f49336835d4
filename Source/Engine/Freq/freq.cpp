#include "Engine/Freq/freq.h"

#include <algorithm>

ErrorCode GFreq_Frequencies::SetSize(uint32_t size)
{
    GFreq_Frequencies::Free();
    return GLog_Guard([&]() -> ErrorCode {
        m_pages.resize((uint64_t{size} + PageSize - 1) / PageSize);
        m_size = size;
        return 0;
    });
}

void GFreq_Frequencies::Free()
{
    m_pages.clear();
    m_size.reset();
}

ErrorCode GFreq_Frequencies::Check(uint32_t value) const
{
    if (!m_size) return GLOG_FAIL(ERROR_NOT_INITIALIZED);
    return value < *m_size ? 0 : GLOG_FAIL(ERROR_INDEX_OUT_OF_RANGE);
}

ErrorCode GFreq_Frequencies::GetCount(uint32_t value, uint32_t& count) const
{
    GLOG_TRY(Check(value));
    const auto& page = m_pages[value >> PageBits];
    count = page ? page[value & (PageSize - 1)] : 0;
    return 0;
}

ErrorCode GFreq_Frequencies::SetCount(uint32_t value, uint32_t count)
{
    uint32_t* place = nullptr;
    GLOG_TRY(Find(value, place));
    *place = count;
    return 0;
}

ErrorCode GFreq_Frequencies::Increment(uint32_t value)
{
    uint32_t* place = nullptr;
    GLOG_TRY(Find(value, place));
    ++*place;
    return 0;
}

ErrorCode GFreq_Frequencies::Reset()
{
    if (!m_size) return GLOG_FAIL(ERROR_NOT_INITIALIZED);
    for (const auto& page : m_pages)
        if (page) std::fill_n(page.get(), PageSize, 0u);
    return 0;
}

ErrorCode GFreq_Frequencies::ForEach(Visitor visit) const
{
    if (!m_size) return GLOG_FAIL(ERROR_NOT_INITIALIZED);
    bool stop = false;
    for (uint32_t value = 0; value < *m_size && !stop; ++value) {
        uint32_t count = 0;
        GLOG_TRY(GFreq_Frequencies::GetCount(value, count)); // not a derived class's, which may refuse
        GLOG_TRY(visit(value, count, stop));
    }
    return 0;
}

ErrorCode GFreq_Frequencies::Find(uint32_t value, uint32_t*& count)
{
    GLOG_TRY(Check(value));
    auto& page = m_pages[value >> PageBits];
    if (!page)
        GLOG_TRY(GLog_Guard([&]() -> ErrorCode {
            page = std::make_unique<uint32_t[]>(PageSize);
            return 0;
        }));
    count = &page[value & (PageSize - 1)];
    return 0;
}
