#pragma once

#include "Platform/Base/text.h"

// The forms in which notes are stored: plain text, which may have links in it, or a page of HTML.

// A page with the marker is shown as it is, without the facts that the summary window has around other notes.
bool IsSummaryHtml(const CString& notes);
// With the marker or without.
bool IsHtmlNote(const CString& notes);

// The page with that in its body, and with the marker.
CString MakeHtmlNote(const CString& body);
// The page that shows a plain text as it is; its links stay links.
CString PlainToHtmlNote(const CString& text);
// A page that was edited, as it is stored: with the marker once, or empty when there is nothing in its body.
CString FinishHtmlNote(CString page);
