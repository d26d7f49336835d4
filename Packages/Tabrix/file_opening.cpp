#include "Packages/Tabrix/file_opening.h"

#include "Packages/Fnutil/fnutil.h"
#include "Packages/Langm/langm.h"
#include "Packages/Tabrix/application.h"
#include "Packages/Tabrix/main_frame.h"
#include "Platform/Base/path.h"
#include "Resources/resource.h"

GTabrixView* FindOpenTableWindow(const std::string& path)
{
    GFocal_Handle table = GFOCAL_NO_TABLE;
    bool isOpen = false;
    const GMainFrame* const frame = GMainFrame::Get();
    if (!frame || GFocal_FindOpenTable(Path::Full(path), table, isOpen, GFocal_OpenMode::Any) || !isOpen)
        return nullptr;
    for (const CMDIChildWnd* const child : frame->MDIGetChildren())
        if (auto* const view = dynamic_cast<GTabrixView*>(child->GetActiveView());
            view && view->GetModel() && view->GetModel()->GetTable() == table)
            return view;
    return nullptr;
}

ErrorCode OpenTableDocument(const std::string& path, GTabrixView*& view)
{
    view = nullptr;
    int32_t type = GFnutil_AllFiles;
    GLOG_TRY(GFnutil_GetFileType(path, type));
    if (type != GFnutil_Table && type != GFnutil_DataTable && type != GFnutil_Extract && type != GFnutil_BuildJob)
        return GLangm_ReportMessage(Shell::Kind::Warning, IDS_FILE_TYPE_NOT_USABLE);
    CWinApp* const application = CWinApp::Get();
    const auto* const document = application ? dynamic_cast<GTabrixDoc*>(application->OpenDocumentFile(path)) : nullptr;
    RefreshMenuBar();
    if (!document) return ERROR_CANCELLED;
    view = document->FindTableView();
    return view ? ERROR_NONE : GLOG_FAIL(5000);
}

ErrorCode OpenFileIntoWindow(const std::string& path, GTabrixView*& view)
{
    view = FindOpenTableWindow(path);
    if (!view) return OpenTableDocument(path, view);
    view->GetParentFrame()->ActivateFrame();
    return ERROR_NONE;
}
