// What all items share; objects that come and go, matrices, and the pen's contour.
#include "undo/undo_items.h"

#include "document/objects/group_path.h"
#include "document/project/page.h"
#include "document/style/gradient.h"
#include "document/text/glyph.h"
#include "formats/native/elements.h"
#include "formats/native/point_text.h"
#include "undo/object_finder.h"
#include "undo/project_history.h"
#include "undo/undo_format.h"

#include <cassert>
#include <unordered_set>

std::unique_ptr<CVX_UndoActionItem_Vorn> NewUndoItem(UndoItemType type)
{
    using enum UndoItemType;
    switch (type) {
    case AddPage: return std::make_unique<CVX_UndoActionItem_Vorn_AddPage>();
    case DeletePage: return std::make_unique<CVX_UndoActionItem_Vorn_DeletePage>();
    case EditPage: return std::make_unique<CVX_UndoActionItem_Vorn_EditPage>();
    case EditPageMarks: return std::make_unique<PageMarksItem>();
    case Restack: return std::make_unique<RestackItem>();
    case AddLayer: return std::make_unique<CVX_UndoActionItem_Vorn_AddLayer>();
    case EditLayer: return std::make_unique<CVX_UndoActionItem_Vorn_EditLayer>();
    case DeleteLayer: return std::make_unique<CVX_UndoActionItem_Vorn_DeleteLayer>();
    case EditObject: return std::make_unique<CVX_UndoActionItem_Vorn_EditObject>();
    case EditObjectTransform: return std::make_unique<CVX_UndoActionItem_Vorn_EditObjectTransform>();
    case EditObjectAppearance: return std::make_unique<CVX_UndoActionItem_Vorn_EditObjectAppearance>();
    case EditObjectAppearanceSimple: return std::make_unique<CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple>();
    case AddGlyph: return std::make_unique<CVX_UndoActionItem_Vorn_AddGlyph>();
    case DeleteGlyph: return std::make_unique<CVX_UndoActionItem_Vorn_DeleteGlyph>();
    case EditText: return std::make_unique<CVX_UndoActionItem_Vorn_EditText>();
    case EditObjectLayerAttributes: return std::make_unique<CVX_UndoActionItem_Vorn_EditObjectLayerAttributes>();
    case EditTextArchProperties: return std::make_unique<CVX_UndoActionItem_Vorn_EditTextArchProperties>();
    case DrawBezierPath: return std::make_unique<CVX_UndoActionItem_Vorn_DrawBezierPath>();
    case DrawBezierPathEdit: return std::make_unique<CVX_UndoActionItem_Vorn_DrawBezierPathEdit>();
    }
    return nullptr;
}

CVX_UndoActionItem_Vorn::CVX_UndoActionItem_Vorn(UndoItemType item_type, CVX_VornObject& object)
    : type(item_type), object_id_(object.GetId())
{
    if (const CVX_VornPage* page = object.GetPage()) {
        page_id = page->GetId();
        HistoryOf(page->GetProject()).GetFinder().Remember(object);
    }
}

void CVX_UndoActionItem_Vorn::StartElement(CVX_XmlWriter& writer, std::optional<int32_t> edit) const
{
    writer.AppendRaw("<item");
    WriteAttribute(writer, "t", static_cast<int32_t>(type));
    if (edit)
        WriteAttribute(writer, "e", *edit);
    WriteAttribute(writer, "pg", page_id);
}

CVX_VornObject* CVX_UndoActionItem_Vorn::FindObject(UndoFormat& format, int32_t id) const
{
    const CVX_VornPage* page = format.project.FindPageById(page_id);
    return page && id >= 0 ? format.finder.Find(*page, id) : nullptr;
}

// Objects that come and go

CVX_UndoActionItem_Vorn_AddLayer::CVX_UndoActionItem_Vorn_AddLayer(CVX_VornObject& object)
    : CVX_UndoActionItem_Vorn(UndoItemType::AddLayer, object)
{
    if (const CVX_VornObject* parent = object.GetParent()) {
        parent_id_ = parent->GetId();
        index_ = parent->IndexOfChild(&object);
    }
}

CVX_UndoActionItem_Vorn_DeleteLayer::CVX_UndoActionItem_Vorn_DeleteLayer(CVX_VornObject& object)
    : CVX_UndoActionItem_Vorn_AddLayer(object)
{
    type = UndoItemType::DeleteLayer;
    if (CVX_VornObject* parent = object.GetParent())
        held_ = parent->TakeChild(&object);
}

