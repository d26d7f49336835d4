#include "Packages/Tabrix/child_frame.h"

#include "Packages/Tabrix/messages.h"
#include "Packages/Tabrix/table_windows.h"

const CMessageMap& CChildFrame::Messages() const
{
    static const CMessageMap map{&CMDIChildWnd::Messages(), {On::Message(WM_ERASEBKGND, &CChildFrame::OnEraseBkgnd)}};
    return map;
}

void CChildFrame::OnClose()
{
    const CWndPtr alive = Guard();
    bool mayClose = true;
    if (auto* const view = dynamic_cast<GTabrixView*>(GetActiveView()))
        if (const ErrorCode code = ChildFrameCanClose(*view, mayClose)) return (void)ReportError(code);
    if (alive && mayClose) CMDIChildWnd::OnClose();
}
