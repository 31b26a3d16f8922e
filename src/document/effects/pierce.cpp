#include "document/effects/pierce.h"

#include "document/objects/object_tree.h"
#include "geometry/contour_ruler.h"
#include "platform/system/cancel.h"

namespace {

// The spacing comes from documents. A contour that would get more points than this gets none.
constexpr double MaximumPoints = 100000;

} // namespace

bool CVX_VornObjectPierce::BuildFromOwner(CVX_VornObject& owner, double wanted_spacing)
{
    const double distance = wanted_spacing * InternalUnitsFactor;
    if (!(distance > 0))
        return false;
    SetSourceObject(&owner);
    spacing = wanted_spacing;
    Path().Clear();
    for (const CVX_VornSubpath* subpath : GetShownContours(owner, owner.GetEffectivePath())) {
        const ContourRuler ruler(*subpath);
        if (ruler.IsEmpty() || ruler.GetLength() / distance > MaximumPoints)
            continue;
        constexpr double Rounding = 1e-6; // or the last point of a closed contour could be missing
        for (int i = 0; i * distance <= ruler.GetLength() + Rounding && !IsCancelled(); ++i)
            Path().LineTo(ruler.PointAt(i * distance));
        if (CVX_VornSubpath* marks = Path().EndSubpath())
            marks->pierce = true;
    }
    owner.CopyStyleTo(*this);
    SetStrokeOpacity(ValueOf(owner, &CVX_VornObject::GetStrokeOpacity));
    owner.CopyToolSettingsTo(*this);
    SetDashStyle(nullptr, false);
    return true;
}

void CVX_VornObjectPierce::CopyOwnFields(const CVX_VornObject& source, CloneFlags)
{
    if (const auto* other = dynamic_cast<const CVX_VornObjectPierce*>(&source))
        spacing = other->spacing;
}

bool IsPerforation(const CVX_VornPathList& path)
{
    return std::ranges::any_of(path.Subpaths(), [](const auto& contour) { return contour->pierce; });
}

std::unique_ptr<CVX_VornObjectPierce> MakePierceObject(double spacing, CVX_VornObject& object)
{
    auto pierce = std::make_unique<CVX_VornObjectPierce>();
    return pierce->BuildFromOwner(object, spacing) ? std::move(pierce) : nullptr;
}
