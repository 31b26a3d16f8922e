// What objects generate from themselves: the shadow around them, dashes along their outline, a pattern of stones, a
// lattice, lines or perforations in their place.
#include "document/effects/dash.h"
#include "document/effects/offset.h"
#include "document/effects/pierce.h"
#include "document/effects/rhinestone.h"
#include "document/objects/group_path.h"
#include "document/objects/object_containers.h"
#include "document/objects/object_extras.h"
#include "document/style/line_style.h"
#include "document/text/glyph.h"
#include "platform/system/cancel.h"

// Documents may put an object so far out that steps of a stone or a line get lost in its coordinates.
static bool IsWithinReach(const CVX_VornObject& object)
{
    // The whole bounds must lie in the square from -2e7 to 2e7. An object at 1.9e7 whose width
    // carries it past 2e7 fails, and its builder then leaves no effect child.
    constexpr double Reach = 2e7;
    return Bounds{-Reach, -Reach, Reach, Reach}.Contains(object.GetBounds());
}

// Generated children know what they were made from.

CVX_VornObject* CVX_VornObject::GetSourceObject() const
{
    return extras_ ? extras_->source_object : nullptr;
}

void CVX_VornObject::SetSourceObject(CVX_VornObject* source)
{
    NeedExtras().source_object = source;
}

// Expects a single flag: a combination such as RhinestonePath | LatticePath matches no case and
// gives null. The child stays owned by effects_, so the pointer ends with the next rebuild or
// removal of that effect.
CVX_VornObject* CVX_VornObject::GetEffectChild(EffectPathFlag which) const
{
    if (!effects_)
        return nullptr;
    switch (which) {
    case RhinestonePath: return effects_->rhinestones.get();
    case LatticePath: return effects_->lattice.get();
    case LineFillPath: return effects_->line_fill.get();
    case PiercePath: return effects_->pierce.get();
    default: return nullptr;
    }
}

// Shadow and dashes don't count here. The first child found in the listed order is returned.
CVX_VornObject* CVX_VornObject::GetGeneratedChild() const
{
    for (const EffectPathFlag which : {RhinestonePath, LatticePath, LineFillPath, PiercePath}) {
        if (CVX_VornObject* child = GetEffectChild(which))
            return child;
    }
    return nullptr;
}

// Style and shadow

// Of a text on a path only the text is styled: with a shadow its path would be another, and the letters would move.
static CVX_VornObject* StyledTextOf(const CVX_VornObject& object)
{
    return object.GetType() == CVX_VornObjectType::GroupPath
               ? static_cast<const CVX_VornObjectGroupPath&>(object).GetTextChild()
               : nullptr;
}

Agreement CVX_VornObject::GetStyle(ObjectStyle& out) const
{
    if (const CVX_VornObject* text = StyledTextOf(*this))
        return text->GetStyle(out);
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetStyle, out);
    // An object without effects_ answers with the same default that SetStyle avoids storing, so
    // reading never allocates anything.
    out = effects_ ? effects_->style : ObjectStyle::Normal;
    return Agreement::Same;
}

void CVX_VornObject::SetStyle(ObjectStyle style, bool rebuild)
{
    if (CVX_VornObject* text = StyledTextOf(*this))
        return text->SetStyle(style, rebuild);
    if (IsContainer()) {
        PassToLines(*this, [&](CVX_VornObject& child) { child.SetStyle(style, rebuild); });
        return;
    }
    if (!effects_ && style == ObjectStyle::Normal)
        return;
    ObjectStyle& held = NeedEffects().style;
    // A held Mixed is never overwritten here, and such an object gets no shadow work either.
    if (held == ObjectStyle::Mixed)
        return;
    if (style != held) {
        held = style;
        MarkModified();
    }
    // Without rebuild only the value is stored. Shadow, nesting and effects stay as they were
    // until a later call with rebuild set.
    if (!rebuild)
        return;
    // An existing shadow survives a change between Shadow and ShadowBlackout, because
    // BuildShadowObject returns when it finds one. To force a new one, it must be deleted first,
    // as RebuildShadow does.
    if (!HasShadowStyle(*this))
        DeleteShadow();
    if (style == ObjectStyle::Blackout)
        UpdateShadow(false);
    else if (style == ObjectStyle::Shadow)
        BuildShadowObject();
    else if (style == ObjectStyle::ShadowBlackout)
        UpdateShadow(true);
    OnPathChanged();
    if (GetGeneratedChild()) // made from the outline, which is another one now
        RebuildEffects();
}

