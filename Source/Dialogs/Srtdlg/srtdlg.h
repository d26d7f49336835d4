#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>
#include <span>

class CWnd;

// What items can be sorted by, and the orders that the dialog offers for it: with neither flag just up and down.
struct GSrtdlg_Key
{
    CString name;
    bool byAlphabet = false;
    bool byNumbers = false; // those in its texts
};

struct GSrtdlg_Choice
{
    int32_t key = 0; // the one selected at first, then the chosen one
    bool descending = false;
    bool asNumbers = false; // by the numbers in the key's texts
};

// ERROR_CANCELLED after Cancel, with the choice as it was.
ErrorCode GSrtdlg_Run(const CString& dimensionName, std::span<const GSrtdlg_Key> keys, GSrtdlg_Choice& choice,
                      CWnd* owner = nullptr);
