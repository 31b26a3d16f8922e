// Moving, sizing, turning; and how matrices go over into points and children.
//
// An object is shown where its original points land when they go through its own matrix and those of what it lies in,
// the nearest first. Every operation here keeps that true. A transform that isn't stored is only shown, until something
// else is. Folders and the root have no matrix: their children take the transform themselves.
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/objects/object_tree.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"

// What lies above

CVX_Matrix3x3 CVX_VornObject::GetAncestorMatrix() const
{
    CVX_Matrix3x3 product;
    for (const CVX_VornObject* above = parent_; above; above = above->parent_) {
        if (!IsIdentityMatrix(above->matrix_))
            product.Concat(above->matrix_);
    }
    return product;
}

CVX_Matrix3x3 CVX_VornObject::GetWorldMatrix() const
{
    return CVX_Matrix3x3::Product(matrix_, GetAncestorMatrix());
}

// Showing

// Shows the object through its own matrix, then through that of what it lies in, or of a change that isn't stored.
void CVX_VornObject::ShowThrough(const CVX_Matrix3x3& outer)
{
    const CVX_Matrix3x3 through = CVX_Matrix3x3::Product(matrix_, outer);
    unsettled_ = IsContainer() && !IsIdentityMatrix(matrix_);
    if (!IsContainer()) {
        MapPaths(through);
        if (extras_ && extras_->gradient)
            extras_->gradient->Transform(outer, 0);
        look_ = ++last_look_;
    }
    for (const ObjectPtr& child : children_) {
        child->ShowThrough(through);
        unsettled_ |= child->unsettled_;
    }
    bounds_stale_ = IsContainer();
    look_ = ++last_look_;
}

void CVX_VornObject::MapPaths(const CVX_Matrix3x3& matrix)
{
    path_.Transform(matrix);
    if (effects_ && effects_->shadow)
        effects_->shadow->path_.Transform(matrix);
    if (CVX_VornObjectPattern* pattern = GetPatternObject())
        pattern->SetMatrix(matrix, StoreMatrix);
}

// Something below has a matrix to hand down, or is shown elsewhere than its matrix says. Objects where neither is so
// have nothing to commit, however many there are.
void CVX_VornObject::MarkUnsettled()
{
    for (CVX_VornObject* object = this; object && !object->unsettled_; object = object->parent_)
        object->unsettled_ = true;
}

void CVX_VornObject::MarkAllUnsettled()
{
    unsettled_ = true;
    for (const ObjectPtr& child : children_)
        child->MarkAllUnsettled();
}

// Transforms

void CVX_VornObject::TransformGeometry(const CVX_Matrix3x3& matrix, TransformFlags flags)
{
    if (!IsIdentityMatrix(matrix))
        MarkModified();
    const CVX_Matrix3x3 outer = flags & OnPage && !IsIdentityMatrix(matrix) ? GetAncestorMatrix() : CVX_Matrix3x3();
    const std::optional<CVX_Matrix3x3> inward = IsIdentityMatrix(outer) ? std::nullopt : InverseOf(outer);
    if (!(flags & StoreMatrix))
        ShowOnly(matrix);
    else
        ApplyStored(inward ? CVX_Matrix3x3::Product(CVX_Matrix3x3::Product(outer, matrix), *inward) : matrix);
    if (unsettled_ && parent_)
        parent_->MarkUnsettled();
    MarkBoundsStale();
    if (flags & StoreMatrix)
        RefreshTextOnPath();
}

void CVX_VornObject::ApplyStored(const CVX_Matrix3x3& matrix)
{
    if (HasNoMatrix()) {
        for (const ObjectPtr& child : children_) {
            child->ApplyStored(matrix);
            unsettled_ |= child->unsettled_;
        }
        bounds_stale_ = true;
        return;
    }
    matrix_.Concat(matrix);
    if (extras_ && extras_->gradient)
        extras_->gradient->Transform(matrix, StoreMatrix);
    ShowThrough(GetAncestorMatrix());
}

void CVX_VornObject::ShowOnly(const CVX_Matrix3x3& matrix)
{
    ShowThrough(CVX_Matrix3x3::Product(matrix, GetAncestorMatrix()));
    if (!IsIdentityMatrix(matrix))
        MarkAllUnsettled();
}

void CVX_VornObject::RefreshGeometry(TransformFlags flags)
{
    TransformGeometry({}, flags);
}

