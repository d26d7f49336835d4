#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

#include <cstdint>
#include <memory>
#include <string>

class GErrmsg_MessageProvider;

// What the program knows of the process that it runs in. All but the message provider answer ERROR_NOT_INITIALIZED
// before GEnv_Initialize, which may be called again: the separators of numbers are read anew then.
ErrorCode GEnv_Initialize();

// One character of the user's regional settings: sDecimal, sThousand or sList.
ErrorCode GEnv_ReadIntlChar(std::string_view key, char defaultValue, char& value);
ErrorCode GEnv_GetDecimalSeparator(char& separator);
ErrorCode GEnv_GetThousandSeparator(char& separator);
ErrorCode GEnv_GetListSeparator(char& separator); // read anew at every call

ErrorCode GEnv_GetModuleDirectory(std::string& folder); // the program's, with its "/"
ErrorCode GEnv_GetProcessId(uint32_t& id);
ErrorCode GEnv_GetAvailableMemory(uint64_t& bytes); // at least half of what the machine has
// Not found also when the variable is empty.
ErrorCode GEnv_GetVariable(const std::string& name, std::string& value, bool& found);

// Gives texts to messages of the packages below the user interface. There is always one; it can be replaced once
// (then ERROR_HAS_MESSAGE_PROVIDER).
const GErrmsg_MessageProvider& GEnv_GetMessageProvider();
ErrorCode GEnv_SetMessageProvider(std::shared_ptr<const GErrmsg_MessageProvider> provider);
