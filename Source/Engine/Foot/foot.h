#pragma once

#include "Engine/Sval/sval.h"

// A footnote that belongs to no table yet: a mark and a description in several languages, and a number. It is shared,
// never copied.
class GFoot_Footnote : public GSval_OwnTexts<GSval_Value>
{
public:
    ErrorCode GetNumber(int32_t& number) const;
    ErrorCode SetNumber(int32_t number);

private:
    int32_t m_number = 0;
};

ErrorCode GFoot_CreateFootnote(GPtr_SmartPointer<GFoot_Footnote>& footnote);
// The number of any footnote: a free one keeps it apart, for one of a table it is the id.
ErrorCode GFoot_GetNumber(const GSval_Value& footnote, int32_t& number);
