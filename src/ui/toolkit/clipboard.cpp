#include "ui/toolkit/clipboard.h"

#include "foundation/user_folders.h"
#include "foundation/wide_buffer.h"
#include "imaging/codecs/image_bmp.h"
#include "platform/system/format.h"
#include "platform/system/text.h"
#include "platform/windows/clipboard.h"

#include <algorithm>

namespace {

template<class Use>
auto WithClipboard(Use use) -> decltype(use())
{
    if (!OpenClipboard())
        return {};
    auto result = use();
    CloseClipboard();
    return result;
}

// Design programs and web pages hand drawings over like this too.
bool IsSvgSource(std::string_view text)
{
    const bool has_head = text.starts_with("<?xml") || text.starts_with("<!");
    return text.starts_with("<svg") || (has_head && text.find("<svg") != text.npos);
}

} // namespace

bool CVX_Clipboard::RegisterFormat(std::wstring_view name)
{
    format_ = RegisterClipboardFormatW(name);
    own_format_ = RegisterClipboardFormatW(Format(L"%s.%d", name, GetInstanceNumber()));
    drawing_format_ = RegisterClipboardFormatW(L"image/svg+xml");
    files_format_ = RegisterClipboardFormatW(L"text/uri-list");
    return format_ != 0;
}

bool CVX_Clipboard::StartListening(CVX_Window window)
{
    return AddClipboardFormatListener(window.GetWindow());
}

bool CVX_Clipboard::StopListening(CVX_Window window)
{
    return RemoveClipboardFormatListener(window.GetWindow());
}

// The mark of another running copy stands for objects that only that one has.
ClipboardContent CVX_Clipboard::QueryContent() const
{
    const std::vector<UINT> formats = WithClipboard(GetClipboardFormats);
    const auto offers = [&](UINT format) { return std::ranges::find(formats, format) != formats.end(); };
    if (offers(files_format_) && !GetFiles().empty()) // not just addresses of web pages
        return ClipboardContent::Files;
    for (const UINT format : formats) {
        if (format == CF_UNICODETEXT)
            return ClipboardContent::Text;
        if (format == CF_BITMAP || format == drawing_format_)
            return offers(drawing_format_) ? ClipboardContent::Drawing : ClipboardContent::Bitmap;
        if (format == own_format_)
            return ClipboardContent::Objects;
    }
    return ClipboardContent::None;
}

std::optional<std::wstring> CVX_Clipboard::GetText() const
{
    return WithClipboard(GetClipboardText);
}

std::optional<CVX_FilePath> CVX_Clipboard::GetBitmapFile() const
{
    static int count = 0;
    const std::optional<std::string> bitmap = WithClipboard([] { return GetClipboardData(CF_BITMAP); });
    if (!bitmap)
        return std::nullopt;
    const CVX_FilePath file = GetOwnTempFilePath(Format(L"cb%d.bmp", count++));
    return WriteDibAsBmp(*bitmap, file) ? std::optional(file) : std::nullopt;
}

std::optional<CVX_FilePath> CVX_Clipboard::GetDrawingFile() const
{
    static int count = 0;
    std::string source;
    if (QueryContent() == ClipboardContent::Drawing)
        source = WithClipboard([this] { return GetClipboardData(drawing_format_); }).value_or("");
    else if (const std::string text = ToUtf8(TrimWhitespace(GetText().value_or(L"").c_str())); IsSvgSource(text))
        source = text;
    const CVX_FilePath file = GetOwnTempFilePath(Format(L"cb%d.svg", count++));
    return !source.empty() && file.WriteAll(source, true) ? std::optional(file) : std::nullopt;
}

std::vector<CVX_FilePath> CVX_Clipboard::GetFiles() const
{
    std::vector<CVX_FilePath> files;
    std::wstring paths = FromUtf8(WithClipboard([this] { return GetClipboardData(files_format_); }).value_or(""));
    for (size_t end; (end = paths.find(L'\n')) != paths.npos; paths.erase(0, end + 1))
        files.emplace_back(paths.substr(0, end));
    return files;
}

bool CVX_Clipboard::Clear()
{
    return WithClipboard(EmptyClipboard);
}

bool CVX_Clipboard::SetText(std::wstring_view text)
{
    return WithClipboard([&] { return EmptyClipboard() && SetClipboardText(text); });
}

bool CVX_Clipboard::SetPrivateValue(int32_t value)
{
    const std::string bytes(reinterpret_cast<const char*>(&value), sizeof value);
    return format_ && WithClipboard([&] {
               return EmptyClipboard() && SetClipboardData(format_, bytes) && SetClipboardData(own_format_, bytes);
           });
}
