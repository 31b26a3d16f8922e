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
constexpr ModelMarks foison_printer_marks = {Marks::FoisonPrinter, ModelMarks::own_type, Marks::FoisonPrinter,    10};
constexpr ModelMarks knk_force_marks      = {Marks::KnkForce,      ModelMarks::own_type, Marks::AutoScanKnkForce, 11};
constexpr ModelMarks roland_marks         = {Marks::Roland,        ModelMarks::own_type, Marks::Roland,           3};
constexpr ModelMarks summa_marks          = {Marks::Summa,         ModelMarks::own_type, Marks::SummaOposXY,      12};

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

// Machines that are alike share a row, under the name of one of them.
//                                              features   layouts capabilities        language marks                 print+cut defaults
constexpr ModelClass AnaGraph                = {0x8007,    2,      0x160fbd7f,  0x40,  hpgl,    {Marks::Generic},     1,        &resets::AnaGraph};
constexpr ModelClass ArtSign                 = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::ArtSign, {.blade = {0, 0}}};
constexpr ModelClass Asc365                  = {0x8001,    0,      0x100f2d7b,  0x40,  custom,  {Marks::Generic},     1,        &resets::Asc365};
constexpr ModelClass Asc365_JK               = {0x8001,    0,      0x100f2d7b,  0x40,  custom,  {Marks::Generic},     1,        &resets::Asc365_JK};
constexpr ModelClass Bascocut                = {0x8007,    0x4002, 0x102fad7f,  0x40,  dmpl,    {Marks::Generic, 13}, 1,        &resets::Bascocut};
constexpr ModelClass BlackCat                = {0x8007,    2,      0x160fbd7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::BlackCat,
    {.options = Bits(7, 8, 9, 10), .material = {67, 50, 50, 30}, .materials = materials::black_cat}};
constexpr ModelClass BlackCatPro             = {0x800b,    8,      0x160fbd7f,  0x40,  custom,  {Marks::AutoScan},    2,        &resets::BlackCatPro};
constexpr ModelClass Blacksail               = {0x8007,    2,      0x160f3d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::ArtSign, {.blade = {0, 0}}};
constexpr ModelClass Bridge                  = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Bridge};
constexpr ModelClass BridgePro               = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::BridgePro};
constexpr ModelClass Copam                   = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Copam};
constexpr ModelClass CopamCP                 = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::CopamCP, {.blade = {0, 0}}};
constexpr ModelClass CutOk                   = {0x8005,    0,      0xe2d7b,     0x40,  custom,  {Marks::Generic},     1,        &resets::CutOk,
    {.material = {2, 2, 2, 2}, .materials = materials::cut_ok}};
constexpr ModelClass Dgi                     = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Dgi};
constexpr ModelClass DgiOm                   = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::DgiOm};
constexpr ModelClass Dika                    = {0x8007,    2,      0x160fbd7f,  0x40,  dmpl,    {Marks::Generic},     1,        &resets::AnaGraph};
constexpr ModelClass EastSign                = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::EastSign};
constexpr ModelClass EastSignECP             = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::EastSignECP};
constexpr ModelClass FlyCut                  = {0x8007,    2,      0x160fbd7f,  0x40,  hpgl,    {Marks::Generic},     1,        &resets::FlyCut};
constexpr ModelClass FlyCutMc                = {0x8005,    0,      0,           0,     custom,  {Marks::Generic},     1,        &resets::CutOk,
    {.material = {2, 2, 2, 2}, .materials = materials::cut_ok}};
constexpr ModelClass FocusBindingFpt         = {0x8007,    2,      0x160fbd7f,  0x40,  hpgl,    {Marks::Generic},     1,        &resets::FocusBindingFpt};
constexpr ModelClass Foison                  = {0x8007,    2,      0x60f3d7f,   0x40,  custom,  {Marks::Generic},     1,        &resets::Foison, {.options = Bits(7, 8, 10)}};
constexpr ModelClass FoisonPrinter           = {0x800b,    0x808,  0x62f3d7b,   0x50,  custom,  foison_printer_marks, 2,        &resets::FoisonPrinter,
    {.options = Bits(7, 8, 10), .material = {4, 50, 4, 50}, .materials = materials::koala}};
