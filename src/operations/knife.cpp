#include "operations/knife.h"

#include "document/objects/object_tree.h"
#include "document/objects/weed_box.h"
#include "geometry/units.h"
#include "operations/dividing_line.h"
#include "operations/path_conversion.h"
#include "operations/results.h"

#include <ranges>

namespace {

// The walk that the knife and the mirror share
class Cutting {
public:
    virtual ~Cutting() = default;

    // Returns what stands for the object afterwards.
    virtual CVX_VornObject* CutObject(CVX_VornObject& object)
    {
        if (!object.IsVisible() || object.IsLocked())
            return &object;
        const bool is_text = object.GetType() == CVX_VornObjectType::Text;
        if (!is_text && !object.HasChildGeometry())
            return HasContours(object) ? CutLeaf(object) : &object;

        CVX_VornObject* container = &object;
        if (is_text && std::ranges::any_of(object.Children(), [&](const ObjectPtr& glyph) { return IsCut(*glyph); }))
            container = PutInPlaceOf(object, CVX_VornObjectUtilsPath::ConvertText(object, text_container_));
        if (!container)
            return &object;
        const int before = count;
        for (CVX_VornObject* child : ChildrenOf(*container))
            CutObject(*child);
        const bool opens =
            !is_text && count > before && object.GetType() == CVX_VornObjectType::Group && !GetClip(object);
        return opens && object.GetParent() ? TurnIntoFolder(object) : container;
    }

    int count = 0; // of the contours that were cut

protected:
    explicit Cutting(GlyphContainer text_container) : text_container_(text_container) {}

    virtual std::vector<ContourPiece> Divide(const CVX_VornSubpath& contour) const = 0;
    virtual CVX_VornObject* CutLeaf(CVX_VornObject& object) = 0;

    bool IsCut(const CVX_VornObject& object) const
    {
        CVX_VornPathList shown;
        AppendShownContours(object, shown);
        return std::ranges::any_of(shown.Subpaths(), [&](const auto& contour) { return !Divide(*contour).empty(); });
    }

private:
    const GlyphContainer text_container_;
};

// Side 1 lies to the right of the knife, or below a level one.
class Knife : public Cutting {
public:
    Knife(Point upper, Point lower)
        : Cutting(GlyphContainer::Group), upper_(upper), lower_(lower),
          line_(upper, upper.y == lower.y ? Point{0, 1} : Point{lower.y - upper.y, upper.x - lower.x})
    {
    }

    CVX_VornObject* CutObject(CVX_VornObject& object) override
    {
        return IsPicture(object) || IsClip(object) ? &object : Cutting::CutObject(object);
    }

private:
    std::vector<ContourPiece> Divide(const CVX_VornSubpath& contour) const override
    {
        return line_.Divide(contour, 1, [this](Point point) {
            constexpr double Slack = 1e-3;
            const double along = Dot(point - upper_, Normalized(lower_ - upper_));
            return along >= -Slack && along <= Distance(upper_, lower_) + Slack;
        });
    }

    // Beyond its ends the knife's line doesn't count.
    bool IsOnSide1(const CVX_VornSubpath& whole) const
    {
        const Point point = whole.FirstPoint() ? whole.FirstPoint()->Position() : Point();
        if (upper_.y == lower_.y && (point.x - upper_.x) * (point.x - lower_.x) > 0)
            return false;
        if (upper_.y != lower_.y && point.y < upper_.y)
            return lower_.x > upper_.x || point.x > upper_.x;
        if (upper_.y != lower_.y && point.y > lower_.y)
            return point.x > lower_.x;
        return line_.SideOf(whole) > 0;
    }

    CVX_VornObject* CutLeaf(CVX_VornObject& object) override
    {
        if (!object.GetParent() || !IsCut(object))
            return &object;
        CVX_VornPathList shown;
        AppendShownContours(object, shown);
        ShapePtr sides[] = {std::make_unique<CVX_VornObjectShape>(), std::make_unique<CVX_VornObjectShape>()};
        for (const auto& contour : shown.Subpaths()) {
            const std::vector<ContourPiece> pieces = Divide(*contour);
            if (pieces.empty()) {
                sides[IsOnSide1(*contour)]->Path().AddSubpath(contour->Clone());
                continue;
            }
            ++count;
            bool side = pieces.front().stretches.back().side > 0; // where it meets the knife
            for (const ContourPiece& piece : pieces)
                piece.AppendTo(sides[std::exchange(side, !side)]->Path(), Ending::AsItIs);
        }

        auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
        folder->name = object.name;
        for (ShapePtr& side : sides) {
            PassOnProperties(object, *side, CopyLookAndName);
            if (HasContours(*side))
                folder->AddChild(std::move(side));
        }
        return PutInPlaceOf(object, std::move(folder));
    }

    const Point upper_, lower_;
    const DividingLine line_;
};

// Side 1 is the one that stays.
class Mirror : public Cutting {
public:
    Mirror(Point center, const CVX_MirrorSettings& settings)
        : Cutting(GlyphContainer::Folder), center_(center), settings_(settings),
          axis_(center * InternalUnitsFactor, TowardsKeptSide(settings.mode))
    {
    }

private:
    static Point TowardsKeptSide(MirrorMode mode)
    {
        switch (mode) {
        case MirrorMode::RightToLeft: return {1, 0};
        case MirrorMode::TopToBottom: return {0, -1};
        case MirrorMode::BottomToTop: return {0, 1};
        default: return {-1, 0};
        }
    }

