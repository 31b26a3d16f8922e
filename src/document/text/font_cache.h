// The opened fonts of the program, so that typing opens no file. Any thread may ask for them.
#pragma once

#include "document/text/font.h"
#include "document/text/font_face.h"
#include "document/text/installed_fonts.h"

#include <list>

// A face for a font, which it may not fit: then letters are drawn bold or slanted from it.
struct OpenedFont {
    std::shared_ptr<FontFace> face; // none when the font can't be opened
    bool is_substitute = false;     // for a missing font
    bool embolden = false, slant = false;

    explicit operator bool() const { return face != nullptr; }
    const FontLetter* GetLetter(uint16_t character) const { return face->GetLetter(character, embolden, slant); }
};

class CVX_VornFontCache {
public:
    static constexpr size_t Limit = 20; // faces; one that is in use lives on when it leaves the cache

    OpenedFont GetFace(const CVX_VornFont& font);
    std::shared_ptr<FontFace> OpenFile(const CVX_FilePath& file);
    std::shared_ptr<FontFace> OpenPackage(const CVX_FilePath& package);
    void ForgetInstalledFonts(); // others may be installed now
    void Clear();
    size_t GetCount() const { return entries_.size(); }

private:
    struct Entry {
        std::string file;
        int32_t index;
        std::shared_ptr<FontFace> face;
    };
    template<class Open>
    std::shared_ptr<FontFace> Find(const std::string& file, int32_t index, Open open);

    std::list<Entry> entries_; // the last used first
    struct Name {
        std::wstring face_name;
        bool bold, italic;
        friend auto operator<=>(const Name&, const Name&) = default;
    };
    std::map<Name, InstalledFont> installed_;
};

inline CVX_VornFontCache FontCache;
