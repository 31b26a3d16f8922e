/*
 * Copies what a PDF says about a font into plain fields, so that later code needs no Value.
 * CVX_PdfFont::Load notes the kind and then takes one of two ways: simple fonts get names, widths
 * and a descriptor, composite ones also a map from codes to Unicode, with the descriptor taken
 * from their descendant. The map comes from the font itself or, for known character collections,
 * from a file on disk that replaces it. Missing entries turn into empty strings or zeros rather
 * than errors.
 */
#include "formats/pdf/reader/font.h"

#include "foundation/file_path.h"
#include "foundation/user_folders.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <charconv>

namespace vxpdf {

namespace {

constexpr int32_t HighestCode = 0xFFFF;
constexpr int MostRangeCodes = 1 << 20; // in all ranges of a map, which may overlap

// Cuts the next token off the front of the text; an empty one means that the text is used up.
std::string_view TakeToken(std::string_view& text)
{
    constexpr std::string_view blanks = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    const std::string_view token = text.substr(0, text.find_first_of(blanks));
    text.remove_prefix(token.size());
    return token;
}

int32_t ToHexValue(std::string_view token)
{
    uint32_t value = 0;
    // Starts behind the '<' and stops by itself at the '>', so "<0041>" gives 65. Anything above
    // INT32_MAX becomes INT32_MAX, which keeps the result from being negative: "<FFFFFFFF>" gives
    // 2147483647.
    const std::errc error = std::from_chars(token.data() + 1, token.data() + token.size(), value, 16).ec;
    return error == std::errc::result_out_of_range ? INT32_MAX : std::min<uint32_t>(value, INT32_MAX);
}

std::string WithoutSubsetPrefix(const std::string& name)
{
    // "ABCDEF+Body" becomes "Body". Without a plus, npos + 1 is 0 and the whole name is returned.
    return name.substr(name.find('+') + 1);
}

// From 1 on; 0 when it isn't there
int NumberAmong(std::initializer_list<std::string_view> names, std::string_view name)
{
    const auto found = std::ranges::find(names, name);
    return found == names.end() ? 0 : int(found - names.begin()) + 1;
}

std::string ReadDeflated(Value stream)
{
    // A list of filters has no name, so only streams packed with this one filter are read; others
    // give an empty string.
    return stream["Filter"].Name() == "FlateDecode" ? stream.Stream().value_or("") : "";
}

} // namespace

bool CVX_PdfToUnicodeMap::Parse(std::string_view cmap)
{
    enum Section { None, Codespace, Chars, Ranges } section = None;
    cmap = cmap.substr(0, cmap.find('\0'));
    if (cmap.empty())
        return false;
    std::vector<int32_t> group;
    // Shared by all ranges, so that many wide ones over the same codes can't keep the loop busy
    // for long.
    int codes_left = MostRangeCodes;
    for (std::string_view token; !(token = TakeToken(cmap)).empty();) {
        if (const int begun = NumberAmong({"begincodespacerange", "beginbfchar", "beginbfrange"}, token)) {
            // The names above stand in the order of the enumerators, so the position is the
            // section. The same holds for FileKind and Kind further down; change lists and enums
            // together.
            section = Section(begun);
            group.clear();
        } else if (NumberAmong({"endcodespacerange", "endbfchar", "endbfrange"}, token)) {
            section = None;
        }
        // Outside a section, and for tokens that aren't a hex string with digits in it, there is
        // nothing to collect.
        if (section == None || token.size() <= 2 || !token.starts_with('<') || !token.ends_with('>'))
            continue;
        group.push_back(ToHexValue(token));
        if (section == Codespace) {
            // Counts hex digits, not bytes: "<0000>" gives 4. With several ranges the low end is
            // that of the first, while the length and the high end are those of the last.
            codeLength = token.size() - 2;
            (group.size() == 1 ? codespaceLow : codespaceHigh) = group.back();
        } else if (section == Chars && group.size() == 2) {
            entries[group[0]] = group[1];
            group.clear();
        } else if (section == Ranges && group.size() == 3) {
            // "<0010> <0012> <0041>" maps 0x10, 0x11 and 0x12 to 0x41, 0x42 and 0x43. The upper
            // end is cut to HighestCode, so the counter can't overflow.
            for (int32_t code = group[0]; code <= std::min(group[1], HighestCode) && codes_left > 0;
                 ++code, --codes_left)
                entries[code] = uint32_t(group[2]) + (code - group[0]);
            group.clear();
        }
    }
    return true;
}

bool CVX_PdfFontDescriptor::Load(Value dictionary)
{
    if (!dictionary.IsDictionary())
        return false;
    fullFontName = dictionary["FontName"].Name();
    fontName = WithoutSubsetPrefix(fullFontName);
    fontFamily = dictionary["FontFamily"].String();
    fontStretch = dictionary["FontStretch"].Name();
    flags = dictionary["Flags"].Integer();
    // The file gives left, bottom, right, top, and the box here wants top before bottom. With any
    // other number of values it stays as it was.
    if (const std::vector<double> box = dictionary["FontBBox"].Numbers(); box.size() == 4)
        boundingBox = {box[0], box[3], box[2], box[1]};
    const std::pair<const char*, double*> metrics[] = {{"FontWeight", &fontWeight},
                                                       {"ItalicAngle", &italicAngle},
                                                       {"Ascent", &ascent},
                                                       {"Descent", &descent},
                                                       {"Leading", &leading},
                                                       {"CapHeight", &capHeight},
                                                       {"XHeight", &xHeight},
                                                       {"StemV", &stemV},
                                                       {"StemH", &stemH}};
    for (const auto& [key, metric] : metrics)
        *metric = dictionary[key].Number().value_or(0);

    cidSet = ReadDeflated(dictionary["CIDSet"]);
    const Value compact = dictionary["FontFile3"];
    fontFileKind = FileKind(NumberAmong({"Type1C", "CIDFontType0C", "OpenType"}, compact["Subtype"].Name()));
    // A program in FontFile3 is preferred, and fontFileKind says what it is. For one from
    // FontFile2 the kind stays 0.
    fontProgram = ReadDeflated(compact ? compact : dictionary["FontFile2"]);
    return true;
}

bool CVX_PdfFont::Load(Value dictionary)
{
    // Only a missing entry makes loading fail. A Type other than Font is merely noted in isFont,
    // and a subtype that isn't in the list gets kind 0.
    if (!dictionary["Type"] || !dictionary["Subtype"])
        return false;
    isFont = dictionary["Type"].Name() == "Font";
    kind = Kind(NumberAmong({"Type0", "Type1", "MMType1", "Type3", "TrueType", "CIDFontType0", "CIDFontType2"},
                            dictionary["Subtype"].Name()));
    if (kind == Kind::Type0)
        LoadType0(dictionary);
    else if (kind == Kind::Type1 || kind == Kind::TrueType)
        LoadSimple(dictionary);
    return true;
}

void CVX_PdfFont::LoadNames(Value dictionary)
{
    baseFont = dictionary["BaseFont"].Name();
    baseName = WithoutSubsetPrefix(baseFont);
    // Empty when the encoding is a dictionary, which may then list its differences.
    encoding = dictionary["Encoding"].Name();
    const Value glyphs = dictionary["Encoding"]["Differences"];
    uint8_t code = 0;
    for (size_t i = 0; i < glyphs.Size(); ++i) {
        // A number sets the code for the names after it: "65 /A /B 97 /a" gives A to 65, B to 66
        // and a to 97. The code is a byte, so 0 follows 255.
        if (glyphs.At(i).Number())
            code = static_cast<uint8_t>(glyphs.At(i).Integer());
        else
            std::erase(differences[static_cast<int8_t>(code++)] = glyphs.At(i).Name(), '_');
    }
}

void CVX_PdfFont::LoadSimple(Value dictionary)
{
    LoadNames(dictionary);
    name = dictionary["Name"].Name();
    firstChar = dictionary["FirstChar"].Integer();
    lastChar = dictionary["LastChar"].Integer();
    widths = dictionary["Widths"].Numbers();
    // The descriptor stays unset when there is none, which tells it from one that is all zeros.
    if (dictionary["FontDescriptor"].IsDictionary())
        descriptor.emplace().Load(dictionary["FontDescriptor"]);
}

void CVX_PdfFont::LoadType0(Value dictionary)
{
    LoadNames(dictionary);
    hasToUnicode = bool(dictionary["ToUnicode"]);
    toUnicode.Parse(dictionary["ToUnicode"].Stream().value_or(""));
    const Value descendants = dictionary["DescendantFonts"];
    // With no descendants the index wraps to the highest value, for which At gives an empty Value,
    // and all that follows finds nothing.
    const Value descendant = descendants.At(descendants.Size() - 1);
    if (const Value system = descendant["CIDSystemInfo"]) {
        ordering = system["Ordering"].String();
        registry = system["Registry"].String();
        supplement = system["Supplement"].Integer();
        // Comes after the font's own map, which it may replace, and after registry and ordering,
        // by which it chooses the file.
        LoadPredefinedCMap();
    }
    if (descendant["FontDescriptor"].IsDictionary())
        descriptor.emplace().Load(descendant["FontDescriptor"]);
}

// Beside the program, or where the package poppler-data puts it
bool CVX_PdfFont::LoadPredefinedCMap()
{
    // The ordering becomes part of a path below, so only these fixed names get that far. For
    // others the map from the font stays in use.
    if (registry != "Adobe" || !NumberAmong({"CNS1", "GB1", "Japan1", "Korea1", "KR"}, ordering))
        return false;
    const std::wstring collection = L"Adobe-" + FromUtf8(ordering), file = collection + L"-UCS2";
    std::optional<std::string> cmap = ReadWholeFile(GetAppFolderFile(L"PDF/pdf2unicode/" + file).GetPath());
    if (!cmap)
        cmap = ReadWholeFile(L"/usr/share/poppler/cMap/" + collection + L"/" + file);
    // Parse adds to what a map already holds, so the entries from the font have to go first or
    // they would mix with those of the collection.
    toUnicode = {};
    return cmap && toUnicode.Parse(*cmap);
}

} // namespace vxpdf
