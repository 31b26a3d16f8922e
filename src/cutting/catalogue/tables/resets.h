// The defaults of each class of machines: what its models start with and what "Set Defaults" brings back.
#pragma once

#include "cutting/catalogue/model_class.h"

// clang-format off
namespace resets {

constexpr ConnectionKind usb = ConnectionKind::Usb, serial = ConnectionKind::Serial, tcp = ConnectionKind::Tcp;
constexpr CutMode wysiwyg = CutMode::Wysiwyg, origin = CutMode::Origin;
constexpr int32_t hpgl = 1, dmpl = 2, gpgl = 3; // command languages

//                                     kinds  first   laser       steps  blade     speed  cut mode  port: handshake, baud    cleared ports                 further
constexpr ModelReset Copam          = {0x43,  usb,    {445, 445}, 1016,  {28, 33}, false, origin,   {8, 9600},               Bits(0, 1, 3, 4, 2, 5),       {.mark_layout = 1, .curve_resolution = 1}};
constexpr ModelReset CopamCP        = WithLaser(Copam, 0, 0);
constexpr ModelReset Foison         = {0xb,   usb,    {572, 952}, 1016,  {28, 33}, true,  wysiwyg,  {5, 38400, 8080},        Bits(0, 1, 3, 2, 5, 7),       {.mark_layout = 1}};
constexpr ModelReset FoisonPro      = {0xb,   usb,    {0, 0},     1016,  {28, 33}, true,  wysiwyg,  {4, 38400, 8080},        Bits(0, 1, 3, 2, 5, 7),       {.mark_layout = 3}};
constexpr ModelReset Gcc            = {0x63,  usb,    {0, 0},     1016,  {28, 33}, true,  wysiwyg,  {4, 9600, 9100},         Bits(0, 1, 3, 2, 5, 6, 7),    {.all_groups = true}};
constexpr ModelReset GccICraft      = {0x43,  usb,    {0, 0},     1016,  {28, 33}, true,  wysiwyg,  {4, 9600},               Bits(0, 1, 3, 2, 5, 6),       {}};
constexpr ModelReset Graphtec       = {0x67,  usb,    {0, 0},     254,   {0, 0},   false, wysiwyg,  {.network_port = 9100},  Bits(0, 1, 3, 4, 2, 5, 7),    {.command_language = gpgl}};
constexpr ModelReset KnkForce       = {0x20,  tcp,    {850, 228}, 1016,  {28, 33}, true,  wysiwyg,  {5, 57600, 54322},       Bits(0, 1, 3, 2, 5, 7),       {.all_cut_options = true}};
constexpr ModelReset PlotterGeneric = {0x47,  usb,    {682, 972}, 1016,  {28, 33}, true,  wysiwyg,  {12, 38400},             Bits(0, 1, 3, 2, 5),          {.mark_layout = 1}};
constexpr ModelReset Polaris        = {0x6b,  usb,    {0, 0},     1000,  {28, 33}, true,  wysiwyg,  {5, 9600, 9100},         Bits(0, 1, 3, 2, 5, 7),       {.mark_layout = 13}};
constexpr ModelReset Roland         = {0x47,  usb,    {572, 952}, 1016,  {28, 33}, false, wysiwyg,  {4, 9600},               Bits(0, 1, 3, 2, 5),          {}};
constexpr ModelReset RolandGR       = {0x47,  usb,    {572, 952}, 1016,  {28, 33}, false, wysiwyg,  {4, 9600, 8080},         Bits(0, 1, 7, 3, 2, 5),       {}};
constexpr ModelReset Saga           = {0x41,  usb,    {572, 952}, 1016,  {28, 33}, false, wysiwyg,  {4, 38400},              Bits(0, 1, 3, 2, 5),          {}};
constexpr ModelReset SagaArms       = {0x421, usb,    {-825, 190}, 1016, {28, 33}, false, wysiwyg,  {4, 38400, 9101},        Bits(0, 1, 3, 2, 5),          {}};
constexpr ModelReset Silhouette     = {0x1,   usb,    {0, 0},     508,   {0, 0},   true,  wysiwyg,  {0, 9600, keep, 500, 0, 500}, Bits(0, 1, 3, 2, 5),     {}};
constexpr ModelReset SilhouetteCameo3 = {0x9, usb,    {0, 0},     508,   {0, 0},   true,  wysiwyg,  {0, 9600, keep, 500, 0, 500}, Bits(0, 1, 3, 2, 5),     {}};
constexpr ModelReset SilverBullet   = {0x3,   usb,    {682, 972}, 1016,  {28, 33}, true,  wysiwyg,  {5, 38400},              Bits(0, 1, 3, 2, 5),          {.mark_layout = 1}};
constexpr ModelReset SkyCut         = {0x63,  serial, {0, 0},     1016,  {28, 33}, false, wysiwyg,  {4, 115200, 8080},       Bits(0, 1, 3, 2, 5, 7),       {.all_cut_options = true}};
constexpr ModelReset Summa          = {0x27,  usb,    {445, 445}, 1016,  {28, 33}, false, wysiwyg,  {8, 9600, 9100},         Bits(0, 1, 3, 2, 5, 7),       {}};
constexpr ModelReset SummaD60       = {0x3,   usb,    {0, 0},     1000,  {28, 33}, true,  wysiwyg,  {5, 9600},               Bits(0, 1, 3, 2, 5),          {.mark_layout = 3}};
constexpr ModelReset SummaDmpl      = {0x23,  usb,    {0, 0},     1000,  {28, 33}, true,  wysiwyg,  {5, 9600, 9100},         Bits(0, 1, 3, 2, 5, 7),       {.mark_layout = 3}};
constexpr ModelReset SummaHpgl      = {0x63,  usb,    {0, 0},     1000,  {28, 33}, true,  wysiwyg,  {5, 9600, 9100},         Bits(0, 1, 3, 2, 5, 7),       {.mark_layout = 3}};

} // namespace resets
