#include "Packages/Focal/structure_p.h"
#include "Packages/Jdate/jdate.h"
#include "Packages/Langm/langm.h"

// Finding items by their texts, and walking the periods of a time series.

ErrorCode PFocal_CheckViewItem(PFocal_Table& table, const GTscalc_Settings& view, int32_t dimension, int32_t position,
                               bool& converted)
{
    GLOG_TRY(table.CheckDimension(dimension));
    PFocal_TimeSeriesConverter converter;
    GLOG_TRY(converter.SetUp(table, view, dimension));
    converted = converter.IsConverting();
    if (converted) return position >= 0 && position < converter.GetPeriodCount() ? 0 : GLOG_FAIL(5600);
    GLOG_TRY(table.CheckItem(dimension, position));
    return 0;
}

namespace {

// Compares texts with what is looked for.
class TextMatcher
{
public:
    TextMatcher(const CString& text, int32_t flags)
        : m_text(text), m_part((flags & GFOCAL_SEARCH_PART) != 0), m_anyCase((flags & GFOCAL_SEARCH_ANY_CASE) != 0)
    {
        if (m_anyCase) m_text.MakeLower();
    }

    bool Matches(std::string_view value) const
    {
        const std::string_view text = m_text;
        if (m_part ? value.size() < text.size() : value.size() != text.size()) return false;
        if (!m_anyCase) return m_part ? value.find(text) != std::string_view::npos : value == text;
        CString lowered = value;
        lowered.MakeLower();
        return m_part ? lowered.Find(text) >= 0 : lowered == m_text;
    }

private:
    CString m_text;
    const bool m_part;
    const bool m_anyCase;
};

// Every slot, free ones included.
ErrorCode ForEachMatch(PFocal_Table& table, int32_t dimension, int32_t index, const TextMatcher& matcher,
                       GFocal_ItemVisitor visit)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    const int32_t slots = table.Dimension(dimension).Slots();
    bool stop = false;
    for (int32_t item = 0; item < slots && !stop; ++item) {
        GLOG_TRY(values.Seek(item));
        const bool matches = values.GetType() == GFOCAL_CODE ? matcher.Matches(values.GetCode().code)
                                                             : matcher.Matches(values.GetText());
        if (!matches) continue;
        GLOG_TRY(visit(item, stop));
        GLOG_TRY(values.Refresh());
    }
    return 0;
}

// The language of period labels: the program's, when the table has it.
int32_t LabelLanguage(const PFocal_Table& table)
{
    GLang_ID current = 0;
    if (table.hasLanguageTable && GLangm_GetCurrentLanguage(current) == 0 && table.FindLanguageSlot(current) >= 0)
        return current;
    return PFocal_FirstLanguage(table);
}

ErrorCode FindPeriodText(PFocal_Table& table, int32_t dimension, int32_t index, const TextMatcher& matcher, bool& found)
{
    GLOG_TRY(table.CheckTimeSeries());
    const int32_t language = LabelLanguage(table);
    return PFocal_ForEachCodeRecord(table, dimension, index, [&](int32_t, int32_t day, bool& stop) -> ErrorCode {
        CString label;
        GLOG_TRY(GJdate_FormatPeriod(day, table.information.periodicity, 1, language, label));
        found = stop = matcher.Matches(label);
        return 0;
    });
}

} // namespace

ErrorCode GFocal_FindItemsByText(GFocal_Handle handle, int32_t dimension, int32_t field, const CString& text,
                                 int32_t flags, bool& found)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        found = false;
        GLOG_TRY(table.CheckField(dimension, field, index));
        const TextMatcher matcher(text, flags);
        const int32_t type = table.Dimension(dimension).Field(index).Type();
        if (type == GFOCAL_DATE) return FindPeriodText(table, dimension, index, matcher, found);
        if (type != GFOCAL_TEXT && type != GFOCAL_CODE) return GLOG_FAIL(5000);
        return ForEachMatch(table, dimension, index, matcher, [&](int32_t, bool& stop) -> ErrorCode {
            found = stop = true;
            return 0;
        });
    });
}

ErrorCode GFocal_ForEachMatchingItem(GFocal_Handle handle, int32_t dimension, int32_t field, const CString& text,
                                     int32_t flags, GFocal_ItemVisitor visit)
{
    return PFocal_Call(handle, PFocal_WalkMode(handle), [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(dimension, field, index));
        const int32_t type = table.Dimension(dimension).Field(index).Type();
        if (type != GFOCAL_TEXT && type != GFOCAL_CODE) return GLOG_FAIL(5611);
        GLOG_TRY(ForEachMatch(table, dimension, index, TextMatcher(text, flags), visit));
        return 0;
    });
}

// ---- Periods ----

ErrorCode GFocal_ForEachPeriod(GFocal_Handle handle, int32_t dimension, int32_t field, GFocal_PeriodVisitor visit)
{
    return PFocal_Call(handle, PFocal_WalkMode(handle), [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(dimension, field, index));
        GLOG_TRY(PFocal_ForEachCodeRecord(table, dimension, index, visit));
        return 0;
    });
}

ErrorCode GFocal_ForEachViewPeriod(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension, int32_t field,
                                   GFocal_PeriodVisitor visit)
{
    return PFocal_Call(handle, PFocal_WalkMode(handle), [&](PFocal_Table& table) -> ErrorCode {
        int32_t index = 0;
        GLOG_TRY(table.CheckField(dimension, field, index));
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view, dimension));
        if (!converter.IsConverting()) {
            GLOG_TRY(PFocal_ForEachCodeRecord(table, dimension, index, visit));
            return 0;
        }
        bool stop = false;
        for (int32_t period = 0; period < converter.GetPeriodCount() && !stop; ++period)
            GLOG_TRY(visit(period, converter.GetFirstDay(period), stop));
        return 0;
    });
}

ErrorCode GFocal_GetViewItem(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension, int32_t position,
                             int32_t& day)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view, dimension));
        if (!converter.IsConverting()) {
            GLOG_TRY(PFocal_GetItemDate(table, dimension, position, day));
            return 0;
        }
        if (position < 0 || position >= converter.GetPeriodCount()) return GLOG_FAIL(5029);
        day = converter.GetFirstDay(position);
        return 0;
    });
}

// ---- The search of a view ----

ErrorCode GFocal_SearchItems(GFocal_Handle handle, const GTscalc_Settings& view, const GFocal_ItemSearch& search,
                             std::vector<int32_t>& shown, std::vector<int32_t>& items)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(search.dimension));
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view));
        GLOG_TRY(PFocal_SearchItems(table, converter, search, shown, items));
        return 0;
    });
}
