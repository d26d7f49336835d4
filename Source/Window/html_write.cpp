#include "Window/html_p.h"

// ---- texts ---------------------------------------------------------------------------------------------------------

static QString Escape(char32_t c)
{
    if (c == '&') return QStringLiteral("&amp;");
    if (c == '<') return QStringLiteral("&lt;");
    if (c == '>') return QStringLiteral("&gt;");
    if (c == 0xa0) return QStringLiteral("&nbsp;");
    return Cp1252::FromUnicode(c) ? QString::fromUcs4(&c, 1) : QStringLiteral("&#%1;").arg(static_cast<uint>(c));
}

QString EscapeHtmlValue(const QString& value)
{
    QString escaped;
    for (const char32_t c : value.toUcs4())
        escaped += c == '"' ? QStringLiteral("&quot;") : Escape(c);
    return escaped;
}

// Readers drop a blank at the beginning of a line and behind another.
static QString EscapeText(const QString& text, bool& dropsBlank)
{
    QString escaped;
    for (const char32_t c : text.toUcs4()) {
        const bool isBreak = c == QChar::LineSeparator || c == '\n', isBlank = c <= ' ' && !isBreak;
        escaped += isBreak ? QStringLiteral("<BR>") : Escape(!isBlank ? c : dropsBlank ? U'\xa0' : U' ');
        dropsBlank = isBreak || (isBlank && !dropsBlank);
    }
    return escaped;
}

QString EscapeHtmlText(const QString& text)
{
    bool dropsBlank = false;
    return EscapeText(text, dropsBlank);
}

// ---- the document --------------------------------------------------------------------------------------------------

namespace {

QString Attribute(const char* name, const QString& value)
{
    return QStringLiteral(" %1=\"%2\"").arg(QLatin1String(name), value);
}
QString Attribute(const char* name, double number)
{
    return Attribute(name, QString::number(std::lround(number)));
}

QString Alignment(Qt::Alignment alignment, const char* otherwise = nullptr)
{
    const char* const side = alignment & Qt::AlignHCenter   ? "center"
                             : alignment & Qt::AlignRight   ? "right"
                             : alignment & Qt::AlignJustify ? "justify"
                                                            : otherwise;
    return side ? Attribute("ALIGN", side) : QString();
}

QString Picture(const QTextImageFormat& picture)
{
    QString tag = "<IMG" + Attribute("SRC", FromPictureName(picture.name()).replace(u'"', QStringLiteral("&quot;")));
    if (picture.hasProperty(QTextFormat::ImageWidth)) tag += Attribute("WIDTH", picture.width());
    if (picture.hasProperty(QTextFormat::ImageHeight)) tag += Attribute("HEIGHT", picture.height());
    if (picture.hasProperty(QTextFormat::ImageAltText))
        tag += Attribute("ALT", EscapeHtmlValue(picture.stringProperty(QTextFormat::ImageAltText)));
    return tag + u'>';
}

QString FontAttributes(const QTextCharFormat& format, int heading)
{
    QString attributes;
    if (const QStringList faces = format.fontFamilies().toStringList(); !faces.isEmpty())
        attributes += Attribute("FACE", EscapeHtmlValue(faces.join(u',')));
    const auto size = std::ranges::find(CHtmlEdit::FontSizes, qRound(format.fontPointSize()));
    if (size != std::end(CHtmlEdit::FontSizes))
        attributes += Attribute("SIZE", QString::number(size - std::begin(CHtmlEdit::FontSizes) + 1));
    else if (const int larger = format.intProperty(QTextFormat::FontSizeAdjustment); larger && !heading)
        attributes += Attribute("SIZE", larger + 2); // of a heading that has joined another paragraph
    const QColor color = format.foreground().color();
    if (format.hasProperty(QTextFormat::ForegroundBrush) && color != HTML_LINK_COLOR)
        attributes += Attribute("COLOR", color.name());
    return attributes;
}

// The insides of the start tags around letters of that format, the outermost first.
QStringList Elements(const QTextCharFormat& format, int heading)
{
    QStringList tags;
    const bool isLink = !format.anchorHref().isEmpty();
    if (isLink) tags += u'A' + Attribute("HREF", EscapeHtmlValue(format.anchorHref()));
    if (const QString font = FontAttributes(format, heading); !font.isEmpty()) tags += "FONT" + font;
    if (format.hasProperty(QTextFormat::BackgroundBrush))
        tags += "SPAN" + Attribute("STYLE", "background-color:" + format.background().color().name());
    if (format.fontWeight() >= QFont::DemiBold && !heading) tags += "B";
    if (format.fontItalic()) tags += "I";
    if (format.fontUnderline() && !isLink) tags += "U";
    if (format.fontStrikeOut()) tags += "S";
    if (format.verticalAlignment() == QTextCharFormat::AlignSuperScript) tags += "SUP";
    if (format.verticalAlignment() == QTextCharFormat::AlignSubScript) tags += "SUB";
    return tags;
}

QRect GetPlace(const QTextTableCell& cell)
{
    return cell.isValid() ? QRect(cell.column(), cell.row(), cell.columnSpan(), cell.rowSpan()) : QRect();
}

// A line for each row, with tabs between its cells.
QString GetPlainText(const QTextTable& table, const QRect& cells)
{
    QString text;
    for (int row = cells.top(); row <= cells.bottom(); ++row)
        for (int column = cells.left(); column <= cells.right(); ++column) {
            const QTextTableCell cell = table.cellAt(row, column);
            if (cell.isValid() && (GetPlace(cell) & cells).topLeft() == QPoint(column, row)) {
                QTextCursor all = cell.firstCursorPosition();
                all.setPosition(cell.lastCursorPosition().position(), QTextCursor::KeepAnchor);
                text += all.selection().toPlainText().simplified();
            }
            text += column < cells.right() ? u'\t' : u'\n';
        }
    return text;
}

class Writer
{
public:
    QString Write(const QTextDocument& document)
    {
        WriteFrame(document.rootFrame()->begin());
        return m_html;
    }
    QString Write(const QTextTable& table, const QRect& cells)
    {
        WriteTable(table, cells);
        return m_html;
    }

private:
    // What neighbours have in common stays open.
    void ChangeElements(QStringList& open, const QStringList& wanted)
    {
        const auto same = std::ranges::mismatch(open, wanted).in1 - open.begin();
        while (open.size() > same)
            m_html += "</" + open.takeLast().section(u' ', 0, 0) + u'>';
        for (qsizetype i = same; i < wanted.size(); ++i)
            m_html += u'<' + wanted[i] + u'>';
        open = wanted;
    }

