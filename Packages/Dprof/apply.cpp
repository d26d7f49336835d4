#include "Packages/Dprof/apply.h"

#include "Packages/Jdate/jdate.h"
#include "Packages/Log/log.h"
#include "Packages/Zview/zview.h"

#include <unordered_map>

namespace {

// The periods of a view. Labels come first: those of a year that begins in another month are no dates.
class Periods
{
public:
    ErrorCode Read(const GZview_View& view, int32_t dimension)
    {
        const GFocal_Handle table = view.GetTable();
        const GTscalc_Settings settings = view.CopyTimeSeriesSettings();
        m_languages = {GLANG_ENGLISH, view.GetLanguage()};
        GLOG_TRY(GFocal_GetPeriodicity(table, m_periodicity));
        if (view.IsConverting()) m_periodicity = settings.GetTargetPeriodicity();
        return GFocal_ForEachViewPeriod(
            table, settings, dimension, 0, [&](int32_t item, int32_t day, bool&) -> ErrorCode {
                m_byDay.emplace(day, item);
                for (const GLang_ID language : m_languages) {
                    CString label;
                    GLOG_TRY(GJdate_FormatPeriod(day, m_periodicity, settings.GetFiscalMonth(), language, label));
                    m_byLabel.emplace(label, item);
                }
                return 0;
            });
    }

    // False for a text that is no period of this length. One that the view lacks adds nothing.
    bool Find(const CString& label, std::vector<int32_t>& items) const
    {
        if (const auto found = m_byLabel.find(label); found != m_byLabel.end()) {
            items.push_back(found->second);
            return true;
        }
        return std::ranges::any_of(m_languages, [&](GLang_ID language) {
            int32_t day = 0;
            if (GJdate_ParseDate(m_periodicity, label, GJDATE_ANY_FORMAT, language, day) != 0) return false;
            if (const auto found = m_byDay.find(day); found != m_byDay.end()) items.push_back(found->second);
            return true;
        });
    }

private:
    std::array<GLang_ID, 2> m_languages{};
    int32_t m_periodicity = 0;
    std::unordered_map<CString, int32_t> m_byLabel;
    std::unordered_map<int32_t, int32_t> m_byDay;
};

} // namespace

ErrorCode GDprof_FindItems(const GZview_View& view, int32_t dimension, const GDprof_Selection& selection,
                           std::vector<int32_t>& items)
{
    items.clear();
    int32_t type = 0;
    GLOG_TRY(view.GetDimensionType(dimension, type));
    if (type == GFOCAL_TIME_SERIES_DIMENSION) {
        Periods periods;
        GLOG_TRY(periods.Read(view, dimension));
        bool allArePeriods = true;
        for (const CString& label : selection.GetCodes())
            allArePeriods &= periods.Find(label, items);
        return allArePeriods || !items.empty() ? 0 : GLOG_FAIL(ERROR_OTHER_PERIODICITY);
    }
    for (const CString& code : selection.GetCodes()) {
        int32_t item = 0;
        bool found = false;
        GLOG_TRY(GFocal_FindItemByCode(view.GetTable(), dimension, code, item, found));
        if (found) items.push_back(item);
    }
    return 0;
}
