#include "Engine/Sval/sval.h"

#include <atomic>

ErrorCode GSval_Value::SetTexts(GLang_ID language, const CString& symbol, const CString& description)
{
    GPtr_SmartPointer<GLngmap_TextMap> symbols, descriptions;
    GLOG_TRY(GetSymbols(symbols));
    GLOG_TRY(GetDescriptions(descriptions));
    GLOG_TRY(symbols->SetAt(static_cast<uint32_t>(language), symbol));
    GLOG_TRY(descriptions->SetAt(static_cast<uint32_t>(language), description));
    return 0;
}

int32_t GSval_DrawId()
{
    static std::atomic<int32_t> next = 0;
    return next++;
}
