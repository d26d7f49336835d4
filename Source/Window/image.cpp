#include "Window/window_p.h"

#include <cmath>

using Edges = CDC::Impl::Edges;

// ---- pixels --------------------------------------------------------------------------------------------------------

CImageContext::CImageContext(std::shared_ptr<CBitmap::Pixels> target, CWnd* onWindow)
    : Impl(target ? CRect{0, 0, target->width, target->height} : CRect{}), pixels(std::move(target))
{
    StartToolkit();
    if (!pixels) pixels = std::make_shared<CBitmap::Pixels>(0, 0, 1);
    if (onWindow) window = onWindow->Guard();
}

void CImageContext::Fill(const CRect& rect, COLORREF color, RasterMode rop)
{
    const CRect box = rect & now.clip;
    if (box.IsRectEmpty()) return;
    Touch(box);
    const uint32_t pen = ToArgb(color);
    const int s = pixels->scale;
    const size_t width = static_cast<size_t>(box.Width() * s);
    // The raster code minus 1 is a truth table over pen and target: their bits are kept, cleared, set or turned.
    const unsigned table = static_cast<unsigned>(rop) - 1;
    const uint32_t where1 = (table & 2 ? ~pen : 0) | (table & 8 ? pen : 0);
    const uint32_t where0 = (table & 1 ? ~pen : 0) | (table & 4 ? pen : 0);
    for (int y = box.top * s; y < box.bottom * s; ++y) {
        uint32_t* const row = pixels->Row(y) + box.left * s;
        if (rop == R2_COPYPEN)
            std::fill_n(row, width, pen);
        else
            for (size_t x = 0; x < width; ++x)
                row[x] = (row[x] & where1) | (~row[x] & where0) | 0xff000000;
    }
}

// Whether the pen touches the paper so many pixels after the beginning of a line.
static bool IsPenDown(PenStyle style, int64_t step)
{
    static constexpr int Dash[] = {18, 6}, Dot[] = {3, 3}, DashDot[] = {9, 6, 3, 6}, DashDotDot[] = {9, 3, 3, 3, 3, 3};
    static constexpr std::span<const int> Patterns[] = {{}, Dash, Dot, DashDot, DashDotDot, {}};
    constexpr int Period = 24; // of them all
    const std::span<const int> pattern = Patterns[style];
    int64_t left = step % Period;
    for (size_t part = 0; !pattern.empty(); ++part)
        if ((left -= pattern[part % pattern.size()]) < 0) return part % 2 == 0;
    return true;
}

void CImageContext::ThinLine(CPoint from, CPoint to)
{
    const CPen& pen = now.pen;
    const auto fill = [&](CRect box) { Fill(box, pen.color, now.rop); };
    if (pen.style == PS_SOLID) {
        if (from.y == to.y)
            return fill(from.x < to.x ? CRect{from.x, from.y, to.x, from.y + 1}
                                      : CRect{to.x + 1, from.y, from.x + 1, from.y + 1});
        if (from.x == to.x)
            return fill(from.y < to.y ? CRect{from.x, from.y, from.x + 1, to.y}
                                      : CRect{from.x, to.y + 1, from.x + 1, from.y + 1});
        if (now.rop == R2_COPYPEN) {
            QPainterPath path(ToQt(from));
            path.lineTo(ToQt(to));
            return Path(path, false, Edges::Soft);
        }
    }
    // One step for each pixel along the longer side, of which only those beside the clip are taken.
    const int64_t dx = int64_t{to.x} - from.x, dy = int64_t{to.y} - from.y;
    const bool across = std::abs(dx) >= std::abs(dy);
    const int64_t steps = std::abs(across ? dx : dy), start = across ? from.x : from.y;
    const int64_t low = across ? now.clip.left : now.clip.top, high = (across ? now.clip.right : now.clip.bottom) - 1;
    const bool forwards = (across ? dx : dy) > 0;
    const int64_t first = std::max<int64_t>(0, forwards ? low - start : start - high);
    const int64_t last = std::min(steps - 1, forwards ? high - start : start - low);
    for (int64_t step = first; step <= last; ++step) {
        const double share = static_cast<double>(step) / static_cast<double>(steps);
        const int x = Nearest(from.x + share * static_cast<double>(dx));
        const int y = Nearest(from.y + share * static_cast<double>(dy));
        if (IsPenDown(pen.style, step))
            fill({x, y, x + 1, y + 1});
        else if (now.backMode == OPAQUE)
            Fill({x, y, x + 1, y + 1}, now.backColor, now.rop);
    }
}

void CImageContext::Prepare(QPainter& painter) const
{
    const int s = pixels->scale;
    const CRect clip{now.clip.left * s, now.clip.top * s, now.clip.right * s, now.clip.bottom * s};
    painter.setClipRect(ToQt(clip));
    painter.scale(s, s);
}