Agreement CVX_VornObject::GetShadowType(ShadowType& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetShadowType, out);
    out = effects_ ? effects_->shadow_type : ShadowType::Rounded;
    return Agreement::Same;
}

void CVX_VornObject::SetShadowType(ShadowType type, bool rebuild)
{
    if (IsContainer()) {
        PassToLines(*this, [&](CVX_VornObject& child) { child.SetShadowType(type, rebuild); });
        return;
    }
    // Keep leaves the type as it is, and Rounded is what GetShadowType reports without effects_,
    // so neither needs them created.
    if (type == ShadowType::Keep || (!effects_ && type == ShadowType::Rounded))
        return;
    // The exchange stores the new type and hands back the old one, so the counter grows by 1 on a
    // real change and by 0 otherwise.
    const bool changes = std::exchange(NeedEffects().shadow_type, type) != type;
    ObjectChangeCounter += changes;
    // With an unchanged type there is still work when no shadow exists and none is due, as after
    // SetStyle stored a shadow style without rebuild.
    if (rebuild && (changes || !(effects_->shadow || effects_->shadow_due))) // the style may be new
        RebuildShadow();
}

Agreement CVX_VornObject::GetShadowSize(double& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetShadowSize, out);
    out = shadow_size_;
    return Agreement::Same;
}

bool CVX_VornObject::SetShadowSize(double size)
{
    if (IsContainer())
        return PassToLines(*this, [&](CVX_VornObject& child) { return child.SetShadowSize(size); });
    if (size == shadow_size_)
        return true;
    shadow_size_ = size;
    MarkModified();
    // RebuildShadow only marks the new shadow as due, so setting several sizes in a row costs one
    // offset, made when the shadow is next asked for.
    RebuildShadow();
    return true;
}

double CVX_VornObject::GetShadowSizeInternal() const
{
    return shadow_size_ * InternalUnitsFactor;
}

Agreement CVX_VornObject::GetShadowParam(double& out) const
{
    if (IsContainer())
        return CommonValue(*this, &CVX_VornObject::GetShadowParam, out);
    out = effects_ ? effects_->shadow_miter : 1;
    return Agreement::Same;
}

bool CVX_VornObject::SetShadowParam(double miter)
{
    if (IsContainer())
        return PassToLines(*this, [&](CVX_VornObject& child) { return child.SetShadowParam(miter); });
    // Written as a negation so that NaN, for which each comparison is false, is refused along with
    // negative values. Zero is accepted.
    if (!(miter >= 0))
        return false;
    NeedEffects().shadow_miter = miter;
    MarkModified();
    RebuildShadow();
    return true;
}

// Blackout alone has no shadow object, so it doesn't count. SetStyle relies on this to drop the
// shadow when the style moves from ShadowBlackout to Blackout.
bool HasShadowStyle(const CVX_VornObject& object)
{
    const ObjectStyle style = ValueOf(object, &CVX_VornObject::GetStyle);
    return style == ObjectStyle::Shadow || style == ObjectStyle::ShadowBlackout;
}

// Wide shadows of detailed shapes take seconds, so they are made for those only that are looked at.
CVX_VornObject* CVX_VornObject::GetShadowObject() const
{
    // The const getter builds on demand, so a call may take long and changes effects_. If the work
    // is cancelled, the shadow stays due, null is returned, and the next call tries again.
    if (effects_ && effects_->shadow_due)
        const_cast<CVX_VornObject*>(this)->MakeShadow();
    return effects_ ? effects_->shadow.get() : nullptr;
}

