#pragma once

#include "Platform/Base/error.h"

#include <string>

class GTabrixView;

// Opening files into windows, from the command line, the table finder and other windows.

// The grid window of a new document, or that of a table that is open already, which comes to the front. 2 when the user
// has been told why there is none.
ErrorCode OpenFileIntoWindow(const std::string& path, GTabrixView*& view);
// The same without looking whether the table is open.
ErrorCode OpenTableDocument(const std::string& path, GTabrixView*& view);
// The window that shows the table in this file; null when there is none.
GTabrixView* FindOpenTableWindow(const std::string& path);
// Asks for a file, beginning where the last one was found.
ErrorCode ChooseAndOpenFile();
