/*
 * Carries bytes over TCP as a client and as a small server, with non-blocking IPv4 sockets. The
 * server lives in the message loop, where a SocketWatch tells of new connections and of received
 * bytes: GLib sees the descriptor ready and posts a message to the watch's window, whose procedure
 * runs the handler and then arms the watch again. Server handlers answer with a standing, which
 * decides who is closed at once and who makes room for a newcomer. Handlers may destroy the object
 * that called them, so running calls hold the shared state.
 */
#include "platform/ports/sockets.h"

#include "platform/ports/descriptor_channel.h"
#include "platform/system/text.h"
#include "platform/windows/window.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cerrno>
#include <glib-unix.h>
#include <linux/sockios.h>
#include <map>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <utility>

namespace {

void SetOption(const Descriptor& socket, int level, int option, int value)
{
    setsockopt(socket.Get(), level, option, &value, sizeof value);
}

Descriptor MakeSocket()
{
    return Descriptor(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
}

class TcpChannel : public SocketChannel {
public:
    explicit TcpChannel(Descriptor socket) : SocketChannel(std::move(socket)) {}
    Transfer Drain() override { return WaitUntilSent(); }

private:
    // What the system holds can't be taken back on Cancel. A write of nothing still tells of a lost connection.
    Transfer WriteSome(std::string_view bytes) override
    {
        // Keeps about 256 bytes at most waiting in the system: with 200 unsent, up to 56 more are
        // handed over, and with 300 none. If the ioctl fails, unsent stays 0 and the full 256 are
        // allowed.
        constexpr int most_unsent = 256;
        int unsent = 0;
        ioctl(descriptor_.Get(), SIOCOUTQNSD, &unsent);
        return SocketChannel::WriteSome(bytes.substr(0, std::max(most_unsent - unsent, 0)));
    }
};

class RealNetwork : public Network {
public:
    Opened<> Connect(const std::wstring& host, int32_t port) override { return ConnectTcp(host, port); }
    std::unique_ptr<TcpServer> Listen(uint16_t port, TcpServer::Handlers handlers) override
    {
        return TcpServer::Listen(port, TcpServer::Reach::Everywhere, std::move(handlers));
    }
};

} // namespace

Network& GetNetwork()
{
    static RealNetwork real;
    return network_stand_in ? *network_stand_in : real;
}

Opened<> ConnectTcp(const std::wstring& host, int32_t port)
{
    constexpr int connect_time = 5000; // milliseconds

    addrinfo wanted = {};
    wanted.ai_family = AF_INET;
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    // Port 0, ports above 65535 and an empty host are refused before the lookup, and a failed
    // lookup gives the same error. Of the addresses found, the first is tried.
    if (host.empty() || port <= 0 || port > UINT16_MAX ||
        getaddrinfo(ToUtf8(host).c_str(), std::to_string(port).c_str(), &wanted, &found) != 0)
        return {nullptr, EHOSTUNREACH};

    Descriptor socket = MakeSocket();
    SetOption(socket, IPPROTO_TCP, TCP_NODELAY, true);
    SetOption(socket, SOL_SOCKET, SO_KEEPALIVE, true);
    const int error = ConnectWithin(socket, found->ai_addr, found->ai_addrlen, connect_time);
    freeaddrinfo(found);
    if (error)
        return {nullptr, error};
    return {std::make_unique<TcpChannel>(std::move(socket))};
}

// ---- Watching ----

// GLib's loop only posts a message to a window of the watch: handlers may open dialogs, which must not happen while
// the layer waits for a thread or for the desktop.
struct SocketWatch::State : std::enable_shared_from_this<State> {
    static constexpr UINT ready_message = 0x602;

    void Arm()
    {
        const auto post = [](gint, GIOCondition, gpointer data) -> gboolean {
            State& state = *static_cast<State*>(data);
            // Returning G_SOURCE_REMOVE ends this source, so its number is forgotten here; the
            // destructor would otherwise remove one that is gone.
            state.source = 0;
            PostMessageW(state.window, ready_message, 0, 0);
            return G_SOURCE_REMOVE;
        };
        source = g_unix_fd_add(descriptor, static_cast<GIOCondition>(G_IO_IN | G_IO_HUP | G_IO_ERR), post, this);
    }

    static LRESULT Procedure(HWND window, UINT message, WPARAM wParam, LPARAM lParam)
    {
        if (message != ready_message)
            return DefWindowProcW(window, message, wParam, lParam);
        // The handler may destroy the watch and with it the owning reference; this one keeps the
        // state and the running function alive.
        const std::shared_ptr<State> state =
            reinterpret_cast<State*>(GetWindowLongPtrW(window, GWLP_USERDATA))->shared_from_this();
        state->on_ready();
        // A null window means that the watch was destroyed meanwhile. Arming only now keeps calls
        // from nesting, and GLib soon reports whatever the handler left unread.
        if (state->window)
            state->Arm();
        return 0;
    }

