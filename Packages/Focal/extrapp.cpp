#include "Packages/Focal/extrbuf.h"
#include "Packages/Focal/focal_p.h"

#include <cmath>
#include <limits>

namespace {

constexpr uint32_t RecordsPerReport = 1024;
constexpr uint32_t LongestNarrowRun = 65535;

// Sets a flag of the extract for as long as an append runs.
class Writing
{
public:
    explicit Writing(bool& flag) : m_flag(flag) { m_flag = true; }
    ~Writing() { m_flag = false; }

private:
    bool& m_flag;
};

// One pass over the records of a source, with its share of the progress.
class Pass
{
public:
    Pass(const PFocal_Table& table, GStatus_MessageKind kind, uint32_t expected)
        : m_name(table.dimensions.empty() ? CString() : table.dimensions[0].languages[0].description),
          m_kind(kind),
          m_expected(expected)
    {
    }

    template <class Body>
    ErrorCode Run(int32_t low, int32_t high, Body&& body)
    {
        GLOG_TRY(PFocal_StatusPushRange(low, high));
        const ErrorCode code = GLog_Guard(body);
        const ErrorCode popped = PFocal_StatusPopRange();
        GLOG_TRY(code);
        return popped;
    }
    // Before each record.
    ErrorCode Count()
    {
        if (m_done++ % RecordsPerReport != 0) return 0;
        return PFocal_StatusAppendRecord(m_kind, m_name, m_done - 1, m_expected);
    }
    ErrorCode End() const { return PFocal_StatusAppendRecord(m_kind, m_name, m_done, m_done); }

private:
    CString m_name;
    GStatus_MessageKind m_kind;
    uint32_t m_expected;
    uint32_t m_done = 0;
};

// Decides how many bits the codes take, and whether runs of equal ones are shorter than the codes themselves.
ErrorCode ScanCodes(GFocal_ExtractInfo& extract, GFocal_CodeSource& source, Pass& pass)
{
    bool empty = false;
    GLOG_TRY(source.Rewind(empty));
    if (empty) return 0;
    uint32_t highest = 0, last = 0, length = 0;
    uint64_t records = 0, runs = 0, narrowRuns = 0;
    for (;;) {
        bool more = false;
        uint32_t code = 0;
        GLOG_TRY(source.Next(more, code));
        if (!more) break;
        GLOG_TRY(pass.Count());
        const bool goesOn = records != 0 && code == last;
        runs += !goesOn;
        if (!goesOn || length == LongestNarrowRun) {
            ++narrowRuns;
            length = 0;
        }
        ++length;
        ++records;
        highest = std::max(highest, code);
        last = code;
    }
    const int32_t bits = highest <= 1       ? 1
                         : highest <= 3     ? 2
                         : highest <= 15    ? 4
                         : highest <= 255   ? 8
                         : highest <= 65535 ? 16
                                            : 32;
    extract.bitsPerCode = bits;
    if (extract.codeStorage == GFocal_CodeStorage::Undecided) {
        const bool shorter =
            bits == 32 ? runs * 8 < records * 4 : narrowRuns * 4 < records * static_cast<uint64_t>(bits) / 8;
        extract.codeStorage = shorter ? GFocal_CodeStorage::RunLength : GFocal_CodeStorage::Packed;
    }
    return pass.End();
}

// Gathers pairs of a count and a code, a component at a time.
class RunWriter
{
public:
    explicit RunWriter(PFocal_Table& table)
        : m_table(table),
          m_wide(table.extract.bitsPerCode == 32),
          m_longest(m_wide ? std::numeric_limits<uint32_t>::max() : LongestNarrowRun)
    {
    }

    ErrorCode Put(uint32_t code)
    {
        GLOG_TRY(PFocal_CheckExtractCode(code, m_table.extract.bitsPerCode));
        if (!m_pairs.empty() && m_pairs.back().code == code && m_pairs.back().count < m_longest) {
            ++m_pairs.back().count;
        } else {
            const size_t room = PFocal_CodedExtractBuffer::ComponentSize / (m_wide ? 8 : 4);
            if (m_pairs.size() == room) GLOG_TRY(Flush());
            m_pairs.push_back({1, code});
        }
        ++m_table.extract.recordCount;
        return 0;
    }

