#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

// Names of dBase fields: at most ten capitals, digits and underscores, in the character set of DOS.

// Empty for a text without letters and digits.
ErrorCode GDbf_FieldName(const CString& text, CString& name);
// Puts a number, from 1, at the end of a name that another field has.
void GDbf_NumberedName(uint32_t number, CString& name);
