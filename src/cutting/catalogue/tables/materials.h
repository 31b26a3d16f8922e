// The materials and blades that machines know from the start. See brands.cpp.
#pragma once

#include "cutting/catalogue/model_class.h"
#include "resources/strings/cutting.h"

#include <array>

// clang-format off
namespace materials {

constexpr auto plain = MaterialRow::Plain, selected = MaterialRow::Selected, pen = MaterialRow::Pen, selected_pen = MaterialRow::SelectedPen;
constexpr auto cutting_pen = MaterialRow::CuttingPen;
constexpr auto cut = PresetType::Cut, draw = PresetType::Draw;
constexpr CVX_VornBladePreset::Fields by_index = CVX_VornBladePreset::OffsetIndex;

constexpr MaterialRow::More Offset(int32_t offset_index, TextId text_id = {})
{
    return {.offset_index = offset_index, .text_id = text_id};
}
constexpr MaterialRow::More Passes(int32_t passes)
{
    return {.passes = passes};
}
constexpr MaterialRow::More Depth(int32_t passes, int32_t head_speed, int32_t start, int32_t end)
{
    return {.passes = passes, .head_speed = head_speed, .start_depth = start, .end_depth = end};
}
template<size_t count>
constexpr std::array<MaterialRow, count> InOnePass(const MaterialRow (&rows)[count])
{
    std::array<MaterialRow, count> result = std::to_array(rows);
    for (MaterialRow& row : result)
        row.more.passes = 1;
    return result;
}

// GCC

constexpr BladeRow gcc_blades[] = {
    {L"Regular Blade", 2, 0, by_index, cut, true, text::RegularBlade},
    {L"Advanced Blade", 5, 0, by_index, cut, false, text::AdvancedBlade},
    {L"Pen", 0, 0, by_index, draw, false, text::Pen},
};
constexpr BladeRow i_craft_blades[] = {gcc_blades[0], gcc_blades[1], {L"Pen / Tool", 0, 0, by_index, draw, false, text::PenTool}};

constexpr MaterialRow i_craft[] = {
    {L"Cardstock (120lb.)", 3, 14, plain, Offset(2, text::Cardstock120lb)},
    {L"Cardstock (250lb.)", 3, 31, plain, Offset(2, text::Cardstock250lb)},
    {L"Cardstock (350lb.)", 3, 45, plain, Offset(5, text::Cardstock350lb)},
    {L"Copy Paper", 5, 14, selected, Offset(2, text::CopyPaper)},
    {L"Flocked heat transfer", 5, 24, plain, Offset(2, text::FlockedHeatTransfer)},
    {L"Heat transfer", 5, 21, plain, Offset(2, text::HeatTransfer)},
    {L"Sign vinyl", 8, 15, plain, Offset(2, text::SignVinyl)},
    {L"Soft magnet (0.2mm)", 3, 38, plain, Offset(2, text::SoftMagnet02mm)},
    {L"Printable tatoo paper (0.22mm)", 5, 27, plain, Offset(2, text::PrintableTatooPaper022mm)},
};

// The materials of the i-Craft, and pens
template<size_t count>
constexpr auto WithPens(const MaterialRow (&pens)[count], MaterialRow::Role copy_paper = selected)
{
    std::array<MaterialRow, std::size(i_craft) + count> rows = {};
    std::copy(std::begin(pens), std::end(pens), std::copy(std::begin(i_craft), std::end(i_craft), rows.begin()));
    rows[3].role = copy_paper;
    return rows;
}
constexpr MaterialRow::More creasing = {.offset_index = 0, .creasing = true};
constexpr auto gcc = WithPens({{L"Pen", 3, 30, pen, Offset(0)}});
constexpr auto gcc_right = WithPens({{L"Pen", 3, 30, selected_pen, Offset(0)}, {L"Creasing", 10, 40, pen, creasing}});
constexpr auto gcc_left = WithPens({{L"Pen", 3, 30, selected_pen, Offset(0)}, {L"Creasing", 10, 40, selected_pen, creasing}}, plain);

// KNK

constexpr MaterialRow knk[] = {{L"Copy Paper", 10, 50, selected}, {L"Pen", 10, 30, pen}};
constexpr MaterialRow knk_groove_e[] = {
    {L"Cardstock (Thin)", 4, 80, selected},
    {L"Cardstock (Medium)", 4, 95},
    {L"Cardstock (Thick)", 4, 110, plain, Passes(2)},
    {L"Craft Plastic (0.02\")", 2, 160, plain, Passes(2)},
    {L"Fabric (Cotton)", 8, 130, plain, Passes(2)},
    {L"Felt (Wool Blend)", 4, 100, plain, Passes(3)},
    {L"Craft Foam", 3, 25, plain, Passes(2)},
    {L"Gum Paste", 2, 15},
    {L"Grungeboard", 2, 160, plain, Passes(2)},
    {L"Heat Transfer Vinyl", 3, 60},
    {L"Magnet (Self Adhesive)", 5, 90, plain, Passes(2)},
    {L"Mylar (0.007\")", 5, 110, plain, Passes(2)},
    {L"Paper (Copy/Printer)", 6, 50},
    {L"Rhinestone (Green Rubber)", 4, 75, plain, Passes(2)},
    {L"Rhinestone (Flock)", 4, 80},
    {L"Shrinky Dink", 3, 130},
    {L"Vellum (Light)", 7, 60},
    {L"Vinyl", 5, 30},
    {L"Pen", 4, 40, pen},
};
constexpr MaterialRow knk_maxx_air[] = {
    {L"Acetate (5 mil)", 88, 55, selected},
    {L"Aluminum (Soca Can)", 11, 170, selected},
    {L"Cardstock (Thin)", 68, 55, selected},
    {L"Cardstock (Medium)", 68, 75},
    {L"Cardstock (Thick)", 48, 95},
    {L"Chipboard (0.02\")", 48, 120, plain, Passes(2)},
    {L"Chipboard (0.03\")", 28, 175, plain, Passes(2)},
    {L"Craft Foam", 48, 10},
    {L"Craft Plastic (0.02\")", 48, 180, plain, Passes(2)},
    {L"Fabric (Cotton)", 48, 75, plain, Passes(2)},
    {L"Fabric (Denim)", 48, 160, plain, Passes(2)},
    {L"Felt (Wool Blend)", 32, 75},
    {L"Magnet (0.035\")", 68, 180},
    {L"Paper (Copy/Printer)", 48, 15},
    {L"Posterboard", 88, 75},
    {L"Rhinestone (Flock)", 20, 60, plain, Passes(2)},
    {L"Vellum (Light)", 88, 20},
    {L"Vellum (Heavy)", 88, 70},
    {L"Vinyl", 68, 10},
    {L"Pen", 50, 40, pen},
};
constexpr MaterialRow knk_xl[] = {
    {L"Cardstock (Thin)", 8, 14, selected},
    {L"Cardstock (Medium)", 8, 18},
    {L"Cardstock (Thick)", 8, 24, plain, Passes(2)},
    {L"Chipboard (0.02\")", 4, 27},
    {L"Chipboard (0.03\")", 4, 31, plain, Passes(2)},
    {L"Fabric (Cotton)", 8, 26, plain, Passes(2)},
    {L"Heat Transfer Vinyl", 8, 21},
    {L"Paper (Copy/Printer)", 8, 12},
    {L"Vellum (Light)", 8, 14},
    {L"Pen", 6, 10, pen},
};
constexpr MaterialRow knk_zing[] = {
    {L"Cardstock (Thin)", 10, 60, selected},
    {L"Cardstock (Medium)", 10, 90},
    {L"Cardstock (Thick)", 9, 120, plain, Passes(2)},
    {L"Chipboard (0.02\")", 9, 140},
    {L"Chipboard (0.03\")", 9, 140, plain, Passes(2)},
    {L"Fabric (Denim)", 9, 150, plain, Passes(4)},
    {L"Fabric (Cotton)", 9, 85, plain, Passes(2)},
    {L"Felt (Wool Blend)", 9, 80, plain, Passes(2)},
    {L"Craft Foam", 9, 10, plain, Passes(2)},
    {L"Icing Sheets", 10, 40},
    {L"Heat Transfer Vinyl", 10, 40},
    {L"Leather (0.035\")", 9, 100, plain, Passes(2)},
    {L"Mylar (0.007\")", 10, 90},
    {L"Mylar (0.009\")", 9, 100, plain, Passes(2)},
    {L"Paper (20 lb Copy)", 10, 30},
    {L"Posterboard", 10, 120, plain, Passes(2)},
    {L"Rhinestone Flock", 10, 85, plain, Passes(2)},
    {L"Shrink Film", 10, 130, plain, Passes(2)},
    {L"Vellum (Medium)", 10, 75},
    {L"Vellum (Heavy)", 10, 90},
    {L"Vinyl (Wall,Decal)", 10, 20},
    {L"Pen", 9, 20, pen, {.up_speed = 10}},
};
constexpr auto knk_zing_air = [] { // a faster machine
    auto rows = std::to_array(knk_zing);
    for (MaterialRow& row : rows)
        row.speed = row.speed == 10 ? 16 : 11;
    rows.back() = {L"Pen", 10, 20, pen};
    return rows;
}();
constexpr MaterialRow knk_force[] = {
    {L"Acetate - 5 mil", 25, 50, plain, Depth(1, 40, 40, 40)},
    {L"Aluminum 36 gauge", 15, 50, plain, Depth(3, 25, 15, 35)},
    {L"Art Paper", 25, 50, plain, Depth(1, 40, 90, 90)},
    {L"Candle Wax", 15, 50, plain, Depth(1, 40, 12, 12)},
    {L"Chipboard", 15, 50, plain, Depth(2, 40, 100, 110)},
    {L"Contact Paper", 25, 50, plain, Depth(1, 25, 12, 12)},
    {L"Craft Foam - 0.07\"", 25, 50, plain, Depth(1, 25, 12, 12)},
    {L"Craft Plastic", 25, 50, plain, Depth(5, 40, 85, 125)},
    {L"Duck Tape", 25, 50, plain, Depth(1, 40, 70, 70)},
    {L"Fabric", 25, 50, plain, Depth(2, 40, 10, 10)},
    {L"Foam Sheets", 25, 50, plain, Depth(2, 40, 50, 70)},
    {L"Foil", 25, 50, plain, Depth(1, 40, 20, 20)},
    {L"Grungepaper", 25, 50, plain, Depth(2, 40, 40, 50)},
    {L"Leather", 25, 50, plain, Depth(2, 40, 15, 15)},
    {L"Magnet - 0.035\"", 25, 50, plain, Depth(2, 40, 130, 140)},
    {L"Paper", 25, 50, selected, Depth(1, 40, 70, 70)},
    {L"Posterboard", 25, 50, plain, Depth(2, 40, 95, 95)},
    {L"Shrinky Dink", 40, 50, plain, Depth(2, 40, 45, 55)},
    {L"Vellum", 25, 50, plain, Depth(1, 40, 20, 20)},
    {L"Vinyl", 25, 50, plain, Depth(1, 40, 20, 20)},
    {L"Pen", 25, 10, selected_pen, Depth(1, 15, 35, 35)},
};

// Silhouette

constexpr BladeRow silhouette_blades[] = {
    {L"Blade", 18, 0, CVX_VornBladePreset::Offset, cut, true},
    {L"Auto Blade", 18, 0, CVX_VornBladePreset::Offset | CVX_VornBladePreset::AutoBlade, cut, true},
    {L"Pen", 0, 0, CVX_VornBladePreset::Offset | CVX_VornBladePreset::Overcut, draw, false},
};
constexpr MaterialRow curio[] = {
    {L"Cardstock", 5, 30},
    {L"Chipboard", 1, 30},
    {L"Construction Paper", 10, 25},
    {L"Copy Paper", 10, 10, selected},
    {L"Fabric", 5, 30},
    {L"Foil", 5, 30},
    {L"Stencil", 2, 30},
    {L"Vellum", 3, 14},
    {L"Vinyl", 8, 9},
    {L"Pen", 10, 10, selected_pen},
};
constexpr MaterialRow xyron[] = {
    {L"Copy Paper", 10, 10, selected},
    {L"Construction Paper", 10, 25},
    {L"Cardstock", 5, 30},
    {L"Vellum", 3, 14},
    {L"Vinyl", 8, 9},
    {L"Pen", 10, 10, pen},
};
constexpr auto cameo = InOnePass(curio);
constexpr auto silhouette = InOnePass(xyron);

// Others

constexpr MaterialRow black_cat[] = {{L"Copy Paper", 67, 50, selected}, {L"Pen", 50, 30, pen}};
constexpr MaterialRow cut_ok[] = {
    {L"Copy Paper", 2, 2, selected},
    {L"Construction Paper", 2, 4},
    {L"Cardstock", 1, 5},
    {L"Vellum", 2, 3},
    {L"Vinyl", 2, 2},
    {L"Pen", 2, 2, pen},
};
constexpr MaterialRow janome[] = {
    {L"Cardstock (Medium)", 50, 45, selected},
    {L"Cardstock (Heavy)", 50, 55},
    {L"Craft Foam", 50, 65},
    {L"Fabric (Light)", 50, 45},
    {L"Fabric (Heavy)", 50, 50},
    {L"Magnet", 50, 65},
    {L"Paper (Copy/Printer)", 50, 20},
    {L"Vellum (Light)", 50, 25},
    {L"Vinyl", 50, 45},
    {L"Pen", 50, 30, pen},
};
constexpr MaterialRow katana[] = {{L"Copy Paper", 2, 40, selected}};
constexpr MaterialRow koala[] = {{L"Copy Paper", 4, 50, selected}, {L"Pen", 4, 30, pen}};
constexpr MaterialRow pazzles[] = {
    {L"Copy Paper", 3, 10, selected},
    {L"Construction Paper", 3, 13},
    {L"Cardstock", 3, 15},
    {L"Chipboard", 2, 25},
    {L"Vellum", 3, 14},
    {L"Vinyl", 3, 13},
    {L"Pen", 4, 3, cutting_pen},
};
constexpr MaterialRow pazzles_vue[] = {
    {L"Acrylic (0.2 mm)", 2, 35},
    {L"Balsa Wood (1.75 mm)", 3, 30},
    {L"Cardstock (Thick)", 3, 15},
    {L"Cardstock (Smooth)", 4, 18},
    {L"Cardstock (Textured)", 3, 18},
    {L"Chipboard", 2, 35},
    {L"Copy Paper", 3, 10, selected},
    {L"Fabric", 3, 20},
    {L"Fabric Paper", 2, 15},
    {L"Felt Paper (1.75 mm)", 3, 40},
    {L"Flocked Paper", 3, 15},
    {L"Pen", 2, 8, pen},
};
constexpr MaterialRow platinum_pro[] = {{L"Copy Paper", 67, 5, selected}, {L"Pen", 30, 30, selected_pen}};
constexpr MaterialRow prism_cut[] = {{L"Copy Paper", 400, 70, selected}, {L"Pen", 400, 60, selected_pen}};
constexpr MaterialRow silver_bullet[] = {{L"Copy Paper", 67, 50, selected}, {L"Pen", 27, 30, pen}};
constexpr MaterialRow sky_cut[] = {{L"Copy Paper", 10, 50, selected}, {L"Pen", 10, 50, selected_pen}};

} // namespace materials
