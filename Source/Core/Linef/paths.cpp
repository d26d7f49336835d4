#include "Core/Linef/paths.h"

#include "Platform/Base/path.h"

std::string GLinef_ResolvePath(const std::string& holder, const CString& stored)
{
    return stored.IsEmpty() ? std::string() : Path::FromStored(Path::Folder(holder), stored);
}

CString GLinef_StorePath(const std::string& holder, const std::string& path)
{
    if (path.empty()) return {};
    const std::string full = Path::Full(path);
    return Path::ToStored(Path::Folder(full) == Path::Folder(Path::Full(holder)) ? Path::Name(full) : full);
}
