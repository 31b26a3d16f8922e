// Copies of objects, and of their properties onto others.
#include "document/objects/canvas.h"
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"

ObjectPtr CVX_VornObject::NewSameKind() const
{
    return std::make_unique<CVX_VornObject>();
}

void CVX_VornObject::CopyOwnFields(const CVX_VornObject&, CloneFlags) {}

void CVX_VornObject::OnCloned(const CVX_VornObject&) {}

ObjectPtr CVX_VornObject::Clone(CloneFlags flags, CopyFlags copy_flags) const
{
    ObjectPtr copy = NewSameKind();
    if (flags & CloneId)
        copy->id_ = id_;
    copy->permanent_group = permanent_group;
    if (flags & CloneGeometry) {
        copy->path_.AppendCopy(&path_);
        copy->matrix_ = matrix_;
        copy->unsettled_ = IsContainer() && !IsIdentityMatrix(matrix_);
        copy->em_width = em_width;
        copy->em_height = em_height;
        copy->pivot_ = pivot_;
        copy->rotate_type_ = rotate_type_;
        copy->keep_aspect_ratio_ = keep_aspect_ratio_;
    }
    copy->CopyOwnFields(*this, flags);
    CopyProperties(*copy, copy_flags);
    if (IsContainer() && (copy_flags & CopyCutPreset))
        copy->SetCutMaterialPreset(PeekCutMaterialPreset());

    if ((flags & CloneGeometry) && copy->GetGeneratedChild()) // made from what is seen here
        copy->effects_->lattice_matrix = GetWorldMatrix();

    // The points came as they are shown here, which takes in what this object lies in.
    const bool shown_otherwise = (unsettled_ && !IsContainer()) || !IsIdentityMatrix(GetAncestorMatrix());
    if ((flags & CloneGeometry) && shown_otherwise)
        copy->ShowThrough({});
    copy->children_.reserve(children_.size());
    for (const ObjectPtr& child : children_)
        copy->PutBackChild(child->Clone(flags, copy_flags));
    copy->OnCloned(*this);
    return copy;
}

ObjectPtr CVX_VornObject::CopyAsShape(bool as_canvas) const
{
    if (IsContainer()) {
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->name = name;
        for (const ObjectPtr& child : children_)
            group->AddChild(child->CopyAsShape(as_canvas));
        return group;
    }
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->path_.AppendCopy(&GetEffectivePath(), BakePositions);
    if (!as_canvas)
        return shape;
    auto canvas = std::make_unique<CVX_VornObjectCanvas>();
    canvas->AddChild(std::move(shape));
    return canvas;
}

// Properties. Those of a container are what its children have in common, or the first child's.

namespace {

// The object whose own settings speak for the others
const CVX_VornObject& FirstOf(const CVX_VornObject& object)
{
    return object.Children().empty() ? object : *object.Children().front();
}

void CopyFillTo(const CVX_VornObject& from, CVX_VornObject& to)
{
    to.SetFillType(ValueOf(from, &CVX_VornObject::GetFillType));
    to.SetFillColor(ValueOf(from, &CVX_VornObject::GetFillColor));
    to.SetGradient(ValueOf(from, &CVX_VornObject::GetGradient));
    to.SetFillOpacity(ValueOf(from, &CVX_VornObject::GetFillOpacity));
}

void CopyStrokeTo(const CVX_VornObject& from, CVX_VornObject& to)
{
    to.SetStrokeType(ValueOf(from, &CVX_VornObject::GetStrokeType));
    to.SetPen(ValueOf(from, &CVX_VornObject::GetPen)); // sets the color too
    to.SetStrokeColor(ValueOf(from, &CVX_VornObject::GetStrokeColor));
    to.SetStrokeWidth(ValueOf(from, &CVX_VornObject::GetStrokeWidth));
    to.SetStrokeOpacity(ValueOf(from, &CVX_VornObject::GetStrokeOpacity));
    to.SetStrokeCap(ValueOf(from, &CVX_VornObject::GetStrokeCap));
    to.SetStrokeJoin(ValueOf(from, &CVX_VornObject::GetStrokeJoin));
    to.SetMiterLimit(ValueOf(from, &CVX_VornObject::GetMiterLimit));
}

void CopyPattern(const CVX_VornObject& from, CVX_VornObject& to)
{
    if (const CVX_VornObjectPattern* pattern = FirstOf(from).GetPatternObject())
        to.SetPatternFill(&pattern->fill);
}

} // namespace

