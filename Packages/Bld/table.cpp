#include "Packages/Bld/bld.h"
#include "Packages/Bld/commit.h"
#include "Packages/Bld/extract.h"
#include "Packages/Bld/passes.h"
#include "Packages/Bld/slots.h"
#include "Packages/Focal/structure.h"
#include "Packages/Langm/langm.h"
#include "Packages/Status/phases.h"
#include "Resources/resource.h"

#include <cmath>
#include <set>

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

// Many files have the totals too, and these are calculated anew. Where that gives another figure, the records may be no
// total of the members, and would be lost without a word.
class TotalCheck
{
public:
    TotalCheck(GFocal_Handle table, const PBld_Plan& plan) : m_table(table), m_plan(plan) {}

    // Before the calculation.
    ErrorCode ReadGiven()
    {
        return Find([this](double value, uint8_t missing) {
            m_given.push_back(missing == 0 ? value : 0);
            return false;
        });
    }
    ErrorCode Compare()
    {
        constexpr double Rounding = 1e-9;
        return Find([this, next = size_t{0}](double value, uint8_t missing) mutable {
            const double given = m_given[next++];
            return given != 0 && (missing != 0 || std::abs(value - given) > Rounding * std::abs(given));
        });
    }
    ErrorCode Tell() const
    {
        CString code;
        if (m_item < 0) return 0;
        GLOG_TRY(GFocal_GetItemCode(m_table, m_dimension, 0, m_item, code));
        return GLangm_MessageBox(Shell::Kind::Warning, IDS_TOTAL_DIFFERS, code,
                                 m_plan.GetDimensions()[m_dimension].GetItems().GetName());
    }

private:
    ErrorCode Find(FunctionRef<bool(double value, uint8_t missing)> isWanted)
    {
        const std::vector<PBld_Dimension>& dimensions = m_plan.GetDimensions();
        for (m_dimension = 0; m_dimension < std::ssize(dimensions); ++m_dimension) {
            const std::set<int32_t>& totals = dimensions[m_dimension].GetItems().GetGivenTotals();
            if (totals.empty()) continue;
            std::vector<std::vector<int32_t>> items(dimensions.size());
            for (int32_t number = 0; number < std::ssize(items); ++number) {
                const PBld_Items& known = dimensions[number].GetItems();
                GLOG_TRY(GFocal_GetSortedItems(m_table, number, items[number]));
                std::erase_if(items[number], [&](int32_t item) { return known.IsOnlyCalculated(item); });
            }
            items[m_dimension].assign(totals.begin(), totals.end());
            GLOG_TRY(PBld_FindFigure(m_table, items, m_dimension, isWanted, m_item));
            if (m_item >= 0) return 0;
        }
        return 0;
    }

    GFocal_Handle m_table;
    const PBld_Plan& m_plan;
    std::vector<double> m_given; // 0: nothing
    int32_t m_dimension = 0, m_item = -1;
};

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
    TotalCheck totals(table, plan);
    if (sums) GLOG_TRY(totals.ReadGiven());
    if (const ErrorCode code = definition.output.calculate ? GFocal_CalculateGroups(table) : 0)
        return GLOG_FAIL(GLangm_SetErrorMessage(IDS_GROUPS_NOT_CALCULATED, code));
    if (sums) GLOG_TRY(totals.Compare());
    GLOG_TRY(SaveTable(table));
    if (definition.output.readOnly) GLOG_TRY(GFocal_SetLocked(table, true));
    GLOG_TRY(log.Commit());
    return totals.Tell();
}

} // namespace

ErrorCode GBld_Build(GStatus_Reporter& reporter, GBlddef_Definition& definition, bool itemsOnly)
{
    return GLog_Guard([&] {
        return definition.IsExtract() ? GBld_BuildFromExtract(reporter, definition)
                                      : GBld_BuildTable(reporter, definition, itemsOnly);
    });
}
