// What all filters of pictures have in common. A filter is made on the spot, set, run and dropped.
#pragma once

#include "foundation/event.h"
#include "imaging/image.h"

class CVX_XmlElement;
class CVX_XmlWriter;

// The one number that a dialog offers with a slider and a box. Its range starts at 0.
struct FilterOption {
    int value = 0, maximum = 0;
};

// ApplyTo, where a filter has it, writes into a target that has the source's size and 8, 24 or 32 bits; false when it
// hasn't. Depths that a filter doesn't read leave the target as it was.
class CVX_ImageFilter {
public:
    explicit CVX_ImageFilter(const wchar_t* display_name = L"") : name(display_name) {}
    virtual ~CVX_ImageFilter() = default;

    // With the settings that are stored, or offered as the option; all others have their defaults.
    virtual std::unique_ptr<CVX_ImageFilter> Clone() const { return std::make_unique<CVX_ImageFilter>(); }
    virtual bool Apply(CVX_Image&) { return true; } // in place

    virtual std::optional<FilterOption> GetOption() const { return std::nullopt; }
    void SetOption(int value); // limited to its range

    // Attributes of an element. Writing begins by closing the caller's open value and leaves its own last one open.
    virtual void ReadXml(const CVX_XmlElement&) {}
    virtual void WriteXml(CVX_XmlWriter&) const {}

    TVX_Event<CVX_ImageFilter*> changed; // by the setters
    const std::wstring name;

protected:
    virtual void StoreOption(int) {}

    template<class Value>
    void Change(Value& setting, Value value)
    {
        if (std::exchange(setting, value) != value)
            changed.FireToAll(this);
    }
};

// Filters whose setting is a threshold. In place they make each pixel white whose mean exceeds it, all others black.
class ThresholdFilter : public CVX_ImageFilter {
public:
    int GetThreshold() const { return threshold_; }
    void SetThreshold(int threshold) { Change(threshold_, threshold); }

    bool Apply(CVX_Image& image) override;
    void ReadXml(const CVX_XmlElement& element) override;
    void WriteXml(CVX_XmlWriter& writer) const override;

protected:
    ThresholdFilter(const wchar_t* display_name, int threshold) : CVX_ImageFilter(display_name), threshold_(threshold)
    {
    }
    void StoreOption(int value) override { SetThreshold(value); }

    template<class Filter>
    std::unique_ptr<CVX_ImageFilter> CloneAs() const
    {
        auto copy = std::make_unique<Filter>();
        copy->SetThreshold(threshold_);
        return copy;
    }

private:
    int threshold_;
};
