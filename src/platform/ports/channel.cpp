/*
 * Moves bytes over non-blocking file descriptors within time limits, so that a silent device costs
 * the caller a bounded wait. Timeouts turns the size of a transfer into milliseconds, Patience
 * counts them down, and the loops of DescriptorChannel try, poll and try again until bytes move,
 * an error comes or the time is up. Subclasses change how bytes go out through WriteSome, which
 * Write calls from its loop.
 */
#include "platform/ports/descriptor_channel.h"
#include "platform/system/clock.h"

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <grp.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

constexpr int retry_pause = 2; // milliseconds, where a device can't tell when it has room again

int64_t RealMilliseconds()
{
    using namespace std::chrono;
    return duration_cast<milliseconds>(steady_clock::now().time_since_epoch()).count();
}

// A sum of 0 or less means that the caller sets no limit, and `longest` applies: write = 0 gives a
// write 200 ms, read = 500 gives a read 500, and read = 5000 is cut to 2000.
uint32_t Limit(int32_t constant, int32_t per_byte, size_t size, uint32_t longest)
{
    const int64_t total = constant + per_byte * static_cast<int64_t>(size);
    return total > 0 ? static_cast<uint32_t>(std::min<int64_t>(total, longest)) : longest;
}

// Must come right after the system call whose errno it reads. EAGAIN and EINTR become a count of 0
// without an error, which makes the loops try again.
Transfer ResultOf(ssize_t count)
{
    if (count >= 0)
        return {static_cast<size_t>(count)};
    return {0, errno == EAGAIN || errno == EINTR ? 0 : errno};
}

} // namespace

uint32_t Timeouts::ForRead(size_t size) const
{
    return Limit(read, read_per_byte, size, Channel::longest_read);
}

uint32_t Timeouts::ForWrite(size_t size) const
{
    return Limit(write, write_per_byte, size, Channel::longest_write);
}

// With a stopped clock the real wait is a quarter, rounded up: 500 becomes 125, and 2 becomes 1.
Patience::Patience(uint32_t milliseconds)
    : milliseconds_(milliseconds), end_(RealMilliseconds() + (IsClockStopped() ? (milliseconds + 3) / 4 : milliseconds))
{
}

// Stops at 0 because poll takes a negative time as waiting without end.
int Patience::Left() const
{
    return static_cast<int>(std::max<int64_t>(end_ - RealMilliseconds(), 0));
}

// A call that finds the time up moves the clock by the full time, so a loop has to leave at the
// first true.
bool Patience::RunsOut() const
{
    if (Left() > 0)
        return false;
    AdvanceClock(milliseconds_);
    return true;
}

Descriptor::~Descriptor()
{
    if (number_ >= 0)
        close(number_);
}

Descriptor::Descriptor(Descriptor&& other) noexcept : number_(std::exchange(other.number_, -1)) {}

Descriptor& Descriptor::operator=(Descriptor&& other) noexcept
{
    // The old descriptor goes to `other` and is closed when that is destroyed.
    std::swap(number_, other.number_);
    return *this;
}

bool Descriptor::WaitFor(short events, int milliseconds) const
{
    pollfd request = {number_, events, 0};
    return poll(&request, 1, milliseconds) > 0;
}

Transfer DescriptorChannel::Write(std::string_view bytes)
{
    const Patience patience(timeouts.ForWrite(bytes.size()));
    size_t written = 0;
    while (written < bytes.size()) {
        const Transfer step = WriteSome(bytes.substr(written));
        written += step.count;
        if (step.error || written == bytes.size() || patience.RunsOut())
            return {written, step.error};
        // The descriptor can be ready while WriteSome takes nothing, as when a subclass holds
        // bytes back. The pause keeps the loop from spinning.
        if (descriptor_.WaitFor(POLLOUT, patience.Left()) && step.count == 0)
            poll(nullptr, 0, retry_pause);
    }
    return {written};
}

Transfer DescriptorChannel::WriteSome(std::string_view bytes)
{
    return ResultOf(write(descriptor_.Get(), bytes.data(), bytes.size()));
}

Transfer DescriptorChannel::Read(std::span<char> buffer)
{
    return ReadWithin(buffer, timeouts.ForRead(buffer.size()));
}

Transfer DescriptorChannel::ReadWithin(std::span<char> buffer, uint32_t milliseconds)
{
    // A read into no space returns 0, which would look as if the other end were gone.
    if (buffer.empty())
        return {};
    const Patience patience(milliseconds);
    do {
        if (!descriptor_.WaitFor(POLLIN, patience.Left()))
            continue;
        const ssize_t count = read(descriptor_.Get(), buffer.data(), buffer.size());
        if (count == 0)
            return {0, EPIPE}; // the other end is gone
        if (const Transfer result = ResultOf(count); result.count || result.error)
            return result;
        poll(nullptr, 0, retry_pause);
    } while (!patience.RunsOut());
    return {};
}

Transfer DescriptorChannel::WaitUntilSent()
{
    const Patience patience(longest_write);
    for (;;) {
        int waiting = 0;
        if (ioctl(descriptor_.Get(), TIOCOUTQ, &waiting) < 0)
            return {0, errno};
        if (waiting <= 0 || patience.RunsOut())
            return {static_cast<size_t>(std::max(waiting, 0))};
        // Without events, poll reports only errors and hang-ups, so this sleeps for 2 ms unless
        // the line breaks.
        if (descriptor_.WaitFor(0, retry_pause))
            return {static_cast<size_t>(waiting), EPIPE};
    }
}

SocketChannel::~SocketChannel()
{
    // Closing with unread replies would reset the connection, and the other end would drop what it has not used yet.
    shutdown(descriptor_.Get(), SHUT_WR);
    char unread[4096];
    for (int i = 0; i < 64 && recv(descriptor_.Get(), unread, sizeof unread, MSG_DONTWAIT) > 0; i++) {
    }
}

Transfer SocketChannel::WriteSome(std::string_view bytes)
{
    return ResultOf(send(descriptor_.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

int ConnectWithin(const Descriptor& socket, const void* address, size_t address_size, int milliseconds)
{
    if (connect(socket.Get(), static_cast<const sockaddr*>(address), static_cast<socklen_t>(address_size)) == 0)
        return 0;
    if (errno != EINPROGRESS && errno != EAGAIN)
        return errno;
    if (!socket.WaitFor(POLLOUT, milliseconds))
        return ETIMEDOUT;
    // Being writable means that the attempt is over, not that it succeeded. SO_ERROR holds the
    // outcome.
    int error = 0;
    socklen_t size = sizeof error;
    return getsockopt(socket.Get(), SOL_SOCKET, SO_ERROR, &error, &size) < 0 ? errno : error;
}

AccessAdvice AdviseOnAccess(const std::string& device, int error)
{
    if (error == EBUSY)
        return {"Another program is using the cutting machine's port. Please close that program, or choose another "
                "port."};
    struct stat status;
    if ((error != EACCES && error != EPERM) || stat(device.c_str(), &status) != 0)
        return {};
    group entry;
    group* found = nullptr;
    char texts[16384];
    // Joining the group helps only if it may write, and the group of root is not suggested.
    if (status.st_gid != 0 && (status.st_mode & S_IWGRP))
        getgrgid_r(status.st_gid, &entry, texts, sizeof texts, &found);
    if (found)
        return {"You have no right to use the port %s. Please add yourself to the group %s, and log in again.", device,
                found->gr_name};
    return {"You have no right to use the port %s. The udev rules that come with the installed program give it.",
            device};
}
