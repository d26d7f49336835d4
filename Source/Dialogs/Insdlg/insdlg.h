#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

class CWnd;

// Asks for the code of a new item, and whether it goes before or after the current one. The code comes back as the
// engine wants it, but may be taken. ERROR_CANCELLED after Cancel, with nothing changed.
ErrorCode GInsdlg_Run(const CString& dimensionName, bool& before, CString& code, CWnd* owner = nullptr);
