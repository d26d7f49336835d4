#pragma once

#include "Window/window.h"

#include <vector>

// Keeps the controls of a dialog in their places while the user makes it larger (templates with WS_THICKFRAME).
//
//     m_layout.Add(*this, IDC_FILES, GDialog_Layout::Width | GDialog_Layout::Height);    // once, as they are
//     m_layout.Apply(*this);                                                             // on WM_SIZE
class GDialog_Layout
{
public:
    enum Follow : unsigned
    {
        X = 1,      // moves with the right edge
        Y = 2,      // moves with the bottom
        Width = 4,  // the right edge of the control does, the left one stays
        Height = 8, // the bottom does, the top stays
        HalfX = 16, // as X and Width, by half: for two that share the room
        HalfWidth = 32
    };

    void Add(const CWnd& dialog, UINT id, unsigned follow);
    void Apply(const CWnd& dialog) const;

private:
    struct Place
    {
        UINT id;
        unsigned follow;
        CRect rect;
    };
    CSize m_size;
    std::vector<Place> m_places;
};
