#include "Packages/Tabrix/progress.h"

#include "Packages/Tabrix/application.h"

ErrorCode WithProgress(FunctionRef<ErrorCode(GStatus_Reporter& progress)> job)
{
    GStatus_Bar& progress = GTabrixApp::Get()->GetProgress();
    GLOG_TRY(progress.Begin(true));
    const ErrorCode code = GLog_Guard([&] { return job(progress); });
    const ErrorCode ended = progress.End();
    return code != 0 ? code : ended;
}
