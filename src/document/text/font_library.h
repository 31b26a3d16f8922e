// The fonts that the user can choose from, and those that the current project uses.
#pragma once

#include "document/text/font_usage.h"

// Menus and samples point to entries. Empty them before a list is cleared or loaded anew.
using CVX_FontList = std::vector<std::unique_ptr<CVX_VornFont>>;

enum class FontView : int32_t {
    All = 0,
    Favorites = 1,
    Project = 2,  // used by the current project
    Packages = 3, // font packages of the library
};

class CVX_VornFontLibrary {
public:
    const CVX_FontList& GetList(FontView view) const;

    // Adding copies, in plain style. A face that is there already isn't added again. The result is its index, or -1 for
    // a font without a name.
    int AddFont(const CVX_VornFont& font); // to the favorites
    int AddFileFont(const CVX_VornFont& font);
    int AddLibraryFont(const CVX_VornFont& font);
    bool RemoveAddedFont(int index);

    // Finding: an index or -1, by the exact name or by the face
    int FindAddedFontByName(const CVX_VornFont& font) const;
    int FindFont(const CVX_VornFont& font, FontView view) const;
    const CVX_VornFont* FindSystemFontByName(std::wstring_view face_name) const; // of all that can be chosen

    // All that can be chosen. Favorites stay as they are; callers mark them again by their names.
    void Reload(const CVX_FilePath& downloads, const CVX_FilePath& my_fonts, const CVX_FilePathList& private_files,
                const CVX_FilePath& program_fonts);
    void ClearSystemFonts(); // packages too
    void LoadFontFolder(const CVX_FilePath& folder);

    // The fonts of the current project
    void ClearFileFonts();
    void RegisterObjectFonts(CVX_VornObject& object);
    void UnregisterObjectFonts(const CVX_VornObject& object); // which is about to leave its page

    bool changed = false; // a list other than that of all fonts changed; whoever shows it clears this

private:
    friend void EnumerateSystemFonts(CVX_VornFontLibrary& library);

    CVX_FontList& ListOf(FontView view) { return lists_[static_cast<int>(view)]; }
    int AddTo(FontView view, const CVX_VornFont& font);
    void LoadFontFile(const CVX_FilePath& file);

    CVX_FontList lists_[4];
};

void EnumerateSystemFonts(CVX_VornFontLibrary& library); // adds the installed fonts to all that can be chosen
void SortFontList(CVX_FontList& list);                   // by name; of several with one name the first stays
