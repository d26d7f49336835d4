#include "Packages/Zview/zview_p.h"

#include "Packages/Focal/maps.h"
#include "Packages/Focalu/focalu.h"
#include "Packages/Jdate/jdate.h"

#include <map>

// What is current, selected, shown and hidden, and the items themselves.

// ---- The current position ----

namespace {

// Scrolls by whole rows or columns, as little as needed.
void KeepInSight(int32_t current, int32_t page, int32_t& first)
{
    if (current < first)
        first = current;
    else if (page != 0 && current >= first + page)
        first = current - page + 1;
}

} // namespace

void GZview_View::MoveTo(int32_t number, GZview_PositionIndex position)
{
    const int32_t last = m_layout.Dimension(number).GetPositionCount() - 1;
    SetLayoutCurrentPosition(m_layout, number, GZview_PositionIndex(std::min(std::max(int32_t{position}, 0), last)));
    RecomputeGridIndexes();
    KeepInSight(m_layout.nCurrentRow, m_layout.nPageRows, m_layout.nFirstRow);
    KeepInSight(m_layout.nCurrentColumn, m_layout.nPageColumns, m_layout.nFirstColumn);
}

ErrorCode GZview_View::GetCurrentPosition(int32_t dimension, GZview_PositionIndex& position) const
{
    GLOG_TRY(CheckDimension(dimension));
    position = m_layout.Dimension(dimension).nCurrentPosition;
    return 0;
}

ErrorCode GZview_View::SetCurrentPosition(int32_t dimension, GZview_PositionIndex position)
{
    GLOG_TRY(CheckDimension(dimension));
    const int32_t count = m_layout.Dimension(dimension).GetPositionCount();
    if (count > 0 && (position < 0 || position >= count)) return GLOG_FAIL(5000);
    MoveTo(dimension, position);
    return 0;
}

ErrorCode GZview_View::SetCurrentPositionRaw(int32_t dimension, GZview_PositionIndex position)
{
    GLOG_TRY(CheckDimension(dimension));
    if (position >= 0) GLOG_TRY(CheckPosition(dimension, position));
    m_layout.Dimension(dimension).nCurrentPosition = position;
    return 0;
}

ErrorCode GZview_View::NextPosition(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    const int32_t next = state.nCurrentPosition + 1;
    MoveTo(dimension, GZview_PositionIndex(next < state.GetPositionCount() ? next : 0));
    return 0;
}

ErrorCode GZview_View::PreviousPosition(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    const int32_t previous = state.nCurrentPosition - 1;
    MoveTo(dimension, GZview_PositionIndex(previous >= 0 ? previous : state.GetPositionCount() - 1));
    return 0;
}

void GZview_View::GetCurrentCell(int32_t& row, int32_t& column) const
{
    row = m_layout.nCurrentRow;
    column = m_layout.nCurrentColumn;
}

// ---- Items at positions ----

ErrorCode GZview_View::GetPositionCount(int32_t dimension, int32_t& count) const
{
    GLOG_TRY(CheckDimension(dimension));
    count = m_layout.Dimension(dimension).GetPositionCount();
    return 0;
}

ErrorCode GZview_View::GetUsedPositionCount(int32_t dimension, int32_t& count) const
{
    GLOG_TRY(CheckDimension(dimension));
    count = m_layout.Dimension(dimension).GetUsedCount();
    return 0;
}

ErrorCode GZview_View::GetCurrentItem(int32_t dimension, GZview_ItemNumber& item) const
{
    GLOG_TRY(CheckDimension(dimension));
    return GetItemAtPosition(dimension, m_layout.Dimension(dimension).nCurrentPosition, item);
}

ErrorCode GZview_View::GetItemAtPosition(int32_t dimension, GZview_PositionIndex position,
                                         GZview_ItemNumber& item) const
{
    GLOG_TRY(CheckPosition(dimension, position));
    item = m_layout.Dimension(dimension).GetItemAt(position);
    return 0;
}

ErrorCode GZview_View::GetStoredItem(int32_t dimension, GZview_PositionIndex position, int32_t& item) const
{
    GLOG_TRY(CheckPosition(dimension, position));
    if (IsConverted(dimension)) return GLOG_FAIL(5012);
    item = m_layout.Dimension(dimension).GetItemAt(position);
    return 0;
}

