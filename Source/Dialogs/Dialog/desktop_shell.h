#pragma once

#include "Platform/Base/shell.h"

// How the lower layers reach a user who sits before a window: boxes in front of it, and the help in the browser. The
// program makes one at its start and hands it to Shell::Use.
class GDialog_Shell : public Shell
{
public:
    void ShowMessage(const CString& text, Kind kind) override;
    Answer Ask(const CString& question, Buttons buttons) override;
    void OpenHelp(uint32_t context) override;
};
