#include "Platform/Window/window_p.h"

#include <cmath>

using Edges = CDC::Impl::Edges;

// ---- what every target shares --------------------------------------------------------------------------------------

CDC::CDC(std::unique_ptr<Impl> impl) : m_impl(std::move(impl)) {}
CDC::CDC(CBitmap& picture) : CDC(std::make_unique<CImageContext>(picture.GetPixels())) {}
CDC::~CDC() = default;

template <class T>
static T Exchange(T& place, const T& value)
{
    return std::exchange(place, value);
}

CPen CDC::SelectObject(const CPen& pen)
{
    return Exchange(m_impl->now.pen, pen);
}
CBrush CDC::SelectObject(const CBrush& brush)
{
    return Exchange(m_impl->now.brush, brush);
}
CFont CDC::SelectObject(const CFont& font)
{
    return Exchange(m_impl->now.font, font);
}
COLORREF CDC::SetTextColor(COLORREF color)
{
    return Exchange(m_impl->now.textColor, color);
}
COLORREF CDC::SetBkColor(COLORREF color)
{
    return Exchange(m_impl->now.backColor, color);
}
BackgroundMode CDC::SetBkMode(BackgroundMode mode)
{
    return Exchange(m_impl->now.backMode, mode);
}
RasterMode CDC::SetROP2(RasterMode mode)
{
    return Exchange(m_impl->now.rop, mode);
}
unsigned CDC::SetTextAlign(unsigned alignment)
{
    return Exchange(m_impl->now.alignment, alignment);
}
COLORREF CDC::GetTextColor() const
{
    return m_impl->now.textColor;
}
COLORREF CDC::GetBkColor() const
{
    return m_impl->now.backColor;
}
void CDC::SaveDC()
{
    m_impl->saved.push_back(m_impl->now);
}
void CDC::RestoreDC()
{
    if (m_impl->saved.empty()) return;
    m_impl->now = std::move(m_impl->saved.back());
    m_impl->saved.pop_back();
}

void CDC::IntersectClipRect(const CRect& rect)
{
    m_impl->now.clip = m_impl->now.clip & rect;
}
bool CDC::RectVisible(const CRect& rect) const
{
    return !(m_impl->now.clip & rect).IsRectEmpty();
}
int CDC::GetDotsPerInch() const
{
    return m_impl->DotsPerInch();
}

// ---- lines and shapes

CPoint CDC::MoveTo(int x, int y)
{
    return Exchange(m_impl->now.position, CPoint{x, y});
}

void CDC::LineTo(int x, int y)
{
    const CPoint from = MoveTo(x, y), to{x, y};
    const CPen& pen = m_impl->now.pen;
    if (pen.style == PS_NULL) return;
    if (pen.width <= 1) return m_impl->ThinLine(from, to);
    if (from.x == to.x || from.y == to.y) { // exact in every raster mode
        CRect box{std::min(from.x, to.x), std::min(from.y, to.y), std::max(from.x, to.x), std::max(from.y, to.y)};
        if (from.x == to.x)
            box.left -= pen.width / 2, box.right = box.left + pen.width;
        else
            box.top -= pen.width / 2, box.bottom = box.top + pen.width;
        return m_impl->Fill(box, pen.color, m_impl->now.rop);
    }
    QPainterPath path(ToQt(from));
    path.lineTo(ToQt(to));
    m_impl->Path(path, false, Edges::Soft);
}

void CDC::Polygon(std::span<const CPoint> points)
{
    PolyPolygon({&points, 1});
}

void CDC::PolyPolygon(std::span<const std::span<const CPoint>> polygons)
{
    QPainterPath path;
    for (const auto& polygon : polygons) {
        if (polygon.size() < 2) continue;
        path.moveTo(ToQt(polygon[0]));
        for (const CPoint point : polygon.subspan(1))
            path.lineTo(ToQt(point));
        path.closeSubpath();
    }
    m_impl->Path(path, true, Edges::Hard); // neighbours that share an edge leave no seam
}

