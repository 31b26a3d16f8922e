// The machine's end of a real connection: a pseudo terminal, or a TCP socket on loopback.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <fcntl.h>
#include <netinet/in.h>
#include <poll.h>
#include <string>
#include <string_view>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

class FarEnd {
public:
    static constexpr int patience = 60'000; // milliseconds; only a failing test waits so long

    FarEnd() = default;
    virtual ~FarEnd() { FarEnd::Unplug(); }
    FarEnd(const FarEnd&) = delete;
    FarEnd& operator=(const FarEnd&) = delete;

    // Waits for something; empty when the program has closed its end.
    std::string Take(size_t most, int milliseconds = patience)
    {
        std::string bytes(most, '\0');
        const ssize_t count = Await(Connection(), milliseconds) ? read(descriptor_, bytes.data(), most) : 0;
        bytes.resize(count > 0 ? static_cast<size_t>(count) : 0);
        return bytes;
    }
    std::string TakeAll(size_t at_a_time = 4096)
    {
        std::string all;
        for (std::string more; !(more = Take(at_a_time)).empty();)
            all += more;
        return all;
    }
    size_t CountWaitingBytes()
    {
        int count = 0;
        ioctl(Connection(), FIONREAD, &count);
        return static_cast<size_t>(count);
    }
    bool Send(std::string_view bytes)
    {
        return write(Connection(), bytes.data(), bytes.size()) == static_cast<ssize_t>(bytes.size());
    }
    void Unplug()
    {
        if (descriptor_ >= 0)
            close(descriptor_);
        descriptor_ = -1;
    }

protected:
    virtual int Connection() { return descriptor_; }
    static bool Await(int descriptor, int milliseconds = patience)
    {
        pollfd request = {descriptor, POLLIN, 0};
        return poll(&request, 1, milliseconds) > 0;
    }

    int descriptor_ = -1;
};

class PseudoTerminal : public FarEnd {
public:
    PseudoTerminal()
    {
        descriptor_ = posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC);
        char name[64] = {};
        if (grantpt(descriptor_) == 0 && unlockpt(descriptor_) == 0)
            ptsname_r(descriptor_, name, sizeof name);
        device = name;
    }
    int GetDescriptor() const { return descriptor_; }

    std::string device; // what the program opens
};

// Takes the connections that come, one after the other.
class LoopbackSocket : public FarEnd {
public:
    // Any free port; for a machine that has a fixed one, a loopback address that nobody else uses.
    explicit LoopbackSocket(uint32_t host = INADDR_LOOPBACK, uint16_t fixed_port = 0)
        : listener_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0))
    {
        const int machine_buffer = 4096;
        setsockopt(listener_, SOL_SOCKET, SO_RCVBUF, &machine_buffer, sizeof machine_buffer);
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(host);
        address.sin_port = htons(fixed_port);
        socklen_t size = sizeof address;
        auto* any = reinterpret_cast<sockaddr*>(&address);
        if (bind(listener_, any, size) == 0 && listen(listener_, 4) == 0 && getsockname(listener_, any, &size) == 0)
            port = ntohs(address.sin_port);
    }
    ~LoopbackSocket() override { close(listener_); }

    uint16_t port = 0;

private:
    int Connection() override
    {
        if (descriptor_ < 0 && Await(listener_))
            descriptor_ = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC);
        return descriptor_;
    }

    int listener_;
};
