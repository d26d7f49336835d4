#pragma once

#include <cstdint>
#include <cstring>
#include <string>
#include <vector>

// What the bytes of one field of a record stand for, so that each distinct value is trimmed, checked and looked up only
// once. Several threads may find values while none adds one.
class GQeval_RawMap
{
public:
    static constexpr int32_t Unknown = INT32_MIN;

    GQeval_RawMap() = default;
    // The place of the field, which the records must have.
    GQeval_RawMap(int32_t start, int32_t length) : m_start(length > 0 ? start : 0), m_length(length > 0 ? length : 0) {}

    int32_t Find(const char* record) const
    {
        const char* const bytes = record + m_start;
        const uint64_t key = KeyOf(bytes);
        for (size_t at = PlaceOf(key);; at = (at + 1) & (m_entries.size() - 1)) {
            const Entry& entry = m_entries[at];
            if (entry.key == key && (m_length <= sizeof key || entry.value == Unknown || HasBytes(entry, bytes)))
                return entry.value;
            if (entry.value == Unknown) return Unknown;
        }
    }
    // For bytes that are not known yet.
    void Add(const char* record, int32_t value);

private:
    struct Entry
    {
        uint64_t key = 0;
        int32_t value = Unknown;
        uint32_t number = 0; // of a longer value in m_bytes
    };
    static constexpr uint64_t Scatter = 0x9E3779B97F4A7C15;
    static constexpr uint32_t FirstBits = 10;

    template <class Word>
    static uint64_t Load(const char* bytes)
    {
        Word word;
        std::memcpy(&word, bytes, sizeof word);
        return word;
    }
    // Up to eight bytes are their own key. Words overlap, so that nothing behind the field is read.
    uint64_t KeyOf(const char* bytes) const
    {
        if (m_length < 2) return m_length == 0 ? 0 : Load<uint8_t>(bytes);
        if (m_length <= 4) return Load<uint16_t>(bytes) | Load<uint16_t>(bytes + m_length - 2) << 16;
        if (m_length <= 8) return Load<uint32_t>(bytes) | Load<uint32_t>(bytes + m_length - 4) << 32;
        uint64_t key = Load<uint64_t>(bytes + m_length - 8);
        for (size_t at = 0; at + 8 < m_length; at += 8)
            key = (key ^ key >> 29) * Scatter + Load<uint64_t>(bytes + at);
        return key;
    }
    size_t PlaceOf(uint64_t key) const { return (key ^ key >> 31) * Scatter >> (64 - m_bits); }
    bool HasBytes(const Entry& entry, const char* bytes) const
    {
        return std::memcmp(&m_bytes[entry.number * m_length], bytes, m_length) == 0;
    }
    void Put(const Entry& entry);

    size_t m_start = 0, m_length = 0;
    uint32_t m_count = 0;
    uint32_t m_bits = FirstBits;
    std::vector<Entry> m_entries = std::vector<Entry>(size_t{1} << FirstBits);
    std::string m_bytes;
};
