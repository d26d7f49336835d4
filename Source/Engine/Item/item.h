#pragma once

#include "Platform/Log/log.h"

#include <cstdint>
#include <vector>

// A set of item numbers of one dimension, one bit a number, walked in ascending order.
class GItem_Set
{
public:
    void Add(uint32_t item);
    // ERROR_INDEX_OUT_OF_RANGE for a number above every one that was ever added.
    ErrorCode Remove(uint32_t item);
    void Clear() { m_members.assign(m_members.size(), false); }
    uint32_t GetCount() const;
    bool Contains(uint32_t item) const { return item < m_members.size() && m_members[item]; }

    // Calls visit(item, stop) → ErrorCode for each member until it sets stop or fails.
    template <class Visit>
    ErrorCode ForEach(Visit&& visit) const
    {
        bool stop = false;
        for (uint32_t item = 0; item < m_members.size() && !stop; ++item)
            if (m_members[item]) GLOG_TRY(visit(item, stop));
        return 0;
    }

private:
    std::vector<bool> m_members;
};
