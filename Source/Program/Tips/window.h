#pragma once

#include "Window/window.h"

#include <vector>

// The window of a tip. The mouse passes through it to the window that it belongs to.
class PTips_Window : public CWnd
{
public:
    explicit PTips_Window(CWnd& owner) : m_owner(owner.Guard()) {}
    LRESULT DefWindowProc(UINT message, WPARAM w, LPARAM l) override;

protected:
    virtual void Draw(CDC& dc) = 0;

    CWndPtr m_owner;
};

// A small box with a text, in the client area of its owner.
class PTips_TextWindow : public PTips_Window
{
public:
    using PTips_Window::PTips_Window;
    void Show(const CString& text, CPoint at, bool emphasised);
    static CFont Font(bool emphasised);

protected:
    void Draw(CDC& dc) override;

private:
    std::vector<CString> m_lines;
};

// Whole words, as many a line as fit; a word that is wider than a line is broken.
std::vector<CString> PTips_Wrap(const CDC& dc, const CString& text, int width);
