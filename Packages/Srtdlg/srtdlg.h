#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>
#include <span>

class CWnd;

// What items can be sorted by, and the orders that the dialog offers for it.
struct GSrtdlg_Key
{
    CString name;
    bool isText = false; // by the alphabet, or by the numbers in the texts; else just up or down
};

struct GSrtdlg_Choice
{
    int32_t key = 0; // the one selected at first, then the chosen one
    bool descending = false;
    bool asNumbers = false; // of a text key
};

// ERROR_CANCELLED after Cancel, with the choice as it was.
ErrorCode GSrtdlg_Run(const CString& dimensionName, std::span<const GSrtdlg_Key> keys, GSrtdlg_Choice& choice,
                      CWnd* owner = nullptr);
