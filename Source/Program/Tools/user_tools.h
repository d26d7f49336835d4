#pragma once

#include "Platform/Base/error.h"
#include "Window/window.h"

#include <string>
#include <vector>

class GTabrixView;

// The user's own programs in the Tools menu.

struct UserTool
{
    CString caption;
    std::string program;   // a path, or a name to be found in PATH
    std::string arguments; // as typed, with quotes and tokens
};
using UserTools = std::vector<UserTool>;

inline constexpr int MOST_TOOLS = 10; // that have a command

// From the settings and into them: "Tool1=caption;program;arguments;".
UserTools LoadToolsMenu();
void SaveToolsMenu(const UserTools& tools);
// Into a menu bar that has none yet.
void BuildToolsMenu(const UserTools& tools, const CMenu& menuBar);

// What stands for something of the active window in the arguments. The number is that of its command and its string.
struct ToolToken
{
    UINT id;
    CString description;
    std::string text; // "{TABLE}"
};
std::vector<ToolToken> GetToolTokens();

// At blanks, but not between quotes of either kind, which are taken away. One without a partner is a letter.
std::vector<std::string> SplitToolArguments(std::string_view text);

// Whether the active window, which may be null, has all that the tokens of the tool stand for.
bool CanStartTool(const UserTool& tool, const GTabrixView* window);
// In the folder of its program. The tables that it gets stay in the temporary folder: nobody knows when it is done.
ErrorCode StartTool(const UserTool& tool, GTabrixView* window);
