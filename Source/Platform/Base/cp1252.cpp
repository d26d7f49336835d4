#include "Platform/Base/cp1252.h"

#include <algorithm>
#include <array>
#include <cstdint>

namespace {

constexpr size_t Index(char c)
{
    return static_cast<unsigned char>(c);
}

// Unicode of the characters 0x80 to 0x9F; the rest of the code page equals Latin-1.
constexpr std::array<char16_t, 32> HIGH_CONTROLS = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                                    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                                    0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                                    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};

// Upper and lower partners above ASCII.
constexpr bool IsHighUpper(unsigned c)
{
    return (c >= 0xC0 && c <= 0xDE && c != 0xD7) || c == 0x8A || c == 0x8C || c == 0x8E || c == 0x9F;
}
constexpr bool IsHighLower(unsigned c)
{
    return (c >= 0xDF && c != 0xF7) || c == 0x9A || c == 0x9C || c == 0x9E || c == 0x83;
}

constexpr char BASE_LETTERS[] = "AAAAAAACEEEEIIIIDNOOOOO\xD7OUUUUYTsaaaaaaaceeeeiiiidnooooo\xF7ouuuuyty";

constexpr char BaseOf(unsigned c)
{
    switch (c) {
    case 0x83:
        return 'f';
    case 0x8A:
        return 'S';
    case 0x8C:
        return 'O';
    case 0x8E:
        return 'Z';
    case 0x9A:
        return 's';
    case 0x9C:
        return 'o';
    case 0x9E:
        return 'z';
    case 0x9F:
        return 'Y';
    default:
        return c >= 0xC0 ? BASE_LETTERS[c - 0xC0] : static_cast<char>(c);
    }
}

// The second letter of those that sort as two.
constexpr char SecondLetter(unsigned c)
{
    switch (c) {
    case 0xC6:
    case 0xE6:
    case 0x8C:
    case 0x9C:
        return 'e';
    case 0xDF:
        return 's';
    case 0xDE:
    case 0xFE:
        return 'h';
    default:
        return 0;
    }
}

// First-level weights: blanks, punctuation, digits, letters; 0 for what only breaks ties.
const std::array<uint8_t, 256> WEIGHTS = [] {
    std::array<uint8_t, 256> weights{};
    uint8_t next = 3;
    const auto give = [&](auto&& belongs) {
        for (unsigned c = 0; c < 256; ++c)
            if (belongs(static_cast<char>(c))) weights[c] = next++;
    };
    const auto sign = [](char c) {
        return !Cp1252::IsSpace(c) && !Ascii::IsDigit(c) && !Cp1252::IsLetter(c) && c != '-' && c != '\'' &&
               c != '\x92';
    };
    for (unsigned c = 0; c < 256; ++c)
        if (Cp1252::IsSpace(static_cast<char>(c))) weights[c] = 2;
    give(sign);
    give(Ascii::IsDigit);
    const uint8_t first = next;
    for (unsigned c = 0; c < 256; ++c)
        if (Cp1252::IsLetter(static_cast<char>(c)))
            weights[c] = static_cast<uint8_t>(first + Ascii::ToLower(BaseOf(c)) - 'a');
    return weights;
}();

void AppendUtf8(std::string& out, char32_t c)
{
    if (c < 0x80) {
        out += static_cast<char>(c);
    } else if (c < 0x800) {
        out += static_cast<char>(0xC0 | (c >> 6));
        out += static_cast<char>(0x80 | (c & 0x3F));
    } else {
        out += static_cast<char>(0xE0 | (c >> 12));
        out += static_cast<char>(0x80 | ((c >> 6) & 0x3F));
        out += static_cast<char>(0x80 | (c & 0x3F));
    }
}

// The next code point of a text in UTF-8; a damaged byte counts as itself in this code page.
char32_t NextCodePoint(std::string_view text, size_t& at)
{
    const auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
    const unsigned lead = byte(at++);
    if (lead < 0x80) return lead;
    const int more = lead >= 0xF0 && lead < 0xF5   ? 3
                     : lead >= 0xE0 && lead < 0xF0 ? 2
                     : lead >= 0xC2 && lead < 0xE0 ? 1
                                                   : 0;
    char32_t c = lead & (0x3Fu >> more);
    for (int i = 0; i < more; ++i)
        if (at + static_cast<size_t>(i) >= text.size() || (byte(at + static_cast<size_t>(i)) & 0xC0) != 0x80)
            return Cp1252::ToUnicode(static_cast<char>(lead));
    for (int i = 0; i < more; ++i)
        c = (c << 6) | (byte(at++) & 0x3F);
    return more ? c : Cp1252::ToUnicode(static_cast<char>(lead));
}

// What stands for a character that the code page lacks.
char Relative(char32_t c)
{
    if (c == 0x202F || c == 0x2007) return '\xA0';
    if (c >= 0x2000 && c <= 0x200A) return ' '; // of all widths
    switch (c) {
    case 0x2010:
    case 0x2011:
    case 0x2012:
    case 0x2212:
        return '-';
    case 0x2032:
        return '\'';
    case 0x2033:
        return '"';
    default:
        return '?';
    }
}

