#pragma once

#include "Core/Lang/lang.h"

#include <string>

struct GBlddef_SourceField;

// Looking for a text in the files of tables: for any part of what they say, in any letter case and with
// either kind of apostrophe.

struct SearchOptions
{
    CString text;
    bool titles = true; // and names: what a finder knows without a look into the file
    bool notes = false; // of the table, its dimensions and their items
    bool keywords = false;
    bool dimensions = false; // their names and descriptions
    bool codes = false;      // of items, and periods
    bool labels = false;     // all fields with texts that are not hidden

    bool LooksInside() const { return notes || keywords || dimensions || codes || labels; }
    bool IsIn(std::string_view searched) const;
};

// In the language if the table has it, else in its first.
ErrorCode SearchTable(const std::string& path, const SearchOptions& options, GLang_ID language, bool& found);
// The table with the codes of a field, if it has one.
ErrorCode SearchField(const GBlddef_SourceField& field, const SearchOptions& options, GLang_ID language, bool& found);
// Its own keywords and notes, and all its fields. For a file that is no extract the user is told, and the answer is
// ERROR_CANCELLED.
ErrorCode SearchExtract(const std::string& path, const SearchOptions& options, GLang_ID language, bool& found);