ErrorCode GZview_View::FindPositionOfItem(int32_t dimension, GZview_ItemNumber item, GZview_PositionIndex& position,
                                          bool& found) const
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    found = false;
    for (GZview_PositionIndex candidate(0); candidate < state.GetPositionCount() && !found; ++candidate) {
        found = state.GetItemAt(candidate) == item;
        if (found) position = candidate;
    }
    return 0;
}

ErrorCode GZview_View::GetTableItem(int32_t dimension, GZview_PositionIndex position, int32_t& item) const
{
    GZview_ItemNumber shown;
    GLOG_TRY(GetItemAtPosition(dimension, position, shown));
    GLOG_TRY(GFocal_GetViewItem(m_table, m_timeSeries, dimension, shown, item));
    return 0;
}

ErrorCode GZview_View::EnumerateUsedItems(int32_t dimension, GZview_ItemVisitor visit) const
{
    GLOG_TRY(CheckDimension(dimension));
    // A list of its own: the callback may change what is shown.
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    std::vector<GZview_ItemNumber> items(static_cast<size_t>(state.GetUsedCount()));
    for (int32_t i = 0; i < std::ssize(items); ++i)
        items[static_cast<size_t>(i)] = state.GetItemAt(state.GetUsedPosition(i));
    bool stop = false;
    for (size_t i = 0; i < items.size() && !stop; ++i)
        GLOG_TRY(visit(items[i], stop));
    return 0;
}

ErrorCode GZview_View::ForEachUsedTableItem(int32_t dimension,
                                            FunctionRef<ErrorCode(int32_t item, bool& stop)> visit) const
{
    return EnumerateUsedItems(dimension, [&](GZview_ItemNumber shown, bool& stop) -> ErrorCode {
        int32_t item = 0;
        GLOG_TRY(GFocal_GetViewItem(m_table, m_timeSeries, dimension, shown, item));
        GLOG_TRY(visit(item, stop));
        return 0;
    });
}

// ---- Selection ----

ErrorCode GZview_View::GetSelectionCount(int32_t dimension, int32_t& count) const
{
    GLOG_TRY(CheckDimension(dimension));
    count = static_cast<int32_t>(m_layout.Dimension(dimension).aSelection.size());
    return 0;
}

ErrorCode GZview_View::IsSelected(int32_t dimension, GZview_PositionIndex position, bool& selected) const
{
    GLOG_TRY(CheckDimension(dimension));
    selected = m_layout.Dimension(dimension).IsSelected(position);
    return 0;
}

ErrorCode GZview_View::IsPositionUsed(int32_t dimension, GZview_PositionIndex position, bool& used) const
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    used = state.aSelection.empty() || state.IsSelected(position);
    return 0;
}

ErrorCode GZview_View::ClearSelection(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    m_layout.Dimension(dimension).aSelection.clear();
    return 0;
}