    ErrorCode Flush()
    {
        if (m_pairs.empty()) return 0;
        GIfile_Array component;
        GLOG_TRY(GIfile_AllocArray(component, m_wide ? 4 : 2, 2, static_cast<int32_t>(m_pairs.size()), 2));
        const auto store = [&](auto elements) {
            size_t at = 0;
            for (const Pair& pair : m_pairs) {
                elements[at++] = static_cast<std::remove_reference_t<decltype(elements[0])>>(pair.count);
                elements[at++] = static_cast<std::remove_reference_t<decltype(elements[0])>>(pair.code);
            }
        };
        if (m_wide)
            store(component.Edit<uint32_t>());
        else
            store(component.Edit<uint16_t>());
        int32_t number = 0;
        GLOG_TRY(GIfile_AddComponent(m_table.file.get(), PFOCAL_EXTRACT_CODES, number, component));
        m_pairs.clear();
        return 0;
    }

private:
    struct Pair
    {
        uint32_t count;
        uint32_t code;
    };
    PFocal_Table& m_table;
    bool m_wide;
    uint32_t m_longest;
    std::vector<Pair> m_pairs;
};

// The packed codes go the way of single ones, to the end of those that are there.
class PackedWriter
{
public:
    explicit PackedWriter(PFocal_Table& table) : m_codes(table) {}
    ErrorCode Prepare()
    {
        GLOG_TRY(m_codes.Rewind());
        return m_codes.MoveToEnd();
    }
    ErrorCode Put(uint32_t code)
    {
        GLOG_TRY(m_codes.PutCode(code));
        return m_codes.Skip();
    }
    ErrorCode Flush() { return m_codes.Flush(); }

private:
    PFocal_CodedExtractBuffer m_codes;
};

template <class Writer>
ErrorCode WriteCodes(PFocal_Table& table, GFocal_CodeSource& source, Pass& pass, Writer& writer)
{
    bool empty = false;
    GLOG_TRY(source.Rewind(empty));
    if (empty) return 0;
    const ErrorCode code = GLog_Guard([&]() -> ErrorCode {
        for (;;) {
            bool more = false;
            uint32_t value = 0;
            GLOG_TRY(source.Next(more, value));
            if (!more) return 0;
            GLOG_TRY(pass.Count());
            GLOG_TRY(writer.Put(value));
        }
    });
    table.changed = true;
    const ErrorCode written = writer.Flush(); // also after a failure: what is counted must be there
    GLOG_TRY(code);
    GLOG_TRY(written);
    return pass.End();
}

ErrorCode AppendCodes(PFocal_Table& table, uint32_t expected, GFocal_CodeSource& source)
{
    GFocal_ExtractInfo& extract = table.extract;
    const Writing writing(extract.writingCodes);
    if (table.codeBuffer) GLOG_TRY(table.codeBuffer->Flush());
    table.codeBuffer = nullptr;

    const bool undecided = extract.codeStorage == GFocal_CodeStorage::Undecided || extract.bitsPerCode == 0;
    if (undecided) {
        Pass scan(table, GStatus_MessageKind::ReadingRecords, expected);
        GLOG_TRY(scan.Run(0, 49, [&] { return ScanCodes(extract, source, scan); }));
    }
    Pass write(table, GStatus_MessageKind::WritingRecords, expected);
    return write.Run(undecided ? 50 : 0, 100, [&]() -> ErrorCode {
        if (extract.codeStorage == GFocal_CodeStorage::RunLength) {
            RunWriter runs(table);
            return WriteCodes(table, source, write, runs);
        }
        PackedWriter packed(table);
        GLOG_TRY(packed.Prepare());
        return WriteCodes(table, source, write, packed);
    });
}

// Numbers.

bool IsWhole(double number)
{
    return std::abs(std::fmod(number, 1)) <= 0.00001;
}

// The number that stands for a missing one: below the minimum, also where 1 less makes no difference.
double MissingNumber(const GFocal_ExtractInfo& extract)
{
    const double number = extract.minimum - 1;
    return extract.minimum - 0.00001 > number
               ? number
               : std::nextafter(extract.minimum, -std::numeric_limits<double>::infinity());
}

// Finds minimum and maximum, and the narrowest type that keeps the numbers.
ErrorCode ScanNumbers(GFocal_ExtractInfo& extract, GFocal_NumberSource& source, Pass& pass)
{
    if (extract.recordCount != 0) GLog_LogError(5012);
    GLOG_TRY(source.GetScale(extract.scale));
    if (extract.scale == 0) return GLOG_FAIL(5000);
    extract.numberStorage = 1;

    bool empty = false;
    GLOG_TRY(source.Rewind(empty));
    if (empty) return 0;
    bool whole = true, anyValue = false, anyMissing = false;
    for (;;) {
        bool more = false, missing = false;
        double value = 0;
        GLOG_TRY(source.Next(more, missing, value));
        if (!more) break;
        GLOG_TRY(pass.Count());
        anyMissing = anyMissing || missing;
        if (missing) continue;
        extract.minimum = anyValue ? std::min(extract.minimum, value) : value;
        extract.maximum = anyValue ? std::max(extract.maximum, value) : value;
        anyValue = true;
        whole = whole && IsWhole(value / extract.scale);
    }
    // The mark of missing ones must fit, too.
    const double least = std::floor((anyMissing ? MissingNumber(extract) : extract.minimum) / extract.scale);
    const double greatest = extract.maximum / extract.scale;
    extract.numberKind = !whole                                             ? 32
                         : least >= -32768 && greatest <= 32767             ? 8
                         : least >= -2147483648.0 && greatest <= 2147483647 ? 16
                                                                            : 32;
    return pass.End();
}

class NumberWriter
{
public:
    explicit NumberWriter(PFocal_Table& table) : m_table(table) {}

