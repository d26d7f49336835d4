#include "Packages/Zview/zview_p.h"

// Fields: the view's own handles, those that it lists, and the ones that label the items.

namespace {

constexpr GZview_FieldFilter LabelFields = {false, false, false};

int32_t FindName(const GZview_Dimension& dimension, const CString& name)
{
    const auto field = std::ranges::find(dimension.aFields, name, &GDimf_Field::GetName);
    return field == dimension.aFields.end() ? -1 : field->GetNumber();
}

// Its place among the listed fields, or -1.
int32_t FindListed(const GZview_Dimension& dimension, const CString& name)
{
    const auto hasName = [&](int32_t number) {
        return dimension.aFields[static_cast<size_t>(number)].GetName() == name;
    };
    const auto found = std::ranges::find_if(dimension.aVisibleFields, hasName);
    return found == dimension.aVisibleFields.end() ? -1
                                                   : static_cast<int32_t>(found - dimension.aVisibleFields.begin());
}

CString NameOfListed(const GZview_Dimension& dimension, int32_t index)
{
    if (index < 0 || index >= std::ssize(dimension.aVisibleFields)) return {};
    return dimension.aFields[static_cast<size_t>(dimension.aVisibleFields[static_cast<size_t>(index)])].GetName();
}

} // namespace

bool GZview_View::PassesFieldFilter(const GDimf_Field& field, const GZview_FieldFilter& filter) const
{
    if (!filter.hidden && field.IsHidden()) return false;
    if (!filter.nonLabel && !field.IsLabelField()) return false;
    if (!field.GetName().IsEmpty() && field.GetName()[0] == '_') return false;
    const int32_t language = field.GetLanguage();
    return filter.anyLanguage || m_languageCount == 0 || language == GLANG_NEUTRAL || language == m_language;
}

// ---- Keeping the lists ----

// With nothing to list, the first field is listed all the same.
void GZview_View::ListFields(int32_t number)
{
    GZview_Dimension& dimension = m_layout.Dimension(number);
    dimension.aVisibleFields.clear();
    for (const GDimf_Field& field : dimension.aFields)
        if (PassesFieldFilter(field, {})) dimension.aVisibleFields.push_back(field.GetNumber());
    if (dimension.aVisibleFields.empty() && !dimension.aFields.empty()) {
        dimension.aFields[0].SetHidden(false, false);
        dimension.aVisibleFields.push_back(0);
    }
    const auto last = static_cast<int32_t>(dimension.aVisibleFields.size()) - 1;
    dimension.nCurrentField = std::max(std::min(dimension.nCurrentField, last), 0);
}

void GZview_View::FindLabelField(int32_t number)
{
    GZview_Dimension& dimension = m_layout.Dimension(number);
    const int32_t field = dimension.aLanguageLabelFields[static_cast<size_t>(m_language)];
    const auto found = std::ranges::find(dimension.aVisibleFields, field);
    dimension.nLabelField = 0;
    if (found == dimension.aVisibleFields.end()) return;
    const int32_t language = dimension.aFields[static_cast<size_t>(field)].GetLanguage();
    if (language == GLANG_NEUTRAL || language == m_language)
        dimension.nLabelField = static_cast<int32_t>(found - dimension.aVisibleFields.begin());
}

ErrorCode GZview_View::ReloadFields(int32_t number)
{
    GLOG_TRY(CheckDimension(number));
    GZview_Dimension& dimension = m_layout.Dimension(number);
    // First, since this shows a label field that was stored as hidden.
    dimension.aLanguageLabelFields.fill(-1);
    GLOG_TRY(GFocal_ForEachLanguage(m_table, [&](int32_t language, bool&) -> ErrorCode {
        int32_t& field = dimension.aLanguageLabelFields[static_cast<size_t>(language)];
        GLOG_TRY(GFocal_GetLabelField(m_table, number, language, field));
        return 0;
    }));
    int32_t count = 0;
    GLOG_TRY(GFocal_GetFieldCount(m_table, number, count));
    std::vector<GDimf_Field> fields(static_cast<size_t>(count));
    for (int32_t field = 0; field < count; ++field)
        GLOG_TRY(GDimf_CreateField(fields[static_cast<size_t>(field)], m_table, number, field));
    dimension.aFields = std::move(fields);
    dimension.nCurrentField = 0;
    ListFields(number);
    FindLabelField(number);
    return 0;
}

