#include "Packages/Fildlg/fildlg.h"
#include "Packages/Ldcsv/ldcsv.h"
#include "Packages/Tabrix/messages.h"
#include "Packages/Tabrix/table_commands.h"
#include "Resources/resource.h"

ErrorCode ImportItems(GTabrixView& window)
{
    GFildlg_OpenDialog dialog;
    dialog.SetOwner(&window);
    GLOG_TRY(dialog.AddFileType(GFnutil_Csv));
    GLOG_TRY(dialog.AddFileType(GFnutil_Text));
    GFildlg_DialogIds ids;
    GLOG_TRY(ids.SetTitleId(IDS_IMPORT_ITEMS_TITLE));
    std::string path;
    GLOG_TRY(dialog.RunWithIds(path, ids));

    const CWaitCursor wait;
    GZview_View& view = *window.GetModel();
    const int32_t dimension = view.GetCurrentDimension();
    const ErrorCode loaded = GLdcsv_LoadItemAttributes(view.GetTable(), dimension, path);
    GLOG_TRY(view.ReloadItems(dimension)); // the rows before a failure stay
    GLOG_TRY(view.ReloadFields(dimension));
    return ExplainError(loaded, IDS_ITEMS_NOT_IMPORTED);
}
