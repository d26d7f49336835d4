/*
 * Keeps the footnote numbers of cells, and the missing values and footnotes that such numbers
 * stand for. A cell holds a short list of one-byte numbers in its data block; the texts, one pair
 * of symbol and description for each language, are in two stores under table.annotations. Calls by
 * number turn the number into a position in a store and the language into a slot, then read or set
 * the pair there. The same helpers serve both stores, which differ in their kind and its first
 * number. LoadAnnotations must have filled table.annotations before the other calls use it, and
 * adding or deleting a language has to reach both stores.
 */
#include "Packages/Focal/annotations_p.h"
#include "Packages/Focal/cells_p.h"
#include "Packages/Focal/structure_p.h"
#include "Packages/Foot/foot.h"
#include "Packages/Langm/langm.h"
#include "Resources/resource.h"

#include <algorithm>
#include <numeric>

// The footnotes of cells, the missing values and footnotes of a table by number, and what opening a table and changing
// its languages mean for them.

// ---- Footnotes of cells ----

ErrorCode PFocal_GetCellFootnotes(PFocal_Table& table, uint32_t cell, std::vector<uint8_t>& numbers)
{
    PFocal_DataComponent block;
    GLOG_TRY(PFocal_LoadCellBlock(table, cell, block));
    // Makes room for the most numbers a cell can have, then shrinks to the count that was really
    // copied.
    numbers.resize(GFocal_CellFootnotes::MostNumbers);
    // The low bits of the cell number are its place in the block, which needs PFOCAL_BLOCK_CELLS
    // to be a power of two. With blocks of 8 cells, cell 13 would be at place 13 & 7 = 5.
    numbers.resize(block.CopyCellFootnotes(cell & (PFOCAL_BLOCK_CELLS - 1), numbers));
    return 0;
}

ErrorCode PFocal_SetCellFootnotes(PFocal_Table& table, uint32_t cell, std::span<const uint8_t> numbers)
{
    constexpr auto most = static_cast<int32_t>(GFocal_CellFootnotes::MostNumbers);
    if (numbers.size() > GFocal_CellFootnotes::MostNumbers)
        return GLOG_FAIL(GLangm_SetErrorMessage(IDS_TOO_MANY_FOOTNOTES, 5676, most));
    // Cells still waiting in the buffer are written out before the block is read, changed and
    // saved here, so that the two don't work on different states of it.
    GLOG_TRY(PFocal_FlushCellBuffer(table));
    std::vector<uint8_t> before;
    GLOG_TRY(PFocal_GetCellFootnotes(table, cell, before));
    // The same numbers in the same order need no write, and the table isn't marked as changed.
    // Order counts: 1, 2 and 2, 1 are different lists.
    if (std::ranges::equal(before, numbers)) return 0;
    PFocal_DataComponent block;
    // The block is loaded here because PFocal_GetCellFootnotes used one of its own, which is gone
    // by now.
    GLOG_TRY(PFocal_LoadCellBlock(table, cell, block));
    GLOG_TRY(block.SetCellFootnotes(cell & (PFOCAL_BLOCK_CELLS - 1), numbers));
    table.changed = true;
    table.SetFlag(PFOCAL_NO_DATA, false);
    return block.Save();
}

ErrorCode GFocal_FootnoteSet::GetFootnote(int32_t number, GFocal_Definition& definition) const
{
    return GetAt(static_cast<uint32_t>(number), definition);
}

// Swaps each number of the cell for its definition, keeping the cell's order; a number serves
// directly as a position in this set. The collector is emptied only after the numbers have been
// read. If a later step fails, has is still false, though the collector may already hold some of
// the footnotes.
ErrorCode GFocal_FootnoteSet::GetCellFootnotes(uint32_t cell, bool& has, GFocal_DefinitionCollector& footnotes) const
{
    return m_texts->GetOpening().Read([&](PFocal_Table& table) -> ErrorCode {
        has = false;
        std::vector<uint8_t> numbers;
        GLOG_TRY(PFocal_GetCellFootnotes(table, cell, numbers));
        GLOG_TRY(footnotes.RemoveAll());
        for (const uint8_t number : numbers) {
            GFocal_Definition footnote;
            GLOG_TRY(GetFootnote(number, footnote));
            GLOG_TRY(footnotes.Append(footnote));
        }
        has = !numbers.empty();
        return 0;
    });
}