ErrorCode GZview_View::SelectAll(int32_t dimension, bool skipCollections)
{
    GLOG_TRY(ClearSelection(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    ErrorCode first = 0;
    std::vector<GZview_PositionIndex> selection;
    for (GZview_PositionIndex position(0); position < state.GetPositionCount(); ++position) {
        int32_t kind = GFOCAL_NO_GROUP;
        const ErrorCode code = skipCollections ? GetItemKind(dimension, position, kind) : 0;
        if (first == 0) first = code;
        if (code == 0 && kind != GFOCAL_COLLECTION) selection.push_back(position);
    }
    state.aSelection = std::move(selection);
    return first == 0 ? 0 : GLOG_FAIL(first);
}

ErrorCode GZview_View::SelectRange(int32_t dimension, GZview_PositionIndex from, GZview_PositionIndex to)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    const int32_t last = std::min(int32_t{to}, state.GetPositionCount() - 1);
    if (from < 0 || from > last) return GLOG_FAIL(5000);
    std::vector<GZview_PositionIndex>& selection = state.aSelection;
    const auto begin = std::ranges::lower_bound(selection, from);
    const auto end = std::ranges::upper_bound(selection, GZview_PositionIndex(last));
    std::vector<GZview_PositionIndex> merged(selection.begin(), begin);
    for (int32_t position = from; position <= last; ++position)
        merged.emplace_back(position);
    merged.insert(merged.end(), end, selection.end());
    selection = std::move(merged);
    return 0;
}

ErrorCode GZview_View::DeselectRange(int32_t dimension, GZview_PositionIndex one, GZview_PositionIndex other)
{
    GLOG_TRY(CheckDimension(dimension));
    const auto [low, high] = std::minmax(one, other);
    std::erase_if(m_layout.Dimension(dimension).aSelection, [low = low, high = high](GZview_PositionIndex position) {
        return position >= low && position <= high;
    });
    return 0;
}

// 7003 for an item that is not shown.
ErrorCode GZview_View::SelectItem(int32_t dimension, GZview_ItemNumber item)
{
    GZview_PositionIndex position;
    bool found = false;
    GLOG_TRY(FindPositionOfItem(dimension, item, position, found));
    std::vector<GZview_PositionIndex>& selection = m_layout.Dimension(dimension).aSelection;
    if (!found) return GLOG_FAIL(selection.empty() ? 7003 : 5000);
    const auto place = std::ranges::lower_bound(selection, position);
    if (place == selection.end() || *place != position) selection.insert(place, position);
    return 0;
}

ErrorCode GZview_View::SelectItemByPlainCode(int32_t dimension, const CString& code, bool& exists)
{
    int32_t item = 0;
    GLOG_TRY(FindStoredItem(dimension, code, item, exists));
    if (exists) GLOG_TRY(SelectItem(dimension, GZview_ItemNumber(item)));
    return 0;
}

ErrorCode GZview_View::SelectPeriodByDate(int32_t dimension, int32_t day, bool& found)
{
    int32_t period = 0;
    GLOG_TRY(GFocal_FindViewItemByDate(m_table, m_timeSeries, dimension, day, period, found));
    if (found) GLOG_TRY(SelectItem(dimension, GZview_ItemNumber(period)));
    return 0;
}

// ---- Hiding and showing ----

ErrorCode GZview_View::ShowAllItems(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    PZview_KeepItems keep(state);
    for (GZview_ItemEntry& entry : state.aItemOrder)
        entry.hidden = false;
    keep.Restore();
    MoveTo(dimension, state.nCurrentPosition);
    return 0;
}

ErrorCode GZview_View::HideAllItems(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    for (GZview_ItemEntry& entry : state.aItemOrder)
        entry.hidden = true;
    state.aSelection.clear();
    PZview_RebuildPositionMap(state);
    MoveTo(dimension, {});
    return 0;
}

ErrorCode GZview_View::InvertHidden(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    if (state.GetPositionCount() == state.aItemOrder.Count()) return ERROR_CANCELLED;
    for (GZview_ItemEntry& entry : state.aItemOrder)
        entry.hidden = !entry.hidden;
    state.aSelection.clear();
    PZview_RebuildPositionMap(state);
    MoveTo(dimension, GZview_PositionIndex(0));
    return 0;
}

ErrorCode GZview_View::ShowOnlyItems(int32_t dimension, std::span<const int32_t> items)
{
    GLOG_TRY(CheckDimension(dimension));
    int32_t slots = 0;
    GLOG_TRY(GFocal_GetViewSlotCount(m_table, dimension, slots));
    std::vector<bool> wanted(static_cast<size_t>(slots));
    for (const int32_t item : items) {
        if (item < 0 || item >= slots) return GLOG_FAIL(5000);
        wanted[static_cast<size_t>(item)] = true;
    }
    GZview_Dimension& state = m_layout.Dimension(dimension);
    PZview_KeepItems keep(state);
    for (GZview_ItemEntry& entry : state.aItemOrder)
        entry.hidden = entry.item >= slots || !wanted[static_cast<size_t>(int32_t{entry.item})];
    keep.Restore();
    MoveTo(dimension, GZview_PositionIndex(0));
    return 0;
}

// Every dimension with a selection shows its selected items, or the others. The current item stays current while it is
// shown.
ErrorCode GZview_View::ApplySelections(bool showSelected)
{
    for (int32_t number = 0; number < GetDimensionCount(); ++number) {
        GZview_Dimension& state = m_layout.Dimension(number);
        if (state.aSelection.empty()) continue;
        const bool keepsPlace = !showSelected || state.IsSelected(state.nCurrentPosition);
        PZview_KeepItems keep(state);
        for (GZview_PositionIndex position(0); position < state.GetPositionCount(); ++position)
            state.aItemOrder[state.aPositionMap[position]].hidden = state.IsSelected(position) != showSelected;
        keep.Restore();
        state.aSelection.clear();
        state.ListWindow.nFirst = GZview_PositionIndex(0);
        m_layout.nFirstRow = 0;
        MoveTo(number, keepsPlace ? state.nCurrentPosition : GZview_PositionIndex(0));
    }
    return 0;
}

ErrorCode GZview_View::ShowOnlySelected()
{
    return ApplySelections(true);
}

ErrorCode GZview_View::HideSelectedItems()
{
    return ApplySelections(false);
}

// 5000 for an item that the view does not have.
ErrorCode GZview_View::ShowItem(int32_t dimension, GZview_ItemNumber item)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    const auto entry = std::ranges::find(state.aItemOrder, item, &GZview_ItemEntry::item);
    if (entry == state.aItemOrder.end()) return GLOG_FAIL(5000);
    if (!entry->hidden) return 0;
    PZview_KeepItems keep(state);
    entry->hidden = false;
    keep.Restore();
    MoveTo(dimension, state.nCurrentPosition);
    return 0;
}

