#include "Packages/Tabrix/extract_file.h"

#include "Packages/Fildlg/fildlg.h"
#include "Packages/Langm/langm.h"
#include "Packages/Ldqvx/ldqvx.h"
#include "Packages/Nfile/nfile.h"
#include "Packages/Tabrix/base_view.h"
#include "Packages/Tabrix/document.h"
#include "Packages/Tabrix/progress.h"
#include "Resources/resource.h"

static ErrorCode WriteExtract(const std::string& path, const GBlddef_Definition& definition)
{
    const auto warn = [](const CString& name, bool&) {
        return GLangm_MessageBox(Shell::Kind::Warning, IDS_FIELD_NAME_TWICE, name);
    };
    const GLdqvx_NameConflict conflict = warn;
    return WithProgress([&](GStatus_Reporter& progress) -> ErrorCode {
        GLOG_TRY(progress.DisableCancel(true));
        return GLdqvx_WriteExtract(path, definition, &progress, &conflict);
    });
}

ErrorCode EnsureExtractWritable(GTabrixView& window, GBlddef_Definition& definition)
{
    std::string path = definition.input.extractPath;
    bool canUpdate = false;
    if (!FileExists(path)) return GLOG_FAIL(ERROR_FAILED);
    GLOG_TRY(GNfile_CanUpdateExisting(path, canUpdate));
    if (canUpdate) return 0;

    Shell::Answer answer = Shell::Answer::Cancel;
    GLOG_TRY(GLangm_AskQuestion(Shell::Buttons::OkCancel, answer, IDS_ASK_SAVE_EXTRACT_ELSEWHERE));
    if (answer == Shell::Answer::Cancel) return ERROR_CANCELLED;
    GFildlg_SaveDialog dialog(true);
    GFildlg_DialogIds ids;
    dialog.SetOwner(&window);
    GLOG_TRY(dialog.AddFileType(GFnutil_Extract));
    GLOG_TRY(ids.SetTitleId(IDS_SAVE_EXTRACT_TITLE));
    GLOG_TRY(dialog.RunWithIds(path, ids));
    GLOG_TRY(WriteExtract(path, definition));

    GTabrixDoc& document = *window.GetDocument();
    if (document.GetPathName() == definition.input.extractPath) document.SetPathName(path);
    definition.input.extractPath = path;
    return document.UpdateTitle();
}

ErrorCode RewriteExtract(const GBlddef_Definition& definition)
{
    return WriteExtract(definition.input.extractPath, definition);
}
