// Colors of pictures and documents to sRGB.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string_view>

enum class ColorSource {
    Gray = 0,
    Rgb = 1,
    Cmyk = 2,      // without a usable profile by the simple conversion
    CmykTable = 3, // by the table of ink mixtures
};

// Converts pixels through the profile that came with them, or plainly.
class CVX_IccTransform {
public:
    // False when gray or RGB has no usable profile: such colors are taken as they are.
    bool CreateColorTransform(std::string_view profile, ColorSource source);

    // From 1, 3 or 4 bytes a pixel to red, green, blue.
    void Convert(const uint8_t* from, uint8_t* to, size_t count) const;

private:
    struct Delete {
        void operator()(void* transform) const;
    };
    std::unique_ptr<void, Delete> transform_;
    void (*fallback_)(const uint8_t* cmyk, uint8_t* rgb) = nullptr;
};

void ConvertCmykSimple(const uint8_t* cmyk, uint8_t* rgb);
void ConvertCmykTable(const uint8_t* cmyk, uint8_t* rgb);