ErrorCode GZview_View::ShowItemByPlainCode(int32_t dimension, const CString& code, bool& exists)
{
    int32_t item = 0;
    GLOG_TRY(FindStoredItem(dimension, code, item, exists));
    if (exists) GLOG_TRY(ShowItem(dimension, GZview_ItemNumber(item)));
    return 0;
}

ErrorCode GZview_View::ShowPeriodByDate(int32_t dimension, int32_t day, bool& found)
{
    int32_t period = 0;
    GLOG_TRY(GFocal_FindViewItemByDate(m_table, m_timeSeries, dimension, day, period, found));
    if (found) GLOG_TRY(ShowItem(dimension, GZview_ItemNumber(period)));
    return 0;
}

ErrorCode GZview_View::ShowItemByCode(int32_t dimension, const CString& code)
{
    int32_t type = 0;
    int32_t item = 0;
    bool found = false;
    GLOG_TRY(GetDimensionType(dimension, type));
    if (type == GFOCAL_TIME_SERIES_DIMENSION) {
        int32_t day = 0;
        GLOG_TRY(ParsePeriodCode(code, day));
        GLOG_TRY(GFocal_FindViewItemByDate(m_table, m_timeSeries, dimension, day, item, found));
    } else {
        GLOG_TRY(GFocal_FindItemByCode(m_table, dimension, code, item, found));
    }
    if (!found) return GLOG_FAIL(5607);
    GLOG_TRY(ShowItem(dimension, GZview_ItemNumber(item)));
    return 0;
}

ErrorCode GZview_View::IsItemCodeShown(int32_t dimension, const CString& code, bool& shown) const
{
    GLOG_TRY(CheckDimension(dimension));
    int32_t item = 0;
    bool found = false;
    GLOG_TRY(FindStoredItem(dimension, code, item, found));
    if (!found) return GLOG_FAIL(5607);
    const GZview_ItemOrder& order = m_layout.Dimension(dimension).aItemOrder;
    const auto entry = std::ranges::find(order, GZview_ItemNumber(item), &GZview_ItemEntry::item);
    if (entry == order.end()) return GLOG_FAIL(5000);
    shown = !entry->hidden;
    return 0;
}

// An item of the table by its code. Periods that the view makes have none.
ErrorCode GZview_View::FindStoredItem(int32_t dimension, const CString& code, int32_t& item, bool& found) const
{
    if (IsConverted(dimension)) return GLOG_FAIL(5012);
    GLOG_TRY(GFocal_FindItemByCode(m_table, dimension, code, item, found));
    return 0;
}

// ---- Adding and deleting items ----

// The new item becomes an entry at a place of the display order, shown and current, and the table learns the order.
ErrorCode GZview_View::InsertEntry(int32_t dimension, int32_t item, GZview_EntryIndex place)
{
    constexpr int32_t OnNoMap = -1;
    GZview_Dimension& state = m_layout.Dimension(dimension);
    state.aSelection.clear();
    state.aItemOrder.insert(state.aItemOrder.begin() + place, {GZview_ItemNumber(item)});
    PZview_RebuildPositionMap(state);
    MoveTo(dimension, PZview_FindPositionNear(state, place));
    if (state.aItemOrder.size() > 1) GLOG_TRY(StoreOrder(dimension));
    int32_t type = 0;
    GLOG_TRY(GetDimensionType(dimension, type));
    if (type == GFOCAL_GEOGRAPHIC_DIMENSION) GLOG_TRY(GFocal_SetItemMapIndex(m_table, dimension, item, OnNoMap));
    GLOG_TRY(OnItemAdded(dimension, item));
    GLOG_TRY(RereadFields(dimension));
    return 0;
}