static Qt::BrushStyle Pattern(HatchStyle hatch)
{
    switch (hatch) {
    case HS_HORIZONTAL:
        return Qt::HorPattern;
    case HS_VERTICAL:
        return Qt::VerPattern;
    case HS_FDIAGONAL:
        return Qt::FDiagPattern;
    case HS_BDIAGONAL:
        return Qt::BDiagPattern;
    case HS_CROSS:
        return Qt::CrossPattern;
    case HS_DIAGCROSS:
        return Qt::DiagCrossPattern;
    case HS_SOLID:
        return Qt::SolidPattern;
    case HS_NULL:
        break;
    }
    return Qt::NoBrush;
}

QPen ToQt(const CPen& pen)
{
    static constexpr Qt::PenStyle Styles[] = {Qt::SolidLine,   Qt::DashLine,       Qt::DotLine,
                                              Qt::DashDotLine, Qt::DashDotDotLine, Qt::NoPen};
    return QPen(ToQColor(pen.color), std::max(1, pen.width), Styles[pen.style], Qt::FlatCap, Qt::MiterJoin);
}

// Fills and outlines a shape as the selected pen and brush want it.
static void DrawShape(QPainter& painter, const QPainterPath& path, const CDC::Impl::State& state, bool filled,
                      Edges edges)
{
    if (filled && state.brush.hatch != HS_NULL) {
        painter.setRenderHint(QPainter::Antialiasing, edges != Edges::Hard);
        if (state.brush.hatch != HS_SOLID && state.backMode == OPAQUE)
            painter.fillPath(path, ToQColor(state.backColor));
        painter.fillPath(path, QBrush(ToQColor(state.brush.color), Pattern(state.brush.hatch)));
    }
    if (state.pen.style == PS_NULL) return;
    painter.setRenderHint(QPainter::Antialiasing, true);
    QPen pen = ToQt(state.pen);
    if (edges == Edges::Fine)
        pen.setJoinStyle(Qt::BevelJoin); // outlines from data have corners of any sharpness
    else
        painter.translate(0.5, 0.5); // a line runs through the middle of its pixels
    painter.strokePath(path, pen);
}

void CImageContext::Path(const QPainterPath& path, bool filled, Edges edges)
{
    const double margin = now.pen.style == PS_NULL ? 1 : now.pen.width * 2 + 1; // pointed corners stick out
    const CRect box = FromQt(path.boundingRect().adjusted(-margin, -margin, margin, margin).toAlignedRect()) & now.clip;
    if (box.IsRectEmpty()) return;
    Touch(box);
    if (now.rop == R2_COPYPEN || edges == Edges::Fine) {
        QImage image = pixels->Header();
        QPainter painter(&image);
        Prepare(painter);
        return DrawShape(painter, path, now, filled, edges);
    }
    // Other raster modes: the shape is drawn aside, without soft edges, and its pixels meet the target one by one.
    CBitmap::Pixels aside(box.Width(), box.Height(), pixels->scale, 0);
    {
        QImage image = aside.Header(true);
        QPainter painter(&image);
        painter.scale(aside.scale, aside.scale);
        painter.translate(-box.left, -box.top);
        if (filled && now.brush.hatch != HS_NULL)
            painter.fillPath(path, QBrush(ToQColor(now.brush.color), Pattern(now.brush.hatch)));
        if (now.pen.style != PS_NULL) {
            painter.translate(0.5, 0.5);
            painter.strokePath(path, ToQt(now.pen));
        }
    }
    const unsigned table = static_cast<unsigned>(now.rop) - 1;
    const int s = pixels->scale;
    for (int y = 0; y < box.Height() * s; ++y) {
        const uint32_t* const shape = aside.Row(y);
        uint32_t* const row = pixels->Row(y + box.top * s) + box.left * s;
        for (int x = 0; x < aside.Stride(); ++x) {
            if (shape[x] >> 24 < 128) continue;
            const uint32_t p = shape[x], d = row[x];
            row[x] = (table & 1 ? ~p & ~d : 0) | (table & 2 ? ~p & d : 0) | (table & 4 ? p & ~d : 0) |
                     (table & 8 ? p & d : 0) | 0xff000000;
        }
    }
}

void CImageContext::Combine(const CRect& target, const CBitmap::Pixels* source, CPoint from, uint32_t operation)
{
    CRect box = target & now.clip;
    if (source) // beyond its edges a picture has nothing to give
        box = box & CRect{target.left - from.x, target.top - from.y, target.left - from.x + source->width,
                          target.top - from.y + source->height};
    if (box.IsRectEmpty()) return;
    Touch(box);
    // Bits 16 to 23 of the operation are its truth table over brush, source and target.
    const uint32_t p = ToArgb(now.brush.color), table = operation >> 16;
    const auto where = [&](unsigned bits) { return (table >> (4 | bits) & 1 ? p : 0) | (table >> bits & 1 ? ~p : 0); };
    const uint32_t both = where(3), sourceOnly = where(2), targetOnly = where(1), neither = where(0);
    const int s = pixels->scale, own = source ? source->scale : 1;
    for (int y = box.top * s; y < box.bottom * s; ++y) {
        uint32_t* const row = pixels->Row(y);
        const uint32_t* const line =
            source ? const_cast<CBitmap::Pixels*>(source)->Row((y - (target.top - from.y) * s) * own / s) : nullptr;
        for (int x = box.left * s; x < box.right * s; ++x) {
            const uint32_t d = row[x], c = line ? line[(x - (target.left - from.x) * s) * own / s] : 0;
            row[x] = (c & d & both) | (c & ~d & sourceOnly) | (~c & d & targetOnly) | (~c & ~d & neither) | 0xff000000;
        }
    }
}

