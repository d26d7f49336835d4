#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <sstream>
#include <string>
#include <vector>

// A PDF file as another program reads it.

inline std::string OutputOf(const std::string& command)
{
    std::string output;
    FILE* const pipe = popen(command.c_str(), "r");
    char buffer[4096];
    while (const size_t count = fread(buffer, 1, sizeof buffer, pipe))
        output.append(buffer, count);
    pclose(pipe);
    return output;
}

// The text of each page in UTF-8, with one blank between the words of a line.
inline std::vector<std::string> ReadPdfPages(const std::string& path)
{
    std::vector<std::string> pages;
    std::istringstream all(OutputOf("pdftotext -layout '" + path + "' - | tr -s ' \\n'"));
    for (std::string page; std::getline(all, page, '\f');)
        pages.push_back(page);
    return pages;
}

struct PdfWord
{
    std::string text;
    double left = 0, top = 0, right = 0, bottom = 0; // points
    double Middle() const { return (left + right) / 2; }
};

inline std::vector<std::vector<PdfWord>> ReadPdfWords(const std::string& path)
{
    std::vector<std::vector<PdfWord>> pages;
    std::istringstream all(OutputOf("pdftotext -bbox '" + path + "' -"));
    for (std::string line; std::getline(all, line);) {
        PdfWord word;
        char text[256];
        if (line.find("<page ") != line.npos) pages.emplace_back();
        if (std::sscanf(line.c_str(), R"( <word xMin="%lf" yMin="%lf" xMax="%lf" yMax="%lf">%255[^<])", &word.left,
                        &word.top, &word.right, &word.bottom, text) == 5) {
            word.text = text;
            pages.back().push_back(word);
        }
    }
    return pages;
}

inline testing::AssertionResult Holds(const std::string& text, const std::string& part)
{
    return testing::AssertionResult(text.find(part) != text.npos) << text;
}
