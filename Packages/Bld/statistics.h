#pragma once

#include "Packages/Blddef/blddef.h"
#include "Packages/Focal/groupplan.h"

// What a cell tells of the records that fall into it; the numbers are those of the methods (method.h).
enum class GBld_Statistic : int32_t
{
    Sum = 1, // weighted
    Mean,
    Minimum,
    Maximum,
    Records,
    Weights,
    Values,
    WeightsOfValues
};

// The statistics that a build from an extract gathers, each with a value for every cell. A cell is missing until a
// record has given it something.
class GBld_CellVariables
{
public:
    static constexpr int32_t Constant = -1; // in place of a source field: 1 in every record

    struct Variable
    {
        int32_t field;
        GBld_Statistic statistic;
        std::vector<double> values;
        std::vector<uint8_t> missing;
    };

    // Each pair is there once; answers its place. A mean brings what it is computed from.
    size_t Add(int32_t field, GBld_Statistic statistic);
    // What a member of a series stands for: the sum of a source field, or the method of a user field. No place for one
    // that stands for nothing; 6017 for a field that is not there.
    ErrorCode AddFieldStatistics(const GBlddef_Definition& definition, const GBlddef_Member& member,
                                 std::optional<size_t>& place);
    const std::vector<int32_t>& GetFields() const { return m_fields; }
    const Variable& Get(size_t place) const { return m_variables[place]; }
    // Whether the cell of a group is the sum of its members' in all of them.
    bool AddUp() const;

    // ERROR_OUT_OF_MEMORY when the machine's memory is short.
    ErrorCode Allocate(uint64_t cellCount);
    // One behind the others, for the records that have no place in the table.
    uint32_t GetSpareCell() const { return m_cellCount; }
    // A run of records, for every statistic of the field. NaN is a missing number.
    void Accumulate(int32_t field, std::span<const uint32_t> cells, const double* numbers, const double* weights);
    // Whether a record has given something to one of these cells.
    bool HasValues(uint32_t first, uint32_t count) const;
    ErrorCode ComputeGroups(const GFocal_GroupPlan& plan);
    // After the groups.
    void ComputeMeans();

private:
    std::vector<int32_t> m_fields;
    std::vector<Variable> m_variables;
    uint32_t m_cellCount = 0;
};
