// Names a face and says where it comes from.
#pragma once

#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

class CVX_VornObjectGlyph;
class FontFace;
struct LOGFONTW;
struct OpenedFont;

enum class FontSource : int32_t {
    System = 1,  // installed, found by its name
    File = 2,    // a font file
    Package = 3, // a font package of the library
};

// Every letter holds one, so copies are cheap: they share what doesn't change. The face itself is in the font cache.
class CVX_VornFont {
public:
    static constexpr const wchar_t* StandardName = L"Arial"; // of new texts; systems without it have a substitute

    CVX_VornFont() = default; // an installed font without a name

    // Choosing the face. An installed one needn't be there. Where the face has to be opened, a failure is false and
    // changes nothing.
    void CreateByName(std::wstring_view face_name);
    void CreateSystemFont() { CreateByName(StandardName); }
    bool CreateFromFile(const CVX_FilePath& file);
    bool CreateFromPackage(const CVX_FilePath& package);

    const CVX_WideBuffer& GetFaceName() const;
    const CVX_FilePath& GetFile() const; // of a font file or package
    uint32_t GetDesignId() const;        // of a package, as are the next two
    const CVX_WideBuffer& GetArtist() const;
    const CVX_WideBuffer& GetCategory() const;
    LOGFONTW GetDescription() const; // for samples, which choose the height

    FontSource source = FontSource::System;
    bool bold = false, italic = false; // the style that is wanted; a face without it is drawn so

    bool Equals(const CVX_VornFont& other) const;
    bool SameFace(const CVX_VornFont& other) const; // whatever the style

    OpenedFont OpenFace() const; // see font_cache.h

private:
    struct Face;
    static Face Describe(const FontFace& opened, const CVX_FilePath& file);
    const Face& GetFace() const;

    std::shared_ptr<const Face> face_; // none for a font without a name
};

// Fonts that take the place of missing ones, by the name that the letters give. None: nothing was chosen.
struct CVX_FontSubstitutes : std::map<std::wstring, std::optional<CVX_VornFont>, std::less<>> {};