    void WriteLetters(const QTextBlock& block, int heading = 0)
    {
        QStringList open;
        bool dropsBlank = true;
        for (auto piece = block.begin(); !piece.atEnd(); ++piece) {
            const QTextCharFormat format = piece.fragment().charFormat();
            ChangeElements(open, Elements(format, heading));
            if (format.isImageFormat()) {
                m_html += Picture(format.toImageFormat()).repeated(piece.fragment().length());
                dropsBlank = false;
            } else {
                m_html += EscapeText(piece.fragment().text(), dropsBlank);
            }
        }
        ChangeElements(open, {});
        if (block.length() == 1) m_html += "&nbsp;";
    }

    void CloseLists(qsizetype depth = 0)
    {
        while (m_lists.size() > depth)
            m_html += IsNumbered(*m_lists.takeLast()) ? "</OL>\r\n" : "</UL>\r\n";
    }
    static bool IsNumbered(const QTextList& list) { return list.format().style() <= QTextListFormat::ListDecimal; }

    void WriteItem(const QTextBlock& block, const QTextList& list)
    {
        while (!m_lists.isEmpty() && m_lists.last() != &list &&
               m_lists.last()->format().indent() >= list.format().indent())
            CloseLists(m_lists.size() - 1);
        if (m_lists.isEmpty() || m_lists.last() != &list) {
            m_lists += &list;
            m_html += IsNumbered(list) ? "<OL>" : "<UL>";
        }
        m_html += "<LI" + Alignment(block.blockFormat().alignment()) + u'>';
        WriteLetters(block);
        m_html += "\r\n";
    }

    // The toolkit knows a P by its margins alone.
    static QString NameOf(const QTextBlockFormat& format)
    {
        if (format.headingLevel()) return QStringLiteral("H%1").arg(format.headingLevel());
        return format.topMargin() + format.bottomMargin() > 0 ? "P" : "DIV";
    }

    void WriteBlock(const QTextBlock& block)
    {
        const QTextBlockFormat format = block.blockFormat();
        const bool isRule = format.hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth);
        if (block.textList()) return WriteItem(block, *block.textList());
        CloseLists();
        if (!isRule || block.length() > 1) {
            m_html += u'<' + NameOf(format) + Alignment(format.alignment()) + u'>';
            WriteLetters(block, format.headingLevel());
            m_html += "</" + NameOf(format) + ">\r\n";
        }
        if (isRule) m_html += "<HR>\r\n";
    }

