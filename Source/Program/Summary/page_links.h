#pragma once

#include "Window/html.h"

// What a click on a link may do. Notes come with any table, so nothing leaves the window unasked:
//
//     a place in the page, a small HTML or text file     is shown in the window
//     a web or mail address, another document           goes to the desktop, after a question that shows it
//     "…tzv?file,section,key,name"                      the file in the folder that the settings have under that key
//     "…tzv?exec,section,key,argument"                  starts the program that they have there, after a question
//     a program, a script, any other kind of address    is refused
//
// ERROR_CANCELLED when nothing was done, and the user knows.
ErrorCode FollowLink(CHtmlView& page, const std::string& address);
