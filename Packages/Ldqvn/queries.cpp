#include "Packages/Ldqvn/ldqvn_p.h"

#include "Packages/Langm/langm.h"
#include "Packages/Str/str.h"
#include "Platform/Base/path.h"
#include "Resources/resource.h"

namespace {

PLdqvn_Key KeyOf(GLngdat_TextType kind)
{
    switch (kind) {
    case GLNGDAT_AUTHOR:
        return PLdqvn_Key::Author;
    case GLNGDAT_CATEGORY:
        return PLdqvn_Key::Category;
    case GLNGDAT_NAME:
        return PLdqvn_Key::Name;
    case GLNGDAT_NOTES:
        return PLdqvn_Key::DimensionNotes;
    case GLNGDAT_TITLE:
        return PLdqvn_Key::Title;
    default:
        return PLdqvn_Key::Unknown;
    }
}

} // namespace

ErrorCode GLdqvn_ScanOptions(const std::string& path, std::vector<GLang_ID>& languages, CString& name)
{
    name.Empty();
    PLdqvn_Scanner file(false);
    if (const ErrorCode code = file.Open(path))
        return GLOG_FAIL(GLangm_SetErrorMessage(IDS_DEFINITION_NOT_OPENED, code, Path::Shown(Path::Name(path))));
    GLang_ID defaultLanguage = GLANG_NEUTRAL;
    while (file.Next()) {
        if (file.IsHeader()) {
            if (const ErrorCode code = file.EnterSection())
                return GLOG_FAIL(
                    GLangm_SetErrorMessage(IDS_DEFINITION_BAD_LINE, code, file.GetLine(), Path::Shown(path)));
            if (file.GetSection() != PLdqvn_Section::Options || file.GetSectionLanguage() == GLANG_NEUTRAL) continue;
            languages.push_back(file.GetSectionLanguage());
            if (defaultLanguage == GLANG_NEUTRAL) defaultLanguage = file.GetSectionLanguage();
            continue;
        }
        if (file.GetSection() != PLdqvn_Section::Options) break;
        CString value;
        const PLdqvn_Key key = file.GetKey(value);
        if (key == PLdqvn_Key::DefaultLanguage && file.GetSectionLanguage() == GLANG_NEUTRAL) {
            name.Empty();
            if (const ErrorCode code = GLang_GetIdFromCode(value, defaultLanguage))
                return GLOG_FAIL(
                    GLangm_SetErrorMessage(IDS_DEFINITION_BAD_LINE, code, file.GetLine(), Path::Shown(path)));
            languages.push_back(defaultLanguage);
        } else if (key == PLdqvn_Key::Name && file.GetSectionLanguage() == defaultLanguage) {
            name = value;
        }
    }
    return 0;
}

ErrorCode GLdqvn_ReadOptions(const std::string& path, int32_t& type, int32_t& periodicity)
{
    periodicity = 0;
    PLdqvn_Scanner file(false);
    GLOG_TRY(file.Open(path));
    bool inOptions = false;
    bool hasType = false;
    bool hasPeriodicity = false;
    while (!(hasType && hasPeriodicity) && file.Next()) {
        if (file.IsHeader())
            inOptions = PLdqvn_Section{GLinef_FindKeyword(file.GetLine(), PLDQVN_SECTIONS)} == PLdqvn_Section::Options;
        CString value;
        const PLdqvn_Key key = inOptions ? file.GetKey(value) : PLdqvn_Key::Unknown;
        if (key == PLdqvn_Key::Type) {
            type = PLdqvn_ByFirstLetter(PLDQVN_TYPES, value, -1);
            hasType = true;
        } else if (key == PLdqvn_Key::Periodicity) {
            periodicity = PLdqvn_ByFirstLetter(PLDQVN_PERIODICITIES, value, 0);
            hasPeriodicity = true;
        }
    }
    return 0;
}

ErrorCode GLdqvn_ReadLanguages(const std::string& path, std::vector<GLang_ID>& languages)
{
    languages.clear();
    CString name;
    GLOG_TRY(GLdqvn_ScanOptions(path, languages, name));
    return 0;
}

ErrorCode GLdqvn_FindDimensionText(const std::string& path, GLngdat_TextType kind, GLang_ID language, CString& text)
{
    text.Empty();
    PLdqvn_Scanner file(true);
    GLOG_TRY(file.Open(path));
    const PLdqvn_Key wanted = KeyOf(kind);
    const bool notes = wanted == PLdqvn_Key::DimensionNotes;
    bool met = false; // only the first section that may have it is searched
    while (wanted != PLdqvn_Key::Unknown && file.Next()) {
        if (file.IsHeader()) {
            if (met) break;
            GLOG_TRY(file.EnterSection());
            continue;
        }
        met = notes ? file.GetSection() == PLdqvn_Section::Notes
                    : file.GetSection() == PLdqvn_Section::Options && file.GetSectionLanguage() == language;
        CString value;
        if (!met || file.GetKey(value) != wanted) continue;
        if (!notes) {
            text = value;
            break;
        }
        std::vector<CString> values;
        GLang_ID own = GLANG_NEUTRAL;
        GLOG_TRY(GStr_SplitFields(value, ',', values));
        GLOG_TRY(PLdqvn_GetNotesLanguage(values, own));
        if (!values.empty() && own == language) return file.ReadNotes(text);
    }
    return 0;
}
