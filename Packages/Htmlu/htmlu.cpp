#include "Packages/Htmlu/htmlu.h"

#include "Packages/Hdoc/hdoc.h"

#include <algorithm>

namespace {

// Without regard to the case of plain letters; -1 when there is none.
int32_t FindNoCase(std::string_view text, std::string_view sought, int32_t start)
{
    const auto found = std::search(text.begin() + start, text.end(), sought.begin(), sought.end(),
                                   [](char a, char b) { return Ascii::ToLower(a) == Ascii::ToLower(b); });
    return found == text.end() ? -1 : static_cast<int32_t>(found - text.begin());
}

} // namespace

std::optional<GHtmlu_Place> GHtmlu_FindTag(const CString& text, const CString& startTag, const CString& endTag,
                                           bool endTagRequired)
{
    GHtmlu_Place place;
    place.tagStart = FindNoCase(text, startTag.Left(startTag.GetLength() - 1), 0);
    if (place.tagStart < 0) return {};
    place.startTagEnd = text.Find('>', place.tagStart);
    if (place.startTagEnd < 0) return {};

    const int32_t end = FindNoCase(text, endTag, place.startTagEnd);
    if (end < 0 && endTagRequired) return {};
    place.contentEnd = (end < 0 ? text.GetLength() : end) - 1;
    place.endTagEnd = end < 0 ? text.GetLength() : end + endTag.GetLength() - 1;
    return place;
}

std::optional<GHtmlu_Place> GHtmlu_FindAnchor(const CString& text)
{
    const GHdoc_A anchor;
    return GHtmlu_FindTag(text, anchor.GetStartTag(), anchor.GetEndTag(), true);
}

std::optional<CString> GHtmlu_GetHtmlContent(const CString& text)
{
    const GHdoc_Html page;
    const auto place = GHtmlu_FindTag(text, page.GetStartTag(), page.GetEndTag(), false);
    if (!place) return {};
    CString trimmed = text;
    trimmed.TrimLeft();
    const bool first = text.GetLength() - trimmed.GetLength() == place->tagStart;
    if (!first && !Ascii::EqualNoCase(trimmed.Left(4), "<!do")) return {};
    return text.Mid(place->startTagEnd + 1, place->contentEnd - place->startTagEnd);
}

bool GHtmlu_IsHtmlDocument(const CString& text)
{
    return GHtmlu_GetHtmlContent(text).has_value();
}
