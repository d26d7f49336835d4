#pragma once

#include "Platform/Base/error.h"

class CWnd;

// What the printer dialog offers, and what the user chose there. Printer and paper are in CPrintSetup::Current.
struct GPrnopt_Control
{
    static constexpr int32_t MostPages = 65535;
    static constexpr int32_t MostCopies = 999;

    // Before each job: one copy of all pages, or of the selection where there is one. Collating stays as it was.
    void Offer(bool hasSelection, bool pageRange)
    {
        *this = {.selection = hasSelection, .pageRangeAllowed = pageRange, .collate = collate};
    }
    // ERROR_CANCELLED when nothing is to be printed; a printer that was chosen meanwhile stays.
    ErrorCode RunPrintDialog();

    bool selection = false; // before the dialog: there is one; after it: it alone is printed
    bool pageRangeAllowed = true;
    bool pageRangeSelected = false;
    int32_t firstPage = 1, lastPage = MostPages;
    int32_t copies = 1;
    bool collate = false; // a copy is printed whole before the next
};

// Printer, paper and orientation of what is printed from now on. ERROR_CANCELLED when the user cancels.
ErrorCode GPopdlg_RunSetup(CWnd* owner = nullptr);
