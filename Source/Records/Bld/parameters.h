#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <array>

// What the name of the input tells, so that one job serves the files of many years or places.
struct GBld_FileParameters
{
    std::array<CString, 8> texts;
    int32_t year = 0, month = 0, day = 0, period = 0;
};

// The pattern has a character for each of the name: 1 to 8 for the texts, y, m, d and p for the numbers.
// ERROR_BUILD_NOT_POSSIBLE for a name that ends within a number.
ErrorCode GBld_ReadFileParameters(const CString& pattern, const std::string& path, GBld_FileParameters& parameters);
// Replaces {1} to {8}, {year}, {year+N}, {month}, {day} and {period}. ERROR_UNKNOWN_PARAMETER for another single
// character in braces, ERROR_INVALID_YEAR_PARAMETER for an N that is no number.
ErrorCode GBld_ExpandParameters(const GBld_FileParameters& parameters, std::string_view text, CString& result);
