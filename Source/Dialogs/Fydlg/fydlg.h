#pragma once

#include "Platform/Base/error.h"

#include <cstdint>

class CWnd;

// Asks for the month, 1 to 12, in which the years of a time series begin. ERROR_CANCELLED after Cancel, with the month
// as it was.
ErrorCode GFydlg_Run(int32_t& month, CWnd* owner = nullptr);
