// Documents that are damaged at random. DAMAGE multiplies how often that is tried.
#pragma once

#include "document/objects/canvas.h"
#include "document/objects/group_path.h"
#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/native/documents.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"

#include <random>

inline int Times(int usual)
{
    const char* factor = std::getenv("DAMAGE");
    return usual * std::max(factor ? std::atoi(factor) : 1, 1);
}

// Something of everything, so that each element reader meets damage
inline void FillPage(CVX_VornPage& page)
{
    auto& layer = Add<CVX_VornObjectGroupFolder>(page.Root());
    auto& group = Add<CVX_VornObjectGroup>(layer);
    auto& shape = Add(group, MakeCircle(1, 1, 1));
    const CVX_RhinestoneSettings stones;
    const CVX_LatticeSettings lattice;
    const CVX_LineFillSettings lines;
    CVX_VornGradient gradient;
    shape.SetGradient(&gradient, &shape.GetBounds());
    shape.SetFillType(FillType::Gradient);
    shape.SetRhinestoneSettings(&stones, false);
    Add(group, MakeRectangle(0, 0, 2, 2)).SetLatticeSettings(&lattice, false);
    Add(group, MakeRectangle(0, 0, 2, 2)).SetLineFillSettings(&lines, false);
    CVX_VornLineStyle dashes;
    dashes.lengths = {3, 2};
    dashes.stroke_custom = true;
    Add(group, MakeRectangle(0, 0, 2, 2)).SetDashStyle(GetLineStyleList().FindStored(dashes), false);
    Add(group, MakeRectangle(0, 0, 2, 2)).SetStyle(ObjectStyle::ShadowBlackout, true);
    group.RotateAboutPivot(20, 20, StoreMatrix);
    for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched})
        Type(Add(layer, CVX_VornObjectGroupText::Create(layout)), L"a\nb");
    auto& on_path = Add<CVX_VornObjectGroupPath>(layer);
    Type(Add<CVX_VornObjectGroupTextPath>(on_path), L"a");
    Add(on_path, MakeCircle(1, 1, 1));
    on_path.SetStartLength(5);
    CVX_Image picture;
    picture.Allocate(3, 2, 24);
    std::fill_n(picture.pixels.data(), picture.pixels.size(), 9);
    Add<CVX_VornObjectImage>(layer).SetPicture(picture, WriteSideFiles);
    auto canvas = std::make_unique<CVX_VornObjectCanvas>();
    Add(*canvas, MakeCircle(1, 1, 1));
    page.SetCanvas(std::move(canvas));
    page.guidelines.Add(std::make_unique<CVX_VornGuideline>());
    page.tiling.tiles.emplace_back();
    page.selection.AddObject(&group);
}

class Damage {
public:
    explicit Damage(std::string text) : text_(std::move(text))
    {
        for (size_t at = 0; (at = text_.find("=\"", at)) != text_.npos; ++at)
            values_.push_back(at + 2);
        for (size_t at = 0; (at = text_.find('<', at)) != text_.npos; ++at)
            elements_.push_back(at);
    }

    std::string Next()
    {
        std::string damaged = text_;
        for (int count = 1 + random_() % 4; count > 0 && !damaged.empty(); --count) {
            const size_t element = Any(elements_), value = Any(values_);
            switch (random_() % 8) {
            case 0: damaged[random_() % damaged.size()] = static_cast<char>(random_()); break;
            case 1: damaged.insert(std::min(element, damaged.size()), text_.substr(Any(elements_), 2000)); break;
            case 2: damaged.erase(std::min(element, damaged.size()), random_() % 3000); break;
            case 3: { // one whole element in the place of another
                const std::string other = ElementAt(Any(elements_)), old = ElementAt(element);
                if (const size_t at = damaged.find(old); !old.empty() && at != damaged.npos)
                    damaged.replace(at, old.size(), other);
                break;
            }
            default: {
                static const char* const values[] = {"",     "-1",     "0",          "1e300",      "-1e300",
                                                     "nan",  "1e-300", "inf",        "65535",      "false",
                                                     "true", "a",      "2147483647", "-2147483648"};
                if (value >= damaged.size())
                    break;
                const size_t end = std::min(damaged.find('"', value), damaged.size());
                damaged.replace(value, end - value, values[random_() % std::size(values)]);
            }
            }
        }
        return damaged;
    }

private:
    size_t Any(const std::vector<size_t>& places) { return places[random_() % places.size()]; }

    std::string ElementAt(size_t start) const // with its end; empty for end tags
    {
        const size_t name_end = text_.find_first_of(" >/", start + 1), tag_end = text_.find('>', start);
        const std::string name = text_.substr(start + 1, name_end - start - 1);
        if (name.empty() || tag_end == text_.npos)
            return {};
        if (text_[tag_end - 1] == '/')
            return text_.substr(start, tag_end + 1 - start);
        const std::string end = "</" + name + ">";
        const size_t end_at = text_.find(end, tag_end);
        return end_at == text_.npos ? std::string() : text_.substr(start, end_at + end.size() - start);
    }

    std::string text_;
    std::vector<size_t> values_, elements_;
    std::minstd_rand random_{7};
};
