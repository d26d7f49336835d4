#include "Packages/Tabrix/grid_geometry.h"

#include "Packages/Tabrix/fonts.h"

int32_t GGridGeometry::GetLineHeight()
{
    static const int32_t height = [] {
        CBitmap picture(1, 1);
        CDC dc(picture);
        dc.SelectObject(TableFonts::List);
        const TextMetrics metrics = dc.GetTextMetrics();
        return metrics.height + metrics.externalLeading;
    }();
    return height;
}

GGridGeometry::GGridGeometry(const GZview_View& model, const CRect& clientRect)
    : client(clientRect),
      rowHeight(GetRowHeight()),
      columnWidth(std::max(1, model.GetRowLabelWidth())),
      m_layout(model.GetLayout())
{
    headerHeight = (model.GetColumnDimensionCount() + 2) * rowHeight;
    const auto edges = [&](const std::vector<int32_t>& dimensions, int32_t GZview_Dimension::*width) {
        std::vector<int32_t> sums{0};
        for (const int32_t dimension : dimensions)
            sums.push_back(sums.back() + m_layout.Dimension(dimension).*width);
        return sums;
    };
    labelEdges = edges(m_layout.aRowDimensions, &GZview_Dimension::nLabelWidth);
    layerEdges = edges(m_layout.aLayerDimensions, &GZview_Dimension::nButtonWidth);
    headerWidth = labelEdges.back() > 0 ? labelEdges.back() : columnWidth;
}

// ---- labels and cells ----------------------------------------------------------------------------------------------

GGridLines GGridGeometry::GetLines(GZview_Position place) const
{
    const GZview_Layout& of = m_layout;
    if (place == GZview_Position::Row)
        return {.count = of.nGridRows,
                .current = of.nCurrentRow,
                .first = of.nFirstRow,
                .visible = of.nVisibleRows,
                .page = of.nPageRows,
                .begin = headerHeight,
                .end = client.bottom,
                .size = rowHeight};
    return {.count = of.nGridColumns,
            .current = of.nCurrentColumn,
            .first = of.nFirstColumn,
            .visible = of.nVisibleColumns,
            .page = of.nPageColumns,
            .begin = headerWidth,
            .end = client.right,
            .size = columnWidth};
}

int32_t GGridGeometry::GetStep(GZview_Position place, int32_t slot) const
{
    const std::vector<int32_t>& dimensions = m_layout.List(place);
    int64_t step = 1;
    for (size_t i = static_cast<size_t>(slot + 1); i < dimensions.size(); ++i)
        step = std::min<int64_t>(step * std::max(1, m_layout.Dimension(dimensions[i]).GetPositionCount()), INT32_MAX);
    return static_cast<int32_t>(step);
}

std::vector<GGridGeometry::Group> GGridGeometry::GetGroups(GZview_Position place, int32_t slot) const
{
    const GGridLines lines = GetLines(place);
    const int32_t last = lines.first + std::max(1, lines.visible) - 1;
    const int32_t count = m_layout.Dimension(m_layout.List(place)[static_cast<size_t>(slot)]).GetPositionCount();
    const int32_t step = GetStep(place, slot);

    // A position of an outer dimension can span millions of rows: far away is far enough.
    const auto edge = [&](int64_t line) {
        constexpr int64_t Far = 1'000'000;
        return lines.begin + static_cast<int32_t>(std::clamp((line - lines.first) * lines.size, -Far, Far));
    };
    std::vector<Group> groups;
    for (int32_t group = lines.first / step; group <= last / step; ++group) {
        const int64_t begin = int64_t{group} * step;
        groups.push_back({GZview_PositionIndex(count > 0 ? group % count : -1), edge(begin), edge(begin + step)});
    }
    return groups;
}

CRect GGridGeometry::GetCellRect(int32_t row, int32_t column) const
{
    const int32_t left = headerWidth + column * columnWidth, top = headerHeight + row * rowHeight;
    return {left + 1, top + 1, left + columnWidth, top + rowHeight};
}

CRect GGridGeometry::GetLabelRect(GZview_Position place, int32_t slot, const Group& group) const
{
    CRect rect = GetStripRect(place, slot);
    if (place == GZview_Position::Row)
        return {rect.left + 1, std::max(group.begin, rect.top) + 1, rect.right, std::min(group.end, client.bottom)};
    // The text of the last column stands where it will be once the whole column is in sight.
    const int32_t right = IsInnermost(place, slot) ? group.end : std::min(group.end, client.right);
    return {std::max(group.begin, rect.left) + 1, rect.top + 1, right, rect.bottom};
}

CRect GGridGeometry::GetNameRect(GZview_Position place, int32_t slot) const
{
    const auto i = static_cast<size_t>(slot);
    const int32_t top = (slot + 1) * rowHeight;
    if (place == GZview_Position::Column) return {2, top + 2, headerWidth - 1, top + rowHeight - 1};
    if (place == GZview_Position::Layer) return {layerEdges[i] + 2, 1, layerEdges[i + 1] - 1, rowHeight - 1};
    return {labelEdges[i] + 2, headerHeight - rowHeight + 2, labelEdges[i + 1] - 1, headerHeight - 1};
}

