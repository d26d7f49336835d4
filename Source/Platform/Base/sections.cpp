#include "Platform/Base/sections.h"

#include "Platform/Base/cp1252.h"

#include <algorithm>

namespace {

// The first of several equal names: a multimap keeps them in the order in which they came.
template <class Map>
auto First(Map& map, std::string_view name)
{
    const std::string folded = Ascii::Lowered(name);
    const auto found = map.lower_bound(folded);
    return found != map.end() && found->first == folded ? found : map.end();
}

} // namespace

SectionedText::Entry* SectionedText::Section::Find(std::string_view key)
{
    const auto found = First(m_byKey, key);
    return found == m_byKey.end() ? nullptr : &*found->second;
}

void SectionedText::Section::Add(Entry entry)
{
    Insert(entries.end(), std::move(entry));
}

void SectionedText::Section::Insert(std::list<Entry>::iterator before, Entry entry)
{
    const auto place = entries.insert(before, std::move(entry));
    if (!place->key.empty()) m_byKey.emplace(Ascii::Lowered(place->key), place);
}

void SectionedText::Section::Remove(std::string_view key)
{
    const auto [first, last] = m_byKey.equal_range(Ascii::Lowered(key));
    for (auto each = first; each != last; ++each)
        entries.erase(each->second);
    m_byKey.erase(first, last);
}

void SectionedText::Clear()
{
    m_byName.clear();
    m_sections.clear();
    m_sections.emplace_back();
}

SectionedText::Section* SectionedText::Find(std::string_view name)
{
    const auto found = First(m_byName, name);
    return found == m_byName.end() ? nullptr : &*found->second;
}

SectionedText::Section& SectionedText::Append(std::string_view name, std::string_view header)
{
    Section& section = m_sections.emplace_back();
    section.name = name;
    section.header = header;
    m_byName.emplace(Ascii::Lowered(name), std::prev(m_sections.end()));
    return section;
}

void SectionedText::Remove(std::string_view name)
{
    const auto found = First(m_byName, name);
    if (found == m_byName.end()) return;
    m_sections.erase(found->second);
    m_byName.erase(found);
}

std::string SectionedText::Text(std::string_view lineEnd) const
{
    std::string text;
    for (const Section& section : m_sections) {
        if (!section.header.empty()) (text += section.header) += lineEnd;
        for (const Entry& entry : section.entries)
            for (const std::string& line : entry.lines)
                (text += line) += lineEnd;
    }
    return text;
}
