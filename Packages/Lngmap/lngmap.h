#pragma once

#include "Include/kvmap.h"
#include "Packages/Lang/lang.h"

#include <array>
#include <optional>

// At most one text for each language (0 to 12). An empty text is there all the same.
using GLngmap_TextMap = GKvmap_Map<uint32_t, CString>;

class GLngmap_Map : public GLngmap_TextMap
{
};
