#pragma once

#include "Packages/Focal/table.h"

// What another table holds, brought into an open one. 5683 while the engine runs thread-safe.

enum class GFocal_MergeConflict
{
    NoCommonLanguage, // no text can be compared: missing values become the first one, footnotes stay behind
    Footnotes,        // some have the same mark in one language and another in the next: they stay behind
    MissingValues     // likewise: they all become the first one
};

// Asks somebody whether to merge all the same.
class GFocal_MergeQuestion
{
public:
    virtual ~GFocal_MergeQuestion() = default;
    virtual ErrorCode Ask(GFocal_MergeConflict conflict, bool& goOn) = 0;
};

// Adds the items, fields, missing values and footnotes that the table lacks, and takes over the cells, texts and notes
// that the other one has. Both need the same dimensions, with the same names in the first language of the other one
// (5583), which the table must have (5686). Without a question a conflict ends the merge (5685); a negative answer ends
// it with 2.
//
// With a temporary file the table is merged in a copy, which takes its place when it is whole: whatever goes wrong, the
// file is the old one or the new one. The handle then is another one, and objects that belong to the table are closed.
// 5593 for a table that is read-only, or that somebody else has open here.
ErrorCode GFocal_MergeTable(GFocal_Handle& table, std::string_view sourcePath, bool useTemporaryFile,
                            GFocal_MergeQuestion* question);
