/*
 * Finds the font file that suits a face name, lists the families that have outlines, and adds font
 * files to those of the system, all through Fontconfig. A lookup turns names and style into a
 * pattern, takes the nearest font and then checks whether it bears a wanted name. Added files are
 * remembered in a set, because starting Fontconfig afresh drops them. One lock guards both
 * Fontconfig and that set.
 */
#include "document/text/installed_fonts.h"

#include "foundation/wide_buffer.h"
#include "platform/drawing/drawing.h"
#include "platform/system/fork_lock.h"
#include "platform/system/text.h"

#include <algorithm>
#include <fontconfig/fontconfig.h>
#include <memory>
#include <set>
#include <utility>

namespace {

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

ForkLock fonts_mutex; // importers look fonts up on their threads

std::set<std::string>& AddedFiles()
{
    static std::set<std::string> files;
    return files;
}

const FcChar8* AsFc(const std::string& text)
{
    return reinterpret_cast<const FcChar8*>(text.c_str());
}

std::vector<std::string> FamiliesOf(const FcPattern* font)
{
    std::vector<std::string> families;
    FcChar8* family = nullptr;
    // A font can have several family names, so the index runs until there are no more. The strings
    // belong to the pattern and are copied here.
    for (int i = 0; FcPatternGetString(font, FC_FAMILY, i, &family) == FcResultMatch; ++i)
        families.emplace_back(reinterpret_cast<const char*>(family));
    return families;
}

} // namespace

InstalledFont FindInstalledFont(std::wstring_view face_name, bool bold, bool italic)
{
    const std::lock_guard lock(fonts_mutex);
    std::vector<std::string> names;
    const Pattern wanted(FcPatternCreate(), FcPatternDestroy);
    // For "A, B" the first pass finds the comma at 1 and takes "A"; the second starts at 2, finds
    // none and takes " B", which is trimmed. An empty face name still gives one empty name.
    for (size_t start = 0, end = 0; end != face_name.npos; start = end + 1) {
        end = face_name.find(L',', start);
        names.push_back(ToUtf8(TrimWhitespace(std::wstring(face_name.substr(start, end - start)).c_str())));
        FcPatternAddString(wanted.get(), FC_FAMILY, AsFc(names.back()));
    }
    FcPatternAddInteger(wanted.get(), FC_WEIGHT, bold ? FC_WEIGHT_BOLD : FC_WEIGHT_REGULAR);
    FcPatternAddInteger(wanted.get(), FC_SLANT, italic ? FC_SLANT_ITALIC : FC_SLANT_ROMAN);
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    // Both substitutions have to be done before the match: first the rules of the configuration,
    // then defaults for what is still unset.
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    FcResult result = FcResultNoMatch;
    const Pattern match(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8* file = nullptr;
    int index = 0;
    if (!match || FcPatternGetString(match.get(), FC_FILE, 0, &file) != FcResultMatch)
        return {};
    FcPatternGetInteger(match.get(), FC_INDEX, 0, &index);
    const std::vector<std::string> families = FamiliesOf(match.get());
    const auto is_named = [&](const std::string& family) {
        return std::ranges::any_of(
            names, [&](const std::string& name) { return FcStrCmpIgnoreCase(AsFc(family), AsFc(name)) == 0; });
    };
    // Each of the wanted names will do, in upper or lower case, so a font found by the second name
    // is no substitute.
    return {reinterpret_cast<const char*>(file), index, std::ranges::none_of(families, is_named)};
}

std::vector<std::wstring> ListInstalledFonts()
{
    const std::lock_guard lock(fonts_mutex);
    const Pattern outlined(FcPatternBuild(nullptr, FC_OUTLINE, FcTypeBool, FcTrue, nullptr), FcPatternDestroy);
    const std::unique_ptr<FcObjectSet, decltype(&FcObjectSetDestroy)> wanted(FcObjectSetBuild(FC_FAMILY, nullptr),
                                                                             FcObjectSetDestroy);
    const std::unique_ptr<FcFontSet, decltype(&FcFontSetDestroy)> fonts(
        FcFontList(nullptr, outlined.get(), wanted.get()), FcFontSetDestroy);
    std::set<std::wstring> names;
    for (int i = 0; fonts && i < fonts->nfont; ++i) {
        for (const std::string& family : FamiliesOf(fonts->fonts[i]))
            names.insert(FromUtf8(family));
    }
    return {names.begin(), names.end()};
}

bool AddFontFile(const std::string& file)
{
    const std::lock_guard lock(fonts_mutex);
    if (AddedFiles().contains(file))
        return true;
    if (!FcConfigAppFontAddFile(nullptr, AsFc(file)))
        return false;
    // Only a file that could be added is remembered; after a failure the next call tries again.
    AddedFiles().insert(file);
    LookUpFontsAgain();
    return true;
}

void RefreshInstalledFonts()
{
    const std::lock_guard lock(fonts_mutex);
    FcInitReinitialize(); // forgets the files of this program
    LookUpFontsAgain();
    // The set is emptied first, else AddFontFile would find each file in it and return without
    // adding it.
    for (const std::string& file : std::exchange(AddedFiles(), {}))
        AddFontFile(file);
}
