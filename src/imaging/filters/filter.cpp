/*
 * Limits the one number a dialog offers to the filter's own range before it is stored, and gives
 * threshold filters their in-place conversion and their XML attribute.
 */
#include "imaging/filters/filter.h"

#include "foundation/xml/attributes.h"
#include "imaging/filters/grey_rows.h"

void CVX_ImageFilter::SetOption(int value)
{
    if (const std::optional<FilterOption> option = GetOption())
        StoreOption(std::clamp(value, 0, option->maximum));
}

bool ThresholdFilter::Apply(CVX_Image& image)
{
    // An 8-bit picture stays as it is, and the result is still true.
    return ConvertToGrey(image, image, std::nullopt, [threshold = threshold_](int red, int green, int blue) {
        return MeanOf(red, green, blue) > threshold ? 255 : 0;
    });
}

void ThresholdFilter::ReadXml(const CVX_XmlElement& element)
{
    ReadAttribute(element, "threshold", threshold_);
}

void ThresholdFilter::WriteXml(CVX_XmlWriter& writer) const
{
    writer.AppendRaw("\" threshold=\"").AppendInt(threshold_);
}
