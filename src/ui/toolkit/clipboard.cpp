#include "ui/toolkit/clipboard.h"

#include "foundation/user_folders.h"
#include "imaging/codecs/image_bmp.h"
#include "platform/system/format.h"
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

} // namespace

bool CVX_Clipboard::RegisterFormat(std::wstring_view name)
{
    format_ = RegisterClipboardFormatW(name);
    own_format_ = RegisterClipboardFormatW(Format(L"%s.%d", name, GetInstanceNumber()));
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
    for (const UINT format : WithClipboard(GetClipboardFormats)) {
        if (format == CF_UNICODETEXT)
            return ClipboardContent::Text;
        if (format == CF_BITMAP)
            return ClipboardContent::Bitmap;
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
