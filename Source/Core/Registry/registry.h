#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>

// Reads one key of the system's settings (Settings::FindSystem), where each key is a section:
//
//   [HKEY_LOCAL_MACHINE\Software\Tabrix Zelvo]
//   TZVINI=/srv/tabvue
//   Level=dword:0000002a
class GRegistry_Key
{
public:
    enum class Root
    {
        ClassesRoot,
        CurrentUser,
        LocalMachine,
        Users
    };
    enum class Type
    {
        None = 0,
        String = 1,
        Number = 4
    };

    void Clear();
    void SetRoot(Root root) { m_root = root; }
    // 2 when there is no such key; the old one then stays.
    ErrorCode SetSubKey(const CString& path);
    // 2 when the value is missing. Without a sub-key both do nothing.
    ErrorCode GetValueType(const CString& name, Type& type) const;
    ErrorCode GetString(const CString& name, CString& value) const; // what is no text leaves the value as it was

private:
    CString Section(const CString& subKey) const;

    Root m_root = Root::CurrentUser;
    CString m_subKey;
};
