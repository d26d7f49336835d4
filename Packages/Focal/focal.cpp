#include "Packages/Focal/structure_p.h"

#include <algorithm>

// The everyday calls: items of a dimension, texts of the table, and the table as a whole.

// ---- Handles ----

ErrorCode GFocal_InitHandle(GFocal_Handle& handle)
{
    handle = GFOCAL_NO_TABLE;
    return 0;
}

ErrorCode GFocal_GetHandleMode(GFocal_Handle handle, int32_t& mode)
{
    mode = (handle & GFOCAL_READ_ONLY_BIT) != 0 ? 2 : 4;
    return 0;
}

ErrorCode GFocal_IsOpen(GFocal_Handle handle, bool& open)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5683);
    PFocal_Table* table = nullptr;
    open = handle != GFOCAL_NO_TABLE && PFocal_TheEngine().tables.Lookup(handle, table) == 0;
    return 0;
}

ErrorCode GFocal_GetPath(GFocal_Handle handle, std::string& path)
{
    return PFocal_Tell(handle, path, [](const PFocal_Table& table) { return table.path; });
}

ErrorCode GFocal_GetTableType(GFocal_Handle handle, int32_t& type)
{
    return PFocal_Tell(handle, type, [](const PFocal_Table& table) { return table.information.type; });
}

// ---- Texts of the table ----

namespace {

constexpr int32_t MostAuthorCharacters = 64; // of what is given, whatever is stored

ErrorCode GetText(GFocal_Handle handle, int32_t language, CString PFocal_Language::*which, CString& text, int32_t most)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        text = table.Language(table.TextSlot(language)).*which;
        text.Truncate(std::max(most, 0));
        return 0;
    });
}

ErrorCode SetText(GFocal_Handle handle, int32_t language, ErrorCode (PFocal_Table::*set)(int32_t, const CString&),
                  const CString& text)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(PFocal_CheckLanguage(table, language));
        GLOG_TRY((table.*set)(language, text));
        return 0;
    });
}

} // namespace

ErrorCode GFocal_GetTitle(GFocal_Handle handle, int32_t language, CString& title, int32_t most)
{
    return GetText(handle, language, &PFocal_Language::title, title, most);
}

ErrorCode GFocal_SetTitle(GFocal_Handle handle, int32_t language, const CString& title)
{
    return SetText(handle, language, &PFocal_Table::SetTitle, title);
}

ErrorCode GFocal_GetAuthor(GFocal_Handle handle, int32_t language, CString& author)
{
    return GetText(handle, language, &PFocal_Language::author, author, MostAuthorCharacters);
}

ErrorCode GFocal_SetAuthor(GFocal_Handle handle, int32_t language, const CString& author)
{
    return SetText(handle, language, &PFocal_Table::SetAuthor, author);
}

ErrorCode GFocal_GetCategory(GFocal_Handle handle, int32_t language, CString& category)
{
    return GetText(handle, language, &PFocal_Language::category, category, MostAuthorCharacters);
}

ErrorCode GFocal_SetCategory(GFocal_Handle handle, int32_t language, const CString& category)
{
    return SetText(handle, language, &PFocal_Table::SetCategory, category);
}

// ---- Items ----

ErrorCode GFocal_IsItemPresent(GFocal_Handle handle, int32_t dimension, int32_t item, bool& present)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        const PFocal_Dimension& state = table.Dimension(dimension);
        if (item < 0 || item >= state.Slots()) return GLOG_FAIL(5600);
        present = state.HasItem(item);
        return 0;
    });
}

ErrorCode GFocal_ForEachItem(GFocal_Handle handle, int32_t dimension, GFocal_ItemVisitor visit)
{
    return PFocal_Call(handle, PFocal_WalkMode(handle), [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        bool stop = false;
        // The visitor may add and delete: nothing is held from one item to the next.
        for (int32_t item = 0; !stop && dimension < table.DimensionCount(); ++item) {
            const PFocal_Dimension& state = table.Dimension(dimension);
            if (item >= state.Slots()) break;
            if (state.HasItem(item)) GLOG_TRY(visit(item, stop));
        }
        return 0;
    });
}

ErrorCode GFocal_GetItemCode(GFocal_Handle handle, int32_t dimension, int32_t language, int32_t item, CString& code,
                             int32_t most)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckItem(dimension, item));
        GLOG_TRY(PFocal_GetItemCode(table, dimension, language, item, code, most));
        return 0;
    });
}

ErrorCode GFocal_CheckItemCode(GFocal_Handle handle, int32_t dimension, const CString& code, bool& exists)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(table.CheckItemCode(dimension, code, exists));
        return 0;
    });
}

ErrorCode GFocal_FindItemByCode(GFocal_Handle handle, int32_t dimension, const CString& code, int32_t& item,
                                bool& found)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(table.FindItemByCode(dimension, code, item, found));
        return 0;
    });
}

ErrorCode GFocal_GetItemByCode(GFocal_Handle handle, int32_t dimension, const CString& code, int32_t& item)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(table.GetItemByCode(dimension, code, item));
        return 0;
    });
}

ErrorCode GFocal_AddItem(GFocal_Handle handle, int32_t dimension, const CString& code, int32_t& item)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(PFocal_AddItem(table, dimension, code, item));
        return 0;
    });
}

ErrorCode GFocal_AddTimePeriod(GFocal_Handle handle, int32_t dimension, int32_t day, int32_t& item)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(table.CheckTimeSeries());
        GLOG_TRY(PFocal_AddTimePeriod(table, dimension, day, item));
        return 0;
    });
}

