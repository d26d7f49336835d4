#pragma once

#include "Packages/Lang/lang.h"
#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

// How definition files and lists name what can be chosen.

// Of a letter only the first one counts, in either case. ERROR_FAILED for any other.
ErrorCode ParseNewCodesOption(const CString& text, int32_t& value);      // Add, Ignore, Fail, List: 0 to 3
ErrorCode ParseDimensionTypeOption(const CString& text, int32_t& value); // Normal, Geographic, Time series: 0 to 2
ErrorCode ParsePeriodicityOption(const CString& text, int32_t& value);   // periods a year, from Annual to Daily
ErrorCode FormatFieldKindName(int32_t kind, GLang_ID language, CString& text);
ErrorCode FormatPeriodicityName(int32_t periodicity, CString& text); // ERROR_FAILED for another number of periods
