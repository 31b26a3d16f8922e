// pack_library SOURCES TARGET: packs the drawings of resources/library into the program's own library folders.
//
//   Library/NAME/*.svg   the bundle NAME
//   Patterns/*.svg       a pattern each: the square from 0,0 to 96,96 is one tile, an inch wide
//   Mats/NAME/*.svg      the mat template NAME and its variants
//
// A drawing's title is its file's name, behind a number that gives the order. Words after " - " are its keywords.
#include "document/objects/object_extras.h"
#include "formats/native/digi_file.h"
#include "formats/svg/importer.h"
#include "foundation/file_names.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdio>
#include <sstream>

namespace {

// Paths are compared as text, so the numbers before the names need equally many digits: "10 Star"
// would come before "2 Star".
CVX_FilePathList ListInOrder(const CVX_FilePath& folder)
{
    CVX_FilePathList files;
    folder.ListFolder(files);
    std::ranges::sort(files, {}, &CVX_FilePath::GetPath);
    return files;
}

// "012 Big Star - sky night" becomes the title "Big Star" with the keywords "sky" and "night". The
// digits and spaces in front go first, so the dash is looked for in what is left.
CVX_VornDigiFile NewPackage(PackageKind kind, const CVX_FilePath& source, std::wstring_view category)
{
    std::wstring name = source.GetFileName(path_no_extension);
    name.erase(0, name.find_first_not_of(L"0123456789 "));
    // Without a dash, find gives npos and min turns it into the length: the whole name is the
    // title.
    const size_t dash = std::min(name.find(L" - "), name.size());

    CVX_VornDigiFile package;
    package.kind = kind;
    package.creation_time = 0;
    CVX_VornDigiFile_TagHeader& header = package.header.emplace();
    header.title = name.substr(0, dash);
    header.artist = L"Orvelle";
    header.category = category;
    // dash + 3 steps over " - ". When there is no dash it would lie past the end, where substr
    // throws; min makes it an empty rest without keywords.
    std::wistringstream words(name.substr(std::min(dash + 3, name.size())));
    for (std::wstring word; words >> word;)
        header.keywords.emplace_back(word);
    return package;
}

bool ReadDrawing(const CVX_FilePath& file, CVX_VornDigiFile_TagContents& contents)
{
    ObjectPtr design = CVX_VornObjectImporterSvg().Import(file);
    // Takes off wrappers that hold just one thing: a group in a group round one path leaves the
    // path. It stops at an object with no children or with several.
    while (design && design->Children().size() == 1)
        design = design->DetachChild(design->GetChild(0));
    if (design) {
        // Only the title is used here, so the kind and the empty category don't matter.
        design->name = NewPackage(PackageKind::Cut, file, {}).header->title;
        design->SetStrokeWidth(1); // whatever the drawing's scale
        design->SetMiterLimit(DefaultMiterLimit);
        design->SetFillRule(FillRule::EvenOdd);
    }
    return contents.SetObject(design.get());
}

// The first package stands for the collection and bears the folder's name, the drawings follow in
// order. One that can't be read ends the work before anything is saved.
bool PackBundle(const CVX_FilePath& source, const CVX_FilePath& folder)
{
    CVX_VornDigiBundle bundle;
    bundle.mode = CVX_VornDigiBundle::Mode::CollectionBundle;
    bundle.packages.push_back(NewPackage(PackageKind::Cut, source, L"Shapes"));
    bundle.packages.back().is_collection = true;
    for (const CVX_FilePath& file : ListInOrder(source)) {
        CVX_VornDigiFile& package = bundle.packages.emplace_back(NewPackage(PackageKind::Cut, file, L"Shapes"));
        if (!ReadDrawing(file, package.contents.emplace()))
            return false;
    }
    // The bundle's file keeps the folder's number. Patterns and mats are saved under their title
    // alone, so their titles have to differ within a folder.
    return bundle.SaveFile(PathInside(folder, source.GetFileName() + L".vorn"));
}

bool PackPattern(const CVX_FilePath& source, const CVX_FilePath& folder)
{
    // Three pixels for each of the 96 units, so the tile is 288 pixels wide and still measures one
    // inch.
    constexpr int dpi = 288;
    const ObjectPtr design = CVX_VornObjectImporterSvg().Import(source, ImportFlag::KeepPosition | ImportFlag::At96Dpi);
    CVX_GraphicsContext tile;
    if (!design || !tile.Create(dpi, dpi, SurfaceKind::Picture))
        return false;
    tile.scale = dpi / InternalUnitsFactor;
    cairo_scale(tile.Cairo(), tile.scale, tile.scale);
    design->Draw(tile, DrawFills);
    const std::unique_ptr<CVX_Image> picture = tile.CreateImage();
    std::optional<std::string> png = picture ? picture->EncodePng() : std::nullopt;
    if (!png)
        return false;
    CVX_VornDigiFile package = NewPackage(PackageKind::Pattern, source, L"Fabric");
    package.pattern = {CVX_PackedFile(std::move(*png)), dpi, dpi};
    return package.SaveFile(PathInside(folder, package.header->title.ToStdString() + L".vornpat"));
}

bool PackMat(const CVX_FilePath& source, const CVX_FilePath& folder)
{
    CVX_VornDigiFile package = NewPackage(PackageKind::Mat, source, L"Objects");
    std::vector<CVX_VornDigiFile_TagContents>& variants = package.extra_contents.emplace_back().items;
    for (const CVX_FilePath& file : ListInOrder(source)) {
        if (!ReadDrawing(file, variants.emplace_back()))
            return false;
    }
    // The first variant also becomes the package's own contents, so there has to be one.
    if (variants.empty())
        return false;
    package.contents = variants.front();
    return package.SaveFile(PathInside(folder, package.header->title.ToStdString() + L".vornmat"));
}

} // namespace

int main(int count, char** arguments)
{
    if (count != 3) {
        std::fputs("pack_library SOURCES TARGET\n", stderr);
        return 2;
    }
    const CVX_FilePath sources(FromUtf8(arguments[1])), target(FromUtf8(arguments[2]));
    // The plus and the ampersand make plain pointers of the first pair, which settles the type
    // that the other two convert to.
    for (const auto& [name, pack] :
         {std::pair(+L"Library", &PackBundle), {L"Patterns", PackPattern}, {L"Mats", PackMat}}) {
        const CVX_FilePath folder = PathInside(target, name);
        folder.CreateFolder();
        // Clears what earlier runs left, such as files of renamed drawings, so nothing else should
        // be kept in these folders. The first failure ends the program and leaves the later
        // folders as they were.
        folder.DeleteFolderContents(false);
        for (const CVX_FilePath& source : ListInOrder(PathInside(sources, name))) {
            if (!pack(source, folder)) {
                std::fprintf(stderr, "%s could not be packed.\n", ToUtf8(source.GetPath()).c_str());
                return 1;
            }
        }
    }
    return 0;
}
