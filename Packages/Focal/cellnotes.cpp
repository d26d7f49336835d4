#include "Packages/Focal/cells.h"

#include "Packages/Log/log.h"

#include <algorithm>

ErrorCode GFocal_CellFootnotes::Reset(GFocal_Handle table, size_t cellCount)
{
    return GLog_Guard([&]() -> ErrorCode {
        m_entries.assign(cellCount, 0);
        m_numbers.clear();
        m_table = table;
        return 0;
    });
}

void GFocal_CellFootnotes::Clear()
{
    std::ranges::fill(m_entries, 0);
    m_numbers.clear();
}

ErrorCode GFocal_CellFootnotes::Set(size_t cell, std::span<const uint8_t> numbers)
{
    if (cell >= m_entries.size() || numbers.size() > MostNumbers) return GLOG_FAIL(5000);
    m_entries[cell] = numbers.empty() ? 0 : static_cast<uint32_t>(m_numbers.size() << 4 | numbers.size());
    m_numbers.insert(m_numbers.end(), numbers.begin(), numbers.end());
    return 0;
}

std::span<const uint8_t> GFocal_CellFootnotes::Get(size_t cell) const
{
    if (cell >= m_entries.size()) return {};
    return std::span(m_numbers).subspan(m_entries[cell] >> 4, m_entries[cell] & 15);
}
