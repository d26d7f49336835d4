/*
 * Reads and writes the values of one item field block by block, turns them into texts and back,
 * and lists a dimension's items in the order in which they are shown. A PFocal_FieldValues is
 * opened on a field and moved from item to item. Its getters and setters work on the block that is
 * loaded, at the current position m_at. Setters change only that block and set m_changed; Save
 * hands it back to the table, and Load saves the previous block before it fetches another. The
 * functions for texts, numbers and ranks are built on this, so after their last change they must
 * call Save themselves.
 */
#include "Packages/Errmsg/errmsg.h"
#include "Packages/Focal/structure_p.h"
#include "Packages/Ft/ft.h"
#include "Packages/Jdate/jdate.h"
#include "Packages/Langm/langm.h"
#include "Packages/Vchar/vchar.h"
#include "Resources/resource.h"

#include <charconv>
#include <cmath>
#include <limits>
#include <numeric>

// ---- The values of a field ----

ErrorCode PFocal_FieldValues::Open(PFocal_Table& table, int32_t dimension, int32_t index)
{
    m_table = &table;
    m_dimension = dimension;
    m_index = index;
    m_block = -1;
    // Opening starts without pending changes: what was set through this object before and not yet
    // saved is forgotten, so Save has to come first.
    m_changed = false;
    GLOG_TRY(table.OpenFieldBlocks(dimension, index, m_blocks));
    const PFocal_Dimension& state = table.Dimension(dimension);
    m_field = state.Field(index).blocks;
    // Kept for Refresh, which takes a different slot count as the sign that the block layout has
    // to be looked up again.
    m_slots = state.Slots();
    return 0;
}

// Drops the loaded block, so that the next access reads what the table holds now, and opens the
// field anew if the number of slots has changed. It also forgets the block number that Save needs,
// so changes must be saved before it runs.
ErrorCode PFocal_FieldValues::Refresh()
{
    m_block = -1;
    if (m_dimension >= m_table->DimensionCount()) return 0; // the walk ends
    return m_slots == m_table->Dimension(m_dimension).Slots() ? 0 : Open(*m_table, m_dimension, m_index);
}

// The visitor may change the table, even remove the dimension. That is why the dimension and its
// slot count are fetched again on each pass and Refresh follows each visit. Items that a visit
// adds in later slots are visited too. A visitor that sets values through this object must save
// them before it returns.
ErrorCode PFocal_FieldValues::ForEachItem(FunctionRef<ErrorCode(int32_t item, bool& stop)> visit)
{
    bool stop = false;
    for (int32_t item = 0; !stop && m_dimension < m_table->DimensionCount(); ++item) {
        const PFocal_Dimension& state = m_table->Dimension(m_dimension);
        if (item >= state.Slots()) break;
        if (!state.HasItem(item)) continue;
        GLOG_TRY(Seek(item));
        GLOG_TRY(visit(item, stop));
        GLOG_TRY(Refresh());
    }
    return 0;
}