    std::vector<ContourPiece> Divide(const CVX_VornSubpath& contour) const override
    {
        return axis_.Divide(contour, -1);
    }

    // From its end back to its start
    std::vector<Stretch> ImageOf(const ContourPiece& piece) const
    {
        std::vector<Stretch> image;
        for (Stretch stretch : piece.stretches | std::views::reverse) {
            const CVX_BezierSegment& curve = stretch.curve;
            stretch.curve = {axis_.Reflect(curve.end), axis_.Reflect(curve.control2), axis_.Reflect(curve.control1),
                             axis_.Reflect(curve.start)};
            std::swap(stretch.start_mode, stretch.end_mode);
            image.push_back(stretch);
        }
        return image;
    }

    void AppendJoined(ContourPiece piece, CVX_VornPathList& out) const
    {
        constexpr double Meeting = 0.4;
        const bool starts_on_axis = std::abs(axis_.DistanceOf(piece.stretches.front().curve.start)) < Meeting;
        const bool ends_on_axis = std::abs(axis_.DistanceOf(piece.stretches.back().curve.end)) < Meeting;
        const std::vector<Stretch> image = ImageOf(piece);
        piece.stretches.insert(ends_on_axis ? piece.stretches.end() : piece.stretches.begin(), image.begin(),
                               image.end());
        piece.AppendTo(out, starts_on_axis && ends_on_axis ? Ending::Close : Ending::AsItIs);
    }

    void AppendMirrored(const CVX_VornSubpath& contour, CVX_VornPathList& out)
    {
        const std::vector<ContourPiece> pieces = Divide(contour);
        count += !pieces.empty();
        for (const ContourPiece& piece : pieces) {
            if (piece.side > 0)
                AppendJoined(piece, out);
        }
        const int side = pieces.empty() ? axis_.SideOf(contour) : -1;
        if (side >= 0)
            out.AddSubpath(contour.Clone());
        if (side > 0) { // a line along the axis is its own image
            std::unique_ptr<CVX_VornSubpath> image = contour.Clone();
            for (CVX_VornPathPoint* point : image->Points())
                point->Place(axis_.Reflect(point->Position()));
            image->Reverse(); // so that it winds as before
            image->RecomputeBounds();
            out.AddSubpath(std::move(image));
        }
    }

    ShapePtr BuildCentreLine(CVX_VornObject& shape) const
    {
        const Point middle = shape.GetBounds().Center() / InternalUnitsFactor;
        const bool upright = TowardsKeptSide(settings_.mode).x != 0;
        CVX_VornObjectWeedBox box;
        box.outline = false;
        if (!box.Build({&shape}, 0, 0) ||
            !(upright ? box.AddVerticalLine(center_.x, middle.y, WeedLineKind::InsideObjects)
                      : box.AddHorizontalLine(middle.x, center_.y, WeedLineKind::InsideObjects)))
            return nullptr;
        ShapePtr line = box.BuildShape();
        if (line) {
            line->name = L"center";
            line->SetStrokeColor(CVX_VornColor::FromColorRef(0));
        }
        return line;
    }

    CVX_VornObject* CutLeaf(CVX_VornObject& object) override
    {
        CVX_VornPathList shown;
        AppendShownContours(object, shown);
        auto result = std::make_unique<CVX_VornObjectShape>();
        for (const auto& contour : shown.Subpaths())
            AppendMirrored(*contour, result->Path());
        if (settings_.add_center_line && !HasContours(*result))
            return &object;

        const bool takes_line =
            settings_.add_center_line && object.GetParent() && object.GetType() != CVX_VornObjectType::Glyph;
        ShapePtr line = takes_line ? BuildCentreLine(*result) : nullptr;
        if (!line) {
            ReplaceContours(object, result->Path());
            return &object;
        }
        auto group = std::make_unique<CVX_VornObjectGroup>();
        object.CopyProperties(*group, CopyLabels);
        PassOnProperties(object, *result, CopyLookAndName);
        group->AddChild(std::move(result));
        group->AddChild(std::move(line));
        return PutInPlaceOf(object, std::move(group));
    }

    const Point center_;
    const CVX_MirrorSettings settings_;
    const DividingLine axis_;
};

} // namespace

int CVX_VornObjectUtilsKnife::CutAlongLine(Point from, Point to)
{
    if (from == to)
        return 0;
    if (from.y > to.y)
        std::swap(from, to);
    Knife knife(from * InternalUnitsFactor, to * InternalUnitsFactor);
    for (CVX_VornObject* source : Sources())
        knife.CutObject(*source);
    Reset();
    return knife.count;
}

int CVX_VornObjectUtilsSymmetricalMirror::Apply(Point center, const CVX_MirrorSettings& settings)
{
    Mirror mirror(center, settings);
    const ObjectLinks sources = Sources();
    Reset();
    for (CVX_VornObject* source : sources) {
        CVX_VornObject* successor = mirror.CutObject(*source);
        if (!RemoveEmptyGroups(*successor))
            AddObject(successor);
    }
    return mirror.count;
}
