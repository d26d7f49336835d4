#pragma once

#include "Platform/Templates/function.h"
#include "Window/window.h"

// What the windows of charts and maps do alike.

// Shift+Enter opens the dimension window; Ctrl+C and Ctrl+Insert copy. Other keys do nothing.
void HandlePictureKey(UINT key);

// Paints twice: as pixels, and as a drawing for the programs that can paste one.
void CopyPictureToClipboard(CSize size, FunctionRef<void(CDC& dc, bool isDrawing)> paint);
