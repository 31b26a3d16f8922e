#include "devices/connections/brand_searches.h"

#include "cutting/catalogue/brand_models.h"

#include <initializer_list>

namespace {

using namespace model_of;

// ---- The notation: a + b tries a, then b ----

using Probes = std::vector<Probe>;
using Products = std::initializer_list<uint16_t>;

Probes operator+(Probes first, const Probes& then)
{
    first.insert(first.end(), then.begin(), then.end());
    return first;
}

Probes Each(TransportKind transport, uint16_t vendor, Products products)
{
    Probes probes;
    for (uint16_t product : products)
        probes.push_back({transport, vendor, product});
    return probes;
}

Probes Com(uint16_t vendor, uint16_t product)
{
    return Each(TransportKind::Serial, vendor, {product});
}

Probes Printers(uint16_t vendor, Products products)
{
    return Each(TransportKind::UsbPrinter, vendor, products);
}

Probes Named(TransportKind transport, const wchar_t* text)
{
    return {{.transport = transport, .text = text}};
}

Probes Note(const wchar_t* text)
{
    return Named(TransportKind::None, text);
}

Probes Quiet(Probes probes)
{
    for (Probe& probe : probes)
        probe.logs = false;
    return probes;
}

Probes On(ConnectionKind connection, Probes probes)
{
    for (Probe& probe : probes)
        probe.connection = connection;
    return probes;
}

Probes OnUsb(Probes probes)
{
    return On(ConnectionKind::Usb, std::move(probes));
}

Probes OnSerial(Probes probes)
{
    return On(ConnectionKind::Serial, std::move(probes));
}

Probes OnBluetooth(const wchar_t* name)
{
    return On(ConnectionKind::Bluetooth, Named(TransportKind::Bluetooth, name));
}

Probes For(std::initializer_list<int32_t> models, Probes probes)
{
    for (Probe& probe : probes)
        probe.models = models;
    return probes;
}

// ---- Searches by model ----

Probes GccPrinters()
{
    using enum gcc::Model;
    const auto gcc = [](Products products) { return Printers(0x0F0B, products); };
    // clang-format off
    return For({AR24}, gcc({0x801A})) +
           For({Bengal}, gcc({0x800A, 0x0032})) +
           For({Expert24}, gcc({0x8011, 0x0011, 0x0031})) +
           For({Expert24LX, Expert52LX}, gcc({0x8013, 0x0013})) +
           For({Expert52}, gcc({0x8011, 0x0011})) +
           For({ExpertII24}, gcc({0x801B, 0x001B})) +
           For({ExpertII24LX, ExpertII52LX}, gcc({0x801C, 0x001C, 0x801E, 0x001E})) +
           For({ExpertII52}, gcc({0x801D, 0x001D})) +
           For({ExpertPRO}, gcc({0x8014, 0x0014})) +
           For({JaguarII}, gcc({0x8002, 0x0002})) +
           For({JaguarIII}, gcc({0x8007, 0x0007})) +
           For({JaguarIV}, gcc({0x800B, 0x000B})) +
           For({JaguarV}, gcc({0x801F, 0x000B})) +
           For({JaguarVLX}, gcc({0x8020, 0x000B})) +
           For({PumaIII}, gcc({0x800C, 0x000C})) +
           For({PumaIIIDX}, gcc({0x8015, 0x0015})) +
           For({PumaIII, PumaIIIDX}, Printers(0x04B8, {0x0007})) +
           For({PumaIV}, gcc({0x8022, 0x0022})) +
           For({PumaIVLX}, gcc({0x8021, 0x0021})) +
           For({RX, RXII}, gcc({0x800E, 0x000E})) +
           For({Sable}, gcc({0x8009, 0x0009})) +
           For({RXIICR}, gcc({0x8023, 0x0023})) +
           gcc({0x8003, 0x0003, any_product, 0x0031});
    // clang-format on
}

Probes Graphtecs(Products products)
{
    return Printers(0x0B4D, products);
}

Probes GraphtecPrinters()
{
    using enum graphtec::Model;
    // clang-format off
    return For({CC100, CC200}, Graphtecs({0x110A})) +
           For({CC300}, Graphtecs({0x111A})) +
           For({CE3000}, Graphtecs({0x1110})) +
           For({CE5000}, Graphtecs({0x1115, 0x1114})) +
           For({CE6000}, Graphtecs({0x1122, 0x1130})) +
           For({CELite}, Graphtecs({0x1133})) +
           For({FC}, Graphtecs({0x1119, 0x1126, 0x1101, 0x110F})) +
           Graphtecs({any_product, 0x110A, 0x111A, 0x1110, 0x110D, 0x1114, 0x1133, 0x1126, 0x1122, 0x1115, 0x1130,
                      0x1119, 0x1101, 0x1112, 0x1113}) +
           Printers(0x0F0B, {0x8013}) + Graphtecs({0x1118, 0x110F, 0x1109, 0x111C, 0x111D, 0x1121});
    // clang-format on
}

Probes SilhouettePrinters()
{
    using enum silhouette::Model;
    Probes cameos = Graphtecs({0x1121, 0x112B});
    cameos[0].generation = 1;
    cameos[1].generation = 2;
    return Quiet(For({SD}, Graphtecs({0x111C, 0x111D})) + For({Cameo}, cameos) + For({Portrait}, Graphtecs({0x1123})) +
                 Graphtecs({0x111C, 0x111D, 0x110A, 0x111A, 0x1118}));
}

} // namespace

