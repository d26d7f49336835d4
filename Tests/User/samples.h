#pragma once

#include "Platform/Base/path.h"

#include <filesystem>
#include <string>

// Copies a sample table into a folder, or all files of the extract "strikes" or of the "untidy" tables. Tests have
// samples of their own: those that ./run opens save themselves.
inline void CopySample(const std::string& name, const std::string& folder)
{
    std::filesystem::copy(Path::ProgramFolder() + "/../test_samples/" + name, folder);
}
