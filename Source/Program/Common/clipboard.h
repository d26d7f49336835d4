#pragma once

#include "Window/window.h"

// An empty text leaves the clipboard as it is.
inline void CopyTextToClipboard(const CString& text)
{
    if (!text.IsEmpty()) Clipboard::SetText(text);
}

// Without the line end that spreadsheets put behind the last cell. False when there is nothing that can be pasted.
inline bool GetPastedText(CString& text)
{
    if (!Clipboard::GetWholeText(text)) return false;
    if (text.EndsWith("\r\n")) text.Truncate(text.GetLength() - 2);
    return true;
}
