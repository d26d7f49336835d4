#include "Packages/Gpctrl/gpctrl.h"
#include "Packages/Tabrix/Printing/printing.h"
#include "Packages/Tabrix/Query/query_view.h"
#include "Packages/Tabrix/Shell/application.h"
#include "Packages/Tabrix/Table/document.h"

// Pages that look like the window, with as many columns as they have room for.
class GQueryPages : public GPgfac_PageFactory
{
public:
    explicit GQueryPages(GQview& view) : m_view(view) {}

    int GetUnitsPerInch() const override { return 96; } // pixels of a screen

    ErrorCode StartJob(const CPrintSetup& setup, GStatus_Reporter&) override
    {
        const CSize page = CPaperDC(setup, GetUnitsPerInch()).GetPageSize();
        m_area = {0, 0, page.cx, page.cy};
        m_columns = m_view.LayOut(m_area, 0).GetColumnCount();
        return 0;
    }
    int32_t GetPageCount() const override
    {
        return std::max(1, (m_view.GetConstraintCount() + m_columns - 1) / m_columns);
    }
    ErrorCode DrawPage(CPaperDC& paper, int32_t page) override
    {
        const int first = (page - 1) * m_columns;
        GQryscn_Screen screen = m_view.LayOut(m_area, first);
        screen.UsePaperColors();
        return m_view.DrawColumns(paper, screen, first, -1);
    }

private:
    GQview& m_view;
    CRect m_area;
    int m_columns = 1;
};

ErrorCode GQview::Print()
{
    GPrnopt_Control& control = GTabrixApp::Get()->GetPrintControl();
    control.Offer(false, true);
    GQueryPages pages(*this);
    return GGpctrl_Print(pages, control, GetDocument()->GetTitle(), GetPathForPdf(*GetModel()));
}