constexpr ModelClass FoisonPro               = {0x800b,    0,      0x60f3d7f,   0x40,  custom,  {Marks::Koala},       2,        &resets::FoisonPro, {.options = Bits(7, 8, 10)}};
constexpr ModelClass Gcc                     = MakeGcc(gcc_qualities);
constexpr ModelClass GccICraft               = {0x4080004, 8,      0x17fe317b,  0x40,  custom,  {Marks::GccICraft},   2,        &resets::GccICraft,
    {.options = Bits(1, 5), .blade = {12, 40, 2}, .material = {5, 14, 5, 14}, .blades = materials::i_craft_blades, .materials = materials::i_craft,
     .offsets = i_craft_offsets, .overcuts = i_craft_overcuts, .qualities = gcc_qualities}, MakeSettings<CVX_VornCutterSettings_GccICraft>};
constexpr ModelClass GccJaguar               = MakeGcc(rx_qualities);
constexpr ModelClass GccJaguarV              = MakeGcc(rx_qualities, Marks::Gcc, gcc_flex_cut);
constexpr ModelClass GccPuma                 = MakeGcc(puma_qualities);
constexpr ModelClass GccPumaIVLX             = MakeGcc(puma_qualities, Marks::Gcc2, gcc_flex_cut);
constexpr ModelClass GccRxII                 = MakeGcc(rx_qualities, Marks::Gcc2, gcc_flex_cut);
constexpr ModelClass GccRxIICr               = MakeRxIICr();
constexpr ModelClass Gerber                  = {0x5,       0,      0x120e1d7b,  0x40,  custom,  {Marks::Roland},      2,        &resets::Roland};
constexpr ModelClass GerCutter               = {0x8003,    0,      0xc0d7b,     0,     custom,  {},                   0,        &resets::GerCutter};
constexpr ModelClass Goldcut                 = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Goldcut};
constexpr ModelClass GoldcutJk               = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::GoldcutJk};
constexpr ModelClass Graphtec                = {0x200015,  8,      0x60f317b,   0,     custom,  {Marks::Graphtec},    2,        &resets::Graphtec,
    {.options = Bits(1), .user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {10, 10, 10, 10}}};
constexpr ModelClass HefeiKaxing             = {0x808007,  8,      0x162fbd7f,  0x20,  custom,  {Marks::HefeiKaxing}, 2,        &resets::HefeiKaxing};
constexpr ModelClass Helo                    = {0x8003,    2,      0x100fad7b,  0,     custom,  {Marks::Generic},     1,        &resets::Helo};
constexpr ModelClass Ioline                  = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Ioline};
constexpr ModelClass IolineClassic           = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::IolineClassic};
constexpr ModelClass JanomeArtisticCut       = {0x800b,    8,      0x60f3d7b,   0x40,  custom,  {Marks::Generic},     1,        &resets::JanomeArtisticCut,
    {.options = Bits(7, 8, 10), .material = {50, 30, 50, 20}, .materials = materials::janome}};
constexpr ModelClass Katana                  = {0x8003,    0,      0x60c117b,   0,     custom,  {Marks::Generic},     0,        &resets::Katana,
    {.material = {2, 40, 2, 30}, .materials = materials::katana}};
constexpr ModelClass KingCut                 = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::KingCut};
constexpr ModelClass KingCutCA               = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::KingCutCA};
constexpr ModelClass KnkForce                = {0x408005,  0x1002, 0x700fad7f,  0x4f,  custom,  knk_force_marks,      1,        &resets::KnkForce,
    {.options = Bits(8, 10), .tool_count = 2, .holders = {L"1 (left)", L"2 (right)"}, .material = {40, 50}, .materials = materials::knk_force,
     .second_materials = materials::knk_force}, MakeSettings<CVX_VornCutterSettings_KnkForce>};
constexpr ModelClass KnkGroovee              = {0x8207,    2,      0x360f3d7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::Knk,
    {.options = Bits(7, 8, 10), .material = {4, 80, 4, 80}, .materials = materials::knk_groove_e}};
constexpr ModelClass KnkMaxxAir              = {0x8207,    2,      0x360f3d7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::KnkMaxxAir,
    {.options = Bits(7, 8, 10), .material = {68, 50, 68, 50}, .materials = materials::knk_maxx_air}};
constexpr ModelClass KnkOrbit                = {0x1808007, 8,      0x360fbd7f,  0x60,  custom,  {Marks::KnkOrbit},    2,        &resets::KnkOrbit,
    {.options = Bits(7, 8, 9, 10), .material = {10, 50, 10, 50}, .materials = materials::knk}, MakeSettings<CVX_VornCutterSettings_KnkOrbit>};
