#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>
#include <span>

// What a long job is doing: each kind has a text in the language modules, shown with the numbers that go with it.
enum class GStatus_MessageKind : int32_t
{
    Working = 0, // alone or with a count
    PreparingRecode = 1,
    ReadingBuildRecords = 2, // count, as for the rest with "Records", "Items", "Blocks" and "Rows"
    OpeningInputs = 3,
    CalculatingBuildGroups = 4,
    CalculatingBuildMeans = 5,
    Finishing = 6,
    WritingBuildCells = 10,
    ReadingInputRecords = 12,
    Reorganizing = 13,
    ReorganizingBlocks = 14,
    MergingBlocks = 15,
    Merging = 16,
    PurgingBlocks = 17,
    CalculatingGroups = 18,
    CreatingOutput = 19,
    MakingRecodeItems = 20,
    WritingRecords = 21, // count, alone or with a name
    ReadingRecords = 22, // count, alone or with a name
    ReadingFolder = 27,
    CheckingBlocks = 30,
    WritingColumns = 32, // name and count
    WritingRows = 33,
    ExportingTable = 35,
    WritingDatabaseRecords = 36,
    PrintingDimension = 37,
    PrintingPages = 39, // copy and page
    PrintingPageRange = 40,
    ImportingItems = 41,
    WritingExtractFile = 42,
    WritingProfile = 43
};

// How a long job tells the user where it stands, and learns that the user has cancelled: every call then answers
// ERROR_CANCELLED, on which the job stops and passes it upward. A call may run whatever waits in the program's windows.
//
// Begin, then reports and ticks, then End, also after a failure. A kind that a form of Report does not take answers
// ERROR_WRONG_PROGRESS_KIND.
class GStatus_Reporter
{
public:
    virtual ~GStatus_Reporter() = default;

    virtual ErrorCode Begin(bool showProgress) = 0;
    virtual ErrorCode End() = 0;
    virtual ErrorCode ShowProgress(bool show) = 0;
    virtual ErrorCode DisableCancel(bool disable) = 0;

    // Until PopRange 0 to 100 percent mean this share of what they meant before. Five ranges fit into each other.
    virtual ErrorCode PushRange(int32_t low, int32_t high) = 0;
    virtual ErrorCode PopRange() = 0;

    // A sign of life for every `every`-th call.
    virtual ErrorCode Tick(int32_t every) = 0;
    virtual ErrorCode ClearTick() = 0;

    virtual ErrorCode Report(GStatus_MessageKind kind, int32_t percent) = 0;
    virtual ErrorCode ReportCount(GStatus_MessageKind kind, uint32_t count, uint32_t total) = 0;
    virtual ErrorCode ReportNamed(GStatus_MessageKind kind, const CString& name, uint32_t count, uint32_t total) = 0;
    // One, two or seven numbers that the kind's text shows.
    virtual ErrorCode ReportValues(GStatus_MessageKind kind, std::span<const int32_t> values, int32_t percent) = 0;
    // Page i of iCount in copy j of jCount, counted from 0; iFastest when a copy is printed whole before the next.
    virtual ErrorCode Report2D(GStatus_MessageKind kind, int32_t i, int32_t iCount, bool iFastest, int32_t j,
                               int32_t jCount) = 0;
};
