#include "Packages/Focal/structure_p.h"

#include "Packages/Vchar/vchar.h"

// What a table has once: its settings, keywords and the dates of its time series.

namespace {

ErrorCode GetDate(GFocal_Handle handle, int32_t& day, int32_t PFocal_FileInformation::*member,
                  const GLog_Place& place = GLog_Place::current())
{
    return PFocal_Call(
        handle, GFocal_LockMode::Read,
        [&](PFocal_Table& table) -> ErrorCode {
            GLOG_TRY(table.CheckTimeSeries());
            day = table.information.*member;
            return day != 0 ? 0 : GLOG_FAIL(5000);
        },
        place);
}

} // namespace

// ---- Settings ----

ErrorCode GFocal_GetFormatVersion(GFocal_Handle handle, int32_t& format)
{
    return PFocal_Tell(handle, format, [](const PFocal_Table& table) { return table.format; });
}

ErrorCode GFocal_HasNoData(GFocal_Handle handle, bool& empty)
{
    return PFocal_Tell(handle, empty, [](const PFocal_Table& table) { return table.HasFlag(PFOCAL_NO_DATA); });
}

ErrorCode GFocal_GetGroupMissingRule(GFocal_Handle handle, bool& memberMakesMissing)
{
    return PFocal_Tell(handle, memberMakesMissing, [](const PFocal_Table& table) { return !table.skipMissingMembers; });
}

ErrorCode GFocal_SetGroupMissingRule(GFocal_Handle handle, bool memberMakesMissing)
{
    return PFocal_Change(handle, [&](PFocal_Table& table) { table.skipMissingMembers = !memberMakesMissing; });
}

ErrorCode GFocal_GetMissingValueMode(GFocal_Handle handle, bool& kept, bool& zeroMissing)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        kept = (table.information.missingMode & PFOCAL_KEEP_MISSING) != 0;
        zeroMissing = kept && (table.information.missingMode & PFOCAL_ZERO_IS_MISSING) != 0;
        return 0;
    });
}

ErrorCode GFocal_SetMissingValueMode(GFocal_Handle handle, bool kept, bool zeroMissing)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        int32_t& mode = table.information.missingMode;
        const bool zeroWasMissing = (mode & PFOCAL_ZERO_IS_MISSING) != 0;
        if ((mode & PFOCAL_KEEP_MISSING) != 0 && zeroMissing == zeroWasMissing) return 0;
        const bool onlyStartsToKeep = kept && zeroMissing == zeroWasMissing;
        if (!table.HasFlag(PFOCAL_NO_DATA) && !onlyStartsToKeep) return GLOG_FAIL(5628);
        if (zeroMissing && !kept) return GLOG_FAIL(5000);
        mode &= ~(PFOCAL_KEEP_MISSING | PFOCAL_ZERO_IS_MISSING);
        mode |= (kept ? PFOCAL_KEEP_MISSING : 0) | (zeroMissing ? PFOCAL_ZERO_IS_MISSING : 0);
        table.changed = true;
        return 0;
    });
}

ErrorCode GFocal_GetDecimals(GFocal_Handle handle, int32_t& decimals)
{
    return PFocal_Tell(handle, decimals, [](const PFocal_Table& table) { return table.information.decimals; });
}

ErrorCode GFocal_SetDecimals(GFocal_Handle handle, int32_t decimals)
{
    return PFocal_Change(handle, [&](PFocal_Table& table) { table.information.decimals = decimals; });
}

ErrorCode GFocal_GetContainerFile(GFocal_Handle handle, GIfile_File*& file)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5683);
    return PFocal_Tell(handle, file, [](const PFocal_Table& table) { return table.file.get(); });
}

ErrorCode GFocal_GetDefaultLabelField(GFocal_Handle handle, int32_t dimension, int32_t language, int32_t& field)
{
    return GFocal_GetLabelField(handle, dimension, language, field);
}

ErrorCode GFocal_SetDefaultLabelField(GFocal_Handle handle, int32_t dimension, int32_t language, int32_t field)
{
    return GFocal_SetLabelField(handle, dimension, language, field);
}

ErrorCode GFocal_GetSortedItems(GFocal_Handle handle, int32_t dimension, std::vector<int32_t>& items)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        std::vector<int32_t> shown;
        return PFocal_GetSortedItems(table, {}, dimension, shown, items);
    });
}

// ---- The time series ----

bool PFocal_IsPeriodicity(int32_t periodicity)
{
    return std::ranges::count(PFOCAL_PERIODICITIES, periodicity) != 0;
}

