// Raster pictures in a design.
#pragma once

#include "document/object.h"
#include "document/picture_files.h"
#include "platform/rect.h"

#include <map>
#include <optional>

// Flags of SetPicture
inline constexpr unsigned WriteSideFiles = 1;
inline constexpr unsigned TakePictureSize = 2; // one pixel is one internal unit, at the origin

// The own path is the rectangle of the picture's pixels. Only matrices place it: they never go into its points.
class CVX_VornObjectImage : public CVX_VornObject, public PictureFiles {
public:
    CVX_VornObjectImage();
    ~CVX_VornObjectImage() override;
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectImage>(); }

    // The picture. False leaves the old one.
    bool SetPictureFromFile(const CVX_FilePath& file, const CVX_Rect* crop_to = nullptr); // takes its size and name
    bool SetPictureFromBuffer(const CVX_FilePath& file); // in the place of a missing one
    bool SetPicture(const CVX_Image& picture, unsigned flags);
    bool LoadImage(CVX_Image& out) const { return LoadPicture(out); }
    void RefreshCachedPicture();                                              // the next drawing loads it again
    const CVX_Matrix3x3& GetPictureMatrix() const { return picture_matrix_; } // from pixels to internal units

    bool CanBeCut() const override { return false; }
    bool IsPrintable() const override { return IsVisible(); }
    bool HasStroke() const override { return false; }
    bool HasFill() const override;
    bool HasEditableNodes() const override { return false; }

    std::optional<CVX_Rect> crop; // what was taken of the main file, in pixels

protected:
    void CopyOwnFields(const CVX_VornObject& source, unsigned flags) override;
    void MapPaths(const CVX_Matrix3x3& matrix) override;
    bool CommitPaths() override { return false; }
    void DrawContent(CVX_GraphicsContext& context, unsigned flags, const CVX_VornColor* fill,
                     const CVX_VornColor* stroke) override;

private:
    CVX_Matrix3x3 picture_matrix_;
    std::unique_ptr<CVX_GraphicsContext> cached_picture_;
};

// Pictures that were missing when a document was opened, by the path that it names.
struct MissingImage {
    CVX_FilePath replacement;
    std::vector<CVX_VornObjectImage*> images;
};
void ApplyImageReplacements(const std::map<std::wstring, MissingImage>& missing);
