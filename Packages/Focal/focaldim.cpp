/*
 * Reads and changes what a table keeps for its dimensions: texts for each language, the rule for
 * new codes, and counts of items. A public call goes through PFocal_Call, directly or by way of a
 * helper, PFocal_Tell or another public call, and its body works on the table in the lock mode it
 * asked for. Bodies check the dimension, and where needed the language, before they index by them.
 * Names and descriptions sit in the dimension's state in memory, while notes sit in the table's
 * file and only their component number is kept in that state. Setters of names, descriptions and
 * the rule mark the table as changed after storing.
 */
#include "Packages/Focal/structure_p.h"
#include "Packages/Jdate/jdate.h"
#include "Packages/Langm/langm.h"
#include "Resources/resource.h"

#include <cstring>

// Names, descriptions, notes and counts of dimensions.

int32_t PFocal_FindDimensionInAnyLanguage(const PFocal_Table& table, const CString& name)
{
    // Languages are the outer loop, so a match in an earlier language wins over a lower dimension.
    // If slot 0 has the name at dimension 2 and slot 1 has it at dimension 0, the result is 2.
    for (size_t slot = 0; slot < table.languages.size(); ++slot)
        for (int32_t dimension = 0; dimension < table.DimensionCount(); ++dimension)
            if (table.Dimension(dimension).languages[slot].name == name) return dimension;
    return -1;
}

// A name of exactly GFOCAL_MOST_NAME characters still passes. Whether another dimension already
// has the name is not decided here but in GFocal_SetDimensionName.
ErrorCode PFocal_CheckDimensionName(const CString& name)
{
    if (name.IsEmpty()) return GLOG_FAIL(5587);
    return name.GetLength() <= GFOCAL_MOST_NAME
               ? 0
               : GLOG_FAIL(GLangm_SetErrorMessage(IDS_DIMENSION_NAME_TOO_LONG, 5587, name));
}

namespace {

// A public call on one dimension in one language: the body gets the dimension's state in that language.
template <class Body>
ErrorCode OnLanguage(GFocal_Handle handle, GFocal_LockMode mode, int32_t dimension, int32_t language, Body&& body)
{
    return PFocal_Call(handle, mode, [&](PFocal_Table& table) -> ErrorCode {
        // Both checks come before the lookups, since the dimension and the slot are used as
        // indexes in the next step. If either fails, the body never runs and the caller's results
        // keep their old values.
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(PFocal_CheckLanguage(table, language));
        GLOG_TRY(body(table, table.Dimension(dimension).Language(table.FindLanguageSlot(language))));
        return 0;
    });
}

// Language 0 stands for every language of the table.
ErrorCode StoreText(PFocal_Table& table, int32_t dimension, int32_t language, CString PFocal_DimensionLanguage::*which,
                    const CString& text)
{
    PFocal_Dimension& state = table.Dimension(dimension);
    if (language == 0) {
        for (PFocal_DimensionLanguage& texts : state.languages)
            texts.*which = text;
    } else {
        // The check comes before the write, so an unknown language leaves both the texts and the
        // changed flag as they were.
        GLOG_TRY(PFocal_CheckLanguage(table, language));
        state.Language(table.FindLanguageSlot(language)).*which = text;
    }
    table.changed = true;
    return 0;
}

// For values that don't depend on a language. The value is assigned only after the dimension has
// been checked, so a failed call leaves it untouched.
template <class Value, class Get>
ErrorCode GetOfDimension(GFocal_Handle handle, int32_t dimension, Value& value, Get&& get)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        value = get(table.Dimension(dimension));
        return 0;
    });
}

} // namespace

// ---- Names and descriptions ----

ErrorCode GFocal_GetDimensionName(GFocal_Handle handle, int32_t dimension, int32_t language, CString& name,
                                  int32_t most)
{
    return OnLanguage(handle, GFocal_LockMode::Read, dimension, language,
                      [&](PFocal_Table&, PFocal_DimensionLanguage& texts) -> ErrorCode {
                          // Emptied first, so a name that is too long gives error 5616 and an
                          // empty result. A name is not cut to fit, as a description is, because a
                          // shortened name would no longer find its dimension.
                          name.Empty();
                          if (texts.name.GetLength() > most) return GLOG_FAIL(5616);
                          name = texts.name;
                          return 0;
                      });
}

ErrorCode GFocal_SetDimensionName(GFocal_Handle handle, int32_t dimension, int32_t language, const CString& name)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        GLOG_TRY(PFocal_CheckDimensionName(name));
        // No other dimension may have this name in any language, whichever language is being set;
        // otherwise a search across languages could hit the wrong dimension. The dimension itself
        // is left out, so it can have one name in several languages or be given its present name
        // again. This runs before StoreText, so a refused name changes nothing.
        for (int32_t other = 0; other < table.DimensionCount(); ++other)
            for (const PFocal_DimensionLanguage& texts : table.Dimension(other).languages)
                if (other != dimension && texts.name == name) return GLOG_FAIL(5587);
        GLOG_TRY(StoreText(table, dimension, language, &PFocal_DimensionLanguage::name, name));
        return 0;
    });
}

