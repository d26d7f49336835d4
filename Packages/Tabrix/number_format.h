#pragma once

#include "Platform/Base/text.h"

// A count or a scale value as dialogs and lists show it: at most 9 decimals, in exponent form where more than 16 digits
// would show. With localize it has the separators of the preferences instead of "." and ",". Cells are written by
// GStr_FormatNumber, which never leaves a minus before zeros.
CString FormatNumber(double value, int32_t decimals, bool group, bool localize);
