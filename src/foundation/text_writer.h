// Text files and HTML pages, written as streams.
#pragma once

#include "platform/system/files.h"

#include <ostream>
#include <streambuf>
#include <string_view>

class CVX_FilePath;

// A stream of bytes into a file, which takes the place of an old one when it is closed and all was written.
class CVX_OFStream : public std::ostream {
public:
    CVX_OFStream();
    ~CVX_OFStream() override;

    // Without std::ios::binary, each line feed becomes a carriage return and a line feed.
    bool Open(std::wstring_view path, std::ios_base::openmode mode = std::ios::out);
    bool IsOpen() const { return buffer_.file.IsOpen(); }
    bool Close(); // false, here or when the stream was destroyed, leaves the old file as it was

private:
    struct Buffer : std::streambuf {
        int_type overflow(int_type character) override;
        std::streamsize xsputn(const char* text, std::streamsize size) override;

        FileReplacement file;
        bool binary = false;
    };
    Buffer buffer_;
};

class CVX_FileWriter {
public:
    bool Open(const CVX_FilePath& path, bool overwrite);
    bool Close() { return stream_.Close(); }

    std::ostream& GetStream() { return stream_; } // for markup and plain UTF-8

protected:
    CVX_OFStream stream_;
};

class CVX_HtmlWriter : public CVX_FileWriter {
public:
    void WriteText(const wchar_t* text); // escaped, each line end as "<br>"
};
