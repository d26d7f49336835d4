#include "Packages/Focal/annotations_p.h"

#include "Include/memarr.h"

#include <algorithm>

namespace {

using Numbers = std::vector<uint8_t>;

// The footnotes of one cell as a list. It keeps nothing: what it answers is read from the table, what changes is
// written at once.
class PFocal_CellFootnoteList : public GArray_PointerArray<GSval_Value>
{
public:
    PFocal_CellFootnoteList(const PFocal_Opening& opening, uint32_t cell) : m_opening(opening), m_cell(cell) {}

    ErrorCode GetCount(uint32_t& count) const override
    {
        return Read([&](PFocal_Table&, const Numbers& numbers) -> ErrorCode {
            count = static_cast<uint32_t>(numbers.size());
            return 0;
        });
    }
    ErrorCode GetAt(uint32_t index, GFocal_Definition& footnote) const override
    {
        return Read([&](PFocal_Table& table, const Numbers& numbers) -> ErrorCode {
            if (index >= numbers.size()) return GLOG_FAIL(5029);
            return table.annotations->footnoteSet->GetFootnote(numbers[index], footnote);
        });
    }
    ErrorCode GetAll(std::vector<GFocal_Definition>& footnotes) const override
    {
        return Read([&](PFocal_Table& table, const Numbers& numbers) -> ErrorCode {
            footnotes.resize(numbers.size());
            for (size_t i = 0; i < numbers.size(); ++i)
                GLOG_TRY(table.annotations->footnoteSet->GetFootnote(numbers[i], footnotes[i]));
            return 0;
        });
    }

    ErrorCode Append(const GFocal_Definition& footnote) override { return AppendArray(std::span(&footnote, 1)); }
    ErrorCode AppendArray(std::span<const GFocal_Definition> footnotes) override
    {
        return Edit([&](PFocal_Table& table, Numbers& numbers) -> ErrorCode {
            for (const GFocal_Definition& footnote : footnotes)
                GLOG_TRY(Place(table, numbers, numbers.size(), footnote));
            return 0;
        });
    }
    ErrorCode Insert(uint32_t index, const GFocal_Definition& footnote) override
    {
        return Edit([&](PFocal_Table& table, Numbers& numbers) -> ErrorCode {
            if (index > numbers.size()) return GLOG_FAIL(5029);
            return Place(table, numbers, index, footnote);
        });
    }
    ErrorCode SetAt(uint32_t index, const GFocal_Definition& footnote) override
    {
        return Edit([&](PFocal_Table& table, Numbers& numbers) -> ErrorCode {
            if (index >= numbers.size()) return GLOG_FAIL(5029);
            numbers.erase(numbers.begin() + index); // which may be this very footnote
            return Place(table, numbers, index, footnote);
        });
    }
    ErrorCode Remove(uint32_t index, uint32_t count) override
    {
        return Edit([&](PFocal_Table&, Numbers& numbers) -> ErrorCode {
            if (index >= numbers.size() || count > numbers.size() - index) return GLOG_FAIL(5029);
            if (count == 0) return GLOG_FAIL(5500);
            numbers.erase(numbers.begin() + index, numbers.begin() + index + count);
            return 0;
        });
    }
    ErrorCode RemoveAll() override
    {
        return Edit([](PFocal_Table&, Numbers& numbers) -> ErrorCode {
            numbers.clear();
            return 0;
        });
    }
    ErrorCode Truncate(uint32_t count) override
    {
        return Edit([&](PFocal_Table&, Numbers& numbers) -> ErrorCode {
            if (count >= numbers.size()) return GLOG_FAIL(5029);
            numbers.resize(count);
            return 0;
        });
    }
    ErrorCode CopyFrom(const GFocal_DefinitionList& source) override
    {
        return Edit([&](PFocal_Table& table, Numbers& numbers) -> ErrorCode {
            std::vector<GFocal_Definition> footnotes;
            GLOG_TRY(source.GetAll(footnotes));
            numbers.clear();
            for (const GFocal_Definition& footnote : footnotes)
                GLOG_TRY(Place(table, numbers, numbers.size(), footnote));
            return 0;
        });
    }

