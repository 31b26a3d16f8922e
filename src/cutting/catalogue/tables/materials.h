// The materials and blades that machines know from the start. See brands.cpp.
#pragma once

#include "cutting/catalogue/model_class.h"

#include <array>

// clang-format off
namespace materials {

constexpr auto plain = MaterialRow::Plain, selected = MaterialRow::Selected, pen = MaterialRow::Pen, selected_pen = MaterialRow::SelectedPen;
constexpr auto cut = PresetType::Cut, draw = PresetType::Draw;
constexpr int32_t by_index = CVX_VornBladePreset::OffsetIndex;

constexpr MaterialRow::More Offset(int32_t offset_index, unsigned text_id = 0)
{
    return {.offset_index = offset_index, .text_id = text_id};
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
    {L"Regular Blade", 2, 0, by_index, cut, true, 1011},
    {L"Advanced Blade", 5, 0, by_index, cut, false, 1012},
    {L"Pen", 0, 0, by_index, draw, false, 1013},
};
constexpr BladeRow i_craft_blades[] = {gcc_blades[0], gcc_blades[1], {L"Pen / Tool", 0, 0, by_index, draw, false, 1033}};

constexpr MaterialRow i_craft[] = {
    {L"Cardstock (120lb.)", 3, 14, plain, Offset(2, 1014)},
    {L"Cardstock (250lb.)", 3, 31, plain, Offset(2, 1015)},
    {L"Cardstock (350lb.)", 3, 45, plain, Offset(5, 1016)},
    {L"Copy Paper", 5, 14, selected, Offset(2, 990)},
    {L"Flocked heat transfer", 5, 24, plain, Offset(2, 1017)},
    {L"Heat transfer", 5, 21, plain, Offset(2, 1018)},
    {L"Sign vinyl", 8, 15, plain, Offset(2, 1019)},
    {L"Soft magnet (0.2mm)", 3, 38, plain, Offset(2, 1020)},
    {L"Printable tatoo paper (0.22mm)", 5, 27, plain, Offset(2, 1021)},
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

constexpr MaterialRow silver_bullet[] = {{L"Copy Paper", 67, 50, selected}, {L"Pen", 27, 30, pen}};
constexpr MaterialRow platinum_pro[] = {{L"Copy Paper", 67, 5, selected}, {L"Pen", 30, 30, selected_pen}};
constexpr MaterialRow sky_cut[] = {{L"Copy Paper", 10, 50, selected}, {L"Pen", 10, 50, selected_pen}};

} // namespace materials
