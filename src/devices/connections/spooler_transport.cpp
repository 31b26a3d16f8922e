#include "devices/connections/spooler_transport.h"

#include "platform/ports/printer_queues.h"

#include <utility>

bool CVX_VornDevice_GenericPrinterRaw::Open(const CVX_DevicePortSettings& settings)
{
    settings_ = settings;
    document_open_ = false;
    if (Keep(GetPrinterQueues().Open(port_.name)) && (settings.job_per_write || StartDocument()))
        return true;
    LogFailedOpening(port_.name);
    channel_.reset();
    return false;
}

bool CVX_VornDevice_GenericPrinterRaw::SetSettings(const CVX_DevicePortSettings& settings)
{
    const bool joins_writes = channel_ && settings_.job_per_write && !settings.job_per_write;
    settings_ = settings;
    return !joins_writes || StartDocument();
}

bool CVX_VornDevice_GenericPrinterRaw::Write(std::string_view bytes, size_t& written)
{
    written = 0;
    return channel_ && StartDocument() && CVX_VornDevice_GenericBase::Write(bytes, written) &&
           (!settings_.job_per_write || FinishJob());
}

bool CVX_VornDevice_GenericPrinterRaw::FinishJob(const CancelCheck&)
{
    if (!std::exchange(document_open_, false))
        return true;
    error_ = GetQueue().EndDocument();
    return !error_;
}

// The spooler passes a document on only when it is whole, and cancels one that is left open.
bool CVX_VornDevice_GenericPrinterRaw::DropUnsent()
{
    if (std::exchange(document_open_, false))
        channel_.reset();
    return false;
}

bool CVX_VornDevice_GenericPrinterRaw::Close()
{
    const bool finished = FinishJob();
    channel_.reset();
    return finished;
}

PrinterQueue& CVX_VornDevice_GenericPrinterRaw::GetQueue() const
{
    return static_cast<PrinterQueue&>(*channel_);
}

bool CVX_VornDevice_GenericPrinterRaw::StartDocument()
{
    if (!document_open_) {
        error_ = GetQueue().StartDocument("VORN");
        document_open_ = !error_;
    }
    return document_open_;
}
