// The classes of machines: what their models can do, and what sets them apart otherwise. See brands.cpp.
#pragma once

#include "cutting/catalogue/tables/resets.h"

// clang-format off
namespace models {

using Marks = RegMarksFamily;
constexpr CommandLanguage custom = CommandLanguage::Custom, hpgl = CommandLanguage::Hpgl, dmpl = CommandLanguage::Dmpl;

//                                         features   layouts  capabilities       language  marks              print+cut  defaults
constexpr ModelClass Graphtec           = {0x200015,  8,       0x60f317b,  0,     custom,   {Marks::Graphtec}, 2,         &resets::Graphtec,
    {.options = Bits(1), .user_blades = false, .blade_values = false, .blade = {0, 0}, .material = {10, 10, 10, 10}}};
constexpr ModelClass PlotterGenericHpgl = {0x8007,    2,       0x160fbd7f, 0x40,  hpgl,     {Marks::Generic},  1,         &resets::PlotterGeneric};
constexpr ModelClass PlotterGenericDmpl = {0x8007,    2,       0x160fbd7f, 0x40,  dmpl,     {Marks::Generic},  1,         &resets::PlotterGeneric};

} // namespace models
