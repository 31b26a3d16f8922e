// Raster pictures in a design.
#pragma once

#include "document/objects/object.h"
#include "document/pictures/picture_files.h"
#include "platform/system/rect.h"

#include <map>
#include <optional>

// Flags of SetPicture
enum class PictureFlag : uint32_t {
    WriteSideFiles = 1,  // else the picture is only shown
    TakePictureSize = 2, // one pixel is one internal unit, at the origin
};
using enum PictureFlag;
using PictureFlags = Flags<PictureFlag>;

// The own path is the rectangle of the picture's pixels. Only matrices place it: they never go into its points.
class CVX_VornObjectImage : public CVX_VornObject, public PictureFiles {
public:
    CVX_VornObjectImage() : CVX_VornObject(CVX_VornObjectType::Image), PictureFiles(L"img") {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectImage>(); }

    // The picture. False changes nothing.
    bool SetPictureFromFile(const CVX_FilePath& file, const CVX_Rect* crop_to = nullptr); // takes its size and name
    bool SetPictureFromBuffer(const CVX_FilePath& file); // in the place of the one that is missing
    // `unchanged` are the bytes of the file that it was read from.
    bool SetPicture(const CVX_Image& picture, PictureFlags flags, std::string_view unchanged = {});
    const CVX_Matrix3x3& GetPictureMatrix() const { return picture_matrix_; } // from pixels to internal units
    double GetCanvasScale() const;                                            // of its pixels
    void PrepareForCanvas() const; // makes what the canvas is going to draw, which takes long

    bool CanBeCut() const override { return false; }
    bool IsPrintable() const override { return IsVisible(); }
    bool HasStroke() const override { return false; }
    bool HasFill() const override { return IsVisible() && HasPicture(); }
    bool HasEditableNodes() const override { return false; }

    std::optional<CVX_Rect> crop; // what was taken of the main file, in pixels

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;
    void MapPaths(const CVX_Matrix3x3& matrix) override;
    bool CommitPaths() override { return false; }
    void DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                     const CVX_VornColor* stroke) override;

private:
    bool ReplacePicture(const CVX_FilePath& file, const CVX_Rect* crop_to);
    void PlacePicture(const CVX_Matrix3x3& matrix);
    void KeepPlace(double old_width, double old_height);

    CVX_Matrix3x3 picture_matrix_;
};

// Pictures that were missing when a document was opened, by the path that it names.
struct MissingImage {
    CVX_FilePath replacement; // or none
    std::vector<CVX_VornObjectImage*> images;
};
void ApplyImageReplacements(const std::map<std::wstring, MissingImage>& missing);
