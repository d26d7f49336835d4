#include "Packages/Method/method.h"

#include "Packages/Langm/langm.h"
#include "Packages/Log/log.h"

namespace {

struct Method
{
    uint32_t name, description; // the numbers of the texts
};

// By method number, from 1.
constexpr Method methods[] = {{6940, 6946}, {6941, 6947}, {6942, 6948}, {6943, 6949},
                              {6944, 6950}, {6945, 6951}, {6952, 6954}, {6953, 6955}};
constexpr int32_t METHOD_COUNT = std::size(methods);

} // namespace

ErrorCode GMethod_GetName(int32_t method, GLang_ID language, CString& name)
{
    if (method < 1 || method > METHOD_COUNT) return GLOG_FAIL(5000);
    GLOG_TRY(GLangm_FormatStringInLanguage(methods[method - 1].name, language, name));
    return 0;
}

ErrorCode GMethod_GetDescription(int32_t method, GLang_ID language, const CString& field, CString& description)
{
    if (method < 1 || method > METHOD_COUNT) return GLOG_FAIL(5000);
    GLOG_TRY(GLangm_FormatStringInLanguage(methods[method - 1].description, language, description, field));
    return 0;
}

ErrorCode GMethod_GetCodeFromName(const CString& name, GLang_ID language, int32_t& method)
{
    for (int32_t candidate = 1; candidate <= METHOD_COUNT; ++candidate) {
        CString candidateName;
        GLOG_TRY(GMethod_GetName(candidate, language, candidateName));
        if (candidateName.GetLength() != name.GetLength() || Cp1252::CompareFolded(candidateName, name) != 0) continue;
        method = candidate;
        return 0;
    }
    return GLOG_FAIL(6940);
}

ErrorCode GMethod_ForEach(FunctionRef<ErrorCode(int32_t method, bool& stop)> callback, bool& stop)
{
    stop = false;
    for (int32_t method = 1; method <= METHOD_COUNT && !stop; ++method)
        GLOG_TRY(callback(method, stop));
    return 0;
}
