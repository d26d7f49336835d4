#pragma once

#include "Platform/Base/error.h"
#include "Window/frame.h"

class GZview_View;

// The toolbar of the main frame, with the list of the active table's dimensions in place of its sixth button. The list
// shows them in stored order; choosing one makes it current.
class GMainToolBar : public CToolBar
{
public:
    ErrorCode Setup(CFrameWnd& frame);
    void ShowToolTips(); // in the current language
    ErrorCode FillDimensionCombo(const GZview_View& model);
    void ClearDimensionCombo() { m_dimensions.ResetContent(); }
    void EnableDimensionCombo(bool enable) { m_dimensions.EnableWindow(enable); }
    const CMessageMap& Messages() const override;

private:
    void OnDimensionSelected();
    void OnDimensionListClosed();

    CComboBox m_dimensions;
};

// After another window, language or dimension has become current. Without a window the list is emptied.
void UpdateToolbarDimensionCombo(const CWnd* window);
