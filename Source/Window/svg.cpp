#include "Window/svg.h"

#include "Window/window_p.h"

namespace {

QString Number(double value)
{
    return QString::number(std::round(value * 100) / 100, 'g', 10);
}

QString Attribute(const char* name, const QString& value)
{
    return u' ' + QLatin1String(name) + QStringLiteral("=\"") + value.toHtmlEscaped() + u'"';
}

QString Attribute(const char* name, double value)
{
    return Attribute(name, Number(value));
}

QString Place(const CRect& rect)
{
    return Attribute("x", rect.left) + Attribute("y", rect.top) + Attribute("width", rect.Width()) +
           Attribute("height", rect.Height());
}

QString Outline(const QPainterPath& path)
{
    static const QString Signs[] = {QStringLiteral("M"), QStringLiteral("L"), QStringLiteral("C"), QStringLiteral(" ")};
    QString data;
    QPointF start;
    for (int i = 0; i < path.elementCount(); ++i) {
        const QPainterPath::Element element = path.elementAt(i);
        const bool isLast = i + 1 == path.elementCount() || path.elementAt(i + 1).isMoveTo();
        if (element.isMoveTo()) start = element;
        data += Signs[element.type] + Number(element.x) + u' ' + Number(element.y);
        if (isLast && QPointF(element) == start) data += u'Z';
    }
    return Attribute("d", data);
}

// XML has no way to write control characters.
QString Printable(std::string_view text)
{
    return ToQt(text).removeIf([](QChar c) { return c < u' '; });
}

struct CSvgContext : CVectorContext
{
    using CVectorContext::CVectorContext;

    void FillPath(const QPainterPath& path, COLORREF color) override
    {
        Add("path", Outline(path) + Attribute("fill", ToQColor(color).name()));
    }

    void StrokePath(const QPainterPath& path, const QPen& pen) override
    {
        QString attributes = Outline(path) + Attribute("fill", QStringLiteral("none")) +
                             Attribute("stroke", pen.color().name()) + Attribute("stroke-width", pen.widthF());
        if (pen.joinStyle() == Qt::RoundJoin) attributes += Attribute("stroke-linejoin", QStringLiteral("round"));
        QStringList dashes;
        for (const double length : pen.dashPattern())
            dashes.append(Number(length * pen.widthF()));
        if (!dashes.isEmpty()) attributes += Attribute("stroke-dasharray", dashes.join(u' '));
        Add("path", attributes);
    }

    void Letters(const QTransform& place, std::string_view text) override
    {
        const QString family =
            u'\'' + Printable(FromQt(Face().font.family())).remove(u'\'') + QStringLiteral("', sans-serif");
        QString attributes = Attribute("x", place.dx()) + Attribute("y", place.dy()) +
                             Attribute("font-family", family) + Attribute("font-size", Square()) +
                             Attribute("fill", ToQColor(now.textColor).name());
        if (now.font.weight >= FW_BOLD) attributes += Attribute("font-weight", QStringLiteral("bold"));
        if (now.font.italic) attributes += Attribute("font-style", QStringLiteral("italic"));
        if (now.font.escapement)
            attributes += Attribute(
                "transform", QStringLiteral("rotate(%1 %2 %3)")
                                 .arg(Number(-now.font.escapement / 10.0), Number(place.dx()), Number(place.dy())));
        Add("text", attributes, Printable(text));
    }

    void Image(const CRect& target, const CBitmap::Pixels& source) override
    {
        QBuffer png;
        const_cast<CBitmap::Pixels&>(source).Header(source.seeThrough).save(&png, "PNG");
        Add("image",
            Place(target) + Attribute("preserveAspectRatio", QStringLiteral("none")) +
                Attribute("href", QStringLiteral("data:image/png;base64,") + QLatin1String(png.data().toBase64())));
    }

    void Add(const char* name, const QString& attributes, const QString& content = {})
    {
        if (now.clip.IsRectEmpty()) return;
        if (now.clip != clip) ChangeClip();
        const QLatin1String tag(name);
        body += u'<' + tag + attributes;
        body += content.isEmpty() ? QStringLiteral("/>\n")
                                  : u'>' + content.toHtmlEscaped() + QStringLiteral("</") + tag + QStringLiteral(">\n");
    }

    // Elements that follow each other within one clip share a group.
    void ChangeClip()
    {
        body += EndOfGroup();
        clip = now.clip;
        if (clip == bounds) return;
        body += QStringLiteral("<clipPath id=\"c%1\"><rect%2/></clipPath>\n<g clip-path=\"url(#c%1)\">\n")
                    .arg(QString::number(++clips), Place(clip));
    }

    QString EndOfGroup() const { return clip == bounds ? QString() : QStringLiteral("</g>\n"); }

    QString body;
    CRect clip = bounds; // of the group that is open
    int clips = 0;
};

} // namespace

CSvgDC::CSvgDC(CSize size, int unitsPerInch)
    : CDC(std::make_unique<CSvgContext>(CRect{0, 0, size.cx, size.cy}, unitsPerInch))
{
}

std::string CSvgDC::GetDocument() const
{
    const auto& svg = static_cast<const CSvgContext&>(*m_impl);
    const int width = svg.bounds.Width(), height = svg.bounds.Height();
    const QString head = QStringLiteral("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
                                        "<svg xmlns=\"http://www.w3.org/2000/svg\" xml:space=\"preserve\"") +
                         Attribute("width", width * 96.0 / svg.units) + Attribute("height", height * 96.0 / svg.units) +
                         Attribute("viewBox", QStringLiteral("0 0 %1 %2").arg(width).arg(height)) +
                         QStringLiteral(" fill-rule=\"evenodd\">\n");
    return QString(head + svg.body + svg.EndOfGroup() + QStringLiteral("</svg>\n")).toStdString();
}
