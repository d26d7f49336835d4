#pragma once

#include "Platform/Base/text.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <vector>

// Drawing: points and rectangles, pens, brushes, fonts and pictures, and the context that draws with them.
//
// All coordinates are logical pixels: a window on a screen of double density keeps its numbers and gets sharper. Text
// is measured in whole pixels on a screen and in finer units on paper, from one table a font, so a measure is a sum.

namespace Resource {
struct Picture;
struct Id;
} // namespace Resource

class CWnd;

// ---- points, sizes, rectangles, colours ------------------------------------------------------------------------

struct CSize
{
    int cx = 0, cy = 0;
    friend bool operator==(const CSize&, const CSize&) = default;
};

struct CPoint
{
    int x = 0, y = 0;
    friend bool operator==(const CPoint&, const CPoint&) = default;
    friend CPoint operator+(CPoint a, CPoint b) { return {a.x + b.x, a.y + b.y}; }
    friend CPoint operator-(CPoint a, CPoint b) { return {a.x - b.x, a.y - b.y}; }
};

// With fractions. Whole numbers lie between pixels: the middle of the first one is (0.5, 0.5).
struct CFinePoint
{
    double x = 0, y = 0;
    friend bool operator==(const CFinePoint&, const CFinePoint&) = default;
};

// Right and bottom are the first pixels outside.
struct CRect
{
    int left = 0, top = 0, right = 0, bottom = 0;

    int Width() const { return right - left; }
    int Height() const { return bottom - top; }
    CSize Size() const { return {Width(), Height()}; }
    CPoint TopLeft() const { return {left, top}; }
    CPoint BottomRight() const { return {right, bottom}; }
    CPoint CenterPoint() const { return {(left + right) / 2, (top + bottom) / 2}; }
    bool IsRectEmpty() const { return right <= left || bottom <= top; }
    bool PtInRect(CPoint point) const
    {
        return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
    }
    void InflateRect(int x, int y) { left -= x, top -= y, right += x, bottom += y; }
    void DeflateRect(int x, int y) { InflateRect(-x, -y); }
    void OffsetRect(int x, int y) { left += x, top += y, right += x, bottom += y; }
    // Left before right, top before bottom.
    void NormalizeRect()
    {
        if (left > right) std::swap(left, right);
        if (top > bottom) std::swap(top, bottom);
    }
    // What both cover; empty (all 0) when they do not meet.
    friend CRect operator&(const CRect& a, const CRect& b)
    {
        const CRect both{std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
                         std::min(a.bottom, b.bottom)};
        return both.IsRectEmpty() ? CRect{} : both;
    }
    // The smallest that holds both; an empty one counts for nothing.
    friend CRect operator|(const CRect& a, const CRect& b)
    {
        if (a.IsRectEmpty()) return b;
        if (b.IsRectEmpty()) return a;
        return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
                std::max(a.bottom, b.bottom)};
    }
    friend bool operator==(const CRect&, const CRect&) = default;
};

using COLORREF = uint32_t; // 0x00BBGGRR
constexpr COLORREF RGB(int red, int green, int blue)
{
    return static_cast<COLORREF>(red & 255) | static_cast<COLORREF>(green & 255) << 8 |
           static_cast<COLORREF>(blue & 255) << 16;
}
constexpr int GetRValue(COLORREF color)
{
    return static_cast<int>(color & 255);
}
constexpr int GetGValue(COLORREF color)
{
    return static_cast<int>(color >> 8 & 255);
}
constexpr int GetBValue(COLORREF color)
{
    return static_cast<int>(color >> 16 & 255);
}
inline constexpr COLORREF CLR_NONE = 0xffffffff;

// The desktop's colours, light or dark as the user has it.
enum SystemColor
{
    COLOR_SCROLLBAR = 0,
    COLOR_WINDOW = 5,
    COLOR_WINDOWTEXT = 8,
    COLOR_APPWORKSPACE = 12,
    COLOR_HIGHLIGHT = 13,
    COLOR_HIGHLIGHTTEXT = 14,
    COLOR_BTNFACE = 15,
    COLOR_BTNSHADOW = 16,
    COLOR_GRAYTEXT = 17,
    COLOR_BTNTEXT = 18,
    COLOR_BTNHIGHLIGHT = 20,
    COLOR_INFOTEXT = 23,
    COLOR_INFOBK = 24
};
COLORREF GetSysColor(SystemColor color);

// ---- what is drawn with ------------------------------------------------------------------------------------------
// All of these are values: copying is cheap, and nothing that a context holds can dangle.

