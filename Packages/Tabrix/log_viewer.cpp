#include "Packages/Tabrix/log_viewer.h"

#include "Packages/Langm/langm.h"
#include "Packages/Nfile/nfile.h"
#include "Platform/Base/path.h"
#include "Resources/resource.h"

static constexpr uint64_t MOST_SHOWN = 64000;

GLogViewerDialog::GLogViewerDialog(CWnd* owner) : CDialog(IDD_TEXT_VIEWER, owner) {}

const CMessageMap& GLogViewerDialog::Messages() const
{
    static const CMessageMap map{&CDialog::Messages(), {On::Control(BN_CLICKED, IDC_HELP, &GLogViewerDialog::OnHelp)}};
    return map;
}

bool GLogViewerDialog::OnInitDialog()
{
    CDialog::OnInitDialog();
    SetWindowText(Path::Shown(Path::Name(m_path)));
    m_result = GLog_Guard([this] { return ShowFile(); });
    return true;
}

ErrorCode GLogViewerDialog::ShowFile()
{
    File file;
    uint32_t length = 0;
    GLOG_TRY(GNfile_OpenRead(m_path, file));
    GLOG_TRY(GNfile_GetLength(file, length));
    std::string text(std::min<uint64_t>(length, MOST_SHOWN), '\0');
    GLOG_TRY(GNfile_ReadAt(file, 0, text.size(), text.data()));
    std::erase(text, '\r');
    auto& edit = Item<CEdit>(IDC_TEXT);
    edit.SetWindowText(text);
    edit.SetReadOnly();
    GetDlgItem(IDC_TEXT_HINT)->EnableWindow(false);
    return ERROR_NONE;
}

void GLogViewerDialog::OnHelp()
{
    Shell::Get().OpenHelp(IDD_TEXT_VIEWER);
}
