#include "Packages/Fildlg/fildlg.h"
#include "Packages/Ldcsv/ldcsv.h"
#include "Packages/Tabrix/Commands/table_commands.h"
#include "Packages/Tabrix/Common/messages.h"
#include "Packages/Tabrix/Common/progress.h"
#include "Resources/resource.h"

#include <set>

// Reading the items anew would hide those that the stored view hides.
static ErrorCode ReloadKeepingHidden(GZview_View& view, int32_t dimension)
{
    const GZview_Dimension& items = view.GetLayout().Dimension(dimension);
    const GZview_PositionIndex current = items.nCurrentPosition;
    std::set<int32_t> hidden;
    for (const GZview_ItemEntry& entry : items.aItemOrder)
        if (entry.hidden) hidden.insert(entry.item);
    GLOG_TRY(view.ReloadItems(dimension));
    std::vector<int32_t> shown;
    for (const GZview_ItemEntry& entry : items.aItemOrder)
        if (!hidden.contains(entry.item)) shown.push_back(entry.item);
    GLOG_TRY(view.ShowOnlyItems(dimension, shown));
    return items.aPositionMap.Has(current) ? view.SetCurrentPosition(dimension, current) : 0;
}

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
    GLOG_TRY(view.StoreItemOrder(dimension));
    const ErrorCode loaded = WithProgress([&](GStatus_Reporter& progress) {
        return GLdcsv_LoadItemAttributes(view.GetTable(), dimension, path, &progress);
    });
    GLOG_TRY(ReloadKeepingHidden(view, dimension)); // the rows before a failure stay
    GLOG_TRY(view.ReloadFields(dimension));
    return ExplainError(loaded, IDS_ITEMS_NOT_IMPORTED);
}
