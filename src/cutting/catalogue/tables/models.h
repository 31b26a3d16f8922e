// The classes of machines: what their models can do, and what sets them apart otherwise. See brands.cpp.
#pragma once

#include "cutting/catalogue/model_settings.h"
#include "cutting/catalogue/tables/materials.h"
#include "cutting/catalogue/tables/resets.h"

// clang-format off
namespace models {

using Marks = RegMarksFamily;
constexpr CommandLanguage custom = CommandLanguage::Custom, hpgl = CommandLanguage::Hpgl, dmpl = CommandLanguage::Dmpl;

// With second marks for one layout
constexpr ModelMarks knk_force_marks = {Marks::KnkForce, ModelMarks::own_type, Marks::AutoScanKnkForce, 11};
constexpr ModelMarks roland_marks    = {Marks::Roland,   ModelMarks::own_type, Marks::Roland,           3};
constexpr ModelMarks summa_marks     = {Marks::Summa,    ModelMarks::own_type, Marks::SummaOposXY,      12};

constexpr ChoiceRow gcc_offsets[] = {
    {L"0.0 (None)", 0,   "TO0.000;"}, {L"0.175", 0.175, "TO0.175;"}, {L"0.25", 0.25, "TO0.250;"}, {L"0.275", 0.275, "TO0.275;"},
    {L"0.3",        0.3, "TO0.300;"}, {L"0.5",   0.5,   "TO0.500;"}, {L"0.75", 0.75, "TO0.750;"}, {L"1.0",   1,     "TO1.000;"}};
constexpr ChoiceRow i_craft_offsets[] = {
    {L"0.0 (None)", 0,   "TO0.000;"}, {L"0.175 mm", 0.175, "TO0.175;"}, {L"0.25 mm", 0.25, "TO0.250;"}, {L"0.275 mm", 0.275, "TO0.275;"},
    {L"0.3 mm",     0.3, "TO0.300;"}, {L"0.5 mm",   0.5,   "TO0.500;"}, {L"0.75 mm", 0.75, "TO0.750;"}, {L"1.0 mm",   1,     "TO1.000;"}};
constexpr ChoiceRow gcc_overcuts[] = {
    {L"0.0 (None)"}, {L"0.25", 0.25}, {L"0.50", 0.5}, {L"0.75", 0.75}, {L"1.0", 1}, {L"1.25", 1.25}, {L"1.50", 1.5}, {L"1.75", 1.75},
    {L"2.0", 2}, {L"2.25", 2.25}, {L"2.50", 2.5}, {L"2.75", 2.75}, {L"3.0", 3}};
constexpr ChoiceRow i_craft_overcuts[] = {
    {L"0.0 (None)"}, {L"0.25 mm", 0.25}, {L"0.50 mm", 0.5}, {L"0.75 mm", 0.75}, {L"1.0 mm", 1}, {L"1.25 mm", 1.25}, {L"1.50 mm", 1.5},
    {L"1.75 mm", 1.75}, {L"2.0 mm", 2}, {L"2.25 mm", 2.25}, {L"2.50 mm", 2.5}, {L"2.75 mm", 2.75}, {L"3.0 mm", 3}};
constexpr ChoiceRow gcc_qualities[]  = {{L"Fine", 0, "AS0.2;"}, {L"Draft", 0, "AS0.7;"}};
constexpr ChoiceRow puma_qualities[] = {{L"Fine", 0, "AS0.2;"}, {L"Normal", 0, "AS0.7;"}, {L"Fair", 0, "AS1.4;"}, {L"Draft", 0, "AS2.8;"}};
constexpr ChoiceRow rx_qualities[]   = {{L"Small Letter", 0, "AS0.2;"}, {L"Fine", 0, "AS0.7;"}, {L"Normal", 0, "AS1.4;"}, {L"Fair", 0, "AS2.8;"}, {L"Draft", 0, "AS4.2;"}};

constexpr int32_t summa_flex_cut = 6, gcc_flex_cut = 7; // types of cut lines

constexpr ModelClass MakeGcc(std::span<const ChoiceRow> qualities, Marks marks = Marks::Gcc, int32_t cut_line_type = -1)
{
    return {0x4080004, 8, 0x17ef717b, 0x40, custom, {marks}, 2, &resets::Gcc,
        {.options = Bits(1, 5, 8), .blade = {12, 40, 2}, .material = {5, 14, 5, 14}, .blades = materials::gcc_blades, .materials = materials::gcc,
         .offsets = gcc_offsets, .overcuts = gcc_overcuts, .qualities = qualities, .cut_line_type = cut_line_type}};
}
constexpr ModelClass MakeRxIICr()
{
    ModelClass model = MakeGcc(rx_qualities, Marks::Gcc2);
    model.more.tool_count = 2;
    model.more.holders[0] = L"1 (right)";
    model.more.holders[1] = L"2 (left-Creasing)";
    model.more.blade = {0, 0, 0};
    model.more.materials = materials::gcc_right;
    model.more.second_materials = materials::gcc_left;
    return model;
}

//                                               features   layouts  capabilities       language  marks               print+cut  defaults
constexpr ModelClass Copam                    = {0x8207,    2,       0x100f2d7f, 0x40,  custom,   {Marks::Generic},   1,         &resets::Copam};
constexpr ModelClass CopamCP                  = {0x8207,    2,       0x100f2d7f, 0x40,  custom,   {Marks::Generic},   1,         &resets::CopamCP, {.blade = {0, 0}}};
constexpr ModelClass Foison                   = {0x8007,    2,       0x60f3d7f,  0x40,  custom,   {Marks::Generic},   1,         &resets::Foison, {.options = Bits(7, 8, 10)}};
constexpr ModelClass FoisonPro                = {0x800b,    0,       0x60f3d7f,  0x40,  custom,   {Marks::Koala},     2,         &resets::FoisonPro, {.options = Bits(7, 8, 10)}};
constexpr ModelClass Gcc                      = MakeGcc(gcc_qualities);
constexpr ModelClass GccICraft                = {0x4080004, 8,       0x17fe317b, 0x40,  custom,   {Marks::GccICraft}, 2,         &resets::GccICraft,
    {.options = Bits(1, 5), .blade = {12, 40, 2}, .material = {5, 14, 5, 14}, .blades = materials::i_craft_blades, .materials = materials::i_craft,
     .offsets = i_craft_offsets, .overcuts = i_craft_overcuts, .qualities = gcc_qualities}, MakeSettings<CVX_VornCutterSettings_GccICraft>};
constexpr ModelClass GccJaguar                = MakeGcc(rx_qualities);
constexpr ModelClass GccJaguarV               = MakeGcc(rx_qualities, Marks::Gcc, gcc_flex_cut);
constexpr ModelClass GccJaguarVLX             = MakeGcc(rx_qualities, Marks::Gcc2, gcc_flex_cut);
constexpr ModelClass GccPuma                  = MakeGcc(puma_qualities);
constexpr ModelClass GccPumaIVLX              = MakeGcc(puma_qualities, Marks::Gcc2, gcc_flex_cut);
constexpr ModelClass GccRxII                  = MakeGcc(rx_qualities, Marks::Gcc2, gcc_flex_cut);
constexpr ModelClass GccRxIICr                = MakeRxIICr();
constexpr ModelClass Graphtec                 = {0x200015,  8,       0x60f317b,  0,     custom,   {Marks::Graphtec},  2,         &resets::Graphtec,
    {.options = Bits(1), .user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {10, 10, 10, 10}}};
constexpr ModelClass KnkForce                 = {0x408005,  0x1002,  0x700fad7f, 0x4f,  custom,   knk_force_marks,    1,         &resets::KnkForce,
    {.options = Bits(8, 10), .tool_count = 2, .holders = {L"1 (left)", L"2 (right)"}, .material = {40, 50}, .materials = materials::knk_force,
     .second_materials = materials::knk_force}, MakeSettings<CVX_VornCutterSettings_KnkForce>};
constexpr ModelClass PlotterGenericHpgl       = {0x8007,    2,       0x160fbd7f, 0x40,  hpgl,     {Marks::Generic},   1,         &resets::PlotterGeneric};
constexpr ModelClass PlotterGenericDmpl       = {0x8007,    2,       0x160fbd7f, 0x40,  dmpl,     {Marks::Generic},   1,         &resets::PlotterGeneric};
constexpr ModelClass Polaris                  = {0x8007,    0x4002,  0x102fad7f, 0x40,  hpgl,     {Marks::Generic, 13}, 1,       &resets::Polaris};
constexpr ModelClass RefineMH                 = {0x8207,    2,       0x100f2d7f, 0x40,  custom,   {Marks::Generic},   1,         &resets::CopamCP};
constexpr ModelClass Roland                   = {0x5,       12,      0x120e3d7b, 0,     custom,   roland_marks,       2,         &resets::Roland, {.options = Bits(1), .blade = {10, 40}}};
constexpr ModelClass RolandGR                 = {0x5,       12,      0x160e3d7b, 0,     custom,   roland_marks,       2,         &resets::RolandGR, {.options = Bits(1), .blade = {10, 40}, .material = {50, 140, 50, 120}}};
constexpr ModelClass RolandGR2                = {0x5,       12,      0x160e3d7b, 0,     custom,   roland_marks,       2,         &resets::Roland, {.options = Bits(1), .blade = {10, 40}, .material = {50, 140, 50, 120}}};
constexpr ModelClass RolandGS                 = {0x5,       12,      0x160e3d7b, 0,     custom,   roland_marks,       2,         &resets::Roland, {.options = Bits(1), .blade = {10, 40}, .material = {30, 140, 30, 120}}};
constexpr ModelClass RolandGX24               = {0x5,       12,      0x120e3d7b, 0,     custom,   roland_marks,       2,         &resets::Roland, {.options = Bits(1), .blade = {10, 40}, .material = {30, 140, 30, 120}}};
constexpr ModelClass RolandSV                 = {0x5,       12,      0x120e3d7b, 0,     custom,   roland_marks,       2,         &resets::Roland, {.options = Bits(1), .blade = {10, 40}, .material = {20, 140, 20, 120}}};
constexpr ModelClass Saga                     = {0x8007,    0,       0x100f2d7b, 0x40,  custom,   {Marks::Generic},   1,         &resets::Saga};
constexpr ModelClass SagaArms                 = {0x2008007, 8,       0x100f2d7b, 0x40,  custom,   {Marks::Titan3},    2,         &resets::SagaArms, {}, MakeSettings<CVX_VornCutterSettings_SagaArms>};
constexpr ModelClass Silhouette               = {0x5,       0,       0x161a297b, 0x40,  custom,   {Marks::Silhouette}, 2,        &resets::Silhouette,
    {.user_blades = false, .blade_values = false, .blade = {18, 0}, .material = {8, 10, 8, 10}, .materials = materials::silhouette}};
constexpr ModelClass SilhouetteCameo3         = {0x5,       0,       0x561a297b, 0x140, custom,   {Marks::Silhouette}, 2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .depth_count = 10, .blade = {18, 0},
     .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilhouetteCameo4         = {0x5,       0,       0x561a297b, 0x140, custom,   {Marks::Silhouette}, 2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .depth_count = 10, .blade_depth = 4, .blade = {18, 0},
     .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilhouetteCurio          = {0x5,       0,       0x561a297b, 0x40,  custom,   {Marks::Silhouette}, 2,        &resets::Silhouette,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0},
     .material = {8, 10, 8, 10}, .materials = materials::curio, .second_materials = materials::curio}};
constexpr ModelClass SilhouettePortrait2      = {0x5,       0,       0x561a297b, 0x40,  custom,   {Marks::Silhouette}, 2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0},
     .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilhouettePortrait3      = {0x5,       0,       0x560a297b, 0x40,  custom,   {Marks::Silhouette}, 2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0},
     .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilverBullet             = {0x8207,    2,       0x160fbd7f, 0x60,  custom,   {Marks::Generic},   1,         &resets::SilverBullet,
    {.options = Bits(7, 8, 9, 10), .material = {67, 10, 40, 10}, .materials = materials::silver_bullet}};
constexpr ModelClass SilverBulletPlatinumPro  = {0x8007,    2,       0x160fbd7f, 0x60,  custom,   {Marks::Generic},   1,         &resets::SilverBullet,
    {.options = Bits(7, 8, 9, 10), .tool_count = 2, .holders = {L"1 (right)", L"2 (left)"}, .material = {67, 8, 30, 5},
     .materials = materials::platinum_pro, .second_materials = materials::platinum_pro, .camera = L"ENDOSCOPE HDCAM"}};
constexpr ModelClass SkyCut                   = {0x808007,  8,       0x162ebd7f, 0x20,  custom,   {Marks::SkyCut},    2,         &resets::SkyCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {10, 50, 10, 40}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass SkyCutC                  = {0x808007,  8,       0x162ebd7f, 0x20,  custom,   {Marks::SkyCut},    2,         &resets::SkyCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {4, 80, 4, 80}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass SkyCutD                  = {0x808007,  8,       0x162ebd7f, 0x20,  custom,   {Marks::SkyCut},    2,         &resets::SkyCut,
    {.tool_count = 2, .holders = {L"1 (L)", L"2 (R)"}, .material = {4, 80, 4, 80}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass Summa                    = {0x8003,    0,       0x160f317b, 0x40,  custom,   {},                 0,         &resets::Summa,
    {.blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass SummaD60                 = {0x8007,    0x2008,  0x160f317b, 0x40,  dmpl,     summa_marks,        2,         &resets::SummaD60,
    {.scan_options = 1, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass SummaDmpl                = {0x8007,    0x2008,  0x160f317b, 0x40,  dmpl,     summa_marks,        2,         &resets::SummaDmpl,
    {.scan_options = 1, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass SummaHpgl                = {0x8007,    0x2008,  0x160f317b, 0x40,  hpgl,     summa_marks,        2,         &resets::SummaHpgl,
    {.scan_options = 1, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};

} // namespace models
