#pragma once

#include "Platform/Base/text.h"

// Markup that anybody may have written, made fit to stand in the body of a page that a browser shows. Text, its
// formatting, lists, tables, pictures and links stay. Scripts in any form go, and so do frames, forms, comments and
// what belongs to the head of a page. Characters above 127 become references.
CString GHtmlu_MakeHarmless(std::string_view markup);
