#pragma once

#include "Window/html.h"

// The small dialogs of the notes editor. After Cancel they answer ERROR_CANCELLED and leave the values as they were.

// Browsing begins in the folder.
ErrorCode AskForPicture(CWnd* owner, const std::string& folder, std::string& source);
ErrorCode AskForLink(CWnd* owner, std::string& address);
ErrorCode AskForTable(CWnd* owner, CHtmlEdit::Table& table);
// Before HTML mode is turned on.
ErrorCode ShowHtmlWarning(CWnd* owner, bool& showAgain);