static QPolygonF ToPolygon(std::span<const CFinePoint> points)
{
    QPolygonF polygon;
    polygon.reserve(static_cast<qsizetype>(points.size()));
    for (const CFinePoint point : points)
        polygon.append({point.x, point.y});
    return polygon;
}

void CDC::FineLine(std::span<const CFinePoint> points)
{
    if (points.size() > 1 && m_impl->now.pen.style != PS_NULL) m_impl->FineLine(ToPolygon(points));
}

void CDC::Impl::FineLine(const QPolygonF& points)
{
    QPainterPath path;
    path.addPolygon(points);
    Path(path, false, Edges::Fine);
}

void CDC::FinePolygon(std::span<const CFinePoint> points)
{
    FinePolyPolygon({&points, 1});
}

void CDC::FinePolyPolygon(std::span<const std::span<const CFinePoint>> polygons)
{
    QPainterPath path;
    for (const auto& polygon : polygons) {
        if (polygon.size() < 2) continue;
        path.addPolygon(ToPolygon(polygon));
        path.closeSubpath();
    }
    m_impl->Path(path, true, Edges::Fine);
}

void CDC::Rectangle(const CRect& rect)
{
    const CPen& pen = m_impl->now.pen;
    const CBrush& brush = m_impl->now.brush;
    if (rect.IsRectEmpty()) return;
    if (pen.width > 1 || (pen.style != PS_SOLID && pen.style != PS_NULL) ||
        (brush.hatch != HS_SOLID && brush.hatch != HS_NULL)) {
        QPainterPath path;
        path.addRect(QRect(rect.left, rect.top, rect.Width() - 1, rect.Height() - 1));
        return m_impl->Path(path, true, Edges::Hard);
    }
    CRect inner = rect;
    if (pen.style == PS_SOLID) {
        const CRect outer = inner;
        inner.DeflateRect(1, 1);
        const RasterMode rop = m_impl->now.rop;
        m_impl->Fill({outer.left, outer.top, outer.right, outer.top + 1}, pen.color, rop);
        if (outer.Height() > 1) m_impl->Fill({outer.left, outer.bottom - 1, outer.right, outer.bottom}, pen.color, rop);
        m_impl->Fill({outer.left, inner.top, outer.left + 1, inner.bottom}, pen.color, rop);
        if (outer.Width() > 1) m_impl->Fill({outer.right - 1, inner.top, outer.right, inner.bottom}, pen.color, rop);
    }
    if (brush.hatch == HS_SOLID) m_impl->Fill(inner, brush.color, m_impl->now.rop);
}

static QRectF Outline(const CRect& rect) // through the middle of the outermost pixels
{
    return QRectF(rect.left, rect.top, rect.Width() - 1, rect.Height() - 1);
}

void CDC::RoundRect(const CRect& rect, int cornerWidth, int cornerHeight)
{
    QPainterPath path;
    path.addRoundedRect(Outline(rect), cornerWidth / 2.0, cornerHeight / 2.0);
    m_impl->Path(path, true, Edges::Soft);
}

void CDC::Ellipse(const CRect& rect)
{
    QPainterPath path;
    path.addEllipse(Outline(rect));
    m_impl->Path(path, true, Edges::Soft);
}

void CDC::FillRect(const CRect& rect, const CBrush& brush)
{
    if (rect.IsRectEmpty() || brush.hatch == HS_NULL) return;
    if (brush.hatch == HS_SOLID) return FillSolidRect(rect, brush.color);
    SaveDC();
    SelectObject(NULL_PEN);
    SelectObject(brush);
    SetROP2(R2_COPYPEN);
    QPainterPath path;
    path.addRect(ToQt(rect));
    m_impl->Path(path, true, Edges::Hard);
    RestoreDC();
}

void CDC::FillSolidRect(const CRect& rect, COLORREF color)
{
    m_impl->Fill(rect, color, R2_COPYPEN);
}