ErrorCode GFocal_GetDimensionDescription(GFocal_Handle handle, int32_t dimension, int32_t language, CString& text,
                                         int32_t most)
{
    return OnLanguage(handle, GFocal_LockMode::Read, dimension, language,
                      [&](PFocal_Table&, PFocal_DimensionLanguage& texts) -> ErrorCode {
                          text = texts.description;
                          // A longer text is cut without an error, and a negative limit counts as
                          // 0, which gives an empty text.
                          text.Truncate(std::max(most, 0));
                          return 0;
                      });
}

ErrorCode GFocal_SetDimensionDescription(GFocal_Handle handle, int32_t dimension, int32_t language, const CString& text)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        // The longest description that passes has 49 characters; one of 50 fails with 5595.
        if (text.GetLength() >= 50) return GLOG_FAIL(5595);
        GLOG_TRY(StoreText(table, dimension, language, &PFocal_DimensionLanguage::description, text));
        return 0;
    });
}

// A name that isn't there is no error: the call succeeds with found false and leaves dimension as
// it was, so callers must test found first.
ErrorCode GFocal_FindDimension(GFocal_Handle handle, const CString& name, bool& found, int32_t& dimension)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        const int32_t place = PFocal_FindDimensionInAnyLanguage(table, name);
        found = place >= 0;
        if (found) dimension = place;
        return 0;
    });
}

ErrorCode GFocal_FindDimensionName(GFocal_Handle handle, const CString& name, bool& found)
{
    int32_t dimension = 0;
    return GFocal_FindDimension(handle, name, found, dimension);
}

// Looks in one language only and, unlike GFocal_FindDimension, treats a missing name as an error,
// 5631. On failure dimension keeps its old value.
ErrorCode GFocal_GetDimensionByName(GFocal_Handle handle, const CString& name, int32_t language, int32_t& dimension)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        // Has to come before the cast below: FindLanguageSlot gives a negative slot for a language
        // it can't find, and as size_t that would be a huge index.
        GLOG_TRY(PFocal_CheckLanguage(table, language));
        const auto slot = static_cast<size_t>(table.FindLanguageSlot(language));
        for (int32_t place = 0; place < table.DimensionCount(); ++place)
            if (table.Dimension(place).languages[slot].name == name) {
                dimension = place;
                return 0;
            }
        return GLOG_FAIL(5631);
    });
}

// ---- Notes: a component of the dimension's subfile for each language, with the zero that ends the text ----

namespace {

// Component number 0 means that the dimension has no notes in this language. The array is then
// left alone, so callers pass a fresh one and take an empty array as no notes.
ErrorCode ReadNotes(const PFocal_Table& table, int32_t dimension, const PFocal_DimensionLanguage& texts,
                    GIfile_Array& notes)
{
    if (texts.notes != 0)
        GLOG_TRY(GIfile_ReadComponent(table.file.get(), PFOCAL_FIRST_DIMENSION + dimension, texts.notes, notes));
    return 0;
}

} // namespace

ErrorCode GFocal_GetDimensionNotes(GFocal_Handle handle, int32_t dimension, int32_t language, CString& text,
                                   int32_t most)
{
    return OnLanguage(handle, GFocal_LockMode::Read, dimension, language,
                      [&](PFocal_Table& table, PFocal_DimensionLanguage& texts) -> ErrorCode {
                          text.Empty();
                          GIfile_Array notes;
                          GLOG_TRY(ReadNotes(table, dimension, texts, notes));
                          if (notes.IsEmpty()) return 0;
                          const std::span<const uint8_t> bytes = notes.Bytes();
                          const auto* first = reinterpret_cast<const char*>(bytes.data());
                          // The text ends at the first zero or, if there is none, at the end of
                          // the component, so the read stays inside the array.
                          text = std::string_view(first, strnlen(first, bytes.size()));
                          text.Truncate(std::max(most, 0));
                          // The count includes the ending zero, so most must too. Notes of 10
                          // characters take 11 elements: a limit of 11 succeeds, while 10 gives
                          // error 5596, though the text has been handed over by then. The length
                          // from GFocal_GetDimensionNotesLength is just enough as a limit.
                          return notes.GetCount() > most ? GLOG_FAIL(5596) : 0;
                      });
}

// The length counts the ending zero as well: notes of 5 characters give 6. Without notes it is 0,
// which is what GFocal_HasDimensionNotes relies on.
ErrorCode GFocal_GetDimensionNotesLength(GFocal_Handle handle, int32_t dimension, int32_t language, int32_t& length)
{
    return OnLanguage(handle, GFocal_LockMode::Read, dimension, language,
                      [&](PFocal_Table& table, PFocal_DimensionLanguage& texts) -> ErrorCode {
                          GIfile_Array notes;
                          GLOG_TRY(ReadNotes(table, dimension, texts, notes));
                          length = notes.IsEmpty() ? 0 : notes.GetCount();
                          return 0;
                      });
}

ErrorCode GFocal_HasDimensionNotes(GFocal_Handle handle, int32_t dimension, int32_t language, bool& has)
{
    int32_t length = 0;
    GLOG_TRY(GFocal_GetDimensionNotesLength(handle, dimension, language, length));
    has = length > 0;
    return 0;
}

