#include "Packages/Focal/annotations_p.h"

#include <algorithm>

ErrorCode PFocal_ComponentDirectory::Load(GIfile_File* file, int32_t subfile, int32_t columns)
{
    m_columns = columns;
    m_rows.clear();
    bool exists = false;
    GLOG_TRY(GIfile_ComponentExists(file, subfile, 0, exists));
    if (!exists) return 0;
    GIfile_Array array;
    GLOG_TRY(GIfile_ReadComponent(file, subfile, 0, array));
    if (array.IsEmpty()) return 0;
    if (!array.Is(4, 2)) return GLOG_FAIL(5582);
    const auto cells = array.Elements<int32_t>();
    const int32_t stored = array.GetColumns();
    for (int32_t row = 0; row < array.GetRows(); ++row) {
        AddRow(); // a column that is missing has no texts
        std::copy_n(cells.begin() + row * stored, std::min(stored, columns), m_rows.back().begin());
    }
    return 0;
}

ErrorCode PFocal_ComponentDirectory::Save(GIfile_File* file, int32_t subfile) const
{
    GIfile_Array array;
    GLOG_TRY(GIfile_AllocArray(array, 4, 2, GetRowCount(), m_columns));
    auto cell = array.Edit<int32_t>().begin();
    for (const auto& row : m_rows)
        cell = std::ranges::copy(row, cell).out;
    return GIfile_WriteComponent(file, subfile, 0, array);
}

void PFocal_ComponentDirectory::RemoveRows(int32_t first, int32_t count)
{
    m_rows.erase(m_rows.begin() + first, m_rows.begin() + first + count);
}

void PFocal_ComponentDirectory::AddLanguage()
{
    ++m_columns;
    for (auto& row : m_rows)
        row.push_back(0);
}

void PFocal_ComponentDirectory::DeleteLanguage(int32_t column)
{
    --m_columns;
    for (auto& row : m_rows)
        row.erase(row.begin() + column);
}