void CDC::FrameRect(const CRect& rect, const CBrush& brush)
{
    FillSolidRect({rect.left, rect.top, rect.right, rect.top + 1}, brush.color);
    FillSolidRect({rect.left, rect.bottom - 1, rect.right, rect.bottom}, brush.color);
    FillSolidRect({rect.left, rect.top, rect.left + 1, rect.bottom}, brush.color);
    FillSolidRect({rect.right - 1, rect.top, rect.right, rect.bottom}, brush.color);
}

void CDC::InvertRect(const CRect& rect)
{
    m_impl->Fill(rect, 0, R2_NOT);
}

void CDC::DrawFocusRect(const CRect& rect)
{
    const auto dot = [&](int x, int y) {
        if ((x + y) % 2 == 0) InvertRect({x, y, x + 1, y + 1});
    };
    for (int x = rect.left; x < rect.right; ++x) {
        dot(x, rect.top);
        if (rect.Height() > 1) dot(x, rect.bottom - 1);
    }
    for (int y = rect.top + 1; y < rect.bottom - 1; ++y) {
        dot(rect.left, y);
        if (rect.Width() > 1) dot(rect.right - 1, y);
    }
}

void CDC::SetPixel(int x, int y, COLORREF color)
{
    FillSolidRect({x, y, x + 1, y + 1}, color);
}

// ---- pictures

void CDC::BitBlt(const CRect& target, const CBitmap& picture, CPoint from, RasterOperation operation)
{
    if (!picture.IsEmpty()) m_impl->Combine(target, picture.GetPixels().get(), from, operation);
}

void CDC::StretchBlt(const CRect& target, const CBitmap& picture)
{
    if (!picture.IsEmpty()) m_impl->Image(target, *picture.GetPixels());
}

void CDC::DrawPicture(CPoint at, const CBitmap& picture)
{
    const CSize size = picture.GetSize();
    StretchBlt({at.x, at.y, at.x + size.cx, at.y + size.cy}, picture);
}

// ---- text

static int Nearest(double place)
{
    return static_cast<int>(std::floor(place + 0.5));
}

void CDC::TextOut(int x, int y, std::string_view text)
{
    if (text.empty()) return;
    const Impl::State& now = m_impl->now;
    const double width = m_impl->Width(text); // on paper with a fraction, or columns of figures would be ragged
    const TextMetrics metrics = m_impl->Metrics();
    double left = 0;
    int ascent = metrics.ascent;
    if ((now.alignment & TA_CENTER) == TA_CENTER)
        left = -(width / 2);
    else if (now.alignment & TA_RIGHT)
        left = -width;
    if ((now.alignment & TA_BASELINE) == TA_BASELINE)
        ascent = 0;
    else if (now.alignment & TA_BOTTOM)
        ascent = -metrics.descent;

    const CPoint at{x, y};
    if (now.font.escapement) { // the point stays where it is, the text turns around it
        const double angle = now.font.escapement * std::acos(-1.0) / 1800;
        const double s = std::sin(angle), c = std::cos(angle);
        return m_impl->Text({at.x + left * c + ascent * s, at.y + ascent * c - left * s}, text);
    }
    if (now.backMode == OPAQUE) {
        const int top = at.y + ascent - metrics.ascent;
        const int begin = Nearest(at.x + left);
        m_impl->Fill({begin, top, begin + m_impl->Measure(text), top + metrics.height}, now.backColor, R2_COPYPEN);
    }
    m_impl->Text(QPointF(at.x + left, at.y + ascent), text);
}

void CDC::ExtTextOut(int x, int y, unsigned options, const CRect& rect, std::string_view text)
{
    if (options & ETO_OPAQUE) FillSolidRect(rect, m_impl->now.backColor);
    const CRect clip = m_impl->now.clip;
    const BackgroundMode mode = m_impl->now.backMode;
    if (options & ETO_CLIPPED) IntersectClipRect(rect);
    if (options & ETO_OPAQUE) m_impl->now.backMode = TRANSPARENT;
    TextOut(x, y, text);
    m_impl->now.clip = clip;
    m_impl->now.backMode = mode;
}

CSize CDC::GetTextExtent(std::string_view text) const
{
    return {m_impl->Measure(text), m_impl->Metrics().height};
}

