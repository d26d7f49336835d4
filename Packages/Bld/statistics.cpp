#include "Packages/Bld/statistics.h"

#include "Packages/Bld/sums.h"
#include "Packages/Langm/langm.h"
#include "Resources/resource.h"

#include <cfloat>
#include <cmath>

using enum GBld_Statistic;

size_t GBld_CellVariables::Add(int32_t field, GBld_Statistic statistic)
{
    for (size_t place = 0; place < m_variables.size(); ++place)
        if (m_variables[place].field == field && m_variables[place].statistic == statistic) return place;
    if (std::ranges::count(m_fields, field) == 0) m_fields.push_back(field);
    if (statistic == Mean) {
        Add(field, Sum);
        Add(field, WeightsOfValues);
    }
    m_variables.push_back({field, statistic, {}, {}});
    return m_variables.size() - 1;
}

ErrorCode GBld_CellVariables::AddFieldStatistics(const GBlddef_Definition& definition, const GBlddef_Member& member,
                                                 std::optional<size_t>& place)
{
    GBlddef_FieldPlace field;
    if (!definition.FindField(member.field, field)) {
        if (member.dataType != GDT_COUNTS)
            return GLOG_FAIL(GLangm_SetErrorMessage(IDS_BUILD_FIELD_UNKNOWN, 6017, member.field));
        place = Add(Constant, Sum);
    } else if (field.kind == GBlddef_FieldKind::Source) {
        place = Add(field.index, Sum);
    } else if (field.kind == GBlddef_FieldKind::User) {
        const GBlddef_UserField& user = definition.GetUserFields()[field.index];
        const auto statistic = static_cast<GBld_Statistic>(user.method);
        if (user.method == 0 || !definition.FindField(user.argument, field) || field.kind != GBlddef_FieldKind::Source)
            return 0;
        if (statistic < Sum || statistic > WeightsOfValues) return GLOG_FAIL(ERROR_FAILED);
        place = Add(field.index, statistic);
    }
    return 0;
}

bool GBld_CellVariables::AddUp() const
{
    return std::ranges::none_of(m_variables, [](const Variable& variable) {
        return variable.statistic == Mean || variable.statistic == Minimum || variable.statistic == Maximum;
    });
}

ErrorCode GBld_CellVariables::Allocate(uint64_t cellCount)
{
    GLOG_TRY(PBld_CheckMemory((sizeof(double) + sizeof(uint8_t)) * m_variables.size() * cellCount));
    m_cellCount = static_cast<uint32_t>(cellCount);
    for (Variable& variable : m_variables) {
        variable.values.assign(cellCount + 1, variable.statistic == Minimum   ? DBL_MAX
                                              : variable.statistic == Maximum ? -DBL_MAX
                                                                              : 0);
        variable.missing.assign(cellCount + 1, 1);
    }
    return 0;
}

namespace {

// `give` tells what a record gives to its cell: NaN for nothing.
template <class Give, class Join = std::plus<>>
void Gather(GBld_CellVariables::Variable& variable, std::span<const uint32_t> cells, Give give, Join join = {})
{
    double* const values = variable.values.data();
    uint8_t* const missing = variable.missing.data();
    for (size_t i = 0; i < cells.size(); ++i) {
        const double given = give(i);
        if (std::isnan(given)) continue;
        const uint32_t cell = cells[i];
        values[cell] = join(values[cell], given);
        missing[cell] = 0;
    }
}

} // namespace

void GBld_CellVariables::Accumulate(int32_t field, std::span<const uint32_t> cells, const double* numbers,
                                    const double* weights)
{
    const auto number = [=](size_t i) { return numbers[i]; };
    for (Variable& variable : m_variables) {
        if (variable.field != field) continue;
        switch (variable.statistic) {
        case Sum:
            Gather(variable, cells, [=](size_t i) { return weights[i] * numbers[i]; });
            break;
        case Minimum:
            Gather(variable, cells, number, std::ranges::min);
            break;
        case Maximum:
            Gather(variable, cells, number, std::ranges::max);
            break;
        case Records:
            Gather(variable, cells, [](size_t) { return 1.0; });
            break;
        case Weights:
            Gather(variable, cells, [=](size_t i) { return weights[i]; });
            break;
        case Values:
            Gather(variable, cells, [=](size_t i) { return std::isnan(numbers[i]) ? numbers[i] : 1.0; });
            break;
        case WeightsOfValues:
            Gather(variable, cells, [=](size_t i) { return std::isnan(numbers[i]) ? numbers[i] : weights[i]; });
            break;
        case Mean:
            break;
        }
    }
}

bool GBld_CellVariables::HasValues(uint32_t first, uint32_t count) const
{
    return std::ranges::any_of(m_variables, [&](const Variable& variable) {
        return std::ranges::count(std::span(variable.missing).subspan(first, count), 0) != 0;
    });
}

ErrorCode GBld_CellVariables::ComputeGroups(const GFocal_GroupPlan& plan)
{
    for (Variable& variable : m_variables) {
        const GFocal_Aggregation mode = variable.statistic == Minimum   ? GFocal_Aggregation::Minimum
                                        : variable.statistic == Maximum ? GFocal_Aggregation::Maximum
                                                                        : GFocal_Aggregation::Sum;
        const auto values = std::span(variable.values).first(m_cellCount);
        const auto missing = std::span(variable.missing).first(m_cellCount);
        GLOG_TRY(GFocal_ResetGroupCells(plan, mode, values, missing));
        GLOG_TRY(GFocal_SumGroupCells(plan, mode, values, missing));
    }
    return 0;
}

void GBld_CellVariables::ComputeMeans()
{
    for (Variable& mean : m_variables) {
        if (mean.statistic != Mean) continue;
        const Variable& sum = Get(Add(mean.field, Sum)); // both came with the mean
        const Variable& weight = Get(Add(mean.field, WeightsOfValues));
        for (size_t cell = 0; cell < mean.values.size(); ++cell) {
            mean.missing[cell] = weight.values[cell] == 0 || sum.missing[cell] != 0;
            mean.values[cell] = mean.missing[cell] ? 0 : sum.values[cell] / weight.values[cell];
        }
    }
}
