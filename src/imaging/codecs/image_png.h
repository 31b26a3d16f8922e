// PNG files: the program's own picture format.
#pragma once

#include "imaging/image.h"
#include "platform/system/resource.h"

#include <string_view>

// Pixels as device surfaces hold them: blue, green, red and perhaps alpha.
struct CVX_PngPixels {
    int width = 0, height = 0;
    int bitsPerPixel = 0; // 8: grey levels, or indexes when there is a palette
    const uint8_t* pixels = nullptr;
    int dpiX = 72, dpiY = 72; // written unless both are 72
    std::span<const PaletteColor> palette;
    int compression = 9;    // from 1, the quickest, to 9, the smallest
    int surface_stride = 0; // bytes from row to row of a cairo surface: colors have 4 bytes and are premultiplied
};

// Its colors are premultiplied with alpha.
class CVX_ImagePng : public CVX_Image {
public:
    bool LoadFromMemory(std::string_view data);
    bool LoadFile(const CVX_FilePath& path);
    bool LoadResource(PictureId id); // of type "GFXX", from the program
    static bool SaveFile(const CVX_PngPixels& pixels, const CVX_FilePath& path);

    // Of the last decoded file, as PNG numbers them; colorType and channels belong to the pixels here.
    int colorType = 0, interlaceType = 0, compressionType = 0, filterType = 0;
    int channels = 0;
};

bool WritePngFile(const CVX_Image& image, const CVX_FilePath& path); // without its resolution