int CDC::GetFittingLength(std::string_view text, int width) const
{
    int low = 0, high = static_cast<int>(text.size());
    while (low < high) {
        const int middle = (low + high + 1) / 2;
        if (m_impl->Measure(text.substr(0, static_cast<size_t>(middle))) <= width)
            low = middle;
        else
            high = middle - 1;
    }
    return low;
}

TextMetrics CDC::GetTextMetrics() const
{
    return m_impl->Metrics();
}

static std::vector<std::string_view> Lines(const CDC& dc, std::string_view text, int width, unsigned format)
{
    std::vector<std::string_view> lines;
    while (true) {
        const size_t end = format & DT_SINGLELINE ? std::string_view::npos : text.find('\n');
        std::string_view line = text.substr(0, end);
        if (!line.empty() && line.back() == '\r') line.remove_suffix(1);
        while (format & DT_WORDBREAK && dc.GetTextExtent(line).cx > width) {
            auto fits = static_cast<size_t>(std::max(1, dc.GetFittingLength(line, width)));
            if (fits >= line.size()) break;
            const size_t blank = line.rfind(' ', fits);
            if (blank != std::string_view::npos && blank > 0) fits = blank;
            lines.push_back(line.substr(0, fits));
            line.remove_prefix(fits);
            while (!line.empty() && line.front() == ' ')
                line.remove_prefix(1);
        }
        lines.push_back(line);
        if (end == std::string_view::npos) return lines;
        text.remove_prefix(end + 1);
    }
}

int CDC::DrawText(std::string_view text, CRect& rect, unsigned format)
{
    std::string plain(text);
    size_t accessKey = std::string::npos;
    if (!(format & DT_NOPREFIX))
        for (size_t i = 0; (i = plain.find('&', i)) != std::string::npos; ++i) {
            plain.erase(i, 1);
            if (i < plain.size() && plain[i] != '&') accessKey = i;
        }
    const TextMetrics metrics = GetTextMetrics();
    const auto lines = Lines(*this, plain, rect.Width(), format);
    const int height = static_cast<int>(lines.size()) * metrics.height;
    if (format & DT_CALCRECT) {
        int width = 0;
        for (const std::string_view line : lines)
            width = std::max(width, GetTextExtent(line).cx);
        rect.right = rect.left + width;
        rect.bottom = rect.top + height;
        return height;
    }
    SaveDC();
    const bool atRight = format & DT_RIGHT && !(format & DT_CENTER);
    SetTextAlign((atRight ? TA_RIGHT : TA_LEFT) | TA_TOP);
    if (!(format & DT_NOCLIP)) IntersectClipRect(rect);
    int y = rect.top;
    if (format & DT_SINGLELINE && format & DT_VCENTER)
        y += (rect.Height() - height) / 2;
    else if (format & DT_SINGLELINE && format & DT_BOTTOM)
        y = rect.bottom - height;
    for (const std::string_view line : lines) {
        std::string shown(line);
        if (format & DT_END_ELLIPSIS && GetTextExtent(shown).cx > rect.Width()) {
            shown.resize(static_cast<size_t>(GetFittingLength(shown, rect.Width() - GetTextExtent("...").cx)));
            shown += "...";
        }
        const int free = rect.Width() - GetTextExtent(shown).cx;
        const int x = rect.left + (format & DT_CENTER ? free / 2 : atRight ? free : 0);
        TextOut(atRight ? rect.right : x, y, shown);
        const auto begin = static_cast<size_t>(line.data() - plain.data());
        if (accessKey >= begin && accessKey < begin + shown.size()) {
            const int left = x + GetTextExtent(std::string_view(shown).substr(0, accessKey - begin)).cx;
            const int right = left + GetTextExtent(std::string_view(shown).substr(accessKey - begin, 1)).cx;
            FillSolidRect({left, y + metrics.ascent + 1, right, y + metrics.ascent + 2}, GetTextColor());
        }
        y += metrics.height;
    }
    RestoreDC();
    return height;
}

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
