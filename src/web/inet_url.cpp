#include "web/inet_url.h"

#include "platform/system/text.h"
#include "web/curl_handle.h"

#include <algorithm>
#include <ifaddrs.h>
#include <net/if.h>

namespace {

CurlHandle MakeRequest(const std::wstring& url)
{
    CurlHandle handle = MakeCurlHandle();
    SetAddress(handle.get(), ToUtf8(url));
    curl_easy_setopt(handle.get(), CURLOPT_DEFAULT_PROTOCOL, "http");
    curl_easy_setopt(handle.get(), CURLOPT_USERAGENT, "InetURL/1.0");
    return handle;
}

bool Fetch(CURL* curl, CurlHeaders headers, CVX_InetUrl& request)
{
    curl_write_callback append = [](char* bytes, size_t, size_t count, void* context) -> size_t {
        constexpr size_t longest = 512 << 20; // a server could go on for ever
        std::string& text = *static_cast<std::string*>(context);
        return text.append(bytes, count).size() <= longest ? count : 0;
    };
    std::string response;
    AppendHeader(headers, "Pragma: no-cache");
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, append);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &response);
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, static_cast<long>(request.timeout));
    const CURLcode error = curl_easy_perform(curl);

    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    request.status = static_cast<int32_t>(status);
    if (status != 0)
        request.response = std::move(response);
    return !error && !request.response.empty();
}

bool HasNetwork()
{
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0)
        return true; // it can't be told
    bool found = false;
    for (const ifaddrs* one = interfaces; one && !found; one = one->ifa_next) {
        const int family = one->ifa_addr ? one->ifa_addr->sa_family : AF_UNSPEC;
        found = (family == AF_INET || family == AF_INET6) && (one->ifa_flags & IFF_RUNNING) &&
                !(one->ifa_flags & IFF_LOOPBACK);
    }
    freeifaddrs(interfaces);
    return found;
}

} // namespace

bool CVX_InetUrl::Get()
{
    const CurlHandle handle = MakeRequest(url);
    curl_easy_setopt(handle.get(), CURLOPT_FOLLOWLOCATION, 1L);
    return handle && Fetch(handle.get(), {}, *this);
}

bool CVX_InetUrl::Post()
{
    CurlHeaders lines;
    bool has_type = false;
    for (auto header = headers.begin(); header != headers.end(); ++header) {
        const auto replaces = [&](const CVX_InetUrlHeader& later) {
            return EqualsIgnoreCase(later.name, header->name);
        };
        const std::string line = ToUtf8(header->name + L": " + header->value);
        if (line.find_first_of("\r\n") != std::string::npos)
            return false; // it would be two
        if (std::none_of(header + 1, headers.end(), replaces))
            AppendHeader(lines, line.c_str());
        has_type |= EqualsIgnoreCase(header->name, L"Content-Type");
    }
    if (!has_type)
        AppendHeader(lines, "Content-Type:"); // libcurl would call the body a form
    AppendHeader(lines, "Expect:");

    const CurlHandle handle = MakeRequest(url);
    curl_easy_setopt(handle.get(), CURLOPT_HTTP_VERSION, static_cast<long>(CURL_HTTP_VERSION_1_1));
    curl_easy_setopt(handle.get(), CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(body.size()));
    curl_easy_setopt(handle.get(), CURLOPT_POSTFIELDS, body.c_str());
    return handle && Fetch(handle.get(), std::move(lines), *this);
}

bool IsInternetConnected(bool probe)
{
    if (!HasNetwork())
        return false;
    const CurlHandle handle = probe ? MakeRequest(internet_test_page) : nullptr;
    if (!handle)
        return true;
    curl_easy_setopt(handle.get(), CURLOPT_NOBODY, 1L);
    curl_easy_setopt(handle.get(), CURLOPT_TIMEOUT, 20L);
    switch (curl_easy_perform(handle.get())) {
    case CURLE_OPERATION_TIMEDOUT:
    case CURLE_COULDNT_RESOLVE_HOST:
    case CURLE_COULDNT_RESOLVE_PROXY:
    case CURLE_COULDNT_CONNECT: return false;
    default: return true;
    }
}
