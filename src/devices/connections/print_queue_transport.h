// The transport over a queue of the print system, whose name is that of the port.
#pragma once

#include "devices/connections/transport.h"

class PrinterQueue;

// What is written is one print job, or each write is one (`job_per_write`).
class PrintQueueTransport : public Transport {
public:
    TransportKind GetKind() const override { return TransportKind::RawPrinter; }
    bool Open(const CVX_DevicePortSettings& settings) override;
    bool SetSettings(const CVX_DevicePortSettings& settings) override;
    bool Write(std::string_view bytes, size_t& written) override;
    bool FinishJob(const CancelCheck& = {}) override; // only now does the print system say whether it has the job
    bool DropUnsent() override;
    bool Close() override;

private:
    PrinterQueue& GetQueue() const;
    bool StartDocument();

    bool document_open_ = false;
};
