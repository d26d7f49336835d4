#include "Packages/Tabrix/Common/option_names.h"

#include "Packages/Focal/structure.h"
#include "Packages/Jdate/jdate.h"
#include "Packages/Langm/langm.h"
#include "Resources/resource.h"

static ErrorCode ParseLetter(const CString& text, std::initializer_list<std::pair<char, int32_t>> letters,
                             int32_t& value)
{
    const char letter = text.IsEmpty() ? '\0' : Ascii::ToUpper(text[0]);
    for (const auto& [known, meaning] : letters)
        if (known == letter) return value = meaning, 0;
    return GLOG_FAIL(ERROR_FAILED);
}

ErrorCode ParseNewCodesOption(const CString& text, int32_t& value)
{
    return ParseLetter(text, {{'A', 0}, {'I', 1}, {'F', 2}, {'L', 3}}, value);
}

ErrorCode ParseDimensionTypeOption(const CString& text, int32_t& value)
{
    return ParseLetter(
        text, {{'N', GFOCAL_NORMAL_DIMENSION}, {'G', GFOCAL_GEOGRAPHIC_DIMENSION}, {'T', GFOCAL_TIME_SERIES_DIMENSION}},
        value);
}

ErrorCode ParsePeriodicityOption(const CString& text, int32_t& value)
{
    return ParseLetter(text,
                       {{'A', GJDATE_ANNUAL},
                        {'S', GJDATE_SEMIANNUAL},
                        {'Q', GJDATE_QUARTERLY},
                        {'M', GJDATE_MONTHLY},
                        {'W', GJDATE_WEEKLY},
                        {'D', GJDATE_DAILY}},
                       value);
}

ErrorCode FormatFieldKindName(int32_t kind, GLang_ID language, CString& text)
{
    const uint32_t id = kind == 1   ? IDS_FIELD_CODED
                        : kind == 2 ? IDS_FIELD_NUMERIC
                        : kind == 3 ? IDS_FIELD_WITH_LIBRARY
                                    : IDS_KIND_OTHER;
    return GLangm_FormatStringInLanguage(id, language, text);
}

ErrorCode FormatPeriodicityName(int32_t periodicity, CString& text)
{
    switch (periodicity) {
    case GJDATE_ANNUAL:
        return GLangm_FormatString(IDS_PERIODICITY_ANNUAL, text);
    case GJDATE_SEMIANNUAL:
        return GLangm_FormatString(IDS_PERIODICITY_SEMIANNUAL, text);
    case GJDATE_QUARTERLY:
        return GLangm_FormatString(IDS_PERIODICITY_QUARTERLY, text);
    case GJDATE_MONTHLY:
        return GLangm_FormatString(IDS_PERIODICITY_MONTHLY, text);
    case GJDATE_WEEKLY:
        return GLangm_FormatString(IDS_PERIODICITY_WEEKLY, text);
    case GJDATE_DAILY:
        return GLangm_FormatString(IDS_PERIODICITY_DAILY, text);
    default:
        return GLOG_FAIL(ERROR_FAILED);
    }
}
