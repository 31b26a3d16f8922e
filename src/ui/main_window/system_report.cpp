#include "ui/main_window/system_report.h"

#include "cutting/catalogue/cutter.h"
#include "document/project/project.h"
#include "foundation/settings/preferences.h"
#include "foundation/system_info.h"
#include "foundation/user_folders.h"
#include "foundation/version.h"
#include "platform/ports/printer_queues.h"
#include "platform/ports/serial.h"
#include "platform/ports/usb.h"
#include "platform/system/files.h"
#include "platform/system/system.h"
#include "platform/system/text.h"
#include "ui/toolkit/dialog.h"

#include <sstream>

namespace {

struct Report {
    template<class... Arguments>
    void Line(std::wstring_view format, const Arguments&... arguments)
    {
        text += ToUtf8(Format(format, arguments...)) + '\n';
    }
    void Section(std::wstring_view name) { Line(L"\n[%s]", name); }

    std::string text;
};

void WriteSystemInfoSystem(Report& report, const CVX_Window& main_window)
{
    const CVX_SystemInfo system;
    report.Section(L"SYSTEM");
    report.Line(L"System: %s; %d;%d", TrimWhitespace(GetWindowsVersionName().c_str()), GetWindowsMajorVersion(),
                GetWindowsMinorVersion());
    report.Line(L"32b\nVORN_64\nHW: %f Ghz", GetCpuSpeedMHz() / 1000.0);
    report.Line(L"CPU: %d\nProcessors: %d", system.processor_architecture, system.processor_count);

    const MemoryStatus memory = GetMemoryStatus();
    const auto write = [&](std::wstring_view kind, uint64_t total, uint64_t available) {
        report.Line(L"%s Total: %d MB\n%s Avail: %d MB", kind, static_cast<int>(total >> 20), kind,
                    static_cast<int>(available >> 20));
    };
    report.Section(L"MEMORY");
    write(L"Physical", memory.total, memory.available);
    write(L"Virtual", memory.total + memory.swap_total, memory.available + memory.swap_available);
    write(L"Page", memory.swap_total, memory.swap_available);
    report.Line(L"Load: %d", memory.total ? static_cast<int>(100 - memory.available * 100 / memory.total) : 0);
    report.Line(L"Temp: %s", GetTempFilePath(L"vorntemp", true).GetFolder());

    report.Section(L"HOST");
    std::istringstream hosts(ReadWholeFile(L"/etc/hosts", 1 << 20).value_or(""));
    for (std::string line; std::getline(hosts, line);) {
        if (!line.starts_with('#'))
            report.text += line + '\n';
    }

    const std::vector<MONITORINFO> monitors = ListMonitors();
    CVX_Rect all;
    for (const MONITORINFO& monitor : monitors) {
        const CVX_Rect& area = monitor.rcMonitor;
        all = {std::min(all.left, area.left), std::min(all.top, area.top), std::max(all.right, area.right),
               std::max(all.bottom, area.bottom)};
    }
    const CVX_Rect work = main_window.GetWorkArea();
    const int resolution = static_cast<int>(96 * GetScreenScale());
    report.Section(L"SCREEN");
    report.Line(L"Screen Count: %d, (%d, %d)", static_cast<int>(monitors.size()), all.Width(), all.Height());
    report.Line(L"Screen: (%d, %d), (%d, %d)", work.left, work.top, work.right, work.bottom);
    report.Line(L"Screen Device: %d, (%d, %d)", 32, resolution, resolution); // windows are drawn with 32 bits

    constexpr double gigabyte = 1 << 30;
    const std::vector<Volume> volumes = ListVolumes();
    report.Section(L"DRIVE");
    report.Line(L"Total volumes: %d", static_cast<int>(volumes.size()));
    int index = 0;
    for (const Volume& volume : volumes) {
        report.Line(L"%d: %s; (%f, %f), %s", index++, volume.folder, static_cast<double>(volume.free) / gigabyte,
                    static_cast<double>(volume.total) / gigabyte, volume.device);
    }
}

void WriteSystemInfoPrefs(Report& report, const CVX_VornProject* project)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    const MatUnits units = project ? project->mat_units : preferences.last_mat_units;
    report.Section(L"PREFS");
    report.Line(L"units: %s", units == MatUnits::Millimeters ? L"mm" : units == MatUnits::Centimeters ? L"cm" : L"in");
    for (const auto& [name, place] : {std::pair(L"work", preferences.main_window), {L"lib", preferences.shapes_window}})
        report.Line(L"%s: %d,%d, %dx%d", name, place.left, place.top, place.Width(), place.Height());
    report.Line(L"outline: %d\nwork alpha: %d", preferences.outlines_only, preferences.workspace_alpha_fill);
    report.Line(L"ratio: %d", preferences.keep_proportions_by_default);
    report.Line(L"ratio transform: %d", preferences.keep_proportions_free_transform);
    report.Line(L"cut color: %s", preferences.cutcolor_j ? L"sep" : L"single");
    report.Line(L"cut color: %s", preferences.cutcolor_c == CutColor::Fill ? L"fill" : L"stroke");
    report.Line(L"material preset: %d", preferences.cutmpreset);
    report.Line(L"cut material: %s", preferences.cutmpreset_j ? L"sep" : L"single");
    report.Line(L"tiles: %d", preferences.cuttiles);

