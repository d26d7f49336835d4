#include "Platform/Base/text.h"

#include <algorithm>

namespace {

constexpr std::string_view SPACES = " \t\n\v\f\r";

size_t Clip(int value, size_t most)
{
    return value < 0 ? 0 : std::min(static_cast<size_t>(value), most);
}

int Position(size_t found)
{
    return found == std::string::npos ? -1 : static_cast<int>(found);
}

} // namespace

CString CString::Left(int count) const
{
    return m_bytes.substr(0, Clip(count, m_bytes.size()));
}

CString CString::Right(int count) const
{
    return m_bytes.substr(m_bytes.size() - Clip(count, m_bytes.size()));
}

CString CString::Mid(int first) const
{
    return m_bytes.substr(Clip(first, m_bytes.size()));
}

CString CString::Mid(int first, int count) const
{
    return m_bytes.substr(Clip(first, m_bytes.size()), Clip(count, m_bytes.size()));
}

int CString::Find(char c, int start) const
{
    return Position(m_bytes.find(c, Clip(start, m_bytes.size())));
}

int CString::Find(std::string_view text, int start) const
{
    return Position(m_bytes.find(text, Clip(start, m_bytes.size())));
}

int CString::FindOneOf(std::string_view characters, int start) const
{
    return Position(m_bytes.find_first_of(characters, Clip(start, m_bytes.size())));
}

int CString::ReverseFind(char c) const
{
    return Position(m_bytes.rfind(c));
}

CString& CString::TrimLeft()
{
    m_bytes.erase(0, std::min(m_bytes.find_first_not_of(SPACES), m_bytes.size()));
    return *this;
}

CString& CString::TrimRight()
{
    m_bytes.erase(m_bytes.find_last_not_of(SPACES) + 1);
    return *this;
}

CString& CString::TrimLeft(char c)
{
    m_bytes.erase(0, std::min(m_bytes.find_first_not_of(c), m_bytes.size()));
    return *this;
}

CString& CString::TrimRight(char c)
{
    m_bytes.erase(m_bytes.find_last_not_of(c) + 1);
    return *this;
}

CString& CString::MakeUpper()
{
    std::transform(m_bytes.begin(), m_bytes.end(), m_bytes.begin(), Cp1252::ToUpper);
    return *this;
}

CString& CString::MakeLower()
{
    std::transform(m_bytes.begin(), m_bytes.end(), m_bytes.begin(), Cp1252::ToLower);
    return *this;
}

int CString::Replace(char from, char to)
{
    int replaced = 0;
    for (char& c : m_bytes)
        if (c == from) {
            c = to;
            ++replaced;
        }
    return replaced;
}

int CString::Replace(std::string_view from, std::string_view to)
{
    if (from.empty()) return 0;
    int replaced = 0;
    std::string out;
    size_t at = 0;
    for (size_t found; (found = m_bytes.find(from, at)) != std::string::npos; at = found + from.size(), ++replaced) {
        out.append(m_bytes, at, found - at);
        out += to;
    }
    if (replaced) m_bytes = out.append(m_bytes, at);
    return replaced;
}

int CString::Insert(int index, std::string_view text)
{
    m_bytes.insert(Clip(index, m_bytes.size()), std::string(text));
    return GetLength();
}

int CString::Delete(int index, int count)
{
    m_bytes.erase(Clip(index, m_bytes.size()), Clip(count, m_bytes.size()));
    return GetLength();
}

void CString::Truncate(int length)
{
    m_bytes.resize(Clip(length, m_bytes.size()));
}
