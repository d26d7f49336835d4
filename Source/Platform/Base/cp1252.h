#pragma once

#include <string>
#include <string_view>

// Windows code page 1252, in which the program keeps its texts. The tables are the program's own: neither the process's
// locale nor the C library has a say in how people's words are folded, classified or sorted.
namespace Cp1252 {

bool IsLetter(char c);
bool IsSpace(char c); // blank, tab, line ends, no-break space
bool IsUpper(char c);
bool IsLower(char c);
char ToUpper(char c); // a letter without a partner in the code page stays as it is
char ToLower(char c);

char32_t ToUnicode(char c);
// The character, or 0 when the code page has none for it.
char FromUnicode(char32_t c);

std::string ToUtf8(std::string_view text);
// What has no place in the code page becomes a close relative (typographic signs) or "?".
std::string FromUtf8(std::string_view utf8);

// A key whose byte order is the order in which people expect texts: blanks, punctuation, digits, letters; accents,
// then case, then hyphen and apostrophe break ties. Compute it once per text when many are sorted.
std::string CollationKey(std::string_view text);
int Collate(std::string_view a, std::string_view b);       // below 0, 0, above 0
int CompareFolded(std::string_view a, std::string_view b); // letter case of all letters ignored

} // namespace Cp1252

// For names, keys and extensions, in which only plain ASCII letters fold.
namespace Ascii {

constexpr char ToLower(char c)
{
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c + 32) : c;
}
constexpr char ToUpper(char c)
{
    return c >= 'a' && c <= 'z' ? static_cast<char>(c - 32) : c;
}
constexpr bool IsDigit(char c)
{
    return c >= '0' && c <= '9';
}
constexpr bool IsLetter(char c)
{
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
std::string Lowered(std::string_view text);
int CompareNoCase(std::string_view a, std::string_view b);
inline bool EqualNoCase(std::string_view a, std::string_view b)
{
    return a.size() == b.size() && CompareNoCase(a, b) == 0;
}

} // namespace Ascii
