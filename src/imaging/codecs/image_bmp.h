// BMP files.
#pragma once

#include "imaging/image.h"

#include <string_view>

// Reads uncompressed files of 8, 24 and 32 bits, always to 24 bits. What is wrong with a file is written to the
// standard output.
class CVX_ImageBmp : public CVX_Image {
public:
    bool Load(const CVX_FilePath& path) override;
    void Clear() override;                                                   // the size too
    void CopyToDC(CVX_OffscreenBitmap& bitmap, int x, int y) const override; // upside down
};

bool WriteBmp24(const CVX_Image& image, const CVX_FilePath& path);
std::string EncodeBmp1Bit(const CVX_Image& image); // a whole file; white where a pixel is light
// A bitmap as the clipboard hands it over: header, color table, rows.
bool WriteDibAsBmp(std::string_view dib, const CVX_FilePath& path);
