// Services on the local network, found by their type (DNS-SD). Without the system's daemon every call fails.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

struct ServiceAddress {
    std::wstring host;
    int32_t port = 0;
};

class ServiceDiscovery {
public:
    // An announcement or a search, which lasts as long as this does
    struct Activity {
        virtual ~Activity() = default;
    };
    using ChangeHandler = std::function<void(const std::wstring& name, bool present)>;

    virtual ~ServiceDiscovery() = default;

    // On the user-interface thread; null on a failure. Changes are told from the message loop.
    virtual std::unique_ptr<Activity> Register(const std::string& type, uint16_t port) = 0; // by the computer's name
    virtual std::unique_ptr<Activity> Browse(const std::string& type, ChangeHandler on_change) = 0;

    // On any thread; waits some seconds for the answer.
    virtual std::optional<ServiceAddress> Resolve(const std::wstring& name, const std::string& type) = 0;
};

ServiceDiscovery& GetServiceDiscovery();
inline ServiceDiscovery* service_discovery_stand_in = nullptr; // of a test
