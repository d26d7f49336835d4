#pragma once

#include "Platform/Base/text.h"

#include <optional>

enum class FindMode : int32_t
{
    KeepMatches = 0, // of what is shown
    AddMatches = 1,  // to what is shown
    GoToNext = 2
};

// What is compared, by the type of the field.
enum class FindKind
{
    Text,
    YesNo,
    Number, // cells too
    Date
};

// What was looked for last in a table, for Find Next and for the next Find.
struct FindSettings
{
    static constexpr int32_t Cells = -1;

    CString dimension;     // its name in the table's first language; empty before the first search
    int32_t field = Cells; // among the listed ones, so that it follows the view's language
    FindKind kind = FindKind::Number;
    FindMode mode = FindMode::KeepMatches;
    CString text;
    std::optional<double> low, high; // days by their numbers; both 1 for yes, 0 for no
};
