// The one object through which a driver's bytes reach its machine. A connection makes it, lets it search or hands it a
// saved port, and opens it.
#pragma once

#include "cutting/catalogue/device_port.h"
#include "devices/connections/connection.h"
#include "foundation/log_file.h"
#include "platform/ports/channel.h"

// Failures are false results and lines in the log; nothing is shown. Write, Read, Drain and FinishJob keep the promises
// of the connection.
class Transport {
public:
    virtual ~Transport() = default;

    virtual TransportKind GetKind() const = 0;

    // By USB ids or, for Bluetooth, by a part of the name. Sets the port.
    virtual bool Find(uint16_t vendor, uint16_t product, std::wstring_view text);
    void SetDevicePort(const CVX_DevicePort& port) { port_.Assign(port); }
    void SetLog(CVX_LogFile* log) { log_ = log; }

    virtual bool Open(const CVX_DevicePortSettings& settings) = 0;
    const AccessAdvice& GetAdvice() const { return advice_; } // when Open failed for want of a right
    virtual bool SetSettings(const CVX_DevicePortSettings& settings);
    bool SetTimeouts(const CVX_DevicePortSettings& settings);
    virtual bool Close();

    virtual bool Write(std::string_view bytes, size_t& written);
    virtual bool Read(std::span<char> buffer, size_t& read);
    virtual bool Drain(size_t& waiting);
    virtual bool FinishJob(const CancelCheck&) { return true; }
    virtual bool DropUnsent() { return false; }

protected:
    // Keeps what was opened. Else the log is told what the user lacks, if it is a right, and error_ is set.
    template<class Kind>
    bool Keep(Opened<Kind> opened)
    {
        channel_ = std::move(opened.channel);
        error_ = opened.error;
        advice_ = opened.advice;
        if (!advice_.text.empty())
            Log(advice_.text, advice_.device, advice_.group);
        return channel_ != nullptr;
    }
    void LogFailedOpening(const std::wstring& name) const;

    template<class... Arguments>
    void Log(std::string_view format, const Arguments&... arguments) const
    {
        if (log_)
            log_->Write(format, arguments...);
    }

    CVX_DevicePort port_;
    CVX_DevicePortSettings settings_;
    CVX_LogFile* log_ = nullptr;
    std::unique_ptr<Channel> channel_; // while it is open
    AccessAdvice advice_;
    int error_ = 0; // the system's number for the last failure
};

// Searches compare in these cases; letters beyond ASCII stay.
std::wstring ToAsciiLower(std::wstring text);
std::wstring ToAsciiUpper(std::wstring text);
