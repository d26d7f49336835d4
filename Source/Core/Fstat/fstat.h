#pragma once

#include "Core/Date/date.h"

#include <cstdint>
#include <string>

// What a file search tells of one file.
class GFstat_FileStatus
{
public:
    GFstat_FileStatus() { m_date.Set(0, 1, 1, 0, 0, 0); }

    const std::string& GetName() const { return m_name; }     // without the folder
    const std::string& GetLongName() const { return m_name; } // no file has a short one beside it
    const GDate_Date& GetDate() const { return m_date; }      // of the last change, universal time
    uint64_t GetSize() const { return m_size; }
    void Clear() { *this = {}; }

private:
    friend class GFindf_FileFinder;
    std::string m_name;
    GDate_Date m_date;
    uint64_t m_size = 0;
};
