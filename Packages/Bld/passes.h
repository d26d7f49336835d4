#pragma once

#include "Packages/Bld/buildlog.h"
#include "Packages/Bld/sums.h"
#include "Packages/Lib/lib.h"
#include "Packages/Qeval/records.h"
#include "Packages/Status/status.h"

// Opens the definition's file of records, in which all source fields must fit.
ErrorCode PBld_OpenInput(const GBlddef_Definition& definition, GLib_Reader& reader);
ErrorCode PBld_ReportRecords(GStatus_Reporter& reporter, uint64_t done, uint64_t total);
// The message of a failure gets the file and the number of the record, from 1, behind it.
ErrorCode PBld_FailAtRecord(ErrorCode code, const GBlddef_Definition& definition, uint64_t number);

// Takes the records through a plan, in rounds. In each, threads read some blocks and take their records apart, as far
// as the plan knows the values. Then the caller's thread goes through them in order: it alone learns new values, fails
// at a bad one, adds up and logs. So the sums are those of a plain loop, and the first bad record is the one reported.
class GBld_PassContext
{
public:
    GBld_PassContext(const GBlddef_Definition& definition, PBld_Plan& plan, GStatus_Reporter& reporter)
        : m_definition(definition), m_plan(plan), m_reporter(reporter)
    {
    }

    ErrorCode Open();
    ErrorCode FindNewItems() { return Run(); }
    ErrorCode AddUp(PBld_Sums& sums, PBld_Log& log);

private:
    // What a thread has for itself. The first is the caller's.
    struct Worker
    {
        GLib_Reader reader;
        std::optional<GQeval_RecordEvaluator> query;
    };
    struct Block
    {
        uint64_t first = 0;
        size_t count = 0; // of the records wanted; those read are fewer after a failure
        GLib_ReaderBlock records;
        std::vector<int32_t> cells;
        std::vector<PBld_Value> values; // of each record, one after the other
    };

    ErrorCode Run();
    void TakeApartAll(std::span<Block> blocks);
    ErrorCode TakeApart(Worker& worker, Block& block) const;
    ErrorCode Finish(Block& block);
    ErrorCode TakeIn(Block& block);
    ErrorCode Learn(const char* record, uint64_t number, int32_t& cell);

    const GBlddef_Definition& m_definition;
    PBld_Plan& m_plan;
    GStatus_Reporter& m_reporter;
    std::deque<Worker> m_workers;
    std::vector<Block> m_blocks;
    PBld_Sums* m_sums = nullptr; // both in the second pass only
    PBld_Log* m_log = nullptr;
};
