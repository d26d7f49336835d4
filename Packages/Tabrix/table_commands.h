#pragma once

#include "Packages/Tabrix/base_view.h"

// The commands that work in every window of a table, by the file that holds them. Each is a line of
// GTabrixView::Messages, runs in the window's command frame and works on the current dimension where it needs one.

// ---- view_commands.cpp
ErrorCode ApplyView(GTabrixView& window); // that of another table
ErrorCode SaveView(GTabrixView& window);
ErrorCode ResetView(GTabrixView& window);