void CVX_VornObject::SetShadowObject(ObjectPtr shadow)
{
    // The shadow must not be null, since it is used before it is stored. Ownership passes to
    // effects_, and clearing the due flag keeps GetShadowObject from making another over it.
    shadow->SetSourceObject(this);
    NeedEffects().shadow = std::move(shadow);
    effects_->shadow_due = false;
    MarkBoundsStale();
}

void CVX_VornObject::DeleteShadow()
{
    if (effects_) {
        effects_->shadow.reset();
        effects_->shadow_due = false;
    }
    MarkBoundsStale();
}

// A finished shadow goes along with a copy.
void CVX_VornObject::CopyShadowTo(CVX_VornObject& target) const
{
    const auto is_same_point = [](const CVX_VornPathPoint* a, const CVX_VornPathPoint* b) {
        return a->Origin() == b->Origin() && a->kind == b->kind;
    };
    const auto is_same_contour = [&](const auto& a, const auto& b) {
        return a->closed == b->closed && std::ranges::equal(a->Points(), b->Points(), is_same_point);
    };
    // This has to come first, as the comparison below reads effects_ of both objects. A target
    // whose shadow isn't due either has one already or wants none.
    if (!effects_ || !effects_->shadow || !target.effects_ || !target.effects_->shadow_due)
        return;
    const auto all_that_counts = [](const CVX_VornObject& object) {
        return std::tuple(object.shadow_size_, object.effects_->shadow_type, object.effects_->shadow_miter,
                          object.fill_rule_);
    };
    if (all_that_counts(*this) != all_that_counts(target) || matrix_ != target.matrix_ ||
        !std::ranges::equal(path_.Subpaths(), target.path_.Subpaths(), is_same_contour))
        return;
    // The target gets a shape of its own with copied contours, so either object can drop its
    // shadow without touching the other's.
    auto shadow = std::make_unique<CVX_VornObjectShape>();
    shadow->path_.AppendCopy(&effects_->shadow->path_);
    target.SetShadowObject(std::move(shadow));
}

void CVX_VornObject::RebuildShadow()
{
    // Deletion has to precede SetStyle, whose way through BuildShadowObject ends early while a
    // shadow exists. Passing the held style again then makes the shadow due, or does nothing about
    // it for a style without one.
    DeleteShadow();
    SetStyle(effects_ ? effects_->style : ObjectStyle::Normal, true);
}

// Makes nothing itself: it sets the due flag, and GetShadowObject does the work when first asked.
// An object without points never becomes due.
void CVX_VornObject::BuildShadowObject()
{
    if ((effects_ && effects_->shadow) || path_.CountPoints() == 0)
        return;
    NeedEffects().shadow_due = true;
    MarkBoundsStale();
}

void CVX_VornObject::MakeShadow()
{
    if (IsCancelled())
        return; // it stays due
    // While this is false, a call of GetShadowObject during the offsetting returns at once instead
    // of starting MakeShadow again.
    effects_->shadow_due = false;
    ShadowType type = ShadowType::Rounded;
    double miter = 1;
    GetShadowType(type);
    GetShadowParam(miter);
    CVX_OffsetRequest request;
    // The cast needs ShadowType and OffsetJoin to number their kinds alike. A kind added to or
    // moved in one of them must be matched in the other.
    request.JoinKind = static_cast<OffsetJoin>(type);
    const auto* letter = dynamic_cast<const CVX_VornObjectGlyph*>(this);
    // For a glyph the distance is multiplied by its baked scale: a distance of 10 internal units
    // at a scale of 0.5 becomes 5.
    request.Distance = GetShadowSizeInternal() * (letter ? letter->GetBakedScale() : 1);
    // The miter set by the user counts for pointed shadows only. For other types the limit is 8,
    // so a changed parameter rebuilds them without altering this request.
    request.MiterLimit = type == ShadowType::Pointed ? miter : 8;

    ObjectPtr shadow = CVX_VornObjectUtilsOffset::OffsetObject(*this, request);
    // A cancelled run may have produced something, but it is thrown away and the shadow stays due.
    // Without cancellation, a null result leaves nothing due, so the attempt isn't repeated until
    // something asks for a rebuild.
    effects_->shadow_due = IsCancelled();
    if (!shadow || effects_->shadow_due)
        return;
    if (IsBlackout(effects_->style))
        shadow->path_.ClassifyNesting();
    SetShadowObject(std::move(shadow));
    MapPaths(GetWorldMatrix()); // it was made from the original points
}