void CVX_VornObject::Translate(double dx, double dy, TransformFlags flags)
{
    TransformGeometry(Translation(Point{dx, dy} * InternalUnitsFactor), flags);
}

void CVX_VornObject::Scale(double sx, double sy, TransformFlags flags)
{
    TransformGeometry(Scaling(sx, sy), flags);
}

void CVX_VornObject::RotateAboutPivot(double angle_x, double angle_y, TransformFlags flags)
{
    TransformGeometry(TurnAbout(pivot_ * InternalUnitsFactor, angle_x, angle_y), flags);
}

void CVX_VornObject::TransformPath(const CVX_Matrix3x3& perspective, TransformFlags flags)
{
    for (const ObjectPtr& child : children_)
        child->TransformPath(perspective, flags);
    if (IsContainer())
        return;
    if (type_ == CVX_VornObjectType::Image) { // pictures know no perspective: they go along with their middle
        RefreshGeometry(0);
        const Point middle = GetBounds().Center();
        const bool commits = flags.Has(CommitPerspective);
        return TransformGeometry(Translation(perspective.MapPerspective(middle) - middle),
                                 FlagIf(commits, StoreMatrix));
    }
    MarkModified();
    CVX_VornPathList& path = GetOutlinePath();
    path.TransformPerspective(perspective);
    if (flags & CommitPerspective)
        path.CommitPoints();
    else
        MarkUnsettled();
    MarkBoundsStale();
}

void CVX_VornObject::SetMatrix(const CVX_Matrix3x3& matrix, TransformFlags flags)
{
    if (HasNoMatrix())
        return;
    const CVX_Matrix3x3 before = std::exchange(matrix_, matrix);
    if (!(flags & SkipPath)) {
        ShowThrough(GetAncestorMatrix());
        MarkBoundsStale();
    }
    if (flags & StoreMatrix) {
        unsettled_ |= IsContainer() && !IsIdentityMatrix(matrix);
    } else {
        matrix_ = before;
        MarkAllUnsettled();
    }
    if (unsettled_ && parent_)
        parent_->MarkUnsettled();
    if ((flags & StoreMatrix) && !(flags & SkipPath))
        RefreshTextOnPath();
}

void CVX_VornObject::FlipHorizontal(bool about_line, double x)
{
    const double left = GetLeft();
    const double top = GetTop();
    const double width = GetWidth();
    Scale(-1, 1, StoreMatrix | OnPage);
    SetPosition(about_line ? 2 * x - width - left : left, top);
}

void CVX_VornObject::FlipVertical(bool about_line, double y)
{
    const double left = GetLeft();
    const double top = GetTop();
    const double height = GetHeight();
    Scale(1, -1, StoreMatrix | OnPage);
    SetPosition(left, about_line ? 2 * y - height - top : top);
}

// Handing matrices down

// They are made from the points and the matrices as they are now.
static void MakeDueShadows(const CVX_VornObject& object)
{
    object.GetShadowObject();
    for (const ObjectPtr& child : object.Children())
        MakeDueShadows(*child);
}

void CVX_VornObject::ApplyMatrix(const CVX_Matrix3x3& matrix, TransformFlags flags)
{
    if (!IsIdentityMatrix(matrix)) {
        MarkModified();
        if (!(flags & BakePoints))
            ApplyStored(matrix);
    }
    if (flags & BakePoints)
        MakeDueShadows(*this);
    HandDown({}, {}, GetAncestorMatrix(), flags);
    MarkBoundsStale();
}

void CVX_VornObject::ApplyIdentity(TransformFlags flags)
{
    ApplyMatrix({}, flags);
}

void CVX_VornObject::CommitTopLevel(TransformFlags flags)
{
    GetTopLevelObject(this)->ApplyIdentity(flags);
}