ErrorCode GFocal_FootnoteSet::SetCellFootnotes(uint32_t cell, const GFocal_DefinitionList& footnotes)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        std::vector<GFocal_Definition> definitions;
        std::vector<uint8_t> numbers;
        GLOG_TRY(footnotes.GetAll(definitions));
        for (const GFocal_Definition& definition : definitions) {
            int32_t number = 0;
            GLOG_TRY(GFoot_GetNumber(*definition, number));
            // Tested before the number is narrowed to a byte, where 256 would become 0 and name
            // another footnote. With 3 footnotes, 0 to 2 pass and 3 fails with 5674. All numbers
            // are collected before the cell is written, so one bad definition leaves the cell as
            // it was.
            if (number < 0 || number >= m_texts->GetCount()) return GLOG_FAIL(5674);
            numbers.push_back(static_cast<uint8_t>(number));
        }
        return PFocal_SetCellFootnotes(table, cell, numbers);
    });
}

// Clearing is setting an empty list, so a cell without footnotes is left alone and its block isn't
// saved.
ErrorCode GFocal_FootnoteSet::ClearCellFootnotes(uint32_t cell)
{
    return m_texts->GetOpening().Write(
        [&](PFocal_Table& table) -> ErrorCode { return PFocal_SetCellFootnotes(table, cell, {}); });
}

ErrorCode GFocal_CellFootnotes::GetCellTexts(size_t cell, int32_t language, std::vector<uint8_t>& numbers,
                                             std::vector<CString>* marks, std::vector<CString>* descriptions) const
{
    const auto own = Get(cell);
    numbers.assign(own.begin(), own.end());
    // Without numbers, or when the caller wants neither marks nor descriptions, there is no need
    // to call on the table.
    if (numbers.empty() || (!marks && !descriptions)) return 0;
    return GFocal_GetFootnoteTexts(m_table, language, numbers, marks, descriptions);
}

// ---- With the table ----

ErrorCode PFocal_Table::LoadAnnotations()
{
    // Built aside and moved into the table only at the end, so a failure on the way leaves the
    // table's former annotations in place.
    auto loaded = std::make_shared<PFocal_Annotations>();
    loaded->missingValues = std::make_shared<PFocal_LanguageTextStore>(*this, PFOCAL_MISSING_VALUE_KIND);
    loaded->footnotes = std::make_shared<PFocal_LanguageTextStore>(*this, PFOCAL_FOOTNOTE_KIND);
    GLOG_TRY(loaded->missingValues->Load(*this));
    GLOG_TRY(loaded->footnotes->Load(*this));
    // The two set objects exist only when the engine isn't thread-safe. GFocal_GetMissingValueSet
    // and GFocal_GetFootnoteSet therefore refuse with 5683 in the other case, before they would
    // touch an empty pointer.
    if (!PFocal_TheEngine().threadSafe) {
        GLOG_TRY(loaded->missingValueSet.Create(loaded->missingValues));
        GLOG_TRY(loaded->footnoteSet.Create(loaded->footnotes));
    }
    annotations = std::move(loaded);
    return 0;
}

ErrorCode PFocal_AddLanguageAnnotations(PFocal_Table& table)
{
    PFocal_Annotations& annotations = *table.annotations;
    GLOG_TRY(annotations.missingValues->AddLanguage(table));
    if (const ErrorCode code = annotations.footnotes->AddLanguage(table)) {
        // Takes the language out of the missing values again, so that both stores keep the same
        // languages. It deletes the last slot, so the new language must be the last in
        // table.languages when this is called. The caller gets the error of the failed addition.
        annotations.missingValues->DeleteLanguage(table, static_cast<int32_t>(table.languages.size()) - 1);
        return GLOG_FAIL(code);
    }
    return 0;
}

