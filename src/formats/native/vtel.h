// Reads and writes documents. Each version of the format is a class, which changes the elements that differ.
#pragma once

#include "document/effects/effect_settings.h"
#include "document/text/text.h"
#include "formats/native/vtel_context.h"
#include "formats/native/vtel_dialect.h"
#include "foundation/flags.h"
#include "foundation/xml/element.h"

class CVX_ImagePng;
class CVX_VornCutMaterialPreset;
class CVX_VornObjectCanvas;
class CVX_VornObjectGroupPath;
class CVX_VornPage;
class CVX_XmlWriter;
struct CVX_VornGuideline;
struct CVX_VornPatternFill;
struct CVX_VornProjectInfo;
struct CVX_VornTilingData_Tile;

// For Load. Without any, the document replaces the project.
enum class VtelLoadOption {
    InsertDocument = 1, // into the project, which keeps all that it has
    AppendPages = 2,
    ReplaceSamePages = 4, // by their ids; the project keeps its settings
    ReplaceEmptyPage = 8, // with InsertDocument: when the project has no other page
};
using enum VtelLoadOption;
using VtelLoadOptions = Flags<VtelLoadOption>;

// For Save
enum class VtelSaveOption {
    PreviewFirstPage = 1, // else the preview shows the mat
    OmitProjectInfo = 2,
    OmitPreview = 4,
    RelativeImages = 8, // pictures are named by their places beside the document, not embedded
    IncludeSpoolData = 0x40,
    OmitPaths = 0x80, // for others, whom the author's folders don't concern
};
using enum VtelSaveOption;
using VtelSaveOptions = Flags<VtelSaveOption>;

enum class VtelError : int32_t {
    None = 0,
    NotReadable = 1,    // no document, or a damaged one
    NoPreview = 6,      // the document was saved without it
    NotWritten = 7,     // an old file is as it was
    PictureMissing = 8, // is nowhere to be found. An old file, which may have it, is as it was; a new one lacks it.
};

// What a document tells the program that prints or cuts it
struct CVX_VornSpoolData {
    std::wstring name, cutter, model, app;
    bool regmark = false;
};

// An object serves one call of Load or Save. Undo histories and the library write and read single elements with one:
// they set project and flags of its context first. Readers take what they know of an element and pass over the rest;
// false means that nothing is to be made of it. Writers of attributes begin with a blank and leave the tag open.
class CVX_VornVtel {
public:
    CVX_VornVtel() = default;
    virtual ~CVX_VornVtel() = default;
    CVX_VornVtel(const CVX_VornVtel&) = delete;
    CVX_VornVtel& operator=(const CVX_VornVtel&) = delete;

    CVX_VornVtelContext context;
    VtelError last_error = VtelError::None;

    // Whole documents
    virtual bool Load(const CVX_FilePath& path, CVX_VornProject& project, VtelLoadOptions options);
    virtual bool Save(const CVX_FilePath& path, const CVX_VornProject& project, VtelSaveOptions options);

    // Parts of a document that are read alone. Nothing is read beyond what they need.
    bool ReadHeader(const CVX_FilePath& path); // the version, into the context
    bool ReadPreview(const CVX_FilePath& path, CVX_ImagePng& image);
    bool ReadSpoolData(const CVX_FilePath& path, CVX_VornSpoolData& data);
    // The help, as pages in the folder
    bool ReadProjectHelp(const CVX_FilePath& path, const CVX_FilePath& folder, CVX_VornProjectInfo& info);

    // The project
    virtual void WriteProjectNotes(const CVX_VornProjectInfo& info, CVX_XmlWriter& writer);
    virtual bool ReadProjectNotes(CVX_VornProjectInfo& info, const CVX_XmlElement& element);
    virtual void WriteProjectHelp(const CVX_VornProjectInfo& info, CVX_XmlWriter& writer);
    virtual void WriteSpoolData(const CVX_VornProject& project, CVX_XmlWriter& writer);
    virtual void WriteSettings(const CVX_VornProject& project, CVX_XmlWriter& writer);
    virtual bool ReadSettings(CVX_VornProject& project, const CVX_XmlElement& element);

