#pragma once

#include "Platform/Log/log.h"

#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <span>

// How numbers and texts stand in table files: little-endian, packed, texts padded with zeros to a fixed width.
// Everything that reads or writes the bytes of a stored record does it through this file.

static_assert(std::endian::native == std::endian::little, "arrays of numbers are kept in memory as they are stored");

template <class Number>
Number GIfile_Get(const uint8_t* bytes)
{
    Number value;
    std::memcpy(&value, bytes, sizeof value);
    return value;
}

template <class Number>
void GIfile_Put(uint8_t* bytes, Number value)
{
    std::memcpy(bytes, &value, sizeof value);
}

// The two sides of a record's layout. Both offer the same operations, so that a record names each field and its offset
// once. In memory whole numbers are int32_t, whatever their width in the file.
class GIfile_FieldReader
{
public:
    explicit GIfile_FieldReader(const uint8_t* bytes) : m_bytes(bytes) {}

    void Byte(int at, int32_t& value) const { value = m_bytes[at]; }
    void SignedByte(int at, int32_t& value) const { value = GIfile_Get<int8_t>(m_bytes + at); }
    void Short(int at, int32_t& value) const { value = GIfile_Get<int16_t>(m_bytes + at); }
    void Word(int at, int32_t& value) const { value = GIfile_Get<uint16_t>(m_bytes + at); }
    void Long(int at, int32_t& value) const { value = GIfile_Get<int32_t>(m_bytes + at); }
    void Long(int at, uint32_t& value) const { value = GIfile_Get<uint32_t>(m_bytes + at); }
    void Double(int at, double& value) const { value = GIfile_Get<double>(m_bytes + at); }
    void Flag(int at, bool& value) const { value = m_bytes[at] != 0; }
    // Up to the first zero or the whole width.
    void Text(int at, int width, CString& text) const
    {
        const auto* first = reinterpret_cast<const char*>(m_bytes + at);
        text = CString(first, static_cast<int>(strnlen(first, static_cast<size_t>(width))));
    }
    // Behind a byte that holds the length; the zero ends the text all the same.
    void CountedText(int at, int width, CString& text) const { Text(at + 1, width - 1, text); }

private:
    const uint8_t* m_bytes;
};

class GIfile_FieldWriter
{
public:
    explicit GIfile_FieldWriter(uint8_t* bytes) : m_bytes(bytes) {}

    void Byte(int at, int32_t value) const { m_bytes[at] = static_cast<uint8_t>(value); }
    void SignedByte(int at, int32_t value) const { m_bytes[at] = static_cast<uint8_t>(value); }
    void Short(int at, int32_t value) const { GIfile_Put(m_bytes + at, static_cast<int16_t>(value)); }
    void Word(int at, int32_t value) const { GIfile_Put(m_bytes + at, static_cast<uint16_t>(value)); }
    void Long(int at, int32_t value) const { GIfile_Put(m_bytes + at, value); }
    void Long(int at, uint32_t value) const { GIfile_Put(m_bytes + at, value); }
    void Double(int at, double value) const { GIfile_Put(m_bytes + at, value); }
    void Flag(int at, bool value) const { m_bytes[at] = value ? 1 : 0; }
    void Text(int at, int width, const CString& text) const
    {
        std::memcpy(m_bytes + at, text.c_str(), static_cast<size_t>(std::min(width, text.GetLength())));
    }
    void CountedText(int at, int width, const CString& text) const
    {
        Byte(at, std::min(width - 2, text.GetLength()));
        Text(at + 1, width - 2, text);
    }

private:
    uint8_t* m_bytes;
};

// Base of a stored record of fixed size. The record names its fields in a function
//     template <class Self, class Fields> static void Layout(Self& r, const Fields& at) { at.Long(0, r.count); … }
// from which Read and Write follow.
template <class Record, int32_t ByteCount>
struct GIfile_Record
{
    static constexpr int32_t Size = ByteCount;

    // Longer rows are taken, their rest is ignored. ERROR_TABLE_DAMAGED for shorter ones.
    [[nodiscard]] ErrorCode Read(std::span<const uint8_t> bytes)
    {
        if (bytes.size() < static_cast<size_t>(Size)) return GLOG_FAIL(ERROR_TABLE_DAMAGED);
        Record::Layout(static_cast<Record&>(*this), GIfile_FieldReader(bytes.data()));
        return 0;
    }
    // What the record does not name becomes zero. The room is the caller's own making: too little of it throws
    // ERROR_FAILED.
    void Write(std::span<uint8_t> bytes) const
    {
        if (bytes.size() < static_cast<size_t>(Size)) throw ErrorCode{ERROR_FAILED};
        std::fill_n(bytes.data(), Size, uint8_t{0});
        Record::Layout(static_cast<const Record&>(*this), GIfile_FieldWriter(bytes.data()));
    }
};
