#include "Packages/Focal/annotations_p.h"
#include "Packages/Focal/cells_p.h"

#include <algorithm>

// The sets of missing values and footnotes, and the missing values of cells.

GFocal_DefinitionSet::GFocal_DefinitionSet(std::shared_ptr<PFocal_LanguageTextStore> texts) : m_texts(std::move(texts))
{
}

GFocal_DefinitionSet::~GFocal_DefinitionSet() = default;

namespace {

// The texts of a list of definitions, for a table.
ErrorCode CollectAll(const PFocal_Table& table, std::span<const GFocal_Definition> definitions, bool borrow,
                     std::vector<PFocal_LanguageTextStore::Texts>& texts)
{
    texts.resize(definitions.size());
    for (size_t i = 0; i < definitions.size(); ++i) {
        if (!definitions[i]) return GLOG_FAIL(5008);
        GLOG_TRY(PFocal_CollectTexts(table, *definitions[i].GetObject(), borrow, texts[i]));
    }
    return 0;
}

// 5000 for a list in which a definition has no symbol, or that of another one.
ErrorCode CheckSymbols(std::span<const PFocal_LanguageTextStore::Texts> list)
{
    for (size_t i = 0; i < list.size(); ++i)
        for (size_t slot = 0; slot < list[i].size(); ++slot) {
            if (!list[i][slot]) return GLOG_FAIL(5000);
            for (size_t earlier = 0; earlier < i; ++earlier)
                if (list[earlier][slot]->symbol == list[i][slot]->symbol) return GLOG_FAIL(5000);
        }
    return 0;
}

} // namespace

// ---- Reading ----

ErrorCode GFocal_DefinitionSet::GetCount(uint32_t& count) const
{
    return m_texts->GetOpening().Read([&](PFocal_Table&) -> ErrorCode {
        count = static_cast<uint32_t>(m_texts->GetCount());
        return 0;
    });
}

ErrorCode GFocal_DefinitionSet::GetAt(uint32_t position, GFocal_Definition& definition) const
{
    return m_texts->GetOpening().Read([&](PFocal_Table&) -> ErrorCode {
        GLOG_TRY(m_texts->CheckPosition(static_cast<int32_t>(position)));
        if (position >= m_definitions.size()) m_definitions.resize(static_cast<size_t>(m_texts->GetCount()));
        auto& own = m_definitions[position];
        if (!own) GLOG_TRY(own.Create(m_texts, static_cast<int32_t>(position)));
        return definition.Assign(own.GetObject());
    });
}

ErrorCode GFocal_DefinitionSet::GetAll(std::vector<GFocal_Definition>& definitions) const
{
    return GLog_Guard([&]() -> ErrorCode {
        uint32_t count = 0;
        GLOG_TRY(GetCount(count));
        definitions.resize(count);
        for (uint32_t i = 0; i < count; ++i)
            GLOG_TRY(GetAt(i, definitions[i]));
        return 0;
    });
}

ErrorCode GFocal_DefinitionSet::GetSymbol(uint32_t position, int32_t language, bool& found, CString& text) const
{
    GFocal_Definition definition;
    GLOG_TRY(GetAt(position, definition));
    return definition->LookupSymbol(language, found, text);
}

ErrorCode GFocal_DefinitionSet::GetDescription(uint32_t position, int32_t language, bool& found, CString& text) const
{
    GFocal_Definition definition;
    GLOG_TRY(GetAt(position, definition));
    return definition->LookupDescription(language, found, text);
}

bool GFocal_DefinitionSet::Contains(const GFocal_Definition& definition) const
{
    return definition && std::ranges::any_of(
                             m_definitions, [&](const auto& own) { return own.GetObject() == definition.GetObject(); });
}

// ---- Changing ----

ErrorCode GFocal_DefinitionSet::Append(const GFocal_Definition& definition)
{
    return AppendArray(std::span(&definition, 1));
}

ErrorCode GFocal_DefinitionSet::AppendArray(std::span<const GFocal_Definition> definitions)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        if (definitions.empty()) return 0;
        std::vector<PFocal_LanguageTextStore::Texts> texts;
        GLOG_TRY(CollectAll(table, definitions, true, texts));
        return m_texts->Set(table, m_texts->GetCount(), texts);
    });
}

ErrorCode GFocal_DefinitionSet::SetAt(uint32_t position, const GFocal_Definition& definition)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        if (position >= static_cast<uint32_t>(m_texts->GetCount())) return GLOG_FAIL(5029);
        std::vector<PFocal_LanguageTextStore::Texts> texts;
        GLOG_TRY(CollectAll(table, std::span(&definition, 1), true, texts));
        return m_texts->Set(table, static_cast<int32_t>(position), texts);
    });
}

ErrorCode GFocal_DefinitionSet::CopyFrom(const GFocal_DefinitionList& list)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        std::vector<GFocal_Definition> definitions;
        std::vector<PFocal_LanguageTextStore::Texts> texts;
        GLOG_TRY(list.GetAll(definitions));
        if (definitions.size() < static_cast<size_t>(m_texts->GetCount())) return GLOG_FAIL(5012);
        GLOG_TRY(CollectAll(table, definitions, false, texts));
        GLOG_TRY(CheckSymbols(texts));
        return m_texts->Set(table, 0, texts, false);
    });
}

