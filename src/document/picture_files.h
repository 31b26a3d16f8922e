// The pictures of a document lie in side files of the work folder, shared by everything that shows them.
#pragma once

#include "foundation/file_path.h"

#include <memory>
#include <string_view>

class CVX_Image;

enum class PictureType : int32_t { Jpeg = 1, Png = 2 };

// Where side files are written; the program's work folder unless somebody sets another.
const CVX_FilePath& GetSideFileFolder();
void SetSideFileFolder(const CVX_FilePath& folder);

// The files of one picture. Images and patterns are such records; copies of a record share the files, which are deleted
// when the last record lets go of them.
class PictureFiles {
public:
    // Reading
    bool LoadPicture(CVX_Image& out) const; // from the side file, else from the main one
    static bool ImportPictureFile(const CVX_FilePath& file, CVX_Image& out); // any format that the program reads

    // Writing. An import copy becomes the main file. False leaves the record as it was.
    bool SaveJpegFile(std::string_view bytes, bool import_copy);
    bool SavePngFile(std::string_view bytes, bool import_copy);
    bool SaveThumbnail(const CVX_Image& picture);
    void TakeNewNumbers(); // before a new picture is written

    // For readers of documents, around setting the files: the record holds what its side file names from AddRef on.
    void AddRef();
    void Release();

    CVX_FilePath main_file; // where the picture came from
    CVX_FilePath thumbnail_file;
    CVX_FilePath side_file;
    double width = 0, height = 0; // in pixels
    int32_t dpi_x = 72, dpi_y = 72;
    PictureType picture_type = PictureType::Png;
    uint32_t number = 0, random_number = 0; // in the names of the files
    int32_t thumbnail_width = 0, thumbnail_height = 0;

protected:
    explicit PictureFiles(const wchar_t* prefix) : prefix_(prefix) {}
    ~PictureFiles() = default;
    PictureFiles(const PictureFiles&) = default;
    PictureFiles& operator=(const PictureFiles&) = default;

private:
    struct Shared;

    const wchar_t* prefix_; // of the files' names
    std::shared_ptr<Shared> shared_;
};
