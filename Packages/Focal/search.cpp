#include "Packages/Focal/structure_p.h"

#include <algorithm>

namespace {

enum Result : uint8_t
{
    Undecided,
    Match,
    NoMatch
};

// Tells whether the value of an item's field is what the search looks for.
class FieldMatcher
{
public:
    explicit FieldMatcher(const GFocal_ItemSearch& search) : m_search(search), m_text(search.text)
    {
        m_text.MakeLower();
    }

    bool InRange(double value) const
    {
        return !(m_search.least && !(value >= *m_search.least)) &&
               !(m_search.greatest && !(value <= *m_search.greatest));
    }

    ErrorCode Match(const PFocal_FieldValues& values, bool& match)
    {
        switch (values.GetType()) {
        case GFOCAL_TEXT:
            match = MatchText(values.GetText());
            return 0;
        case GFOCAL_CODE:
            match = MatchText(values.GetCode().code);
            return 0;
        case GFOCAL_SHORT:
        case GFOCAL_LONG:
            match = InRange(values.GetNumber());
            return 0;
        case GFOCAL_DOUBLE:
            match = InRange(values.GetReal());
            return 0;
        case GFOCAL_DATE:
            match = InRange(values.GetDay());
            return 0;
        case GFOCAL_BOOLEAN:
            match = values.GetFlag() == (m_search.least == 1.0);
            return 0;
        default:
            return GLOG_FAIL(5000);
        }
    }

private:
    bool MatchText(std::string_view text)
    {
        if (m_text.IsEmpty()) return std::ranges::all_of(text, Cp1252::IsSpace);
        m_lowered.resize(text.size());
        std::ranges::transform(text, m_lowered.begin(), Cp1252::ToLower);
        return m_lowered.find(m_text) != std::string::npos;
    }

    const GFocal_ItemSearch& m_search;
    CString m_text;
    std::string m_lowered;
};

// The undecided places of the list, by slot: blocks of values and cells are then read in the order in which they lie.
std::vector<int32_t> ListUndecided(std::span<const int32_t> items, std::span<const uint8_t> results)
{
    std::vector<int32_t> places;
    for (size_t i = 0; i < items.size(); ++i)
        if (results[i] == Undecided) places.push_back(static_cast<int32_t>(i));
    const auto slot = [&](int32_t place) { return PFocal_SlotOf(items[static_cast<size_t>(place)]); };
    if (!std::ranges::is_sorted(places, {}, slot)) std::ranges::sort(places, {}, slot);
    return places;
}

} // namespace

ErrorCode PFocal_SearchItems(PFocal_Table& table, const PFocal_TimeSeriesConverter& converter,
                             const GFocal_ItemSearch& search, std::vector<int32_t>& shown, std::vector<int32_t>& items)
{
    GLOG_TRY(table.CheckDimension(search.dimension));
    if (items.empty()) return GLOG_FAIL(5636);
    const bool byCells = search.field < 0;

    std::vector<uint8_t> results(items.size(), Undecided);
    if (byCells && !search.add) {
        std::ranges::fill(results, NoMatch);
        for (const int32_t place : shown)
            if (place >= 0 && static_cast<size_t>(place) < items.size())
                results[static_cast<size_t>(place)] = Undecided;
    }
    for (size_t i = 0; i < items.size(); ++i)
        if (search.add ? items[i] >= 0 : items[i] < 0) results[i] = search.add ? Match : NoMatch;

    FieldMatcher matcher(search);
    const std::vector<int32_t> places = ListUndecided(items, results);
    const auto decide = [&](int32_t place, bool match) {
        results[static_cast<size_t>(place)] = match ? Match : NoMatch;
    };
    const auto slotAt = [&](int32_t place) { return PFocal_SlotOf(items[static_cast<size_t>(place)]); };
    if (byCells) {
        if (search.positions.size() != table.dimensions.size()) return GLOG_FAIL(5000);
        std::vector<int32_t> slots(places.size());
        std::ranges::transform(places, slots.begin(), slotAt);
        std::vector<double> values(places.size());
        GLOG_TRY(
            PFocal_ReadCellsAlong(table, converter, search.dimension, search.positions, slots, values.data(), nullptr));
        for (size_t i = 0; i < places.size(); ++i)
            decide(places[i], matcher.InRange(values[i]));
    } else {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(search.dimension, search.field, index));
        if (converter.IsConverting() && search.dimension == table.DimensionCount() - 1) {
            for (const int32_t place : places) {
                if (slotAt(place) >= converter.GetPeriodCount()) return GLOG_FAIL(5600);
                decide(place, matcher.InRange(converter.GetFirstDay(slotAt(place))));
            }
        } else {
            PFocal_FieldValues values;
            GLOG_TRY(values.Open(table, search.dimension, index));
            for (const int32_t place : places) {
                bool match = false;
                GLOG_TRY(values.Seek(slotAt(place)));
                GLOG_TRY(matcher.Match(values, match));
                decide(place, match);
            }
        }
    }

    if (std::ranges::find(results, Match) == results.end()) return ERROR_CANCELLED;
    shown.clear();
    for (size_t i = 0; i < items.size(); ++i) {
        const int32_t slot = PFocal_SlotOf(items[i]);
        items[i] = results[i] == Match ? slot : ~slot;
        if (results[i] == Match) shown.push_back(static_cast<int32_t>(i));
    }
    return 0;
}
