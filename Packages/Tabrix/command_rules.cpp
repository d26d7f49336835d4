#include "Packages/Tabrix/command_rules.h"

#include "Packages/Tabrix/document.h"
#include "Packages/Tabrix/messages.h"
#include "Packages/Tabrix/table_view.h"

void GTabrixView::Enable(CCmdUI& ui, const std::function<CommandRule>& rule)
{
    if (!m_pModel) return ui.Enable(false);
    const ErrorCode code = GLog_Guard([&]() -> ErrorCode {
        ui.Enable(rule(*m_pModel, m_pModel->GetCurrentDimension()));
        return 0;
    });
    if (code != 0) ReportErrorOnce(*this, code);
}

bool IsEditable(const GZview_View& model)
{
    return !model.IsReadOnly() && !Ask<bool>(model, &GZview_View::IsLocked);
}
bool HasItems(const GZview_View& model, int32_t dimension)
{
    return dimension >= 0 && Ask<int32_t>(model, &GZview_View::GetViewItemCount, dimension) > 0;
}
GZview_PositionIndex CurrentPosition(const GZview_View& model, int32_t dimension)
{
    const GZview_Dimension& items = model.GetLayout().Dimension(dimension);
    return items.GetPositionCount() > 0 ? items.nCurrentPosition : GZview_PositionIndex();
}
bool HasPosition(const GZview_View& model, int32_t dimension)
{
    return dimension >= 0 && CurrentPosition(model, dimension) >= 0;
}
bool IsCurrentGroup(const GZview_View& model, int32_t dimension)
{
    return HasPosition(model, dimension) &&
           Ask<bool>(model, &GZview_View::GetItemGroupInfo, dimension, CurrentPosition(model, dimension));
}
bool IsTimeSeries(const GZview_View& model, int32_t dimension)
{
    return Ask<int32_t>(model, &GZview_View::GetDimensionType, dimension) == GFOCAL_TIME_SERIES_DIMENSION;
}

void GTabrixView::OnUpdateDisabled(CCmdUI& ui)
{
    ui.Enable(false);
}
void GTabrixView::OnUpdateNeedsDimension(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) { return model.GetDimensionCount() > 0; });
}
void GTabrixView::OnUpdateNeedsCurrentDimension(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View&, int32_t current) { return current >= 0; });
}
void GTabrixView::OnUpdateNeedsCurrentPosition(CCmdUI& ui)
{
    Enable(ui, HasPosition);
}
void GTabrixView::OnUpdateNeedsItems(CCmdUI& ui)
{
    Enable(ui, HasItems);
}
void GTabrixView::OnUpdateNeedsTimeSeries(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) {
        return Ask<bool>(model, &GZview_View::HasTimeDimension) && HasItems(model, model.GetDimensionCount() - 1);
    });
}
void GTabrixView::OnUpdateNeedsTable(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) { return model.GetTableType() == 0; });
}
void GTabrixView::OnUpdateEditable(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) { return IsEditable(model); });
}
void GTabrixView::OnUpdateEditDimensionNote(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) { return current >= 0 && IsEditable(model); });
}
void GTabrixView::OnUpdateEditItemNote(CCmdUI& ui)
{
    Enable(ui,
           [](const GZview_View& model, int32_t current) { return HasPosition(model, current) && IsEditable(model); });
}
void GTabrixView::OnUpdateRecalculate(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) {
        return model.GetTableType() == 0 && model.GetDimensionCount() > 0 && !model.IsReadOnly();
    });
}
void GTabrixView::OnUpdateSaveView(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) { return !model.IsReadOnly() && model.GetDimensionCount() > 0; });
}
void GTabrixView::OnUpdateTableLanguages(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) { return !model.IsReadOnly(); });
}
void GTabrixView::OnUpdateHasHiddenItems(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return HasItems(model, current) && model.GetLayout().Dimension(current).GetPositionCount() <
                                               Ask<int32_t>(model, &GZview_View::GetViewItemCount, current);
    });
}
void GTabrixView::OnUpdateCanOpenGroup(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return IsCurrentGroup(model, current) &&
               Ask<int32_t>(model, &GZview_View::GetGroupLevel, current) < GZview_View::MostGroupLevels;
    });
}
void GTabrixView::OnUpdateCanCloseGroup(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return HasPosition(model, current) && Ask<int32_t>(model, &GZview_View::GetGroupLevel, current) > 0;
    });
}
void GTabrixView::OnUpdateIsGroupMember(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return HasPosition(model, current) &&
               Ask<bool>(model, &GZview_View::IsGroupMember, current, CurrentPosition(model, current));
    });
}
void GTabrixView::OnUpdateCurrentItemIsGroup(CCmdUI& ui)
{
    Enable(ui, IsCurrentGroup);
}
void GTabrixView::OnUpdateAddField(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return !model.IsReadOnly() && current >= 0 && !IsTimeSeries(model, current);
    });
}
void GTabrixView::OnUpdateHasSelection(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return current >= 0 && !model.GetLayout().Dimension(current).aSelection.empty();
    });
}
void GTabrixView::OnUpdateHideSelected(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t) {
        bool any = false;
        for (const GZview_Dimension& dimension : model.GetLayout().aDimensions) {
            const auto selected = static_cast<int32_t>(dimension.aSelection.size());
            if (selected > 0 && selected == dimension.GetPositionCount()) return false;
            any |= selected > 0;
        }
        return any;
    });
}
void GTabrixView::OnUpdateDeleteGroupDefinition(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return !model.IsReadOnly() && IsCurrentGroup(model, current) &&
               model.GetLayout().Dimension(current).aSelection.size() < 2;
    });
}
void GTabrixView::OnUpdateInsertItem(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) { return !model.IsReadOnly() && current >= 0; });
}
void GTabrixView::OnUpdateItemSummary(CCmdUI& ui)
{
    Enable(ui, [](const GZview_View& model, int32_t current) {
        return current >= 0 && !(IsTimeSeries(model, current) && Ask<bool>(model, &GZview_View::IsPeriodicityChanged));
    });
}
void GTabrixView::OnUpdateNewChart(CCmdUI& ui)
{
    Enable(ui, [&](const GZview_View& model, int32_t) {
        const GZview_Layout& layout = model.GetLayout();
        return GetDocument()->GetKind() <= GTabrixDoc::Kind::Derived && !Ask<bool>(model, &GZview_View::HasNoData) &&
               !model.IsEmpty() && std::ranges::count(layout.apLinkedCharts, nullptr) > 0;
    });
}
