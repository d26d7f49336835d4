#pragma once

#include "Window/draw.h"

#include <optional>

// Breaking texts into lines.

struct GGprint_FittedText
{
    CString text; // the lines, with line feeds between them
    int32_t lines = 0;
    int32_t width = 0; // of the widest line, with its indent
    int32_t height = 0;
};

// Breaks each paragraph at blanks, and a word only when it is wider than a line; a line exactly as wide as its room
// fits. The lines of a paragraph after its first are narrower by the indent. An empty paragraph is one line. Nothing
// when not even one character fits. The font is the one selected.
std::optional<GGprint_FittedText> GGprint_FitText(const CDC& device, std::string_view text, int32_t indent,
                                                  int32_t width);

// What stands before the n-th line feed.
std::string_view GGprint_FirstLines(std::string_view text, int32_t count);
