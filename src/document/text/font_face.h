// An opened font file, and what letters take from it.
#pragma once

#include "geometry/path_list.h"

#include <map>
#include <memory>
#include <string>

struct FT_FaceRec_;
struct FT_LibraryRec_;

// A letter in the units of its font, y upwards.
struct FontLetter {
    CVX_VornPathList outline;
    double advance_width = 0;
};

class FontFace {
public:
    // None for what holds no outlines. The bytes must be those of the whole file.
    static std::shared_ptr<FontFace> Open(const std::string& file, int32_t index);
    static std::shared_ptr<FontFace> OpenBytes(std::string bytes);
    ~FontFace();
    FontFace(const FontFace&) = delete;
    FontFace& operator=(const FontFace&) = delete;

    std::wstring GetFamily() const; // empty when it has no readable name
    std::wstring GetStyle() const;  // empty for the plain one
    bool IsBold() const;
    bool IsItalic() const;

    // None when the font lacks the character. Emboldened and slanted letters are drawn from the plain ones.
    const FontLetter* GetLetter(uint16_t character, bool embolden, bool slant);
    std::vector<uint16_t> ListCharacters(uint16_t first) const; // that it has; none is loaded
    double GetCapitalFactor();                                  // the em over the height of a capital

    double em = 1024;
    double ascent = 0, descent = 0, leading = 0; // of a line; the descent is positive
    bool single_line = false;                    // the contours are strokes and stay open

private:
    explicit FontFace(std::string bytes);
    bool Accept(FT_FaceRec_* face);
    unsigned FindCharacter(uint16_t character) const;
    std::unique_ptr<const FontLetter> Load(uint16_t character, bool embolden, bool slant) const;

    const std::shared_ptr<FT_LibraryRec_> library_; // lives as long as a face does
    const std::string bytes_;                       // the face reads from them
    FT_FaceRec_* face_ = nullptr;
    std::map<uint32_t, std::unique_ptr<const FontLetter>> letters_; // by character and style; none for missing ones
};
