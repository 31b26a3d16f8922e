// JPEG files.
#pragma once

#include "imaging/image.h"

#include <string_view>

// 24 bits, or 32 without transparency when the file holds inks. The resolution stays 72.
class CVX_ImageJpg : public CVX_Image {
public:
    bool Load(const CVX_FilePath& path) override;

    int errorCode = 0; // the library's number of the error that ended the last decoding
};

bool LoadJpegFromMemory(CVX_ImageJpg& image, std::string_view data);

struct CVX_JpegOptions {
    int quality = 80;
    int dpiX = 72, dpiY = 72; // written unless both are 72
};

// 24 or 32 bits; alpha is dropped.
std::optional<std::string> EncodeJpeg(const CVX_Image& image, const CVX_JpegOptions& options);

inline bool IsJpeg(std::string_view file)
{
    return file.starts_with("\xFF\xD8");
}
bool WriteJpegFile(const CVX_Image& image, const CVX_FilePath& path, const CVX_JpegOptions& options = {});