ErrorCode GZview_View::RefreshFields(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    ListFields(dimension);
    FindLabelField(dimension);
    return 0;
}

ErrorCode GZview_View::RefreshLabelField(int32_t number)
{
    GLOG_TRY(CheckDimension(number));
    GZview_Dimension& dimension = m_layout.Dimension(number);
    const CString current = NameOfListed(dimension, dimension.nCurrentField);
    ListFields(number);
    dimension.nCurrentField = std::max(FindListed(dimension, current), 0);
    FindLabelField(number);
    return 0;
}

// The table's fields have changed: what the view has of its own stays, by the names of the fields.
ErrorCode GZview_View::RereadFieldsKeepingState(int32_t number)
{
    GZview_Dimension& dimension = m_layout.Dimension(number);
    const std::vector<GDimf_Field> before = dimension.aFields;
    const std::array<int32_t, GLANG_SLOTS> labelFields = dimension.aLanguageLabelFields;
    const int32_t currentField = dimension.nCurrentField;
    const CString current = NameOfListed(dimension, currentField);
    GLOG_TRY(ReloadFields(number));
    for (const GDimf_Field& old : before) {
        const int32_t field = FindName(dimension, old.GetName());
        if (field < 0) continue;
        GLOG_TRY(dimension.aFields[static_cast<size_t>(field)].SetHidden(old.IsHidden(), false));
        GLOG_TRY(dimension.aFields[static_cast<size_t>(field)].SetWidth(old.GetWidth(), m_layout.bWritable));
        for (size_t language = 0; language < labelFields.size(); ++language)
            if (labelFields[language] == old.GetNumber() && dimension.aLanguageLabelFields[language] >= 0)
                dimension.aLanguageLabelFields[language] = field;
    }
    ListFields(number);
    FindLabelField(number);
    const auto last = static_cast<int32_t>(dimension.aVisibleFields.size()) - 1;
    const int32_t listed = FindListed(dimension, current);
    dimension.nCurrentField = listed >= 0 ? listed : std::max(std::min(currentField, last), 0);
    return 0;
}

ErrorCode GZview_View::RereadAllFields()
{
    for (int32_t dimension = 0; dimension < GetDimensionCount(); ++dimension)
        GLOG_TRY(RereadFieldsKeepingState(dimension));
    return 0;
}

// ---- Looking fields up ----

ErrorCode GZview_View::GetFieldCount(int32_t dimension, int32_t& count, const GZview_FieldFilter& filter) const
{
    GLOG_TRY(CheckDimension(dimension));
    count = static_cast<int32_t>(
        std::ranges::count_if(m_layout.Dimension(dimension).aFields,
                              [&](const GDimf_Field& field) { return PassesFieldFilter(field, filter); }));
    return 0;
}

ErrorCode GZview_View::GetNthField(int32_t dimension, int32_t n, GDimf_Field*& found, const GZview_FieldFilter& filter)
{
    GLOG_TRY(CheckDimension(dimension));
    for (GDimf_Field& field : m_layout.Dimension(dimension).aFields)
        if (PassesFieldFilter(field, filter) && n-- == 0) {
            found = &field;
            return 0;
        }
    return GLOG_FAIL(5000);
}

// The number of the n-th field that passes. With fewer than that, field n itself counts when it passes, else the n-th
// listed one.
ErrorCode GZview_View::GetNthFilteredFieldNumber(int32_t dimension, int32_t n, const GZview_FieldFilter& filter,
                                                 int32_t& number) const
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    int32_t passed = 0;
    bool itselfPasses = false;
    for (const GDimf_Field& field : state.aFields) {
        if (!PassesFieldFilter(field, filter)) continue;
        if (passed++ == n) {
            number = field.GetNumber();
            return 0;
        }
        itselfPasses = itselfPasses || field.GetNumber() == n;
    }
    if (!itselfPasses) return GetVisibleField(dimension, n, number);
    number = n;
    return 0;
}