// Each leaf takes over the matrices of the containers from the receiver down, which lose theirs; with BakePoints all of
// that goes into its points. Saved matrices go down likewise, so that they still tell how everything was. `outer` is
// what the receiver itself lies in.
void CVX_VornObject::HandDown(const CVX_Matrix3x3& from_above, const CVX_Matrix3x3& saved_above,
                              const CVX_Matrix3x3& outer, TransformFlags flags)
{
    const bool has_work = flags.Has(BakePoints) && (IsContainer() || !IsIdentityMatrix(matrix_));
    if (!unsettled_ && !has_work && IsIdentityMatrix(from_above))
        return;
    unsettled_ = false;

    const CVX_Matrix3x3 total = CVX_Matrix3x3::Product(matrix_, from_above);
    if (IsContainer()) {
        const CVX_Matrix3x3 saved_total = CVX_Matrix3x3::Product(saved_ ? saved_->matrix : matrix_, saved_above);
        matrix_ = {};
        if (saved_)
            saved_->matrix = {};
        for (const ObjectPtr& child : children_)
            child->HandDown(total, saved_total, outer, flags);
        bounds_stale_ = true;
        OnMatrixReset(total, flags.Has(BakePoints));
        return;
    }

    CVX_VornGradient* gradient = EditGradient();
    if (flags & BakePoints) {
        const bool inside = !IsIdentityMatrix(outer); // then more than `total` is in what is shown
        if (inside)
            MapPaths(total);
        if (inside && gradient)
            gradient->Transform(from_above, StoreMatrix);
        if (gradient)
            gradient->Bake();
        if (CVX_VornObjectPattern* pattern = GetPatternObject())
            pattern->BakeOwner();
        const bool baked = (flags & SkipPath) || CommitPaths();
        matrix_ = baked ? CVX_Matrix3x3() : total;
        // The shadow went into the points as it was seen. A letter knows that scale by itself.
        if (baked && !(flags & SkipPath) && GetShadowObject() && type_ != CVX_VornObjectType::Glyph)
            shadow_size_ *= GetMeanScale(total);
        if (baked)
            OnMatrixReset(total, !(flags & SkipPath));
        if (inside)
            ShowThrough(outer);
        return;
    }
    matrix_ = total;
    if (saved_)
        saved_->matrix.Concat(saved_above);
    if (gradient) {
        gradient->Transform(from_above, StoreMatrix);
        gradient->saved_matrix.Concat(saved_above);
    }
    if (!(flags & SkipPath))
        ShowThrough(outer);
}

bool CVX_VornObject::CommitPaths()
{
    path_.CommitPoints();
    if (effects_ && effects_->shadow)
        effects_->shadow->path_.CommitPoints();
    return true;
}

// Groups and folders hand their matrices to what isn't one; texts, for example, keep theirs.
CVX_VornObjectType CVX_VornObject::PushMatrixToChildren()
{
    if (!HasChildGeometry())
        return type_;
    if (!unsettled_)
        return CVX_VornObjectType::Plain; // no matrix here or below, in however many objects
    const CVX_Matrix3x3 matrix = std::exchange(matrix_, {});
    unsettled_ = false;
    for (const ObjectPtr& child : children_) {
        if (!IsIdentityMatrix(matrix))
            child->ApplyStored(matrix);
        child->PushMatrixToChildren();
        unsettled_ |= child->unsettled_;
    }
    if (!IsIdentityMatrix(matrix))
        MarkBoundsStale();
    return CVX_VornObjectType::Plain;
}

// Around interactive transforms

void CVX_VornObject::SaveMatrix()
{
    saved_ = std::make_unique<SavedPlacement>(SavedPlacement{matrix_, stroke_width_});
    if (CVX_VornGradient* gradient = EditGradient())
        gradient->saved_matrix = gradient->matrix;
    for (const ObjectPtr& child : children_)
        child->SaveMatrix();
}

void CVX_VornObject::RestoreStrokeWidth()
{
    if (saved_) {
        stroke_width_ = saved_->stroke_width;
        ToEffects(*this, AllStyledEffects, [this](CVX_VornObject& effect) { effect.stroke_width_ = stroke_width_; });
    }
    for (const ObjectPtr& child : children_)
        child->RestoreStrokeWidth();
}

void CVX_VornObject::RestoreMatrix()
{
    if (HasNoMatrix()) {
        for (const ObjectPtr& child : children_)
            child->RestoreMatrix();
        return;
    }
    RestoreStrokeWidth();
    if (CVX_VornGradient* gradient = EditGradient())
        gradient->RestoreMatrix();
    SetMatrix(GetSavedMatrix(), StoreMatrix);
}

const CVX_Matrix3x3& CVX_VornObject::GetSavedMatrix() const
{
    static const CVX_Matrix3x3 identity;
    return saved_ ? saved_->matrix : identity;
}

double CVX_VornObject::GetSavedStrokeWidth() const
{
    return saved_ ? saved_->stroke_width : stroke_width_;
}

void CVX_VornObject::SetSavedMatrix(const CVX_Matrix3x3& matrix)
{
    if (!saved_)
        saved_ = std::make_unique<SavedPlacement>(SavedPlacement{matrix, stroke_width_});
    saved_->matrix = matrix;
}
