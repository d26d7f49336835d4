#pragma once

#include "Platform/Base/error.h"

// The commands of File, Table Files. They work on a file that the user chooses, not on a window, and each ends with a
// word on how it went.

ErrorCode ValidateTableFile();    // or an extract with all its data tables
ErrorCode ConvertTableFile();     // into the format of earlier releases
ErrorCode RelocateExtracts();     // after data tables were moved, renamed or lost
ErrorCode MakeDimensionProfile(); // of a file with codes
