#pragma once

#include "Window/frame.h"

// The frame around each window of a table.
class CChildFrame : public CMDIChildWnd
{
public:
    const CMessageMap& Messages() const override;

protected:
    void OnClose() override;

private:
    bool OnEraseBkgnd(CDC&) { return true; } // the view covers it
    void OnGetMinMaxInfo(MINMAXINFO& info);
};