// The two blackout styles differ here: with build set the contours to classify are the shadow's,
// which MakeShadow handles, and without it they are the object's own.
void CVX_VornObject::UpdateShadow(bool build)
{
    if (build)
        BuildShadowObject();
    else
        path_.ClassifyNesting();
}

void CVX_VornObject::ApplyShadowToPath()
{
    if (IsContainer()) {
        PassOn(*this, &CVX_VornObject::ApplyShadowToPath);
        return;
    }
    // The getter comes first because it makes a shadow that is still due. The move then leaves
    // effects_ without one, so the shadow's contours can't be present both as shadow and as path.
    // Without a shadow, style and path stay untouched.
    const ObjectPtr shadow = GetShadowObject() ? std::move(effects_->shadow) : nullptr;
    if (!shadow)
        return;
    if (IsBlackout(effects_->style))
        shadow->path_.RemoveInnerSubpaths();
    // The path is about to become the shadow's outline. With the old style left in place, the next
    // rebuild would put a shadow around the shadow.
    effects_->style = ObjectStyle::Normal;
    path_.TakeSubpaths(shadow->path_);
    MarkBoundsStale();
    MarkModified();
}

// Dashes

void CVX_VornObject::SetDashStyle(CVX_VornLineStyle* style, bool build)
{
    if (IsContainer()) {
        PassToLines(*this, [&](CVX_VornObject& child) { child.SetDashStyle(style, build); });
        return;
    }
    if (style != GetDashStyle()) {
        NeedExtras().dash_style = style;
        // The generated children take over the style without building their dashes, since build is
        // passed as false.
        ToEffects(*this, RhinestonePath | LatticePath | LineFillPath,
                  [&](CVX_VornObject& effect) { effect.SetDashStyle(style, false); });
        MarkModified();
    }
    if (!style)
        return;
    // A style whose first length is 0 is a solid line, so the dash child is dropped. The detached
    // pointer isn't kept, which deletes it.
    if (!HasDash())
        DetachDashChild();
    else if (build)
        NeedEffects().dash = MakeDash();
}

bool CVX_VornObject::HasDash() const
{
    const CVX_VornLineStyle* style = GetDashStyle();
    return style && style->lengths[0] != 0;
}

std::unique_ptr<CVX_VornObjectDash> CVX_VornObject::MakeDash()
{
    auto dash = std::make_unique<CVX_VornObjectDash>();
    dash->BuildFromSource(*this);
    return dash;
}

bool CVX_VornObject::BuildDash(std::vector<ObjectPtr>* out)
{
    if (IsContainer()) {
        bool any = false;
        // The |= keeps calling BuildDash for the remaining children after one has succeeded. A ||
        // with the call on its right would stop there and leave the others without dashes.
        for (const ObjectPtr& child : children_)
            any |= child->BuildDash(out);
        return any;
    }
    if (weld_ || outside_area_ || !HasDash()) {
        DetachDashChild();
        return false;
    }
    // Built twice when out is given: one object stays in effects_ and the other belongs to the
    // caller, who may change it freely.
    NeedEffects().dash = MakeDash();
    if (out)
        out->push_back(MakeDash());
    return true;
}

CVX_VornObjectDash* CVX_VornObject::GetDashChild() const
{
    return effects_ ? effects_->dash.get() : nullptr;
}

std::unique_ptr<CVX_VornObjectDash> CVX_VornObject::DetachDashChild()
{
    return effects_ ? std::move(effects_->dash) : nullptr;
}

// Effects. Their setters copy what they are given before they remove what was there, which may be the same.

const CVX_RhinestoneSettings* CVX_VornObject::GetRhinestoneSettings() const
{
    return effects_ && effects_->rhinestone_settings ? &*effects_->rhinestone_settings : nullptr;
}