ErrorCode PFocal_FieldValues::Load(int32_t slot)
{
    // Must come first: m_values still holds the changes of the previous block, and reading the new
    // one overwrites them.
    GLOG_TRY(Save());
    m_block = -1;
    // The upper bits of a slot give its block. With a shift of 8, for instance, slot 300 is in
    // block 1, as 300 / 256 rounds down to 1.
    const int32_t block = slot >> m_blocks.shift;
    if (slot < 0 || block >= m_blocks.count) return GLOG_FAIL(5600);
    GLOG_TRY(PFocal_ReadFieldBlock(*m_table, m_dimension, m_blocks, block, m_values));

    // Both helpers give a length of 0 for a block whose shape doesn't match the field type, so
    // that no position in it counts as present. The type constants of numeric fields serve as
    // their element size here.
    const auto numbers = [&](int32_t size) { return m_values.Is(size, 1) ? m_values.GetCount() : 0; };
    const auto rows = [&](int32_t size) {
        const bool fits = m_values.Is(1, 2) && m_values.GetColumns() >= size;
        // Getters of codes and dates read rows through this view of the bytes, so it has to be
        // renewed whenever m_values gets other storage.
        m_rows = std::as_const(m_values).Bytes();
        m_rowSize = static_cast<size_t>(m_values.GetColumns());
        return fits ? m_values.GetRows() : 0;
    };
    switch (m_blocks.type) {
    case GFOCAL_TEXT:
        m_length = 1 << m_blocks.shift; // texts that the block lacks are empty
        GLOG_TRY(FindTexts());
        break;
    case GFOCAL_SHORT:
    case GFOCAL_LONG:
    case GFOCAL_DOUBLE:
        m_length = numbers(m_blocks.type);
        break;
    case GFOCAL_BOOLEAN:
        // Flags are packed eight to a byte.
        m_length = numbers(1) * 8;
        break;
    case GFOCAL_CODE:
        m_length = rows(PFocal_CodeRecord::Size);
        break;
    case GFOCAL_DATE:
        m_length = rows(PFocal_DateRecord::Size);
        break;
    default:
        return GLOG_FAIL(5000);
    }
    // Set only once all has succeeded. After a failure m_block stays -1, and the half-loaded block
    // isn't taken for a usable one.
    m_block = block;
    return 0;
}

// Splits the loaded block into its texts, or takes over the result kept with the dimension if it
// came from the same characters. That spares the splitting when objects are opened on the same
// field again and again.
ErrorCode PFocal_FieldValues::FindTexts()
{
    m_newTexts.clear();
    m_ownTexts.clear();
    std::shared_ptr<const PFocal_TextBlock> own;
    // Several threads that read may not share what is kept.
    auto& kept = PFocal_TheEngine().threadSafe ? own : m_table->Dimension(m_dimension).texts[m_field];
    // Blocks that are lent never change in place: the same characters, the same texts.
    if (!kept || m_values.IsEmpty() || kept->block.Bytes().data() != m_values.Bytes().data()) {
        auto found = std::make_shared<PFocal_TextBlock>();
        // The texts refer to characters of this block, so both are kept together. Holding the
        // block also keeps its address from being reused, which the comparison above relies on.
        found->block = m_values;
        if (!m_values.IsEmpty()) GLOG_TRY(GVchar_Read(found->block, found->texts));
        kept = std::move(found);
    }
    m_texts = kept;
    return 0;
}

ErrorCode PFocal_FieldValues::Save()
{
    if (!m_changed) return 0;
    // Reset before writing, so if the write fails, the next Load doesn't try it again; the changes
    // are then lost and the caller gets the error.
    m_changed = false;
    const int32_t block = std::exchange(m_block, -1); // what is loaded was lent to the container
    // SetText collects texts outside the block, so they have to be packed into m_values before
    // that is written.
    if (m_blocks.type == GFOCAL_TEXT) GLOG_TRY(GVchar_Write(m_values, m_newTexts));
    GLOG_TRY(PFocal_WriteFieldBlock(*m_table, m_dimension, m_blocks, block, m_values));
    return 0;
}

int32_t PFocal_FieldValues::GetNumber() const
{
    const auto at = static_cast<size_t>(m_at);
    return m_blocks.type == GFOCAL_SHORT ? m_values.Elements<int16_t>()[at] : m_values.Elements<int32_t>()[at];
}

double PFocal_FieldValues::GetReal() const
{
    return m_values.Elements<double>()[static_cast<size_t>(m_at)];
}

bool PFocal_FieldValues::GetFlag() const
{
    // The first flag of a byte is its highest bit. Position 10 is in byte 1 with the mask 0x80 >>
    // 2 = 0x20.
    return (m_values.Bytes()[static_cast<size_t>(m_at >> 3)] & 0x80 >> (m_at & 7)) != 0;
}

std::string_view PFocal_FieldValues::GetText() const
{
    // After the first SetText the new list counts, so a text that was just set is read back even
    // before Save. Positions past the end of either list are empty texts.
    const auto& texts = m_changed ? m_newTexts : m_texts->texts;
    return static_cast<size_t>(m_at) < texts.size() ? texts[static_cast<size_t>(m_at)] : std::string_view();
}

