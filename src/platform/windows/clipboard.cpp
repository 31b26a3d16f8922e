#include "platform/windows/clipboard.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/system/text.h"
#include "platform/windows/private/backend.h"

#include <algorithm>
#include <utility>

namespace {

constexpr UINT first_registered = 0xC000;

struct Clipboard {
    bool open = false;
    bool emptied = false;
    std::vector<ClipboardItem> items; // set since then
    std::vector<std::string> formats; // registered names
    std::vector<HWND> listeners;
};
Clipboard clipboard;

// The format of what is known outside as `type`; 0 for what this program has no use for.
UINT FormatOf(const std::string& type)
{
    if (type == clipboard_text)
        return CF_UNICODETEXT;
    if (type == clipboard_picture)
        return CF_BITMAP;
    auto found = std::find(clipboard.formats.begin(), clipboard.formats.end(), type);
    return found == clipboard.formats.end() ? 0
                                            : first_registered + static_cast<UINT>(found - clipboard.formats.begin());
}

const std::string* NameOf(UINT format)
{
    size_t index = format - first_registered;
    return format >= first_registered && index < clipboard.formats.size() ? &clipboard.formats[index] : nullptr;
}

std::optional<std::string> MakeBitmap(std::string_view png)
{
    const Surface picture = ReadPng(png);
    if (!picture)
        return std::nullopt;
    int width = cairo_image_surface_get_width(picture.get()), height = cairo_image_surface_get_height(picture.get());
    size_t size = size_t{4} * width * height;
    Surface flat(cairo_image_surface_create(CAIRO_FORMAT_RGB24, width, height));
    cairo_t* cairo = cairo_create(flat.get());
    cairo_set_source_rgb(cairo, 1, 1, 1);
    cairo_paint(cairo);
    cairo_set_source_surface(cairo, picture.get(), 0, 0);
    cairo_paint(cairo);
    cairo_destroy(cairo);
    cairo_surface_flush(flat.get());
    const unsigned char* rows = cairo_image_surface_get_data(flat.get());
    if (!rows)
        return std::nullopt;

    std::string bitmap;
    bitmap.reserve(40 + size);
    auto add = [&bitmap](uint32_t value, int bytes) {
        for (int i = 0; i < bytes; i++)
            bitmap += static_cast<char>(value >> 8 * i);
    };
    constexpr uint32_t dots_per_meter = 3780; // 96 per inch
    add(40, 4);
    add(static_cast<uint32_t>(width), 4);
    add(static_cast<uint32_t>(height), 4);
    add(1, 2);  // planes
    add(32, 2); // bits per pixel
    add(0, 4);  // not compressed
    add(static_cast<uint32_t>(size), 4);
    add(dots_per_meter, 4);
    add(dots_per_meter, 4);
    add(0, 4); // colours of its table
    add(0, 4); // and how many of them matter
    const int stride = cairo_image_surface_get_stride(flat.get());
    for (int row = height; row-- > 0;)
        bitmap.append(reinterpret_cast<const char*>(rows + ptrdiff_t{row} * stride), size_t{4} * width);
    for (size_t alpha = 43; alpha < bitmap.size(); alpha += 4)
        bitmap[alpha] = '\xff';
    return bitmap;
}

} // namespace

UINT RegisterClipboardFormatW(std::wstring_view name)
{
    if (name.empty())
        return 0;
    std::string type = ToUtf8(name);
    if (FormatOf(type) == 0)
        clipboard.formats.push_back(type);
    return FormatOf(type);
}

bool OpenClipboard()
{
    if (clipboard.open)
        return false;
    clipboard.open = true;
    clipboard.emptied = false;
    return true;
}

bool CloseClipboard()
{
    if (!clipboard.open)
        return false;
    clipboard.open = false;
    if (clipboard.emptied)
        GetBackend().OfferClipboard(std::exchange(clipboard.items, {}));
    return true;
}

std::vector<UINT> GetClipboardFormats()
{
    std::vector<UINT> formats;
    for (const std::string& type : GetBackend().GetClipboardTypes()) {
        if (UINT format = FormatOf(type))
            formats.push_back(format);
    }
    return formats;
}

std::optional<std::wstring> GetClipboardText()
{
    auto text = clipboard.open ? GetBackend().ReadClipboard(clipboard_text) : std::nullopt;
    return text ? std::optional(FromUtf8(*text)) : std::nullopt;
}

std::optional<std::string> GetClipboardData(UINT format)
{
    if (!clipboard.open)
        return std::nullopt;
    if (format == CF_BITMAP) {
        auto png = GetBackend().ReadClipboard(clipboard_picture);
        return png ? MakeBitmap(*png) : std::nullopt;
    }
    const std::string* name = NameOf(format);
    return name ? GetBackend().ReadClipboard(*name) : std::nullopt;
}

bool EmptyClipboard()
{
    clipboard.items.clear();
    return clipboard.emptied = clipboard.open;
}

bool SetClipboardText(std::wstring_view text)
{
    if (!clipboard.emptied)
        return false;
    clipboard.items.push_back({clipboard_text, ToUtf8(text)});
    return true;
}

bool SetClipboardData(UINT registered_format, std::string data)
{
    const std::string* name = NameOf(registered_format);
    if (!clipboard.emptied || !name)
        return false;
    clipboard.items.push_back({*name, std::move(data)});
    return true;
}

bool AddClipboardFormatListener(HWND window)
{
    if (!IsWindow(window))
        return false;
    RemoveClipboardFormatListener(window);
    clipboard.listeners.push_back(window);
    return true;
}

bool RemoveClipboardFormatListener(HWND window)
{
    return std::erase(clipboard.listeners, window) > 0;
}

void ClipboardChanged()
{
    std::erase_if(clipboard.listeners, [](HWND window) { return !PostMessageW(window, WM_CLIPBOARDUPDATE); });
}
