#pragma once

#include <bit>
#include <cstdint>
#include <string>
#include <string_view>

// A record is its type, the length of its body and the body. All numbers are little-endian, and of 16 bits unless they
// are doubles.

enum class PExcel_Record : uint16_t
{
    Eof = 0x000A,
    CalcCount = 0x000C,
    CalcMode = 0x000D,
    Precision = 0x000E,
    RefMode = 0x000F,
    Delta = 0x0010,
    Iteration = 0x0011,
    Header = 0x0014,
    Footer = 0x0015,
    WindowProtect = 0x0019,
    Note = 0x001C,
    Format = 0x001E,
    DateMode = 0x0022,
    LeftMargin = 0x0026,
    RightMargin = 0x0027,
    TopMargin = 0x0028,
    BottomMargin = 0x0029,
    PrintHeaders = 0x002A,
    PrintGridLines = 0x002B,
    Backup = 0x0040,
    CodePage = 0x0042,
    DefaultColumnWidth = 0x0055,
    BuiltInFormatCount = 0x0056,
    WriteAccess = 0x005C,
    SaveRecalc = 0x005F,
    Guts = 0x0080,
    SheetFlags = 0x0081,
    GridSet = 0x0082,
    HorizontalCenter = 0x0083,
    VerticalCenter = 0x0084,
    Country = 0x008C,
    HideObjects = 0x008D,
    Dimensions = 0x0200,
    Number = 0x0203,
    Label = 0x0204,
    Bof = 0x0209,
    DefaultRowHeight = 0x0225,
    Font = 0x0231,
    CellFormat = 0x0243,
    Style = 0x0293
};

inline void PExcel_Put(std::string& bytes, int32_t word)
{
    bytes += static_cast<char>(word & 0xff);
    bytes += static_cast<char>(word >> 8 & 0xff);
}
inline void PExcel_Put(std::string& bytes, double number)
{
    const auto bits = std::bit_cast<uint64_t>(number);
    for (int shift = 0; shift < 64; shift += 8)
        bytes += static_cast<char>(bits >> shift & 0xff);
}
inline void PExcel_Put(std::string& bytes, std::string_view characters)
{
    bytes += characters;
}

// Adds a record whose body is made of the fields.
template <class... Fields>
void PExcel_AddRecord(std::string& bytes, PExcel_Record type, const Fields&... fields)
{
    PExcel_Put(bytes, static_cast<int32_t>(type));
    PExcel_Put(bytes, 0);
    const size_t body = bytes.size();
    (PExcel_Put(bytes, fields), ...);
    const size_t length = bytes.size() - body;
    bytes[body - 2] = static_cast<char>(length & 0xff);
    bytes[body - 1] = static_cast<char>(length >> 8);
}

// All that stands before the cells: 1,568 bytes, whatever the range that the cells use.
std::string PExcel_MakePrefix(int32_t rows, int32_t columns);
