#pragma once

#include "Platform/Base/error.h"

// The command Find Tables. Folder, categories and search stay as the user has left them for the next time.
ErrorCode OpenTableFinder();
// Makes way for files that another start of the program hands over. False when it is not there or busy.
bool CloseTableFinder();
// The next time it lists all tables again, in the language of then.
void ResetTableFinderSearch();
// The next time is as the first.
void ReleaseTableFinder();