    void WriteCell(const QTextTableCell& cell, QSize span)
    {
        m_html += "<TD";
        if (span.width() > 1) m_html += Attribute("COLSPAN", span.width());
        if (span.height() > 1) m_html += Attribute("ROWSPAN", span.height());
        m_html += u'>';
        const QTextBlock first = cell.firstCursorPosition().block();
        const QTextBlockFormat format = first.blockFormat();
        const bool isPlainLine = first == cell.lastCursorPosition().block() && !first.textList() &&
                                 NameOf(format) == u"DIV" && Alignment(format.alignment()).isEmpty() &&
                                 !format.hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth);
        isPlainLine ? WriteLetters(first) : WriteFrame(cell.begin());
        m_html += "</TD>";
    }

    void WriteTable(const QTextTable& table, const QRect& cells)
    {
        const QTextTableFormat format = table.format();
        const QTextLength width = format.width();
        CloseLists();
        m_html += "<TABLE";
        // At the left it has the text beside it; without a side, above and below.
        if (format.hasProperty(QTextFormat::BlockAlignment)) m_html += Alignment(format.alignment(), "left");
        m_html += Attribute("BORDER", format.border()) + Attribute("CELLSPACING", format.cellSpacing()) +
                  Attribute("CELLPADDING", format.cellPadding());
        if (width.type() != QTextLength::VariableLength)
            m_html += Attribute("WIDTH", QString::number(std::lround(width.rawValue())) +
                                             (width.type() == QTextLength::PercentageLength ? "%" : ""));
        m_html += ">\r\n";
        for (int row = cells.top(); row <= cells.bottom(); ++row) {
            m_html += "<TR>";
            for (int column = cells.left(); column <= cells.right(); ++column) {
                const QTextTableCell cell = table.cellAt(row, column);
                if (const QRect place = GetPlace(cell) & cells;
                    !place.isEmpty() && place.topLeft() == QPoint(column, row))
                    WriteCell(cell, place.size());
            }
            m_html += "</TR>\r\n";
        }
        m_html += "</TABLE>\r\n";
    }

    // Without the empty paragraphs that the toolkit keeps around a table.
    void WriteFrame(QTextFrame::iterator part)
    {
        for (bool followsTable = false; !part.atEnd();) {
            const QTextFrame* const frame = part.currentFrame();
            const QTextBlock block = part.currentBlock();
            ++part;
            if (const auto* const table = qobject_cast<const QTextTable*>(frame))
                WriteTable(*table, {0, 0, table->columns(), table->rows()});
            else if (frame)
                WriteFrame(frame->begin());
            else if (block.length() > 1 || !(followsTable || (!part.atEnd() && part.currentFrame())) ||
                     block.blockFormat().hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth))
                WriteBlock(block);
            followsTable = frame;
        }
        CloseLists();
    }

    QString m_html;
    QList<const QTextList*> m_lists; // that are open
};

} // namespace

QString WriteHtml(const QTextDocument& document)
{
    const QString html = Writer().Write(document);
    static const QRegularExpression nothing(QStringLiteral("^<(DIV|P|H\\d)[^>]*>&nbsp;</\\w+>\\s*$"));
    return nothing.match(html).hasMatch() ? QString() : html;
}

static const QString OWN_COPY = QStringLiteral("application/x-tabvue-note");

bool IsOwnCopy(const QMimeData& data)
{
    return data.hasFormat(OWN_COPY);
}

// The toolkit's own copy of selected cells writes beyond its memory where some of them are merged.
QMimeData* CopySelection(const QTextCursor& cursor)
{
    const QString characterSet = QStringLiteral("<meta charset=\"utf-8\">");
    auto* const data = new QMimeData;
    data->setData(OWN_COPY, "1");
    if (cursor.hasComplexSelection()) {
        int row = 0, rows = 0, column = 0, columns = 0;
        cursor.selectedTableCells(&row, &rows, &column, &columns);
        data->setText(GetPlainText(*cursor.currentTable(), {column, row, columns, rows}));
        data->setHtml(characterSet + Writer().Write(*cursor.currentTable(), {column, row, columns, rows}));
    } else {
        CHtmlDocument part;
        QTextCursor(&part).insertFragment(cursor.selection());
        data->setText(cursor.selection().toPlainText());
        data->setHtml(characterSet + WriteHtml(part));
    }
    return data;
}