bool CVX_UndoActionItem_Vorn_AddLayer::PutsBack(const UndoFormat& format) const
{
    return format.redo;
}

bool CVX_UndoActionItem_Vorn_DeleteLayer::PutsBack(const UndoFormat& format) const
{
    return !format.redo;
}

bool CVX_UndoActionItem_Vorn_AddLayer::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornObject* object = held_ ? held_.get() : format.finder.Recall(object_id_);
    if (!object)
        return false;
    StartElement(writer);
    WriteAttribute(writer, "p", parent_id_);
    WriteAttribute(writer, "cx", format.project.text_origin.x);
    WriteAttribute(writer, "cy", format.project.text_origin.y);
    WriteAttribute(writer, "i", index_);
    writer.AppendRaw(">\n");
    format.WriteObjectElement(*object, writer);
    writer.AppendRaw("</item>\n");
    return true;
}

bool CVX_UndoActionItem_Vorn_AddLayer::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    parent_id_ = ReadId(element, "p");
    index_ = ReadId(element, "i");
    ReadAttribute(element, "cx", text_origin_.x);
    ReadAttribute(element, "cy", text_origin_.y);
    const CVX_XmlElement object = CVX_XmlNodeList(element).Item(0);
    if (!object)
        return true;
    object_id_ = ReadId(object, "id");
    if (!PutsBack(format))
        return true;
    held_ = format.ReadNewObject(object);
    return held_ != nullptr;
}

void CVX_UndoActionItem_Vorn_AddLayer::Undo(UndoFormat& format)
{
    CVX_VornObject* object = FindObject(format, object_id_);
    if (!object || !object->GetParent())
        return;
    object->GetPage()->selection.RemoveWithAllBelow(*object);
    format.project.tool_state.ForgetObject(*object);
    object->GetParent()->TakeChild(object);
    format.project.text_insertion_point = text_origin_;
}

void CVX_UndoActionItem_Vorn_AddLayer::Redo(UndoFormat& format)
{
    CVX_VornObject* parent = FindObject(format, parent_id_);
    if (!held_ || !parent)
        return;
    if (format.finder.RecallOn(*parent->GetPage(), object_id_))
        return; // it came with a parent that the same edit added
    PutBackObject(*parent, std::move(held_), index_, format.finder);
    format.project.text_insertion_point = text_origin_;
}

// Objects that change their places among their siblings

RestackItem::RestackItem(CVX_VornObject& parent, const ObjectLinks& moved)
    : CVX_UndoActionItem_Vorn(UndoItemType::Restack, parent)
{
    const std::unordered_set<const CVX_VornObject*> wanted(moved.begin(), moved.end());
    for (int index = 0; index < std::ssize(parent.Children()); ++index) {
        CVX_VornObject& child = *parent.Children()[index];
        if (!wanted.contains(&child))
            continue;
        HistoryOf(parent.GetPage()->GetProject()).GetFinder().Remember(child);
        places_[child.GetId()] = index;
    }
}

bool RestackItem::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornObject* parent = format.finder.Recall(object_id_);
    if (!parent)
        return false;
    bool differs = false;
    StartElement(writer);
    WriteAttribute(writer, "i", object_id_);
    writer.AppendRaw(">\n");
    for (int index = 0; index < std::ssize(parent->Children()); ++index) {
        const auto before = places_.find(parent->Children()[index]->GetId());
        if (before == places_.end())
            continue;
        writer.AppendRaw("<place");
        WriteAttribute(writer, "i", before->first);
        WriteAttribute(writer, "i0", before->second);
        WriteAttribute(writer, "i1", index);
        writer.AppendRaw(" />\n");
        differs |= before->second != index;
    }
    writer.AppendRaw("</item>\n");
    return differs;
}

bool RestackItem::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    object_id_ = ReadId(element, "i");
    for (const CVX_XmlElement& place : CVX_XmlNodeList(element))
        places_[ReadId(place, "i")] = ReadId(place, format.redo ? "i1" : "i0");
    return true;
}

