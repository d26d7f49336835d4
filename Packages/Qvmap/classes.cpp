#include "Packages/Qvmap/classes.h"

#include "Packages/Str/str.h"

#include <cmath>

namespace {

constexpr int32_t MostDecimals = 9, DecimalsOfMean = 5;

struct Step
{
    double size;
    int32_t decimals;
};

// The least round step of which those between the ticks cover the span.
Step FindStep(double span)
{
    constexpr double Mantissas[] = {1, 2, 2.5, 3, 4, 5, 6, 7, 7.5, 8, 9, 10};
    const double least = span / (GQvmap_Scale::Ticks - 1);
    const double exponent = std::floor(std::log10(least)), unit = std::pow(10, exponent);
    const double* mantissa = Mantissas;
    while (*mantissa < 10 && *mantissa * unit < least * (1 - 1e-12))
        ++mantissa;
    const double decimals = (*mantissa != std::floor(*mantissa)) - exponent;
    return {*mantissa * unit, static_cast<int32_t>(std::clamp<double>(decimals, 0, MostDecimals))};
}

COLORREF Blend(double x, double from, double to, COLORREF first, COLORREF second)
{
    const double share = (x - from) / (to - from), t = std::isnan(share) ? 0 : std::clamp(share, 0.0, 1.0);
    const auto channel = [&](int (*of)(COLORREF)) {
        return static_cast<int>(std::floor(t * of(second) + (1 - t) * of(first) + 0.5));
    };
    return RGB(channel(GetRValue), channel(GetGValue), channel(GetBValue));
}

} // namespace

CString GQvmap_FormatNumber(double value, int32_t decimals)
{
    CString text;
    GStr_FormatNumber(text, value, decimals, true, true);
    return text;
}

GQvmap_Scale GQvmap_GetNiceScale(double least, double greatest)
{
    if (!std::isnormal(greatest - least)) return {least, greatest, 0};
    const double down = FindStep(greatest - least).size, first = std::floor(least / down) * down;
    if (!std::isnormal(greatest - first)) return {least, greatest, 0};
    const Step up = FindStep(greatest - first);
    return {first, std::ceil(greatest / up.size) * up.size, up.decimals};
}

GQvmap_Classes::GQvmap_Classes(GQvmap_Mode mode, std::span<const GQvmap_Figure> figures)
    : m_mode(mode), m_isEmpty(figures.empty())
{
    if (m_isEmpty) return;
    m_least = m_greatest = figures[0].value_or(0);
    double sum = 0, count = 0, squares = 0;
    for (const GQvmap_Figure& figure : figures) {
        m_least = std::min(m_least, figure.value_or(0));
        m_greatest = std::max(m_greatest, figure.value_or(0));
        if (figure) sum += *figure, ++count;
    }
    m_mean = std::clamp(count > 0 ? sum / count : 0, m_least, m_greatest); // rounding may put it outside
    for (const GQvmap_Figure& figure : figures)
        if (figure) squares += (*figure - m_mean) * (*figure - m_mean);
    const double spread = mode == GQvmap_Mode::StdDev && count > 1 ? std::sqrt(squares / (count - 1)) : 0;
    const bool aroundMean = mode == GQvmap_Mode::StdDev || mode == GQvmap_Mode::Average;
    m_low = aroundMean ? m_mean - spread : m_least;
    m_high = aroundMean ? m_mean + spread : m_greatest;
}

size_t GQvmap_Classes::GetLevel(GQvmap_Figure figure) const
{
    const double x = figure.value_or(0);
    if (m_low != m_high) return x >= m_high ? 2 : x > m_low ? 1 : 0;
    return x > m_high ? 2 : x < m_low ? 0 : 1;
}

COLORREF GQvmap_Classes::GetColour(GQvmap_Figure figure, const GQvmap_Colours& colours) const
{
    if (!IsRamp()) return colours[GetLevel(figure)];
    if (!figure) return WHITE_BRUSH.color;
    if (m_mode == GQvmap_Mode::Linear)
        return m_low == m_high ? colours[1] : Blend(*figure, m_low, m_high, colours[0], colours[2]);
    if (*figure < m_mean) return Blend(*figure, m_low, m_mean, colours[0], colours[1]);
    return m_mean == m_high ? colours[1] : Blend(*figure, m_mean, m_high, colours[1], colours[2]);
}

std::vector<CString> GQvmap_Classes::GetLegendLines() const
{
    if (m_isEmpty || (IsRamp() && m_least == 0 && m_greatest == 0)) return {};
    if (!IsRamp()) return DescribeLevels();
    const GQvmap_Scale scale = GetScale();
    std::vector<CString> lines;
    for (int tick = 0; tick < GQvmap_Scale::Ticks; ++tick)
        lines.push_back(GQvmap_FormatNumber(std::lerp(scale.first, scale.last, tick / (GQvmap_Scale::Ticks - 1.0)),
                                            scale.decimals));
    return lines;
}

std::vector<CString> GQvmap_Classes::DescribeLevels() const
{
    static const char* const Operators[2][GQVMAP_LEVELS] = {{" <= x <= ", " < x < ", " <= x <= "},
                                                            {" <= x < ", " <= x <= ", " < x <= "}};
    const double limits[] = {m_least, m_low, m_high, m_greatest};
    // Whole numbers, unless both ends of a level would then read the same.
    int32_t decimals = 0;
    for (size_t level = 0; level < GQVMAP_LEVELS; ++level)
        while (decimals < MostDecimals && limits[level] < limits[level + 1] &&
               GQvmap_FormatNumber(limits[level], decimals) == GQvmap_FormatNumber(limits[level + 1], decimals))
            ++decimals;

    std::vector<CString> lines;
    for (size_t level = 0; level < GQVMAP_LEVELS; ++level) {
        const double from = limits[level], to = limits[level + 1];
        if (from < to)
            lines.push_back(GQvmap_FormatNumber(from, decimals) + Operators[m_low == m_high][level] +
                            GQvmap_FormatNumber(to, decimals));
        else
            lines.push_back("x = " + GQvmap_FormatNumber(to, m_mode == GQvmap_Mode::Average
                                                                 ? std::max(decimals, DecimalsOfMean)
                                                                 : decimals));
    }
    return lines;
}
