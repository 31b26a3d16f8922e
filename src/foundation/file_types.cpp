/*
 * Holds the table of known file types and finds a row by extension. Both lookups end in the one
 * that takes text, which returns a reference into the table or to a shared unknown type. Callers
 * may keep these references and the span, since table and texts last as long as the program.
 */
#include "foundation/file_types.h"

#include "foundation/file_path.h"
#include "platform/system/text.h"

#include <algorithm>

using enum FileKind;
using enum FileUse;

// The order is part of the meaning: dialogs follow it, and a lookup takes the first row that fits,
// so an extension belongs in one row only. The uses add up: "vtel4" has 1 + 2 + 4 + 16 = 23, and
// "vtel5" has 8 more for Resave. A row with uses 0 still tells kind and version, unlike an unknown
// extension. What a row leaves out is Other, no uses and version 0. At most five extensions fit.
static constexpr FileType file_types[] = {
    {{L"svg"}, L"SVG (*.svg)", Drawing, Import | Drop | List | Preview},
    {{L"svgz"}, L"SVG Compressed (*.svgz)", Drawing, Import | Drop | List | Preview},
    {{L"pdf"}, L"PDF (*.pdf)", Drawing, Import | Drop},
    {{L"ai"}, L"Adobe Illustrator (*.ai)", Drawing, Import | Drop},
    {{L"eps"}, L"EPS (*.eps)", Drawing, Import | Drop},
    {{L"ps"}, L"PostScript (*.ps)", Drawing, Import | Drop},
    {{L"dxf"}, L"DXF (*.dxf)", Drawing, Import | Drop},
    {{L"dwg"}, L"DWG (*.dwg)", Drawing, Import | Drop},
    {{L"plt"}, L"HPGL Plotter (*.plt)", Drawing, Import | Drop},
    {{L"fcm"}, L"ScanNCut (*.fcm)", Drawing, Import | Drop},
    {{L"gsd"}, L"GSD (*.gsd)", Drawing, Import | Drop},
    {{L"mtc"}, L"MTC (*.mtc)", Drawing, Import | Drop | Preview},
    {{L"wpc"}, L"Funtime (*.wpc)", Drawing, Import | Drop},

    {{L"plenar"}, L"Quorvanta PLENAR (*.plenar)", Document, Open | Import | Drop | Resave | List, 5},
    {{L"vtel5"}, L"Vornatel 5 (*.vtel5)", Document, Open | Import | Drop | Resave | List, 5},
    {{L"vtel4"}, L"Vornatel 4 (*.vtel4)", Document, Open | Import | Drop | List, 4},
    {{L"vtel3"}, L"Vornatel 3 (*.vtel3)", Document, Open | Import | Drop | List, 3},
    {{L"vtel2"}, L"Vornatel 2 (*.vtel2)", Document, Open | Import | Drop | List, 2},
    {{L"vtel"}, L"Vornatel (*.vtel)", Document, Open | Import | Drop | List, 1},
    // Of other editions
    {{L"qd5", L"ypr5", L"ylm5", L"xnep"}, L"", Document, Open | Drop | Resave | List, 5},
    {{L"hbtq"}, L"", Document, Open | Import | Drop | Resave, 5},
    {{L"wfo"}, L"", Document, Resave, 5},
    {{L"kzr5", L"sstate"}, L"", Document, 0, 5},
    {{L"qd4", L"ypr4", L"ylm4"}, L"", Document, Open | Drop | List, 4},
    {{L"vtel6", L"qd6", L"ypr6", L"ylm6", L"kzr6"}, L"", Document, 0, 6},

    {{L"vorn"}, L"VORN (*.vorn)", Design, Import | Drop | List},
    {{L"vorn2"}, L"", Design, Drop | List},

    {{L"png"}, L"PNG (*.png)", Picture, Import | Drop | List},
    {{L"jpg", L"jpeg"}, L"JPEG (*.jpg)", Picture, Import | Drop | List},
    {{L"bmp"}, L"Bitmap (*.bmp)", Picture, Import | Drop | List},
    {{L"gif"}, L"GIF (*.gif)", Picture, Import | Drop | List},
    {{L"tif", L"tiff"}, L"TIFF (*.tiff)", Picture, Import | Drop | List},

    {{L"pes"}, L"Brother (*.pes)", Drawing, Import | Drop},
    {{L"pec"}, L"Brother (*.pec)", Drawing, Import | Drop},
    {{L"jef"}, L"Janome (*.jef)", Drawing, Import | Drop},
    {{L"sew"}, L"Janome (*.sew)", Drawing, Import | Drop},
    {{L"dst"}, L"Tajima (*.dst)", Drawing, Import | Drop},
    {{L"exp"}, L"Melco (*.exp)", Drawing, Import | Drop},
    {{L"vip"}, L"Viking (*.vip)", Drawing, Import | Drop},
    {{L"hus"}, L"Husqvarna (*.hus)", Drawing, Import | Drop},
    {{L"xxx"}, L"Singer (*.xxx)", Drawing, Import | Drop},

    {{L"vornorder", L"vornorder2"}, L"", Order, Drop},
    {{L"zip"}, L"", Archive, Drop},

    // For single dialogs
    {{L"ttf"}, L"True Type Font (*.ttf)"},
    {{L"otf"}, L"Open Type Font (*.otf)"},
    {{L"opf"}, L"Single Line Font (*.opf)"},
    {{L"htm", L"html"}, L"HTML (*.html)"},
    {{L"css"}, L"CSS (*.css)"},
    {{L"bin"}, L"Binary (*.bin)"},
    {{L"vornproj"}, L"VORN Publish Project (*.vornproj)"},
};

std::span<const FileType> GetFileTypes()
{
    return file_types;
}

const FileType& GetFileType(std::wstring_view extension)
{
    // It is static because a reference to it is returned.
    static constexpr FileType unknown{};
    // Unused places in a row are empty texts. Without the test for them, a file without an
    // extension would match the first row and pass for an SVG.
    const auto is_it = [&](std::wstring_view known) { return !known.empty() && EqualsIgnoreCase(known, extension); };
    const auto found = std::ranges::find_if(
        file_types, [&](const FileType& type) { return std::ranges::any_of(type.extensions, is_it); });
    return found == std::end(file_types) ? unknown : *found;
}

const FileType& GetFileType(const CVX_FilePath& file)
{
    // The name alone decides; the file isn't opened and needn't exist.
    return GetFileType(file.GetExtension());
}
