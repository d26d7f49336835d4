#include "Packages/Focal/structure_p.h"
#include "Packages/Focal/undo.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>
#include <numeric>

namespace {

constexpr double Lowest = std::numeric_limits<double>::lowest();

// What the items are sorted by, one key for each place in the list.

class NumberKeys
{
public:
    using Key = double;

    explicit NumberKeys(size_t count) : m_keys(count) {}
    void Set(size_t place, double key) { m_keys[place] = std::isnan(key) ? Lowest : key; }
    Key Get(size_t place) const { return m_keys[place]; }
    int Compare(Key a, Key b) const { return a < b ? -1 : a > b ? 1 : 0; }

private:
    std::vector<Key> m_keys;
};

// Texts in people's order. Most comparisons end with eight bytes of the collation keys, those behind what all keys
// begin with.
class TextKeys
{
public:
    struct Key
    {
        uint64_t front;
        std::string_view rest;
    };

    explicit TextKeys(size_t count) : m_places(count) { m_texts.reserve(count * 32); }
    void Set(size_t place, std::string_view text)
    {
        const std::string key = Cp1252::CollationKey(text);
        if (m_texts.empty()) m_common = key;
        m_common.resize(static_cast<size_t>(std::ranges::mismatch(m_common, key).in1 - m_common.begin()));
        m_places[place] = {m_texts.size(), key.size()};
        m_texts += key;
    }
    Key Get(size_t place) const
    {
        const auto [start, length] = m_places[place];
        const auto key = std::string_view(m_texts).substr(start, length).substr(m_common.size());
        uint64_t front = 0;
        for (size_t i = 0; i < 8; ++i)
            front = front << 8 | (i < key.size() ? static_cast<uint8_t>(key[i]) : 0);
        return {front, key.substr(std::min<size_t>(8, key.size()))};
    }
    int Compare(const Key& a, const Key& b) const
    {
        if (a.front != b.front) return a.front < b.front ? -1 : 1;
        return a.rest.compare(b.rest);
    }

private:
    struct Place
    {
        size_t start;
        size_t length;
    };
    std::vector<Place> m_places;
    std::string m_texts;
    std::string m_common;
};

// Puts the list in the order of its keys. Equal ones stay in their order, also when descending.
template <class Keys>
void SortItems(const Keys& keys, bool descending, std::span<int32_t> items)
{
    struct Entry
    {
        typename Keys::Key key;
        uint32_t place;
        int32_t item;
    };
    std::vector<Entry> entries(items.size());
    for (size_t i = 0; i < items.size(); ++i)
        entries[i] = {keys.Get(i), static_cast<uint32_t>(i), items[i]};
    std::ranges::sort(entries, [&](const Entry& a, const Entry& b) {
        const int order = keys.Compare(a.key, b.key);
        return order == 0 ? a.place < b.place : (order < 0) != descending;
    });
    std::ranges::transform(entries, items.begin(), &Entry::item);
}

// The number that a text begins with. Texts that are no numbers come before all numbers and are equal to each other;
// one of nothing but blanks, signs and zeros is 0.
double NumberOf(std::string_view text)
{
    text = text.substr(0, 100);
    text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
    std::string_view digits = text;
    if (digits.starts_with('+')) digits.remove_prefix(1);
    const std::string_view first = digits.starts_with('-') ? digits.substr(1) : digits;
    double number = 0;
    if (!first.empty() && (Ascii::IsDigit(first[0]) || first[0] == '.'))
        std::from_chars(digits.data(), digits.data() + digits.size(), number);
    if (number != 0) return number;

    text.remove_prefix(std::min(text.find_first_not_of("+-"), text.size()));
    const size_t point = text.find('.');
    if (point != text.npos && text.find_first_not_of('0', point + 1) == text.npos) text = text.substr(0, point);
    return text.find_first_not_of('0') == text.npos ? 0 : Lowest;
}

// Calls visit(place) for every item of the list, with the value of its field, in the order of the slots.
template <class Visit>
ErrorCode ForEachValue(PFocal_FieldValues& values, std::span<const int32_t> items, Visit&& visit)
{
    std::vector<int32_t> places(items.size());
    std::iota(places.begin(), places.end(), 0);
    const auto slot = [&](int32_t place) { return PFocal_SlotOf(items[static_cast<size_t>(place)]); };
    if (!std::ranges::is_sorted(places, {}, slot)) std::ranges::sort(places, {}, slot);
    for (const int32_t place : places) {
        GLOG_TRY(values.Seek(slot(place)));
        visit(static_cast<size_t>(place));
    }
    return 0;
}

ErrorCode SortByField(PFocal_Table& table, int32_t dimension, int32_t index, bool descending, bool numericText,
                      std::span<int32_t> items)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    const int32_t type = values.GetType();
    if (type == GFOCAL_TEXT || type == GFOCAL_CODE) {
        PFocal_CodeRecord code;
        const auto text = [&]() -> std::string_view {
            if (type == GFOCAL_TEXT) return values.GetText();
            code = values.GetCode();
            return code.code;
        };
        if (!numericText) {
            TextKeys keys(items.size());
            GLOG_TRY(ForEachValue(values, items, [&](size_t place) { keys.Set(place, text()); }));
            SortItems(keys, descending, items);
            return 0;
        }
        NumberKeys keys(items.size());
        GLOG_TRY(ForEachValue(values, items, [&](size_t place) { keys.Set(place, NumberOf(text())); }));
        SortItems(keys, descending, items);
        return 0;
    }

