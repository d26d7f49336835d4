#pragma once

#include <string>
#include <vector>

// Notes of the greatest length that would keep the toolkit busy for hours, or end it.
inline std::vector<std::pair<const char*, std::string>> GetHostileNotes()
{
    const auto fill = [](std::string text, std::string_view part, size_t length = 64000) {
        while (text.size() + part.size() <= length)
            text += part;
        return text;
    };
    const std::string deep = "<table><td><table><td><table><td><table>";
    std::string missingPictures;
    for (int i = 0; missingPictures.size() < 63900; ++i)
        missingPictures += "<img src=/usr/bin/" + std::to_string(i) + ">";
    return {{"tables in tables", fill({}, "<table><tr><td>x")},
            {"tables with wrong ends", fill({}, "<table><td><div></td></b><table>x</div></tr>")},
            {"many inner tables", fill(deep.substr(0, 33), "<table><td>x</table>")},
            {"many inner cells", fill(deep, "<tr><td>x<td>y")},
            {"many inner paragraphs", fill(deep + "<td>", "<p>x")},
            {"many inner lines", fill(deep + "<td><pre>", "x\n")},
            {"many inner pictures", fill(deep + "<td>", "<img src=x>")},
            {"a wide row above many", fill(fill("<table border>", "<td colspan=99>x", 150), "<tr><td>x")},
            {"spans", fill("<table>", "<tr><td colspan=99 rowspan=99>x")},
            {"one row", fill("<table>", "<td>x")},
            {"lists in lists", fill({}, "<ul><li><ol><li>x")},
            {"one list", fill("<ol>", "<li>x")},
            {"formats in formats", fill({}, "<b><font size=7><blockquote><p>x")},
            {"sizes in headings", fill("<h1>", "<font size=1>x</font>y")},
            {"sizes in headings of a table", fill("<table><td>", "<h1><font size=1>x</font></h1>")},
            {"one word", fill(deep + "<td>", "x")},
            {"one word in a narrow table", fill("<table width=1><td>", "x")},
            {"blanks that end no word", fill("<table width=1><td>x", " !")},
            {"lines in a list", fill("<pre><ol><li>x", "\n")},
            {"paragraphs by number", fill("<ol><li>x", "&#8233;")},
            {"pictures", fill({}, "<img src=/dev/zero width=99999 height=99999>")},
            {"pictures to look for", missingPictures},
            {"one paragraph", fill({}, "<b>x</b>y")},
            {"broken tags", fill("<link>", "<<a href='<p \"</ <!- &#99999999;")}};
}
