#include "devices/connections/print_queue_transport.h"

#include "platform/ports/printer_queues.h"

#include <utility>

bool PrintQueueTransport::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    document_open_ = false;
    if (Keep(GetPrinterQueues().Open(port_.name)) && (settings.job_per_write || StartDocument()))
        return true;
    LogFailedOpening(port_.name);
    channel_.reset();
    return false;
}

bool PrintQueueTransport::SetSettings(const CVX_DevicePortSettings& settings)
{
    const bool joins_writes = channel_ && settings_.job_per_write && !settings.job_per_write;
    settings_ = settings;
    return !joins_writes || StartDocument();
}

bool PrintQueueTransport::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    return channel_ && StartDocument() && Transport::Write(bytes, written) && (!settings_.job_per_write || FinishJob());
}

bool PrintQueueTransport::FinishJob(const CancelCheck&)
{
    if (!std::exchange(document_open_, false))
        return true;
    error_ = GetQueue().EndDocument();
    return !error_;
}

// The spooler passes a document on only when it is whole, and cancels one that is left open.
bool PrintQueueTransport::DropUnsent()
{
    if (std::exchange(document_open_, false))
        channel_.reset();
    return false;
}

bool PrintQueueTransport::Close()
{
    const bool finished = FinishJob();
    channel_.reset();
    return finished;
}

PrinterQueue& PrintQueueTransport::GetQueue() const
{
    return static_cast<PrinterQueue&>(*channel_);
}

bool PrintQueueTransport::StartDocument()
{
    if (!document_open_) {
        error_ = GetQueue().StartDocument("VORN");
        document_open_ = !error_;
    }
    return document_open_;
}
