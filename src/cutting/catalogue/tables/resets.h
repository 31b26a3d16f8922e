// The defaults of each class of machines: what its models start with and what "Set Defaults" brings back.
#pragma once

#include "cutting/catalogue/model_class.h"

// clang-format off
namespace resets {

using enum CVX_DevicePortSettings::Handshake;
constexpr Flags<CVX_DevicePortSettings::Handshake> no_handshake = 0;
constexpr ConnectionKind usb = ConnectionKind::Usb, serial = ConnectionKind::Serial, parallel = ConnectionKind::Parallel,
    bluetooth = ConnectionKind::Bluetooth, printer = ConnectionKind::Printer, tcp = ConnectionKind::Tcp,
    air_print = ConnectionKind::AirPrint, bridge_server = ConnectionKind::BridgeServer;
constexpr ConnectionKinds local_ports = {usb, serial, bluetooth, parallel, ConnectionKind::LocalNetwork};
constexpr int32_t normal_curves = static_cast<int32_t>(CurveResolution::Normal);
constexpr CutMode wysiwyg = CutMode::Wysiwyg, origin = CutMode::Origin;
constexpr int32_t hpgl = static_cast<int32_t>(CommandLanguage::Hpgl), dmpl = static_cast<int32_t>(CommandLanguage::Dmpl),
    gpgl = static_cast<int32_t>(CommandLanguage::Gpgl);

// Ports that need more than a baud rate
constexpr decltype(ModelReset::port) foison_printer_port = {.handshake = XonXoff, .baud = 38400, .read_timeout_per_byte = 0, .write_timeout_per_byte = 1},
    patient_port = {.handshake = no_handshake, .baud = 9600, .read_timeout = 500, .write_timeout = 0, .read_interval = 500},
    pazzles_port = {.handshake = XonXoff, .baud = 57600, .read_timeout_per_byte = 0, .write_timeout_per_byte = 200},
    pazzles_vue_port = {.handshake = XonXoff, .baud = 57600, .read_timeout = 100, .write_timeout = 200, .read_timeout_per_byte = 0, .write_timeout_per_byte = 200, .out_pipe = 2, .in_pipe = 130},
    pembrolin_port = {.handshake = no_handshake, .baud = 9600, .read_timeout = 200, .write_timeout = 200, .read_interval = 200};

//                                          connections                                  first   laser        steps blade     speed  cut mode
//                                          port: handshake, baud, network port          cleared ports, further
constexpr ModelReset AnaGraph            = {{usb, serial, parallel, printer},            usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff | RtsHandshake, 9600},              local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset ArtSign             = {{usb, serial, printer},                      usb,    {0, 0},      1016, {28, 33}, false, origin,
                                            {RtsOn, 9600},                               local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset Asc365              = {{usb, serial},                               usb,    {0, 0},      1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600},                             local_ports, {}};
constexpr ModelReset Asc365_JK           = {{usb, serial, printer},                      usb,    {0, 0},      1016, {28, 33}, false, wysiwyg,
                                            {RtsHandshake, 9600},                        local_ports, {}};
constexpr ModelReset Bascocut            = {{usb, serial},                               serial, {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {RtsHandshake, 38400},                       local_ports, {.mark_layout = MarkLayout::ThreeBrTrTl}};
constexpr ModelReset BlackCat            = {{usb, serial, bluetooth},                    usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 38400},                    local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset BlackCatPro         = {{usb, serial, bluetooth},                    usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff, 38400},                            local_ports, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset Bridge              = {{usb, serial, parallel},                     usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsHandshake, 9600},                        local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr, .curve_resolution = normal_curves}};
constexpr ModelReset BridgePro           = WithPrinter(WithLaser(Bridge, 0, 0));
constexpr ModelReset Copam               = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsHandshake, 9600},                        local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr, .curve_resolution = normal_curves}};
constexpr ModelReset CopamCP             = WithLaser(Copam, 0, 0);
constexpr ModelReset CutOk               = {{usb, printer},                              usb,    {750, 500},  1000, {28, 33}, false, wysiwyg,
                                            patient_port,                                local_ports, {}};
