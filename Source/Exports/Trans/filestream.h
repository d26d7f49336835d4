#pragma once

#include "Platform/Base/error.h"
#include "Platform/Base/file.h"

#include <ostream>
#include <streambuf>

// The stream for an export to a file. What is written goes into a new file beside the target and takes its place with
// Commit: an export that fails or is cancelled leaves the file that was there.
class GTrans_FileStream : public std::ostream
{
public:
    GTrans_FileStream() : std::ostream(nullptr) { rdbuf(&m_buffer); }

    ErrorCode Open(const std::string& path);
    // Both answer the first failure since the file was opened.
    ErrorCode GetFailure() const;
    ErrorCode Commit();

private:
    class Buffer : public std::streambuf
    {
    public:
        ReplacingFile m_file;
        SystemError m_failure = 0;

    protected:
        int_type overflow(int_type c) override;
        std::streamsize xsputn(const char* text, std::streamsize count) override;
    };
    Buffer m_buffer;
};
