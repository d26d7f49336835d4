#pragma once

#include <list>
#include <map>
#include <string>
#include <string_view>
#include <vector>

// The lines of a settings text, found by section and key and written back in their order. What a line means, and how
// a value is written, is the business of those who read and change the text (settings.h, GCfgfl_ConfigFile). Names
// compare without regard to the case of plain letters; the first of several equal ones counts.
class SectionedText
{
public:
    struct Entry
    {
        std::string key; // empty for comments, empty lines and what is no key line
        std::vector<std::string> lines;
    };

    class Section
    {
    public:
        std::string name;
        std::string header; // its line; none for what stands above the first header
        std::list<Entry> entries;

        Entry* Find(std::string_view key);
        void Add(Entry entry);                                       // at the end
        void Insert(std::list<Entry>::iterator before, Entry entry); // a key that is not there yet
        void Remove(std::string_view key);                           // all of that name

    private:
        std::multimap<std::string, std::list<Entry>::iterator> m_byKey;
    };

    SectionedText() { Clear(); }

    void Clear();
    std::list<Section>& Sections() { return m_sections; } // the first is what stands above the first header
    Section* Find(std::string_view name);
    Section& Last() { return m_sections.back(); }
    Section& Append(std::string_view name, std::string_view header);
    void Remove(std::string_view name); // the first of that name

    // Every line followed by the line end.
    std::string Text(std::string_view lineEnd) const;

private:
    std::list<Section> m_sections;
    std::multimap<std::string, std::list<Section>::iterator> m_byName;
};
