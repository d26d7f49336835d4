#pragma once

#include "Platform/Window/window.h"

// An empty text leaves the clipboard as it is.
inline void CopyTextToClipboard(const CString& text)
{
    if (!text.IsEmpty()) Clipboard::SetText(text);
}

// Without the line end that spreadsheets put behind the last cell.
inline CString GetPastedText()
{
    CString text = Clipboard::GetText();
    if (text.EndsWith("\n")) text.Truncate(text.GetLength() - (text.EndsWith("\r\n") ? 2 : 1));
    return text;
}
