#pragma once

#include "Window/draw.h"

#include <array>
#include <optional>

// How figures become colours, and how the legend tells it.

enum class GQvmap_Mode
{
    HighLow = 1, // three levels: the least, the greatest, and all between them
    StdDev,      // three levels: more than a standard deviation below or above the mean, and within it
    Average,     // three levels: below, at and above the mean
    Linear,      // a ramp from the low to the high colour
    Bilinear     // two ramps that meet at the mean, in the middle colour
};

inline constexpr size_t GQVMAP_LEVELS = 3; // low, middle, high
using GQvmap_Colours = std::array<COLORREF, GQVMAP_LEVELS>;

// Without a value: a missing one.
using GQvmap_Figure = std::optional<double>;

// Round numbers that enclose a range, and the decimals that write every tick as it is.
struct GQvmap_Scale
{
    static constexpr int Ticks = 4;
    double first = 0, last = 0;
    int32_t decimals = 0;
};
GQvmap_Scale GQvmap_GetNiceScale(double least, double greatest);

// Missing values count as 0 in the range; mean and spread leave them out.
class GQvmap_Classes
{
public:
    GQvmap_Classes() = default;
    // The labels show figures with so many decimals.
    GQvmap_Classes(GQvmap_Mode mode, std::span<const GQvmap_Figure> figures, int32_t decimals = INT32_MAX);

    bool IsRamp() const { return m_mode >= GQvmap_Mode::Linear; }
    size_t GetLevel(GQvmap_Figure figure) const;
    COLORREF GetColour(GQvmap_Figure figure, const GQvmap_Colours& colours) const;

    // The ticks of the scale, or for each level a range that holds its figures; none when there is nothing to tell.
    std::vector<CString> GetLegendLines() const;
    GQvmap_Scale GetScale() const { return GQvmap_GetNiceScale(m_least, m_greatest); }

private:
    struct Range
    {
        double least, greatest;
    };
    using Limits = std::array<double, GQVMAP_LEVELS + 1>;

    Limits GetLimits() const { return {m_least, m_low, m_high, m_greatest}; }
    Limits GetWrittenLimits(int32_t decimals) const;
    bool AreLevelsTold(int32_t decimals) const;
    std::vector<CString> DescribeLevels() const;

    GQvmap_Mode m_mode = GQvmap_Mode::Bilinear;
    int32_t m_decimals = 0;
    bool m_isEmpty = true;
    double m_least = 0, m_greatest = 0;
    double m_low = 0, m_mean = 0, m_high = 0;
    std::array<std::optional<Range>, GQVMAP_LEVELS> m_levels; // of the figures in each
};

// Grouped, with the user's separators.
CString GQvmap_FormatNumber(double value, int32_t decimals);
