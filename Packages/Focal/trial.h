#pragma once

#include "Packages/Focal/merge.h"

// What GFocal_CalculateGroups would change, without doing it: totals with a figure or a sign are among the replaced
// ones, others among the cells that are filled in, as a withheld total is that has the sign of empty cells. Texts are
// in that language. ERROR_TOO_MUCH_DATA where it would take too much memory.
ErrorCode GFocal_TryCalculation(GFocal_Handle table, int32_t language, const GFocal_Progress& progress,
                                GFocal_MergeOutcome& outcome);