ErrorCode GFocal_DefinitionSet::CopyLanguages(const GFocal_DefinitionList& list, std::span<const int32_t> languages)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        std::vector<GFocal_Definition> definitions;
        std::vector<PFocal_LanguageTextStore::Texts> texts;
        GLOG_TRY(list.GetAll(definitions));
        const auto count = static_cast<size_t>(m_texts->GetCount());
        if (definitions.size() < count) return GLOG_FAIL(5012);
        GLOG_TRY(CollectAll(table, definitions, true, texts));
        for (size_t slot = 0; slot < table.languages.size(); ++slot) {
            if (std::ranges::find(languages, table.languages[slot].record.language) != languages.end()) continue;
            for (size_t i = 0; i < count; ++i)
                texts[i][slot].reset(); // stays as it is
        }
        return m_texts->Set(table, 0, texts);
    });
}

ErrorCode GFocal_DefinitionSet::Remove(uint32_t first, uint32_t count)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        if (!table.HasFlag(PFOCAL_NO_DATA)) return GLOG_FAIL(8756);
        if (first == 0 && m_texts->GetKind().firstNumber == 1) return GLOG_FAIL(5677);
        const auto present = static_cast<uint32_t>(m_texts->GetCount());
        if (first >= present || count > present - first) return GLOG_FAIL(5029);
        if (count == 0) return GLOG_FAIL(5500);
        GLOG_TRY(m_texts->Remove(table, static_cast<int32_t>(first), static_cast<int32_t>(count)));

        m_definitions.resize(present);
        const auto begin = m_definitions.begin() + first;
        for (auto gone = begin; gone != begin + count; ++gone)
            if (*gone) (*gone)->SetPosition(-1);
        m_definitions.erase(begin, begin + count);
        for (size_t i = first; i < m_definitions.size(); ++i)
            if (m_definitions[i]) m_definitions[i]->SetPosition(static_cast<int32_t>(i));
        return 0;
    });
}

ErrorCode GFocal_DefinitionSet::Insert(uint32_t, const GFocal_Definition&)
{
    return GLOG_FAIL(5012);
}

ErrorCode GFocal_DefinitionSet::RemoveAll()
{
    return GLOG_FAIL(5012);
}

ErrorCode GFocal_DefinitionSet::Truncate(uint32_t)
{
    return GLOG_FAIL(5012);
}

ErrorCode GFocal_DefinitionSet::Reset()
{
    return GLOG_FAIL(5012);
}

ErrorCode GFocal_DefinitionSet::Clone(GPtr_Object*&) const
{
    return GLOG_FAIL(5012);
}

// ---- Missing values of cells ----

void PFocal_KeepMissingValues(PFocal_Table& table)
{
    if ((table.information.missingMode & PFOCAL_KEEP_MISSING) != 0) return;
    table.information.missingMode |= PFOCAL_KEEP_MISSING;
    table.changed = true;
}

ErrorCode PFocal_LoadCellBlock(PFocal_Table& table, uint32_t cell, PFocal_DataComponent& block)
{
    if (cell >> PFOCAL_BLOCK_BITS >= PFocal_CellBlockCount(table)) return GLOG_FAIL(5000);
    return block.Load(table, cell >> PFOCAL_BLOCK_BITS);
}

ErrorCode GFocal_MissingValueSet::GetMissingValue(int32_t code, GFocal_Definition& definition) const
{
    return GetAt(static_cast<uint32_t>(code - 1), definition);
}

ErrorCode GFocal_MissingValueSet::GetCellMissingValue(uint32_t cell, bool& missing, GFocal_Definition& definition) const
{
    return m_texts->GetOpening().Read([&](PFocal_Table& table) -> ErrorCode {
        missing = false;
        PFocal_DataComponent block;
        GLOG_TRY(PFocal_LoadCellBlock(table, cell, block));
        double value = 0;
        uint8_t code = 0;
        block.GetCell(cell & (PFOCAL_BLOCK_CELLS - 1), value, code);
        if (code == 0) return 0;
        GLOG_TRY(GetMissingValue(code, definition));
        missing = true;
        return 0;
    });
}

ErrorCode GFocal_MissingValueSet::SetCellMissingValue(uint32_t cell, const GFocal_Definition& definition)
{
    return m_texts->GetOpening().Write([&](PFocal_Table& table) -> ErrorCode {
        if (!definition) return GLOG_FAIL(5008);
        int32_t code = 0;
        GLOG_TRY(definition->GetId(code));
        if (code < 1 || code > m_texts->GetCount()) return GLOG_FAIL(5675);
        PFocal_KeepMissingValues(table);
        GLOG_TRY(PFocal_FlushCellBuffer(table));
        const double value = 0;
        const auto byte = static_cast<uint8_t>(code);
        return PFocal_WriteCells(table, std::span(&cell, 1), &value, &byte, GFOCAL_REPLACE, nullptr);
    });
}
