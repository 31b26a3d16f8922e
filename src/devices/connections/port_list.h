// The ports that the user can choose from.
#pragma once

#include "cutting/catalogue/device_port.h"

#include <vector>

// Printers are told apart by their names and network ports by their paths: their numbers change as others come and go.
class DevicePortList : public std::vector<CVX_DevicePort> {
public:
    void Clear() { clear(); }
    void AddUnique(const CVX_DevicePort& port);
    const CVX_DevicePort* Find(const CVX_DevicePort& port, int32_t* position = nullptr) const; // counted from 1
};

void AddNumberedPorts(DevicePortList& list, ConnectionKind kind); // 1 to 99, without names
void FillComPortNames(DevicePortList& list);                      // the n-th entry gets the description of port n
bool AddLocalPrinters(DevicePortList& list);                      // false when there are none