    const auto number = [&]() -> double {
        switch (type) {
        case GFOCAL_DOUBLE:
            return values.GetReal();
        case GFOCAL_BOOLEAN:
            return values.GetFlag();
        case GFOCAL_DATE:
            return values.GetDay();
        default:
            return values.GetNumber();
        }
    };
    if (type != GFOCAL_SHORT && type != GFOCAL_LONG && type != GFOCAL_DOUBLE && type != GFOCAL_BOOLEAN &&
        type != GFOCAL_DATE)
        return GLOG_FAIL(5611);
    NumberKeys keys(items.size());
    GLOG_TRY(ForEachValue(values, items, [&](size_t place) { keys.Set(place, number()); }));
    SortItems(keys, descending, items);
    return 0;
}

ErrorCode SortByCells(PFocal_Table& table, const PFocal_TimeSeriesConverter& converter, int32_t dimension,
                      std::span<const int32_t> positions, bool descending, std::span<int32_t> items)
{
    GLOG_TRY(table.CheckDimension(dimension));
    if (positions.size() != table.dimensions.size()) return GLOG_FAIL(5000);
    std::vector<int32_t> slots(items.size());
    std::ranges::transform(items, slots.begin(), PFocal_SlotOf);
    std::vector<double> values(items.size());
    std::vector<uint8_t> codes(items.size());
    GLOG_TRY(PFocal_ReadCellsAlong(table, converter, dimension, positions, slots, values.data(), codes.data()));
    NumberKeys keys(items.size());
    for (size_t i = 0; i < items.size(); ++i)
        keys.Set(i, codes[i] != 0 ? Lowest : values[i]);
    SortItems(keys, descending, items);
    return 0;
}

// Storing an order.

// Items move only where nothing else names their slots: no cells, no maps, no codes of an extract.
ErrorCode CanMoveItems(const PFocal_Table& table, bool& can)
{
    bool maps = false;
    GLOG_TRY(GIfile_ComponentExists(table.file.get(), PFOCAL_MAPS, 0, maps));
    can = !maps && table.HasFlag(PFOCAL_NO_DATA) && (table.HasCells() || !table.HasFlag(PFOCAL_CODED_EXTRACT));
    return 0;
}

// The value of one item in one field.
struct Value
{
    double real = 0;
    int32_t number = 0;
    CString text;
    PFocal_CodeRecord code;
    PFocal_DateRecord date;
};

struct MovedField
{
    int32_t index;
    std::vector<Value> values; // in the new order
};

