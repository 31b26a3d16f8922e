// The queues of the print system, as a way to send a machine bytes that nothing may change.
#pragma once

#include "platform/ports/channel.h"

#include <vector>

struct PrinterQueueInfo {
    std::wstring name;
    std::wstring port = {}; // where its jobs go: "usb://..."
};

// Write is for the document that is started. One that is never ended is not printed.
class PrinterQueue : public Channel {
public:
    virtual int StartDocument(const std::string& name) = 0; // 0 or the system's error number
    virtual int EndDocument() = 0;
};

class PrinterQueues {
public:
    virtual ~PrinterQueues() = default;

    virtual std::vector<PrinterQueueInfo> List() = 0; // those of this computer
    virtual Opened<PrinterQueue> Open(const std::wstring& name) = 0;
};

PrinterQueues& GetPrinterQueues();
inline PrinterQueues* printer_queues_stand_in = nullptr; // of a test
