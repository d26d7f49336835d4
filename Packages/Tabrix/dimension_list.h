#pragma once

#include "Packages/Zview/zview.h"
#include "Platform/Window/dialog.h"

// Lists the dimensions of a table with their descriptions. The chosen one becomes current.
class GDimensionList : public CDialog
{
public:
    GDimensionList(GZview_View& model, CWnd* owner);
    const CMessageMap& Messages() const override;

protected:
    bool OnInitDialog() override;
    void OnOK() override;

private:
    ErrorCode Fill(CListBox& list);
    GZview_View& m_model;
};
