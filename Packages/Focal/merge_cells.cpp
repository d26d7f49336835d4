#include "Packages/Focal/merge_p.h"

#include "Packages/Focal/annotations_p.h"
#include "Packages/Focal/cells_p.h"

// Merging two tables: what is said about cells, and the cells.

namespace {

constexpr uint32_t NoCell = 0xffffffff;
constexpr size_t RunCells = 32 * PFOCAL_BLOCK_CELLS; // are written together, so that each block is packed seldom
constexpr uint32_t BlocksPerReport = 64;

// For each number of the source the number of the target; none for what is left behind.
using NumberMap = std::array<std::optional<uint8_t>, 256>;

struct Definitions
{
    NumberMap missingValues;
    std::optional<NumberMap> footnotes; // without it no footnote is carried over
};

ErrorCode Ask(GFocal_MergeQuestion* question, GFocal_MergeConflict conflict)
{
    if (!question) return GLOG_FAIL(5685);
    bool goOn = false;
    GLOG_TRY(question->Ask(conflict, goOn));
    return goOn ? 0 : ERROR_CANCELLED;
}

// The definitions of one kind. Two are the same when their symbols are, in every common language.
class DefinitionMerge
{
public:
    using Texts = PFocal_LanguageTextStore::Texts;

    DefinitionMerge(PFocal_Table& target, PFocal_LanguageTextStore& to, const PFocal_Table& source,
                    const PFocal_LanguageTextStore& from, std::span<const PFocal_CommonLanguage> languages)
        : m_target(target), m_to(to), m_source(source), m_from(from), m_languages(languages)
    {
    }

    // Finds or invents a place in the target for each one. `conflict` tells that some are the same in one language
    // only.
    ErrorCode Match(bool& conflict)
    {
        conflict = false;
        m_own.resize(static_cast<size_t>(m_to.GetCount()), Texts(m_target.languages.size()));
        for (int32_t position = 0; position < m_to.GetCount(); ++position)
            for (size_t slot = 0; slot < m_target.languages.size(); ++slot)
                GLOG_TRY(m_to.Get(m_target, position, static_cast<int32_t>(slot),
                                  m_own[static_cast<size_t>(position)][slot]));
        const size_t present = m_own.size();
        for (int32_t position = 0; position < m_from.GetCount(); ++position) {
            Texts texts;
            GLOG_TRY(ReadTexts(position, texts));
            const auto own = m_own.begin(), end = own + static_cast<std::ptrdiff_t>(present);
            auto same = std::find_if(own, end, [&](const Texts& each) { return IsSame(each, texts); });
            if (same != end) {
                for (const PFocal_CommonLanguage& language : m_languages)
                    TakeDescription(texts[language.target]->description, (*same)[language.target]->description);
            } else {
                if (std::any_of(own, end, [&](const Texts& each) { return IsHalfSame(each, texts); })) conflict = true;
                same = m_own.insert(m_own.end(), texts);
                m_changed = true;
            }
            m_places.push_back(static_cast<int32_t>(same - m_own.begin()));
        }
        return 0;
    }

    // Takes over the descriptions, and adds what is new.
    ErrorCode Merge(NumberMap& numbers)
    {
        const int32_t first = m_to.GetKind().firstNumber;
        for (size_t position = 0; position < m_places.size(); ++position)
            numbers[position + static_cast<size_t>(first)] = static_cast<uint8_t>(m_places[position] + first);
        return m_changed ? m_to.Set(m_target, 0, m_own, false) : 0;
    }

private:
    void TakeDescription(const CString& description, CString& own)
    {
        if (description.IsEmpty() || description == own) return;
        own = description;
        m_changed = true;
    }

    // In the languages of the target. Those that the source lacks borrow from the first common one.
    ErrorCode ReadTexts(int32_t position, Texts& texts)
    {
        texts.assign(m_target.languages.size(), std::nullopt);
        for (const PFocal_CommonLanguage& language : m_languages)
            GLOG_TRY(m_from.Get(m_source, position, static_cast<int32_t>(language.source), texts[language.target]));
        const auto first = texts[m_languages[0].target];
        for (auto& pair : texts)
            if (!pair) pair = first;
        return 0;
    }

