#include "Packages/Tabrix/Common/cell_edit.h"

#include "Packages/Prefs/prefs.h"
#include "Packages/Tabrix/Common/fonts.h"
#include "Packages/Tabrix/Common/messages.h"
#include "Packages/Tabrix/Grid/table_view.h"
#include "Resources/resource.h"

// ---- the edit box --------------------------------------------------------------------------------------------------

const CMessageMap& GCellEdit::Messages() const
{
    static const CMessageMap map{&CEdit::Messages(), {On::Message(WM_KEYDOWN, &GCellEdit::OnKeyDown)}};
    return map;
}

ErrorCode GCellEdit::Create(CWnd& parent, const CString& text, int32_t limit, const CRect& rect, const CFont& font,
                            bool selectAll, bool visible, bool arrowsStay)
{
    m_arrowsStay = arrowsStay;
    if (!CEdit::Create(WS_CHILD | (visible ? WS_VISIBLE : 0u) | ES_AUTOHSCROLL, rect, &parent))
        return GLOG_FAIL(ERROR_FAILED);
    SetFont(font);
    SetWindowText(text);
    m_unchanged = selectAll ? GetWindowText() : CString();
    SetLimitText(limit);
    SetSel(selectAll ? 0 : text.GetLength(), selectAll ? -1 : text.GetLength());
    SetFocus();
    return 0;
}

ErrorCode GCellEdit::Finish(bool cancel, bool move, UINT key)
{
    // Storing the text repaints the table, which closes the editor once more.
    if (!IsWindow() || m_finishing) return 0;
    m_finishing = true;
    const CWndPtr alive = Guard();
    const ErrorCode code = GLog_Guard([&] { return Commit(GetWindowText(), cancel, move, key); });
    if (!alive) return code;
    m_closing = true;
    const CWndPtr parent = GetFocus() == this ? GetParent()->Guard() : CWndPtr();
    DestroyWindow();
    m_closing = m_finishing = false;
    if (parent) parent->SetFocus();
    return code == 0 ? code : GLOG_FAIL(code);
}

void GCellEdit::Follow(const CRect& rect)
{
    const bool isInSight = !rect.IsRectEmpty();
    if (isInSight) MoveWindow(rect, false);
    if (isInSight == IsWindowVisible()) return;
    ShowWindow(isInSight ? SW_SHOW : SW_HIDE);
    (isInSight ? this : GetParent())->SetFocus();
}

bool GCellEdit::TakeCommand(UINT command)
{
    if (!IsEditing() || (command != ID_COPY && command != ID_PASTE)) return false;
    if (command == ID_COPY)
        Copy();
    else
        Paste();
    return true;
}

void GCellEdit::OnKeyDown(UINT key, UINT, UINT)
{
    const CWndPtr alive = Guard();
    const bool isArrow = key == VK_LEFT || key == VK_RIGHT;
    if (key == VK_ESCAPE)
        Finish(true, true, key);
    else if (key == VK_TAB || key == VK_RETURN || key == VK_UP || key == VK_DOWN || (isArrow && !m_arrowsStay))
        ShowErrorCode(Finish(false, true, key));
    if (alive && IsWindow()) Default();
}

// ---- over a cell of the grid ---------------------------------------------------------------------------------------

ErrorCode GTableCellEdit::Begin(GTableView& view, const CString& text, std::span<const GZview_PositionIndex> positions,
                                const CRect& rect, bool selectAll, bool visible, bool arrowsStay)
{
    constexpr int32_t Limit = 32;
    GLOG_TRY(Create(view, text, Limit, rect, TableFonts::List, selectAll, visible, arrowsStay));
    m_view = &view;
    m_positions.assign(positions.begin(), positions.end());
    return 0;
}

ErrorCode GTableCellEdit::Commit(const CString& text, bool cancel, bool move, UINT key)
{
    GTableView* const view = std::exchange(m_view, nullptr);
    if (!view || cancel) return 0;
    const bool unchanged = IsUnchanged(text);
    bool stored = unchanged;
    if (!unchanged) GLOG_TRY(view->StoreCellText(m_positions, text, stored));
    if (!stored) {
        MessageBeep(MB_ICONEXCLAMATION);
        return 0;
    }
    const CWndPtr alive = view->Guard();
    if (move) {
        if (key == VK_RETURN) {
            bool down = false;
            GLOG_TRY(GPrefs_GetCursorMovement(down));
            key = down ? VK_DOWN : VK_RIGHT;
        }
        view->SendMessage(WM_KEYDOWN, key);
    }
    if (alive && !unchanged) view->CView::GetDocument()->UpdateAllViews(nullptr, 1);
    return 0;
}
