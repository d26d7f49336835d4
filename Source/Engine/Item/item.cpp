#include "Engine/Item/item.h"

#include <algorithm>

void GItem_Set::Add(uint32_t item)
{
    if (item >= m_members.size()) m_members.resize(size_t{item} + 1);
    m_members[item] = true;
}

ErrorCode GItem_Set::Remove(uint32_t item)
{
    if (item >= m_members.size()) return GLOG_FAIL(ERROR_INDEX_OUT_OF_RANGE);
    m_members[item] = false;
    return 0;
}

uint32_t GItem_Set::GetCount() const
{
    return static_cast<uint32_t>(std::ranges::count(m_members, true));
}
