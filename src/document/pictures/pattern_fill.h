// Pictures that are repeated as tiles, and the hidden object through which others show them.
#pragma once

#include "document/objects/object.h"
#include "document/pictures/picture_files.h"

enum class PatternSource : int32_t { Library = 0, File = 1, Package = 2 };
enum class TileOffset : int32_t { None = 0, Row = 1, Column = 2 };

// Lengths are in user units, angles in degrees.
struct CVX_VornPatternFill : PictureFiles {
    CVX_VornPatternFill() : PictureFiles(L"pat") {}

    bool SetFromFile(const CVX_FilePath& file);    // with tiles of the picture's size
    bool SetFromPicture(const CVX_Image& picture); // likewise
    bool LoadPicture(CVX_Image& out) const;        // from the first of its files that can be read
    bool LoadSwatch(CVX_Image& out) const;         // the same, as large as a thumbnail
    bool FindPicture();                            // makes a missing side file from the others
    bool Equals(const CVX_VornPatternFill& other) const;
    CVX_Matrix3x3 GetGridMatrix() const;         // from tiles, each one unit large, to internal units
    void Transform(const CVX_Matrix3x3& matrix); // the grid

    // In compact records, with the picture
    void WriteBinary(CVX_BitStream& stream) const;
    bool ReadBinary(CVX_BitReader& reader);

    CVX_FilePath source_file; // of the pattern; the main file is what was imported from it
    PatternSource source = PatternSource::Library;
    double origin_x = 0, origin_y = 0;
    double tile_width = 0, tile_height = 0;
    TileOffset offset_type = TileOffset::None;
    double offset = 0; // of every other row or column, as a part of the tile
    double rotation = 0, skew = 0;
    bool transform_sync = true; // the tiles lie in the object's own coordinates, else in the corner of its bounds
    bool mirror_horizontal = false, mirror_vertical = false;
    uint32_t data_id3 = 0, data_id4 = 0; // stored in documents
    int32_t change_count = 0;
};

// Its matrix is the one through which the owner is shown.
class CVX_VornObjectPattern : public CVX_VornObject {
public:
    CVX_VornObjectPattern() : CVX_VornObject(CVX_VornObjectType::Image) {}

    bool SetUp(const CVX_VornPatternFill& pattern, CVX_VornObject& owner); // false when its picture can't be found
    void BakeOwner();                                                      // what is shown of it became its own points
    bool RenderPicture(CVX_Image& out, double pixels_in_unit = 1); // the owner's bounds, filled with the pattern

    CVX_VornPatternFill fill;

protected:
    void DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill_color,
                     const CVX_VornColor* stroke) override;
};
