// The defaults of each class of machines: what its models start with and what "Set Defaults" brings back.
#pragma once

#include "cutting/catalogue/model_class.h"

// clang-format off
namespace resets {

constexpr ConnectionKind usb = ConnectionKind::Usb, serial = ConnectionKind::Serial, tcp = ConnectionKind::Tcp;
constexpr CutMode wysiwyg = CutMode::Wysiwyg, origin = CutMode::Origin;
constexpr int32_t hpgl = 1, dmpl = 2, gpgl = 3; // command languages

//                                     kinds  first   laser       steps  blade     speed  cut mode  port: handshake, baud    cleared ports              further
constexpr ModelReset Graphtec       = {0x67,  usb,    {0, 0},     254,   {0, 0},   false, wysiwyg,  {.network_port = 9100},  Bits(0, 1, 3, 4, 2, 5, 7), {.command_language = gpgl}};
constexpr ModelReset PlotterGeneric = {0x47,  usb,    {682, 972}, 1016,  {28, 33}, true,  wysiwyg,  {12, 38400},             Bits(0, 1, 3, 2, 5),       {.mark_layout = 1}};

} // namespace resets
