// Readers of picture files: one class for each format. CVX_MediaImporterRegistry finds the one for a file.
#pragma once

#include "imaging/image.h"

#include <memory>
#include <string>

struct MediaInfo {
    int width = 0, height = 0, bits_per_pixel = 0;
    std::wstring format;
};

// Holds the decoded picture from Open on, with straight colors.
class CVX_MediaImporter {
public:
    virtual ~CVX_MediaImporter() = default;

    virtual bool CanOpen(const CVX_FilePath& file) const = 0; // by how it begins
    virtual bool Open(const CVX_FilePath& file) = 0;
    virtual std::unique_ptr<CVX_MediaImporter> Clone() const = 0; // of the same kind, unopened

    // What was opened
    virtual bool GetResolution(int& x, int& y) const; // false: unknown
    bool GetInfo(MediaInfo& info) const;

    // The picture, or an area of it, at 24 or 32 bits. The buffer has room for the area.
    bool ReadImage(CVX_Image& image, int bits, const CVX_Rect* area = nullptr) const;
    bool ReadPixels(uint8_t* buffer, int bits, const CVX_Rect* area = nullptr) const;
    bool TakeImage(CVX_Image& image); // all of it, with 24 or 32 bits, without a copy; the reader has none afterwards
    virtual bool TakePixels(CVX_Image&) { return false; } // without a copy, where the reader offers it

    // For a picture that is shown small. Set before Open: PNG and JPEG files with many more pixels than this on their
    // longer side are read at a half of their size, a quarter...
    int enough_pixels = 0;
    SIZE full_size;         // of what is in such a file
    int orientation = 1;    // of its rows, as in codecs/exif.h
    bool as_stored = false; // else a photograph is turned the way the camera was held

protected:
    virtual const wchar_t* FormatName() const = 0;
    virtual void Describe(CVX_Image& image) const; // resolution and transparency

    CVX_Image picture_;
};

class CVX_MediaImporterBmp : public CVX_MediaImporter {
public:
    bool CanOpen(const CVX_FilePath& file) const override;
    bool Open(const CVX_FilePath& file) override;
    std::unique_ptr<CVX_MediaImporter> Clone() const override;

protected:
    const wchar_t* FormatName() const override { return L"BMP"; }
};

class CVX_MediaImporterGif : public CVX_MediaImporter {
public:
    bool CanOpen(const CVX_FilePath& file) const override;
    bool Open(const CVX_FilePath& file) override;
    std::unique_ptr<CVX_MediaImporter> Clone() const override;

protected:
    const wchar_t* FormatName() const override { return L"GIF"; }
    void Describe(CVX_Image&) const override {}
};

class CVX_MediaImporterPng : public CVX_MediaImporter {
public:
    bool CanOpen(const CVX_FilePath& file) const override;
    bool Open(const CVX_FilePath& file) override;
    std::unique_ptr<CVX_MediaImporter> Clone() const override;

protected:
    const wchar_t* FormatName() const override { return L"PNG"; }
};

class CVX_MediaImporterJpg : public CVX_MediaImporter {
public:
    bool CanOpen(const CVX_FilePath& file) const override;
    bool Open(const CVX_FilePath& file) override;
    std::unique_ptr<CVX_MediaImporter> Clone() const override;
    bool GetResolution(int& x, int& y) const override;
    bool TakePixels(CVX_Image& image) override;

protected:
    const wchar_t* FormatName() const override { return L"Jpeg"; }

private:
    bool has_resolution_ = false;
};

class CVX_MediaImporterTiff : public CVX_MediaImporter {
public:
    bool CanOpen(const CVX_FilePath& file) const override;
    bool Open(const CVX_FilePath& file) override;
    std::unique_ptr<CVX_MediaImporter> Clone() const override;
    bool GetResolution(int& x, int& y) const override; // leaves them alone when unknown

protected:
    const wchar_t* FormatName() const override { return L"TIFF"; }

private:
    bool has_resolution_ = false;
};
