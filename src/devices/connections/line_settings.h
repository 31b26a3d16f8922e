// The five ways in which a model's port settings become those of a line.
#pragma once

#include "cutting/catalogue/device_port.h"
#include "platform/ports/channel.h"

Timeouts TimeoutsOf(const CVX_DevicePortSettings& settings);

void ApplyToComPort(Channel& channel, const CVX_DevicePortSettings& settings); // of a USB interface chip
void ApplyToSerialPort(Channel& channel, const CVX_DevicePortSettings& settings);
void ApplyToBluetoothPort(Channel& channel, const CVX_DevicePortSettings& settings);
void ApplyToParallelPort(Channel& channel, const CVX_DevicePortSettings& settings);
void ApplyToUsbPrinter(Channel& channel, const CVX_DevicePortSettings& settings);
