/*
 * Announces services on the local network and looks for them through the DNS-SD library, which
 * talks to the system's daemon. An announcement or a search owns a connection to the daemon whose
 * socket is watched from the message loop: when a reply arrives, the library is told to process it
 * and calls back. Resolving has no watch and polls its own connection, so it blocks the calling
 * thread for up to five seconds.
 */
#include "platform/ports/service_discovery.h"

#include "platform/ports/descriptor_channel.h"
#include "platform/ports/sockets.h"
#include "platform/system/text.h"

#include <arpa/inet.h>
#include <cstdlib>
#include <dns_sd.h>
#include <map>
#include <poll.h>

namespace {

// Before there are threads: the library would otherwise tell every user that it has a newer interface.
[[maybe_unused]] const int quiet = setenv("AVAHI_COMPAT_NOWARN", "1", false);

struct Request : ServiceDiscovery::Activity {
    ~Request() override
    {
        // The watch goes first: deallocating closes the socket, and the loop must not wait on a
        // closed descriptor.
        watch.reset();
        if (reference)
            DNSServiceRefDeallocate(reference);
    }

    void Watch()
    {
        // Needs a reference that a call has filled. Processing reads the reply and runs its
        // callback before it returns.
        watch.emplace(DNSServiceRefSockFD(reference), [this] {
            if (DNSServiceProcessResult(reference) != kDNSServiceErr_NoError)
                watch.reset(); // the daemon has gone
        });
    }

    DNSServiceRef reference = nullptr;
    std::optional<SocketWatch> watch;
};

struct Search : Request {
    // A service is reported once for each network interface on which it is seen.
    static void OnReply(DNSServiceRef, DNSServiceFlags flags, uint32_t, DNSServiceErrorType error, const char* name,
                        const char*, const char*, void* context)
    {
        Search& search = *static_cast<Search*>(context);
        if (error != kDNSServiceErr_NoError)
            return;
        // With two interfaces the count goes 1, 2 and later 1, 0: the name is told as present at
        // the first 1 and as gone at 0. A removal without a sighting is passed over, so the count
        // can't become negative.
        int& sightings = search.sightings[name];
        if (flags & kDNSServiceFlagsAdd) {
            if (++sightings == 1)
                search.on_change(FromUtf8(name), true);
        } else if (sightings > 0 && --sightings == 0) {
            search.on_change(FromUtf8(name), false);
        }
    }

    ServiceDiscovery::ChangeHandler on_change;
    std::map<std::string, int> sightings;
};

class RealServiceDiscovery : public ServiceDiscovery {
public:
    std::unique_ptr<Activity> Register(const std::string& type, uint16_t port) override
    {
        const auto ignore = [](DNSServiceRef, DNSServiceFlags, DNSServiceErrorType, const char*, const char*,
                               const char*, void*) {};
        auto request = std::make_unique<Request>();
        if (DNSServiceRegister(&request->reference, 0, 0, nullptr, type.c_str(), nullptr, nullptr, htons(port), 0,
                               nullptr, ignore, nullptr) != kDNSServiceErr_NoError)
            return nullptr;
        request->Watch();
        return request;
    }

    std::unique_ptr<Activity> Browse(const std::string& type, ChangeHandler on_change) override
    {
        auto search = std::make_unique<Search>();
        // Set before browsing starts. The library holds the plain address of the search as its
        // context, which stays the same when the unique_ptr is moved.
        search->on_change = std::move(on_change);
        if (DNSServiceBrowse(&search->reference, 0, 0, type.c_str(), nullptr, Search::OnReply, search.get()) !=
            kDNSServiceErr_NoError)
            return nullptr;
        search->Watch();
        return search;
    }

    std::optional<ServiceAddress> Resolve(const std::wstring& name, const std::string& type) override
    {
        const auto keep = [](DNSServiceRef, DNSServiceFlags, uint32_t, DNSServiceErrorType error, const char*,
                             const char* host, uint16_t port, uint16_t, const unsigned char*, void* address) {
            if (error == kDNSServiceErr_NoError)
                *static_cast<std::optional<ServiceAddress>*>(address) = {FromUtf8(host), ntohs(port)};
        };
        // Declared before the request and so destroyed after it: the library holds this address
        // until the reference is gone.
        std::optional<ServiceAddress> address;
        Request request;
        if (DNSServiceResolve(&request.reference, 0, 0, ToUtf8(name).c_str(), type.c_str(), "local.", keep, &address) !=
            kDNSServiceErr_NoError)
            return {};
        const Patience patience(5000);
        pollfd reply = {DNSServiceRefSockFD(request.reference), POLLIN, 0};
        while (!address && !patience.RunsOut()) {
            // DNSServiceProcessResult blocks when nothing has come, so poll must report something
            // first. A reply with an error leaves the address empty, and the wait goes on.
            if (poll(&reply, 1, patience.Left()) > 0 &&
                DNSServiceProcessResult(request.reference) != kDNSServiceErr_NoError)
                break;
        }
        return address;
    }
};

} // namespace

ServiceDiscovery& GetServiceDiscovery()
{
    static RealServiceDiscovery real;
    return service_discovery_stand_in ? *service_discovery_stand_in : real;
}
