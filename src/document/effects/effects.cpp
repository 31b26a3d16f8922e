#include "document/effects/effects.h"

#include "document/effect_settings.h"

std::unique_ptr<CVX_VornObjectPierce> MakePierceObject(double spacing, CVX_VornObject& object)
{
    auto pierce = std::make_unique<CVX_VornObjectPierce>();
    return pierce->BuildFromOwner(object, spacing) ? std::move(pierce) : nullptr;
}

std::unique_ptr<CVX_VornObjectShape> CVX_VornObjectUtilsOffset::OffsetObject(CVX_VornObject&, const CVX_OffsetRequest&)
{
    return nullptr;
}

std::unique_ptr<CVX_VornObjectShape> CVX_LatticeSettings::MakeLattice(CVX_VornObject&) const
{
    return nullptr;
}

std::unique_ptr<CVX_VornObjectShape> CVX_LineFillSettings::MakeLineFill(CVX_VornObject&) const
{
    return nullptr;
}
