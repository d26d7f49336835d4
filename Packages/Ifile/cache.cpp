#include "Packages/Ifile/cache.h"

#include <algorithm>
#include <vector>

const GIfile_Array* GIfile_Cache::Find(int32_t subfile, int32_t component)
{
    const auto place = m_places.find(Key(subfile, component));
    if (place == m_places.end()) return nullptr;
    m_entries.splice(m_entries.begin(), m_entries, place->second);
    return &place->second->array;
}

ErrorCode GIfile_Cache::Write(Entry& entry, Writer write)
{
    if (!entry.changed) return 0;
    GLOG_TRY(write(static_cast<int32_t>(entry.key >> 32), static_cast<int32_t>(entry.key & 0xffffffff), entry.array));
    entry.changed = false;
    return 0;
}

ErrorCode GIfile_Cache::Put(int32_t subfile, int32_t component, const GIfile_Array& array, bool changed, Writer write)
{
    const auto size = static_cast<size_t>(array.GetStoredSize());
    if (size > m_mostBytes) return GLOG_FAIL(5000);
    const uint64_t key = Key(subfile, component);
    const bool replace = Find(subfile, component) != nullptr; // now in front, so that it is not what makes room
    const size_t replaced = replace ? static_cast<size_t>(m_entries.front().array.GetStoredSize()) : 0;
    while (m_entries.size() - (replace ? 1 : 0) >= m_mostEntries || m_bytes - replaced + size > m_mostBytes) {
        Entry& last = m_entries.back();
        GLOG_TRY(Write(last, write));
        m_bytes -= static_cast<size_t>(last.array.GetStoredSize());
        m_places.erase(last.key);
        m_entries.pop_back();
    }
    if (replace) {
        m_entries.front().array = array;
        m_entries.front().changed = changed;
    } else {
        m_entries.push_front({key, array, changed});
        m_places[key] = m_entries.begin();
    }
    m_bytes += size - replaced;
    return 0;
}

ErrorCode GIfile_Cache::WriteChanged(Writer write)
{
    // In the order of their numbers, which is that of most of their places in the file.
    std::vector<Entry*> changed;
    for (Entry& entry : m_entries)
        if (entry.changed) changed.push_back(&entry);
    std::sort(changed.begin(), changed.end(), [](const Entry* a, const Entry* b) { return a->key < b->key; });
    for (Entry* entry : changed)
        GLOG_TRY(Write(*entry, write));
    return 0;
}

void GIfile_Cache::DropSubfile(int32_t subfile)
{
    for (auto entry = m_entries.begin(); entry != m_entries.end();) {
        if (entry->key >> 32 == static_cast<uint64_t>(subfile)) {
            m_bytes -= static_cast<size_t>(entry->array.GetStoredSize());
            m_places.erase(entry->key);
            entry = m_entries.erase(entry);
        } else {
            ++entry;
        }
    }
}