ErrorCode PFocal_DeleteLanguageAnnotations(PFocal_Table& table, int32_t language)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5012);
    const int32_t slot = table.FindLanguageSlot(language);
    if (slot < 0) return GLOG_FAIL(5603);
    // Deleting from the footnotes is passed along as a step of deleting from the missing values,
    // so both deletions are one call with one result. Both use the same slot, found beforehand.
    return table.annotations->missingValues->DeleteLanguage(
        table, slot, [&] { return table.annotations->footnotes->DeleteLanguage(table, slot); });
}

ErrorCode GFocal_GetMissingValueSet(GFocal_Handle handle, GPtr_SmartPointer<GFocal_MissingValueSet>& set)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5683);
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        return set.Assign(table.annotations->missingValueSet);
    });
}

ErrorCode GFocal_GetFootnoteSet(GFocal_Handle handle, GPtr_SmartPointer<GFocal_FootnoteSet>& set)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5683);
    return PFocal_Call(handle, GFocal_LockMode::Read,
                       [&](PFocal_Table& table) -> ErrorCode { return set.Assign(table.annotations->footnoteSet); });
}

// ---- By number ----

namespace {

// Only the low byte of a number counts, as in the cells.
int32_t PositionOf(const PFocal_LanguageTextStore& texts, int32_t number)
{
    // With a first number of 1, number 0x103 has the low byte 3 and gives position 2. A low byte
    // below the first number gives a negative position, so the result needs a check before it is
    // used as an index.
    return (number & 0xff) - texts.GetKind().firstNumber;
}

ErrorCode Add(PFocal_Table& table, PFocal_LanguageTextStore& texts, const CString& symbol, const CString& description,
              uint8_t& number)
{
    // The new entry starts with the same symbol and description in every language; SetTexts can
    // then change them one language at a time.
    const PFocal_LanguageTextStore::Texts same(table.languages.size(), PFocal_StringPair{symbol, description});
    // Setting at the position just past the last entry appends one.
    GLOG_TRY(texts.Set(table, texts.GetCount(), std::span(&same, 1)));
    // Worked out after the append, so the count includes the new entry. With a first number of 1
    // and two entries before, the new one is at position 2, the count is 3 and the number is 3 - 1
    // + 1 = 3.
    number = static_cast<uint8_t>(texts.GetCount() - 1 + texts.GetKind().firstNumber);
    return 0;
}

// The numbers have no gaps: three entries with a first number of 1 give 1, 2, 3.
void ListNumbers(const PFocal_LanguageTextStore& texts, std::vector<uint8_t>& numbers)
{
    numbers.resize(static_cast<size_t>(texts.GetCount()));
    std::iota(numbers.begin(), numbers.end(), static_cast<uint8_t>(texts.GetKind().firstNumber));
}

ErrorCode GetTexts(const PFocal_Table& table, const PFocal_LanguageTextStore& texts, int32_t number, int32_t language,
                   std::optional<PFocal_StringPair>& pair)
{
    const int32_t slot = table.FindLanguageSlot(language);
    if (slot < 0) return GLOG_FAIL(5603);
    GLOG_TRY(texts.Get(table, PositionOf(texts, number), slot, pair));
    // The store can succeed without giving a pair; that becomes error 5000 here, so callers may
    // use the pair without testing it.
    return pair ? 0 : GLOG_FAIL(5000);
}

// Either pointer may be null if that text isn't wanted. Both are written only after the lookup has
// worked, so a failure changes neither.
ErrorCode GetTexts(const PFocal_Table& table, const PFocal_LanguageTextStore& texts, int32_t number, int32_t language,
                   CString* symbol, CString* description)
{
    std::optional<PFocal_StringPair> pair;
    GLOG_TRY(GetTexts(table, texts, number, language, pair));
    if (symbol) *symbol = pair->symbol;
    if (description) *description = pair->description;
    return 0;
}

ErrorCode SetTexts(PFocal_Table& table, PFocal_LanguageTextStore& texts, int32_t number, int32_t language,
                   const CString& symbol, const CString& description)
{
    const int32_t slot = table.FindLanguageSlot(language);
    if (slot < 0) return GLOG_FAIL(5603);
    const int32_t position = PositionOf(texts, number);
    // Needed because Set also takes the position just past the end, where Add appends: without the
    // check, a number one too high could create an entry instead of changing one.
    GLOG_TRY(texts.CheckPosition(position));
    PFocal_LanguageTextStore::Texts changed(table.languages.size());
    // Only the slot of the given language gets a text; the entries for the other languages stay as
    // they were constructed.
    changed[static_cast<size_t>(slot)] = PFocal_StringPair{symbol, description};
    return texts.Set(table, position, std::span(&changed, 1));
}

} // namespace