ErrorCode GFocal_HasTimeSeries(GFocal_Handle handle, bool& has)
{
    return PFocal_Tell(handle, has, [](const PFocal_Table& table) { return PFocal_HasTimeSeries(table); });
}

ErrorCode GFocal_GetPeriodicity(GFocal_Handle handle, int32_t& periodicity)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckTimeSeries());
        if (!PFocal_IsPeriodicity(table.information.periodicity)) return GLOG_FAIL(5000);
        periodicity = table.information.periodicity;
        return 0;
    });
}

ErrorCode GFocal_GetTablePeriodicity(GFocal_Handle handle, int32_t& periodicity)
{
    return GFocal_GetPeriodicity(handle, periodicity);
}

ErrorCode GFocal_SetPeriodicity(GFocal_Handle handle, int32_t periodicity)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckTimeSeries());
        if (!PFocal_IsPeriodicity(periodicity)) return GLOG_FAIL(6077);
        table.information.periodicity = table.view.periodicity = periodicity;
        table.changed = true;
        return 0;
    });
}

ErrorCode GFocal_GetFirstDate(GFocal_Handle handle, int32_t& day)
{
    return GetDate(handle, day, &PFocal_FileInformation::firstDate);
}

ErrorCode GFocal_GetLastDate(GFocal_Handle handle, int32_t& day)
{
    return GetDate(handle, day, &PFocal_FileInformation::lastDate);
}

// ---- Keywords: one list of texts for each language ----

ErrorCode PFocal_GetKeywords(PFocal_Table& table, int32_t language, CString& keywords, int32_t most)
{
    const int32_t slot = table.FindLanguageSlot(language);
    if (slot < 0) return GLOG_FAIL(5000);
    keywords.Empty();
    const int32_t number = table.Language(slot).record.keywords;
    bool exists = false;
    GLOG_TRY(GIfile_ComponentExists(table.file.get(), PFOCAL_INFO, number, exists));
    if (number == 0 || !exists) return 0;
    GIfile_Array list;
    GLOG_TRY(GIfile_ReadComponent(table.file.get(), PFOCAL_INFO, number, list));
    if (list.IsEmpty()) return 0;
    if (list.GetCount() >= most) return GLOG_FAIL(5000);
    std::vector<std::string_view> texts;
    if (GVchar_Read(list, texts) != 0) return GLOG_FAIL(5582);
    for (size_t i = 0; i < texts.size(); ++i) {
        if (i > 0) keywords += ',';
        keywords += texts[i];
    }
    return 0;
}

ErrorCode PFocal_SetKeywords(PFocal_Table& table, int32_t language, const CString& keywords)
{
    const int32_t slot = table.FindLanguageSlot(language);
    if (slot < 0) return GLOG_FAIL(5000);
    int32_t& number = table.Language(slot).record.keywords;
    // A table without languages names the component before it is there.
    int32_t count = 0;
    GLOG_TRY(GIfile_GetComponentCount(table.file.get(), PFOCAL_INFO, count));
    const bool exists = number != 0 && (number < count || !table.hasLanguageTable);

    GIfile_Array list;
    if (keywords.IsEmpty()) {
        if (number == 0 || number >= count) return 0;
    } else {
        std::vector<std::string_view> texts;
        for (std::string_view rest = keywords;;) {
            const size_t end = rest.find(',');
            texts.push_back(rest.substr(0, end));
            if (texts.back().size() > 255) return GLOG_FAIL(5595);
            if (end == rest.npos) break;
            rest.remove_prefix(end + 1);
        }
        GLOG_TRY(GVchar_Write(list, texts));
    }
    if (exists) return GIfile_WriteComponent(table.file.get(), PFOCAL_INFO, number, list);
    GLOG_TRY(GIfile_AddComponent(table.file.get(), PFOCAL_INFO, number, list));
    table.changed = true;
    return 0;
}

ErrorCode GFocal_GetKeywords(GFocal_Handle handle, int32_t language, CString& keywords, int32_t most)
{
    return PFocal_Call(handle, GFocal_LockMode::Read,
                       [&](PFocal_Table& table) { return PFocal_GetKeywords(table, language, keywords, most); });
}

ErrorCode GFocal_SetKeywords(GFocal_Handle handle, int32_t language, const CString& keywords)
{
    return PFocal_Call(handle, GFocal_LockMode::Write,
                       [&](PFocal_Table& table) { return PFocal_SetKeywords(table, language, keywords); });
}
