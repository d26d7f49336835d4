#pragma once

#include "Platform/Base/text.h"

// "The Cost of Living in PEI": each word begins with a capital, but for the small words of English inside the text and
// some abbreviations. Words are made of letters and apostrophes.
void ToTitleCase(CString& text);