constexpr ModelClass KnkXl                   = {0x8207,    2,      0x360f3d7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::Knk,
    {.options = Bits(7, 8, 10), .material = {8, 14, 8, 14}, .materials = materials::knk_xl}};
constexpr ModelClass KnkZing                 = {0x8207,    2,      0x360f3d7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::KnkZing,
    {.options = Bits(7, 8, 10), .origin_at_laser = true, .material = {10, 50, 10, 50}, .materials = materials::knk_zing}};
constexpr ModelClass KnkZingAir              = {0x8207,    2,      0x360f3d7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::KnkZing,
    {.options = Bits(7, 8, 10), .origin_at_laser = true, .material = {10, 50, 10, 50}, .materials = materials::knk_zing_air}};
constexpr ModelClass KoalaAutoMark           = {0x800b,    8,      0x60f3d7b,   0x40,  custom,  {Marks::Koala},       2,        &resets::BlackCatPro,
    {.options = Bits(7, 8, 10), .material = {4, 50, 4, 50}, .materials = materials::koala}};
constexpr ModelClass KoalaManual             = {0x8007,    2,      0,           0,     custom,  {Marks::Generic},     1,        &resets::KoalaManual,
    {.material = {4, 50, 4, 50}, .materials = materials::koala}};
constexpr ModelClass Liyu                    = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Liyu};
constexpr ModelClass LiyuDF                  = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::LiyuDF};
constexpr ModelClass LiyuHC                  = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::LiyuHC};
constexpr ModelClass LiyuSCA                 = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::LiyuSCA};
constexpr ModelClass LiyuSCE                 = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::LiyuTC};
constexpr ModelClass LiyuTC                  = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::LiyuTC, {.blade = {0, 0}}};
constexpr ModelClass MasterVinylCutter       = {0x8003,    0,      0xc0d7b,     0,     custom,  {Marks::Generic},     0,        &resets::MasterVinylCutter};
constexpr ModelClass MoMo                    = {0x808007,  8,      0x162fbd7f,  0x20,  custom,  {Marks::SkyCut},      2,        &resets::MoMo,
    {.tool_count = 2, .holders = {L"1 (L)", L"2 (R)"}, .material = {10, 50, 10, 50}, .materials = materials::sky_cut,
     .second_materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass MyCut                   = {0x4008007, 8,      0x102fad7f,  0x40,  dmpl,    {Marks::Tenneth},     2,        &resets::MyCut, {.scan_options = 1}};
constexpr ModelClass Pazzles                 = {0x8001,    0,      0x160e1d7b,  0,     custom,  {},                   0,        &resets::Pazzles,
    {.blade = {38, 46}, .material = {3, 13, 3, 13}, .materials = materials::pazzles}};
constexpr ModelClass PazzlesMighty           = {0x8003,    0,      0xc0d7f,     0,     custom,  {Marks::Generic},     0,        &resets::PazzlesMighty};
constexpr ModelClass PazzlesVue              = {0x8009,    0x1f0,  0x160e3d7b,  0x40,  custom,  {Marks::Pazzles},     2,        &resets::PazzlesVue,
    {.blade = {38, 46}, .material = {3, 15, 3, 15}, .materials = materials::pazzles_vue}};
constexpr ModelClass Pembrolin               = {0,         0,      0x80923,     0,     custom,  {},                   0,        &resets::Pembrolin,
    {.blade = {0, 0}}, MakeSettings<CVX_VornCutterSettings_Pembrolin>};
constexpr ModelClass PlotterGenericHpgl      = {0x8007,    2,      0x160fbd7f,  0x40,  hpgl,    {Marks::Generic},     1,        &resets::PlotterGeneric};
constexpr ModelClass PlotterGenericDmpl      = {0x8007,    2,      0x160fbd7f,  0x40,  dmpl,    {Marks::Generic},     1,        &resets::PlotterGeneric};
constexpr ModelClass Polaris                 = {0x8007,    0x4002, 0x102fad7f,  0x40,  hpgl,    {Marks::Generic, 13}, 1,        &resets::Polaris};
constexpr ModelClass Ramtin                  = {0x8003,    0,      0xc213b,     0x40,  custom,  {Marks::Generic},     0,        &resets::Ramtin};
constexpr ModelClass RefineMH                = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::CopamCP};
constexpr ModelClass Rheinstern              = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Rheinstern};
constexpr ModelClass RheinsternLB            = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::RheinsternLB, {.blade = {0, 0}}};
constexpr ModelClass Roland                  = {0x5,       12,     0x120e3d7b,  0,     custom,  roland_marks,         2,        &resets::Roland, {.options = Bits(1), .blade = {10, 40}}};
constexpr ModelClass RolandGR                = {0x5,       12,     0x160e3d7b,  0,     custom,  roland_marks,         2,        &resets::RolandGR,
    {.options = Bits(1), .blade = {10, 40}, .material = {50, 140, 50, 120}}};