    bool IsSame(const Texts& own, const Texts& texts) const
    {
        return std::ranges::all_of(m_languages, [&](const PFocal_CommonLanguage& language) {
            return HaveSameSymbol(own[language.target], texts[language.target]);
        });
    }

    static bool IsHalfSame(const Texts& own, const Texts& texts)
    {
        return !std::ranges::equal(own, texts, [](const auto& a, const auto& b) { return !HaveSameSymbol(a, b); });
    }

    static bool HaveSameSymbol(const std::optional<PFocal_StringPair>& a, const std::optional<PFocal_StringPair>& b)
    {
        return a && b && a->symbol == b->symbol;
    }

    PFocal_Table& m_target;
    PFocal_LanguageTextStore& m_to;
    const PFocal_Table& m_source;
    const PFocal_LanguageTextStore& m_from;
    std::span<const PFocal_CommonLanguage> m_languages;
    std::vector<Texts> m_own;      // of the target, and behind them those that it gets
    std::vector<int32_t> m_places; // in that list, by position in the source
    bool m_changed = false;
};

// At least one: dimensions are matched in a language that both have. A table without languages is in English here.
std::vector<PFocal_CommonLanguage> FindTextLanguages(const PFocal_Table& target, const PFocal_Table& source)
{
    if (target.hasLanguageTable) return PFocal_FindCommonLanguages(target, source);
    return {{0, 0, static_cast<size_t>(source.TextSlot(GLANG_ENGLISH))}};
}

ErrorCode MatchDefinitions(PFocal_Table& target, const PFocal_Table& source, Definitions& definitions,
                           GFocal_MergeQuestion* question)
{
    PFocal_Annotations &to = *target.annotations, &from = *source.annotations;
    const bool hasFootnotes = from.footnotes->GetCount() != 0;
    const bool hasMissingValues = (source.information.missingMode & PFOCAL_KEEP_MISSING) != 0;
    const std::vector<PFocal_CommonLanguage> languages = FindTextLanguages(target, source);
    bool conflict = false;
    if (hasFootnotes) {
        DefinitionMerge merge(target, *to.footnotes, source, *from.footnotes, languages);
        GLOG_TRY(merge.Match(conflict));
        if (conflict)
            GLOG_TRY(Ask(question, GFocal_MergeConflict::Footnotes));
        else
            GLOG_TRY(merge.Merge(definitions.footnotes.emplace()));
    }
    if (hasMissingValues) {
        DefinitionMerge merge(target, *to.missingValues, source, *from.missingValues, languages);
        GLOG_TRY(merge.Match(conflict));
        if (conflict)
            GLOG_TRY(Ask(question, GFocal_MergeConflict::MissingValues));
        else
            GLOG_TRY(merge.Merge(definitions.missingValues));
    }
    return 0;
}

// Carries the cells over, a block of the source after the other.
class CellMerge
{
public:
    CellMerge(PFocal_Table& target, PFocal_Table& source, const std::vector<PFocal_ItemMap>& maps,
              const Definitions& definitions)
        : m_target(target), m_source(source), m_definitions(definitions)
    {
        int32_t from = 0, to = 0;
        for (size_t i = maps.size(); i-- > 0;) {
            Part& part = m_parts.emplace_back(Part{from, {}});
            for (const int32_t place : maps[i])
                part.places.push_back(place < 0 ? NoCell : static_cast<uint32_t>(place) << to);
            part.places.resize(size_t{1} << source.dimensions[i].Bits(), NoCell);
            from += source.dimensions[i].Bits();
            to += target.dimensions[i].Bits();
        }
        m_cellCount = uint64_t{1} << from;
    }

