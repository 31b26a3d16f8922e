#include "document/text/font_cache.h"

#include "document/text/font_package.h"
#include "platform/system/files.h"
#include "platform/system/fork_lock.h"
#include "platform/system/text.h"

static ForkLock cache_mutex;

template<class Open>
std::shared_ptr<FontFace> CVX_VornFontCache::Find(const std::string& file, int32_t index, Open open)
{
    const std::lock_guard lock(cache_mutex);
    const auto found =
        std::ranges::find_if(entries_, [&](const Entry& entry) { return entry.index == index && entry.file == file; });
    if (found != entries_.end()) {
        entries_.splice(entries_.begin(), entries_, found);
        return found->face;
    }
    std::shared_ptr<FontFace> face = open();
    if (face) {
        if (entries_.size() >= Limit)
            entries_.pop_back();
        entries_.push_front({file, index, face});
    }
    return face;
}

std::shared_ptr<FontFace> CVX_VornFontCache::OpenFile(const CVX_FilePath& file)
{
    const std::string path = NativePath(file.GetPath());
    return Find(path, 0, [&] {
        std::shared_ptr<FontFace> face = FontFace::Open(path, 0);
        if (face)
            face->single_line = EqualsIgnoreCase(file.GetExtension(), L"opf");
        return face;
    });
}

std::shared_ptr<FontFace> CVX_VornFontCache::OpenPackage(const CVX_FilePath& package)
{
    return Find(NativePath(package.GetPath()), 0, [&]() -> std::shared_ptr<FontFace> {
        std::optional<CVX_FontPackage> loaded = LoadFontPackage(package);
        std::shared_ptr<FontFace> face = loaded ? FontFace::OpenBytes(std::move(loaded->font_file)) : nullptr;
        if (face)
            face->single_line = loaded->single_line;
        return face;
    });
}

OpenedFont CVX_VornFontCache::GetFace(const CVX_VornFont& font)
{
    const std::lock_guard lock(cache_mutex);
    OpenedFont opened;
    const bool has_file = !font.GetFile().IsEmpty(); // documents only name the font
    if (has_file && font.source == FontSource::File) {
        opened.face = OpenFile(font.GetFile());
    } else if (has_file && font.source == FontSource::Package) {
        opened.face = OpenPackage(font.GetFile());
    } else {
        const std::wstring_view name = font.GetFaceName();
        const auto [found, is_new] = installed_.try_emplace({std::wstring(name), font.bold, font.italic});
        if (is_new)
            found->second = FindInstalledFont(name, font.bold, font.italic);
        const InstalledFont& installed = found->second;
        opened.face =
            Find(installed.file, installed.index, [&] { return FontFace::Open(installed.file, installed.index); });
        opened.is_substitute = installed.is_substitute;
    }
    opened.embolden = opened && font.bold && !opened.face->IsBold();
    opened.slant = opened && font.italic && !opened.face->IsItalic();
    return opened;
}

void CVX_VornFontCache::ForgetInstalledFonts()
{
    const std::lock_guard lock(cache_mutex);
    installed_.clear();
}

void CVX_VornFontCache::Clear()
{
    const std::lock_guard lock(cache_mutex);
    entries_.clear();
    installed_.clear();
}