ErrorCode GFocal_SetDimensionNotes(GFocal_Handle handle, int32_t dimension, int32_t language, const CString& text)
{
    return OnLanguage(handle, GFocal_LockMode::Write, dimension, language,
                      [&](PFocal_Table& table, PFocal_DimensionLanguage& texts) -> ErrorCode {
                          GIfile_Array notes;
                          if (!text.IsEmpty()) {
                              GLOG_TRY(GIfile_AllocArray(notes, 1, 1, text.GetLength() + 1));
                              std::memcpy(notes.EditBytes().data(), text.c_str(),
                                          static_cast<size_t>(text.GetLength()));
                          }
                          const int32_t subfile = PFOCAL_FIRST_DIMENSION + dimension;
                          // Existing notes keep their component and get new contents, so the
                          // number in memory stays valid and the table needn't be marked as
                          // changed. For an empty text, the empty array is written first and the
                          // number is set to 0 only once that has worked; a failed write thus
                          // leaves the notes still reachable.
                          if (texts.notes != 0) {
                              GLOG_TRY(GIfile_WriteComponent(table.file.get(), subfile, texts.notes, notes));
                              if (!text.IsEmpty()) return 0;
                              texts.notes = 0;
                          } else {
                              // No notes before and none now: this returns before a component is
                              // added for nothing.
                              if (text.IsEmpty()) return 0;
                              GLOG_TRY(GIfile_AddComponent(table.file.get(), subfile, texts.notes, notes));
                          }
                          table.changed = true;
                          return 0;
                      });
}

// ---- Counts and the rule for new codes ----

ErrorCode GFocal_GetDimensionCount(GFocal_Handle handle, int32_t& count)
{
    return PFocal_Tell(handle, count, [](const PFocal_Table& table) { return table.DimensionCount(); });
}

ErrorCode GFocal_GetDimensionAttribute(GFocal_Handle handle, int32_t dimension, int32_t& rule)
{
    return GetOfDimension(handle, dimension, rule, [](const auto& state) { return state.newCodesRule; });
}

ErrorCode GFocal_SetDimensionAttribute(GFocal_Handle handle, int32_t dimension, int32_t rule)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        table.Dimension(dimension).newCodesRule = rule;
        table.changed = true;
        return 0;
    });
}

ErrorCode GFocal_GetItemCount(GFocal_Handle handle, int32_t dimension, int32_t& count)
{
    return GetOfDimension(handle, dimension, count, [](const auto& state) { return state.items; });
}

ErrorCode GFocal_GetAllocatedItemCount(GFocal_Handle handle, int32_t dimension, int32_t& count)
{
    return GetOfDimension(handle, dimension, count, [](const auto& state) { return state.Slots(); });
}

// Gives the number of slots to allow for any view of the dimension. This is its own slot count
// unless it is a time series that could be converted to longer periods.
ErrorCode GFocal_GetViewSlotCount(GFocal_Handle handle, int32_t dimension, int32_t& count)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        const PFocal_Dimension& state = table.Dimension(dimension);
        const PFocal_FileInformation& information = table.information;
        count = state.Slots();
        if (state.type != GFOCAL_TIME_SERIES_DIMENSION || information.periodicity <= 1) return 0;
        // The entry before the table's own periodicity is used below, so the list must run from
        // longer to shorter periods, and its first entry must be one that the return above has
        // already taken, that is 1 or less. Otherwise own[-1] would read in front of the list.
        const auto own = std::ranges::find(PFOCAL_PERIODICITIES, information.periodicity);
        if (own == PFOCAL_PERIODICITIES.end()) return GLOG_FAIL(5000);
        int32_t periods = 0; // of the next longer kind: the most that a view can make
        GLOG_TRY(GJdate_CountPeriods(information.firstDate, information.lastDate, own[-1], 1, periods));
        // The larger number wins: with 10 slots and 12 periods the count is 13, with 20 slots and
        // 12 periods it stays 20.
        count = std::max(count, periods + 1);
        return 0;
    });
}

// The converter decides from the view's settings whether this dimension is converted. If so, the
// count is that of the periods it makes; if not, it is the dimension's stored item count.
ErrorCode GFocal_GetViewItemCount(GFocal_Handle handle, const GTscalc_Settings& view, int32_t dimension, int32_t& count)
{
    return PFocal_Call(handle, GFocal_LockMode::Read, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        PFocal_TimeSeriesConverter converter;
        GLOG_TRY(converter.SetUp(table, view, dimension));
        count = converter.IsConverting() ? converter.GetPeriodCount() : table.Dimension(dimension).items;
        return 0;
    });
}

// Asks for the Write lock because it alters the table's state in memory, but stores no texts or
// counts.
ErrorCode GFocal_DropCodeIndex(GFocal_Handle handle, int32_t dimension)
{
    return PFocal_Call(handle, GFocal_LockMode::Write, [&](PFocal_Table& table) -> ErrorCode {
        GLOG_TRY(table.CheckDimension(dimension));
        table.DropCodeIndex(dimension);
        return 0;
    });
}
