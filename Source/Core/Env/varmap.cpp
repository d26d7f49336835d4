#include "Core/Env/varmap.h"

#include "Platform/Log/log.h"

#include <cstdlib>
#include <unistd.h>
#include <vector>

namespace {

// A list of its own: a callback may change the environment.
std::vector<std::pair<CString, CString>> Variables()
{
    std::vector<std::pair<CString, CString>> variables;
    for (char** entry = environ; entry && *entry; ++entry) {
        const std::string_view text = *entry;
        const size_t equals = text.find('=');
        variables.emplace_back(text.substr(0, equals), equals == text.npos ? "" : text.substr(equals + 1));
    }
    return variables;
}

} // namespace

GEnv_VariableMap::~GEnv_VariableMap()
{
    for (const CString& name : m_setEmpty)
        if (const char* const value = std::getenv(name.c_str()); value && !*value) unsetenv(name.c_str());
}

ErrorCode GEnv_VariableMap::GetCount(uint32_t& count) const
{
    count = static_cast<uint32_t>(Variables().size());
    return 0;
}

ErrorCode GEnv_VariableMap::Lookup(const CString& name, CString& value, bool& found) const
{
    const char* const text = std::getenv(name.c_str());
    found = text != nullptr;
    if (found) value = text;
    return 0;
}

ErrorCode GEnv_VariableMap::SetAt(const CString& name, const CString& value)
{
    if (setenv(name.c_str(), value.c_str(), 1) != 0) return GLOG_FAIL(ERROR_FAILED);
    if (value.IsEmpty()) m_setEmpty.insert(name);
    return 0;
}

ErrorCode GEnv_VariableMap::RemoveKey(const CString& name)
{
    return unsetenv(name.c_str()) == 0 ? 0 : GLOG_FAIL(ERROR_FAILED);
}

ErrorCode GEnv_VariableMap::RemoveAll()
{
    m_setEmpty.clear();
    return 0;
}

ErrorCode GEnv_VariableMap::ForEach(const Callback& callback, bool& stopped) const
{
    stopped = false;
    for (Entry entry : Variables()) {
        GLOG_TRY(callback.Visit(entry, stopped));
        if (stopped) break;
    }
    return 0;
}

ErrorCode GEnv_VariableMap::UpdateEach(const Callback& callback, bool& stopped)
{
    stopped = false;
    for (const Entry& old : Variables()) {
        Entry entry = old;
        GLOG_TRY(callback.Update(entry, stopped));
        if (entry.first != old.first) return GLOG_FAIL(ERROR_KEY_CHANGED);
        if (entry.second != old.second) GLOG_TRY(SetAt(entry.first, entry.second));
        if (stopped) break;
    }
    return 0;
}