PFocal_CodeRecord PFocal_FieldValues::GetCode() const
{
    PFocal_CodeRecord record;
    PFocal_CodeRecord::Layout(record, GIfile_FieldReader(Row().data()));
    return record;
}

// Gives the sign of the day or of the code length: 1, 0 or -1. Meant for date and code fields
// only, since the others have no rows to read.
int32_t PFocal_FieldValues::GetPresence() const
{
    const int32_t value = m_blocks.type == GFOCAL_DATE ? GetDay() : GetCodeLength();
    return (value > 0) - (value < 0);
}

void PFocal_FieldValues::SetNumber(int32_t value)
{
    const auto at = static_cast<size_t>(m_at);
    if (m_blocks.type == GFOCAL_SHORT)
        m_values.Edit<int16_t>()[at] = static_cast<int16_t>(value);
    else
        m_values.Edit<int32_t>()[at] = value;
    m_changed = true;
}

void PFocal_FieldValues::SetReal(double value)
{
    m_values.Edit<double>()[static_cast<size_t>(m_at)] = value;
    m_changed = true;
}

void PFocal_FieldValues::SetFlag(bool on)
{
    uint8_t& byte = m_values.EditBytes()[static_cast<size_t>(m_at >> 3)];
    const auto bit = static_cast<uint8_t>(0x80 >> (m_at & 7));
    byte = static_cast<uint8_t>(on ? byte | bit : byte & ~bit);
    m_changed = true;
}

void PFocal_FieldValues::SetText(std::string_view text)
{
    // The first change copies the list, because m_texts may be shared with other readers of the
    // field. This must happen before m_changed is set and only once per block, or earlier changes
    // would be overwritten.
    if (!m_changed) m_newTexts = m_texts->texts;
    m_changed = true;
    if (static_cast<size_t>(m_at) >= m_newTexts.size()) m_newTexts.resize(static_cast<size_t>(m_at) + 1);
    // m_ownTexts keeps the characters alive until the block is written, as the caller's text may
    // be gone by then.
    m_newTexts[static_cast<size_t>(m_at)] = m_ownTexts.emplace_back(text);
}

void PFocal_FieldValues::SetCode(const PFocal_CodeRecord& record)
{
    record.Write(m_values.EditRow(m_at));
    // Editing may move the values out of the lent block into storage of their own, so the old view
    // of the rows can't be used any more.
    m_rows = std::as_const(m_values).Bytes();
    m_changed = true;
}

void PFocal_FieldValues::SetDate(const PFocal_DateRecord& record)
{
    record.Write(m_values.EditRow(m_at));
    m_rows = std::as_const(m_values).Bytes();
    m_changed = true;
}

void PFocal_FieldValues::Clear()
{
    switch (m_blocks.type) {
    case GFOCAL_TEXT:
        // A text that is already empty is left alone, which avoids copying the list and writing
        // the block for nothing.
        if (!GetText().empty()) SetText({});
        break;
    case GFOCAL_SHORT:
    case GFOCAL_LONG:
        SetNumber(0);
        break;
    case GFOCAL_DOUBLE:
        SetReal(0);
        break;
    case GFOCAL_BOOLEAN:
        SetFlag(false);
        break;
    case GFOCAL_CODE:
        SetCode({});
        break;
    default:
        SetDate({});
        break;
    }
}

// ---- Values as texts ----

