#include "document/text/font_library.h"

#include "document/project/project.h"
#include "document/text/font_cache.h"
#include "document/text/glyph.h"
#include "platform/system/text.h"

// Adding

const CVX_FontList& CVX_VornFontLibrary::GetList(FontView view) const
{
    const auto index = static_cast<size_t>(view);
    return lists_[index < std::size(lists_) ? index : 0];
}

int CVX_VornFontLibrary::AddTo(FontView view, const CVX_VornFont& font)
{
    if (font.GetFaceName().IsEmpty())
        return -1;
    if (const int known = FindFont(font, view); known >= 0)
        return known;
    auto copy = std::make_unique<CVX_VornFont>(font);
    copy->bold = copy->italic = false;
    ListOf(view).push_back(std::move(copy));
    changed = true;
    return static_cast<int>(ListOf(view).size()) - 1;
}

int CVX_VornFontLibrary::AddFont(const CVX_VornFont& font)
{
    return AddTo(FontView::Favorites, font);
}

int CVX_VornFontLibrary::AddFileFont(const CVX_VornFont& font)
{
    return AddTo(FontView::Project, font);
}

int CVX_VornFontLibrary::AddLibraryFont(const CVX_VornFont& font)
{
    return AddTo(FontView::Packages, font);
}

bool CVX_VornFontLibrary::RemoveAddedFont(int index)
{
    CVX_FontList& favorites = ListOf(FontView::Favorites);
    if (index < 0 || index >= std::ssize(favorites))
        return false;
    favorites.erase(favorites.begin() + index);
    changed = true;
    return true;
}

// Finding

static int FindName(const CVX_FontList& list, std::wstring_view face_name)
{
    const auto found = std::ranges::find_if(list, [&](const auto& font) { return font->GetFaceName() == face_name; });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

int CVX_VornFontLibrary::FindAddedFontByName(const CVX_VornFont& font) const
{
    return FindName(GetList(FontView::Favorites), font.GetFaceName());
}

int CVX_VornFontLibrary::FindFont(const CVX_VornFont& font, FontView view) const
{
    const CVX_FontList& list = GetList(view);
    const auto found = std::ranges::find_if(list, [&](const auto& known) { return known->SameFace(font); });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

const CVX_VornFont* CVX_VornFontLibrary::FindSystemFontByName(std::wstring_view face_name) const
{
    const int index = FindName(GetList(FontView::All), face_name);
    return index < 0 ? nullptr : GetList(FontView::All)[index].get();
}

// All that can be chosen

void CVX_VornFontLibrary::Reload(const CVX_FilePath& downloads, const CVX_FilePath& my_fonts,
                                 const CVX_FilePathList& private_files, const CVX_FilePath& program_fonts)
{
    ClearSystemFonts();
    RefreshInstalledFonts();
    FontCache.ForgetInstalledFonts();
    LoadFontFolder(downloads);
    LoadFontFolder(my_fonts);
    for (const CVX_FilePath& file : private_files)
        LoadFontFile(file);
    EnumerateSystemFonts(*this);
    LoadFontFolder(program_fonts);
    SortFontList(ListOf(FontView::All));
}

void CVX_VornFontLibrary::ClearSystemFonts()
{
    ListOf(FontView::All).clear();
    ListOf(FontView::Packages).clear();
}

void CVX_VornFontLibrary::LoadFontFolder(const CVX_FilePath& folder)
{
    CVX_FilePathList files;
    folder.ListFolder(files);
    std::ranges::sort(files, CompareFileNamesLess);
    for (const CVX_FilePath& file : files)
        LoadFontFile(file);
}

void CVX_VornFontLibrary::LoadFontFile(const CVX_FilePath& file)
{
    const std::wstring extension = file.GetExtension();
    const auto is = [&](const wchar_t* known) { return EqualsIgnoreCase(extension, known); };
    auto font = std::make_unique<CVX_VornFont>();
    if (is(L"vornfont") ? !font->CreateFromPackage(file)
                        : !(is(L"ttf") || is(L"otf") || is(L"opf")) || !font->CreateFromFile(file))
        return;
    if (font->source == FontSource::Package)
        AddLibraryFont(*font);
    ListOf(FontView::All).push_back(std::move(font));
}

void EnumerateSystemFonts(CVX_VornFontLibrary& library)
{
    std::vector<std::wstring> names = ListInstalledFonts();
    const std::wstring standard(CVX_VornFont::StandardName); // new texts ask for it; the system has something like it
    if (!std::ranges::count(names, standard))
        names.push_back(standard);
    for (const std::wstring& name : names) {
        auto font = std::make_unique<CVX_VornFont>();
        font->CreateByName(name);
        library.ListOf(FontView::All).push_back(std::move(font));
    }
}

void SortFontList(CVX_FontList& list)
{
    const auto name_of = [](const std::unique_ptr<CVX_VornFont>& font) {
        std::wstring name = font->GetFaceName().ToStdString(), folded = name;
        std::ranges::transform(folded, folded.begin(), ToLower);
        return std::pair(std::move(folded), std::move(name));
    };
    std::ranges::stable_sort(list, {}, name_of);
    const auto repeated = std::ranges::unique(list, {}, name_of);
    list.erase(repeated.begin(), repeated.end());
}

// The fonts of the current project

void CVX_VornFontLibrary::ClearFileFonts()
{
    ListOf(FontView::Project).clear();
}

void CVX_VornFontLibrary::RegisterObjectFonts(CVX_VornObject& object)
{
    object.CollectFonts(*this, true);
}

static bool UsesFont(const CVX_VornObject& object, std::wstring_view face_name, const CVX_VornObject& except)
{
    if (&object == &except)
        return false;
    if (object.GetType() == CVX_VornObjectType::Glyph &&
        static_cast<const CVX_VornObjectGlyph&>(object).font.GetFaceName() == face_name)
        return true;
    return std::ranges::any_of(object.Children(),
                               [&](const ObjectPtr& child) { return UsesFont(*child, face_name, except); });
}

void CVX_VornFontLibrary::UnregisterObjectFonts(const CVX_VornObject& object)
{
    CVX_FontUsageMap leaving;
    CountFonts(object, leaving);
    for (const auto& [name, count] : leaving.Counts()) {
        const int index = FindName(GetList(FontView::Project), name);
        const auto uses_it = [&](const std::unique_ptr<CVX_VornPage>& page) {
            return UsesFont(page->Root(), name, object);
        };
        if (index < 0 || (object.GetPage() && std::ranges::any_of(object.GetPage()->GetProject().Pages(), uses_it)))
            continue;
        ListOf(FontView::Project).erase(ListOf(FontView::Project).begin() + index);
        changed = true;
    }
}
