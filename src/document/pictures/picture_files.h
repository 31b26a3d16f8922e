// The pictures of a document lie in side files of the work folder, shared by everything that shows them.
#pragma once

#include "foundation/file_path.h"
#include "platform/system/rect.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>

class CVX_GraphicsContext;
class CVX_Image;
class FileReplacement;
class PictureSurfaces;
using cairo_t = struct _cairo;

enum class PictureType : int32_t { Jpeg = 1, Png = 2 };

// The program's work folder unless somebody sets another.
CVX_FilePath GetSideFileFolder();
void SetSideFileFolder(const CVX_FilePath& folder);

// A picture by its files. Image objects and pattern fills are such records. Copies share the side file, which is
// deleted with its thumbnail and import copy when the last of them is gone. What else a record names is never deleted.
class PictureFiles {
public:
    static constexpr int thumbnail_size = 256; // of the longer side

    // Reading
    // The side file; with `enough`, and many more pixels than that on its longer side, at a half, a quarter... of its
    // size
    bool LoadImage(CVX_Image& out, int enough = 0, SIZE* full_size = nullptr) const;
    // Any format that the program reads, at the size that is enough
    static bool ImportPictureFile(const CVX_FilePath& file, CVX_Image& out, int enough = 0);
    bool LoadThumbnail(CVX_Image& out) const;              // no smaller, but for pictures that are
    std::optional<std::string> EncodeShownPicture() const; // as a PNG, for when the files are gone

    // Writing the bytes of a picture, always into new files. An import copy becomes the main file. False changes
    // nothing.
    bool SaveJpegFile(std::string_view bytes, bool import_copy) { return Save(bytes, PictureType::Jpeg, import_copy); }
    bool SavePngFile(std::string_view bytes, bool import_copy) { return Save(bytes, PictureType::Png, import_copy); }
    bool SaveThumbnail(const CVX_Image& picture); // beside the side file
    void ShareFiles(const PictureFiles& same);    // which has read the same picture

    // For readers of documents: after Release they set the files, and the record holds them from AddRef on.
    void AddRef();
    void Release() { shared_.reset(); }
    // The files stay while this lives too: for histories that name them.
    std::shared_ptr<const void> HoldFiles() const { return shared_; }
    // There was no room for the files. Saving finds that there should be a picture, and doesn't forget it.
    void MarkLost();
    bool IsLost() const;

    // Deletes the side files that this program doesn't hold. Only when nobody else can need them.
    static void RemoveLeftOvers();

    // Drawing
    bool HasPicture() const { return surfaces_ || !side_file.IsEmpty(); }
    // The picture as fine as it is needed where one unit is one pixel of it; null when it can't be read. Valid until
    // the record changes.
    const CVX_GraphicsContext* GetSurfaceFor(cairo_t* cairo, bool in_full) const;
    const CVX_GraphicsContext* GetSurfaceAt(double scale) const; // the size of a pixel where it is drawn
    void RefreshCachedPicture() { surfaces_.reset(); }
    // A large file takes seconds to be read. Another thread can do that with a PictureCopy.
    bool IsReadFor(double scale) const;
    std::shared_ptr<PictureSurfaces> ReadApart(double scale) const;
    void TakeRead(PictureSurfaces& surfaces) const;

    CVX_FilePath main_file; // where the picture came from
    CVX_FilePath side_file, thumbnail_file;
    double width = 0, height = 0; // in pixels
    int32_t dpi_x = 72, dpi_y = 72;
    PictureType picture_type = PictureType::Png;
    uint32_t data_id = 0, data_id2 = 0; // in the names of the side files
    int32_t thumbnail_width = 0, thumbnail_height = 0;

protected:
    explicit PictureFiles(const wchar_t* prefix) : prefix_(prefix) {}
    ~PictureFiles() = default;
    PictureFiles(const PictureFiles&) = default;
    PictureFiles& operator=(const PictureFiles&) = default;

    // Takes over picture, size and resolution. The file that it was read from, unchanged, is stored as it is when side
    // files can have its format.
    bool SavePicture(const CVX_Image& picture, std::string_view unchanged = {});
    // The same with what is in a file. The next drawing needn't read it again.
    bool SavePictureFile(const CVX_FilePath& file);
    void ShowPicture(const CVX_Image& picture); // in the place of the one in the files
    void KeepForDrawing(CVX_Image picture);     // the one in the files, perhaps with fewer pixels

private:
    class SharedFiles;
    using WriteBytes = std::function<bool(FileReplacement&)>;

    bool Save(const WriteBytes& write, PictureType type, bool import_copy);
    bool Save(std::string_view bytes, PictureType type, bool import_copy);
    void TakeSize(SIZE size, const CVX_Image& picture);
    PictureSurfaces& GetSurfaces() const;
    const CVX_GraphicsContext* ReadInto(PictureSurfaces& surfaces, double scale) const;

    const wchar_t* prefix_; // of the side files' names
    std::shared_ptr<SharedFiles> shared_;
    mutable std::shared_ptr<PictureSurfaces> surfaces_;
};

// Holds the files of a picture, whatever happens to the record.
struct PictureCopy : PictureFiles {
    PictureCopy() : PictureFiles(L"") {}
    explicit PictureCopy(const PictureFiles& files) : PictureFiles(files) { RefreshCachedPicture(); }
};
