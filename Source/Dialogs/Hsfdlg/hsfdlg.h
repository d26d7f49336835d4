#pragma once

#include "Platform/Base/error.h"

#include <cstdint>

class CWnd;
class GZview_View;

// Lets the user choose which fields of a dimension the view shows. Every language of the table keeps one that can label
// items. ERROR_CANCELLED after Cancel, with nothing changed.
ErrorCode GHsfdlg_Run(int32_t dimension, GZview_View& view, CWnd* owner = nullptr);