    int descriptor = -1;
    std::function<void()> on_ready;
    HWND window = nullptr;
    guint source = 0;
};

SocketWatch::SocketWatch(int descriptor, std::function<void()> on_ready) : state_(std::make_shared<State>())
{
    constexpr wchar_t class_name[] = L"SocketWatch";
    WNDCLASSEXW window_class = {};
    window_class.lpfnWndProc = State::Procedure;
    window_class.lpszClassName = class_name;
    RegisterClassExW(window_class);

    state_->descriptor = descriptor;
    state_->on_ready = std::move(on_ready);
    state_->window = CreateWindowExW(0, class_name, L"", 0, 0, 0, 0, 0, HWND_MESSAGE);
    // Must precede arming, as the procedure takes the state from here without a check for null.
    SetWindowLongPtrW(state_->window, GWLP_USERDATA, reinterpret_cast<LPARAM>(state_.get()));
    state_->Arm();
}

SocketWatch::~SocketWatch()
{
    if (state_->source)
        g_source_remove(state_->source);
    // The window is cleared so that a procedure still running further up the stack doesn't arm a
    // dead watch.
    DestroyWindow(std::exchange(state_->window, nullptr));
}

// ---- Serving ----

struct TcpServer::State : std::enable_shared_from_this<State> {
    struct Peer {
        // Stands before the watch and so is destroyed after it: the descriptor is still open when
        // the source is removed.
        Descriptor socket;
        std::unique_ptr<SocketWatch> watch;
        Standing standing = Standing::Stranger;
    };

    void Accept()
    {
        constexpr size_t most_peers = 8; // phones vanish without a word, and each peer may fill some memory
        const std::shared_ptr<State> alive = shared_from_this();
        sockaddr_in from = {};
        socklen_t size = sizeof from;
        Descriptor socket(
            accept4(listener.Get(), reinterpret_cast<sockaddr*>(&from), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (!socket)
            return;
        if (peers.size() >= most_peers) {
            // The map is ordered by number and the numbers grow, so the first stranger is the
            // oldest. If 1 is trusted and 2 to 8 are strangers, 2 goes; if all eight are trusted,
            // 1 goes.
            const auto stranger = std::ranges::find_if(
                peers, [](const auto& peer) { return peer.second.standing == Standing::Stranger; });
            Close((stranger != peers.end() ? stranger : peers.begin())->first);
        }
        const Connection connection = ++last_connection;
        auto peer_watch = std::make_unique<SocketWatch>(socket.Get(), [this, connection] { Receive(connection); });
        peers[connection] = {std::move(socket), std::move(peer_watch)};
        char address[INET_ADDRSTRLEN] = "";
        inet_ntop(AF_INET, &from.sin_addr, address, sizeof address);
        SetStanding(connection, handlers.on_connected(connection, address));
    }

    void Receive(Connection connection)
    {
        // At most 64 times 2048, or 131072 bytes, in one go; the rest makes the watch fire again.
        // The peer is looked up in each round because a handler may have closed it.
        constexpr int most_receives = 64; // then the windows have their turn
        const std::shared_ptr<State> alive = shared_from_this();
        for (int i = 0; i < most_receives && peers.contains(connection); i++) {
            char bytes[2048];
            const ssize_t count = recv(peers[connection].socket.Get(), bytes, sizeof bytes, 0);
            if (count < 0 && (errno == EAGAIN || errno == EINTR))
                return;
            if (count <= 0)
                return Close(connection);
            SetStanding(connection, handlers.on_received(connection, {bytes, static_cast<size_t>(count)}));
        }
    }

    void SetStanding(Connection connection, Standing standing)
    {
        const auto peer = peers.find(connection); // the handler may have closed the server
        if (peer == peers.end())
            return;
        peer->second.standing = standing;
        if (standing == Standing::Refused)
            Close(connection);
    }

    // Taken by value, since Accept passes a key inside the entry that is erased here. The entry
    // goes before the handler is told, so the handler finds the connection already closed.
    void Close(Connection connection)
    {
        peers.erase(connection);
        handlers.on_closed(connection);
    }

    Handlers handlers;
    Descriptor listener;
    std::unique_ptr<SocketWatch> watch;
    std::map<Connection, Peer> peers;
    Connection last_connection = 0;
};

std::unique_ptr<TcpServer> TcpServer::Listen(uint16_t port, Reach reach, Handlers handlers)
{
    Descriptor listener = MakeSocket();
    SetOption(listener, SOL_SOCKET, SO_REUSEADDR, true);
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_port = htons(port);
    address.sin_addr.s_addr = htonl(reach == Reach::Everywhere ? INADDR_ANY : INADDR_LOOPBACK);
    if (bind(listener.Get(), reinterpret_cast<sockaddr*>(&address), sizeof address) < 0 ||
        listen(listener.Get(), 8) < 0)
        return nullptr;

    auto server = std::make_unique<TcpServer>();
    server->state_ = std::make_shared<State>();
    State* state = server->state_.get();
    state->handlers = std::move(handlers);
    // A plain pointer, because a shared one would make a cycle: the state owns the watch, which
    // owns this function. Accept takes its own reference while it runs.
    state->watch = std::make_unique<SocketWatch>(listener.Get(), [state] { state->Accept(); });
    state->listener = std::move(listener);
    return server;
}

// A handler that is running keeps the state, but nothing is open any more.
TcpServer::~TcpServer()
{
    // The watches go before the listener is closed. Peers dropped here aren't reported to
    // on_closed.
    state_->peers.clear();
    state_->watch.reset();
    state_->listener = Descriptor();
}

uint16_t TcpServer::GetPort() const
{
    sockaddr_in address = {};
    socklen_t size = sizeof address;
    getsockname(state_->listener.Get(), reinterpret_cast<sockaddr*>(&address), &size);
    return ntohs(address.sin_port);
}