void RestackItem::Undo(UndoFormat& format)
{
    CVX_VornObject* parent = FindObject(format, object_id_);
    if (!parent)
        return;
    std::vector<CVX_VornObject::ChildPlace> places;
    for (const auto& [id, index] : places_) {
        if (const CVX_VornObject* child = FindObject(format, id); child && child->GetParent() == parent)
            places.emplace_back(child, index);
    }
    parent->PlaceChildren(std::move(places));
}

// Matrices

// Whether the saved state and the present one differ.
static bool WriteTransformElement(const CVX_VornObject& object, CVX_XmlWriter& writer)
{
    bool differs = object.GetSavedMatrix() != object.GetMatrix();
    writer.AppendRaw("<transform");
    WriteMatrixAttributes(writer, object.GetSavedMatrix(), "");
    WriteMatrixAttributes(writer, object.GetMatrix(), "", "2");
    if (!object.IsContainer()) {
        const CVX_VornGradient* gradient = nullptr;
        object.GetGradient(gradient);
        if (gradient) {
            WriteMatrixAttributes(writer, gradient->saved_matrix, "g");
            WriteMatrixAttributes(writer, gradient->matrix, "g", "2");
            differs |= gradient->saved_matrix != gradient->matrix;
        }
        double width = 0;
        object.GetStrokeWidth(width);
        if (width != object.GetSavedStrokeWidth()) { // scaled with the object
            WriteAttribute(writer, "sw", object.GetSavedStrokeWidth());
            WriteAttribute(writer, "sw2", width);
            differs = true;
        }
    }

    if (const auto* glyph = dynamic_cast<const CVX_VornObjectGlyph*>(&object))
        WriteMatrixAttributes(writer, glyph->outline_matrix, "o");
    writer.AppendRaw(" >\n");
    for (const ObjectPtr& child : object.Children())
        differs |= WriteTransformElement(*child, writer);
    writer.AppendRaw("</transform>\n");
    return differs;
}

static void ApplyTransformElement(const CVX_XmlElement& element, bool redo, CVX_VornObject& object)
{
    const char* wanted = redo ? "2" : "";
    CVX_Matrix3x3 matrix = ReadMatrixAttributes(element, "", wanted);
    if (const auto* glyph = dynamic_cast<CVX_VornObjectGlyph*>(&object)) {
        // Each layout, also one by a replay, takes out of the letters' points what was baked into them.
        const CVX_Matrix3x3 points = ReadMatrixAttributes(element, "o");
        const std::optional<CVX_Matrix3x3> to_font = InverseOf(glyph->outline_matrix);
        if (to_font && points != glyph->outline_matrix)
            matrix = CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(*to_font, points), matrix);
    } else {
        // Or a step has baked it, or handed it down, and didn't record that.
        assert(object.GetMatrix() == ReadMatrixAttributes(element, "", redo ? "" : "2"));
    }
    if (CVX_VornGradient* gradient = object.EditGradient()) {
        gradient->saved_matrix = ReadMatrixAttributes(element, "g", wanted);
        gradient->RestoreMatrix();
    }
    if (const auto width = ReadDouble(element, redo ? "sw2" : "sw"))
        object.SetStrokeWidth(*width);
    object.SetMatrix(matrix, StoreMatrix);

    const CVX_XmlNodeList children(element);
    for (int i = 0; children.Count() == std::ssize(object.Children()) && i < children.Count(); ++i)
        ApplyTransformElement(children.Item(i), redo, *object.GetChild(i));
    if (auto* group = dynamic_cast<CVX_VornObjectGroupPath*>(&object))
        group->SetStartLength(group->GetStartLength()); // lays the text out
}

bool CVX_UndoActionItem_Vorn_EditObjectTransform::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornObject* object = format.finder.Recall(object_id_);
    if (!object)
        return false;
    StartElement(writer);
    WriteAttribute(writer, "i", object_id_);
    writer.AppendRaw(">\n");
    const bool differs = WriteTransformElement(*object, writer);
    writer.AppendRaw("</item>\n");
    return differs;
}

bool CVX_UndoActionItem_Vorn_EditObjectTransform::Read(const CVX_XmlElement& element, UndoFormat&)
{
    object_id_ = ReadId(element, "i");
    record_ = FindChild(element, "transform");
    return true;
}

void CVX_UndoActionItem_Vorn_EditObjectTransform::Apply(UndoFormat& format) const
{
    CVX_VornObject* object = FindObject(format, object_id_);
    if (!object || !record_)
        return;
    ApplyTransformElement(record_, format.redo, *object);
    object->RefreshGeometry(0);
    object->RebuildEffects();
    object->MarkModified();
}