BrandSearch GetBrandSearch(SearchBrand brand)
{
    using enum SearchBrand;
    constexpr TransportKind serial = TransportKind::Serial, none = TransportKind::None;

    // What many makers buy
    const Probes ftdi_port = Com(0x0403, 0x6001);
    const Probes ftdi_chip = Each(TransportKind::Ftdi, 0x0403, {0x6001});
    const Probes ftdi = ftdi_port + ftdi_chip;
    const Probes ch341_port = Com(0x1A86, 0x5523);
    const Probes stm_port = Com(0x0483, 0x5740);
    const Probes cdc = Quiet(Each(TransportKind::Cdc, 0x04D8, {0x000A}));
    const Probes stm_printer = Printers(0x0483, {0x5750});
    const Probes ch340_printer = Printers(0x1A86, {0x7523});
    const Probes board_printers = Quiet(Printers(0x7447, {0x5419}) + Printers(0x043D, {0x01A4}));
    const Probes usual_printers =
        Quiet(Printers(0x7447, {0x5419}) + stm_printer + Printers(0x043D, {0x01A4}) + ch340_printer);
    const Probes parallel_cables = Printers(0x1A86, {0x7584}) + Printers(0x067B, {0x2305});
    const Probes roland_printers =
        Printers(0x0B75, {0x017D, 0x015E, 0x015F, 0x0160, 0x0172, 0x0173, 0x0174, 0x0302, 0x0319, 0x0405});
    const Probes paired = OnBluetooth(L"serial over bluetooth");
    const Probes lan = On(ConnectionKind::LocalNetwork, {{TransportKind::LocalNetwork}});
    const Probes nothing_found = Note(L"No devices found");

    switch (brand) {
    case AnaGraph:
    case PlotterGeneric:
    case SignKey: return {serial, ftdi_port + usual_printers + cdc + ftdi_chip + lan};
    case Apd:
    case Dika:
        return {serial, On(ConnectionKind::Printer, Quiet(Printers(0x03EB, {0x6124})) + usual_printers) + ftdi_port +
                            cdc + Quiet(Each(TransportKind::Cdc, 0x03EB, {0x6124})) + Note(L"No cdc devices found") +
                            ftdi_chip + lan};
    case ArtSign:
    case Blacksail:
    case Calortrans:
    case Copam:
    case Cotek:
    case KingCut:
    case PCut:
    case Redsail:
    case Secabo:
    case SignMax: return {serial, lan + OnUsb(ftdi) + OnSerial(ftdi_port) + nothing_found};
    case Asc365: return {serial, lan + OnUsb(Quiet(ch340_printer) + board_printers + ftdi + cdc) + OnSerial(ftdi_port)};
    case Bascocut:
    case Tenneth:
        return {serial, ftdi_port + Quiet(Printers(0x0483, {0x5448})) + board_printers + cdc + ftdi_chip + lan};
    case BlackCat: return {serial, lan + OnUsb(ftdi + ch341_port) + paired};
    case Bridge:
    case Refine: return {serial, lan + OnUsb(board_printers + ftdi) + OnSerial(ftdi_port) + nothing_found};
    case CrocCut:
    case Saga: {
        const Probes bridge = On(ConnectionKind::BridgeServer, {{TransportKind::BridgeServer}});
        return {.saved_usb = none,
                .probes = (brand == Saga ? bridge : Probes()) + lan + Com(0x4348, 0x5537) + stm_printer +
                          Note(L"Trying FTDI..") + Note(L"Could not find device"),
                .logs_start = true};
    }
    case CutOk:
    case Gazelle: return {none, lan + Quiet(Printers(0x4348, {0x5584}))};
    case Dgi:
    case EastSign:
    case VicSign: return {serial, lan + OnUsb(ftdi_port) + OnSerial(ftdi_port) + nothing_found};
    case Emalto: return {TransportKind::Cp210x, lan + OnUsb(Each(TransportKind::Cp210x, 0x10C4, {0xEA60}))};
    case FlyCut:
        return {serial, For({fly_cut::MC}, Quiet(Printers(0x4348, {0x5584}))) + ftdi_port +
                            For({fly_cut::MC}, Quiet(stm_printer)) + usual_printers + cdc + ftdi_chip + lan};
    case FocusBinding: return {serial, ftdi_port + board_printers + cdc + ftdi_chip + lan};
    case Foison:
    case FoisonPrinter:
    case Koala:
        return {.saved_usb = serial,
                .probes = lan + OnUsb(Each(TransportKind::Ch375, 0x4348, {0x5537}) + ftdi) + paired +
                          On(ConnectionKind::Tcp,
                             {{.transport = TransportKind::Tcp, .text = L"192.168.4.1", .tcp_port = 80}}) +
                          On(ConnectionKind::BluetoothLe, Quiet(Named(TransportKind::BluetoothLe, L"CUTTER BLE"))) +
                          Note(L"No Cutter Found"),
                .logs_start = true,
                .keeps_log_of_failure = true};
    case Gcc: return {serial, lan + GccPrinters() + nothing_found};
    case GccICraft:
        return {serial, lan + On(ConnectionKind::AirPrint, {{TransportKind::AirPrint}}) +
                            Quiet(Printers(0x0F0B, {0x8019, 0x8101}))};
    case Gerber: return {serial, lan + roland_printers + parallel_cables + Note(L"no printer devices found")};
    case Goldcut: {
        const Probes printers = Quiet(Printers(0x5447, {0x2009})) + board_printers;
        return {serial, lan + On(ConnectionKind::Printer, printers) + ftdi_port + printers};
    }
    case Graphtec: return {serial, lan + GraphtecPrinters() + nothing_found};
    case HefeiKaxing: return {none, ftdi_chip + stm_port + stm_printer};
    case Ioline:
    case Kasa:
    case Marsh:
        return {serial,
                lan + OnUsb(For({ioline::Studio}, board_printers) + ftdi) + OnSerial(ftdi_port) + nothing_found};
    case Jinka: {
        const Probes printers =
            Quiet(ch340_printer + stm_printer + Printers(0x0F0B, {0x002F, 0x0030})) + board_printers;
        return {serial, lan + On(ConnectionKind::Printer, printers) + ftdi_port + printers + nothing_found};
    }
    case KnkForce: return {none, lan + ftdi_chip};
    case MasterVinylCutter: return {serial, lan + Com(0x1CBE, 0x0002) + ftdi_port};
    case MyCut: return {serial, ftdi_port + Com(0x0403, 0x5740) + Quiet(Printers(0x0483, {0x5448})) + lan};
    case Pazzles: return {serial, lan + OnUsb(ftdi_chip)};
    case PazzlesMighty: return {serial, lan + OnUsb(ftdi_chip + ch341_port) + OnSerial(ftdi_chip)};
    case PazzlesVue: return {serial, lan + OnUsb(Each(TransportKind::Usb, 0x04D8, {0xF59A}))};
    case PixMax:
        return {serial, lan + OnUsb(ftdi_port + Quiet(Printers(0x7447, {0x5419})) + ftdi_chip) + OnSerial(ftdi_port) +
                            nothing_found};
    case Ramtin: return {serial, lan + ftdi_port};
    case Rheinstern: return {serial, ftdi_port};
    case Roland:
        return {serial, lan + roland_printers + Printers(0x0B75, {0x02BF}) + parallel_cables +
                            Note(L"no printer devices found")};
    case Silhouette: return {none, lan + SilhouettePrinters() + nothing_found};
    case SilhouetteCameo3: return {none, lan + OnBluetooth(L"CAMEO3") + paired + Graphtecs({0x112F})};
    case SilhouetteCameo4: return {none, lan + OnBluetooth(L"CAMEO4") + paired + Graphtecs({0x1137, 0x1138, 0x1139})};
    case SilhouetteCurio: return {none, lan + Quiet(Graphtecs({0x112C, 0x112F}))};
    case SilhouettePortrait2: return {none, lan + OnBluetooth(L"PORTRAIT") + paired + Graphtecs({0x1132})};
    case SilhouettePortrait3: return {none, lan + OnBluetooth(L"PORTRAIT") + paired + Graphtecs({0x113A})};
    case SilverBullet:
        return {serial, lan + OnUsb(For({silver_bullet::PlatinumPro}, stm_printer + stm_port) + ftdi + ch341_port) +
                            paired + nothing_found};
    case SkyCut: return {none, ftdi_chip + stm_printer};
    case Summa:
        return {serial, lan + OnUsb(Probes{{TransportKind::SummaUsb}} + Printers(0x03F0, {0x3817}) +
                                    Printers(0x099F, {0x0100}) + Each(TransportKind::Usb, 0x099F, {0x0100}))};
    case USCutter: {
        using enum uscutter::Model;
        const Probes printers =
            Quiet(For({Titan, Titan2, Titan3, Titan3SE}, stm_printer) + For({SC2}, Printers(0x0483, {0x5740})) +
                  For({ZenCut}, Printers(0x0F0B, {0x002F, 0x0030})) +
                  For({MH, SC2, Titan, Titan2, Titan3, Titan3SE, ZenCut}, board_printers));
        return {serial, lan + OnUsb(printers + For({LaserPoint3, SC2}, stm_port) + For({TC}, cdc) + ftdi) +
                            OnSerial(For({SC2}, stm_port) + ftdi_port) + nothing_found};
    }
    case VinylExpress:
        return {none, lan +
                          Quiet(Graphtecs({0x1112, 0x1111, 0x1113, 0x111E, 0x1128}) + Printers(0x067B, {0x2305}) +
                                Printers(0x03F0, {0x3817})) +
                          ftdi + nothing_found};
    }
    return {none, {}};
}