constexpr ModelReset Dgi                 = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {DtrHandshake, 9600},                        local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset DgiOm               = WithBaud(WithLaser(Dgi, 0, 0), 57600);
constexpr ModelReset EastSign            = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsOn, 57600},                              local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset EastSignECP         = WithLaser(EastSign, 0, 0);
constexpr ModelReset FlyCut              = {{usb, serial, parallel, printer},            usb,    {682, 972},  800,  {28, 33}, true,  wysiwyg,
                                            {XonXoff | RtsHandshake, 38400},             local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset FocusBindingFpt     = {{usb, serial, parallel, printer},            usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 38400},                    local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset Foison              = {{usb, serial, bluetooth},                    usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 38400, 8080},              local_ports | tcp, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset FoisonPrinter       = {{usb, serial, bluetooth},                    usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            foison_printer_port,                         local_ports, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset FoisonPro           = {{usb, serial, bluetooth},                    usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff, 38400, 8080},                      local_ports | tcp, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset Gcc                 = {{usb, serial, printer, tcp},                 usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff, 9600, 9100},                       local_ports | ConnectionKinds{air_print, tcp}, {.all_groups = true}};
constexpr ModelReset GccICraft           = {{usb, serial, printer},                      usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff, 9600},                             local_ports | air_print, {}};
constexpr ModelReset GerCutter           = {{usb, serial},                               usb,    {445, 445},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600},                             local_ports, {}};
constexpr ModelReset Goldcut             = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsHandshake, 9600},                        local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset GoldcutJk           = WithLaser(Goldcut, 0, 0);
constexpr ModelReset Graphtec            = {{usb, serial, parallel, printer, tcp},       usb,    {0, 0},      254,  {0, 0},   false, wysiwyg,
                                            {.network_port = 9100},                      local_ports | ConnectionKinds{printer, tcp}, {.command_language = gpgl}};
constexpr ModelReset HefeiKaxing         = {{usb, serial, printer},                      serial, {0, 0},      1016, {28, 33}, false, wysiwyg,
                                            {XonXoff | RtsHandshake, 38400},             local_ports | tcp, {.all_cut_options = true}};
constexpr ModelReset Helo                = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600},                             local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset Ioline              = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsOn, 9600},                               local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset IolineClassic       = WithLaser(Ioline, 0, 0);
constexpr ModelReset JanomeArtisticCut   = {{usb, bluetooth, tcp},                       usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff, 38400, 8080},                      local_ports | tcp, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset Katana              = {{usb, serial},                               usb,    {572, 952},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600},                             local_ports, {}};
constexpr ModelReset KingCut             = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsHandshake, 38400},                       local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr, .curve_resolution = normal_curves}};
constexpr ModelReset KingCutCA           = WithLaser(KingCut, 0, 0);
constexpr ModelReset Knk                 = {{usb, serial, bluetooth},                    usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 57600, 8080},              local_ports | tcp, {}};
constexpr ModelReset KnkForce            = {{tcp},                                       tcp,    {850, 228},  1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 57600, 54322},             local_ports | tcp, {.all_cut_options = true}};
constexpr ModelReset KnkMaxxAir          = WithBaud(Knk, 38400);
constexpr ModelReset KnkOrbit            = {{usb, serial, bluetooth, tcp},               usb,    {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 57600, 8080},              local_ports | tcp, {}};
constexpr ModelReset KnkZing             = WithLaser(Knk, 40, 910);
constexpr ModelReset KoalaManual         = {{usb, bluetooth},                            usb,    {572, 952},  1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff, 38400},                            local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset Liyu                = {{usb, serial, parallel, printer},            usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsOn, 9600},                               local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset LiyuTC              = WithLaser(Liyu, 0, 0);
constexpr ModelReset LiyuDF              = WithSteps(LiyuTC, 998);
constexpr ModelReset LiyuHC              = WithBaud(LiyuTC, 38400);
constexpr ModelReset LiyuSCA             = WithBaud(LiyuTC, 57600);
constexpr ModelReset MasterVinylCutter   = {{usb, serial, parallel},                     usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {DtrOn | XonXoff, 9600},                     local_ports, {.command_language = hpgl}};
constexpr ModelReset MoMo                = {{usb, printer, tcp},                         serial, {0, 0},      1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 115200, 8080},                     local_ports | tcp, {.all_cut_options = true}};
constexpr ModelReset MyCut               = {{usb, serial, bluetooth, printer, tcp},      serial, {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {RtsHandshake, 38400, 9100},                 local_ports | tcp, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset Pazzles             = {{usb},                                       usb,    {0, 0},      1595, {28, 33}, true,  wysiwyg,
                                            pazzles_port,                                local_ports, {}};
constexpr ModelReset PazzlesMighty       = {{usb, serial, parallel},                     usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsOn, 19200},                              local_ports, {}};
constexpr ModelReset PazzlesVue          = {{usb},                                       usb,    {0, 0},      {1595, 1596, 1613}, {28, 33}, true,  wysiwyg,
                                            pazzles_vue_port,                            local_ports, {.mark_layout = MarkLayout::OneTr}};
constexpr ModelReset Pembrolin           = {{usb},                                       usb,    {0, 0},      96,   {0, 0},   false, wysiwyg,
                                            pembrolin_port,                              local_ports, {}};
constexpr ModelReset PlotterGeneric      = {{usb, serial, parallel, printer},            usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg,
                                            {XonXoff | RtsHandshake, 38400},             local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset Polaris             = {{usb, serial, bluetooth, printer, tcp},      usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 9600, 9100},               local_ports | tcp, {.mark_layout = MarkLayout::ThreeBrTrTl}};
constexpr ModelReset USCutterPrismCut    = {{usb, serial, printer, tcp},                 tcp,    {0, 0},      1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 115200, 8080},                     local_ports | tcp, {.all_cut_options = true}};
constexpr ModelReset Ramtin              = {{usb, serial},                               usb,    {445, 445},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600},                             local_ports, {.command_language = hpgl}};
constexpr ModelReset Rheinstern          = {{usb, serial},                               usb,    {445, 445},  1000, {28, 33}, false, origin,
                                            {RtsOn, 9600},                               local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset RheinsternLB        = WithLaser(Rheinstern, 0, 0);
constexpr ModelReset Roland              = {{usb, serial, parallel, printer},            usb,    {572, 952},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600},                             local_ports, {}};
constexpr ModelReset RolandGR            = {{usb, serial, parallel, printer},            usb,    {572, 952},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 9600, 8080},                       local_ports | tcp, {}};
constexpr ModelReset Saga                = {{usb, printer},                              usb,    {572, 952},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 38400},                            local_ports, {}};
constexpr ModelReset SagaArms            = {{usb, tcp, bridge_server},                   usb,    {-825, 190}, 1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 38400, bridge_server_port},        local_ports, {}};
constexpr ModelReset Secabo              = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsHandshake, 57600},                       local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr, .curve_resolution = normal_curves}};
constexpr ModelReset SecaboCIII          = WithBaud(WithLaser(Secabo, 1080, -730), 38400);
constexpr ModelReset Silhouette          = {{usb},                                       usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg,
                                            patient_port,                                local_ports, {}};
