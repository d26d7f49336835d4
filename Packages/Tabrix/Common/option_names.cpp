#include "Packages/Tabrix/Common/option_names.h"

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
    return ParseLetter(text, {{'N', 0}, {'G', 1}, {'T', 2}}, value);
}

ErrorCode ParsePeriodicityOption(const CString& text, int32_t& value)
{
    return ParseLetter(text, {{'A', 1}, {'S', 2}, {'Q', 4}, {'M', 12}, {'W', 52}, {'D', 365}}, value);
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
    case 1:
        return GLangm_FormatString(IDS_PERIODICITY_ANNUAL, text);
    case 2:
        return GLangm_FormatString(IDS_PERIODICITY_SEMIANNUAL, text);
    case 4:
        return GLangm_FormatString(IDS_PERIODICITY_QUARTERLY, text);
    case 12:
        return GLangm_FormatString(IDS_PERIODICITY_MONTHLY, text);
    case 52:
        return GLangm_FormatString(IDS_PERIODICITY_WEEKLY, text);
    case 365:
        return GLangm_FormatString(IDS_PERIODICITY_DAILY, text);
    default:
        return GLOG_FAIL(ERROR_FAILED);
    }
}