ErrorCode GFocal_AddMissingValue(GFocal_Handle handle, const CString& symbol, const CString& description, uint8_t& code)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        return Add(table, *table.annotations->missingValues, symbol, description, code);
    });
}

ErrorCode GFocal_AddFootnote(GFocal_Handle handle, const CString& mark, const CString& description, uint8_t& number)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        return Add(table, *table.annotations->footnotes, mark, description, number);
    });
}

ErrorCode GFocal_GetMissingValueCodes(GFocal_Handle handle, std::vector<uint8_t>& codes)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        ListNumbers(*table.annotations->missingValues, codes);
        return 0;
    });
}

ErrorCode GFocal_GetFootnoteNumbers(GFocal_Handle handle, std::vector<uint8_t>& numbers)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        ListNumbers(*table.annotations->footnotes, numbers);
        return 0;
    });
}

ErrorCode GFocal_GetMissingValueText(GFocal_Handle handle, int32_t code, int32_t language, CString* symbol,
                                     CString* description)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        return GetTexts(table, *table.annotations->missingValues, code, language, symbol, description);
    });
}

ErrorCode GFocal_GetFootnoteText(GFocal_Handle handle, int32_t number, int32_t language, CString* mark,
                                 CString* description)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        return GetTexts(table, *table.annotations->footnotes, number, language, mark, description);
    });
}

// Texts are appended in the order of the numbers, and a repeated number gives its text again. What
// the lists already hold is kept, so a caller who wants them to match the numbers one to one
// passes empty lists. An error at one number leaves the texts of those before it in the lists.
ErrorCode GFocal_GetFootnoteTexts(GFocal_Handle handle, int32_t language, std::span<const uint8_t> numbers,
                                  std::vector<CString>* marks, std::vector<CString>* descriptions)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        for (const uint8_t number : numbers) {
            std::optional<PFocal_StringPair> pair;
            GLOG_TRY(GetTexts(table, *table.annotations->footnotes, number, language, pair));
            if (marks) marks->push_back(pair->symbol);
            if (descriptions) descriptions->push_back(pair->description);
        }
        return 0;
    });
}

// Changes the texts of an existing code in one language; it can't make a new code, which is what
// GFocal_AddMissingValue does.
ErrorCode GFocal_SetMissingValueText(GFocal_Handle handle, int32_t code, int32_t language, const CString& symbol,
                                     const CString& description)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        return SetTexts(table, *table.annotations->missingValues, code, language, symbol, description);
    });
}

// Cells refer to a footnote by number, so new texts show up in each cell that has it without the
// cells being rewritten.
ErrorCode GFocal_SetFootnoteText(GFocal_Handle handle, int32_t number, int32_t language, const CString& mark,
                                 const CString& description)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        return SetTexts(table, *table.annotations->footnotes, number, language, mark, description);
    });
}
