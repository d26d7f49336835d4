#include "Packages/Tabrix/Table/command_rules.h"

#include "Packages/Blddef/blddef.h"
#include "Packages/Tabrix/Shell/main_frame.h"

static const GBlddef_Definition* DefinitionOf(const GZview_View& model)
{
    return dynamic_cast<const GBlddef_Definition*>(model.GetLinkedDefinition());
}
static bool HasSourceFields(const GZview_View& model)
{
    return DefinitionOf(model) && DefinitionOf(model)->GetSourceFieldCount() > 0;
}

bool IsExtractDefinition(const GZview_View& model, int32_t)
{
    return DefinitionOf(model) && DefinitionOf(model)->IsExtract();
}
bool HasExtractFields(const GZview_View& model, int32_t dimension)
{
    return IsExtractDefinition(model, dimension) && HasSourceFields(model);
}
bool HasNumericSource(const GZview_View& model, int32_t)
{
    return DefinitionOf(model) && DefinitionOf(model)->HasNumericSourceField();
}
bool CanBand(const GZview_View& model, int32_t dimension)
{
    return IsExtractDefinition(model, dimension) && HasNumericSource(model, dimension);
}
bool CanShowQuery(const GZview_View& model, int32_t)
{
    const GBlddef_Definition* const definition = DefinitionOf(model);
    return definition &&
           (definition->IsExtract() || (!definition->input.driver.IsEmpty() && !definition->input.path.empty()));
}
bool CanBuild(const GZview_View& model, int32_t)
{
    const GBlddef_Definition* const definition = DefinitionOf(model);
    if (!definition) return false;
    const GTabrixView* const active = GMainFrame::Get()->GetActiveView();
    if (!definition->IsExtract() && active && active->GetKind() == GTabrixView_Kind::Query) return false;
    GBlddef_Status status;
    if (const ErrorCode code = definition->Validate(status)) throw code;
    return status == GBlddef_Status::Complete;
}