const CVX_LatticeSettings* CVX_VornObject::GetLatticeSettings() const
{
    return effects_ && effects_->lattice_settings ? &*effects_->lattice_settings : nullptr;
}

const CVX_LineFillSettings* CVX_VornObject::GetLineFillSettings() const
{
    return effects_ && effects_->line_fill_settings ? &*effects_->line_fill_settings : nullptr;
}

const double* CVX_VornObject::GetPierceSettings() const
{
    return effects_ && effects_->pierce_spacing ? &*effects_->pierce_spacing : nullptr;
}

// Neither a picture, whose path is only its frame, nor the shape that a text runs along
static bool HasOwnOutline(const CVX_VornObject& object)
{
    return object.GetType() != CVX_VornObjectType::Image && !object.GetGuidePath();
}

bool CVX_VornObject::SetRhinestoneSettings(const CVX_RhinestoneSettings* settings, bool build)
{
    if (IsContainer())
        return PassToMembers(*this,
                             [&](CVX_VornObject& child) { return child.SetRhinestoneSettings(settings, build); });
    if (!settings) {
        // Null settings mean removal. This comes before the outline test, so an object that can't
        // take stones can still lose them.
        RemoveEffects(RemoveRhinestones);
        return true;
    }
    if (!HasOwnOutline(*this))
        return true;
    const CVX_RhinestoneSettings copy = *settings;
    // The other effects go, but the old stones stay for now. With build false they remain beside
    // the new settings until BuildRhinestones runs.
    RemoveEffects(RemoveAllEffects & ~RemoveRhinestones);
    NeedEffects().rhinestone_settings = copy;
    if (!build)
        return true;
    effects_->rhinestones.reset();
    BuildRhinestones();
    MarkModified();
    // Unlike the other effect setters, this one reports false when settings were stored but no
    // stones came of them, for example because the object is out of reach.
    return effects_->rhinestones != nullptr;
}

// The shared part of the lattice, line and pierce setters. held selects the optional in
// ObjectEffects that takes the settings, and a null build stores them without making anything. The
// result is true even when the object can't take the effect or nothing could be made.
template<class Settings>
bool CVX_VornObject::ReplaceEffect(const Settings* settings, RemoveEffectFlags flag,
                                   std::optional<Settings> ObjectEffects::*held, void (CVX_VornObject::*build)())
{
    if (settings && !HasOwnOutline(*this))
        return true;
    const std::optional<Settings> copy = settings ? std::optional(*settings) : std::nullopt;
    // New settings clear all effects, so an object carries one at a time. Null settings clear only
    // the effect named by flag, so removing a lattice leaves stones alone.
    RemoveEffects(settings ? RemoveAllEffects : flag);
    if (copy)
        NeedEffects().*held = copy;
    if (copy && build) {
        (this->*build)();
        MarkModified();
    }
    return true;
}

bool CVX_VornObject::SetLatticeSettings(const CVX_LatticeSettings* settings, bool build)
{
    if (IsContainer())
        return PassToMembers(*this, [&](CVX_VornObject& child) { return child.SetLatticeSettings(settings, build); });
    return ReplaceEffect(settings, RemoveLattice, &ObjectEffects::lattice_settings,
                         build ? &CVX_VornObject::BuildLattice : nullptr);
}

bool CVX_VornObject::SetLineFillSettings(const CVX_LineFillSettings* settings, bool build)
{
    if (IsContainer())
        return PassToMembers(*this, [&](CVX_VornObject& child) { return child.SetLineFillSettings(settings, build); });
    const bool had_lines = GetEffectChild(LineFillPath);
    const bool done = ReplaceEffect(settings, RemoveLineFill, &ObjectEffects::line_fill_settings,
                                    build ? &CVX_VornObject::BuildLineFill : nullptr);
    // Fill and stroke are changed only when lines appear for the first time. Later changes of the
    // settings leave the colours as they are, and if no lines could be made, the object keeps its
    // fill.
    if (build && !had_lines && GetEffectChild(LineFillPath))
        DrawWhatWasFilled();
    return done;
}

