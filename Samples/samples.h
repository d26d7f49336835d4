#pragma once

#include "Packages/Lang/lang.h"

#include <stdexcept>
#include <vector>

// What the makers of sample tables and of the sample extract share. A failure is thrown.

using Texts = std::vector<CString>;

inline constexpr GLang_ID LANGUAGES[] = {GLANG_ENGLISH, GLANG_FRENCH};

inline void Must(ErrorCode code, const CString& what)
{
    if (code) throw std::runtime_error(CString::Formatted("%s: error %u", what, code).Bytes());
}

inline Texts Split(const std::string& line, char separator)
{
    Texts parts;
    size_t start = 0;
    for (size_t end; start <= line.size(); start = end + 1) {
        end = std::min(line.find(separator, start), line.size());
        CString part = CString::FromUtf8(line.substr(start, end - start));
        if (part.Trim().IsEmpty() && separator == ' ') continue;
        parts.push_back(part);
    }
    return parts;
}

// With a data table for each field beside it.
void MakeExtract(const std::string& path, const std::string& definition, const std::string& records);
