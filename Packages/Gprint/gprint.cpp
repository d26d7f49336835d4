#include "Packages/Gprint/gprint.h"

#include "Packages/Gprint/fit.h"

static constexpr int32_t MARGIN = GGprint_FromPoints(50);

GGprint_PageLayout::GGprint_PageLayout(CSize page) : m_body{MARGIN, page.cy - MARGIN, page.cx - MARGIN, MARGIN} {}

bool GGprint_PageLayout::PlaceArea(const GGprint_Area& area, Edge edge, const CString& text, bool ruleBelow,
                                   GPrnreg_RegionList& regions)
{
    CPaperDC device{CPrintSetup()};
    device.SelectObject(area.font);
    const std::optional<GGprint_FittedText> fitted = GGprint_FitText(device, text, 0, m_body.Width());
    if (!fitted) return false;
    const int32_t free = m_body.top - m_body.bottom;
    const int32_t needed = fitted->height + fitted->lines * device.GetTextMetrics().externalLeading +
                           (ruleBelow ? GPRNREG_FRAME_PEN.width / 2 : 0);
    if (needed > area.heightRange.Most(free)) return false;

    const int32_t height = std::max(needed, area.heightRange.Least(free));
    CRect strip = m_body;
    if (edge == Edge::Top)
        m_body.top = strip.bottom = strip.top - height;
    else
        m_body.bottom = strip.top = strip.bottom + height;
    regions.Add({.rectangle = strip,
                 .text = fitted->text,
                 .font = area.font,
                 .justification = area.justification,
                 .borders = ruleBelow ? GPrnreg_BottomBorder : 0u});
    return true;
}