constexpr ModelReset SilhouetteCameo3    = {{usb, bluetooth},                            usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg,
                                            patient_port,                                local_ports, {}};
constexpr ModelReset SilverBullet        = {{usb, serial},                               usb,    {682, 972},  1016, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 38400},                    local_ports, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset SkyCut              = {{usb, serial, printer, tcp},                 serial, {0, 0},      1016, {28, 33}, false, wysiwyg,
                                            {XonXoff, 115200, 8080},                     local_ports | tcp, {.all_cut_options = true}};
constexpr ModelReset Ssk                 = {{usb, serial, printer},                      usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg,
                                            {},                                          local_ports | printer, {.command_language = gpgl}};
constexpr ModelReset Summa               = {{usb, serial, parallel, tcp},                usb,    {445, 445},  1016, {28, 33}, false, wysiwyg,
                                            {RtsHandshake, 9600, 9100},                  local_ports | tcp, {}};
constexpr ModelReset SummaD60            = {{usb, serial},                               usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 9600},                     local_ports, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset SummaDmpl           = {{usb, serial, tcp},                          usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 9600, 9100},               local_ports | tcp, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset SummaHpgl           = {{usb, serial, printer, tcp},                 usb,    {0, 0},      1000, {28, 33}, true,  wysiwyg,
                                            {RtsOn | XonXoff, 9600, 9100},               local_ports | tcp, {.mark_layout = MarkLayout::Four}};
constexpr ModelReset TennethL            = {{usb, serial, bluetooth, printer, tcp},      serial, {0, 0},      1016, {28, 33}, true,  wysiwyg,
                                            {RtsHandshake, 38400, 9100},                 local_ports | tcp, {.mark_layout = MarkLayout::ThreeBrTrTl}};
constexpr ModelReset UKCutter            = {{usb, serial, printer},                      usb,    {445, 445},  1016, {28, 33}, false, origin,
                                            {RtsOn, 38400},                              local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr}};
constexpr ModelReset UKCutterSmurf       = WithLaser(UKCutter, 0, 0);
constexpr ModelReset USCutterLaserPoint2 = WithSteps(CopamCP, 998);
constexpr ModelReset USCutterSC          = {{usb, serial, printer},                      usb,    {0, 0},      1016, {28, 33}, false, origin,
                                            {RtsOn | DtrOn | RtsHandshake, 9600},        local_ports | printer, {.mark_layout = MarkLayout::ThreeTlTrBr, .curve_resolution = normal_curves}};
constexpr ModelReset USCutterSC2         = WithBaud(USCutterSC, 57600);
constexpr ModelReset USCutterSecabo      = WithBaud(WithLaser(Copam, 1080, -730), 38400);
constexpr ModelReset USCutterTitan3      = WithBaud(WithLaser(Copam, -952, 190), 38400);
constexpr ModelReset VinylExpress        = {{usb, serial, parallel, printer},            usb,    {445, 445},  1016, {28, 33}, false, wysiwyg,
                                            {XonXoff | RtsHandshake, 9600},              local_ports, {}};
constexpr ModelReset Xyron               = {{usb},                                       usb,    {0, 0},      508,  {0, 0},   true,  wysiwyg,
                                            patient_port,                                local_ports, {.command_language = gpgl}};

} // namespace resets