ErrorCode GZview_View::EnumerateFields(int32_t dimension, GZview_FieldVisitor visit, const GZview_FieldFilter& filter)
{
    GLOG_TRY(CheckDimension(dimension));
    std::vector<GDimf_Field>& fields = m_layout.Dimension(dimension).aFields;
    bool stop = false;
    bool changed = false;
    ErrorCode code = 0;
    for (size_t i = 0; i < fields.size() && !stop && code == 0; ++i) {
        if (!PassesFieldFilter(fields[i], filter)) continue;
        const bool hidden = fields[i].IsHidden();
        code = visit(fields[i], stop);
        changed = changed || (i < fields.size() && fields[i].IsHidden() != hidden);
    }
    if (changed) GLOG_TRY(RereadFieldsKeepingState(dimension));
    GLOG_TRY(code);
    return 0;
}

ErrorCode GZview_View::GetVisibleFieldCount(int32_t dimension, int32_t& count) const
{
    GLOG_TRY(CheckDimension(dimension));
    count = static_cast<int32_t>(m_layout.Dimension(dimension).aVisibleFields.size());
    return 0;
}

ErrorCode GZview_View::GetVisibleField(int32_t dimension, int32_t index, int32_t& field) const
{
    GLOG_TRY(CheckDimension(dimension));
    const std::vector<int32_t>& listed = m_layout.Dimension(dimension).aVisibleFields;
    if (index < 0 || index >= std::ssize(listed)) return GLOG_FAIL(5000);
    field = listed[static_cast<size_t>(index)];
    return 0;
}

ErrorCode GZview_View::GetFieldAt(int32_t dimension, int32_t index, GDimf_Field*& field)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    if (index < 0 || index >= std::ssize(state.aVisibleFields)) return GLOG_FAIL(7006);
    field = &state.aFields[static_cast<size_t>(state.aVisibleFields[static_cast<size_t>(index)])];
    return 0;
}

ErrorCode GZview_View::FindVisibleField(int32_t dimension, const CString& name, int32_t& index) const
{
    GLOG_TRY(CheckDimension(dimension));
    const int32_t found = FindListed(m_layout.Dimension(dimension), name);
    if (found < 0) return GLOG_FAIL(7006);
    index = found;
    return 0;
}

ErrorCode GZview_View::FindFieldByName(int32_t dimension, const CString& name, GDimf_Field*& field)
{
    GLOG_TRY(CheckDimension(dimension));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    const int32_t found = FindName(state, name);
    field = found < 0 ? nullptr : &state.aFields[static_cast<size_t>(found)];
    return 0;
}

ErrorCode GZview_View::IsCodeField(int32_t dimension, int32_t index, bool& isCode) const
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    isCode = index == 0 && !state.aVisibleFields.empty() &&
             state.aFields[static_cast<size_t>(state.aVisibleFields[0])].IsCodeField();
    return 0;
}

ErrorCode GZview_View::GetCurrentField(int32_t dimension, int32_t& index) const
{
    GLOG_TRY(CheckDimension(dimension));
    index = m_layout.Dimension(dimension).nCurrentField;
    return 0;
}

ErrorCode GZview_View::GetCurrentFieldName(int32_t dimension, CString& name) const
{
    GLOG_TRY(CheckDimension(dimension));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    int32_t field = 0;
    GLOG_TRY(GetVisibleField(dimension, state.nCurrentField, field));
    name = state.aFields[static_cast<size_t>(field)].GetName();
    return 0;
}

ErrorCode GZview_View::SetCurrentField(int32_t dimension, int32_t index)
{
    GLOG_TRY(CheckDimension(dimension));
    m_layout.Dimension(dimension).nCurrentField = index;
    return 0;
}

// ---- Label fields ----