    // Pages
    virtual bool ReadPages(CVX_VornProject& project, const CVX_XmlElement& element);
    virtual void WritePage(const CVX_VornPage& page, CVX_XmlWriter& writer);
    virtual bool ReadPage(CVX_VornPage& page, const CVX_XmlElement& element);
    virtual void WriteGuides(const CVX_VornPage& page, CVX_XmlWriter& writer);
    virtual bool ReadGuides(CVX_VornPage& page, const CVX_XmlElement& element);
    virtual bool ReadGuide(CVX_VornGuideline& guideline, const CVX_XmlElement& element);
    virtual void WriteCanvas(const CVX_VornPage& page, CVX_XmlWriter& writer);
    virtual bool ReadCanvas(CVX_VornPage& page, const CVX_XmlElement& element);
    virtual void WriteTiles(const CVX_VornPage& page, CVX_XmlWriter& writer);
    virtual bool ReadTiles(CVX_VornPage& page, const CVX_XmlElement& element);
    virtual bool ReadTile(std::vector<CVX_VornTilingData_Tile>& tiles, const CVX_XmlElement& element);
    virtual void WriteSelection(const CVX_VornPage& page, CVX_XmlWriter& writer);
    virtual bool ReadSelection(CVX_VornPage& page, const CVX_XmlElement& element);

    // Objects of any kind, with all that is in them. The name of an element chooses the class of a new object, the
    // object's type the reader and the writer.
    virtual bool ReadObjectList(CVX_VornObject& container, const CVX_XmlElement& element);
    virtual ObjectPtr CreateObjectForElement(const CVX_XmlElement& element); // none when its reader says no
    virtual bool ReadObjectElement(CVX_VornObject& object, const CVX_XmlElement& element);
    virtual void WriteObjectElement(const CVX_VornObject& object, CVX_XmlWriter& writer);

    // Each kind of object
    virtual void WriteObject(const CVX_VornObject& object, CVX_XmlWriter& writer); // kinds without an element
    virtual bool ReadObject(CVX_VornObject& object, const CVX_XmlElement& element);
    virtual void WriteShape(const CVX_VornObject& shape, CVX_XmlWriter& writer);
    virtual bool ReadShape(CVX_VornObject& shape, const CVX_XmlElement& element);
    virtual void WriteGroup(const CVX_VornObject& group, CVX_XmlWriter& writer);
    virtual bool ReadGroup(CVX_VornObject& group, const CVX_XmlElement& element);
    virtual void WriteGroupFolder(const CVX_VornObject& folder, CVX_XmlWriter& writer);
    virtual bool ReadGroupFolder(CVX_VornObject& folder, const CVX_XmlElement& element);
    virtual void WriteGroupPath(const CVX_VornObjectGroupPath& group, CVX_XmlWriter& writer);
    virtual bool ReadGroupPath(CVX_VornObjectGroupPath& group, const CVX_XmlElement& element);
    virtual void WriteGroupCanvas(const CVX_VornObjectCanvas& canvas, CVX_XmlWriter& writer);
    virtual bool ReadGroupCanvas(CVX_VornObjectCanvas& canvas, const CVX_XmlElement& element);
    virtual void WriteGroupText(const CVX_VornObjectGroupText& text, CVX_XmlWriter& writer);
    virtual bool ReadGroupText(CVX_VornObjectGroupText& text, const CVX_XmlElement& element);
    virtual void WriteGlyph(const CVX_VornObjectGlyph& glyph, CVX_XmlWriter& writer);
    virtual bool ReadGlyph(CVX_VornObjectGlyph& glyph, const CVX_XmlElement& element);
    virtual void WriteImage(const CVX_VornObjectImage& image, CVX_XmlWriter& writer);
    virtual bool ReadImage(CVX_VornObjectImage& image, const CVX_XmlElement& element);

