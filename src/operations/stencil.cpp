#include "operations/stencil.h"

#include "document/effects/clipping.h"
#include "document/effects/dash.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "formats/import/shape_builder.h"
#include "geometry/units.h"
#include "operations/results.h"
#include "platform/system/cancel.h"
#include "platform/system/long_work.h"

namespace {

bool Touches(CVX_VornObject& object, CVX_VornObject& bridge)
{
    return HasContours(object) && object.OverlapsPath(*bridge.Path().Subpaths().front(), false);
}

// What is left of the objects that the bridge is cut out of
using Rests = std::map<const CVX_VornObject*, ShapePtr>;

void CollectCut(CVX_VornObject& object, CVX_VornObject& bridge, ObjectLinks& out)
{
    if (!object.IsVisible() || object.IsLocked())
        return;
    if (object.HasChildGeometry()) {
        for (const ObjectPtr& child : GetMembers(object))
            CollectCut(*child, bridge, out);
    } else if (object.GetType() == CVX_VornObjectType::Text) {
        for (const ObjectPtr& glyph : object.Children()) {
            if (Touches(*glyph, bridge))
                out.push_back(glyph.get());
        }
    } else if (Touches(object, bridge)) {
        out.push_back(&object);
    }
}

Rests CutOut(CVX_VornObject& bridge, const ObjectLinks& sources)
{
    ObjectLinks cut;
    for (CVX_VornObject* source : sources)
        CollectCut(*source, bridge, cut);
    std::vector<ShapePtr> pieces = ClipEach(bridge, cut, ClipOperation::SecondMinusFirst);
    Rests rests;
    for (size_t i = 0; i < cut.size(); ++i) {
        if (pieces[i])
            PassOnProperties(*cut[i], *pieces[i], CopyLookAndName);
        rests[cut[i]] = std::move(pieces[i]);
    }
    return rests;
}

int PlaceRests(CVX_VornObject& object, Rests& rests)
{
    if (!object.IsVisible() || object.IsLocked())
        return 0;
    if (object.HasChildGeometry()) {
        int count = 0;
        for (CVX_VornObject* child : ChildrenOf(object))
            count += PlaceRests(*child, rests);
        return count;
    }
    ObjectPtr rest;
    if (object.GetType() == CVX_VornObjectType::Text) {
        rest = std::make_unique<CVX_VornObjectGroup>();
        object.CopyProperties(*rest, CopyLabels);
        for (const ObjectPtr& glyph : object.Children()) {
            if (HasContours(*glyph))
                rest->AddChild(rests.contains(glyph.get()) ? std::move(rests[glyph.get()]) : MakePlainShape(*glyph));
        }
    } else if (const auto found = rests.find(&object); found != rests.end()) {
        rest = std::move(found->second);
    }
    return rest && PutInPlaceOf(object, std::move(rest));
}

void CollectBridgePieces(CVX_VornObject& object, CVX_VornObject& bridge, ObjectLinks& pieces)
{
    if (object.HasChildGeometry() || object.GetType() == CVX_VornObjectType::Text) {
        for (const ObjectPtr& child : object.Children())
            CollectBridgePieces(*child, bridge, pieces);
    } else if (Touches(object, bridge)) {
        pieces.push_back(&object);
    }
}

// A text that loses letters becomes a group of the others. Says how many objects changed.
int RemovePieces(const ObjectLinks& pieces)
{
    int count = 0;
    ObjectLinks texts;
    for (CVX_VornObject* piece : pieces) {
        CVX_VornObject* parent = piece->GetParent();
        if (!parent || parent->GetType() != CVX_VornObjectType::Text)
            ++count;
        else if (texts.empty() || texts.back() != parent)
            texts.push_back(parent);
        piece->DetachFromParent();
    }
    for (CVX_VornObject* text : texts) {
        auto others = std::make_unique<CVX_VornObjectGroup>();
        text->CopyProperties(*others, CopyLabels);
        for (const CVX_VornObject* glyph : CollectPathBearingObjects(*text))
            others->AddChild(MakePlainShape(*glyph));
        if (others->Children().empty())
            text->DetachFromParent();
        else
            PutInPlaceOf(*text, std::move(others));
    }
    return count + static_cast<int>(texts.size());
}

int UniteBridge(CVX_VornObject& source, CVX_VornObject& bridge, CVX_VornPage& page)
{
    ObjectLinks pieces = {&bridge};
    CollectBridgePieces(source, bridge, pieces);
    ShapePtr united;
    if (pieces.size() < 2 || !DoLongWork([&] { united = UnionObjectList(pieces); }) || !united)
        return 0;
    PassOnProperties(source, *united, CopyLook);
    page.AddObject(std::move(united), false, nullptr);
    pieces.erase(pieces.begin());
    return RemovePieces(pieces);
}

} // namespace

