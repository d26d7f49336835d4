#pragma once

#include "Window/print.h"

#include <vector>

// A printed page is a list of regions: rectangles with a text, with rules along their edges, or both.
//
// Lengths are in 0.1 mm and y grows upwards from the bottom of the page, so the top of a rectangle is its larger
// number. Only GPrnreg_RegionList::Draw knows that paper counts the other way.

enum class GPrnreg_Justification : int32_t
{
    Left,
    Center,
    Right
};

enum GPrnreg_Border : uint32_t
{
    GPrnreg_LeftBorder = 1,
    GPrnreg_RightBorder = 2,
    GPrnreg_TopBorder = 4,
    GPrnreg_BottomBorder = 8
};

inline constexpr CPen GPRNREG_FRAME_PEN{PS_SOLID, 3, RGB(0, 0, 0)};

struct GPrnreg_Region
{
    CRect rectangle;
    CString text = {}; // a line feed begins a line; what sticks out of the rectangle is cut off
    CFont font = {};
    GPrnreg_Justification justification = GPrnreg_Justification::Left;
    bool onBottom = false;        // the last line ends there; otherwise the first one begins at the top
    int32_t margin = 0;           // between a line and the edge that it is justified to
    uint32_t borders = 0;         // GPrnreg_Border
    CPen pen = GPRNREG_FRAME_PEN; // of the borders; NULL_PEN hides them
};

class GPrnreg_RegionList
{
public:
    // One that shows nothing is not kept.
    void Add(GPrnreg_Region region);
    const std::vector<GPrnreg_Region>& GetRegions() const { return m_regions; }
    // In the order in which they were added, on a context that counts in 0.1 mm.
    void Draw(CPaperDC& paper) const;

private:
    std::vector<GPrnreg_Region> m_regions;
};