ErrorCode ReadField(PFocal_Table& table, int32_t dimension, std::span<const int32_t> order, MovedField& field)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, field.index));
    field.values.resize(order.size());
    return ForEachValue(values, order, [&](size_t place) {
        Value& value = field.values[place];
        switch (values.GetType()) {
        case GFOCAL_TEXT:
            value.text = values.GetText();
            break;
        case GFOCAL_DOUBLE:
            value.real = values.GetReal();
            break;
        case GFOCAL_BOOLEAN:
            value.number = values.GetFlag();
            break;
        case GFOCAL_CODE:
            value.code = values.GetCode();
            break;
        case GFOCAL_DATE:
            value.date.day = values.GetDay(); // periods have no definitions
            break;
        default:
            value.number = values.GetNumber();
        }
    });
}

ErrorCode WriteField(PFocal_Table& table, int32_t dimension, const MovedField& field)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, field.index));
    const int32_t slots = table.Dimension(dimension).Slots();
    for (int32_t slot = 0; slot < slots; ++slot) {
        GLOG_TRY(values.Seek(slot));
        if (static_cast<size_t>(slot) >= field.values.size()) {
            values.Clear();
            continue;
        }
        const Value& value = field.values[static_cast<size_t>(slot)];
        switch (values.GetType()) {
        case GFOCAL_TEXT:
            values.SetText(value.text);
            break;
        case GFOCAL_DOUBLE:
            values.SetReal(value.real);
            break;
        case GFOCAL_BOOLEAN:
            values.SetFlag(value.number != 0);
            break;
        case GFOCAL_CODE:
            values.SetCode(value.code);
            break;
        case GFOCAL_DATE:
            values.SetDate(value.date);
            break;
        default:
            values.SetNumber(value.number);
        }
    }
    return values.Save();
}

// Definitions name their owner and members by slot.
ErrorCode RenumberGroups(PFocal_Table& table, int32_t dimension, std::span<const int32_t> places, PFocal_Undo& undo)
{
    const int32_t subfile = PFOCAL_FIRST_DIMENSION + dimension;
    for (const auto& [item, group] : table.Dimension(dimension).groups) {
        PFocal_GroupRecord moved = group;
        moved.owner = places[static_cast<size_t>(item)];
        for (int32_t& member : moved.members)
            member = places[static_cast<size_t>(member)];
        std::erase(moved.members, -1);
        GIfile_Array component, old;
        GLOG_TRY(group.Write(old));
        GLOG_TRY(moved.Write(component));
        undo.Keep(subfile, group.component, std::move(old));
        GLOG_TRY(GIfile_WriteComponent(table.file.get(), subfile, group.component, component));
    }
    return 0;
}

void MoveHiddenItems(PFocal_Table& table, int32_t number, std::span<const int32_t> order)
{
    PFocal_Dimension& dimension = table.Dimension(number);
    if (table.ViewsPeriods(number)) return;
    std::vector<bool> hidden(static_cast<size_t>(dimension.Slots()));
    for (size_t i = 0; i < order.size(); ++i)
        hidden[i] = dimension.view.IsHidden(order[i]);
    for (size_t slot = 0; slot < hidden.size(); ++slot)
        dimension.view.SetHidden(static_cast<int32_t>(slot), hidden[slot]);
}

// Slot s gets what belongs to the item at place s. Everything is read before anything is written.
ErrorCode MoveItems(PFocal_Table& table, int32_t number, std::span<const int32_t> order,
                    std::span<const int32_t> places)
{
    PFocal_Dimension& dimension = table.Dimension(number);
    bool inOrder = true;
    for (size_t i = 0; i < order.size(); ++i)
        inOrder = inOrder && order[i] == static_cast<int32_t>(i);
    if (!inOrder) {
        std::vector<MovedField> fields;
        PFocal_Undo undo(table);
        for (size_t i = 0; i < dimension.fields.size(); ++i) {
            const PFocal_FieldRecord& field = dimension.fields[i];
            if (field.type == 0 || field.name == PFOCAL_SORT_FIELD || field.name == PFOCAL_HIDDEN_ITEMS_FIELD) continue;
            GLOG_TRY(ReadField(table, number, order, fields.emplace_back(static_cast<int32_t>(i))));
            GLOG_TRY(undo.KeepField(number, fields.back().index));
        }
        for (const MovedField& field : fields)
            GLOG_TRY(WriteField(table, number, field));
        GLOG_TRY(RenumberGroups(table, number, places, undo));
        GLOG_TRY(table.LoadItemFlags(number));
        undo.Forget();
        MoveHiddenItems(table, number, order);
    }
    if (const int32_t index = PFocal_FindFieldIndex(table, number, PFOCAL_SORT_FIELD); index >= 0)
        GLOG_TRY(table.DeleteField(number, index));
    return 0;
}