void CVX_VornObject::CopyProperties(CVX_VornObject& target, CopyFlags flags) const
{
    const bool has_children = !children_.empty();
    const CVX_VornObject& first = FirstOf(*this);

    target.SetSourceFile(GetSourceFile());
    if (flags & CopyFill)
        CopyFillTo(*this, target);
    if (flags & CopyStroke)
        CopyStrokeTo(*this, target);
    if (flags & CopyNames) {
        target.SetLibrary(GetLibrary().GetText());
        target.name = name;
        target.look_part = look_part;
    }
    if (flags & CopyVisibility) {
        target.SetVisible(visible_);
        target.SetLocked(locked_);
        target.TakeLayerColor(layer_color_);
        if (has_children)
            target.expanded = expanded && target.type_ != CVX_VornObjectType::Text;
    }
    if (!has_children)
        target.SetFillRule(fill_rule_); // before what is made from the area
    if ((flags & CopyShadow) && !has_children) {
        const double miter = ValueOf(*this, &CVX_VornObject::GetShadowParam);
        if (miter != ValueOf(target, &CVX_VornObject::GetShadowParam))
            target.SetShadowParam(miter);
        target.SetShadowSize(shadow_size_);
        target.SetShadowType(ValueOf(*this, &CVX_VornObject::GetShadowType), true);
    }
    if ((flags & CopyObjectStyle) && !has_children) {
        target.SetStyle(ValueOf(*this, &CVX_VornObject::GetStyle), true);
        CopyShadowTo(target);
    }

    target.SetWeld(ValueOf(*this, &CVX_VornObject::IsWeld));
    if ((flags & CopyCutPreset) && !has_children)
        target.SetCutMaterialPreset(PeekCutMaterialPreset()); // which turns what is drawn into a cut line, or back
    target.SetCutDrawType(ValueOf(*this, &CVX_VornObject::GetCutDrawType));
    target.SetClipMode(clip_mode_);
    if (!has_children)
        target.SetBlendMode(blend_mode_);
    target.SetTool(ValueOf(*this, &CVX_VornObject::GetTool));

    if (flags & CopyStroke)
        target.SetDashStyle(first.GetDashStyle(), false);
    if (flags & CopyRhinestones)
        target.SetRhinestoneSettings(first.GetRhinestoneSettings(), true);
    if (flags & CopyLattice)
        target.SetLatticeSettings(first.GetLatticeSettings(), true);
    if (flags & CopyLineFill) {
        target.SetLineFillSettings(first.GetLineFillSettings(), false); // the style came along
        target.BuildLineFill();
    }
    if (flags & CopyPierce)
        target.SetPierceSettings(first.GetPierceSettings(), true);
    if (flags & CopyFill)
        CopyPattern(*this, target);
    target.header_value = header_value;
}

// Opacity, cap, join and miter limit go along from containers only.
void CVX_VornObject::CopyStyleTo(CVX_VornObject& target) const
{
    target.SetFillType(ValueOf(*this, &CVX_VornObject::GetFillType));
    target.SetFillColor(ValueOf(*this, &CVX_VornObject::GetFillColor));
    target.SetGradient(ValueOf(*this, &CVX_VornObject::GetGradient));
    target.SetStrokeType(ValueOf(*this, &CVX_VornObject::GetStrokeType));
    target.SetPen(ValueOf(*this, &CVX_VornObject::GetPen)); // sets the color too
    target.SetStrokeColor(ValueOf(*this, &CVX_VornObject::GetStrokeColor));
    target.SetStrokeWidth(ValueOf(*this, &CVX_VornObject::GetStrokeWidth));
    if (!children_.empty()) {
        target.SetFillOpacity(ValueOf(*this, &CVX_VornObject::GetFillOpacity));
        target.SetStrokeOpacity(ValueOf(*this, &CVX_VornObject::GetStrokeOpacity));
        target.SetStrokeCap(ValueOf(*this, &CVX_VornObject::GetStrokeCap));
        target.SetStrokeJoin(ValueOf(*this, &CVX_VornObject::GetStrokeJoin));
        target.SetMiterLimit(ValueOf(*this, &CVX_VornObject::GetMiterLimit));
    }
    target.SetCutDrawType(ValueOf(*this, &CVX_VornObject::GetCutDrawType));
    target.SetDashStyle(FirstOf(*this).GetDashStyle(), false);
    CopyPattern(*this, target);
}

void CVX_VornObject::CopyToolSettingsTo(CVX_VornObject& target) const
{
    target.SetTool(ValueOf(FirstOf(*this), &CVX_VornObject::GetTool));
    target.SetCutMaterialPreset(FirstOf(*this).PeekCutMaterialPreset());
}

// Where an object came from

const CVX_WideBuffer& CVX_VornObject::GetLibrary() const
{
    static const CVX_WideBuffer none;
    return extras_ ? extras_->library : none;
}

void CVX_VornObject::SetLibrary(const wchar_t* library)
{
    if (extras_ || (library && *library))
        NeedExtras().library = library;
}

const CVX_FilePath& CVX_VornObject::GetSourceFile() const
{
    static const CVX_FilePath none;
    return extras_ ? extras_->source_file : none;
}

void CVX_VornObject::SetSourceFile(const CVX_FilePath& file)
{
    if (extras_ || !file.IsEmpty())
        NeedExtras().source_file = file;
}