    report.Section(L"DATA");
    const CVX_VornCutter* cutter = GetCurrentCutter();
    if (!cutter)
        return report.Line(L"CUTTER: NA");
    report.Line(L"CUTTER: %s, %s", cutter->GetBrandName(), cutter->GetModelName());
    constexpr const wchar_t* connections[] = {
        L"USB",      L"Serial", L"BT",   L"Parallel", L"Printer",         L"Local",
        L"AirPrint", L"TCPIP",  L"BTLE", nullptr,     L"SAGA ARMS Server"};
    CVX_VornCutterSettings& settings = cutter->GetSettings();
    if (const auto kind = static_cast<size_t>(settings.connection);
        kind < std::size(connections) && connections[kind]) {
        const CVX_DevicePort& port = settings.GetPortForConnection();
        report.Line(L"%s: %d; %s; %s", connections[kind], port.number, port.path, port.name);
    }
    if (project) {
        report.Line(L"MAT: %f x %f, %s", project->GetMatHeight(), project->GetMatWidth(),
                    project->mat_orientation == MatOrientation::Vertical ? L"V" : L"H");
    }
}

// The chips are not opened: that would take them from the system's serial driver, and perhaps from a job.
void WriteSystemInfoFtdi(Report& report, const std::vector<UsbDeviceInfo>& devices)
{
    report.Section(L"FTDI");
    report.Line(L"Lib Version: %x, %d", GetFtdiLibraryVersion(), GetFtdiLibraryVersion());
    int found = 0;
    for (const UsbDeviceInfo& device : devices) {
        if (device.vendor != 0x0403 || device.product != 0x6001)
            continue;
        report.Line(L"Device: %d\n\tDescription: %s\n\tSerial: %s", found++, device.description, device.serial_number);
        report.Line(L"\tID: %x\n\tLocID: %s", device.vendor << 16 | device.product, device.path);
    }
    report.Line(L"Devices Found: %d", found);
}

void WriteSystemInfoCom(Report& report)
{
    report.Section(L"COM");
    const std::vector<SerialPortInfo> ports = GetSerialPorts().List();
    if (ports.empty())
        report.Line(L"no ports");
    for (const SerialPortInfo& port : ports) {
        report.Line(L"Port %d: %s", port.number, FromUtf8(port.device));
        report.Line(L"Device id: %d: %s", port.number, port.instance_id.empty() ? L"unknown" : port.instance_id);
        report.Line(L"Device %d: %s", port.number, port.description.empty() ? L"unamed" : port.description);
    }
}

void WriteSystemInfoUsbPrint(Report& report, const std::vector<UsbDeviceInfo>& devices)
{
    report.Section(L"USBPRINT");
    for (const PrinterQueueInfo& printer : GetPrinterQueues().List())
        report.Line(L"%s ; %s", printer.name.empty() ? L"?" : printer.name, printer.port.empty() ? L"?" : printer.port);
    report.Line(L"----------------------");
    for (const UsbDeviceInfo& device : devices) {
        if (device.printer)
            report.Line(L"%s", device.path);
    }
}

} // namespace

std::string MakeSystemReport(const CVX_Window& main_window, const CVX_VornProject* project)
{
    const std::vector<UsbDeviceInfo> usb_devices = GetUsbDevices().List();
    Report report;
    report.Line(L"PLENAR: %d;%d", program_version_major, program_version_minor);
    report.Line(L"[App]: %s\n[Desktop] %s", GetAppFolder().GetPath(), GetDesktopFolder().GetPath());
    WriteSystemInfoSystem(report, main_window);
    WriteSystemInfoPrefs(report, project);
    WriteSystemInfoFtdi(report, usb_devices);
    WriteSystemInfoCom(report);
    WriteSystemInfoUsbPrint(report, usb_devices);
    return report.text;
}