    ErrorCode Reset() override { return GLOG_FAIL(5012); }
    ErrorCode Clone(GPtr_Object*&) const override { return GLOG_FAIL(5012); }

private:
    ErrorCode Read(FunctionRef<ErrorCode(PFocal_Table& table, const Numbers& numbers)> read) const
    {
        return m_opening.Read([&](PFocal_Table& table) -> ErrorCode {
            Numbers numbers;
            GLOG_TRY(PFocal_GetCellFootnotes(table, m_cell, numbers));
            return read(table, numbers);
        });
    }
    ErrorCode Edit(FunctionRef<ErrorCode(PFocal_Table& table, Numbers& numbers)> edit)
    {
        return m_opening.Write([&](PFocal_Table& table) -> ErrorCode {
            Numbers numbers;
            GLOG_TRY(PFocal_GetCellFootnotes(table, m_cell, numbers));
            GLOG_TRY(edit(table, numbers));
            return PFocal_SetCellFootnotes(table, m_cell, numbers);
        });
    }
    static ErrorCode Place(const PFocal_Table& table, Numbers& numbers, size_t index, const GFocal_Definition& footnote)
    {
        if (!table.annotations->footnoteSet->Contains(footnote)) return GLOG_FAIL(5674);
        int32_t number = 0;
        GLOG_TRY(footnote->GetId(number));
        if (std::ranges::find(numbers, number) != numbers.end()) return GLOG_FAIL(5501);
        numbers.insert(numbers.begin() + static_cast<std::ptrdiff_t>(index), static_cast<uint8_t>(number));
        return 0;
    }

    PFocal_Opening m_opening;
    uint32_t m_cell;
};

// Keeps the numbers that were read with the cells; a list is made when somebody asks for it.
class PFocal_CellFootnoteLists : public GFocal_CellFootnoteLists
{
public:
    PFocal_CellFootnoteLists(const PFocal_Table& table, std::vector<uint32_t> cells, GFocal_CellFootnotes footnotes)
        : m_opening(table), m_cells(std::move(cells)), m_footnotes(std::move(footnotes))
    {
    }

    ErrorCode GetCount(uint32_t& count) const override
    {
        count = static_cast<uint32_t>(m_footnotes.GetCellCount());
        return 0;
    }
    std::span<const uint8_t> GetNumbers(uint32_t cell) const override { return m_footnotes.Get(cell); }

    ErrorCode GetCellFootnotes(uint32_t cell, bool& has,
                               GPtr_SmartPointer<GFocal_DefinitionCollector>& footnotes) const override
    {
        if (cell >= m_footnotes.GetCellCount()) return GLOG_FAIL(5029);
        has = false;
        if (m_cells.empty()) {
            GPtr_SmartPointer<GMemarr_PointerArray<GSval_Value>> none;
            GLOG_TRY(none.Create());
            return footnotes.Assign(none.GetObject());
        }
        GPtr_SmartPointer<PFocal_CellFootnoteList> list;
        GLOG_TRY(list.Create(m_opening, m_cells[cell]));
        uint32_t count = 0; // another list may have changed it since the cells were read
        GLOG_TRY(list->GetCount(count));
        has = count != 0;
        return footnotes.Assign(list.GetObject());
    }

private:
    PFocal_Opening m_opening;
    std::vector<uint32_t> m_cells;
    GFocal_CellFootnotes m_footnotes;
};

} // namespace

ErrorCode PFocal_CreateCellFootnoteLists(PFocal_Table& table, std::vector<uint32_t> cells,
                                         GFocal_CellFootnotes footnotes,
                                         GPtr_SmartPointer<GFocal_CellFootnoteLists>& lists)
{
    GPtr_SmartPointer<PFocal_CellFootnoteLists> made;
    GLOG_TRY(made.Create(table, std::move(cells), std::move(footnotes)));
    return lists.Assign(made.GetObject());
}