namespace {

// How values of one field are written.
struct Wording
{
    int32_t language = 0;
    int32_t periodicity = 0;
    int32_t yearStart = 1;
    CString yes = "Yes";
    CString no = "No";
};

ErrorCode WriteReal(double value, CString& text, int32_t most)
{
    // Large enough for the longest result of "%f": a sign, 309 digits, the point and 6 decimals
    // make 317 characters.
    char digits[512];
    int length = std::snprintf(digits, sizeof digits, "%f", value);
    // The shorter form is only a fallback. With room for 20 characters, 1e20 takes 28 as
    // "100000000000000000000.000000" and is written as "1e+20" instead.
    if (length > most) length = std::snprintf(digits, sizeof digits, "%.17g", value);
    if (length > most) return GLOG_FAIL(5616);
    text = CString(digits, length);
    return 0;
}

// Numbers that don't fit into the given length fail, since a number with digits cut off would be a
// different one. Texts, words, codes and periods are cut to the length instead.
ErrorCode WriteValue(const PFocal_FieldValues& values, const Wording& words, CString& text, int32_t most)
{
    switch (values.GetType()) {
    case GFOCAL_TEXT:
        text = values.GetText();
        break;
    case GFOCAL_SHORT:
    case GFOCAL_LONG:
        text.Format("%d", values.GetNumber());
        if (text.GetLength() > most) return GLOG_FAIL(5616);
        break;
    case GFOCAL_DOUBLE:
        return WriteReal(values.GetReal(), text, most);
    case GFOCAL_BOOLEAN:
        text = values.GetFlag() ? words.yes : words.no;
        break;
    case GFOCAL_CODE:
        if (values.GetCodeLength() < 1) return GLOG_FAIL(5000);
        text = values.GetCode().code;
        break;
    case GFOCAL_DATE:
        GLOG_TRY(GJdate_FormatPeriod(values.GetDay(), words.periodicity, words.yearStart, words.language, text));
        break;
    default:
        return GLOG_FAIL(5000);
    }
    // A negative length counts as 0.
    text.Truncate(std::max(most, 0));
    return 0;
}

// Items in an order in which each block comes once.
std::vector<size_t> BlockOrder(std::span<const int32_t> items)
{
    // Returns indexes into items, not the items, so results can still be stored in the caller's
    // order. For the items 700, 3, 701 it gives 1, 0, 2. Without this, a mixed list could load the
    // same block many times.
    std::vector<size_t> order(items.size());
    std::iota(order.begin(), order.end(), size_t{0});
    if (!std::ranges::is_sorted(items)) std::ranges::stable_sort(order, {}, [&](size_t i) { return items[i]; });
    return order;
}

// Accepts whatever begins with y or Y, "1", and the word for yes in the loaded languages,
// regardless of case. All else, the empty text included, means no; there is no error for unknown
// words.
bool IsYes(const CString& text)
{
    if (text.IsEmpty()) return false;
    if (text[0] == 'y' || text[0] == 'Y' || text == "1") return true;
    for (int32_t language = 1; language < PFOCAL_MOST_LANGUAGES; ++language) {
        bool loaded = false;
        CString yes;
        const auto id = language;
        if (GLangm_IsLanguageLoaded(id, loaded) == 0 && loaded &&
            GLangm_FormatStringInLanguage(IDS_YES, id, yes) == 0 && text.CompareNoCase(yes) == 0)
            return true;
    }
    return false;
}

// The whole text must be a number.
template <class Number>
ErrorCode ReadNumber(const CString& text, Number& number)
{
    std::string_view digits = text;
    while (!digits.empty() && digits.front() == ' ')
        digits.remove_prefix(1);
    // std::from_chars doesn't accept a plus sign, so it is removed. "+-5" keeps it and therefore
    // fails, instead of being read as -5.
    if (digits.starts_with('+') && !digits.starts_with("+-")) digits.remove_prefix(1);
    const auto [end, error] = std::from_chars(digits.data(), digits.data() + digits.size(), number);
    // Reading has to end at the end of the text, so "12a" and "12 " are refused. An empty text or
    // a number out of range for the type gives an error in the first place.
    bool valid = error == std::errc() && end == digits.data() + digits.size();
    // std::from_chars also reads "inf" and "nan", which are not wanted as values.
    if constexpr (std::is_floating_point_v<Number>) valid = valid && std::isfinite(number);
    return valid ? 0 : GLOG_FAIL(GLangm_SetErrorMessage(IDS_NOT_A_NUMBER, 5665, text));
}

ErrorCode StoreCode(PFocal_Table& table, int32_t dimension, PFocal_FieldValues& values, int32_t item,
                    const CString& code)
{
    if (code.GetLength() > GFOCAL_MOST_NAME) return GLOG_FAIL(5595);
    GLOG_TRY(PFocal_CheckNameChars(code));
    int32_t other = 0;
    bool found = false;
    GLOG_TRY(table.FindItemByCode(dimension, code, other, found));
    // Codes are unique within a dimension. If the code already leads to this very item, there is
    // nothing to store.
    if (found) return other == item ? 0 : GLOG_FAIL(GLangm_SetErrorMessage(IDS_CODE_IS_TAKEN, 5612, code));

    PFocal_CodeRecord record = values.GetCode();
    PFocal_CodeIndex& index = table.Dimension(dimension).codes;
    // An index that is up to date must follow the change, or the old code would still lead to this
    // item and the new one to none. A stale one is left as it is.
    if (!index.stale) {
        index.slots.erase(record.code.Bytes());
        index.slots.emplace(code.Bytes(), item);
    }
    record.length = code.GetLength();
    record.code = code;
    values.SetCode(record);
    return 0;
}

ErrorCode StoreDate(PFocal_Table& table, int32_t dimension, PFocal_FieldValues& values, int32_t item,
                    const CString& text, int32_t language)
{
    PFocal_FileInformation& information = table.information;
    int32_t day = 0;
    GLOG_TRY(GJdate_ParseDate(information.periodicity, text, GJDATE_ANY_FORMAT, language, day));
    int32_t other = 0;
    bool found = false;
    // Two items can't have the same day. As with codes, storing an item's own day again succeeds
    // without a change.
    GLOG_TRY(PFocal_FindItemByDate(table, dimension, day, other, found));
    if (found) return other == item ? 0 : GLOG_FAIL(GLangm_SetErrorMessage(IDS_CODE_IS_TAKEN, 5612, text));
    values.SetDate({{}, day, 0});
    // The table's date range only grows here. With a range of 100 to 200, day 250 moves the end to
    // 250. The lists of periods use this range to decide what is shown, so a day outside it would
    // be hidden.
    if (day > information.lastDate || day < information.firstDate) {
        information.lastDate = std::max(information.lastDate, day);
        information.firstDate = std::min(information.firstDate, day);
        table.changed = true;
    }
    return 0;
}

} // namespace

