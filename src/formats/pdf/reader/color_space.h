// How the numbers of a color become red, green and blue.
#pragma once

#include "formats/pdf/reader/function.h"
#include "foundation/color.h"
#include "imaging/codecs/icc_transform.h"

#include <map>

namespace vxpdf {

class CVX_PdfColorSpace {
public:
    enum class Family { NotSet, Device, IccBased, Lab, Pattern, Indexed, Separation, DeviceN };

    CVX_PdfColorSpace() = default;
    explicit CVX_PdfColorSpace(size_t device_components) : family(Family::Device), components(device_components) {}

    // Missing components count as 0. Black in a space that isn't set.
    RgbColor ToRgb(std::span<const double> color) const;
    RgbColor ToRgbWithoutProfile(std::span<const double> color) const;

    Family family = Family::NotSet;
    size_t components = 0;                   // of device and ICC spaces: 1 gray, 3 RGB, 4 CMYK
    const CVX_PdfColorSpace* base = nullptr; // of a palette or a pattern; the alternate of colorants
    std::vector<RgbColor> palette;

private:
    friend class ColorSpaces;

    RgbColor ThroughProfile(std::span<const double> color) const;
    RgbColor FromTint(double tint) const;
    RgbColor FromColorants(std::span<const double> color) const;

    std::optional<CVX_IccTransform> profile_;
    std::vector<double> full_tint_; // in the alternate space
    std::vector<int> channels_;     // for each colorant its place in CMYK, or -1
    std::unique_ptr<CVX_PDFParser_Function> tint_transform_;
};

// The spaces of a document, each read once. They last as long as this does.
class ColorSpaces {
public:
    const CVX_PdfColorSpace& Load(Value definition, int depth = 0); // not set when it can't be read
    const CVX_PdfColorSpace* FindBuiltIn(std::string_view name) const;

    const CVX_PdfColorSpace not_set{}, gray{1}, rgb{3}, cmyk{4};

private:
    static CVX_PdfColorSpace MakePatternSpace();
    void LoadIccBased(CVX_PdfColorSpace& space, Value stream, int depth);
    void LoadIndexed(CVX_PdfColorSpace& space, Value definition, int depth);
    void LoadSeparation(CVX_PdfColorSpace& space, Value definition, int depth);
    void LoadDeviceN(CVX_PdfColorSpace& space, Value definition, int depth);

    const CVX_PdfColorSpace pattern_ = MakePatternSpace();
    std::map<const void*, CVX_PdfColorSpace> loaded_;
};

uint8_t ToByte(double component);         // the nearest
uint32_t ToPacked(const RgbColor& color); // red in the lowest byte

} // namespace vxpdf