// The one character for a letter and the accent that follows it, as some systems write names; 0 without one.
char Composed(char letter, char32_t accent)
{
    static constexpr struct
    {
        char32_t accent;
        std::string_view plain, accented;
    } Accents[] = {{0x300, "aeiou", "\xE0\xE8\xEC\xF2\xF9"},
                   {0x301, "aeiouy", "\xE1\xE9\xED\xF3\xFA\xFD"},
                   {0x302, "aeiou", "\xE2\xEA\xEE\xF4\xFB"},
                   {0x303, "ano", "\xE3\xF1\xF5"},
                   {0x308, "aeiouy", "\xE4\xEB\xEF\xF6\xFC\xFF"},
                   {0x30A, "a", "\xE5"},
                   {0x30C, "sz", "\x9A\x9E"},
                   {0x327, "c", "\xE7"}};
    for (const auto& row : Accents)
        if (const size_t at = row.accent == accent ? row.plain.find(Ascii::ToLower(letter)) : row.plain.npos;
            at != row.plain.npos)
            return Cp1252::IsUpper(letter) ? Cp1252::ToUpper(row.accented[at]) : row.accented[at];
    return 0;
}

template <char (*Fold)(char)>
int Compare(std::string_view a, std::string_view b)
{
    const size_t length = std::min(a.size(), b.size());
    for (size_t i = 0; i < length; ++i)
        if (const int difference = static_cast<int>(Index(Fold(a[i]))) - static_cast<int>(Index(Fold(b[i]))))
            return difference;
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

} // namespace

namespace Cp1252 {

bool IsUpper(char c)
{
    return (c >= 'A' && c <= 'Z') || IsHighUpper(static_cast<unsigned>(Index(c)));
}
bool IsLower(char c)
{
    return (c >= 'a' && c <= 'z') || IsHighLower(static_cast<unsigned>(Index(c)));
}
bool IsLetter(char c)
{
    return IsUpper(c) || IsLower(c);
}
bool IsSpace(char c)
{
    return c == ' ' || (c >= '\t' && c <= '\r') || c == '\xA0';
}

char ToUpper(char c)
{
    const unsigned u = static_cast<unsigned>(Index(c));
    if (u < 0x80) return Ascii::ToUpper(c);
    if (!IsHighLower(u) || u == 0xDF || u == 0x83) return c;
    if (u == 0xFF) return '\x9F';
    return static_cast<char>(u >= 0xE0 ? u - 0x20 : u - 0x10);
}

char ToLower(char c)
{
    const unsigned u = static_cast<unsigned>(Index(c));
    if (u < 0x80) return Ascii::ToLower(c);
    if (!IsHighUpper(u)) return c;
    if (u == 0x9F) return '\xFF';
    return static_cast<char>(u >= 0xC0 ? u + 0x20 : u + 0x10);
}

char32_t ToUnicode(char c)
{
    const size_t u = Index(c);
    return u >= 0x80 && u < 0xA0 ? HIGH_CONTROLS[u - 0x80] : static_cast<char32_t>(u);
}

char FromUnicode(char32_t c)
{
    if (c < 0x80 || (c >= 0xA0 && c < 0x100)) return static_cast<char>(c);
    const auto found = std::find(HIGH_CONTROLS.begin(), HIGH_CONTROLS.end(), c);
    return found == HIGH_CONTROLS.end() ? '\0' : static_cast<char>(0x80 + (found - HIGH_CONTROLS.begin()));
}

std::string ToUtf8(std::string_view text)
{
    std::string out;
    out.reserve(text.size() + text.size() / 8);
    for (const char c : text)
        AppendUtf8(out, ToUnicode(c));
    return out;
}

std::string FromUtf8(std::string_view utf8)
{
    std::string out;
    out.reserve(utf8.size());
    for (size_t at = 0; at < utf8.size();) {
        const char32_t c = NextCodePoint(utf8, at);
        const char byte = FromUnicode(c);
        if (byte || c == 0)
            out += byte;
        else if (const char accented = out.empty() ? '\0' : Composed(out.back(), c))
            out.back() = accented;
        else
            out += Relative(c);
    }
    return out;
}

std::string CollationKey(std::string_view text)
{
    std::string letters, accents, cases, ties;
    letters.reserve(text.size() * 3 + 3);
    for (size_t i = 0; i < text.size(); ++i) {
        const char c = text[i];
        const size_t u = Index(c);
        if (!WEIGHTS[u]) {
            // What stands later in the text weighs less: "co-op" comes behind "coop", before "coop-".
            ties += static_cast<char>(255 - std::min<size_t>(i, 250));
            ties += c == '-' ? '\2' : '\3';
            continue;
        }
        letters += static_cast<char>(WEIGHTS[u]);
        accents += u >= 0x80 && IsLetter(c) ? ToLower(c) : '\2';
        cases += IsUpper(c) ? '\3' : '\2';
        if (const char second = SecondLetter(static_cast<unsigned>(u))) {
            letters += static_cast<char>(WEIGHTS[Index(second)]);
            accents += '\2';
            cases += '\2';
        }
    }
    letters += '\1';
    letters += accents;
    letters += '\1';
    letters += cases;
    letters += '\1';
    return letters += ties;
}

int Collate(std::string_view a, std::string_view b)
{
    return a == b ? 0 : CollationKey(a).compare(CollationKey(b));
}

int CompareFolded(std::string_view a, std::string_view b)
{
    return Compare<ToLower>(a, b);
}

} // namespace Cp1252

namespace Ascii {

std::string Lowered(std::string_view text)
{
    std::string lowered(text);
    for (char& c : lowered)
        c = ToLower(c);
    return lowered;
}

int CompareNoCase(std::string_view a, std::string_view b)
{
    return Compare<ToLower>(a, b);
}

} // namespace Ascii
