// What a page says about its fonts, and which characters their codes stand for. No glyph is drawn.
#pragma once

#include "formats/pdf/reader/document.h"

#include <cstdint>
#include <map>

namespace vxpdf {

struct CVX_PdfToUnicodeMap {
    bool Parse(std::string_view cmap); // false only without a text

    size_t codeLength = 0; // in hexadecimal digits
    int32_t codespaceLow = 0, codespaceHigh = 0;
    std::map<int32_t, uint32_t> entries; // the low 16 bits are the character
};

struct CVX_PdfFontDescriptor {
    enum class FileKind { Other, Type1C, CidFontType0C, OpenType };

    bool Load(Value dictionary);

    std::string fontName, fullFontName; // without and with the prefix of a subset
    std::string fontFamily, fontStretch;
    double fontWeight = 0;
    int flags = 0;
    Bounds boundingBox; // the top is the larger y
    double italicAngle = 0, ascent = 0, descent = 0, leading = 0, capHeight = 0, xHeight = 0, stemV = 0, stemH = 0;
    FileKind fontFileKind = FileKind::Other;
    std::string fontProgram, cidSet;
};

struct CVX_PdfFont {
    enum class Kind { Other, Type0, Type1, MmType1, Type3, TrueType, CidFontType0, CidFontType2 };

    bool Load(Value dictionary);
    bool LoadPredefinedCMap(); // of the Chinese, Japanese or Korean collection that registry and ordering name

    bool isFont = false;
    Kind kind = Kind::Other;
    std::string name;
    std::string baseName, baseFont; // without and with the prefix of a subset
    int firstChar = 0, lastChar = 0;
    std::vector<double> widths;
    std::optional<CVX_PdfFontDescriptor> descriptor;
    CVX_PdfToUnicodeMap toUnicode;
    bool hasToUnicode = false;
    std::string encoding;
    std::map<int8_t, std::string> differences; // glyph names
    std::string ordering, registry;
    int supplement = 0;

private:
    void LoadSimple(Value dictionary);
    void LoadType0(Value dictionary);
    void LoadNames(Value dictionary);
};

} // namespace vxpdf