    ErrorCode Prepare() { return PFocal_NumericKindToSize(m_table.extract.numberKind, m_size); }
    ErrorCode Put(bool missing, double value)
    {
        const GFocal_ExtractInfo& extract = m_table.extract;
        const double scale = extract.scale == 0 ? 1 : extract.scale;
        double number = (missing ? MissingNumber(extract) : value) / scale;
        if (missing && m_size != 8) number = std::floor(number);
        m_numbers.push_back(number);
        return m_numbers.size() == static_cast<size_t>(PFocal_CodedExtractBuffer::ComponentSize / m_size) ? Flush() : 0;
    }
    ErrorCode Flush()
    {
        if (m_numbers.empty()) return 0;
        GIfile_Array component;
        GLOG_TRY(GIfile_AllocArray(component, m_size, 1, static_cast<int32_t>(m_numbers.size())));
        const auto store = [&](auto elements) {
            for (size_t i = 0; i < m_numbers.size(); ++i)
                elements[i] = static_cast<std::remove_reference_t<decltype(elements[0])>>(m_numbers[i]);
        };
        if (m_size == 2)
            store(component.Edit<int16_t>());
        else if (m_size == 4)
            store(component.Edit<int32_t>());
        else
            store(component.Edit<double>());
        int32_t number = 0;
        GLOG_TRY(GIfile_AddComponent(m_table.file.get(), PFOCAL_EXTRACT_NUMBERS, number, component));
        m_numbers.clear();
        return 0;
    }

private:
    PFocal_Table& m_table;
    int32_t m_size = 8;
    std::vector<double> m_numbers;
};

// The records are counted by the codes that follow.
ErrorCode WriteNumbers(PFocal_Table& table, GFocal_NumberSource& source, Pass& pass)
{
    if (table.extract.numberStorage != 1) return GLOG_FAIL(5000);
    bool empty = false;
    GLOG_TRY(source.Rewind(empty));
    if (empty) return 0;
    NumberWriter writer(table);
    GLOG_TRY(writer.Prepare());
    for (;;) {
        bool more = false, missing = false;
        double value = 0;
        GLOG_TRY(source.Next(more, missing, value));
        if (!more) break;
        GLOG_TRY(pass.Count());
        GLOG_TRY(writer.Put(missing, value));
    }
    table.changed = true;
    GLOG_TRY(writer.Flush());
    return pass.End();
}

ErrorCode AppendNumbers(PFocal_Table& table, uint32_t expected, GFocal_NumberSource& source)
{
    GFocal_ExtractInfo& extract = table.extract;
    const Writing writing(extract.writingNumbers);
    table.numberBuffer = nullptr;
    const bool undecided = extract.numberStorage == 0;
    if (undecided) {
        Pass scan(table, GStatus_MessageKind::ReadingRecords, expected);
        GLOG_TRY(scan.Run(0, 49, [&] { return ScanNumbers(extract, source, scan); }));
    }
    Pass write(table, GStatus_MessageKind::WritingRecords, expected);
    return write.Run(undecided ? 50 : 0, 100, [&] { return WriteNumbers(table, source, write); });
}

} // namespace

ErrorCode GFocal_AppendCodedExtract(GFocal_Handle handle, uint32_t expectedCount, GFocal_CodeSource& source)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5683);
    return PFocal_Call(handle, GFocal_LockMode::None, [&](PFocal_Table& table) -> ErrorCode {
        GFocal_ExtractInfo* extract = nullptr;
        GLOG_TRY(table.GetExtractRecord(extract));
        if (!extract->writable) return GLOG_FAIL(5000);
        if (extract->writingCodes) return GLOG_FAIL(5673);
        return AppendCodes(table, expectedCount, source);
    });
}

ErrorCode GFocal_AppendNumericExtract(GFocal_Handle handle, uint32_t expectedCount, GFocal_NumberSource& source)
{
    if (PFocal_TheEngine().threadSafe) return GLOG_FAIL(5683);
    return PFocal_Call(handle, GFocal_LockMode::None, [&](PFocal_Table& table) -> ErrorCode {
        GFocal_ExtractInfo* extract = nullptr;
        GLOG_TRY(table.GetExtractRecord(extract));
        if (!extract->writable) return GLOG_FAIL(5000);
        if (!table.HasFlag(PFOCAL_NUMERIC_EXTRACT)) return GLOG_FAIL(5638);
        if (extract->writingNumbers) return GLOG_FAIL(5673);
        return AppendNumbers(table, expectedCount, source);
    });
}
