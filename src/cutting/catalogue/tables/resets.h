// The defaults of each class of machines: what its models start with and what "Set Defaults" brings back.
#pragma once

#include "cutting/catalogue/model_class.h"

// clang-format off
namespace resets {

constexpr ConnectionKind usb = ConnectionKind::Usb, serial = ConnectionKind::Serial, tcp = ConnectionKind::Tcp;
constexpr CutMode wysiwyg = CutMode::Wysiwyg, origin = CutMode::Origin;
constexpr int32_t hpgl = 1, dmpl = 2, gpgl = 3; // command languages

// Ports that need more than a baud rate
constexpr decltype(ModelReset::port) foison_printer_port = {.handshake = 4, .baud = 38400, .read_timeout_per_byte = 0, .write_timeout_per_byte = 1},
    patient_port = {.handshake = 0, .baud = 9600, .read_timeout = 500, .write_timeout = 0, .read_interval = 500},
    pazzles_port = {.handshake = 4, .baud = 57600, .read_timeout_per_byte = 0, .write_timeout_per_byte = 200},
    pazzles_vue_port = {.handshake = 4, .baud = 57600, .read_timeout = 100, .write_timeout = 200, .read_timeout_per_byte = 0, .write_timeout_per_byte = 200, .out_pipe = 2, .in_pipe = 130},
    pembrolin_port = {.handshake = 0, .baud = 9600, .read_timeout = 200, .write_timeout = 200, .read_interval = 200};

//                                          kinds  first   laser        steps blade     speed  cut mode port: handshake, baud    cleared ports              further
constexpr ModelReset AnaGraph            = {0x47,  usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg, {12, 9600},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset ArtSign             = {0x43,  usb,    {0, 0},      1016, {28, 33}, false, origin,  {1, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset Asc365              = {0x3,   usb,    {0, 0},      1016, {28, 33}, false, wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset Asc365_JK           = {0x43,  usb,    {0, 0},      1016, {28, 33}, false, wysiwyg, {8, 9600},               Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset Bascocut            = {0x3,   serial, {0, 0},      1016, {28, 33}, true,  wysiwyg, {8, 38400},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 13}};
constexpr ModelReset BlackCat            = {0xb,   usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg, {5, 38400},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset BlackCatPro         = {0xb,   usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, {4, 38400},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 3}};
constexpr ModelReset Bridge              = {0x7,   usb,    {445, 445},  1016, {28, 33}, false, origin,  {8, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1, .curve_resolution = 1}};
constexpr ModelReset BridgePro           = WithPrinter(WithLaser(Bridge, 0, 0));
constexpr ModelReset Copam               = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {8, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1, .curve_resolution = 1}};
constexpr ModelReset CopamCP             = WithLaser(Copam, 0, 0);
constexpr ModelReset CutOk               = {0x41,  usb,    {750, 500},  1000, {28, 33}, false, wysiwyg, patient_port,            Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset Dgi                 = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {16, 9600},              Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset DgiOm               = WithBaud(WithLaser(Dgi, 0, 0), 57600);
constexpr ModelReset EastSign            = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {1, 57600},              Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset EastSignECP         = WithLaser(EastSign, 0, 0);
constexpr ModelReset FlyCut              = {0x47,  usb,    {682, 972},  800,  {28, 33}, true,  wysiwyg, {12, 38400},             Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset FocusBindingFpt     = {0x47,  usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg, {5, 38400},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset Foison              = {0xb,   usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg, {5, 38400, 8080},        Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 1}};
constexpr ModelReset FoisonPrinter       = {0xb,   usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, foison_printer_port,     Bits(0, 1, 2, 3, 5),       {.mark_layout = 3}};
constexpr ModelReset FoisonPro           = {0xb,   usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, {4, 38400, 8080},        Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 3}};
constexpr ModelReset Gcc                 = {0x63,  usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, {4, 9600, 9100},         Bits(0, 1, 2, 3, 5, 6, 7), {.all_groups = true}};
constexpr ModelReset GccICraft           = {0x43,  usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5, 6),    {}};
constexpr ModelReset GerCutter           = {0x3,   usb,    {445, 445},  1016, {28, 33}, false, wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset Goldcut             = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {8, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset GoldcutJk           = WithLaser(Goldcut, 0, 0);
constexpr ModelReset Graphtec            = {0x67,  usb,    {0, 0},      254,  {0, 0},   false, wysiwyg, {.network_port = 9100},  Bits(0, 1, 2, 3, 4, 5, 7), {.command_language = gpgl}};
constexpr ModelReset HefeiKaxing         = {0x43,  serial, {0, 0},      1016, {28, 33}, false, wysiwyg, {12, 38400},             Bits(0, 1, 2, 3, 5, 7),    {.all_cut_options = true}};
constexpr ModelReset Helo                = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset Ioline              = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {1, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset IolineClassic       = WithLaser(Ioline, 0, 0);
constexpr ModelReset JanomeArtisticCut   = {0x29,  usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, {4, 38400, 8080},        Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 3}};
constexpr ModelReset Katana              = {0x3,   usb,    {572, 952},  1016, {28, 33}, false, wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset KingCut             = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {8, 38400},              Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1, .curve_resolution = 1}};
constexpr ModelReset KingCutCA           = WithLaser(KingCut, 0, 0);
constexpr ModelReset Knk                 = {0xb,   usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg, {5, 57600, 8080},        Bits(0, 1, 2, 3, 5, 7),    {}};
constexpr ModelReset KnkForce            = {0x20,  tcp,    {850, 228},  1016, {28, 33}, true,  wysiwyg, {5, 57600, 54322},       Bits(0, 1, 2, 3, 5, 7),    {.all_cut_options = true}};
constexpr ModelReset KnkMaxxAir          = WithBaud(Knk, 38400);
constexpr ModelReset KnkOrbit            = {0x2b,  usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg, {5, 57600, 8080},        Bits(0, 1, 2, 3, 5, 7),    {}};
constexpr ModelReset KnkZing             = WithLaser(Knk, 40, 910);
constexpr ModelReset KoalaManual         = {0x9,   usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg, {4, 38400},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset Liyu                = {0x47,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {1, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset LiyuTC              = WithLaser(Liyu, 0, 0);
constexpr ModelReset LiyuDF              = WithSteps(LiyuTC, 998);
constexpr ModelReset LiyuHC              = WithBaud(LiyuTC, 38400);
constexpr ModelReset LiyuSCA             = WithBaud(LiyuTC, 57600);
constexpr ModelReset MasterVinylCutter   = {0x7,   usb,    {445, 445},  1016, {28, 33}, false, origin,  {6, 9600},               Bits(0, 1, 2, 3, 5),       {.command_language = hpgl}};
constexpr ModelReset MoMo                = {0x61,  serial, {0, 0},      1016, {28, 33}, false, wysiwyg, {4, 115200, 8080},       Bits(0, 1, 2, 3, 5, 7),    {.all_cut_options = true}};
constexpr ModelReset MyCut               = {0x6b,  serial, {0, 0},      1016, {28, 33}, true,  wysiwyg, {8, 38400, 9100},        Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 3}};
constexpr ModelReset Pazzles             = {0x1,   usb,    {0, 0},      1595, {28, 33}, true,  wysiwyg, pazzles_port,            Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset PazzlesMighty       = {0x7,   usb,    {445, 445},  1016, {28, 33}, false, origin,  {1, 19200},              Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset PazzlesVue          = {0x1,   usb,    {0, 0},      {1595, 1596, 1613}, {28, 33}, true,  wysiwyg, pazzles_vue_port,        Bits(0, 1, 2, 3, 5),       {.mark_layout = 5}};
constexpr ModelReset Pembrolin           = {0x1,   usb,    {0, 0},      96,   {0, 0},   false, wysiwyg, pembrolin_port,          Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset PlotterGeneric      = {0x47,  usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg, {12, 38400},             Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset Polaris             = {0x6b,  usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg, {5, 9600, 9100},         Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 13}};
constexpr ModelReset USCutterPrismCut            = {0x63,  tcp,    {0, 0},      1016, {28, 33}, false, wysiwyg, {4, 115200, 8080},       Bits(0, 1, 2, 3, 5, 7),    {.all_cut_options = true}};
constexpr ModelReset Ramtin              = {0x3,   usb,    {445, 445},  1016, {28, 33}, false, wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5),       {.command_language = hpgl}};
constexpr ModelReset Rheinstern          = {0x3,   usb,    {445, 445},  1000, {28, 33}, false, origin,  {1, 9600},               Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset RheinsternLB        = WithLaser(Rheinstern, 0, 0);
constexpr ModelReset Roland              = {0x47,  usb,    {572, 952},  1016, {28, 33}, false, wysiwyg, {4, 9600},               Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset RolandGR            = {0x47,  usb,    {572, 952},  1016, {28, 33}, false, wysiwyg, {4, 9600, 8080},         Bits(0, 1, 2, 3, 5, 7),    {}};
constexpr ModelReset Saga                = {0x41,  usb,    {572, 952},  1016, {28, 33}, false, wysiwyg, {4, 38400},              Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset SagaArms            = {0x421, usb,    {-825, 190}, 1016, {28, 33}, false, wysiwyg, {4, 38400, 9101},        Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset Secabo              = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {8, 57600},              Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1, .curve_resolution = 1}};
constexpr ModelReset SecaboCIII          = WithBaud(WithLaser(Secabo, 1080, -730), 38400);
constexpr ModelReset Silhouette          = {0x1,   usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg, patient_port,            Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset SilhouetteCameo3    = {0x9,   usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg, patient_port,            Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset SilverBullet        = {0x3,   usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg, {5, 38400},              Bits(0, 1, 2, 3, 5),       {.mark_layout = 1}};
constexpr ModelReset SkyCut              = {0x63,  serial, {0, 0},      1016, {28, 33}, false, wysiwyg, {4, 115200, 8080},       Bits(0, 1, 2, 3, 5, 7),    {.all_cut_options = true}};
constexpr ModelReset Ssk                 = {0x43,  usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg, {},                      Bits(0, 1, 2, 3, 4, 5),    {.command_language = gpgl}};
constexpr ModelReset Summa               = {0x27,  usb,    {445, 445},  1016, {28, 33}, false, wysiwyg, {8, 9600, 9100},         Bits(0, 1, 2, 3, 5, 7),    {}};
constexpr ModelReset SummaD60            = {0x3,   usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg, {5, 9600},               Bits(0, 1, 2, 3, 5),       {.mark_layout = 3}};
constexpr ModelReset SummaDmpl           = {0x23,  usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg, {5, 9600, 9100},         Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 3}};
constexpr ModelReset SummaHpgl           = {0x63,  usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg, {5, 9600, 9100},         Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 3}};
constexpr ModelReset TennethL            = {0x6b,  serial, {0, 0},      1016, {28, 33}, true,  wysiwyg, {8, 38400, 9100},        Bits(0, 1, 2, 3, 5, 7),    {.mark_layout = 13}};
constexpr ModelReset UKCutter            = {0x43,  usb,    {445, 445},  1016, {28, 33}, false, origin,  {1, 38400},              Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1}};
constexpr ModelReset UKCutterSmurf       = WithLaser(UKCutter, 0, 0);
constexpr ModelReset USCutterLaserPoint2 = WithSteps(CopamCP, 998);
constexpr ModelReset USCutterSC          = {0x43,  usb,    {0, 0},      1016, {28, 33}, false, origin,  {11, 9600},              Bits(0, 1, 2, 3, 4, 5),    {.mark_layout = 1, .curve_resolution = 1}};
constexpr ModelReset USCutterSC2         = WithBaud(USCutterSC, 57600);
constexpr ModelReset USCutterSecabo      = WithBaud(WithLaser(Copam, 1080, -730), 38400);
constexpr ModelReset USCutterTitan3      = WithBaud(WithLaser(Copam, -952, 190), 38400);
constexpr ModelReset VinylExpress        = {0x47,  usb,    {445, 445},  1016, {28, 33}, false, wysiwyg, {12, 9600},              Bits(0, 1, 2, 3, 5),       {}};
constexpr ModelReset Xyron               = {0x1,   usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg, patient_port,            Bits(0, 1, 2, 3, 5),       {.command_language = gpgl}};

} // namespace resets
