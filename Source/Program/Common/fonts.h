#pragma once

#include "Window/draw.h"

// The fonts of the table windows, the build bar and the query window.
namespace TableFonts {
inline const CFont List{.height = -13, .face = {}};
inline const CFont Group{
    .height = -13, .weight = FW_BOLD, .underline = true, .face = {}}; // items that open when clicked
inline const CFont Link{.height = -13, .underline = true, .face = {}};
inline const CFont Footnote{.height = -11, .face = {}};

int32_t GetLineHeight(); // in the font of lists
inline int32_t GetRowHeight()
{
    return GetLineHeight() + 3;
}
} // namespace TableFonts
