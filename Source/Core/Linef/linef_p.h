#pragma once

#include <string_view>

// A no-break space keeps a "+" at the end of a value from joining the next line to it.
inline constexpr char PLINEF_GUARD = '\xA0';

// Where the "+" stands that only blanks and guards follow; npos without one.
inline size_t PLinef_FindLastPlus(std::string_view line)
{
    const size_t last = line.find_last_not_of(" \t\xA0");
    return last != line.npos && line[last] == '+' ? last : line.npos;
}