void CVX_VornObject::DrawWhatWasFilled()
{
    // A stroke that is there already keeps its colour. Otherwise the fill colour moves to the
    // stroke, and it has to be read before the fill is set to None below.
    if (stroke_type_ == StrokeType::None) {
        CVX_VornColor color;
        GetFillColor(color);
        SetStrokeType(StrokeType::Color);
        SetStrokeColor(color);
    }
    SetFillType(FillType::None);
}

bool CVX_VornObject::SetPierceSettings(const double* spacing, bool build)
{
    if (IsContainer())
        return PassToMembers(*this, [&](CVX_VornObject& child) { return child.SetPierceSettings(spacing, build); });
    return ReplaceEffect(spacing, RemovePierce, &ObjectEffects::pierce_spacing,
                         build ? &CVX_VornObject::BuildPierce : nullptr);
}

void CVX_VornObject::BuildRhinestones()
{
    const CVX_RhinestoneSettings* settings = GetRhinestoneSettings();
    if (!settings)
        return;
    auto stones = std::make_unique<CVX_VornObjectRhinestone>();
    stones->SetSourceObject(this);
    CopyStyleTo(*stones);
    // A failed build leaves null, and the assignment below then replaces the former stones too, so
    // old stones never outlast an outline they no longer fit.
    if (!IsWithinReach(*this) || !stones->BuildFromOwner(*this, *settings))
        stones.reset();
    effects_->rhinestones = std::move(stones);
}

void CVX_VornObject::BuildLattice()
{
    const CVX_LatticeSettings* settings = GetLatticeSettings();
    if (!settings)
        return;
    const Bounds& bounds = GetBounds();
    const CVX_Matrix3x3 matrix = GetWorldMatrix();
    // Only the four linear entries are compared. Translation is left out on purpose, since a moved
    // object can keep its lattice.
    const auto is_same_shape = [](const CVX_Matrix3x3& a, const CVX_Matrix3x3& b) {
        return a.m00 == b.m00 && a.m01 == b.m01 && a.m10 == b.m10 && a.m11 == b.m11;
    };
    // Reading the state also clears it, so the next call sees only what was edited after this one.
    const EditState change = std::exchange(edit_state_, EditState::Unchanged);
    if (effects_->lattice && change <= EditState::Moved && is_same_shape(matrix, effects_->lattice_matrix)) {
        // If the corner went from (10, 20) to (15, 18), the existing lattice is shifted by (5, -2)
        // instead of being made anew. This holds only while nothing but the position has changed,
        // which the condition above ensures.
        const Point moved = Point{bounds.left, bounds.top} - effects_->lattice_corner;
        if (moved != Point())
            effects_->lattice->TransformGeometry({1, 0, 0, 0, 1, 0, moved.x, moved.y, 1}, StoreMatrix);
    } else {
        effects_->lattice.reset(); // or the new one would be made from it
        ObjectPtr lattice = IsWithinReach(*this) ? settings->MakeLattice(*this) : nullptr;
        if (lattice)
            lattice->SetSourceObject(this);
        effects_->lattice = std::move(lattice);
    }
    // Matrix and corner are recorded together, after both ways, as the base for the next shift. If
    // only one were updated, the next move would be measured from the wrong place.
    effects_->lattice_matrix = matrix;
    effects_->lattice_corner = {bounds.left, bounds.top};
}

void CVX_VornObject::BuildLineFill()
{
    // Children are served first and regardless of the object's own settings, so a call on a group
    // reaches the members even when the group itself holds none.
    PassOn(*this, &CVX_VornObject::BuildLineFill);
    const CVX_LineFillSettings* settings = GetLineFillSettings();
    if (!settings)
        return;
    effects_->line_fill.reset();
    ObjectPtr lines = IsWithinReach(*this) ? settings->MakeLineFill(*this) : nullptr;
    if (lines)
        lines->SetSourceObject(this);
    effects_->line_fill = std::move(lines);
}

