#include "Packages/Util/util.h"

#include "Packages/Log/log.h"
#include "Packages/Nfile/nfile.h"

#include <unordered_set>

std::string_view GUtil_NextToken(std::string_view& text, char separator)
{
    const size_t end = text.find(separator);
    const std::string_view token = text.substr(0, end);
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    return token;
}

void GUtil_SplitToList(std::string_view text, char separator, std::vector<CString>& pieces)
{
    pieces.clear();
    if (text.empty()) return;
    const bool endsWithSeparator = text.back() == separator;
    while (!text.empty())
        pieces.emplace_back(GUtil_NextToken(text, separator));
    if (endsWithSeparator) pieces.emplace_back();
}

ErrorCode GUtil_ReadFile(const std::string& path, std::string& contents)
{
    return GLog_Guard([&]() -> ErrorCode {
        File file;
        GLOG_TRY(GNfile_OpenRead(path, file));
        uint64_t length = 0;
        if (const SystemError error = file.GetLength(length); error != 0) return GLOG_FAIL(GNfile_ErrnoToCode(error));
        if (length > UINT32_MAX) return GLOG_FAIL(5001);
        std::string bytes(length, '\0');
        if (const ErrorCode code = GNfile_ReadAt(file, 0, bytes.size(), bytes.data()); code != 0)
            return GLOG_FAIL(code == 5013 ? 5025 : code);
        GLOG_TRY(GNfile_Close(file));
        contents = std::move(bytes);
        return 0;
    });
}

ErrorCode GUtil_CheckUnique(std::vector<CString>& target, const std::vector<CString>& names)
{
    std::unordered_set<CString> seen(target.begin(), target.end());
    for (const CString& name : names)
        if (!seen.insert(name).second) return GLOG_FAIL(5700);
    target.insert(target.end(), names.begin(), names.end());
    return 0;
}
