#include "Platform/Base/format.h"

#include "Platform/Base/text.h"

#include <algorithm>
#include <cstdio>

namespace {

// Wider fields come only from damaged texts.
constexpr int MOST_WIDTH = 4096;

struct Conversion
{
    std::string flags;
    int width = 0;
    int precision = -1;
    bool longLong = false;
    char letter = 0; // 0: the text ends inside the conversion
};

template <class... Arguments>
void Print(std::string& out, const std::string& format, Arguments... arguments)
{
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wformat-nonliteral"
#pragma GCC diagnostic ignored "-Wformat-security"
    char room[128];
    const int length = std::snprintf(room, sizeof room, format.c_str(), arguments...);
    if (length < static_cast<int>(sizeof room)) {
        out.append(room, static_cast<size_t>(std::max(length, 0)));
        return;
    }
    std::string text(static_cast<size_t>(length) + 1, '\0');
    std::snprintf(text.data(), text.size(), format.c_str(), arguments...);
    text.pop_back();
    out += text;
#pragma GCC diagnostic pop
}

// The one place where exponents are written: they have three digits, as in the files that other programs read.
void PrintReal(std::string& out, const std::string& flags, int width, const std::string& conversion, double value)
{
    std::string text;
    Print(text, "%" + flags + "*" + conversion, width, value);
    const size_t letter = text.find_first_of("eE");
    if (letter != text.npos && text.find_last_not_of(' ') == letter + 3) {
        text.clear();
        Print(text, "%" + flags + "*" + conversion, std::max(width - 1, 0), value);
        text.insert(text.find_first_of("eE") + 2, 1, '0');
    }
    out += text;
}

class Formatter
{
public:
    Formatter(std::string_view format, std::span<const FormatValue> values) : m_format(format), m_values(values) {}

    std::string Run()
    {
        while (m_at < m_format.size()) {
            const size_t percent = std::min(m_format.find('%', m_at), m_format.size());
            m_out += m_format.substr(m_at, percent - m_at);
            m_at = percent;
            if (m_at < m_format.size()) Convert();
        }
        return std::move(m_out);
    }

private:
    const FormatValue* Next() { return m_next < m_values.size() ? &m_values[m_next++] : nullptr; }

    int Number()
    {
        int number = 0;
        if (m_at < m_format.size() && m_format[m_at] == '*') {
            ++m_at;
            const FormatValue* value = Next();
            return value && value->kind <= FormatValue::Unsigned
                       ? static_cast<int>(std::clamp<int64_t>(static_cast<int64_t>(value->whole), 0, MOST_WIDTH))
                       : 0;
        }
        while (m_at < m_format.size() && Ascii::IsDigit(m_format[m_at]))
            number = std::min(number * 10 + (m_format[m_at++] - '0'), MOST_WIDTH);
        return number;
    }

    Conversion Read()
    {
        Conversion c;
        ++m_at; // the percent sign
        while (m_at < m_format.size() && std::string_view("-+ #0").find(m_format[m_at]) != std::string_view::npos)
            c.flags += m_format[m_at++];
        c.width = Number();
        if (m_at < m_format.size() && m_format[m_at] == '.') {
            ++m_at;
            c.precision = Number();
        }
        for (int longs = 0; m_at < m_format.size(); ++m_at) {
            if (m_format[m_at] == 'l')
                c.longLong = ++longs > 1;
            else if (std::string_view("hLqjzt").find(m_format[m_at]) == std::string_view::npos)
                break;
        }
        if (m_at < m_format.size()) c.letter = m_format[m_at++];
        return c;
    }

    void Convert()
    {
        const size_t start = m_at;
        const size_t next = m_next;
        const Conversion c = Read();
        if (c.letter == '%') {
            m_out += '%';
            return;
        }
        const bool known = c.letter && std::string_view("diuxXocsfFeEgG").find(c.letter) != std::string_view::npos;
        const FormatValue* value = known ? Next() : nullptr;
        if (value) {
            Write(c, *value);
        } else {
            m_next = next;
            m_out += m_format.substr(start, m_at - start);
        }
    }

    void Write(const Conversion& c, const FormatValue& value)
    {
        std::string format = "%" + c.flags;
        if (c.width) format += std::to_string(c.width);
        const std::string precision = c.precision < 0 ? "" : "." + std::to_string(c.precision);
        const auto is = [&](std::string_view letters) { return letters.find(c.letter) != std::string_view::npos; };
        switch (value.kind) {
        case FormatValue::Text:
            WriteText(c, value.text, is("s") ? c.precision : -1);
            break;
        case FormatValue::Real:
            PrintReal(m_out, c.flags, c.width, is("fFeEgG") ? precision + c.letter : "g", value.real);
            break;
        default:
            if (is("c"))
                WriteText(c, std::string(1, static_cast<char>(value.whole)), -1);
            else if (is("uxXo"))
                Print(m_out, format + precision + "ll" + c.letter, AsUnsigned(c, value));
            else if (value.kind == FormatValue::Unsigned)
                Print(m_out, format + (is("di") ? precision : "") + "llu",
                      static_cast<unsigned long long>(value.whole));
            else
                Print(m_out, format + (is("di") ? precision : "") + "lld", static_cast<long long>(value.whole));
        }
    }

    // A negative number under an unsigned conversion shows its 32 bits, as in the files that other programs read.
    static unsigned long long AsUnsigned(const Conversion& c, const FormatValue& value)
    {
        const int64_t number = static_cast<int64_t>(value.whole);
        return !c.longLong && value.kind == FormatValue::Signed && number < 0 && number >= INT32_MIN
                   ? static_cast<uint32_t>(number)
                   : value.whole;
    }

    void WriteText(const Conversion& c, std::string_view text, int most)
    {
        if (most >= 0) text = text.substr(0, static_cast<size_t>(most));
        const size_t gap = std::max(static_cast<size_t>(c.width), text.size()) - text.size();
        const bool left = c.flags.find('-') != std::string::npos;
        if (!left) m_out.append(gap, ' ');
        m_out += text;
        if (left) m_out.append(gap, ' ');
    }

    std::string_view m_format;
    std::span<const FormatValue> m_values;
    size_t m_at = 0;
    size_t m_next = 0;
    std::string m_out;
};

} // namespace

std::string FormatText(std::string_view format, std::span<const FormatValue> values)
{
    return Formatter(format, values).Run();
}
