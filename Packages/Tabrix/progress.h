#pragma once

#include "Include/function.h"
#include "Packages/Status/status.h"

// Runs a job that may take long with its progress in sight. The reporter answers 2 once the user has cancelled.
ErrorCode WithProgress(FunctionRef<ErrorCode(GStatus_Reporter& progress)> job);
