#pragma once

#include "Packages/Prnreg/prnreg.h"

#include <array>
#include <map>

// What the user can set for the parts of a printed page. All of it is plain values.

enum class GGprint_AreaId : int32_t
{
    // Strips across the page
    PageHeader,
    Title,
    PageFooter,
    SecondTitle,
    Source,
    // Parts of the table
    RowTitle,      // the corner above the row labels
    HeadingBlock,  // all column headings together: only a height
    RowLabelBlock, // only the height of a row and the width of the labels
    GroupHeadings, // of the outer column dimensions
    ColumnHeadings,
    NestedLabels, // of the outer row dimensions
    RowLabels,
    Data,
    FootnoteMarks,
    Legend,
    Count
};

// The least and the most that something takes of a length, in percent.
struct GGprint_Share
{
    int32_t low = 0;
    int32_t high = 100;

    int32_t Least(int32_t whole) const { return whole * low / 100; }
    int32_t Most(int32_t whole) const { return whole * high / 100; }
    friend bool operator==(const GGprint_Share&, const GGprint_Share&) = default;
};

struct GGprint_Area
{
    static constexpr int32_t MostPoints = 127;

    CFont font; // with its size in points
    GPrnreg_Justification justification = GPrnreg_Justification::Left;
    GGprint_Share heightRange, widthRange;

    friend bool operator==(const GGprint_Area&, const GGprint_Area&) = default;
};

struct GGprint_Options
{
    GGprint_Options(); // as the program starts without preferences

    GGprint_Area& GetArea(GGprint_AreaId id) { return areas[static_cast<size_t>(id)]; }
    const GGprint_Area& GetArea(GGprint_AreaId id) const { return areas[static_cast<size_t>(id)]; }

    std::array<GGprint_Area, static_cast<size_t>(GGprint_AreaId::Count)> areas;
    bool pageNumbers = true;
    bool numberInHeader = false; // else in the footer

    friend bool operator==(const GGprint_Options&, const GGprint_Options&) = default;
};

constexpr int32_t GGprint_FromPoints(int32_t points) // to 0.1 mm
{
    return points * CPaperDC::TenthMillimetres / 72;
}

// Replaces each name in braces that the map knows, and {PageNum} in any letter case. Values are not looked at again.
using GGprint_Fields = std::map<CString, CString>;
CString GGprint_ExpandFields(CString text, int32_t page, const GGprint_Fields& fields);
