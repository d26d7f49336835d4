#include "Packages/Focal/focal_p.h"

#include "Packages/Langm/langm.h"
#include "Resources/resource.h"

// The names that the engine gives, and those that it accepts; the types of fields.

namespace {

constexpr int32_t MostNameCharacters = 16;
constexpr std::string_view ItemNotesPrefix = "_ItemNotes";

constexpr std::array<PFocal_FieldType, 7> FieldTypes{{{PFOCAL_CODE, 10, 80, 2},
                                                      {PFOCAL_DATE, 10, 80, 1},
                                                      {PFOCAL_TEXT, 8, 200, 2},
                                                      {PFOCAL_SHORT, 13, 80, 1},
                                                      {PFOCAL_LONG, 12, 80, 1},
                                                      {PFOCAL_DOUBLE, 11, 80, 1},
                                                      {PFOCAL_BOOLEAN, 16, 50, 2}}};

ErrorCode RefuseName(std::string_view name, const GLog_Place& place = GLog_Place::current())
{
    return GLog_LogError(GLangm_SetErrorMessage(IDS_NAME_NOT_VALID, 5604, name), place);
}

} // namespace

std::string_view PFocal_GetSystemFieldName(PFocal_SystemField field)
{
    switch (field) {
    case PFocal_SystemField::Decimals:
        return "_Decimals";
    case PFocal_SystemField::Description:
        return "_Description";
    case PFocal_SystemField::Frequency:
        return "_Frequency";
    case PFocal_SystemField::Hidden:
        return "_Hidden";
    case PFocal_SystemField::MapIndex:
        return "_MapIndex";
    case PFocal_SystemField::Sort:
        return "_Sort";
    }
    throw ErrorCode{5000};
}

bool PFocal_IsSystemField(std::string_view name)
{
    if (!name.starts_with('_')) return false;
    using enum PFocal_SystemField;
    for (const PFocal_SystemField field : {Decimals, Description, Frequency, Hidden, MapIndex, Sort})
        if (name == PFocal_GetSystemFieldName(field)) return true;
    return name.starts_with(ItemNotesPrefix);
}

CString PFocal_GetItemNotesFieldName(int32_t firstLanguage, int32_t language)
{
    if (language == firstLanguage) return PFocal_GetSystemFieldName(PFocal_SystemField::Description);
    return CString::Formatted("%s%d", ItemNotesPrefix, language);
}

ErrorCode PFocal_CheckNameChars(std::string_view name)
{
    if (name == " ") return 0;
    const bool blanks = name.starts_with(' ') || name.ends_with(' ') || name.find("  ") != name.npos;
    const bool control = std::ranges::any_of(name, [](char c) { return static_cast<unsigned char>(c) < 0x20; });
    return name.empty() || name.size() > MostNameCharacters || blanks || control ? RefuseName(name) : 0;
}

ErrorCode PFocal_CheckName(std::string_view name, CString& checked, int32_t most)
{
    std::string single;
    for (const char c : name)
        if (c != ' ' || (!single.empty() && single.back() != ' ')) single += c;
    if (single.ends_with(' ')) single.pop_back();
    if (single.empty()) single += ' ';
    if (single.size() > static_cast<size_t>(std::max(most, 0))) return RefuseName(name);
    GLOG_TRY(PFocal_CheckNameChars(single));
    checked = std::move(single);
    return 0;
}

ErrorCode GFocal_CheckName(const CString& name, CString& checked, int32_t most)
{
    return GLog_Guard([&] { return PFocal_CheckName(name, checked, most); });
}

ErrorCode GFocal_GetDimensionTypeName(int32_t type, int32_t language, CString& text)
{
    switch (type) {
    case 0:
        return GLangm_FormatStringInLanguage(IDS_DIMENSION_NORMAL, language, text);
    case 1:
        return GLangm_FormatStringInLanguage(IDS_DIMENSION_GEOGRAPHIC, language, text);
    case 2:
        return GLangm_FormatStringInLanguage(IDS_DIMENSION_TIME_SERIES, language, text);
    default:
        return GLOG_FAIL(5000);
    }
}

const PFocal_FieldType* PFocal_GetFieldTypeInfo(int32_t type)
{
    for (const int32_t wanted : {type, type & 0xff})
        for (const PFocal_FieldType& known : FieldTypes)
            if (known.type == wanted) return &known;
    return nullptr;
}