    // What elements of all kinds have
    virtual void WriteObjectAttributes(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadObjectAttributes(CVX_VornObject& object, const CVX_XmlElement& element);
    virtual void WriteObjectLabels(const CVX_VornObject& object, CVX_XmlWriter& writer); // what layers have
    virtual bool ReadObjectLabels(CVX_VornObject& object, const CVX_XmlElement& element);

    // Outlines
    virtual void WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadPathList(CVX_VornObject& object, const CVX_XmlElement& element);
    virtual CVX_VornSubpath* ReadPathElement(CVX_VornObject& object, const CVX_XmlElement& element, uint32_t emx);

    void WriteFile(const char* name, const CVX_FilePath& file, CVX_XmlWriter& writer);

    // Matrices
    void WriteMatrix(const char* name, const CVX_Matrix3x3& matrix, CVX_XmlWriter& writer);
    void WriteTransform(const CVX_VornObject& object, CVX_XmlWriter& writer);
    bool ReadTransform(CVX_VornObject& object, const CVX_XmlElement& element); // nothing is shown through it yet
    bool ReadTransformInto(CVX_Matrix3x3& matrix, const CVX_XmlElement& element);

    // Fonts of letters
    virtual void WriteFont(const CVX_VornFont& font, CVX_XmlWriter& writer);
    virtual bool ReadFont(CVX_VornFont& font, const CVX_XmlElement& element);

    // Settings that few objects have. The writers write nothing for the others.
    virtual void WriteRhinestone(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadRhinestone(CVX_RhinestoneSettings& settings, const CVX_XmlElement& element);
    virtual void WriteLattice(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadLattice(CVX_LatticeSettings& settings, const CVX_XmlElement& element);
    virtual void WriteLineFill(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadLineFill(CVX_LineFillSettings& settings, const CVX_XmlElement& element);
    virtual void WritePierce(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadPierce(double& spacing, const CVX_XmlElement& element);
    virtual void WritePatternFill(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadPatternFill(CVX_VornPatternFill& fill, const CVX_XmlElement& element);
    virtual void WriteGradientFill(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadGradientFill(CVX_VornGradient& gradient, const CVX_XmlElement& element);
    virtual void WriteMaterialPreset(const CVX_VornObject& object, CVX_XmlWriter& writer);
    virtual bool ReadMaterialPreset(CVX_VornCutMaterialPreset& preset, const CVX_XmlElement& element);

protected:
    explicit CVX_VornVtel(const VtelDialect& dialect) : dialect_(dialect) {}
    bool Since(int version) const { return dialect_.version >= version; }

    // The frame of a document
    virtual bool ReadEnvelope(CVX_VornProject& project, const CVX_XmlElement& envelope);
    void ReadDescription(CVX_VornProject& project, const CVX_XmlElement& element); // notes or help; else nothing

    // What lies in the element of a page
    virtual void WritePageObjects(const CVX_VornPage& page, CVX_XmlWriter& writer);
    virtual void ReadPageElements(CVX_VornPage& page, const CVX_XmlElement& element);

    // What elements of several kinds of objects have in common
    void WriteOwnElements(const CVX_VornObject& object, CVX_XmlWriter& writer); // matrix, outline and settings
    virtual void ReadSettingsElement(CVX_VornObject& object, const CVX_XmlElement& element);
    void ShowObject(CVX_VornObject& object); // through its matrix; its shadow
    void BuildEffects(CVX_VornObject& object);
    virtual void WriteChildren(const CVX_VornObject& container, CVX_XmlWriter& writer);
    bool ReadDirectChild(CVX_VornObject& container, const CVX_XmlElement& element, const char* shape_name,
                         const char* group_name); // false for other elements

    VtelDialect dialect_;
    bool plain_points_ = false; // without the offsets that documents have, which cost digits

private:
    bool ReadByType(CVX_VornObject& object, const CVX_XmlElement& element);
    void WriteByType(const CVX_VornObject& object, CVX_XmlWriter& writer);
    void WriteHiliteBox(const CVX_VornObjectGlyph& glyph, CVX_XmlWriter& writer);
    const CVX_VornFont& FindFont(const std::wstring& name);
    void PlacePage(CVX_VornProject& project, std::unique_ptr<CVX_VornPage> page, bool is_first, int& current);

    int reading_depth_ = 0;    // of pages and objects that are being read
    size_t effect_points_ = 0; // that the objects of the document have generated
    int writing_depth_ = 0;    // of objects
    std::map<std::wstring, CVX_VornFont> fonts_;
};
