#pragma once

#include "Core/Lang/lang.h"

#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

// Writing what GLinef_File reads: the sections, keys, lists and notes of definition files. Whatever a text holds, it
// stays in its line and comes back as it was; only a line end inside a value becomes a blank.

// One value of a list, in quotes where it needs them: when it holds a quote, a comma or one of `alsoFor`, when it
// begins with a blank, ";" or "[", and when it ends in a blank or "+". GStr_SplitFields takes them off.
CString GLinef_Quote(std::string_view value, std::string_view alsoFor = {});
// The same, needed or not.
CString GLinef_QuoteAlways(std::string_view value);
// The values, each quoted where it needs it, with commas between them.
CString GLinef_JoinList(std::span<const CString> values);

// Collects the text of a file in memory, with CR LF behind every line.
class GLinef_Writer
{
public:
    // "[Name]", or "[Name-eng]" for one of the twelve languages.
    void Section(std::string_view name, GLang_ID language = GLANG_NEUTRAL);
    void EmptyLine();
    // A value that is read whole, or a list that the caller has put together with GLinef_Quote.
    void Key(std::string_view key, std::string_view value);
    void Key(std::string_view key, int64_t number);
    void List(std::string_view key, std::span<const CString> values);
    void List(std::string_view key, std::initializer_list<CString> values);
    // A line without a key. One that ends in "+" gets a no-break space behind it, which the readers drop.
    void Line(std::string_view text);
    // A line that the next one goes on with.
    void ContinuedLine(std::string_view text);
    // A text of any length, as lines that begin with ";", for GLinef_ReadNotes. Its lines end in CR LF.
    void Notes(std::string_view text);

    const std::string& GetText() const { return m_text; }
    // Replaces the file whole; after a failure the old one is as it was. Unless the disk is full, a message says
    // whether nothing could be created (7387) or the old file cannot be replaced (7386).
    ErrorCode Save(const std::string& path) const;

private:
    void NotesLine(std::string_view line);

    std::string m_text;
};

// The three letters by which files name a language; empty for none.
CString GLinef_LanguageCode(GLang_ID language);