constexpr ModelClass RolandGR2               = {0x5,       12,     0x160e3d7b,  0,     custom,  roland_marks,         2,        &resets::Roland,
    {.options = Bits(1), .blade = {10, 40}, .material = {50, 140, 50, 120}}};
constexpr ModelClass RolandGS                = {0x5,       12,     0x160e3d7b,  0,     custom,  roland_marks,         2,        &resets::Roland,
    {.options = Bits(1), .blade = {10, 40}, .material = {30, 140, 30, 120}}};
constexpr ModelClass RolandGX24              = {0x5,       12,     0x120e3d7b,  0,     custom,  roland_marks,         2,        &resets::Roland,
    {.options = Bits(1), .blade = {10, 40}, .material = {30, 140, 30, 120}}};
constexpr ModelClass RolandSV                = {0x5,       12,     0x120e3d7b,  0,     custom,  roland_marks,         2,        &resets::Roland,
    {.options = Bits(1), .blade = {10, 40}, .material = {20, 140, 20, 120}}};
constexpr ModelClass Saga                    = {0x8007,    0,      0x100f2d7b,  0x40,  custom,  {Marks::Generic},     1,        &resets::Saga};
constexpr ModelClass SagaArms                = {0x2008007, 8,      0x100f2d7b,  0x40,  custom,  {Marks::Titan3},      2,        &resets::SagaArms,
    {}, MakeSettings<CVX_VornCutterSettings_SagaArms>};
constexpr ModelClass Secabo                  = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::Secabo};
constexpr ModelClass SecaboCIII              = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::SecaboCIII};
constexpr ModelClass SignMaxSm               = {0x8007,    2,      0x160f3d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::GoldcutJk, {.blade = {0, 0}}};
constexpr ModelClass Silhouette              = {0x5,       0,      0x161a297b,  0x40,  custom,  {Marks::Silhouette},  2,        &resets::Silhouette,
    {.user_blades = false, .blade_values = false, .blade = {18, 0}, .material = {8, 10, 8, 10}, .materials = materials::silhouette}};
