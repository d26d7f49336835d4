#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Reads what stands in a language module: a resource-only Windows module (TRESeng.DLL) with the strings, menus,
// dialogs, toolbars, shortcut keys and pictures of one language. Nothing in such a file is ever run. A module is
// checked whole when it is opened: every offset, length and count. A damaged one is refused then, so what is asked for
// later is either there and sound, or absent (an empty optional).
//
// The structures are plain values in the order of the scripts. Numbers of styles, flags and keys are the usual ones
// of Windows resource scripts (WS_VISIBLE, ES_MULTILINE, VK_F1, …), passed on as they stand.
namespace Resource {

// What a resource is called: a number or a name. Names compare without regard to case; "#7350" is the number 7350.
struct Id
{
    Id(uint32_t wanted) : number(wanted) {}
    Id(std::string_view wanted);
    Id(const char* wanted) : Id(std::string_view(wanted)) {}
    friend bool operator==(const Id&, const Id&) = default;
    friend auto operator<=>(const Id&, const Id&) = default;

    uint32_t number = 0;
    std::string name; // in capitals; empty for a numbered resource
};

struct Control
{
    uint32_t id = 0; // 0xffff or 0xffffffff (both kinds of template) come out as -1 in 32 bits: static texts
    uint32_t style = 0;
    uint32_t extendedStyle = 0;
    uint32_t helpId = 0;
    int x = 0, y = 0, width = 0, height = 0; // dialog units
    std::string windowClass;                 // "BUTTON", "EDIT", "STATIC", "LISTBOX", "SCROLLBAR", "COMBOBOX", or in
                                             // capitals what the script names ("MSCTLS_UPDOWN32", "SYSLISTVIEW32")
    CString text;                            // with "&" before the access key
    uint32_t picture = 0;                    // static pictures: the number of the icon or bitmap, in place of a text
};

// Controls stand in tab order; WS_GROUP begins a group of radio buttons.
struct Dialog
{
    uint32_t style = 0;
    uint32_t extendedStyle = 0;
    uint32_t helpId = 0;
    int x = 0, y = 0, width = 0, height = 0; // dialog units
    CString caption;
    int pointSize = 0; // 0: the template names no font
    CString font;
    std::vector<Control> controls;
};

struct MenuItem
{
    uint32_t id = 0; // the command; 0 for popups and separators
    CString text;    // with "&" before the access key and, behind a tab, the name of the shortcut
    bool separator = false;
    bool popup = false;
    bool grayed = false;
    bool checked = false;
    std::vector<MenuItem> items;
};

struct Accelerator
{
    uint32_t command = 0;
    uint32_t key = 0; // a virtual key (VK_…), or a character when virtualKey is false
    bool virtualKey = false;
    bool shift = false, control = false, alt = false;
};

// The pictures of its buttons stand side by side in the bitmap of the same number.
struct Toolbar
{
    int width = 0, height = 0;      // of one button's picture, in pixels
    std::vector<uint32_t> commands; // 0 for a gap, which has no picture
};

// Rows from top to bottom, each pixel 0xAARRGGBB (not premultiplied).
struct Picture
{
    int width = 0, height = 0;
    int hotX = 0, hotY = 0; // of a cursor
    std::vector<uint32_t> pixels;
};

class Module
{
public:
    // ERROR_FAILED when the file is missing, unreadable or damaged; the log says which.
    static ErrorCode Open(const std::string& path, std::shared_ptr<const Module>& module);
    // The same for the bytes of a file; the name is for the log.
    static ErrorCode Read(std::span<const uint8_t> file, const CString& name, std::shared_ptr<const Module>& module);

    // Where windows take their menus, dialogs and pictures from; none before the language manager has chosen one.
    static std::shared_ptr<const Module> Current();
    static void SetCurrent(std::shared_ptr<const Module> module);

    ~Module();
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;

    // All of these are lent for the life of the module, and null when it has none.
    const CString* String(uint32_t id) const;
    const std::vector<MenuItem>* Menu(const Id& id) const;
    const Dialog* DialogTemplate(const Id& id) const;
    const std::vector<Accelerator>* Accelerators(const Id& id) const;
    const Toolbar* ToolbarTemplate(const Id& id) const;
    const Picture* Bitmap(const Id& id) const;
    const Picture* Cursor(const Id& id) const;
    // Of the sizes that the icon has, the smallest that is not below the one wanted, else the greatest.
    const Picture* Icon(const Id& id, int size = 32) const;

    // What the module has, ascending; for tests and tools.
    std::vector<uint32_t> StringIds() const;
    std::vector<Id> DialogIds() const;
    std::vector<Id> MenuIds() const;

private:
    struct Impl;
    explicit Module(std::unique_ptr<Impl> impl);
    std::unique_ptr<Impl> m_impl;
};

} // namespace Resource