// Keeps each item's place, from 1, in a field of the engine's own; 0 for free slots.
ErrorCode StoreOrder(PFocal_Table& table, int32_t number, std::span<const int32_t> places)
{
    const PFocal_Dimension& dimension = table.Dimension(number);
    const int32_t type = dimension.Slots() < 65536 ? GFOCAL_SHORT : GFOCAL_LONG;
    int32_t index = PFocal_FindFieldIndex(table, number, PFOCAL_SORT_FIELD);
    if (index >= 0) {
        const int32_t stored = dimension.Field(index).Type();
        if (stored != GFOCAL_SHORT && stored != GFOCAL_LONG) return GLOG_FAIL(5000);
        if (stored != type) {
            GLOG_TRY(table.DeleteField(number, index));
            index = -1;
        }
    }
    if (index < 0) GLOG_TRY(table.AddField(number, PFOCAL_SORT_FIELD, type, 0, index, false));

    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, number, index));
    for (int32_t slot = 0; slot < dimension.Slots(); ++slot) {
        GLOG_TRY(values.Seek(slot));
        values.SetNumber(places[static_cast<size_t>(slot)] + 1);
    }
    return values.Save();
}

ErrorCode SetItemOrder(PFocal_Table& table, int32_t number, std::span<int32_t> items, bool& physical)
{
    GLOG_TRY(table.CheckDimension(number));
    const PFocal_Dimension& dimension = table.Dimension(number);
    if (physical) {
        GLOG_TRY(CanMoveItems(table, physical));
        if (physical) GLOG_TRY(PFocal_PurgeDeletedItems(table));
    }

    // Every item once.
    if (items.size() != static_cast<size_t>(dimension.items)) return GLOG_FAIL(5000);
    std::vector<int32_t> order(items.size()), places(static_cast<size_t>(dimension.Slots()), -1);
    for (size_t i = 0; i < items.size(); ++i) {
        order[i] = PFocal_SlotOf(items[i]);
        if (!dimension.HasItem(order[i]) || places[static_cast<size_t>(order[i])] != -1) return GLOG_FAIL(5000);
        places[static_cast<size_t>(order[i])] = static_cast<int32_t>(i);
    }

    table.changed = true;
    if (!physical) return StoreOrder(table, number, places);
    GLOG_TRY(MoveItems(table, number, order, places));
    for (size_t i = 0; i < items.size(); ++i)
        items[i] = items[i] < 0 ? ~static_cast<int32_t>(i) : static_cast<int32_t>(i);
    return 0;
}

} // namespace

ErrorCode GFocal_SortItemsByField(GFocal_Handle handle, int32_t dimension, int32_t field, bool descending,
                                  bool numericText, std::span<int32_t> items)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(dimension, field, index));
        return SortByField(table, dimension, index, descending, numericText, items);
    });
}

ErrorCode GFocal_SortItemsByCellValues(GFocal_Handle handle, int32_t dimension, std::span<const int32_t> positions,
                                       bool descending, std::span<int32_t> items)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        return SortByCells(table, {}, dimension, positions, descending, items);
    });
}

ErrorCode GFocal_SortItemsByViewCellValues(GFocal_Handle handle, int32_t dimension, const GTscalc_Settings& view,
                                           std::span<const int32_t> positions, bool descending,
                                           std::span<int32_t> items)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view));
        return SortByCells(table, converter, dimension, positions, descending, items);
    });
}

ErrorCode GFocal_SetItemOrder(GFocal_Handle handle, int32_t dimension, std::span<int32_t> items, bool& physical)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        return SetItemOrder(table, dimension, items, physical);
    });
}
