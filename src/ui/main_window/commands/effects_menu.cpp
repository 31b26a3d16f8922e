#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/main_window/main_window.h"

namespace {

void OnTiling(MainWindow& window)
{
    if (RunTilingDialog(window) == TilingEnd::Export)
        ExportTiles(window);
}

constexpr Command commands[] = {
    {command::Extrude3D, Open<OnExtrude>, when::Selected},
    {command::Rotate3D, Open<On3dRotate>, when::Selected},
    {command::Arch, Open<OnArch>, when::Selected},
    {command::BarrelDistortion, Open<OnBarrelDistortion>, when::Selected},
    {command::BridgeWarp, Open<OnBridgeWarp>, when::Selected},
    {command::Bulge, Open<OnBulge>, when::Selected},
    {command::Canned, Open<OnCanned>, when::Selected},
    {command::DropShadow, Open<OnDropShadow>, when::Selected},
    {command::TitleCrawl, Open<OnTitleCrawl>, when::Selected},
    {command::Wave, Open<OnWave>, when::Selected},
    {command::Wrapper, Open<OnWrapper>, when::Selected},
    {command::CastShadow, Open<OnCastShadow>},
    {command::Perspective, Open<OnPerspective>},
    {command::RandomEdge, Open<OnRandomEdge>},
    {command::SphericalMap, Open<OnSphericalMap>},

    {command::Lattice, Open<OnLattice>, when::Selected},
    {command::LineFill, Open<OnLineFill>, when::Selected},
    {command::Pierce, Open<OnPierce>, when::Selected},
    {command::Rhinestones, Open<OnRhinestones>, when::Selected},
    {command::ShadowLayer, Open<OnShadowLayer>, when::Selected},
    {command::SymmetricalMirror, Open<OnSymmetricalMirror>, when::Selected},
    {command::Weeding, Open<OnWeeding>, when::Selected},
    {command::Knockout, Open<OnKnockout>, when::TwoOrMore},
    {command::ObjectOnPath, Open<OnObjectOnPath>, when::TwoOrMore},

    {command::Nest, Open<OnNest>},
    {command::PuzzleGenerator, Open<OnPuzzleGenerator>},
    {command::Barcode, Open<OnBarcodeGenerator>},
    {command::QrCode, Open<OnQRCode>},
    {command::Tiling, OnTiling},

    {command::BlackAndWhite, Open<OnBlackWhite>},
    {command::BrightnessContrast, Open<OnBrightnessContrast>},
    {command::Grayscale, Open<OnGrayscale>},
    {command::Halftone, Open<OnHalftone>},

    {command::Sepia, DoNothing},
    {command::Bridge, DoNothing},
    {command::BorderWizard, DoNothing},
};

} // namespace

CommandTable EffectsCommands()
{
    return commands;
}
