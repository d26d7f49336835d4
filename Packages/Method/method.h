#pragma once

#include "Packages/Lang/lang.h"

// The unit methods of table building, 1 to 8: what a cell of the new table holds.

ErrorCode GMethod_GetName(int32_t method, GLang_ID language, CString& name);
// What the method does with the field of this name.
ErrorCode GMethod_GetDescription(int32_t method, GLang_ID language, const CString& field, CString& description);
ErrorCode GMethod_GetCodeFromName(const CString& name, GLang_ID language, int32_t& method); // 6940 for an unknown name
ErrorCode GMethod_ForEach(FunctionRef<ErrorCode(int32_t method, bool& stop)> callback, bool& stop);
