#pragma once

#include "Platform/Base/text.h"

#include <cstdint>

// A number as the extract export writes it: up to 15 significant digits, decimals cut and not rounded, no zeros at the
// end.
class GDouble_Format
{
public:
    explicit GDouble_Format(int32_t mostDecimals = 5) : m_mostDecimals(mostDecimals) {}

    void SetValue(double value) { m_value = value; }
    // Also tells how many decimals the text shows.
    void Format(CString& text, int32_t& decimals) const;

private:
    double m_value = 0;
    int32_t m_mostDecimals;
};
