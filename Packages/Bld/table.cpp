#include "Packages/Bld/bld.h"
#include "Packages/Bld/commit.h"
#include "Packages/Bld/extract.h"
#include "Packages/Bld/passes.h"
#include "Packages/Focal/structure.h"
#include "Packages/Langm/langm.h"
#include "Packages/Status/phases.h"
#include "Resources/resource.h"

// The build of a table from a file of records.

namespace {

ErrorCode Refuse(ErrorCode code, std::string_view text)
{
    GLog_SetMessage(CString::Formatted(text, code));
    return GLOG_FAIL(code);
}

ErrorCode CheckDefinition(const GBlddef_Definition& definition)
{
    using enum GBlddef_Status;
    GBlddef_Status status = Complete;
    GLOG_TRY(definition.Validate(status));
    switch (status) {
    case NoDriver:
    case NoInput:
        return Refuse(6009, "E%d: Insufficient input information");
    case DimensionWithoutField:
    case WeightIsNoSourceField:
    case UnknownWeight:
        return Refuse(6013, "E%d: Insufficient output information");
    case TooFewFields:
    case TooFewDimensions:
    case NoMatchField:
        return Refuse(6014, "E%d: Insufficient rules specifications");
    case TwoGroupings:
        return GLOG_FAIL(GLangm_SetErrorMessage(IDS_TWO_SERIES, 6013));
    case Complete:
        break;
    }
    const GBlddef_Output& output = definition.output;
    return output.readOnly && output.temporary ? GLOG_FAIL(GLangm_SetErrorMessage(IDS_READ_ONLY_AND_TEMPORARY, 6000))
                                               : 0;
}

ErrorCode ReadRecords(GStatus_Reporter& reporter, const GBlddef_Definition& definition, PBld_Plan& plan,
                      PBld_Sums* sums, PBld_Log& log)
{
    GBld_PassContext passes(definition, plan, reporter);
    GLOG_TRY(passes.Open());

    GStatus_Phases phases;
    int32_t finding = 0, adding = 0;
    GLOG_TRY(phases.Init(&reporter, 2));
    if (plan.NeedsFirstPass()) GLOG_TRY(phases.AddPhase(1, finding));
    if (sums) GLOG_TRY(phases.AddPhase(1, adding));

    if (plan.NeedsFirstPass()) {
        GLOG_TRY(phases.StartPhase(finding));
        GLOG_TRY(passes.FindNewItems());
    }
    if (!sums) return 0;
    GLOG_TRY(plan.NumberCells());
    GLOG_TRY(sums->Create(plan.GetCellCount(), definition.output.ifDataExists == GBlddef_IfDataExists::Replace));
    GLOG_TRY(phases.StartPhase(adding));
    GLOG_TRY(passes.AddUp(*sums, log));
    return log.Sync();
}

// The cells are in the table by now: whoever took this for a failed build and ran it again would add them twice.
ErrorCode SaveTable(GFocal_Handle table)
{
    if (GFocal_Purge(table) == 0) return 0;
    if (const ErrorCode code = GFocal_Save(table))
        return GLOG_FAIL(GLangm_SetErrorMessage(IDS_BUILT_BUT_NOT_SAVED, code));
    GLog_ClearErrors(); // only the room for a compact copy was lacking
    return 0;
}

ErrorCode GBld_BuildTable(GStatus_Reporter& reporter, const GBlddef_Definition& definition, bool itemsOnly)
{
    GLOG_TRY(CheckDefinition(definition));
    PBld_Plan plan(definition);
    PBld_Sums cells;
    PBld_Sums* const sums = itemsOnly ? nullptr : &cells;
    PBld_Log log(definition.input);
    GLOG_TRY(plan.Prepare(itemsOnly));
    GLOG_TRY(ReadRecords(reporter, definition, plan, sums, log));
    GLOG_TRY(reporter.Report(GStatus_MessageKind::WritingBuildCells, 100));

    const PBld_NoCancel noCancel(reporter);
    GFocal_Handle table = definition.GetTable();
    GLOG_TRY(PBld_Commit(definition, plan, sums));
    if (const ErrorCode code = definition.output.calculate ? GFocal_CalculateGroups(table) : 0)
        return GLOG_FAIL(GLangm_SetErrorMessage(IDS_GROUPS_NOT_CALCULATED, code));
    GLOG_TRY(SaveTable(table));
    if (definition.output.readOnly) GLOG_TRY(GFocal_SetLocked(table, true));
    return log.Commit();
}

} // namespace

ErrorCode GBld_Build(GStatus_Reporter& reporter, GBlddef_Definition& definition, bool itemsOnly)
{
    return GLog_Guard([&] {
        return definition.IsExtract() ? GBld_BuildFromExtract(reporter, definition)
                                      : GBld_BuildTable(reporter, definition, itemsOnly);
    });
}