enum PenStyle
{
    PS_SOLID,
    PS_DASH,
    PS_DOT,
    PS_DASHDOT,
    PS_DASHDOTDOT,
    PS_NULL // draws nothing
};

struct CPen
{
    PenStyle style = PS_SOLID;
    int width = 1;
    COLORREF color = 0;
    friend bool operator==(const CPen&, const CPen&) = default;
};

enum HatchStyle
{
    HS_HORIZONTAL,
    HS_VERTICAL,
    HS_FDIAGONAL, // "\"
    HS_BDIAGONAL, // "/"
    HS_CROSS,
    HS_DIAGCROSS,
    HS_SOLID,
    HS_NULL // fills nothing
};

struct CBrush
{
    COLORREF color = RGB(255, 255, 255);
    HatchStyle hatch = HS_SOLID;
    friend bool operator==(const CBrush&, const CBrush&) = default;
};

inline constexpr CPen BLACK_PEN{PS_SOLID, 1, RGB(0, 0, 0)}, WHITE_PEN{PS_SOLID, 1, RGB(255, 255, 255)},
    NULL_PEN{PS_NULL, 1, 0};
inline constexpr CBrush WHITE_BRUSH{RGB(255, 255, 255), HS_SOLID}, LTGRAY_BRUSH{RGB(192, 192, 192), HS_SOLID},
    GRAY_BRUSH{RGB(128, 128, 128), HS_SOLID}, BLACK_BRUSH{RGB(0, 0, 0), HS_SOLID}, NULL_BRUSH{0, HS_NULL};

inline constexpr int FW_NORMAL = 400, FW_BOLD = 700;

struct CFont
{
    // Pixels: below 0 the height of the letters' square, above 0 that of a line. On paper, units of the context.
    int height = -13;
    int weight = FW_NORMAL;
    bool italic = false;
    bool underline = false;
    bool strikeOut = false;
    int escapement = 0; // tenths of a degree against the clock: 900 runs upwards
    CString face;       // empty: the program's own face, whose widths are the same on every machine
    double points = 0;  // above 0 it counts in place of the height, on every target

    friend bool operator==(const CFont&, const CFont&) = default;
    // The font of dialogs and messages.
    static CFont Message();
    // Those on this machine that can be drawn in any size, in the order of their names.
    static std::vector<CString> GetFaces();
};

// A picture in memory. Copies share their pixels.
class CBitmap
{
public:
    CBitmap() = default;
    // White. With a scale of 2 every pixel is kept as 2 × 2.
    CBitmap(int width, int height, int scale = 1);
    explicit CBitmap(const Resource::Picture& picture);

    // From the current language module; empty when it has none of that name.
    static CBitmap Load(const Resource::Id& id);
    static CBitmap LoadIcon(const Resource::Id& id, int size = 32);
    // As the desktop shows them, for lists of files.
    enum Stock
    {
        Folder,
        File,
        Home,
        Disk
    };
    static CBitmap LoadStock(Stock picture, int size = 16);

    bool IsEmpty() const { return !m_pixels; }
    CSize GetSize() const;
    COLORREF GetPixel(int x, int y) const;
    bool SavePng(const std::string& path) const;

    struct Pixels;
    const std::shared_ptr<Pixels>& GetPixels() const { return m_pixels; }

private:
    std::shared_ptr<Pixels> m_pixels;
};

// ---- the context ---------------------------------------------------------------------------------------------------

enum RasterMode // how pens and brushes meet what is there
{
    R2_BLACK = 1,
    R2_NOT = 6,    // inverts what is there, whatever the colour
    R2_XORPEN = 7, // twice is as never
    R2_MASKPEN = 9,
    R2_NOTXORPEN = 10, // twice is as never; black inverts
    R2_COPYPEN = 13,
    R2_MERGEPEN = 15,
    R2_WHITE = 16
};

enum RasterOperation : uint32_t // how a picture meets what is there
{
    SRCCOPY = 0x00CC0020,
    SRCPAINT = 0x00EE0086,
    SRCAND = 0x008800C6,
    SRCINVERT = 0x00660046,
    MERGEPAINT = 0x00BB0226,
    NOTSRCCOPY = 0x00330008,
    PATCOPY = 0x00F00021,
    PATINVERT = 0x005A0049,
    DSTINVERT = 0x00550009,
    BLACKNESS = 0x00000042,
    WHITENESS = 0x00FF0062
};

enum BackgroundMode
{
    TRANSPARENT = 1,
    OPAQUE = 2
};

enum TextAlignment : unsigned // where the point given lies on the text
{
    TA_LEFT = 0,
    TA_RIGHT = 2,
    TA_CENTER = 6,
    TA_TOP = 0,
    TA_BOTTOM = 8,
    TA_BASELINE = 24
};

