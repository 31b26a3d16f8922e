/*
 * Sends raw bytes to a local CUPS queue as if it were a channel. Open looks the name up in List
 * and gives the queue a connection to the spooler of its own; StartDocument, the Writes and
 * EndDocument then have to follow in that order. `job_` is nonzero from the creation of a job
 * until it is ended or cancelled, and tells the destructor whether there is one to cancel.
 */
#include "platform/ports/printer_queues.h"

#include "platform/system/text.h"

#include <algorithm>
#include <cerrno>
#include <cups/cups.h>

namespace {

using Connection = std::unique_ptr<http_t, decltype([](http_t* connection) { httpClose(connection); })>;

Connection ConnectToSpooler()
{
    constexpr int patience = 5000; // milliseconds
    return Connection(
        httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, patience, nullptr));
}

// Has to follow the failed call directly, as CUPS keeps only the last status. What has no entry
// here becomes EIO, so the result is never 0.
int LastError()
{
    switch (cupsLastError()) {
    case IPP_STATUS_ERROR_FORBIDDEN:
    case IPP_STATUS_ERROR_NOT_AUTHENTICATED:
    case IPP_STATUS_ERROR_NOT_AUTHORIZED: return EACCES;
    case IPP_STATUS_ERROR_NOT_FOUND: return ENOENT;
    case IPP_STATUS_ERROR_NOT_ACCEPTING_JOBS: return EBUSY;
    default: return EIO;
    }
}

class RealQueue : public PrinterQueue {
public:
    RealQueue(Connection spooler, std::string name) : spooler_(std::move(spooler)), name_(std::move(name)) {}
    ~RealQueue() override { CancelJob(); }

    int StartDocument(const std::string& name) override
    {
        CancelJob();
        job_ = cupsCreateJob(spooler_.get(), name_.c_str(), name.c_str(), 0, nullptr);
        // If only this step fails, `job_` stays set, and the next StartDocument or the destructor
        // cancels the empty job.
        if (job_ && cupsStartDocument(spooler_.get(), name_.c_str(), job_, name.c_str(), CUPS_FORMAT_RAW, true) ==
                        HTTP_STATUS_CONTINUE)
            return 0;
        return LastError();
    }

    Transfer Write(std::string_view bytes) override
    {
        if (bytes.empty()) // would end the document
            return {};
        if (!job_ || cupsWriteRequestData(spooler_.get(), bytes.data(), bytes.size()) != HTTP_STATUS_CONTINUE)
            return {0, EIO};
        return {bytes.size()};
    }

    Transfer Read(std::span<char>) override { return {0, ENOTSUP}; } // only the spooler hears the machine

    int EndDocument() override
    {
        // Statuses up to IPP_STATUS_OK_CONFLICTING are successes. After a failure `job_` is kept,
        // so that the job gets cancelled.
        if (!job_ || cupsFinishDocument(spooler_.get(), name_.c_str()) > IPP_STATUS_OK_CONFLICTING)
            return LastError();
        // From here on the destructor must not cancel what is to be printed.
        job_ = 0;
        return 0;
    }

private:
    void CancelJob()
    {
        // The own connection may be in the middle of the document.
        if (const Connection other = job_ ? ConnectToSpooler() : nullptr)
            cupsCancelJob2(other.get(), name_.c_str(), job_, false);
        job_ = 0;
    }

    Connection spooler_;
    std::string name_;
    int job_ = 0;
};

class RealPrinterQueues : public PrinterQueues {
public:
    std::vector<PrinterQueueInfo> List() override
    {
        // CUPS hands `queues` back as the first argument. An instance is only another set of
        // options for the same queue, and is left out. Returning 1 continues the search.
        const auto add = [](void* list, unsigned, cups_dest_t* queue) {
            const char* port = cupsGetOption("device-uri", queue->num_options, queue->options);
            if (!queue->instance)
                static_cast<std::vector<PrinterQueueInfo>*>(list)->push_back(
                    {FromUtf8(queue->name), FromUtf8(port ? port : "")});
            return 1;
        };
        constexpr int patience = 1000; // milliseconds
        std::vector<PrinterQueueInfo> queues;
        // Type and mask together leave out printers that were merely discovered on the network.
        cupsEnumDests(CUPS_DEST_FLAGS_NONE, patience, nullptr, CUPS_PRINTER_LOCAL, CUPS_PRINTER_DISCOVERED, add,
                      &queues);
        return queues;
    }

    Opened<PrinterQueue> Open(const std::wstring& name) override
    {
        // Connecting doesn't involve the name, so an unknown queue would not show until
        // StartDocument.
        if (std::ranges::count(List(), name, &PrinterQueueInfo::name) == 0)
            return {nullptr, ENOENT};
        Connection spooler = ConnectToSpooler();
        if (!spooler)
            return {nullptr, ECONNREFUSED};
        return {std::make_unique<RealQueue>(std::move(spooler), ToUtf8(name))};
    }
};

} // namespace

PrinterQueues& GetPrinterQueues()
{
    static RealPrinterQueues real;
    return printer_queues_stand_in ? *printer_queues_stand_in : real;
}
