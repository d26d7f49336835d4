#pragma once

#include "Core/Fstat/fstat.h"

#include <cstdint>
#include <string>
#include <vector>

// Only "*" and "?" are wildcards; letter case does not count.
bool GFindf_Matches(const std::string& pattern, const std::string& name);

// Walks the files of a folder that match a pattern ("data/*.qvt"), in the order of their names, but one that has
// exactly the name first. A file's extension must equal that of the pattern letter by letter, so that wildcards serve
// in front of the last "." only.
class GFindf_FileFinder
{
public:
    // Kinds of entries that are found; more can be added to the first two.
    enum Attributes : uint32_t
    {
        ReadOnly = 1,
        Hidden = 2,
        Directory = 0x10,
        Normal = 0x80
    };

    ErrorCode SetPattern(const std::string& pattern);
    ErrorCode AddAttributes(uint32_t attributes);
    ErrorCode FindFirst(GFstat_FileStatus& status, bool& found);
    ErrorCode FindNext(GFstat_FileStatus& status, bool& found);

private:
    bool Matches(const std::string& name) const;
    static uint32_t AttributesOf(const std::string& name, const struct FileStatus& file);

    std::string m_folder;
    std::string m_pattern; // without the folder
    std::string m_extension;
    uint32_t m_attributes = ReadOnly | Normal;
    std::vector<std::string> m_names; // of the search that is open
    size_t m_next = 0;
};
