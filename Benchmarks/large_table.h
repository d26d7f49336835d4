#pragma once

#include "Benchmarks/measure.h"
#include "Packages/Focal/focal.h"

#include <numeric>

// Ten million cells in four dimensions. The table is left open.
template <class ValueOf>
GFocal_Handle MakeLargeTable(const std::string& path, ValueOf&& valueOfCell)
{
    constexpr int32_t Counts[] = {100, 500, 2, 100};
    constexpr const char* Names[] = {"Age", "Region", "Sex", "Year"};
    GFocal_Handle table = GFOCAL_NO_TABLE;
    Must(GFocal_CreateTable(path, table));
    for (int32_t dimension = 0; dimension < 4; ++dimension) {
        Must(GFocal_AddDimension(table, Names[dimension], dimension));
        for (int32_t i = 0, item = 0; i < Counts[dimension]; ++i)
            Must(GFocal_AddItem(table, dimension, CString::Formatted("%s %d", Names[dimension], i), item));
    }
    constexpr uint32_t Run = 100'000, All = 10'000'000;
    std::vector<uint32_t> cells(Run);
    std::vector<double> values(Run);
    for (uint32_t first = 0; first < All; first += Run) {
        std::iota(cells.begin(), cells.end(), first);
        std::ranges::transform(cells, values.begin(), valueOfCell);
        Must(GFocal_WriteCells(table, cells, values.data(), nullptr, GFOCAL_REPLACE, nullptr));
    }
    Must(GFocal_FlushCells(table));
    return table;
}