int CVX_VornObjectUtilsStencilBridge::AddBridge(CVX_VornPage& page, Point from, Point to, double width, bool negative)
{
    const Point a = from * InternalUnitsFactor, b = to * InternalUnitsFactor;
    const Point side = Normalized({b.y - a.y, a.x - b.x}) * (width * InternalUnitsFactor / 2);
    CVX_VornObjectShape bridge;
    AppendPolygon(std::array{a + side, b + side, b - side, a - side}, bridge.Path());

    int count = 0;
    Rests rests;
    if (negative && !DoLongWork([&] { rests = CutOut(bridge, Sources()); }))
        return 0;
    for (CVX_VornObject* source : Sources()) {
        if (negative)
            count += PlaceRests(*source, rests);
        else if (count == 0)
            count = UniteBridge(*source, bridge, page);
    }
    Reset();
    return count;
}

static ShapePtr MakeStrokeArea(CVX_VornObject& object)
{
    CVX_OffsetRequest band;
    band.PathListFlags = ShadowPath;
    band.BothSides = true;
    object.GetStrokeWidth(band.Distance);
    object.GetMiterLimit(band.MiterLimit);
    object.GetStrokeCap(band.Cap);
    const StrokeJoin join = ValueOf(object, &CVX_VornObject::GetStrokeJoin);
    band.JoinKind = join == StrokeJoin::Round   ? OffsetJoin::Round
                    : join == StrokeJoin::Bevel ? OffsetJoin::Square
                                                : OffsetJoin::Miter;
    band.Distance /= 2;
    band.MiterLimit *= 0.99;
    CVX_VornObjectDash dashes;
    const bool is_dashed = object.HasDash() && dashes.BuildFromSource(object);
    band.FitCurves = !is_dashed;
    ShapePtr area = OffsetObjectToShape(is_dashed ? dashes : object, band);
    if (!area)
        return nullptr;

    CVX_VornColor color;
    object.GetStrokeColor(color);
    area->SetFillColor(color);
    area->SetFillOpacity(ValueOf(object, &CVX_VornObject::GetStrokeOpacity));
    area->SetStrokeType(StrokeType::None);
    area->name = object.name.ToStdString() + L" (stroke)";
    return area;
}

StrokeAreas FindStrokeAreas(const ObjectLinks& objects)
{
    StrokeAreas areas;
    for (CVX_VornObject* object : objects) {
        if (IsCancelled())
            break;
        const bool clips = IsClip(*object) && object->GetParent()->GetClipMode() == ClipMode::Path;
        if (clips || object->GetType() == CVX_VornObjectType::Text) // no line is seen of what clips, unlike of a mask
            continue;
        if (object->HasChildGeometry())
            areas.merge(FindStrokeAreas(ChildrenOf(*object)));
        else if (object->HasStroke() && HasContours(*object) && !object->GetGuidePath() && !IsClip(*object))
            areas[object] = MakeStrokeArea(*object);
    }
    return areas;
}

bool ConvertStrokeToPath(CVX_VornObject& object, StrokeAreas& areas)
{
    if (object.GetType() == CVX_VornObjectType::Text)
        return false;
    if (object.HasChildGeometry()) {
        for (CVX_VornObject* child : ChildrenOf(object))
            ConvertStrokeToPath(*child, areas);
        return true;
    }
    CVX_VornObject* parent = object.GetParent();
    const auto area = areas.find(&object);
    if (!parent || area == areas.end() || !area->second)
        return true;

    object.SetStrokeType(StrokeType::None);
    object.CommitTopLevel(0);
    const int index = parent->IndexOfChild(&object);
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    ObjectPtr rest = object.DetachFromParent();
    if (ShowsFill(*rest) || rest->GetGeneratedChild()) // else it would be cut, but never seen
        folder->AddChild(std::move(rest));
    folder->AddChild(std::move(area->second));
    parent->InsertChild(std::move(folder), index);
    return true;
}
