#pragma once

#include "Platform/Base/text.h"

#include <optional>

// Finds elements in texts that people wrote: notes may be HTML, or have links in them.

// Where an element lies in its text: offsets of characters that belong to it.
struct GHtmlu_Place
{
    size_t tagStart = 0;    // the "<" of the start tag
    size_t startTagEnd = 0; // its ">"
    size_t contentEnd = 0;  // the last character before the end tag, or of the text
    size_t endTagEnd = 0;   // the ">" of the end tag; without one the length of the text
};

// The first element with these tags, as "<A>" and "</A>", in either case. The start tag may have attributes; one whose
// name only begins like the element's counts too.
std::optional<GHtmlu_Place> GHtmlu_FindTag(std::string_view text, std::string_view startTag, std::string_view endTag,
                                           bool endTagRequired);
std::optional<GHtmlu_Place> GHtmlu_FindAnchor(std::string_view text);

// What stands between the tags of a text that is a whole HTML page: one that begins with its HTML tag or a DOCTYPE.
std::optional<CString> GHtmlu_GetHtmlContent(std::string_view text);
bool GHtmlu_IsHtmlDocument(std::string_view text);
