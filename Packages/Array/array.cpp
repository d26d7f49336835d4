#include "Packages/Array/array.h"

ErrorCode PArray_Constraints::Copy(GArray_Constraints*& copy) const
{
    copy = nullptr;
    return GLOG_FAIL(5012);
}

ErrorCode PArray_Constraints::GetFlags(uint32_t& flags) const
{
    flags = m_flags;
    return ERROR_NONE;
}

ErrorCode PArray_Constraints::GetFirstValue(int32_t& value) const
{
    if (!(m_flags & FirstValue)) return GLOG_FAIL(5505);
    value = m_first;
    return ERROR_NONE;
}

ErrorCode PArray_Constraints::GetSecondValue(int32_t& value) const
{
    if (!(m_flags & SecondValue)) return GLOG_FAIL(5505);
    value = m_second;
    return ERROR_NONE;
}
