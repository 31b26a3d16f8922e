// Filters over all pictures of the selection. A dialog prepares one, calls Apply and shows the previews after each
// change of `settings`, and finishes with Apply and CommitToDocument.
#pragma once

#include "document/objects/object.h"
#include "imaging/filters/point_filters.h"

class CVX_VornObjectImage;

class CVX_VornImageFx {
public:
    virtual ~CVX_VornImageFx() = default;

    void Prepare(const CVX_VornSelection& selection);
    const Bounds& GetBounds() const { return box_; } // of the pictures, in internal units

    void Apply();                    // what is transparent stays so
    ObjectLinks GetPreviews() const; // where the pictures are; none for those that can't be read
    bool CommitToDocument();         // false when a picture could not be stored

protected:
    virtual bool FilterImage(const CVX_Image& source, CVX_Image& target) const = 0; // both with 24 bits

private:
    struct Entry {
        CVX_VornObjectImage* object;
        CVX_Image original, filtered;
        ObjectPtr preview;
    };
    void Collect(CVX_VornObject& object);
    bool Filter(Entry& entry) const;

    std::vector<Entry> entries_;
    Bounds box_;
};

struct CVX_VornImageFxDitherBaseSettings {
    DitherMode dither = DitherMode::None;
    int32_t matrix = 8; // its side
    DitherPattern pattern = DitherPattern::Bayer;
};

struct CVX_VornImageFxBlackWhiteSettings : CVX_VornImageFxDitherBaseSettings {
    int32_t threshold = 128;
};
class CVX_VornImageFxBlackWhite : public CVX_VornImageFx {
public:
    CVX_VornImageFxBlackWhiteSettings settings;

private:
    bool FilterImage(const CVX_Image& source, CVX_Image& target) const override;
};

struct CVX_VornImageFxGrayscaleSettings : CVX_VornImageFxDitherBaseSettings {
    GreyMethod method = GreyMethod::Mean;
    int32_t threshold = 255; // how many levels
};
class CVX_VornImageFxGrayscale : public CVX_VornImageFx {
public:
    CVX_VornImageFxGrayscaleSettings settings;

private:
    bool FilterImage(const CVX_Image& source, CVX_Image& target) const override;
};

struct CVX_VornImageFxBrightnessSettings {
    int32_t brightness = 0, contrast = 0; // -100 to 100
};
class CVX_VornImageFxBrightness : public CVX_VornImageFx {
public:
    CVX_VornImageFxBrightnessSettings settings;

private:
    bool FilterImage(const CVX_Image& source, CVX_Image& target) const override;
};

struct CVX_VornImageFxHalftoneSettings {
    HalftoneMode kind = HalftoneMode::Dithering;
    HalftoneKernel kernel = HalftoneKernel::Floyd;
    int32_t matrix = 8;
    DitherPattern pattern = DitherPattern::Bayer;
};
class CVX_VornImageFxHalftone : public CVX_VornImageFx {
public:
    CVX_VornImageFxHalftoneSettings settings;

private:
    bool FilterImage(const CVX_Image& source, CVX_Image& target) const override;
};