// The pen's contour

static constexpr PointKeys PlainPoints = {.plain = true};

// Behind its last node, the pen's contour may carry a segment that follows the pointer, which is none of the edit.
static std::string DescribeContour(const CVX_VornObject& object, int32_t index)
{
    std::string points;
    const auto& contours = object.Path().Subpaths();
    if (index >= std::ssize(contours))
        return points;
    const std::unique_ptr<CVX_VornSubpath> contour = contours[index]->Clone();
    if (const CVX_VornPathPoint* active = contours[index]->activeNode;
        active && active != contours[index]->LastPoint() && !contour->closed)
        contour->RemoveLastSegment();
    AppendPointText(points, *contour, PlainPoints);
    return points;
}

CVX_UndoActionItem_Vorn_DrawBezierPath::CVX_UndoActionItem_Vorn_DrawBezierPath(CVX_VornObject& object,
                                                                               const CVX_VornSubpath* contour)
    : CVX_UndoActionItem_Vorn(UndoItemType::DrawBezierPath, object)
{
    const auto& contours = object.Path().Subpaths();
    const auto found = std::ranges::find(contours, contour ? contour : object.Path().Current(),
                                         &std::unique_ptr<CVX_VornSubpath>::get);
    contour_index_ = found != contours.end() ? static_cast<int32_t>(found - contours.begin()) : 0;
    before_ = DescribeContour(object, contour_index_);
}

bool CVX_UndoActionItem_Vorn_DrawBezierPath::Write(CVX_XmlWriter& writer, UndoFormat& format) const
{
    const CVX_VornObject* object = format.finder.Recall(object_id_);
    if (!object)
        return false;
    const std::string after = DescribeContour(*object, contour_index_);
    StartElement(writer);
    WriteAttribute(writer, "oid", object_id_);
    WriteAttribute(writer, "n", contour_index_);
    writer.AppendRaw(">\n<path0 pts=\"").AppendRaw(before_).AppendRaw("\" />\n");
    writer.AppendRaw("<path1 pts=\"").AppendRaw(after).AppendRaw("\" />\n</item>\n");
    return after != before_;
}

bool CVX_UndoActionItem_Vorn_DrawBezierPath::Read(const CVX_XmlElement& element, UndoFormat& format)
{
    object_id_ = ReadId(element, "oid");
    contour_index_ = std::max(ReadId(element, "n"), 0);
    const CVX_XmlElement side = FindChild(element, format.redo ? "path1" : "path0");
    CVX_XmlNode points;
    if (!side || !side.GetAttribute("pts", points))
        return true;
    if (points.GetUtf8().empty()) {
        wanted_ = std::make_unique<CVX_VornSubpath>();
        return true;
    }
    CVX_VornPathList path;
    const CVX_VornSubpath* contour = ReadPointText(points.GetUtf8(), PlainPoints, path);
    wanted_ = contour ? contour->Clone() : nullptr;
    return true;
}

void CVX_UndoActionItem_Vorn_DrawBezierPath::Apply(UndoFormat& format)
{
    CVX_VornObject* object = FindObject(format, object_id_);
    if (!object || !wanted_)
        return;
    object->GetPage()->selection.nodes.RemoveObjects({object});
    CVX_VornPathList& path = object->Path();
    path.UpdateCurrentSubpath(PenEnding::Keep);
    CVX_VornSubpath& contour = contour_index_ < std::ssize(path.Subpaths())
                                   ? *path.Subpaths()[contour_index_]
                                   : *path.AddSubpath(std::make_unique<CVX_VornSubpath>());
    wanted_->MovePointsTo(contour);
    contour.closed = wanted_->closed;
    path.nestingStale = true;
    object->RefreshGeometry(0);
    path.UpdateBoundsAndNotify();
    object->RebuildEffects();
    object->MarkModified();

    CVX_VornToolData& tools = format.project.tool_state;
    if (contour.closed || !contour.LastPoint()) {
        tools.pen_path = nullptr;
        return;
    }
    path.BeginPenEdit(*contour.LastPoint(), false);
    tools.pen_path = object;
    tools.pen_clicks = 1;
    tools.pen_path_dropped = false;
}
