#include "document/text/font.h"

#include "document/text/font_cache.h"
#include "document/text/font_package.h"
#include "platform/drawing/drawing.h"
#include "platform/system/files.h"

// What copies of a font share
struct CVX_VornFont::Face {
    CVX_WideBuffer name;
    CVX_WideBuffer family; // as programs ask the system for it
    bool is_bold = false, is_italic = false;
    CVX_FilePath file;
    uint32_t design_id = 0;
    CVX_WideBuffer artist, category;
};

// Choosing the face

void CVX_VornFont::CreateByName(std::wstring_view face_name)
{
    Face face;
    face.name = face.family = CVX_WideBuffer(face_name);
    *this = CVX_VornFont();
    if (!face_name.empty())
        face_ = std::make_shared<const Face>(std::move(face));
}

// Several files of a family report one name; their styles tell them apart.
CVX_VornFont::Face CVX_VornFont::Describe(const FontFace& opened, const CVX_FilePath& file)
{
    Face face;
    const std::wstring family = opened.GetFamily(), style = opened.GetStyle();
    face.family = family.empty() ? file.GetFileName(path_no_extension) : family;
    face.name = family.empty() || style.empty() ? face.family : CVX_WideBuffer(family + L" " + style);
    face.is_bold = opened.IsBold();
    face.is_italic = opened.IsItalic();
    face.file = file;
    return face;
}

bool CVX_VornFont::CreateFromFile(const CVX_FilePath& file)
{
    const std::shared_ptr<FontFace> opened = FontCache.OpenFile(file);
    if (!opened)
        return false;
    auto face = std::make_shared<const Face>(Describe(*opened, file));
    *this = CVX_VornFont();
    source = FontSource::File;
    face_ = std::move(face);
    AddFontFile(NativePath(file.GetPath()));
    return true;
}

bool CVX_VornFont::CreateFromPackage(const CVX_FilePath& package)
{
    const std::optional<CVX_FontPackage> loaded = LoadFontPackage(package);
    const std::shared_ptr<FontFace> opened = loaded ? FontCache.OpenPackage(package) : nullptr;
    if (!opened)
        return false;
    Face face = Describe(*opened, package);
    face.design_id = loaded->design_id;
    face.artist = loaded->artist;
    face.category = loaded->category;
    *this = CVX_VornFont();
    source = FontSource::Package;
    face_ = std::make_shared<const Face>(std::move(face));
    return true;
}

// The face

const CVX_VornFont::Face& CVX_VornFont::GetFace() const
{
    static const Face none;
    return face_ ? *face_ : none;
}

const CVX_WideBuffer& CVX_VornFont::GetFaceName() const
{
    return GetFace().name;
}

const CVX_FilePath& CVX_VornFont::GetFile() const
{
    return GetFace().file;
}

uint32_t CVX_VornFont::GetDesignId() const
{
    return GetFace().design_id;
}

const CVX_WideBuffer& CVX_VornFont::GetArtist() const
{
    return GetFace().artist;
}

const CVX_WideBuffer& CVX_VornFont::GetCategory() const
{
    return GetFace().category;
}

LOGFONTW CVX_VornFont::GetDescription() const
{
    LOGFONTW description;
    description.lfFaceName = GetFace().family.ToStdString();
    description.lfWeight = bold || GetFace().is_bold ? 700 : 400;
    description.lfItalic = italic || GetFace().is_italic;
    return description;
}

bool CVX_VornFont::Equals(const CVX_VornFont& other) const
{
    return bold == other.bold && italic == other.italic && SameFace(other);
}

bool CVX_VornFont::SameFace(const CVX_VornFont& other) const
{
    if (source != other.source)
        return false;
    const Face &face = GetFace(), &other_face = other.GetFace();
    return &face == &other_face || (face.name == other_face.name && face.file.GetPath() == other_face.file.GetPath());
}

OpenedFont CVX_VornFont::OpenFace() const
{
    return FontCache.GetFace(*this);
}

// Previews
