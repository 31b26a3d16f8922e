// Channels over the system's file descriptors. Nothing outside this folder includes this header.
#pragma once

#include "platform/ports/channel.h"

// Real time, which devices take whatever the program's clock says. A stopped clock moves on when the time runs out,
// and is not kept waiting as long.
class Patience {
public:
    explicit Patience(uint32_t milliseconds);
    int Left() const; // milliseconds
    bool RunsOut() const;

private:
    uint32_t milliseconds_;
    int64_t end_;
};

class Descriptor {
public:
    explicit Descriptor(int number = -1) : number_(number) {}
    ~Descriptor();
    Descriptor(Descriptor&& other) noexcept;
    Descriptor& operator=(Descriptor&& other) noexcept;

    int Get() const { return number_; }
    explicit operator bool() const { return number_ >= 0; }
    bool WaitFor(short events, int milliseconds) const; // of poll; true on a failure too

private:
    int number_;
};

// For a descriptor that never blocks.
class DescriptorChannel : public Channel {
public:
    explicit DescriptorChannel(Descriptor descriptor) : descriptor_(std::move(descriptor)) {}

    Transfer Write(std::string_view bytes) override;
    Transfer Read(std::span<char> buffer) override; // what is there as soon as there is something

protected:
    virtual Transfer WriteSome(std::string_view bytes); // without waiting
    Transfer ReadWithin(std::span<char> buffer, uint32_t milliseconds);
    Transfer WaitUntilSent(); // for terminals and TCP, which count what they hold

    Descriptor descriptor_;
};

// A failure to reach the other end is an error, never a signal.
class SocketChannel : public DescriptorChannel {
public:
    using DescriptorChannel::DescriptorChannel;
    ~SocketChannel() override;

protected:
    Transfer WriteSome(std::string_view bytes) override;
};

// 0 or the system's error number.
int ConnectWithin(const Descriptor& socket, const void* address, size_t address_size, int milliseconds);

// None unless the system's `error` says that the device is closed to this user.
AccessAdvice AdviseOnAccess(const std::string& device, int error);
