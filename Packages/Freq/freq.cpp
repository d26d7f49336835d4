#include "Packages/Freq/freq.h"

#include <algorithm>

void GFreq_Frequencies::SetSize(uint32_t size)
{
    m_pages.clear();
    m_pages.resize((uint64_t{size} + PageSize - 1) / PageSize);
    m_size = size;
}

ErrorCode GFreq_Frequencies::GetCount(uint32_t value, uint32_t& count) const
{
    if (value >= m_size) return GLOG_FAIL(ERROR_INDEX_OUT_OF_RANGE);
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

void GFreq_Frequencies::Reset()
{
    for (const auto& page : m_pages)
        if (page) std::fill_n(page.get(), PageSize, 0u);
}

ErrorCode GFreq_Frequencies::ForEach(Visitor visit) const
{
    bool stop = false;
    for (uint32_t value = 0; value < m_size && !stop; ++value) {
        uint32_t count = 0;
        GLOG_TRY(GetCount(value, count));
        GLOG_TRY(visit(value, count, stop));
    }
    return 0;
}

ErrorCode GFreq_Frequencies::Find(uint32_t value, uint32_t*& count)
{
    if (value >= m_size) return GLOG_FAIL(ERROR_INDEX_OUT_OF_RANGE);
    auto& page = m_pages[value >> PageBits];
    if (!page)
        GLOG_TRY(GLog_Guard([&]() -> ErrorCode {
            page = std::make_unique<uint32_t[]>(PageSize);
            return 0;
        }));
    count = &page[value & (PageSize - 1)];
    return 0;
}
