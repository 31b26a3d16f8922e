#include "operations/stencil.h"

#include "document/effects/clipping.h"
#include "document/effects/dash.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "geometry/units.h"
#include "operations/results.h"

namespace {

bool Touches(CVX_VornObject& object, CVX_VornObject& bridge)
{
    return HasContours(object) &&
           (object.OverlapsPath(*bridge.Path().Subpaths().front(), false) || object.BoundsContain(&bridge));
}

ShapePtr CutOut(CVX_VornObject& bridge, CVX_VornObject& object)
{
    ShapePtr rest = ClipObjectPair(bridge, object, ClipOperation::SecondMinusFirst);
    if (rest)
        PassOnProperties(object, *rest, CopyLookAndName);
    return rest;
}

int SubtractBridge(CVX_VornObject& object, CVX_VornObject& bridge)
{
    if (!object.IsVisible() || object.IsLocked())
        return 0;
    if (object.HasChildGeometry()) {
        int count = 0;
        for (CVX_VornObject* child : ChildrenOf(object))
            count += SubtractBridge(*child, bridge);
        return count;
    }
    ObjectPtr rest;
    if (object.GetType() == CVX_VornObjectType::Text) {
        rest = std::make_unique<CVX_VornObjectGroup>();
        object.CopyProperties(*rest, CopyLabels);
        for (const ObjectPtr& glyph : object.Children()) {
            if (HasContours(*glyph))
                rest->AddChild(Touches(*glyph, bridge) ? CutOut(bridge, *glyph) : MakePlainShape(*glyph));
        }
    } else if (Touches(object, bridge)) {
        rest = CutOut(bridge, object);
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
    ShapePtr united = UnionObjectList(pieces);
    if (!united)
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
    for (CVX_VornObject* source : Sources()) {
        if (negative)
            count += SubtractBridge(*source, bridge);
        else if (count == 0)
            count = UniteBridge(*source, bridge, page);
    }
    Reset();
    return count;
}

bool ConvertStrokeToPath(CVX_VornObject& object)
{
    if (object.GetType() == CVX_VornObjectType::Text)
        return false;
    if (object.HasChildGeometry()) {
        for (CVX_VornObject* child : ChildrenOf(object))
            ConvertStrokeToPath(*child);
        return true;
    }
    CVX_VornObject* parent = object.GetParent();
    if (!parent || !HasContours(object) || object.GetGuidePath())
        return true;

    CVX_OffsetRequest band;
    band.PathListFlags = ShadowPath;
    band.BothSides = true;
    object.GetStrokeWidth(band.Distance);
    object.GetMiterLimit(band.MiterLimit);
    band.Distance /= 2;
    band.MiterLimit *= 0.99;
    CVX_VornObjectDash dashes;
    const bool is_dashed = object.HasDash() && dashes.BuildFromSource(object);
    band.FitCurves = !is_dashed;
    ShapePtr outline = OffsetObjectToShape(is_dashed ? dashes : object, band);
    if (!outline)
        return true;

    CVX_VornColor color;
    object.GetStrokeColor(color);
    outline->SetFillColor(color);
    outline->SetStrokeType(StrokeType::None);
    outline->name = object.name.ToStdString() + L" (stroke)";
    object.SetStrokeType(StrokeType::None);

    object.CommitTopLevel(0);
    const int index = parent->IndexOfChild(&object);
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->AddChild(object.DetachFromParent());
    folder->AddChild(std::move(outline));
    parent->InsertChild(std::move(folder), index);
    return true;
}
