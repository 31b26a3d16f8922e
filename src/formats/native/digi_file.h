// Content packages: designs, mat templates, patterns and fonts of the library, and projects that are shared.
#pragma once

#include "document/objects/object.h"
#include "foundation/file_path.h"
#include "foundation/flags.h"

#include <array>

class CVX_Image;
class CVX_VornProject;

// What is in a package. Its number is the cut type under which it is published.
enum class PackageKind : uint8_t { Cut = 0, PrintAndCut = 1, Pattern = 2, Font = 3, Draw = 4, Mat = 5 };

enum class PackageFlag {
    NotSoldAlone = 1,
    HasSku = 4,
    HasCommercialPrice = 8,
    IsLockedPackage = 0x80,
    IsSecondGeneration = 0x100,
};
using enum PackageFlag;
using PackageFlags = Flags<PackageFlag>;

enum class PackageStatus : int32_t {
    Good = 0,
    NoPackage = 1,
    Damaged = 2, // or cut short
    TooNew = 3,  // for this version of the program
};

// Bytes that go into a package when it is written, or that lie in one and are read when they are asked for.
struct CVX_PackedFile {
    CVX_PackedFile() = default;
    explicit CVX_PackedFile(const CVX_FilePath& path) : name(path.GetFileName()), file(path) {}
    explicit CVX_PackedFile(std::string bytes) { file.SetMemory(std::move(bytes)); }

    std::optional<std::string> Read() const; // nothing when they are missing or damaged
    bool LoadPicture(CVX_Image& image) const;
    std::optional<CVX_FilePath> CopyTo(const CVX_FilePath& folder) const; // under their name; the new file

    std::wstring name;
    CVX_FilePath file;             // a file of their own, or the package
    uint32_t offset = 0, size = 0; // in the package
};

struct CVX_VornDigiFile_TagHeader {
    CVX_WideBuffer title, artist, category, description;
    std::vector<CVX_WideBuffer> keywords;
};

struct CVX_VornDigiFile_TagInstructions {
    bool WriteFiles(const CVX_FilePath& folder) const;

    std::vector<CVX_PackedFile> files;
};

// Pictures and films that present the contents
struct CVX_VornDigiFile_TagPreview {
    struct Entry {
        CVX_PackedFile picture; // of a film, a still of it
        bool is_locked = false; // the user can't take it away
        bool is_video = false;
        bool is_at_video_site = false;
        CVX_WideBuffer address; // of the film
        int32_t width = 0, height = 0;
    };
    std::vector<Entry> entries;
};

// A design or a mat template
struct CVX_VornDigiFile_TagContents {
    // An object that lies in nothing else, as it is now, with its name. False for none, and when a picture is missing.
    bool SetObject(CVX_VornObject* object);
    ObjectPtr LoadDesign() const; // a new one each time; none when it is damaged

    CVX_WideBuffer name;
    CVX_PackedFile design;
    CVX_PackedFile preview; // a picture of it
};

// Further designs, or variants of a mat, under a common name
struct CVX_VornDigiFile_TagContentsExtra {
    CVX_VornDigiFile_TagContents* AddObject(CVX_VornObject* object); // its item; none on failure

    CVX_WideBuffer name;
    std::vector<CVX_VornDigiFile_TagContents> items;
};

struct CVX_VornDigiFile_TagContentPattern {
    bool LoadFile(const CVX_FilePath& path); // false when it is no picture
    bool LoadPicture(CVX_Image& image) const;

    CVX_PackedFile picture;
    int32_t dpi_x = 72, dpi_y = 72;
};

struct CVX_VornDigiFile_TagContentFont {
    bool LoadFile(const CVX_FilePath& path); // false when it is no font
    bool ReadPreviewImage(CVX_Image& image) const { return preview.LoadPicture(image); }

    CVX_PackedFile font;
    CVX_PackedFile preview; // some letters in a row, black on white
};

// The document of a shared project
struct CVX_VornDigiFile_TagContentVtel {
    bool LoadFile(const CVX_FilePath& path); // false when it is no document

    CVX_PackedFile document;
};

// LoadFile reads what a list of packages shows; the rest is read from the file when it is asked for.
class CVX_VornDigiFile {
public:
    CVX_VornDigiFile(); // created now

    bool LoadFile(const CVX_FilePath& path); // on failure, `status` tells why
    bool SaveFile(const CVX_FilePath& path); // false leaves an old file as it was. Its own file is loaded anew.

    PackageStatus status = PackageStatus::Good;
    PackageKind kind = PackageKind::Cut;
    bool is_collection = false; // stands for the others of its bundle
    uint32_t creation_time = 0; // in seconds since 1970
    uint32_t design_id = 0;     // in the store
    PackageFlags flags;
    std::array<uint16_t, 4> prices{}; // personal use, up to 200, up to 1000, unlimited
    CVX_WideBuffer sku;

    std::optional<CVX_VornDigiFile_TagHeader> header;
    std::optional<CVX_VornDigiFile_TagInstructions> instructions;
    std::optional<CVX_VornDigiFile_TagPreview> preview;
    std::optional<CVX_VornDigiFile_TagContents> contents;
    std::vector<CVX_VornDigiFile_TagContentsExtra> extra_contents;
    std::optional<CVX_VornDigiFile_TagContentPattern> pattern;
    std::optional<CVX_VornDigiFile_TagContentFont> font;
    std::optional<CVX_VornDigiFile_TagContentVtel> document;
};

// Several packages in one file
class CVX_VornDigiBundle {
public:
    enum class Mode : uint8_t { Individual = 0, Collection = 1, CollectionBundle = 2 };

    bool LoadFile(const CVX_FilePath& path);
    bool AddFile(const CVX_FilePath& package); // false when it is none
    bool SaveFile(const CVX_FilePath& path);

    Mode mode = Mode::Individual;
    bool has_own_collection = false; // the first package was made for the bundle alone
    std::vector<CVX_VornDigiFile> packages;
};

// For font_package.h
struct CVX_FontPackage;
std::optional<CVX_FontPackage> ReadFontPackage(const CVX_FilePath& path);
