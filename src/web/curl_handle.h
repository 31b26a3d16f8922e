// What all requests have in common. Nothing outside this folder includes this header.
#pragma once

#include <curl/curl.h>
#include <memory>
#include <string>

struct CurlCleanup {
    void operator()(CURL* handle) const { curl_easy_cleanup(handle); }
    void operator()(curl_slist* list) const { curl_slist_free_all(list); }
    void operator()(curl_mime* form) const { curl_mime_free(form); }
};
using CurlHandle = std::unique_ptr<CURL, CurlCleanup>;
using CurlHeaders = std::unique_ptr<curl_slist, CurlCleanup>;
using CurlForm = std::unique_ptr<curl_mime, CurlCleanup>;

// Speaks HTTP and HTTPS only, through the system's proxy, and never waits for ever. Null when there is no memory.
CurlHandle MakeCurlHandle();

std::string GetHost(const char* address); // "https shop.example 443 "; empty for what is no address

// Of the next request. Redirects may lead from HTTP to HTTPS, never back.
void SetAddress(CURL* curl, const std::string& address);

void AppendHeader(CurlHeaders& headers, const char* line);
