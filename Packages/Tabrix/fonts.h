#pragma once

#include "Platform/Window/draw.h"

// The fonts of the table windows, the build bar and the query window.
namespace TableFonts {
inline const CFont List{-13};
inline const CFont Group{-13, FW_BOLD, false, true}; // items that open when clicked
inline const CFont Link{-13, FW_NORMAL, false, true};
inline const CFont Footnote{-11};
} // namespace TableFonts
