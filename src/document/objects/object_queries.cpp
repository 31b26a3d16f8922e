// What objects consist of, and which of them a job or a drawing concerns.
#include "document/objects/object_extras.h"

#include "document/objects/object_tree.h"

// Which path stands for an object

const CVX_VornPathList& CVX_VornObject::GetOutlinePath() const
{
    const bool shadowed =
        effects_ && (effects_->style == ObjectStyle::Shadow || effects_->style == ObjectStyle::ShadowBlackout);
    const CVX_VornObject* shadow = shadowed ? GetShadowObject() : nullptr;
    return shadow ? shadow->path_ : path_;
}

CVX_VornPathList& CVX_VornObject::GetOutlinePath()
{
    return const_cast<CVX_VornPathList&>(std::as_const(*this).GetOutlinePath());
}

const CVX_VornPathList& CVX_VornObject::GetEffectivePath() const
{
    const CVX_VornObject* generated = GetGeneratedChild();
    return generated ? generated->path_ : GetOutlinePath();
}

CVX_VornPathList& CVX_VornObject::GetEffectivePath()
{
    return const_cast<CVX_VornPathList&>(std::as_const(*this).GetEffectivePath());
}

CVX_VornPathList& CVX_VornObject::GetEffectPathList(EffectPathFlags flags)
{
    for (const EffectPathFlag effect : {RhinestonePath, LatticePath, LineFillPath, PiercePath}) {
        if (CVX_VornObject* child = flags & effect ? GetEffectChild(effect) : nullptr)
            return child->path_;
    }
    return flags & ShadowPath ? GetOutlinePath() : path_;
}

std::vector<const CVX_VornSubpath*> GetShownContours(const CVX_VornObject& object, const CVX_VornPathList& path,
                                                     bool outer_only)
{
    ObjectStyle style = ObjectStyle::Normal;
    object.GetStyle(style);
    outer_only |= IsBlackout(style) && (&path == &object.Path() || &path == &object.GetOutlinePath());
    if (outer_only)
        path.ClassifyNesting();
    std::vector<const CVX_VornSubpath*> contours;
    contours.reserve(path.Subpaths().size());
    for (const auto& contour : path.Subpaths()) {
        if (!outer_only || contour->nestingRole != NestingRole::Inner)
            contours.push_back(contour.get());
    }
    return contours;
}

// Counts

template<class Count>
int CVX_VornObject::SumBelow(bool recurse, Count count) const
{
    int sum = static_cast<int>(count(GetEffectivePath()));
    if (recurse) {
        for (const ObjectPtr& child : children_)
            sum += child->SumBelow(true, count);
    }
    return sum;
}

int CVX_VornObject::CountSubpaths(bool recurse) const
{
    return SumBelow(recurse, [](const CVX_VornPathList& path) { return path.Subpaths().size(); });
}

int CVX_VornObject::CountPoints(bool recurse) const
{
    return SumBelow(recurse, [](const CVX_VornPathList& path) { return path.CountPoints(); });
}

int CVX_VornObject::CountNodes(bool recurse) const
{
    return SumBelow(recurse, [](const CVX_VornPathList& path) { return path.CountNodes(); });
}

int CVX_VornObject::CountOwnPoints() const
{
    return static_cast<int>(GetOutlinePath().CountPoints());
}

bool CVX_VornObject::HasSingleSubpath() const
{
    return GetEffectivePath().Subpaths().size() == 1;
}

// Questions. A hidden container answers no, whatever lies in it.

bool CVX_VornObject::CanBreakApart() const
{
    return type_ != CVX_VornObjectType::Rhinestones && type_ != CVX_VornObjectType::Image &&
           type_ != CVX_VornObjectType::Pierce;
}

bool CVX_VornObject::AnyChild(bool (CVX_VornObject::*question)() const) const
{
    return visible_ &&
           std::ranges::any_of(children_, [&](const ObjectPtr& child) { return (child.get()->*question)(); });
}

bool CVX_VornObject::CanBeCut() const
{
    if (IsContainer())
        return AnyChild(&CVX_VornObject::CanBeCut);
    const auto has_line = [](const std::unique_ptr<CVX_VornSubpath>& subpath) { return subpath->Points().size() > 1; };
    return visible_ && !GetGuidePath() && cutdraw_type_ != CutDrawType::PrintCutPrint &&
           std::ranges::any_of(GetEffectivePath().Subpaths(), has_line);
}

bool CVX_VornObject::IsPrintable() const
{
    if (IsContainer())
        return AnyChild(&CVX_VornObject::IsPrintable);
    return visible_ && !GetGuidePath() && cutdraw_type_ != CutDrawType::PrintCutCut &&
           cutdraw_type_ != CutDrawType::ColorLayerKeyCut;
}

bool CVX_VornObject::HasStroke() const
{
    if (IsContainer())
        return AnyChild(&CVX_VornObject::HasStroke);
    return visible_ && !GetGuidePath() && stroke_type_ != StrokeType::None;
}

bool CVX_VornObject::HasFill() const
{
    if (IsContainer())
        return AnyChild(&CVX_VornObject::HasFill);
    return visible_ && !GetGuidePath() && fill_type_ != FillType::None;
}

bool CVX_VornObject::HasEditableNodes() const
{
    return !IsContainer() || AnyChild(&CVX_VornObject::HasEditableNodes);
}

// Collectors. A group that clips or masks is one object to them.

void CVX_VornObject::Collect(ObjectLinks& out, bool (CVX_VornObject::*question)() const)
{
    if (IsContainer() && !GetClip(*this)) {
        if (!visible_)
            return;
        for (const ObjectPtr& child : children_)
            child->Collect(out, question);
    } else if ((this->*question)()) {
        out.push_back(this);
    }
}

void CVX_VornObject::CollectCuttable(ObjectLinks& out)
{
    Collect(out, &CVX_VornObject::CanBeCut);
}

void CVX_VornObject::CollectPrintable(ObjectLinks& out)
{
    Collect(out, &CVX_VornObject::IsPrintable);
}

void CVX_VornObject::CollectImages(ObjectLinks& out)
{
    if (!visible_)
        return;
    if (type_ == CVX_VornObjectType::Image)
        out.push_back(this);
    for (const ObjectPtr& child : children_)
        child->CollectImages(out);
}

void CVX_VornObject::CollectLeaves(ObjectLinks& out, CollectFlags flags)
{
    if (children_.empty()) {
        if (!((flags & SkipHidden) && !visible_) && !((flags & SkipLocked) && locked_))
            out.push_back(this);
        return;
    }
    for (const ObjectPtr& child : children_)
        child->CollectLeaves(out, flags);
}

// Fonts

void CVX_VornObject::RelinkFonts(const CVX_FontSubstitutes& substitutes)
{
    for (const ObjectPtr& child : children_)
        child->RelinkFonts(substitutes);
}

void CVX_VornObject::CollectFonts(CVX_VornFontLibrary& fonts, bool recurse)
{
    if (!recurse)
        return;
    for (const ObjectPtr& child : children_)
        child->CollectFonts(fonts, true);
}