ErrorCode GZview_View::GetLabelField(int32_t dimension, int32_t& index) const
{
    GLOG_TRY(CheckDimension(dimension));
    index = m_layout.Dimension(dimension).nLabelField;
    return 0;
}

ErrorCode GZview_View::GetLabelFieldPosition(int32_t dimension, int32_t& index) const
{
    GLOG_TRY(GetLabelField(dimension, index));
    const GZview_Dimension& state = m_layout.Dimension(dimension);
    int32_t number = 0;
    if (index < std::ssize(state.aVisibleFields)) number = state.aVisibleFields[static_cast<size_t>(index)];
    if (number != 0) return 0;
    const auto labels = [&](int32_t candidate) {
        const GDimf_Field& field = state.aFields[static_cast<size_t>(candidate)];
        return candidate != 0 && field.GetLanguage() == m_language && field.IsLabelField();
    };
    const auto found = std::ranges::find_if(state.aVisibleFields, labels);
    if (found != state.aVisibleFields.end()) index = static_cast<int32_t>(found - state.aVisibleFields.begin());
    return 0;
}

ErrorCode GZview_View::GetLanguageLabelField(int32_t dimension, GLang_ID language, int32_t& field) const
{
    GLOG_TRY(CheckDimension(dimension));
    if (language < 0 || language >= GLANG_SLOTS) return GLOG_FAIL(6430);
    field = m_layout.Dimension(dimension).aLanguageLabelFields[static_cast<size_t>(language)];
    return 0;
}

ErrorCode GZview_View::GetLanguageLabelFieldName(int32_t dimension, GLang_ID language, CString& name) const
{
    int32_t field = 0;
    GLOG_TRY(GetLanguageLabelField(dimension, language, field));
    const std::vector<GDimf_Field>& fields = m_layout.Dimension(dimension).aFields;
    if (field < 0 || field >= std::ssize(fields)) return GLOG_FAIL(5000);
    name = fields[static_cast<size_t>(field)].GetName();
    return 0;
}

ErrorCode GZview_View::SetLanguageLabelField(int32_t dimension, GLang_ID language, const CString& name)
{
    int32_t field = 0;
    GLOG_TRY(GetLanguageLabelField(dimension, language, field));
    GLOG_TRY(GFocal_FindField(m_table, dimension, name, field));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    if (field >= std::ssize(state.aFields)) return GLOG_FAIL(5000);
    const GDimf_Field& handle = state.aFields[static_cast<size_t>(field)];
    if (handle.GetLanguage() != GLANG_NEUTRAL && handle.GetLanguage() != language) return GLOG_FAIL(5000);
    if (!handle.IsLabelField()) return GLOG_FAIL(5000);
    state.aLanguageLabelFields[static_cast<size_t>(language)] = field;
    if (language == m_language) FindLabelField(dimension);
    return 0;
}

ErrorCode GZview_View::NextLabelField(int32_t dimension)
{
    int32_t current = 0;
    GLOG_TRY(GetLanguageLabelField(dimension, m_language, current));
    GZview_Dimension& state = m_layout.Dimension(dimension);
    const auto count = static_cast<int32_t>(state.aFields.size());
    int32_t next = 0;
    for (int32_t i = 1; i <= count; ++i) {
        const int32_t candidate = (current + i) % count;
        if (!PassesFieldFilter(state.aFields[static_cast<size_t>(candidate)], LabelFields)) continue;
        next = candidate;
        break;
    }
    state.aLanguageLabelFields[static_cast<size_t>(m_language)] = next;
    FindLabelField(dimension);
    return 0;
}

ErrorCode GZview_View::EnsureVisibleLabelFields(int32_t dimension)
{
    GLOG_TRY(CheckDimension(dimension));
    GLOG_TRY(GFocal_ForEachLanguage(m_table, [&](int32_t language, bool&) -> ErrorCode {
        const GZview_Dimension& state = m_layout.Dimension(dimension);
        const auto current = static_cast<size_t>(state.aLanguageLabelFields[static_cast<size_t>(language)]);
        if (current >= state.aFields.size() || !state.aFields[current].IsHidden()) return 0;
        const auto serves = [&](const GDimf_Field& field) {
            return PassesFieldFilter(field, {false, false, true}) &&
                   (field.GetLanguage() == language || field.GetLanguage() == GLANG_NEUTRAL);
        };
        const auto other = std::ranges::find_if(state.aFields, serves);
        if (other == state.aFields.end()) return GLOG_FAIL(5000);
        const CString name = other->GetName();
        GLOG_TRY(SetLanguageLabelField(dimension, language, name));
        return 0;
    }));
    return 0;
}

