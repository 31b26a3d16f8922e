/*
 * Finds resources by type and name in a block of bytes and makes texts, icons and cursors of them.
 * There are two such modules: the one linked into the program, which is always there though it may
 * be empty, and at most one for a language, loaded from a file. Lookups without a module ask the
 * language first and then the program, while icons and cursors come from just the module that the
 * caller names. Data and cursors belong to their module, so loading or freeing a language ends
 * those that came from it.
 */
#include "platform/windows/resource.h"

#include "platform/drawing/private/drawing_core.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "platform/windows/private/window_core.h"
#include "platform/windows/resource_data.h"

#include <map>
#include <memory>

// The program's own module, which the linker puts here; a program without windows has none.
extern "C" {
// Weak symbols let the program link without them; their address is then null, which
// GetProgramModule tests.
extern const std::byte _binary_program_resources_start[] __attribute__((weak));
extern const std::byte _binary_program_resources_end[] __attribute__((weak));
}

// The data is a view, either of the linked bytes or of the module's own file. A copy would still
// point into the string of the first module, hence no copying.
struct Module {
    // Has to stand before the data: members are initialized in this order, and the view is taken
    // of the string after it has been moved in.
    std::string file;
    std::span<const std::byte> data;
    // Filled by LoadCursorW, by resource name; null for one that couldn't be loaded.
    std::map<std::wstring, HCURSOR> cursors;

    explicit Module(std::span<const std::byte> bytes) : data(bytes) {}
    explicit Module(std::string bytes) : file(std::move(bytes)), data(std::as_bytes(std::span(file))) {}
    Module(const Module&) = delete;
    Module& operator=(const Module&) = delete;
    ~Module()
    {
        for (const auto& [name, cursor] : cursors)
            DestroyIcon(cursor);
    }
};

namespace {

// Null as long as no language has been loaded.
std::unique_ptr<Module> language;

// Stretches the picture to exactly this size, whatever its proportions: from 32 to 16 pixels the
// factor is 0.5. Both sizes must be above 0.
Surface Scale(cairo_surface_t* picture, int width, int height)
{
    Surface scaled(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, width, height));
    cairo_t* cr = cairo_create(scaled.get());
    cairo_scale(cr, double(width) / cairo_image_surface_get_width(picture),
                double(height) / cairo_image_surface_get_height(picture));
    cairo_set_source_surface(cr, picture, 0, 0);
    cairo_pattern_set_filter(cairo_get_source(cr), CAIRO_FILTER_BEST);
    cairo_paint(cr);
    cairo_destroy(cr);
    return scaled;
}

// The fine picture is for screens with double scale and may be missing. Without the ordinary one
// the callers treat the resource as not found.
struct LoadedPicture {
    Surface ordinary, fine;
    POINT hot_spot;
};

LoadedPicture LoadPicture(HINSTANCE module, const wchar_t* type, const ResourceName& name)
{
    LoadedPicture loaded;
    if (const auto picture = DecodePicture(FindResourceData(module, type, name))) {
        loaded.ordinary = ReadPng(picture->png[0]);
        loaded.fine = ReadPng(picture->png[1]);
        loaded.hot_spot = picture->hot_spot;
    }
    return loaded;
}

} // namespace

// Made at the first call and kept until the program ends. It is never null; without linked
// resources its data is empty and every search in it fails.
HINSTANCE GetProgramModule()
{
    static Module program(_binary_program_resources_start
                              ? std::span(_binary_program_resources_start, _binary_program_resources_end)
                              : std::span<const std::byte>());
    return &program;
}

HINSTANCE GetLanguageModule()
{
    return language.get();
}

// A file that can't be read or is no module leaves the present language in place. Otherwise the
// new module is complete before the old one is destroyed, together with its cursors.
bool LoadResourceModule(std::wstring_view path)
{
    auto bytes = ReadWholeFile(path);
    if (!bytes || !IsModule(std::as_bytes(std::span(*bytes))))
        return false;
    language = std::make_unique<Module>(std::move(*bytes));
    return true;
}

void FreeResourceModule()
{
    language.reset();
}

std::span<const std::byte> FindResourceData(HINSTANCE module, std::wstring_view type, const ResourceName& name)
{
    if (!module || module->data.empty())
        return {};
    return FindInModule(module->data, ResourceKey(type, name.Text()));
}

std::span<const std::byte> FindResourceData(std::wstring_view type, const ResourceName& name)
{
    const auto translated = FindResourceData(GetLanguageModule(), type, name);
    // The address decides, not the length, so that a translation that is there but empty isn't
    // replaced by the program's own.
    return translated.data() ? translated : FindResourceData(GetProgramModule(), type, name);
}

std::optional<std::wstring> LoadStringW(HINSTANCE module, unsigned id)
{
    const auto text = FindResourceData(module, L"STRING", id);
    if (!text.data())
        return std::nullopt;
    return FromUtf8({reinterpret_cast<const char*>(text.data()), text.size()});
}

std::optional<std::wstring> LoadText(unsigned id)
{
    auto text = LoadStringW(GetLanguageModule(), id);
    return text ? text : LoadStringW(GetProgramModule(), id);
}

std::wstring ProgramText(unsigned id)
{
    return LoadText(id).value_or(std::wstring{});
}

// The caller gets a new icon with each call; unlike cursors, the module doesn't keep them. A width
// of 0 asks for the picture's own size, whatever the height.
HICON LoadIconW(HINSTANCE module, const ResourceName& name, int width, int height)
{
    LoadedPicture picture = LoadPicture(module, L"ICON", name);
    if (!picture.ordinary)
        return nullptr;
    const bool own_size = width == 0 || (width == cairo_image_surface_get_width(picture.ordinary.get()) &&
                                         height == cairo_image_surface_get_height(picture.ordinary.get()));
    if (own_size)
        return CreateIcon(picture.ordinary.get(), picture.fine.get());
    // Starts from the picture with the most detail. For 24 by 24, a fine picture of 32 by 32 is
    // scaled to 24 and to 48, the second for double scale.
    cairo_surface_t* best = picture.fine ? picture.fine.get() : picture.ordinary.get();
    return CreateIcon(Scale(best, width, height).get(), Scale(best, 2 * width, 2 * height).get());
}

// Gives the same handle for the same name each time, and it stays the module's. The map is only
// touched on the user-interface thread, which is why it has no lock.
HCURSOR LoadCursorW(HINSTANCE module, const ResourceName& name)
{
    if (!module)
        return nullptr;
    return OnUserInterface([&] {
        // Adds a null entry for a new name. If loading fails it stays null, and the next call
        // tries again.
        HCURSOR& cursor = module->cursors[name.Text()];
        if (!cursor) {
            if (const LoadedPicture picture = LoadPicture(module, L"CURSOR", name); picture.ordinary)
                cursor = CreateCursor(picture.ordinary.get(), picture.hot_spot, picture.fine.get());
        }
        return cursor;
    });
}
