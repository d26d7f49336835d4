#include "Packages/Tabrix/dimension_list.h"

#include "Packages/Langm/langm.h"
#include "Packages/Tabrix/messages.h"
#include "Resources/resource.h"

GDimensionList::GDimensionList(GZview_View& model, CWnd* owner) : CDialog(IDD_DIMENSION_LIST, owner), m_model(model) {}

const CMessageMap& GDimensionList::Messages() const
{
    static const CMessageMap map{&CDialog::Messages(),
                                 {On::Control(LBN_DBLCLK, IDC_DIMENSION_LIST, &GDimensionList::OnOK)}};
    return map;
}

ErrorCode GDimensionList::Fill(CListBox& list)
{
    for (int32_t dimension = 0; dimension < m_model.GetDimensionCount(); ++dimension) {
        CString name, description, line;
        GLOG_TRY(m_model.GetDimensionName(dimension, name));
        GLOG_TRY(m_model.GetDimensionDescription(dimension, description));
        GLOG_TRY(GLangm_FormatString(IDS_DIMENSION_LINE, line, name, description));
        list.AddString(line);
    }
    return 0;
}

bool GDimensionList::OnInitDialog()
{
    CDialog::OnInitDialog();
    auto& list = Item<CListBox>(IDC_DIMENSION_LIST);
    ReportError(Fill(list));
    list.SetCurSel(std::max(0, m_model.GetCurrentDimension()));
    list.SetFocus();
    return false;
}

void GDimensionList::OnOK()
{
    const int chosen = std::max(0, Item<CListBox>(IDC_DIMENSION_LIST).GetCurSel());
    const ErrorCode code = m_model.SetCurrentDimension(chosen);
    if (code != 0) ShowErrorCode(code);
    EndDialog(code == 0 ? IDOK : IDCANCEL);
}
