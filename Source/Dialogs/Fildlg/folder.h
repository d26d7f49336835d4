#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <string>
#include <vector>

// What a file dialog shows of one folder.
struct PFildlg_Entry
{
    std::string name; // as the file system has it
    std::string key;  // for the order in which people expect them
    bool isFolder = false;
    uint64_t size = 0;
    int64_t modified = 0;
};

// The folders in it and the files that match the pattern ("*.qvt"), in no order. Hidden ones are left out unless the
// pattern begins with a ".".
SystemError PFildlg_ReadFolder(const std::string& folder, const std::string& pattern,
                               std::vector<PFildlg_Entry>& entries);

enum class PFildlg_Column
{
    Name,
    Modified,
    Size
};
// Folders stand before files, and equal ones by their names.
bool PFildlg_IsBefore(const PFildlg_Entry& a, const PFildlg_Entry& b, PFildlg_Column column, bool descending);

CString PFildlg_FormatSize(const PFildlg_Entry& entry); // empty for a folder
CString PFildlg_FormatTime(const PFildlg_Entry& entry);

// The entry that a typed beginning stands for, without regard to letter case; null when there is none.
const PFildlg_Entry* PFildlg_FindEntry(const std::vector<PFildlg_Entry>& entries, std::string_view beginning);

// The folders in which files were chosen last, the newest first, kept between starts. Those that are gone are left out.
std::vector<std::string> PFildlg_GetRecentFolders();
void PFildlg_AddRecentFolder(const std::string& folder);
