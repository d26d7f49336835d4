#pragma once

#include "Platform/Base/error.h"

#include <string>
#include <string_view>

// Checks a table file without opening it in the engine: every stored structure, and every cell. What is found goes to
// the end of the report, a text file with a line for each error and warning and a summary; without a path there is
// none. A damaged table is no failure of the call: `valid` tells. It keeps what it was when the checks could not run,
// so set it to false first. ERROR_CANCELLED when the user cancelled. ERROR_NOT_THREAD_SAFE while the engine runs
// thread-safe.
ErrorCode GFocal_ValidateTable(std::string_view path, bool& valid, const std::string& report);
