#pragma once

#include "Platform/Base/text.h"

#include <optional>

// Finds elements in texts that people wrote: notes may be HTML, or have links in them.

// Where an element lies in its text: offsets of characters that belong to it.
struct GHtmlu_Place
{
    int32_t tagStart = 0;    // the "<" of the start tag
    int32_t startTagEnd = 0; // its ">"
    int32_t endTagEnd = 0;   // the ">" of the end tag; without one the length of the text
    int32_t contentEnd = 0;  // the last character before the end tag
};

// The first element with these tags, as "<A>" and "</A>", in either case. The start tag may have attributes; one whose
// name only begins like the element's counts too.
std::optional<GHtmlu_Place> GHtmlu_FindTag(const CString& text, const CString& startTag, const CString& endTag,
                                           bool endTagRequired);
std::optional<GHtmlu_Place> GHtmlu_FindAnchor(const CString& text);

// What stands between the tags of a text that is a whole HTML page: one that begins with its HTML tag or a DOCTYPE.
std::optional<CString> GHtmlu_GetHtmlContent(const CString& text);
bool GHtmlu_IsHtmlDocument(const CString& text);
