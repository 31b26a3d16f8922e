#include "foundation/text_writer.h"

#include "foundation/file_path.h"
#include "foundation/xml/escape.h"

#include <algorithm>
#include <locale>

CVX_OFStream::CVX_OFStream() : std::ostream(nullptr)
{
    rdbuf(&buffer_);
    imbue(std::locale::classic()); // numbers don't depend on the user's language
}

CVX_OFStream::~CVX_OFStream()
{
    Close();
}

bool CVX_OFStream::Open(std::wstring_view path, std::ios_base::openmode mode)
{
    buffer_.binary = (mode & std::ios::binary) != 0;
    bool good = buffer_.file.Open(path);
    clear(good ? std::ios::goodbit : std::ios::failbit);
    return good;
}

bool CVX_OFStream::Close()
{
    if (fail())
        buffer_.file.Discard();
    if (IsOpen() && !buffer_.file.Commit())
        setstate(std::ios::failbit);
    return !fail();
}

std::streambuf::int_type CVX_OFStream::Buffer::overflow(int_type character)
{
    auto byte = traits_type::to_char_type(character);
    return xsputn(&byte, 1) == 1 ? traits_type::not_eof(character) : traits_type::eof();
}

std::streamsize CVX_OFStream::Buffer::xsputn(const char* text, std::streamsize size)
{
    const char* end = text + size;
    while (text != end) {
        const char* line_end = binary ? end : std::find(text, end, '\n');
        if (!file.Write(text, line_end - text) || (line_end != end && !file.Write("\r\n")))
            return 0;
        text = line_end == end ? end : line_end + 1;
    }
    return size;
}

bool CVX_FileWriter::Open(const CVX_FilePath& path, bool overwrite)
{
    return (overwrite || !path.Exists()) && stream_.Open(path.GetPath());
}

void CVX_HtmlWriter::WriteText(const wchar_t* text)
{
    std::string escaped;
    for (wchar_t character : std::wstring_view(text ? text : L"")) {
        if (character == L'\n' || character == L'\r')
            escaped += "<br>";
        else if (character >= 0x80)
            AppendReference(escaped, character);
        else if (std::string_view entity = EntityOf(static_cast<char>(character)); !entity.empty())
            escaped += entity;
        else
            escaped += static_cast<char>(character);
    }
    stream_ << escaped;
}