enum TextOutOptions : unsigned
{
    ETO_OPAQUE = 2, // the rectangle is filled with the background colour first
    ETO_CLIPPED = 4 // nothing is drawn outside the rectangle
};

enum DrawTextFormat : unsigned
{
    DT_LEFT = 0,
    DT_TOP = 0,
    DT_CENTER = 1,
    DT_RIGHT = 2,
    DT_VCENTER = 4, // these two with DT_SINGLELINE only
    DT_BOTTOM = 8,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_NOCLIP = 0x100,
    DT_CALCRECT = 0x400, // draws nothing: only measures
    DT_NOPREFIX = 0x800, // "&" is a letter; without it, the next letter is underlined
    DT_END_ELLIPSIS = 0x8000
};

struct TextMetrics
{
    int height = 0; // of a line: ascent + descent
    int ascent = 0;
    int descent = 0;
    int externalLeading = 0; // what the face wants between two lines
    int averageWidth = 0;
};

// Draws on a window at any time, inside a paint message or not, and on pictures in memory. A line leaves out its last
// point, a filled rectangle its right and bottom edge. What lies outside the target is clipped.
class CDC
{
public:
    explicit CDC(CWnd& window);     // its client area
    explicit CDC(CBitmap& picture); // drawing changes every copy of the picture
    virtual ~CDC();
    CDC(const CDC&) = delete;
    CDC& operator=(const CDC&) = delete;

    // Each answers what was selected before.
    CPen SelectObject(const CPen& pen);
    CBrush SelectObject(const CBrush& brush);
    CFont SelectObject(const CFont& font);
    COLORREF SetTextColor(COLORREF color);
    COLORREF SetBkColor(COLORREF color);
    BackgroundMode SetBkMode(BackgroundMode mode);
    RasterMode SetROP2(RasterMode mode);
    unsigned SetTextAlign(unsigned alignment);
    COLORREF GetTextColor() const;
    COLORREF GetBkColor() const;
    // Everything selected and the clip, kept and brought back. They nest.
    void SaveDC();
    void RestoreDC();

    void IntersectClipRect(const CRect& rect);
    bool RectVisible(const CRect& rect) const;
    int GetDotsPerInch() const; // of logical pixels: 96 on a screen

    CPoint MoveTo(int x, int y);
    void LineTo(int x, int y);
    void MoveTo(CPoint point) { MoveTo(point.x, point.y); }
    void LineTo(CPoint point) { LineTo(point.x, point.y); }
    // Outlined by the pen and filled by the brush, as are rectangles and ellipses.
    void Polygon(std::span<const CPoint> points);
    void PolyPolygon(std::span<const std::span<const CPoint>> polygons); // where two overlap is a hole
    void Rectangle(const CRect& rect);
    void RoundRect(const CRect& rect, int cornerWidth, int cornerHeight);
    void Ellipse(const CRect& rect);
    // With soft edges, whatever the raster mode. Thousands of points are quick, however they jump.
    void FineLine(std::span<const CFinePoint> points);
    void FinePolygon(std::span<const CFinePoint> points); // pen and brush
    void FinePolyPolygon(std::span<const std::span<const CFinePoint>> polygons);

    void FillRect(const CRect& rect, const CBrush& brush);
    void FillSolidRect(const CRect& rect, COLORREF color);
    void FrameRect(const CRect& rect, const CBrush& brush); // one pixel wide
    void InvertRect(const CRect& rect);                     // twice is as never
    void DrawFocusRect(const CRect& rect);                  // dotted; twice is as never
    void SetPixel(int x, int y, COLORREF color);

    void BitBlt(const CRect& target, const CBitmap& picture, CPoint from = {}, RasterOperation operation = SRCCOPY);
    void StretchBlt(const CRect& target, const CBitmap& picture);
    // With the see-through parts that icons, cursors and toolbar pictures have.
    void DrawPicture(CPoint at, const CBitmap& picture);

    void TextOut(int x, int y, std::string_view text);
    void ExtTextOut(int x, int y, unsigned options, const CRect& rect, std::string_view text);
    // Into a rectangle, with line breaks; answers the height of the text. DT_CALCRECT sets right and bottom instead.
    int DrawText(std::string_view text, CRect& rect, unsigned format);
    CSize GetTextExtent(std::string_view text) const;
    // How many of the first characters are not wider than that.
    int GetFittingLength(std::string_view text, int width) const;
    TextMetrics GetTextMetrics() const;

    struct Impl;

protected:
    explicit CDC(std::unique_ptr<Impl> impl);
    std::unique_ptr<Impl> m_impl;
};
