#pragma once

#include "Core/Lang/lang.h"

class CWnd;

// The languages of a table as the dialog changes them.
class GLngdlg_LanguageSet
{
public:
    virtual ~GLngdlg_LanguageSet() = default;
    virtual ErrorCode Add(GLang_ID language) = 0;
    virtual ErrorCode Remove(GLang_ID language) = 0;
    virtual ErrorCode Has(GLang_ID language, bool& has) = 0;
    // At once when the user has confirmed it, and only for a table without one.
    virtual ErrorCode AddFirst(GLang_ID language) = 0;
};

// What the dialog shows and what the user chose.
struct GLngdlg_Settings
{
    enum MissingValues
    {
        None,
        UnwrittenIsZero, // the table keeps missing values, and a cell that was never written is 0
        UnwrittenIsMissing
    };
    MissingValues missingValues = None;
    bool canChooseMissingValues = false;
    bool offersUnwrittenIsZero = true;

    bool readOnlyOutput = false;
    bool canChooseReadOnlyOutput = false;

    GLang_ID firstLanguage = GLANG_NEUTRAL; // neutral: none yet
    bool canChangeLanguages = true;
    bool labelsTakeFirstLanguage = false; // what the user answered when choosing it
};

// 0 after OK, with the settings changed; ERROR_CANCELLED after Cancel, with none changed.
ErrorCode GLngdlg_Run(GLngdlg_Settings& settings, GLngdlg_LanguageSet& languages, CWnd* owner = nullptr);
