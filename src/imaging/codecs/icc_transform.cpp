/*
 * Converts gray, RGB or CMYK pixels to sRGB, through Little CMS when a profile can be used and
 * otherwise through a plain function for CMYK. CreateColorTransform has to come first and leaves
 * at most one of transform_ and fallback_ set. Convert uses the one that is there, and writes
 * nothing when neither is.
 */
#include "imaging/codecs/icc_transform.h"

#include "foundation/color.h"

#include <algorithm>
#include <lcms2.h>

namespace {

struct CloseProfile {
    void operator()(void* profile) const { cmsCloseProfile(profile); }
};
using Profile = std::unique_ptr<void, CloseProfile>;

// Null when the profile can't be read or describes other colors.
cmsHTRANSFORM MakeTransform(std::string_view data, cmsUInt32Number format)
{
    const Profile profile(cmsOpenProfileFromMem(data.data(), static_cast<cmsUInt32Number>(data.size())));
    // Stays null when the profile did not open, so one check covers both. The transform doesn't
    // need the profiles once it is made, and they are closed on return.
    const Profile srgb(profile ? cmsCreate_sRGBProfile() : nullptr);
    if (!srgb)
        return nullptr;
    return cmsCreateTransform(profile.get(), format, srgb.get(), TYPE_RGB_8, INTENT_PERCEPTUAL, 0);
}

} // namespace

void CVX_IccTransform::Delete::operator()(void* transform) const
{
    cmsDeleteTransform(transform);
}

bool CVX_IccTransform::CreateColorTransform(std::string_view profile, ColorSource source)
{
    // Clears what an earlier call chose, or Convert could go on using it.
    transform_ = nullptr;
    fallback_ = nullptr;
    if (source == ColorSource::CmykTable) {
        fallback_ = ConvertCmykTable;
        return true;
    }
    if (!profile.empty())
        transform_.reset(MakeTransform(profile, source == ColorSource::Gray  ? TYPE_GRAY_8
                                                : source == ColorSource::Rgb ? TYPE_RGB_8
                                                                             : TYPE_CMYK_8));
    if (!transform_ && source == ColorSource::Cmyk)
        fallback_ = ConvertCmykSimple;
    return transform_ || fallback_;
}

void CVX_IccTransform::Convert(const uint8_t* from, uint8_t* to, size_t count) const
{
    if (transform_)
        cmsDoTransform(transform_.get(), from, to, static_cast<cmsUInt32Number>(count));
    else if (fallback_)
        for (; count > 0; --count, from += 4, to += 3)
            fallback_(from, to);
}

void ConvertCmykSimple(const uint8_t* cmyk, uint8_t* rgb)
{
    // Cyan 100 with black 50 gives red 255 - 50 - 100 = 105; with black 200 the sum is -45 and is
    // held at 0.
    for (int i = 0; i < 3; ++i)
        rgb[i] = static_cast<uint8_t>(std::max(0, 255 - cmyk[3] - cmyk[i]));
}

void ConvertCmykTable(const uint8_t* cmyk, uint8_t* rgb)
{
    const RgbColor color = CmykToRgb({cmyk[0] / 255.0, cmyk[1] / 255.0, cmyk[2] / 255.0, cmyk[3] / 255.0});
    // The cast cuts off fractions: 0.999 becomes 254, and only a full 1 becomes 255.
    rgb[0] = static_cast<uint8_t>(color.red * 255);
    rgb[1] = static_cast<uint8_t>(color.green * 255);
    rgb[2] = static_cast<uint8_t>(color.blue * 255);
}