void CVX_VornObject::BuildPierce()
{
    const double* spacing = GetPierceSettings();
    if (!spacing)
        return;
    effects_->pierce.reset();
    effects_->pierce = MakePierceObject(*spacing, *this);
}

void CVX_VornObject::RebuildEffects()
{
    // An object with children only passes the call on. For others each builder returns at once
    // when its settings are missing, so calling all four is cheap.
    if (!children_.empty()) {
        PassOn(*this, &CVX_VornObject::RebuildEffects);
        return;
    }
    // The builders may raise the counter. Putting the old value back keeps a mere rebuild from
    // looking like a change to the document.
    const uint32_t changes = ObjectChangeCounter; // effects only follow what was changed
    BuildRhinestones();
    BuildLattice();
    BuildLineFill();
    BuildPierce();
    ObjectChangeCounter = changes;
}

void CVX_VornObject::RemoveEffects(RemoveEffectFlags flags)
{
    // Children come before the test of effects_, because a group without effects of its own may
    // have members that carry some.
    PassOn(*this, [&](CVX_VornObject& child) { child.RemoveEffects(flags); });
    if (!effects_)
        return;
    const auto remove = [&](RemoveEffectFlags flag, auto& child, auto& settings) {
        if (!(flags & flag))
            return;
        // Counts as a modification only when there was something to remove, so clearing flags on a
        // plain object changes nothing.
        if (settings || child)
            MarkModified();
        settings.reset();
        child.reset();
    };
    remove(RemoveRhinestones, effects_->rhinestones, effects_->rhinestone_settings);
    remove(RemoveLattice, effects_->lattice, effects_->lattice_settings);
    remove(RemoveLineFill, effects_->line_fill, effects_->line_fill_settings);
    remove(RemovePierce, effects_->pierce, effects_->pierce_spacing);
}

bool CVX_VornObject::HasEffects() const
{
    // Asks for built children, not for settings: an effect that is stored but not yet built, or
    // that failed to build, gives false.
    return GetGeneratedChild() || std::ranges::any_of(children_, &CVX_VornObject::HasEffects);
}

// Guides. Their shape is neither drawn nor cut while a text runs along it.

CVX_VornObjectPath* CVX_VornObject::GetGuidePath() const
{
    return extras_ ? extras_->guide_path.get() : nullptr;
}

CVX_VornObjectPath* CVX_VornObject::GetTextGuide() const
{
    return extras_ ? extras_->text_guide : nullptr;
}

bool CVX_VornObject::MakeGuidePath(bool rebuild)
{
    if (!HasSingleSubpath())
        return false;
    // An existing guide is rebuilt in place rather than replaced, which keeps the plain pointers
    // handed out through SetTextGuide valid. Without rebuild it counts as good as it is.
    if (CVX_VornObjectPath* guide = GetGuidePath())
        return !rebuild || guide->BuildFromObject(*this);
    auto guide = std::make_unique<CVX_VornObjectPath>();
    // A new guide is stored only after it was built, so a failure leaves the object without one.
    if (!guide->BuildFromObject(*this))
        return false;
    NeedExtras().guide_path = std::move(guide);
    return true;
}

void CVX_VornObject::SetTextGuide(CVX_VornObjectPath* guide)
{
    // Setting null on an object without extras_ would create them just to hold nothing.
    if (guide || extras_)
        NeedExtras().text_guide = guide;
}

void CVX_VornObject::DeleteGuidePath()
{
    // This frees the guide but doesn't clear the text_guide of a text that refers to it. That has
    // to be reset through SetTextGuide.
    if (extras_)
        extras_->guide_path.reset();
}

void CVX_VornObject::RefreshTextOnPath()
{
    // The text lies beside the shape in a group of exactly these two.
    if (!parent_ || parent_->type_ != CVX_VornObjectType::GroupPath || type_ == CVX_VornObjectType::Text)
        return;
    // Only a guide that exists is refreshed, so a shape without one doesn't gain one here.
    const CVX_VornObjectPath* guide = GetGuidePath();
    if (guide && parent_->children_.size() == 2)
        MakeGuidePath(true);
}
