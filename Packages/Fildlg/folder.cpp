#include "Packages/Fildlg/folder.h"

#include "Packages/Langm/langm.h"
#include "Packages/Str/str.h"
#include "Platform/Base/file.h"
#include "Platform/Base/path.h"
#include "Platform/Base/settings.h"
#include "Resources/resource.h"

#include <algorithm>
#include <cstdlib>
#include <ctime>
#include <fnmatch.h>
#include <tuple>

SystemError PFildlg_ReadFolder(const std::string& folder, const std::string& pattern,
                               std::vector<PFildlg_Entry>& entries)
{
    entries.clear();
    std::vector<std::string> names;
    if (const SystemError error = ListFolder(folder, names); error != 0) return error;
    for (std::string& name : names) {
        FileStatus status;
        if (name.starts_with('.') || GetFileStatus(Path::Join(folder, name), status) != 0) continue;
        const bool matches =
            pattern == "*.*" || fnmatch(pattern.c_str(), name.c_str(), FNM_NOESCAPE | FNM_CASEFOLD) == 0;
        if (!status.isFolder && !matches) continue;
        const CString text = Path::Shown(name);
        entries.push_back(
            {std::move(name), text, Cp1252::CollationKey(text), status.isFolder, status.size, status.modified});
    }
    return 0;
}

bool PFildlg_IsBefore(const PFildlg_Entry& a, const PFildlg_Entry& b, PFildlg_Column column, bool descending)
{
    if (a.isFolder != b.isFolder) return a.isFolder;
    const PFildlg_Entry& first = descending ? b : a;
    const PFildlg_Entry& second = descending ? a : b;
    if (column == PFildlg_Column::Size && a.size != b.size) return first.size < second.size;
    if (column == PFildlg_Column::Modified && a.modified != b.modified) return first.modified < second.modified;
    return std::tie(first.key, first.name) < std::tie(second.key, second.name);
}

CString PFildlg_FormatSize(const PFildlg_Entry& entry)
{
    if (entry.isFolder) return {};
    CString number, text;
    GStr_FormatNumber(number, static_cast<double>((entry.size + 1023) / 1024), 0, true, true);
    GLangm_FormatString(IDS_FILE_KILOBYTES, text, number);
    return text;
}

CString PFildlg_FormatTime(const PFildlg_Entry& entry)
{
    const std::time_t time = entry.modified;
    std::tm local{};
    localtime_r(&time, &local);
    return CString::Formatted("%04d-%02d-%02d %02d:%02d", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
                              local.tm_hour, local.tm_min);
}

std::string PFildlg_ReadPath(const CString& typed, const std::string& folder)
{
    const std::string path = CString(typed).Trim().ToUtf8();
    const char* const home = std::getenv("HOME");
    if (home && (path == "~" || path.starts_with("~/"))) return Path::Full(home + path.substr(1));
    return Path::Full(Path::Join(folder, path));
}

// ---- recent folders ------------------------------------------------------------------------------------------------

static constexpr size_t MostFolders = 6;

static std::string RecentFile()
{
    return Path::Join(Path::StateFolder(), "folders.ini");
}

std::vector<std::string> PFildlg_GetRecentFolders()
{
    std::vector<std::string> folders;
    for (size_t i = 1; i <= MostFolders; ++i) {
        std::string folder = Settings::Get(RecentFile(), "Recent", std::to_string(i)).Bytes();
        FileStatus status;
        if (!folder.empty() && GetFileStatus(folder, status) == 0 && status.isFolder)
            folders.push_back(std::move(folder));
    }
    return folders;
}

void PFildlg_AddRecentFolder(const std::string& folder)
{
    std::vector<std::string> folders = PFildlg_GetRecentFolders();
    std::erase(folders, folder);
    folders.insert(folders.begin(), folder);
    for (size_t i = 0; i < std::min(folders.size(), MostFolders); ++i)
        Settings::Set(RecentFile(), "Recent", std::to_string(i + 1), folders[i]);
}
