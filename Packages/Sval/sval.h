#pragma once

#include "Packages/Lngmap/lngmap.h"
#include "Packages/Log/log.h"

// What tables keep in sets of labelled definitions, missing values and footnotes: a first text, the description, and a
// second text, the symbol or mark, each in several languages.
class GSval_Value : public virtual GPtr_Object
{
public:
    static ErrorCode Create(GSval_Value** value);      // 5012: concrete classes have their own
    virtual ErrorCode Copy(GSval_Value** value) const; // 5012 unless a class supplies it

    virtual ErrorCode LookupFirstText(GLang_ID language, bool& found, CString& text) const = 0;
    virtual ErrorCode LookupSecondText(GLang_ID language, bool& found, CString& text) const = 0;
    // The texts themselves, shared: what is set there changes the value.
    virtual ErrorCode GetFirstTexts(GPtr_SmartPointer<GLngmap_TextMap>& texts) = 0;
    virtual ErrorCode GetSecondTexts(GPtr_SmartPointer<GLngmap_TextMap>& texts) = 0;
    // Unique in the process, or the code that a table gives its entry.
    virtual ErrorCode GetId(int32_t& id) const = 0;
};

int32_t GSval_DrawId();

// Adds texts of its own to an interface on GSval_Value, for definitions that belong to no table.
template <class Interface>
class GSval_WithTexts : public Interface
{
public:
    GSval_WithTexts();
};
