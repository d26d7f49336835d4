#pragma once

#include "Packages/Tabrix/base_view.h"

// What all table windows do with each other: they find their layout, follow each other's changes, and say whether they
// may close.

// How the window's table is shown; null for a window without a table.
GZview_Layout* FindLayoutForWindow(CWnd* window);
// Makes the dimension current, also in the toolbar's list.
ErrorCode SelectDimension(CWnd* window, GZview_Layout& layout, int32_t dimension);

// What RefreshTableWindow does whether or not a current item has moved.
enum RefreshFlags : uint32_t
{
    RefreshGrid = 1,
    RefreshLists = 2,
    RefreshCharts = 4,
    RefreshMaps = 8,
    RefreshAll = 255
};
// After a command: the grid and the windows linked to it show what has changed.
ErrorCode RefreshTableWindow(CWnd* window, uint32_t flags);

// Moves to a row or column of the grid. 5000 when a dimension there shows nothing: no position changes, and of the two
// only the current column still becomes the index.
ErrorCode SetCurrentRowFromIndex(GZview_Layout& layout, int32_t index);
ErrorCode SetCurrentColumnFromIndex(GZview_Layout& layout, int32_t index);
// The engine's number of the field that is chosen in the dimension's window, or else of its label field.
GZview_FieldNumber GetDimensionFieldNumber(const GZview_Layout& layout, int32_t dimension, bool chosen);

// Before a frame closes: asks its window only where closing does not make the document ask.
ErrorCode ChildFrameCanClose(GTabrixView& view, bool& mayClose);
