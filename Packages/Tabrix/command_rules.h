#pragma once

#include "Packages/Zview/zview.h"

// What the rules that enable commands are made of (GTabrixView::Enable). The dimension is the current one; -1: none.

// Ask<bool>(model, &GZview_View::IsLocked) is the answer itself. A failure is thrown, and ends the rule.
template <class T, class Question, class... Arguments>
T Ask(const GZview_View& model, Question question, Arguments... arguments)
{
    T answer{};
    if (const ErrorCode code = (model.*question)(arguments..., answer); code != 0) throw code;
    return answer;
}

bool IsEditable(const GZview_View& model);
bool HasItems(const GZview_View& model, int32_t dimension);
GZview_PositionIndex CurrentPosition(const GZview_View& model, int32_t dimension); // -1: none
bool HasPosition(const GZview_View& model, int32_t dimension);
bool IsCurrentGroup(const GZview_View& model, int32_t dimension);
bool IsTimeSeries(const GZview_View& model, int32_t dimension);
