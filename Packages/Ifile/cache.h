#pragma once

#include "Include/function.h"
#include "Packages/Ifile/ifile.h"

#include <list>
#include <unordered_map>

// The components of one file that are in memory, most recently used first. A changed one is written when its place is
// needed, and until then nowhere else.
class GIfile_Cache
{
public:
    using Writer = FunctionRef<ErrorCode(int32_t subfile, int32_t component, const GIfile_Array& array)>;

    GIfile_Cache(size_t bytes, size_t entries) : m_mostBytes(bytes), m_mostEntries(entries) {}

    // Null when the component is not here. Lent until the next call.
    const GIfile_Array* Find(int32_t subfile, int32_t component);
    // Makes room and keeps the array. An older copy of the component stays until the new one is in its place.
    ErrorCode Put(int32_t subfile, int32_t component, const GIfile_Array& array, bool changed, Writer write);
    // Writes everything that changed; it stays in memory.
    ErrorCode WriteChanged(Writer write);
    // Forgets a subfile, changed or not.
    void DropSubfile(int32_t subfile);

private:
    struct Entry
    {
        uint64_t key;
        GIfile_Array array;
        bool changed;
    };
    using Entries = std::list<Entry>;

    static uint64_t Key(int32_t subfile, int32_t component)
    {
        return static_cast<uint64_t>(static_cast<uint32_t>(subfile)) << 32 | static_cast<uint32_t>(component);
    }
    static ErrorCode Write(Entry& entry, Writer write);

    Entries m_entries;
    std::unordered_map<uint64_t, Entries::iterator> m_places;
    size_t m_bytes = 0;
    const size_t m_mostBytes;
    const size_t m_mostEntries;
};