void CImageContext::Image(const CRect& target, const CBitmap::Pixels& source)
{
    Touch(target & now.clip);
    QImage image = pixels->Header();
    QPainter painter(&image);
    Prepare(painter);
    painter.setRenderHint(QPainter::SmoothPixmapTransform,
                          target.Width() * pixels->scale != source.width * source.scale);
    painter.drawImage(ToQt(target), const_cast<CBitmap::Pixels&>(source).Header(source.seeThrough));
}

CFontTable& CImageContext::Font() const
{
    if (!fontTable || !(tableFont == now.font)) {
        tableFont = now.font;
        fontTable = &CFontTable::For(now.font, pixels->scale);
    }
    return *fontTable;
}

double CImageContext::Width(std::string_view text) const
{
    return Font().Width(text);
}

TextMetrics CImageContext::Metrics() const
{
    return Font().Metrics();
}

// The four bytes of a pixel, each with room for a product above it.
static constexpr uint64_t Spread(uint32_t pixel)
{
    return (pixel | static_cast<uint64_t>(pixel) << 24) & 0x00ff00ff00ff00ff;
}

// So much of a colour, from 0 to 255, over what is there.
static uint32_t Blended(uint32_t pixel, uint64_t color, uint32_t cover)
{
    const uint64_t share = cover + (cover >> 7);
    const uint64_t mixed = (Spread(pixel) * (256 - share) + color * share) >> 8 & 0x00ff00ff00ff00ff;
    return static_cast<uint32_t>(mixed | mixed >> 24);
}

void CImageContext::Text(QPointF at, std::string_view text)
{
    const CPoint baseLine{Nearest(at.x()), Nearest(at.y())};
    CFontTable& font = Font();
    const int s = pixels->scale;
    if (now.font.escapement) {
        QImage image = pixels->Header();
        QPainter painter(&image);
        Prepare(painter);
        painter.translate(ToQt(baseLine));
        painter.rotate(-now.font.escapement / 10.0);
        painter.setFont(ToQt(now.font));
        painter.setPen(ToQColor(now.textColor));
        int x = 0;
        for (const char c : text) {
            painter.drawText(x, 0, ToQt(std::string_view(&c, 1)));
            x += font.Width(c);
        }
        Touch(now.clip);
        return;
    }

    const TextMetrics& metrics = font.Metrics();
    const int width = font.Width(text), slack = metrics.height / 2; // slanted letters lean out
    const CRect box = CRect{baseLine.x - slack, baseLine.y - metrics.ascent - 2, baseLine.x + width + slack,
                            baseLine.y + metrics.descent + 2} &
                      now.clip;
    if (box.IsRectEmpty()) return;
    Touch(box);
    const uint64_t color = Spread(ToArgb(now.textColor));
    const int clipLeft = box.left * s, clipRight = box.right * s, clipTop = box.top * s, clipBottom = box.bottom * s;
    constexpr int CacheLine = 64 / sizeof(uint32_t);
    for (int y = clipTop; y < clipBottom; ++y) // large windows do not fit the caches: fetch all rows at once
        for (int left = clipLeft; left < clipRight; left += CacheLine)
            __builtin_prefetch(pixels->Row(y) + left, 1);
    int x = baseLine.x * s;
    for (const char c : text) {
        const CFontTable::Glyph& glyph = font.Get(c);
        const int left = x + glyph.left, top = baseLine.y * s + glyph.top;
        const int first = std::max(left, clipLeft), last = std::min(left + glyph.width, clipRight);
        if (first < last)
            for (int y = std::max(top, clipTop); y < std::min(top + glyph.height, clipBottom); ++y) {
                const uint8_t* const mask = font.Mask(glyph) + (y - top) * glyph.width - left;
                uint32_t* const row = pixels->Row(y);
                for (int i = first; i < last; ++i)
                    if (mask[i]) row[i] = Blended(row[i], color, mask[i]);
            }
        x += font.Width(c) * s;
    }
    const int thick = std::max(1, metrics.height / 16);
    const auto line = [&](int y) { Fill({baseLine.x, y, baseLine.x + width, y + thick}, now.textColor, R2_COPYPEN); };
    if (now.font.underline) line(baseLine.y + 1 + metrics.descent / 4);
    if (now.font.strikeOut) line(baseLine.y - metrics.ascent / 3);
}

COLORREF CImageContext::Pixel(CPoint point) const
{
    return bounds.PtInRect(point) ? FromArgb(pixels->Row(point.y * pixels->scale)[point.x * pixels->scale]) : CLR_NONE;
}
