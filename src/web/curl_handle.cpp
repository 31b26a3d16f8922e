#include "web/curl_handle.h"

CurlHandle MakeCurlHandle()
{
    constexpr long connect_seconds = 20, standstill_seconds = 60;
    [[maybe_unused]] static const CURLcode started = curl_global_init(CURL_GLOBAL_ALL);

    CurlHandle handle(curl_easy_init());
    if (CURL* curl = handle.get()) {
        curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
        curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_REDIR_PROTOCOLS_STR, "http,https");
        curl_easy_setopt(curl, CURLOPT_MAXREDIRS, 30L);
        curl_easy_setopt(curl, CURLOPT_SSL_VERIFYPEER, 1L);
        curl_easy_setopt(curl, CURLOPT_SSL_VERIFYHOST, 2L);
        curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, connect_seconds);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_LIMIT, 1L);
        curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, standstill_seconds);
    }
    return handle;
}

void AppendHeader(CurlHeaders& headers, const char* line)
{
    if (curl_slist* longer = curl_slist_append(headers.get(), line); longer && !headers)
        headers.reset(longer);
}
