#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/text.h"

class GZview_View;
class GZvfilt_ViewFilter;

// Makes the page that the summary window shows about a table or a part of it. It only chooses what belongs there: the
// HTML exporter writes it. A new one is about the table.
class GNotes_Collector
{
public:
    void SelectTable() { m_kind = Kind::Table; }
    void SelectDimension(int32_t dimension) { m_kind = Kind::Dimension, m_dimension = dimension; }
    void SelectItem(int32_t dimension, const CString& code)
    {
        m_kind = Kind::Item, m_dimension = dimension, m_name = code;
    }
    void SelectExtract() { m_kind = Kind::Extract; }
    void SelectSourceField(const CString& name) { m_kind = Kind::SourceField, m_name = name; }

    // In the view's language. After a failure the page is as it was: ERROR_FAILED for an item that is not shown.
    ErrorCode Collect(const GZview_View& view, CString& page) const;
    // What the page is about: "Dimension: Age".
    ErrorCode BuildHeading(const GZview_View& view, CString& heading) const;
    // Where relative links in the page start: for an extract and its fields beside the extract, else GNotes_GetFolder.
    ErrorCode GetFolder(const GZview_View& view, std::string& folder) const;

private:
    enum class Kind
    {
        Table,
        Dimension,
        Item,
        Extract,
        SourceField
    };

    bool IsOfExtract() const { return m_kind == Kind::Extract || m_kind == Kind::SourceField; }
    ErrorCode BuildFilter(const GZview_View& view, GZvfilt_ViewFilter& filter) const;

    Kind m_kind = Kind::Table;
    int32_t m_dimension = 0;
    CString m_name; // the code of the item, or the name of the field
};

// Where relative links in the notes of a table start: beside its file, else beside its extract or its records. Empty
// for a table that has none of these.
ErrorCode GNotes_GetFolder(const GZview_View& view, std::string& folder);
