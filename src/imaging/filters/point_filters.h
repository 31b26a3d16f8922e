// Filters that make each pixel from the same pixel of the source.
#pragma once

#include "imaging/filters/dither.h"
#include "imaging/filters/filter.h"

// White where the dithered mean exceeds the threshold
class CVX_ImageFilterBlackWhite : public ThresholdFilter, public CVX_ImageFilterDitherBase {
public:
    CVX_ImageFilterBlackWhite() : ThresholdFilter(L"Black & White", 127) {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return CloneAs<CVX_ImageFilterBlackWhite>(); }

    bool ApplyTo(const CVX_Image& source, CVX_Image& target) const;
};

// For 24 or 32 bits; the target has the source's depth, and its alpha stays.
class CVX_ImageFilterBrightness : public CVX_ImageFilter {
public:
    CVX_ImageFilterBrightness() : CVX_ImageFilter(L"Brightness/Contrast") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override;

    bool Apply(CVX_Image& image) override { return ApplyTo(image, image); }
    bool ApplyTo(const CVX_Image& source, CVX_Image& target) const;

    void ReadXml(const CVX_XmlElement& element) override;
    void WriteXml(CVX_XmlWriter& writer) const override;

    int GetBrightness() const { return brightness_; }
    void SetBrightness(int percent) { Change(brightness_, percent); } // of the midpoint
    int contrast = 0;                                                 // in percent
    int midpoint = 127;

private:
    int brightness_ = 0;
};

enum class GreyMethod : int32_t { Mean = 0, Maximum, Minimum, Lightness, Luma, Red, Green, Blue };

// Only the mean is dithered, reads 8 bits, and leaves 255 in a fourth byte; the other methods leave 0 there.
class CVX_ImageFilterGrayscale : public CVX_ImageFilter, public CVX_ImageFilterDitherBase {
public:
    CVX_ImageFilterGrayscale() : CVX_ImageFilter(L"Grayscale") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return std::make_unique<CVX_ImageFilterGrayscale>(); }

    bool Apply(CVX_Image& image) override; // with fixed weights, whatever is set
    bool ApplyTo(const CVX_Image& source, CVX_Image& target);

    GreyMethod method = GreyMethod::Mean;
    int levels = 255; // brought into 2 to 255 when the filter runs

private:
    GreyMap MakeLevelTable();
};

// Black where the color is within the threshold of the key, else white; 0 in a fourth byte
class CVX_ImageFilterClosestColor : public ThresholdFilter {
public:
    CVX_ImageFilterClosestColor() : ThresholdFilter(L"Closest Color", 100) {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return CloneAs<CVX_ImageFilterClosestColor>(); }
    std::optional<FilterOption> GetOption() const override { return FilterOption{GetThreshold(), 255}; }

    bool ApplyTo(const CVX_Image& source, CVX_Image& target) const;

    uint32_t key_color = 0; // red in the lowest byte
};

enum class HalftoneMode : int32_t { Dithering = 0, ErrorDiffusion = 1 };
enum class HalftoneKernel : int32_t { Floyd = 0, Stucki = 1, Jarvis = 2 };

// Errors are diffused only from 24 to 24 bits. Between other depths that mode is a plain threshold, which leaves 0 in
// a fourth byte.
class CVX_ImageFilterHalftone : public ThresholdFilter {
public:
    CVX_ImageFilterHalftone() : ThresholdFilter(L"Black & White", 100) {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return CloneAs<CVX_ImageFilterHalftone>(); }
    std::optional<FilterOption> GetOption() const override { return FilterOption{GetThreshold(), 255}; }

    bool ApplyTo(const CVX_Image& source, CVX_Image& target) const;

    HalftoneMode mode = HalftoneMode::Dithering;
    HalftoneKernel kernel = HalftoneKernel::Floyd;
    DitherPattern pattern_type = DitherPattern::Bayer;
    int pattern_size = 8;
};