ErrorCode GZview_View::AddItem(int32_t dimension, const CString& code, int32_t& item)
{
    GLOG_TRY(CheckDimension(dimension));
    if (IsConverted(dimension)) return GLOG_FAIL(5012);
    GLOG_TRY(GFocalu_AddItem(m_table, dimension, code, item));
    GLOG_TRY(InsertEntry(dimension, item, GZview_EntryIndex(m_layout.Dimension(dimension).aItemOrder.Count())));
    return 0;
}

ErrorCode GZview_View::AddItemAtCurrent(int32_t dimension, const CString& code, bool before)
{
    GLOG_TRY(CheckDimension(dimension));
    if (IsConverted(dimension)) return GLOG_FAIL(5012);
    bool exists = false;
    GLOG_TRY(GFocal_CheckItemCode(m_table, dimension, code, exists));
    if (exists) return GLOG_FAIL(5000);
    int32_t item = 0;
    GLOG_TRY(GFocalu_AddItem(m_table, dimension, code, item));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    GZview_EntryIndex place(state.aItemOrder.Count());
    if (state.aPositionMap.Has(state.nCurrentPosition)) {
        place = state.aPositionMap[state.nCurrentPosition];
        if (!before) ++place;
    }
    GLOG_TRY(InsertEntry(dimension, item, place));
    return 0;
}

ErrorCode GZview_View::InsertItem(int32_t firstDay, int32_t lastDay)
{
    constexpr int32_t MostEntries = 65534;
    GLOG_TRY(RequireTimeSeries());
    const int32_t number = GetDimensionCount() - 1;
    std::vector<int32_t> missing;
    for (int32_t day = firstDay; day <= lastDay;) {
        int32_t start = 0;
        int32_t end = 0;
        bool has = false;
        GLOG_TRY(GJdate_GetPeriodStart(day, m_periodicity, 1, start));
        GLOG_TRY(GJdate_GetPeriodEnd(day, m_periodicity, 1, end));
        GLOG_TRY(GFocal_HasPeriod(m_table, number, start, has));
        if (!has) missing.push_back(start);
        if (std::ssize(missing) > MostEntries) break;
        day = end + 1;
    }
    if (missing.empty()) return GLOG_FAIL(7008);
    int32_t count = 0;
    GLOG_TRY(GFocal_GetItemCount(m_table, number, count));
    if (count + std::ssize(missing) > MostEntries) return GLOG_FAIL(5000);

    GZview_Dimension& dimension = m_layout.Dimension(number);
    ErrorCode code = 0;
    for (size_t i = 0; i < missing.size() && code == 0; ++i) {
        int32_t item = 0;
        code = GFocal_AddTimePeriod(m_table, number, missing[i], item);
        if (code == 0 && !IsConverting()) dimension.aItemOrder.push_back({GZview_ItemNumber(item)});
    }
    dimension.aSelection.clear();
    if (IsConverting()) GLOG_TRY(ShowAllPeriods());
    PZview_RebuildPositionMap(dimension);
    MoveTo(number, dimension.nCurrentPosition);
    GLOG_TRY(code);
    if (m_definition) GLOG_TRY(m_definition->OnPeriodsAdded());
    return 0;
}

ErrorCode GZview_View::AddTotalItem(int32_t dimension)
{
    GLOG_TRY(GFocalu_AddTotalItem(m_table, dimension));
    GLOG_TRY(RebuildDimension(dimension));
    return 0;
}

ErrorCode GZview_View::DeleteItem(int32_t dimension, GZview_PositionIndex position)
{
    int32_t item = 0;
    GLOG_TRY(GetStoredItem(dimension, position, item));
    m_layout.Dimension(dimension).aSelection.clear();
    GLOG_TRY(DeleteItems(dimension, {&item, 1}));
    return 0;
}

ErrorCode GZview_View::DeleteSelectedItems(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    if (state.aSelection.empty()) return 0;
    if (IsConverted(dimension)) return GLOG_FAIL(5012);
    std::vector<int32_t> items;
    for (const GZview_PositionIndex position : state.aSelection)
        items.push_back(state.GetItemAt(position));
    state.aSelection.clear();
    GLOG_TRY(DeleteItems(dimension, items));
    return 0;
}