ErrorCode PFocal_GetItemFieldTexts(PFocal_Table& table, int32_t dimension, int32_t language, int32_t periodicity,
                                   int32_t yearStart, int32_t index, std::span<const int32_t> items,
                                   std::vector<CString>& texts, int32_t most)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    Wording words{language, periodicity, yearStart};
    if (values.GetType() == GFOCAL_BOOLEAN) {
        // Without the language's words the English ones stay.
        CString word;
        if (GLangm_FormatStringInLanguage(IDS_YES, language, word) == 0) words.yes = word;
        if (GLangm_FormatStringInLanguage(IDS_NO, language, word) == 0) words.no = word;
    }
    texts.resize(items.size());
    // Visits the items block by block, while texts[i] still belongs to items[i].
    for (const size_t i : BlockOrder(items)) {
        GLOG_TRY(values.Seek(items[i]));
        GLOG_TRY(WriteValue(values, words, texts[i], most));
    }
    return 0;
}

ErrorCode PFocal_GetItemFieldText(PFocal_Table& table, int32_t dimension, int32_t language, int32_t index, int32_t item,
                                  CString& text, int32_t most)
{
    std::vector<CString> texts;
    GLOG_TRY(PFocal_GetItemFieldTexts(table, dimension, language, table.information.periodicity, 1, index, {&item, 1},
                                      texts, most));
    text = std::move(texts[0]);
    return 0;
}

ErrorCode PFocal_FormatItemValue(PFocal_Table& table, int32_t dimension, int32_t index, int32_t item, CString& text,
                                 int32_t most)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    // Dates are refused, with the name of the type as the message.
    if (values.GetType() == GFOCAL_DATE) {
        CString type;
        if (GFt_GetFieldTypeName(GFOCAL_DATE, type, PFocal_FirstLanguage(table)) == 0) GLog_SetMessage(type);
        return GLOG_FAIL(5000);
    }
    GLOG_TRY(values.Seek(item));
    // WriteValue would cut a code that is too long; here it has to fit completely.
    if (values.GetType() == GFOCAL_CODE && values.GetCodeLength() > most) return GLOG_FAIL(5616);
    GLOG_TRY(WriteValue(values, {0, 0, 1, "YES", "NO"}, text, most));
    return 0;
}

