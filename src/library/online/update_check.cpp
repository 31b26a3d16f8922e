#include "library/online/update_check.h"

#include "library/online/online_service.h"
#include "web/inet_url.h"

#include <charconv>

std::optional<ProgramVersion> FetchOfferedVersion()
{
    CVX_InetUrl request(GetOnlineService().update_address + L"/swupdate/swvers.php?pcd=7094");
    request.timeout = 5;
    if (!request.Get() || request.status != 200)
        return std::nullopt;
    const std::string& reply = request.response;
    const char* const end = reply.data() + reply.size();
    const size_t point = reply.find('.');
    ProgramVersion offered;
    if (point == reply.npos || std::from_chars(reply.data(), end, offered.major).ec != std::errc() ||
        std::from_chars(reply.data() + point + 1, end, offered.minor).ec != std::errc())
        return std::nullopt;
    return offered;
}

std::optional<ProgramVersion> CheckForUpdate()
{
    if (GetOnlineService().update_address.empty() || !IsInternetConnected(false))
        return std::nullopt;
    return FetchOfferedVersion();
}
