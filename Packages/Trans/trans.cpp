#include "Packages/Lnfile/file.h"
#include "Packages/Trans/filestream.h"
#include "Packages/Trans/translator.h"

ErrorCode GTrans_Translator::QueryInfo(int32_t& info)
{
    info = 0;
    return GLOG_FAIL(5012);
}

ErrorCode GTrans_Translator::ExportFile(GZview_View&, GZvfilt_Filter&, const GTrans_Options&,
                                        std::span<const std::string>)
{
    return GLOG_FAIL(5012);
}

void GTrans_Options::SetTitleLink(bool link)
{
    m_titleLink.reset();
    if (link) m_titleLink.emplace();
}

ErrorCode GTrans_Options::GetTitleLinkTarget(CString& target) const
{
    if (!m_titleLink) return GLOG_FAIL(10780);
    target = *m_titleLink;
    return 0;
}

ErrorCode GTrans_FileStream::Open(const std::string& path)
{
    clear();
    GLOG_TRY(GFile_ErrorToCode(m_buffer.m_file.Open(path)));
    return 0;
}

ErrorCode GTrans_FileStream::Commit()
{
    GLOG_TRY(GFile_ErrorToCode(m_buffer.m_file.Commit()));
    return 0;
}

std::streamsize GTrans_FileStream::Buffer::xsputn(const char* text, std::streamsize count)
{
    return m_file.Out().Write(text, static_cast<size_t>(count)) == 0 ? count : 0;
}

std::streambuf::int_type GTrans_FileStream::Buffer::overflow(int_type c)
{
    const char character = traits_type::to_char_type(c);
    return xsputn(&character, 1) == 1 ? c : traits_type::eof();
}
