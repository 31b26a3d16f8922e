#include "devices/connections/port_list.h"

#include "platform/ports/printer_queues.h"
#include "platform/ports/serial.h"

#include <algorithm>

void DevicePortList::AddUnique(const CVX_DevicePort& port)
{
    if (!Find(port))
        push_back(port);
}

const CVX_DevicePort* DevicePortList::Find(const CVX_DevicePort& port, int32_t* position) const
{
    const auto found = std::find_if(begin(), end(), [&](const CVX_DevicePort& entry) {
        if (entry.kind != port.kind)
            return false;
        switch (port.kind) {
        case ConnectionKind::Printer: return entry.name == port.name;
        case ConnectionKind::LocalNetwork:
        case ConnectionKind::AirPrint:
        case ConnectionKind::Tcp: return entry.path == port.path;
        default: return entry.number == port.number;
        }
    });
    if (found == end())
        return nullptr;
    if (position)
        *position = static_cast<int32_t>(found - begin()) + 1;
    return &*found;
}

void AddNumberedPorts(DevicePortList& list, ConnectionKind kind)
{
    for (int32_t number = 1; number <= highest_port_number; number++)
        list.AddUnique({kind, number, {}, {}});
}

void FillComPortNames(DevicePortList& list)
{
    for (const SerialPortInfo& port : GetSerialPorts().List()) {
        if (port.number > 0 && static_cast<size_t>(port.number) <= list.size())
            list[port.number - 1].name = port.description;
    }
}

bool AddLocalPrinters(DevicePortList& list)
{
    int32_t number = 0;
    for (const PrinterQueueInfo& printer : GetPrinterQueues().List())
        list.AddUnique({ConnectionKind::Printer, ++number, {}, printer.name});
    return number > 0;
}
