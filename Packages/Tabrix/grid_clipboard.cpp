#include "Packages/Tabrix/table_view.h"

#include "Packages/Tabrix/clipboard.h"
#include "Resources/resource.h"

// Copy and Paste in the grid.

bool GTableView::PassToCellEditor(UINT command)
{
    if (!m_CellEdit.IsEditing() || (command != ID_COPY && command != ID_PASTE)) return false;
    if (command == ID_COPY)
        m_CellEdit.Copy();
    else
        m_CellEdit.Paste();
    return true;
}

ErrorCode GTableView::CopyCells()
{
    const CWaitCursor wait;
    CString text;
    GLOG_TRY(GetModel()->CopyViewText(text));
    CopyTextToClipboard(text);
    return 0;
}

ErrorCode GTableView::PasteCell()
{
    if (!Clipboard::HasText()) return 0;
    bool stored = false;
    GLOG_TRY(ShowsStoredCells(stored));
    if (stored) GLOG_TRY(StoreCellText(GetCurrentPositions(), GetPastedText(), stored));
    if (!stored) MessageBeep(MB_ICONEXCLAMATION);
    return 0;
}
