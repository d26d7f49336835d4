#pragma once

#include "Platform/Base/text.h"

#include <optional>

// A count or a scale value: at most 9 decimals, in exponent form where more than 16 digits would show. With localize it
// has the separators of the preferences instead of "." and ",". No window uses it at present: they write numbers with
// GStr_FormatNumber, which never leaves a minus before zeros.
CString FormatNumber(double value, int32_t decimals, bool group, bool localize);

// What the user has typed for a number, with "." or their own decimal separator; none for a blank text. False when it
// is something else, or may as well be grouped thousands: "11.828" where the point separates those.
bool ReadTypedNumber(CString text, std::optional<double>& value);
inline constexpr int32_t LAST_YEAR = 9999; // of the calendar