// The view drops those that are gone, also when the table refused some of them.
ErrorCode GZview_View::DeleteItems(int32_t dimension, std::span<const int32_t> items)
{
    GZview_Dimension& state = m_layout.Dimension(dimension);
    const ErrorCode code = GFocal_DeleteItems(m_table, dimension, items);
    std::vector<int32_t> gone;
    for (const int32_t item : items) {
        bool present = false;
        if (GFocal_IsItemPresent(m_table, dimension, item, present) != 0 || !present) gone.push_back(item);
    }
    std::ranges::sort(gone);
    const GZview_PositionIndex current = state.nCurrentPosition;
    std::erase_if(state.aItemOrder,
                  [&](const GZview_ItemEntry& entry) { return std::ranges::binary_search(gone, int32_t{entry.item}); });
    PZview_RebuildPositionMap(state);
    MoveTo(dimension, current);
    UpdateHasMaps();
    return code;
}

// ---- The display order ----

ErrorCode GZview_View::StoreOrder(int32_t dimension)
{
    std::vector<int32_t> items = PZview_ToEngine(m_layout.Dimension(dimension).aItemOrder);
    bool physical = false;
    GLOG_TRY(GFocal_SetItemOrder(m_table, dimension, items, physical));
    return 0;
}

// Where the table can, it moves the items themselves, which then have other numbers.
ErrorCode GZview_View::StoreItemOrder(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    if (state.aItemOrder.empty() || IsConverted(dimension)) return 0;
    std::vector<int32_t> items = PZview_ToEngine(state.aItemOrder);
    bool physical = true;
    GLOG_TRY(GFocal_SetItemOrder(m_table, dimension, items, physical));
    if (!physical) return 0;

    // Each item now has the number of its place.
    int32_t slots = 0;
    GLOG_TRY(GFocal_GetViewSlotCount(m_table, dimension, slots));
    std::vector<uint8_t> decimals(static_cast<size_t>(slots), static_cast<uint8_t>(m_decimals));
    std::map<GZview_ItemNumber, GZview_ItemNumber> numbers;
    for (GZview_EntryIndex place(0); place < state.aItemOrder.Count(); ++place) {
        const GZview_ItemNumber item = state.aItemOrder[place].item;
        numbers[item] = GZview_ItemNumber(int32_t{place});
        decimals[static_cast<size_t>(int32_t{place})] = GetItemDecimals(item);
    }
    if (dimension == m_decimalsDimension) m_itemDecimals = std::move(decimals);
    state.aItemOrder = PZview_FromEngine(items);
    for (GZview_OpenGroup& group : state.aOpenGroups) {
        group.group = numbers[group.group];
        for (GZview_ItemNumber& item : group.hidden)
            item = numbers[item];
        std::ranges::sort(group.hidden);
    }
    return 0;
}

// The order may have changed: the current item is looked up again.
ErrorCode GZview_View::TakeOrder(int32_t dimension, std::span<const int32_t> items)
{
    GZview_Dimension& state = m_layout.Dimension(dimension);
    GZview_ItemNumber current;
    if (state.aPositionMap.Has(state.nCurrentPosition)) current = state.GetItemAt(state.nCurrentPosition);
    state.aItemOrder = PZview_FromEngine(items);
    state.aSelection.clear();
    PZview_RebuildPositionMap(state);
    GLOG_TRY(MakeItemCurrent(dimension, current));
    return 0;
}

ErrorCode GZview_View::SortItemsByField(int32_t field, bool descending, bool numericText)
{
    GLOG_TRY(CheckDimension(m_currentDimension));
    if (IsConverted(m_currentDimension)) return GLOG_FAIL(5012);
    std::vector<int32_t> items = PZview_ToEngine(m_layout.Dimension(m_currentDimension).aItemOrder);
    GLOG_TRY(GFocal_SortItemsByField(m_table, m_currentDimension, field, descending, numericText, items));
    GLOG_TRY(TakeOrder(m_currentDimension, items));
    return 0;
}

ErrorCode GZview_View::OrderCurrentDimensionByCellValues(bool descending)
{
    GLOG_TRY(CheckDimension(m_currentDimension));
    std::vector<int32_t> current;
    for (int32_t dimension = 0; dimension < GetDimensionCount(); ++dimension) {
        GZview_ItemNumber item;
        GLOG_TRY(GetCurrentItem(dimension, item));
        current.push_back(item);
    }
    std::vector<int32_t> items = PZview_ToEngine(m_layout.Dimension(m_currentDimension).aItemOrder);
    GLOG_TRY(GFocal_SortItemsByViewCellValues(m_table, m_currentDimension, m_timeSeries, current, descending, items));
    GLOG_TRY(TakeOrder(m_currentDimension, items));
    return 0;
}
