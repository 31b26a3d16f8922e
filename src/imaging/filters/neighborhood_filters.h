// Filters that make each pixel from a window around it. Their time doesn't grow with the radius.
#pragma once

#include "imaging/filters/filter.h"

// Stack Blur; alpha stays.
class CVX_ImageFilterGaussianBlur : public CVX_ImageFilter {
public:
    CVX_ImageFilterGaussianBlur() : CVX_ImageFilter(L"Gaussian Blur") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override;
    std::optional<FilterOption> GetOption() const override { return FilterOption{GetWholeRadius(), 10}; }

    bool Apply(CVX_Image& image) override;

    void ReadXml(const CVX_XmlElement& element) override;
    void WriteXml(CVX_XmlWriter& writer) const override;

    double GetRadius() const { return radius_; }
    void SetRadius(double radius) { Change(radius_, radius); } // its whole part counts, up to 24

private:
    void StoreOption(int value) override { SetRadius(value); }
    int GetWholeRadius() const;

    double radius_ = 5;
};

// What differs from its surroundings, around 128. For 8 bits; makes the target itself.
class CVX_ImageFilterHighPass : public CVX_ImageFilter {
public:
    CVX_ImageFilterHighPass() : CVX_ImageFilter(L"High Pass") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return std::make_unique<CVX_ImageFilterHighPass>(); }

    bool ApplyTo(const CVX_Image& source, CVX_Image& target) const;

    double radius = 4; // 0 leaves the picture as it is
};

// Of each byte of the pixels by itself, alpha too
class CVX_ImageFilterMedian2 : public CVX_ImageFilter {
public:
    CVX_ImageFilterMedian2() : CVX_ImageFilter(L"Median") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override;
    std::optional<FilterOption> GetOption() const override { return FilterOption{radius, 100}; }

    bool Apply(CVX_Image& image) override;

    int radius = 2; // up to 127

private:
    void StoreOption(int value) override { Change(radius, value); }
};

class CVX_ImageFilterSharpen : public CVX_ImageFilter {
public:
    CVX_ImageFilterSharpen() : CVX_ImageFilter(L"Sharpen") {}
    std::unique_ptr<CVX_ImageFilter> Clone() const override { return std::make_unique<CVX_ImageFilterSharpen>(); }

    bool Apply(CVX_Image& image) override;
};
