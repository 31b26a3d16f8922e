// A driver's way to its machine: finds where the machine is connected, and holds the one transport that leads there.
#pragma once

#include "cutting/catalogue/device_port.h"
#include "platform/ports/channel.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <string_view>

class CVX_LogFile;
class CVX_VornCutter;
class Transport;

// Whose machines a connection looks for. The searches are a table in brand_searches.cpp.
// clang-format off
enum class SearchBrand {
    AnaGraph, Apd, ArtSign, Asc365, Bascocut, BlackCat, Blacksail, Bridge, Calortrans, Copam, Cotek, CrocCut, CutOk,
    Dgi, Dika, EastSign, Emalto, FlyCut, FocusBinding, Foison, FoisonPrinter, Gazelle, Gcc, GccICraft, Gerber, Goldcut,
    Graphtec, HefeiKaxing, Ioline, Jinka, Kasa, KingCut, KnkForce, Koala, Marsh, MasterVinylCutter, MyCut, Pazzles,
    PazzlesMighty, PazzlesVue, PCut, PixMax, PlotterGeneric, Ramtin, Redsail, Refine, Rheinstern, Roland, Saga, Secabo,
    SignKey, SignMax, Silhouette, SilhouetteCameo3, SilhouetteCameo4, SilhouetteCurio, SilhouettePortrait2,
    SilhouettePortrait3, SilverBullet, SkyCut, Summa, Tenneth, USCutter, VicSign, VinylExpress,
    Last = VinylExpress
};
// clang-format on

enum class TransportKind {
    None,
    Cdc,
    UsbPrinter,
    RawPrinter, // a queue of the print system
    Serial,
    Bluetooth,
    BluetoothLe,
    Ch375,
    Ftdi,
    Cp210x,
    LocalNetwork,
    AirPrint,
    Tcp,
    Parallel,
    Usb,
    SummaUsb,
    BridgeServer,
};

inline constexpr uint16_t any_product = 0; // of a vendor, where printers are searched by their USB ids

using CancelCheck = std::function<bool()>;

// In this order: FindDevice, OpenPort, writes and reads, FinishJob, CloseDevice. For one thread at a time. No call
// waits long for a machine, so that its caller can look for a cancel request in between.
class DeviceConnection {
public:
    explicit DeviceConnection(SearchBrand brand);
    virtual ~DeviceConnection();
    DeviceConnection(const DeviceConnection&) = delete;
    DeviceConnection& operator=(const DeviceConnection&) = delete;

    // The port that is saved for the model's kind of connection, else the brand's search. Closes what was held.
    virtual bool FindDevice(CVX_VornCutter* cutter);
    virtual bool OpenPort(const CVX_DevicePortSettings& settings);
    virtual bool CloseDevice();

    // False when the connection has failed. A machine that is busy takes few bytes or none, which is no failure.
    virtual bool Write(std::string_view bytes, size_t& written);
    virtual bool Read(std::span<char> buffer, size_t& read); // none when the port's time-out has passed
    // Waits a moment for written bytes to leave this computer. Those that still wait at CloseDevice may be lost.
    virtual bool Drain(size_t& waiting);
    // Transports that collect a job hand it over now. False when that fails, or is cancelled.
    virtual bool FinishJob(const CancelCheck& is_cancelled = {});
    // Takes back what was collected for a print queue or server. True when the machine has had the job's first moves.
    bool DropUnsent();

    virtual bool ApplyPortSettings(const CVX_DevicePortSettings& settings); // to a printer queue; others ignore them
    virtual bool SetTimeouts(const CVX_DevicePortSettings& settings);       // false but on a CP210x chip

    virtual TransportKind GetTransportKind() const;
    bool IsConnected() const { return GetTransportKind() != TransportKind::None; }
    bool IsBluetooth() const { return GetTransportKind() == TransportKind::Bluetooth; }
    bool IsBluetoothLE() const { return GetTransportKind() == TransportKind::BluetoothLe; }
    bool IsLocalNetwork() const { return GetTransportKind() == TransportKind::LocalNetwork; }

    const SearchBrand brand;
    CVX_LogFile* log = nullptr; // the driver's; transports write to it too
    int32_t generation = 0;     // 1 or 2 once a CAMEO was found
    AccessAdvice access_advice; // when the port was refused for want of a right

private:
    std::unique_ptr<Transport> transport_;
};
