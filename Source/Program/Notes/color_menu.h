#pragma once

#include "Window/window.h"

// The popup of 17 colours: the automatic one, then 16 fixed ones. Its commands count on from the first.
class GColorMenu
{
public:
    explicit GColorMenu(UINT firstCommand);
    COLORREF GetColor(UINT command) const;
    void SetAutomaticColor(COLORREF color) { m_automatic = color; }
    void SetCurrent(UINT command) { m_current = command; }
    // With a swatch beside each name; the current one is marked.
    CMenu Build() const;

private:
    UINT m_first;
    UINT m_current;
    COLORREF m_automatic;
};