ErrorCode PFocal_ForEachItemText(PFocal_Table& table, int32_t dimension, int32_t index, int32_t language,
                                 GFocal_ItemTextVisitor visit)
{
    // Flags come out as 1 and 0, independent of the language.
    const Wording words{language, table.information.periodicity, 1, "1", "0"};
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    return values.ForEachItem([&](int32_t item, bool& stop) -> ErrorCode {
        // The same limit as when a text is set: at most 254 characters. One longer text ends the
        // whole walk with an error.
        if (values.GetType() == GFOCAL_TEXT && values.GetText().size() > 254) return GLOG_FAIL(9050);
        CString text;
        GLOG_TRY(WriteValue(values, words, text, std::numeric_limits<int32_t>::max()));
        return visit(item, text, stop);
    });
}

ErrorCode PFocal_FormatConvertedPeriods(const PFocal_TimeSeriesConverter& converter, int32_t language,
                                        std::span<const int32_t> positions, std::vector<CString>& texts, int32_t most)
{
    const GTscalc_Settings& settings = converter.GetSettings();
    texts.resize(positions.size());
    for (size_t i = 0; i < positions.size(); ++i) {
        // Positions are period numbers of the converter, not slots of the dimension.
        if (positions[i] < 0 || positions[i] >= converter.GetPeriodCount()) return GLOG_FAIL(5000);
        GLOG_TRY(GJdate_FormatPeriod(converter.GetFirstDay(positions[i]), settings.GetTargetPeriodicity(),
                                     settings.GetFiscalMonth(), language, texts[i]));
        texts[i].Truncate(std::max(most, 0));
    }
    return 0;
}

ErrorCode PFocal_SetItemFieldText(PFocal_Table& table, int32_t dimension, int32_t index, int32_t item,
                                  const CString& text, int32_t language)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    GLOG_TRY(values.Seek(item));
    switch (values.GetType()) {
    case GFOCAL_TEXT:
        if (text.GetLength() >= 255) return GLOG_FAIL(5595);
        values.SetText(text);
        break;
    case GFOCAL_SHORT: {
        // Read as a 16-bit number, so that 40000 fails as out of range instead of being cut by
        // SetNumber.
        int16_t number = 0;
        GLOG_TRY(ReadNumber(text, number));
        values.SetNumber(number);
        break;
    }
    case GFOCAL_LONG: {
        int32_t number = 0;
        GLOG_TRY(ReadNumber(text, number));
        values.SetNumber(number);
        break;
    }
    case GFOCAL_DOUBLE: {
        double number = 0;
        GLOG_TRY(ReadNumber(text, number));
        values.SetReal(number);
        break;
    }
    case GFOCAL_BOOLEAN:
        values.SetFlag(IsYes(text));
        break;
    case GFOCAL_CODE:
        GLOG_TRY(StoreCode(table, dimension, values, item, text));
        break;
    case GFOCAL_DATE:
        GLOG_TRY(StoreDate(table, dimension, values, item, text, language));
        break;
    default:
        return GLOG_FAIL(5000);
    }
    // The cases above have changed only the loaded block; this hands it to the table.
    GLOG_TRY(values.Save());
    return 0;
}

ErrorCode PFocal_SetItemFieldNumber(PFocal_Table& table, int32_t dimension, int32_t index, int32_t item, int32_t value)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    if (values.GetType() != GFOCAL_SHORT && values.GetType() != GFOCAL_LONG) return GLOG_FAIL(5000);
    GLOG_TRY(values.Seek(item));
    values.SetNumber(value);
    GLOG_TRY(values.Save());
    return 0;
}

