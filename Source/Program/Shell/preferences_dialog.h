#pragma once

#include "Platform/Base/error.h"

// Lets the user choose colours, habits and the program's language. After OK they are stored, and every window shows
// them. ERROR_CANCELLED after Cancel.
ErrorCode EditPreferences();
