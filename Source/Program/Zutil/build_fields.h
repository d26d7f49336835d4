#pragma once

#include "Records/Blddef/blddef.h"

// The fields of a definition as the build bar lists them.

struct BuildField
{
    CString name;
    CString text; // what it is shown as
    GBlddef_FieldPlace place;
    bool isNumeric = false;
};

// The source fields and then, unless the definition is an extract's, groupings, user fields and recodes. By their texts
// if the user wants that.
ErrorCode ListBuildFields(const GBlddef_Definition& definition, GLang_ID language, std::vector<BuildField>& fields);
// What the bar calls a field in the language: messages must call it the same.
CString GetShownFieldName(const GBlddef_Definition& definition, GLang_ID language, const CString& name);
// Its place in the list; -1 when it is not there.
int32_t FindBuildField(const std::vector<BuildField>& fields, const CString& name);
// Whether a member of the series of an extract is a sum, mean or count of the source field.
bool FeedsSeries(const GBlddef_Definition& definition, const CString& name);