// The visitor gets each value by reference and changes it in place. Unlike ForEachItem, this
// doesn't refresh between visits, so the visitor must not change the dimension's slots or write to
// this field by other means.
ErrorCode PFocal_ForEachItemFieldValue(PFocal_Table& table, int32_t dimension, int32_t index,
                                       FunctionRef<ErrorCode(int32_t item, int32_t& value, bool& stop)> visit)
{
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    if (values.GetType() != GFOCAL_SHORT && values.GetType() != GFOCAL_LONG) return GLOG_FAIL(5624);
    const PFocal_Dimension& state = table.Dimension(dimension);
    bool stop = false;
    for (int32_t item = 0; item < state.Slots() && !stop; ++item) {
        if (!state.HasItem(item)) continue;
        GLOG_TRY(values.Seek(item));
        const int32_t before = values.GetNumber();
        int32_t value = before;
        // An error ends the walk before the final Save: changes in the current block are dropped,
        // while blocks left earlier have already been written.
        GLOG_TRY(visit(item, value, stop));
        // Only real changes mark the block, so a walk that just reads writes nothing. A value
        // changed in the visit that sets stop is still stored.
        if (value != before) values.SetNumber(value);
    }
    GLOG_TRY(values.Save());
    return 0;
}

// ---- The order in which items are shown ----

namespace {

// The stored ranks: those of present items between 1 and the slot count that no other item has.
ErrorCode ReadRanks(PFocal_Table& table, int32_t dimension, int32_t index, std::vector<int32_t>& itemOfRank)
{
    constexpr int32_t Nobody = -1, Several = -2;
    const PFocal_Dimension& state = table.Dimension(dimension);
    // Ranks start at 1, so there is one entry more than there are slots, and entry 0 stays unused.
    itemOfRank.assign(static_cast<size_t>(state.Slots()) + 1, Nobody);
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, index));
    if (values.GetType() != GFOCAL_SHORT && values.GetType() != GFOCAL_LONG) return GLOG_FAIL(5000);
    for (int32_t item = 0; item < state.Slots(); ++item) {
        if (!state.HasItem(item)) continue;
        GLOG_TRY(values.Seek(item));
        const int32_t rank = values.GetNumber();
        if (rank < 1 || rank > state.Slots()) continue;
        int32_t& owner = itemOfRank[static_cast<size_t>(rank)];
        // A third item with the same rank finds Several, not Nobody, so the rank stays without an
        // owner. Both marks are negative and can't be mistaken for a slot.
        owner = owner == Nobody ? item : Several;
    }
    return 0;
}

// Items with a valid rank come first, in rank order, then the remaining ones by slot, so each
// present item appears exactly once. With four slots and the ranks 2, 2, 1, 9, item 2 leads; items
// 0 and 1 share a rank and 9 is too high, so 0, 1, 3 follow.
ErrorCode SortByRank(PFocal_Table& table, int32_t dimension, int32_t index, std::vector<int32_t>& items)
{
    std::vector<int32_t> itemOfRank;
    GLOG_TRY(ReadRanks(table, dimension, index, itemOfRank));
    const PFocal_Dimension& state = table.Dimension(dimension);
    std::vector<bool> ranked(static_cast<size_t>(state.Slots()));
    for (const int32_t item : itemOfRank) {
        if (item < 0) continue;
        items.push_back(item);
        ranked[static_cast<size_t>(item)] = true;
    }
    for (int32_t item = 0; item < state.Slots(); ++item)
        if (state.HasItem(item) && !ranked[static_cast<size_t>(item)]) items.push_back(item);
    return 0;
}

// From the start of the period with the first date to the end of that with the last.
ErrorCode GetShownDays(const PFocal_Table& table, int32_t periodicity, int32_t yearStart, int32_t& first, int32_t& last)
{
    GLOG_TRY(GJdate_GetPeriodStart(table.information.firstDate, periodicity, yearStart, first));
    GLOG_TRY(GJdate_GetPeriodEnd(table.information.lastDate, periodicity, yearStart, last));
    return 0;
}