    ErrorCode Run()
    {
        GLOG_TRY(m_footnotes.Reset(m_target.slot, RunCells));
        const uint32_t blocks = PFocal_CellBlockCount(m_source);
        PFocal_DataComponent cells;
        for (uint32_t block = 0; block < blocks; ++block) {
            if (block % BlocksPerReport == 0)
                GLOG_TRY(PFocal_StatusBlock(GStatus_MessageKind::MergingBlocks, block, blocks));
            GLOG_TRY(cells.Load(m_source, block));
            GLOG_TRY(MergeBlock(uint64_t{block} << PFOCAL_BLOCK_BITS, cells));
            if (m_cells.size() + PFOCAL_BLOCK_CELLS > RunCells) GLOG_TRY(Write());
        }
        return Write();
    }

private:
    struct Part // of a cell's number: one dimension, the last first
    {
        int32_t shift;                // in the source
        std::vector<uint32_t> places; // by slot of the source: its share in the target's number
    };

    uint32_t Place(uint64_t cell) const
    {
        uint32_t place = 0;
        for (const Part& part : m_parts) {
            const uint32_t share = part.places[(cell >> part.shift) & (part.places.size() - 1)];
            if (share == NoCell) return NoCell;
            place |= share;
        }
        return place;
    }

    ErrorCode MergeBlock(uint64_t first, const PFocal_DataComponent& cells)
    {
        std::array<double, PFOCAL_BLOCK_CELLS> values;
        std::array<uint8_t, PFOCAL_BLOCK_CELLS> codes;
        cells.GetCellRun(0, PFOCAL_BLOCK_CELLS, values.data(), codes.data());
        const bool footnotes = m_definitions.footnotes && cells.HasFootnotes();
        const auto count = static_cast<uint32_t>(std::min<uint64_t>(m_cellCount - first, PFOCAL_BLOCK_CELLS));
        for (uint32_t slot = 0; slot < count; ++slot) {
            const uint32_t place = Place(first + slot);
            if (place == NoCell) continue;
            if (footnotes) GLOG_TRY(MergeFootnotes(cells, slot));
            m_cells.push_back(place);
            m_values.push_back(values[slot]);
            m_codes.push_back(codes[slot] == 0 ? uint8_t{0} : m_definitions.missingValues[codes[slot]].value_or(1));
        }
        return 0;
    }

    ErrorCode MergeFootnotes(const PFocal_DataComponent& cells, uint32_t slot)
    {
        std::array<uint8_t, GFocal_CellFootnotes::MostNumbers> numbers, own;
        size_t count = 0;
        for (uint32_t i = 0, stored = cells.CopyCellFootnotes(slot, numbers); i < stored; ++i)
            if (const auto number = (*m_definitions.footnotes)[numbers[i]]) own[count++] = *number;
        return m_footnotes.Set(m_cells.size(), std::span(own).first(count));
    }

    ErrorCode Write()
    {
        GLOG_TRY(PFocal_WriteCells(m_target, m_cells, m_values.data(), m_codes.data(), GFOCAL_REPLACE,
                                   m_footnotes.HasNumbers() ? &m_footnotes : nullptr));
        m_cells.clear();
        m_values.clear();
        m_codes.clear();
        m_footnotes.Clear();
        return 0;
    }

    PFocal_Table& m_target;
    PFocal_Table& m_source;
    const Definitions& m_definitions;
    std::vector<Part> m_parts;
    uint64_t m_cellCount = 0;

    // On their way into the target.
    std::vector<uint32_t> m_cells;
    std::vector<double> m_values;
    std::vector<uint8_t> m_codes;
    GFocal_CellFootnotes m_footnotes;
};

} // namespace

ErrorCode PFocal_MergeCells(PFocal_Table& target, PFocal_Table& source, const std::vector<PFocal_ItemMap>& maps,
                            GFocal_MergeQuestion* question)
{
    Definitions definitions;
    GLOG_TRY(MatchDefinitions(target, source, definitions, question));
    if (!source.HasData()) return 0; // it has no cells that could replace any
    if ((source.information.missingMode & PFOCAL_KEEP_MISSING) != 0) PFocal_KeepMissingValues(target);
    return CellMerge(target, source, maps, definitions).Run();
}
