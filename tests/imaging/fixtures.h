// Picture files as other programs write them, made by the format libraries themselves.
#pragma once

#include "foundation/file_path.h"
#include "imaging/image.h"
#include "platform/system/files.h"
#include "testing/disk.h"

#include <cstdio>
#include <functional>
#include <gtest/gtest.h>
#include <string>
#include <vector>

using Bytes = std::vector<uint8_t>;

// A photograph of sorts: every pixel differs from its neighbors, nothing is symmetric.
CVX_Image MakePicture(int width, int height, int bits);

std::string MakePng(int width, int height, int bit_depth, int color_type, const Bytes& samples,
                    const std::function<void(void* png, void* info)>& before_header_ends = {}, bool interlaced = false);

struct JpegSettings {
    int components = 3; // 1: gray, 4: inks
    int density_unit = 0, density_x = 1, density_y = 1;
    std::string profile = {}, exif = {};
    bool adobe_marker = true; // of files with inks
    bool progressive = false;
};
// Pixels as the components are: the inks inverted when there is an Adobe marker.
std::string MakeJpeg(int width, int height, const Bytes& samples, const JpegSettings& settings = {});

// A profile by which all cyan prints as red and no ink is white.
std::string MakeInkProfile();

struct GifFrame {
    int left = 0, top = 0, width = 0, height = 0;
    Bytes indexes;
    std::vector<PaletteColor> colors = {}; // none: the global ones
    int transparent = -1;
    bool interlaced = false;
};
std::string MakeGif(int width, int height, const std::vector<PaletteColor>& colors,
                    const std::vector<GifFrame>& frames);

// Writes the bytes into the folder and names the file.
inline CVX_FilePath Store(const TemporaryFolder& folder, std::wstring_view name, std::string_view bytes)
{
    FileReplacement file(folder.Path(name));
    file.SkipFlush();
    file.Write(bytes);
    EXPECT_TRUE(file.Commit());
    return CVX_FilePath(folder.Path(name));
}

inline Bytes Pixel(const CVX_Image& image, int x, int y)
{
    const uint8_t* pixel = image.Row(y) + x * image.BytesPerPixel();
    return {pixel, pixel + image.BytesPerPixel()};
}

inline Bytes Pixels(const CVX_Image& image)
{
    return {image.pixels.begin(), image.pixels.end()};
}
