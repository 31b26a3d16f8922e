// A request whose whole answer is wanted at once, and whether the computer is online. Both keep their thread waiting.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

struct CVX_InetUrlHeader {
    std::wstring name, value;
};

struct CVX_InetUrl {
    enum class Method { Get = 0, Post = 1 };

    explicit CVX_InetUrl(std::wstring_view address = {}) : url(address) {}

    // True when a whole answer of at least one byte has arrived, whatever its status. A request that gets no answer at
    // all leaves the response as it was.
    bool Get();  // follows redirects
    bool Post(); // doesn't
    bool Send() { return method == Method::Post ? Post() : Get(); }

    std::wstring url;
    Method method = Method::Get;
    std::vector<CVX_InetUrlHeader> headers; // of a post; the last of one name counts
    std::string body;                       // of a post
    int32_t timeout = 0;                    // seconds for the whole request; 0: as long as it moves

    std::string response;
    int32_t status = 0;
};

// With `probe` the page below is asked for too.
bool IsInternetConnected(bool probe);
inline std::wstring internet_test_page = L"http://www.example.com/";