CRect GGridGeometry::GetStripRect(GZview_Position place, int32_t slot) const
{
    const auto i = static_cast<size_t>(slot);
    if (place == GZview_Position::Row) {
        if (i + 1 >= labelEdges.size()) return {0, headerHeight, columnWidth, client.bottom};
        return {labelEdges[i], headerHeight, labelEdges[i + 1], client.bottom};
    }
    const int32_t top = (slot + 1) * rowHeight;
    return {headerWidth, top, client.right,
            IsInnermost(GZview_Position::Column, slot) ? headerHeight : top + rowHeight};
}

void GGridGeometry::CountVisible(GZview_Layout& layout) const
{
    const int32_t width = client.right - headerWidth, height = client.bottom - headerHeight;
    layout.nPageColumns = std::max(0, width / columnWidth);
    layout.nPageRows = std::max(0, height / rowHeight);
    const int32_t partColumn = width > 0 && width % columnWidth != 0;
    const int32_t partRow = height <= 0 || height % rowHeight != 0; // lower than the header: one row, partly visible
    const int32_t columnsLeft = std::max(0, layout.nGridColumns - layout.nFirstColumn);
    const int32_t rowsLeft = std::max(0, layout.nGridRows - layout.nFirstRow);
    layout.nWholeColumns = std::min(layout.nPageColumns, columnsLeft);
    layout.nWholeRows = std::min(layout.nPageRows, rowsLeft);
    layout.nVisibleColumns = std::min(layout.nPageColumns + partColumn, columnsLeft);
    layout.nVisibleRows = std::min(layout.nPageRows + partRow, rowsLeft);
}

// ---- what lies under a point ---------------------------------------------------------------------------------------

GGridHit GGridGeometry::HitTest(CPoint point, int32_t margin) const
{
    GGridHit hit;
    const auto [x, y] = point;
    if (x < 0 || y < 0 || x > client.right || y > client.bottom) return hit;
    const auto rows = static_cast<int32_t>(m_layout.aRowDimensions.size());
    const auto columns = static_cast<int32_t>(m_layout.aColumnDimensions.size());

    // The first line between two slots that is not left of the point, and whether the point is on it.
    const auto findSlot = [&, px = x](const std::vector<int32_t>& edges, bool strictly) {
        for (size_t i = 0; i < edges.size(); ++i) {
            const int32_t line = edges[i] + margin;
            if (strictly ? px >= line : px > line) continue;
            hit.flags = i > 0 && line - px > 2 * margin ? GGridHit::On : GGridHit::Between;
            hit.slot = static_cast<int32_t>(i) - (hit.flags == GGridHit::On ? 1 : 0);
            return true;
        }
        return false;
    };

    if (y <= rowHeight) {
        hit.area = GGridHit::LayerBar;
        if (!findSlot(layerEdges, true)) { // behind the last box there is room for another
            hit.flags = GGridHit::On;
            hit.rect = {layerEdges.back(), 0, layerEdges.back() + 115, rowHeight};
            return hit;
        }
        const int32_t left = layerEdges[static_cast<size_t>(hit.slot)];
        const bool on = hit.flags & GGridHit::On;
        hit.rect = {left, 0, on ? layerEdges[static_cast<size_t>(hit.slot) + 1] : left, rowHeight};
        return hit;
    }

    if (x < headerWidth + margin && y > headerHeight - rowHeight) {
        hit.area = GGridHit::RowHeaders;
        if (y > headerHeight) hit.row = (y - headerHeight) / rowHeight;
        if (rows == 0) {
            hit.slot = 0;
            hit.flags = GGridHit::On;
            hit.rect = {0, headerHeight, columnWidth, client.bottom};
        } else if (findSlot(labelEdges, false)) {
            const int32_t left = labelEdges[static_cast<size_t>(hit.slot)];
            const bool on = hit.flags & GGridHit::On;
            hit.rect = {left, headerHeight, on ? labelEdges[static_cast<size_t>(hit.slot) + 1] : left, client.bottom};
        }
        return hit;
    }

    if (columns > 0 ? y <= headerHeight + margin : y < headerHeight) {
        hit.area = GGridHit::ColumnHeaders;
        if (x >= headerWidth) hit.column = (x - headerWidth) / columnWidth;
        if (columns == 0) {
            hit.slot = 0;
            hit.flags = GGridHit::On;
            hit.rect = {headerWidth, rowHeight, client.right, headerHeight};
            return hit;
        }
        hit.slot = std::min(y / rowHeight, columns) - 1;
        const int32_t top = (hit.slot + 1) * rowHeight;
        const int32_t end =
            IsInnermost(GZview_Position::Column, hit.slot) ? headerHeight : top + rowHeight; // of the labels
        const int32_t bottom = x < headerWidth ? top + rowHeight : end; // of what is under the point
        if (y < top + margin || y > bottom - margin) {
            const int32_t line = y < top + margin ? top : end;
            if (line == end) ++hit.slot;
            hit.flags = GGridHit::Between;
            hit.rect = {headerWidth, line, client.right, line};
        } else {
            hit.flags = GGridHit::On;
            hit.rect = {headerWidth, top, client.right, end};
        }
        return hit;
    }

    if (x > headerWidth && y > headerHeight) {
        hit.area = GGridHit::Cells;
        hit.row = (y - headerHeight) / rowHeight;
        hit.column = (x - headerWidth) / columnWidth;
        hit.slot = 0;
        hit.flags = GGridHit::On;
        hit.rect = {headerWidth, headerHeight, client.right, client.bottom};
    }
    return hit;
}
