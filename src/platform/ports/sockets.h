// TCP connections, to machines and from other programs.
#pragma once

#include "platform/ports/channel.h"

#include <functional>

// While it lives, the message loop calls `on_ready` whenever the descriptor has something to read or has failed; never
// while an earlier call still runs. For the user-interface thread. The handler may destroy it.
class SocketWatch {
public:
    SocketWatch(int descriptor, std::function<void()> on_ready);
    ~SocketWatch();
    SocketWatch(const SocketWatch&) = delete;
    SocketWatch& operator=(const SocketWatch&) = delete;

    struct State;

private:
    std::shared_ptr<State> state_;
};

// Accepts connections and reports what they send, from the message loop. Handlers may destroy it.
class TcpServer {
public:
    using Connection = int32_t; // counted from 1
    // Only a few connections are held. One more pushes out the oldest stranger; a refused one is closed.
    enum class Standing { Stranger, Trusted, Refused };
    struct Handlers {
        std::function<Standing(Connection, const std::string& address)> on_connected;
        std::function<Standing(Connection, std::string_view bytes)> on_received; // at most 2048
        std::function<void(Connection)> on_closed;
    };
    enum class Reach { Everywhere, ThisComputer };

    // Null when the port can't be had. Port 0 is any that is free.
    static std::unique_ptr<TcpServer> Listen(uint16_t port, Reach reach, Handlers handlers);
    ~TcpServer();

    uint16_t GetPort() const;

    struct State;

private:
    std::shared_ptr<State> state_;
};

class Network {
public:
    virtual ~Network() = default;

    virtual Opened<> Connect(const std::wstring& host, int32_t port) = 0;
    virtual std::unique_ptr<TcpServer> Listen(uint16_t port, TcpServer::Handlers handlers) = 0;
};

Network& GetNetwork();
inline Network* network_stand_in = nullptr; // of a test

Opened<> ConnectTcp(const std::wstring& host, int32_t port); // what the real one does
