/*
 * Passes a code and a few bytes to the window of another running program of the same user, through
 * Unix sockets in one folder. The listener binds a socket there, greets whoever connects with its
 * window's title, collects what comes until the connection closes and sends it to the window as
 * one message. SendCopyData tries the sockets in turn and writes to the first whose title fits.
 * Both ends check the peer's user before they send or read.
 */
#include "platform/ports/hand_over.h"

#include "platform/ports/descriptor_channel.h"
#include "platform/ports/sockets.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/text.h"
#include "platform/windows/window.h"

#include <cstring>
#include <filesystem>
#include <list>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

constexpr size_t longest_message = 1 << 16, most_senders = 16;

std::string SocketFolder() // empty unless it is this user's alone
{
    const char* run_time = std::getenv("XDG_RUNTIME_DIR");
    const std::wstring folder = (run_time && *run_time ? FromUtf8(run_time) : GetStateFolderPath()) + L"/orvelle";
    return CreatePrivateFolder(folder) ? NativePath(folder) : "";
}

// `use` is bind or connect.
Descriptor OpenSocket(const std::string& path, int (*use)(int, const sockaddr*, socklen_t))
{
    sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
    Descriptor opened(socket(AF_UNIX, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
    // The path must leave room for the zero that ends it, which the cleared address provides.
    if (path.size() >= sizeof address.sun_path)
        return Descriptor();
    path.copy(address.sun_path, path.size());
    return use(opened.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0 ? std::move(opened)
                                                                                               : Descriptor();
}

bool IsOwnUser(const Descriptor& connection)
{
    ucred peer = {};
    socklen_t size = sizeof peer;
    return getsockopt(connection.Get(), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 && peer.uid == getuid();
}

bool Send(const Descriptor& connection, std::string_view bytes)
{
    return send(connection.Get(), bytes.data(), bytes.size(), MSG_NOSIGNAL) == std::ssize(bytes);
}

// Programs that crashed have left theirs.
std::vector<std::string> ListSockets()
{
    // Connecting is the test: ECONNREFUSED means that nobody listens. An ordinary file refuses
    // too, hence the check for a socket before removing. A live listener sees the probe as a
    // sender without a message, which Receive throws away.
    std::vector<std::string> paths;
    std::error_code error;
    for (const auto& entry : std::filesystem::directory_iterator(SocketFolder(), error)) {
        if (OpenSocket(entry.path(), connect) || errno != ECONNREFUSED)
            paths.push_back(entry.path());
        else if (entry.is_socket(error))
            std::filesystem::remove(entry.path(), error);
    }
    return paths;
}

} // namespace

struct HandOverListener::State {
    struct Sender {
        Descriptor connection;
        std::unique_ptr<SocketWatch> watch{};
        std::string message{};
    };

    void Accept()
    {
        Descriptor connection(accept4(listener.Get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (!connection || !IsOwnUser(connection))
            return;
        Send(connection, ToUtf8(GetWindowTextW(window)) + '\n'); // who doesn't care for it may have gone already
        // The oldest sender makes way, so that connections which never finish can't keep out new
        // ones.
        if (senders.size() >= most_senders)
            senders.pop_front();
        // The watch holds on to this iterator, which a list keeps valid while other senders come
        // and go.
        const auto sender = senders.insert(senders.end(), {std::move(connection)});
        sender->watch = std::make_unique<SocketWatch>(sender->connection.Get(), [this, sender] { Receive(sender); });
    }

    void Receive(std::list<Sender>::iterator sender)
    {
        char bytes[4096];
        const ssize_t count = recv(sender->connection.Get(), bytes, sizeof bytes, 0);
        if (count < 0 && (errno == EAGAIN || errno == EINTR))
            return;
        if (count > 0 && sender->message.append(bytes, count).size() <= longest_message)
            return;
        // Erasing destroys the watch whose callback is running, so the message is moved out first
        // and `sender` is not used afterwards.
        const std::string message = std::move(sender->message);
        senders.erase(sender);
        uint32_t code = 0;
        if (message.size() < sizeof code || message.size() > longest_message)
            return;
        std::memcpy(&code, message.data(), sizeof code);
        // Of 9 bytes, four are the code and five are data. The pointer leads into `message`, so
        // the window must copy what it wants to keep.
        const COPYDATASTRUCT data{code, static_cast<UINT>(message.size() - sizeof code), message.data() + sizeof code};
        SendMessageW(window, WM_COPYDATA, 0, reinterpret_cast<LPARAM>(&data));
    }

    // Members are destroyed in reverse order, so the watches are gone before the descriptors they
    // watch are closed.
    HWND window = nullptr;
    std::string path;
    Descriptor listener;
    std::unique_ptr<SocketWatch> watch;
    std::list<Sender> senders;
};

HandOverListener::HandOverListener(HWND window, std::wstring_view name) : state_(std::make_unique<State>())
{
    const std::string folder = SocketFolder();
    if (folder.empty())
        return;
    // Called for its clean-up: bind would fail if a crashed program's socket still had this path.
    ListSockets();
    state_->window = window;
    state_->path = folder + '/' + ToUtf8(name);
    state_->listener = OpenSocket(state_->path, bind);
    if (state_->listener && listen(state_->listener.Get(), most_senders) == 0)
        state_->watch = std::make_unique<SocketWatch>(state_->listener.Get(), [this] { state_->Accept(); });
}

HandOverListener::~HandOverListener()
{
    // Set only if bind succeeded, so the socket of another program with the same name stays.
    if (state_->listener)
        unlink(state_->path.c_str());
}

bool SendCopyData(std::wstring_view title_start, uint32_t code, std::string_view data)
{
    constexpr int patience = 1000; // milliseconds
    for (const std::string& path : ListSockets()) {
        const Descriptor connection = OpenSocket(path, connect);
        pollfd answer = {connection.Get(), POLLIN, 0};
        if (!connection || !IsOwnUser(connection) || poll(&answer, 1, patience) != 1)
            continue;
        char title[1024];
        const ssize_t count = recv(connection.Get(), title, sizeof title, 0);
        // Closing the connection on return tells the listener that the message is complete. It
        // drops more than 65536 bytes, code included, which leaves 65532 for the data.
        if (count > 0 && std::string_view(title, count).starts_with(ToUtf8(title_start)))
            return Send(connection, std::string(reinterpret_cast<const char*>(&code), sizeof code).append(data));
    }
    return false;
}
