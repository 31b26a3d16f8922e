// A machine at the end of a driver's connection: it records each write, can be slow or fail, and answers from a script.
#pragma once

#include "cutting/catalogue/cutter_brand.h"
#include "devices/connections/connection.h"
#include "devices/device.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <deque>
#include <functional>
#include <string>
#include <vector>

struct RecordingMachine {
    RecordingMachine() = default;
    RecordingMachine(const RecordingMachine&) = delete;
    ~RecordingMachine()
    {
        if (intercepted_ == this)
            SetDeviceFactory(intercepted_key_, usual_factory_);
    }

    // It must outlive the drivers.
    void Attach(CVX_VornDevice& device);
    void Intercept(const CVX_VornCutter& cutter) // every driver that the brand makes
    {
        intercepted_ = this;
        intercepted_key_ = cutter.brand.key;
        usual_factory_ = GetDeviceFactory(cutter);
        SetDeviceFactory(intercepted_key_, [](CVX_VornCutter& for_cutter) {
            std::unique_ptr<CVX_VornDevice> device = usual_factory_(for_cutter);
            intercepted_->Attach(*device);
            return device;
        });
    }

    void Forget()
    {
        bytes.clear();
        writes.clear();
        times.clear();
    }

    // How it behaves
    bool is_there = true, opens = true;
    TransportKind kind = TransportKind::Serial;
    size_t takes_at_once = SIZE_MAX;                // 0: it is busy
    size_t unplugged_after = SIZE_MAX;              // bytes
    std::deque<std::string> replies;                // one for each read
    std::function<void(std::string_view)> on_write; // with what it took, which may be nothing; may add replies

    // What happened
    std::string bytes;
    std::vector<std::string> writes; // of which it took something
    std::vector<uint64_t> times;     // of those
    bool is_open = false;
    int finished_jobs = 0;

private:
    static inline RecordingMachine* intercepted_ = nullptr;
    static inline std::wstring intercepted_key_;
    static inline DeviceFactory usual_factory_ = nullptr;
};

class RecordingConnection : public DeviceConnection {
public:
    RecordingConnection(RecordingMachine& machine, SearchBrand of_brand) : DeviceConnection(of_brand), machine_(machine)
    {
    }

    bool FindDevice(CVX_VornCutter*) override { return found_ = machine_.is_there; }
    bool OpenPort(const CVX_DevicePortSettings&) override { return machine_.is_open = found_ && machine_.opens; }
    bool CloseDevice() override
    {
        found_ = machine_.is_open = false;
        return true;
    }
    TransportKind GetTransportKind() const override { return found_ ? machine_.kind : TransportKind::None; }

    bool Write(std::string_view bytes, size_t& written) override
    {
        written = 0;
        if (!IsPlugged())
            return false;
        written = std::min({bytes.size(), machine_.takes_at_once, machine_.unplugged_after - machine_.bytes.size()});
        if (written) {
            machine_.bytes += machine_.writes.emplace_back(bytes.substr(0, written));
            machine_.times.push_back(GetTickCount64());
        }
        if (machine_.on_write)
            machine_.on_write(bytes.substr(0, written));
        return true;
    }
    bool Read(std::span<char> buffer, size_t& read) override
    {
        read = 0;
        if (!machine_.replies.empty()) {
            std::string& reply = machine_.replies.front();
            read = reply.copy(buffer.data(), buffer.size());
            if (reply.erase(0, read).empty())
                machine_.replies.pop_front();
        }
        return IsPlugged();
    }
    bool Drain(size_t& waiting) override
    {
        waiting = 0;
        return true;
    }
    bool FinishJob(const CancelCheck&) override { return ++machine_.finished_jobs; }
    bool ApplyPortSettings(const CVX_DevicePortSettings&) override { return true; }

private:
    bool IsPlugged() const { return machine_.is_open && machine_.bytes.size() < machine_.unplugged_after; }

    RecordingMachine& machine_;
    bool found_ = false;
};

inline void RecordingMachine::Attach(CVX_VornDevice& device)
{
    device.SetConnection(std::make_unique<RecordingConnection>(*this, device.GetConnection().brand));
}