ErrorCode GZview_View::IsLabelFieldNameUsed(int32_t dimension, const CString& name, GLang_ID except, bool& used) const
{
    used = false;
    GLOG_TRY(GFocal_ForEachLanguage(m_table, [&](int32_t language, bool& stop) -> ErrorCode {
        if (language == except) return 0;
        CString labelField;
        GLOG_TRY(GetLanguageLabelFieldName(dimension, language, labelField));
        used = stop = labelField == name;
        return 0;
    }));
    return 0;
}

// ---- Changing the table's fields ----

ErrorCode GZview_View::AddField(int32_t dimension, const CString& name, int32_t type, GLang_ID language, bool label,
                                bool marked, bool& visible)
{
    GLOG_TRY(CheckDimension(dimension));
    int32_t field = 0;
    GLOG_TRY(GFocal_AddField(m_table, dimension, name, type, field));
    // From here on the table has it, whatever fails.
    ErrorCode code = language == GLANG_NEUTRAL ? 0 : GFocal_SetFieldLanguage(m_table, dimension, field, language);
    if (code == 0) code = GFocal_SetIsLabelField(m_table, dimension, field, label);
    if (code == 0) code = GFocal_SetMarkedField(m_table, dimension, field, marked);
    GLOG_TRY(RereadFieldsKeepingState(dimension));
    GLOG_TRY(code);
    const std::vector<int32_t>& listed = m_layout.Dimension(dimension).aVisibleFields;
    visible = std::ranges::find(listed, field) != listed.end();
    return 0;
}

ErrorCode GZview_View::DeleteField(int32_t dimension, int32_t index)
{
    GDimf_Field* field = nullptr;
    GLOG_TRY(GetFieldAt(dimension, index, field));
    GLOG_TRY(GFocal_DeleteField(m_table, dimension, field->GetNumber()));
    GLOG_TRY(ReloadFields(dimension));
    return 0;
}

ErrorCode GZview_View::SetItemFieldTextAt(int32_t dimension, int32_t n, GZview_PositionIndex position,
                                          const CString& text, const GZview_FieldFilter& filter)
{
    int32_t field = 0;
    int32_t item = 0;
    GLOG_TRY(GetNthFilteredFieldNumber(dimension, n, filter, field));
    GLOG_TRY(GetStoredItem(dimension, position, item));
    GLOG_TRY(GFocal_SetItemFieldText(m_table, dimension, field, item, text));
    return 0;
}

// Nothing happens in a read-only table, in a time series and where nothing is shown.
ErrorCode GZview_View::ClearCurrentFieldValue()
{
    GLOG_TRY(CheckDimension(m_currentDimension));
    const GZview_Dimension& state = m_layout.Dimension(m_currentDimension);
    int32_t type = 0;
    GLOG_TRY(GetDimensionType(m_currentDimension, type));
    if (IsReadOnly() || type == GFOCAL_TIME_SERIES_DIMENSION || IsEmpty()) return 0;
    GDimf_Field* field = nullptr;
    int32_t item = 0;
    GLOG_TRY(GetFieldAt(m_currentDimension, state.nCurrentField, field));
    GLOG_TRY(GetStoredItem(m_currentDimension, state.nCurrentPosition, item));
    if (field->IsCodeField()) return GLOG_FAIL(5000);
    const CString empty(field->GetType() == GFOCAL_TEXT ? "" : "0");
    GLOG_TRY(GFocal_SetItemFieldText(m_table, m_currentDimension, field->GetNumber(), item, empty));
    return 0;
}
