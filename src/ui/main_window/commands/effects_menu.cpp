#include "ui/main_window/main_window.h"

namespace {

constexpr Command commands[] = {
    {command::Extrude3D, nullptr, when::Selected},
    {command::Rotate3D, nullptr, when::Selected},
    {command::Arch, nullptr, when::Selected},
    {command::BarrelDistortion, nullptr, when::Selected},
    {command::BridgeWarp, nullptr, when::Selected},
    {command::Bulge, nullptr, when::Selected},
    {command::Canned, nullptr, when::Selected},
    {command::DropShadow, nullptr, when::Selected},
    {command::TitleCrawl, nullptr, when::Selected},
    {command::Wave, nullptr, when::Selected},
    {command::Wrapper, nullptr, when::Selected},
    {command::CastShadow, nullptr},
    {command::Perspective, nullptr},
    {command::RandomEdge, nullptr},
    {command::SphericalMap, nullptr},

    {command::Lattice, nullptr, when::Selected},
    {command::LineFill, nullptr, when::Selected},
    {command::Pierce, nullptr, when::Selected},
    {command::Rhinestones, nullptr, when::Selected},
    {command::ShadowLayer, nullptr, when::Selected},
    {command::SymmetricalMirror, nullptr, when::Selected},
    {command::Weeding, nullptr, when::Selected},
    {command::Knockout, nullptr, when::TwoOrMore},
    {command::ObjectOnPath, nullptr, when::TwoOrMore},

    {command::Nest, nullptr},
    {command::PuzzleGenerator, nullptr},
    {command::QrCode, nullptr},
    {command::Tiling, nullptr},

    {command::BlackAndWhite, nullptr},
    {command::BrightnessContrast, nullptr},
    {command::Grayscale, nullptr},
    {command::Halftone, nullptr},

    {command::Sepia, DoNothing},
    {command::Bridge, DoNothing},
    {command::BorderWizard, DoNothing},
};

} // namespace

CommandTable EffectsCommands()
{
    return commands;
}
