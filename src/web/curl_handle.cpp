#include "web/curl_handle.h"

CurlHandle MakeCurlHandle()
{
    constexpr long connect_seconds = 20, standstill_seconds = 60;
    [[maybe_unused]] static const CURLcode started = curl_global_init(CURL_GLOBAL_ALL);

    CurlHandle handle(curl_easy_init());
    if (CURL* curl = handle.get()) {
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_MAXREDIRS, 30L);
        curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, 1L);
        curl_easy_setopt(curl, CURLOPT_SSL_VERIFYHOST, 2L);
        curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, connect_seconds);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, standstill_seconds);
    }
    return handle;
}

std::string GetHost(const char* address)
{
    const std::unique_ptr<CURLU, decltype(&curl_url_cleanup)> url(curl_url(), curl_url_cleanup);
    std::string host;
    if (curl_url_set(url.get(), CURLUPART_URL, address, CURLU_DEFAULT_SCHEME) != CURLUE_OK)
        return host;
    for (const CURLUPart part : {CURLUPART_SCHEME, CURLUPART_HOST, CURLUPART_PORT}) {
        char* text = nullptr;
        if (curl_url_get(url.get(), part, &text, CURLU_DEFAULT_PORT) == CURLUE_OK)
            host.append(text).append(" ");
        curl_free(text);
    }
    return host;
}

void SetAddress(CURL* curl, const std::string& address)
{
    const bool is_secure = GetHost(address.c_str()).starts_with("https ");
    curl_easy_setopt(curl, CURLOPT_URL, address.c_str());
    curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, is_secure ? "https" : "http,https");
}

void AppendHeader(CurlHeaders& headers, const char* line)
{
    if (curl_slist* longer = curl_slist_append(headers.get(), line); longer && !headers)
        headers.reset(longer);
}