ErrorCode GFocal_HasPeriod(GFocal_Handle handle, int32_t dimension, int32_t day, bool& found)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        if (table.Dimension(dimension).type != GFOCAL_TIME_SERIES_DIMENSION) return GLOG_FAIL(5000);
        int32_t item = 0;
        GLOG_TRY(PFocal_FindItemByDate(table, dimension, day, item, found));
        return 0;
    });
}

ErrorCode GFocal_FindViewPeriod(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension, int32_t day,
                                bool& found)
{
    int32_t position = 0;
    return GFocal_FindViewItemByDate(handle, view, dimension, day, position, found);
}

ErrorCode GFocal_BuildCodeIndex(GFocal_Handle handle, int32_t dimension)
{
    return PFocal_Call(handle, GFocal_LockMode::WriteUnchecked, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(table.BuildCodeIndex(dimension));
        return 0;
    });
}

ErrorCode GFocal_HasCodeIndex(GFocal_Handle handle, int32_t dimension, bool& has)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        has = table.Dimension(dimension).codes.wanted;
        return 0;
    });
}

// ---- Values of fields, as a view shows them ----

ErrorCode GFocal_GetViewItemFieldText(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension,
                                      int32_t language, int32_t field, int32_t position, CString& text, int32_t most)
{
    std::vector<CString> texts;
    GLOG_TRY(GFocal_GetViewItemFieldTexts(handle, view, dimension, language, field, {&position, 1}, texts, most));
    text = std::move(texts[0]);
    return 0;
}

ErrorCode GFocal_GetViewItemFieldTexts(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension,
                                       int32_t language, int32_t field, std::span<const int32_t> positions,
                                       std::vector<CString>& texts, int32_t most)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(dimension, field, index));
        if (!table.hasLanguageTable && language == 1) language = 0;
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view, dimension));
        if (converter.IsConverting()) {
            GLOG_TRY(PFocal_FormatConvertedPeriods(converter, language, positions, texts, most));
            return 0;
        }
        for (const int32_t item : positions)
            GLOG_TRY(table.CheckItem(dimension, item));
        GLOG_TRY(PFocal_GetItemFieldTexts(table, dimension, language, table.information.periodicity,
                                          view.GetFiscalMonth(), index, positions, texts, most));
        return 0;
    });
}

ErrorCode GFocal_GetSortedViewItems(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension,
                                    std::vector<int32_t>& shown, std::vector<int32_t>& items)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view, dimension));
        GLOG_TRY(PFocal_GetSortedItems(table, converter, dimension, shown, items));
        return 0;
    });
}

ErrorCode GFocal_ForEachItemFieldText(GFocal_Handle handle, int32_t dimension, int32_t field,
                                      GFocal_ItemTextVisitor visit)
{
    return PFocal_Call(handle, PFocal_WalkMode(handle), [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(dimension, field, index));
        GLOG_TRY(PFocal_ForEachItemText(table, dimension, index, PFocal_FirstLanguage(table), visit));
        return 0;
    });
}

// ---- The table as a whole ----

ErrorCode GFocal_IsLocked(GFocal_Handle handle, bool& locked)
{
    return PFocal_Tell(handle, locked, [](const PFocal_Table& table) { return table.HasFlag(PFOCAL_LOCKED); });
}

ErrorCode GFocal_SetLocked(GFocal_Handle& handle, bool lock)
{
    const GFocal_Handle writable = handle & ~GFOCAL_READ_ONLY_BIT;
    return PFocal_Call(writable, GFocal_LockMode::WriteUnchecked, [&](PFocal_Table& table) -> ErrorCode {
        if (table.readOnlyFile) return GLOG_FAIL(6478);
        GLOG_TRY(table.WriteBack());
        table.SetFlag(PFOCAL_LOCKED, lock);
        table.changed = true;
        handle = lock ? writable | GFOCAL_READ_ONLY_BIT : writable;
        return 0;
    });
}

ErrorCode GFocal_RemoveData(GFocal_Handle handle)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        if (!table.HasCells()) return GLOG_FAIL(5000);
        PFocal_ForgetCellBuffer(table);
        GLOG_TRY(PFocal_EmptyCellBlocks(table));
        table.SetFlag(PFOCAL_NO_DATA, true);
        table.changed = true;
        return 0;
    });
}

ErrorCode GFocal_Purge(GFocal_Handle handle)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(PFocal_PurgeDeletedItems(table));
        GLOG_TRY(table.WriteBack());
        GLOG_TRY(GIfile_Compact(table.file.get()));
        return 0;
    });
}

ErrorCode GFocal_PutCell(GFocal_Handle handle, std::span<const int32_t> items, double value, uint8_t missing,
                         int32_t mode, const GFocal_CellFootnotes* footnotes)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        if (items.size() != table.dimensions.size()) return GLOG_FAIL(5000);
        for (size_t i = 0; i < items.size(); ++i)
            if (items[i] < 0 || items[i] >= table.dimensions[i].Slots()) return GLOG_FAIL(5600);
        GLOG_TRY(PFocal_BufferCell(table, PFocal_CellIndex(table, items), value, missing, footnotes, mode));
        return 0;
    });
}

ErrorCode GFocal_FlushCells(GFocal_Handle handle)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(PFocal_FlushCellBuffer(table));
        return 0;
    });
}