constexpr ModelClass SilhouetteCameo3        = {0x5,       0,      0x561a297b,  0x140, custom,  {Marks::Silhouette},  2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .depth_count = 10,
     .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilhouetteCameo4        = {0x5,       0,      0x561a297b,  0x140, custom,  {Marks::Silhouette},  2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .depth_count = 10, .blade_depth = 4,
     .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades, .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilhouetteCurio         = {0x5,       0,      0x561a297b,  0x40,  custom,  {Marks::Silhouette},  2,        &resets::Silhouette,
    {.user_blades = false, .blade_values = false, .tool_count = 2, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0}, .material = {8, 10, 8, 10}, .materials = materials::curio,
     .second_materials = materials::curio}};
constexpr ModelClass SilhouettePortrait2     = {0x5,       0,      0x561a297b,  0x40,  custom,  {Marks::Silhouette},  2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades,
     .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilhouettePortrait3     = {0x5,       0,      0x560a297b,  0x40,  custom,  {Marks::Silhouette},  2,        &resets::SilhouetteCameo3,
    {.user_blades = false, .blade_values = false, .holders = {L"1 (red)", L"2 (blue)"}, .blade = {18, 0}, .material = {8, 10, 8, 10}, .blades = materials::silhouette_blades,
     .materials = materials::cameo, .second_materials = materials::cameo}};
constexpr ModelClass SilverBullet            = {0x8207,    2,      0x160fbd7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::SilverBullet,
    {.options = Bits(7, 8, 9, 10), .material = {67, 10, 40, 10}, .materials = materials::silver_bullet}};
constexpr ModelClass SilverBulletPlatinumPro = {0x8007,    2,      0x160fbd7f,  0x60,  custom,  {Marks::Generic},     1,        &resets::SilverBullet,
    {.options = Bits(7, 8, 9, 10), .tool_count = 2, .holders = {L"1 (right)", L"2 (left)"}, .material = {67, 8, 30, 5},
     .materials = materials::platinum_pro, .second_materials = materials::platinum_pro, .camera = L"ENDOSCOPE HDCAM"}};
constexpr ModelClass SkyCut                  = {0x808007,  8,      0x162ebd7f,  0x20,  custom,  {Marks::SkyCut},      2,        &resets::SkyCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {10, 50, 10, 40}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass SkyCutC                 = {0x808007,  8,      0x162ebd7f,  0x20,  custom,  {Marks::SkyCut},      2,        &resets::SkyCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {4, 80, 4, 80}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass SkyCutD                 = {0x808007,  8,      0x162ebd7f,  0x20,  custom,  {Marks::SkyCut},      2,        &resets::SkyCut,
    {.tool_count = 2, .holders = {L"1 (L)", L"2 (R)"}, .material = {4, 80, 4, 80}, .materials = materials::sky_cut}, MakeSettings<CVX_VornCutterSettings_SkyCut>};
constexpr ModelClass Ssk                     = {0x200015,  0x200,  0x60f317b,   0x40,  custom,  {Marks::Graphtec},    2,        &resets::Ssk,
    {.user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {10, 10, 10, 10}}};
constexpr ModelClass Summa                   = {0x8003,    0,      0x160f317b,  0x40,  custom,  {},                   0,        &resets::Summa,
    {.blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass SummaD60                = {0x8007,    0x2008, 0x160f317b,  0x40,  dmpl,    summa_marks,          2,        &resets::SummaD60,
    {.scan_options = 1, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass SummaDmpl               = {0x8007,    0x2008, 0x160f317b,  0x40,  dmpl,    summa_marks,          2,        &resets::SummaDmpl,
    {.scan_options = 1, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass SummaHpgl               = {0x8007,    0x2008, 0x160f317b,  0x40,  hpgl,    summa_marks,          2,        &resets::SummaHpgl,
    {.scan_options = 1, .blade = {0, 0}, .material = {50, 30, 50, 20}, .cut_line_type = summa_flex_cut}};
constexpr ModelClass TennethA                = {0x4008007, 8,      0x102fad7f,  0x40,  dmpl,    {Marks::Tenneth},     2,        &resets::MyCut, {.scan_options = 1}};
constexpr ModelClass TennethA2               = {0x4008007, 8,      0x102fad7f,  0x40,  dmpl,    {Marks::CircleTenneth}, 2,        &resets::MyCut, {.scan_options = 1}};
constexpr ModelClass TennethL                = {0x8007,    0x4002, 0x102fad7f,  0x40,  dmpl,    {Marks::Generic, 13}, 1,        &resets::TennethL};
constexpr ModelClass UKCutter                = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::UKCutter};
constexpr ModelClass UKCutterSmurf           = {0x8007,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::UKCutterSmurf};
constexpr ModelClass USCutterLaserPoint2     = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::USCutterLaserPoint2};
constexpr ModelClass USCutterLaserPoint3     = {0x8207,    8,      0x100f2d7f,  0x40,  custom,  {Marks::LaserPoint3}, 2,        &resets::CopamCP};
constexpr ModelClass USCutterPrismCut        = {0x808007,  8,      0x162ebd7f,  0x20,  custom,  {Marks::SkyCut},      2,        &resets::USCutterPrismCut,
    {.holders = {L"1 (L)", L"2 (R)"}, .material = {400, 70, 400, 70}, .materials = materials::prism_cut}, MakeSettings<CVX_VornCutterSettings_USCutterPrismCut>};
constexpr ModelClass USCutterSaga            = {0x2008207, 2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::USCutterSecabo};
constexpr ModelClass USCutterSC              = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::USCutterSC};
constexpr ModelClass USCutterSC2             = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::USCutterSC2};
constexpr ModelClass USCutterSecabo          = {0x8207,    2,      0x100f2d7f,  0x40,  custom,  {Marks::Generic},     1,        &resets::USCutterSecabo};
constexpr ModelClass USCutterTitan3          = {0x2008207, 8,      0x100f2d7f,  0x40,  custom,  {Marks::Titan3},      2,        &resets::USCutterTitan3};
constexpr ModelClass VinylExpress            = {0x8003,    0,      0x160f1d7b,  0,     custom,  {},                   0,        &resets::VinylExpress};
constexpr ModelClass Xyron                   = {0x5,       0,      0x161a217b,  0x40,  custom,  {Marks::Silhouette},  2,        &resets::Xyron,
    {.user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {8, 10, 8, 10}, .materials = materials::xyron}};

} // namespace models