// The entries of a list of days: places of those in the range that are not hidden, complements of the others.
void ShowDays(int32_t entry, bool show, std::vector<int32_t>& shown, std::vector<int32_t>& items)
{
    // Has to come before the push, since the current size is the place that the entry is about to
    // get.
    if (show) shown.push_back(static_cast<int32_t>(items.size()));
    // The complement keeps a hidden entry recognizable and recoverable: 5 becomes -6, and ~-6 is 5
    // again. It also works for entry 0, which becomes -1, where a minus sign would change nothing.
    items.push_back(show ? entry : ~entry);
}

ErrorCode SortPeriods(PFocal_Table& table, int32_t dimension, int32_t yearStart, std::vector<int32_t>& shown,
                      std::vector<int32_t>& items)
{
    const PFocal_Dimension& state = table.Dimension(dimension);
    // Without items there is nothing to list, and the date range isn't consulted.
    if (state.items == 0) return 0;
    int32_t first = 0, last = 0;
    GLOG_TRY(GetShownDays(table, table.information.periodicity, yearStart, first, last));
    PFocal_FieldValues values;
    GLOG_TRY(values.Open(table, dimension, 0));
    // Periods stay in slot order; the dates, read from field 0, only decide which of them are
    // shown.
    for (int32_t item = 0; item < state.Slots(); ++item) {
        if (!state.HasItem(item)) continue;
        GLOG_TRY(values.Seek(item));
        ShowDays(item, values.GetDay() >= first && values.GetDay() <= last, shown, items);
    }
    return 0;
}

ErrorCode SortConvertedPeriods(PFocal_Table& table, const PFocal_TimeSeriesConverter& converter, int32_t dimension,
                               std::vector<int32_t>& shown, std::vector<int32_t>& items)
{
    const PFocal_Dimension& state = table.Dimension(dimension);
    const GTscalc_Settings& settings = converter.GetSettings();
    // This range is empty, so without items all periods of the converter are listed as hidden.
    int32_t first = 0, last = -1;
    if (state.items > 0)
        GLOG_TRY(GetShownDays(table, settings.GetTargetPeriodicity(), settings.GetFiscalMonth(), first, last));
    // Entries are period numbers of the converter here, not slots, and hiding is looked up by the
    // same numbers.
    for (int32_t period = 0; period < converter.GetPeriodCount(); ++period) {
        const int32_t day = converter.GetFirstDay(period);
        ShowDays(period, day >= first && day <= last && !state.view.IsHidden(period), shown, items);
    }
    return 0;
}

} // namespace

ErrorCode PFocal_GetSortedItems(PFocal_Table& table, const PFocal_TimeSeriesConverter& converter, int32_t dimension,
                                std::vector<int32_t>& shown, std::vector<int32_t>& items)
{
    shown.clear();
    items.clear();
    const PFocal_Dimension& state = table.Dimension(dimension);
    const bool periods = state.type == GFOCAL_TIME_SERIES_DIMENSION;
    // Converted periods don't correspond to slots, so stored ranks are not considered for them.
    if (periods && converter.IsConverting()) {
        GLOG_TRY(SortConvertedPeriods(table, converter, dimension, shown, items));
        return 0;
    }
    items.reserve(static_cast<size_t>(state.items));
    const int32_t ranks = PFocal_FindFieldIndex(table, dimension, PFOCAL_SORT_FIELD);
    // A sort field takes precedence over the date range: in a time series that has one, all items
    // are shown, even those outside the range.
    if (ranks >= 0) {
        GLOG_TRY(SortByRank(table, dimension, ranks, items));
    } else if (periods) {
        // The converter can be active without converting; its fiscal month then still decides
        // where years start.
        const int32_t yearStart = converter.IsActive() ? converter.GetSettings().GetFiscalMonth() : 1;
        GLOG_TRY(SortPeriods(table, dimension, yearStart, shown, items));
        return 0;
    } else {
        for (int32_t item = 0; item < state.Slots(); ++item)
            if (state.HasItem(item)) items.push_back(item);
    }
    // Without a date range nothing is hidden, so the places are simply 0, 1, 2 and so on.
    shown.resize(items.size());
    std::iota(shown.begin(), shown.end(), 0);
    return 0;
}
