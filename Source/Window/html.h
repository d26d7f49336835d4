#pragma once

#include "Window/print.h"
#include "Window/window.h"

#include <optional>

// Pages of HTML: shown, printed and edited. They come with the tables of strangers, so all markup is cleaned before the
// toolkit sees it: nothing runs, nothing comes from the network, and no page takes long. See Docs/notes.md.
//
// Addresses are UTF-8, as they stand in the page. Relative ones start at the folder that comes with it.

struct CHtmlAddress
{
    CHtmlAddress(std::string_view address, std::string_view folder);

    std::string scheme; // "http", in small letters; empty for a file and for a place in the same page
    std::string path;   // of a file, in whatever letter case it exists; empty for the others
    std::string place;  // in the page: what follows "#"
};

// Shows a page of its owner's, and the files that links lead to. It follows no link by itself.
class CHtmlView : public CWnd
{
public:
    bool Create(const CRect& rect, CWnd& parent, UINT id);

    std::function<void(const std::string& address)> m_onLink;  // was clicked
    std::function<void(const std::string& address)> m_onHover; // is under the pointer; empty: none any more

    // The own page, shown at first. A later one takes its place, also in the history.
    void SetPage(const CString& html, const std::string& folder);
    void GoToPage();
    // HTML and text, in a regular file that is small enough to be quick.
    static bool CanShowFile(const std::string& path);
    // False when it cannot be shown.
    bool GoToFile(const std::string& path, const std::string& place = {});
    void GoToPlace(const std::string& place);
    std::string GetFolder() const; // of what is shown

    bool CanGoBack() const;
    bool CanGoForward() const;
    void GoBack();
    void GoForward();
    void Reload(); // a file, and the pictures
    void Copy();   // the selection

private:
    friend class CHtmlPages;
    struct Browser;
    Browser* GetBrowser() const;
};

// What a view shows, broken into pages. What is too wide for the paper is made smaller.
class CHtmlPages
{
public:
    CHtmlPages(const CHtmlView& view, const CPaperDC& paper);
    ~CHtmlPages();
    int GetCount() const;
    void Draw(CPaperDC& paper, int page) const; // the first is 1

private:
    struct Impl;
    std::unique_ptr<Impl> m_impl;
};

// Notifications of CHtmlEdit, for On::Control.
enum HtmlEditCode
{
    HN_STATE = 0x700,      // the text, the selection or the focus has changed
    HN_CONTEXTMENU = 0x701 // is asked for: GetMenuPoint
};

// Edits formatted text. Enter begins a paragraph of the same kind, Shift+Enter a line in it; Tab leaves the control.
class CHtmlEdit : public CWnd
{
public:
    enum class Command
    {
        Undo,
        Redo,
        Cut,
        Copy,
        Paste,
        Delete,
        SelectAll,
        Bold,
        Italic,
        Underline,
        AlignLeft,
        AlignCenter,
        AlignRight,
        Normal,
        Heading1,
        Heading2,
        Heading3,
        BulletedList,
        NumberedList,
        InsertRow,
        InsertColumn,
        DeleteRows,
        DeleteColumns,
        MergeCells,
        SplitCell
    };
    // At the caret.
    struct Letters
    {
        CString face;
        int size = 0; // index in FontSizes; -1: none of them
        COLORREF color = 0, background = 0;
    };
    struct Table
    {
        int rows = 2, columns = 2;
        int padding = 1, border = 1, spacing = 1;
        int alignment = 0;              // none, left, centre, right
        std::optional<int> width = 100; // none: as wide as its texts
        bool percent = true;            // else pixels
    };
    static constexpr int FontSizes[] = {8, 10, 12, 14, 18, 24, 36}; // points, of HTML's sizes 1 to 7

    // Hidden at first. It is shown in place of that box, whose turn and access key it has meanwhile.
    bool Create(CWnd& box, UINT id);

    // False, and nothing changes, when the editor could not keep all that the markup says.
    [[nodiscard]] bool SetHtml(const CString& html, const std::string& folder);
    // The contents of a body, small and with nothing but what SetHtml keeps; empty for an empty text.
    CString GetHtml() const;
    // The same of a plain text: its line ends become breaks.
    static CString Escape(std::string_view text);
    bool GetModify() const; // since SetHtml, or SetModify(false)
    void SetModify(bool modified);
    void SetReadOnly(bool readOnly);

    void Run(Command command);
    bool CanRun(Command command) const;
    bool IsOn(Command command) const; // the text at the caret has that format

    // These work on the selection, or on what is typed next.
    Letters GetLetters() const;
    void SetFace(const CString& face);
    void SetSize(int size);
    void SetColor(COLORREF color);
    void SetBackground(COLORREF color);
    // Without a selection the link at the caret gets the address, or the address is inserted as its own text.
    void SetLink(std::string_view address);
    void InsertPicture(std::string_view address);
    bool CanInsertTable() const;
    void InsertTable(const Table& table);

    CPoint GetMenuPoint() const; // on the screen

private:
    struct Editor;
    Editor* GetEditor() const;
};
