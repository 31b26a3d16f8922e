// Stands in for the maker's service, on loopback: one user, what she has bought, and what she has uploaded.
#pragma once

#include "foundation/crypto/sealed_buffer.h"
#include "foundation/encodings/base64_codec.h"
#include "library/online/online_service.h"
#include "platform/system/text.h"

#include <algorithm>
#include <atomic>
#include <map>
#include <mutex>
#include <netinet/in.h>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>
#include <vector>

class StoreServer {
public:
    static constexpr wchar_t user[] = L"Änna", password[] = L"top>secret?";
    static constexpr uint32_t user_number = 77;

    enum class Fault { None, ErrorPage, FriendlyErrorPage, Breaks, Silent };
    struct Good {
        uint32_t id;
        std::string type, file_name, bytes, collection{};
    };
    struct Request {
        std::string page, body;
        std::map<std::string, std::string> fields;
    };

    // The service's settings point here for as long as it lives.
    explicit StoreServer(std::string public_key = "none") : public_key_(std::move(public_key))
    {
        sockaddr_in address = {};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        auto* any = reinterpret_cast<sockaddr*>(&address);
        if (bind(listener_, any, size) != 0 || listen(listener_, 16) != 0 || getsockname(listener_, any, &size) != 0)
            std::abort();
        setenv("no_proxy", "*", true);
        const std::wstring host = L"http://127.0.0.1:" + std::to_wstring(ntohs(address.sin_port));
        GetOnlineService() = {host + L"/plenar-marketplace", L"orderword", host, L"video.example"};
        thread_ = std::thread([this] {
            for (int peer; (peer = accept4(listener_, nullptr, nullptr, SOCK_CLOEXEC)) >= 0;)
                Serve(peer);
        });
    }
    ~StoreServer()
    {
        shutdown(listener_, SHUT_RDWR);
        thread_.join();
        std::ranges::for_each(kept_waiting_, close);
        close(listener_);
        GetOnlineService() = settings_;
    }

    // Pages go by the end of their names: "login", "download", "upload3".
    void Fail(const std::string& page, Fault fault)
    {
        Locked([&] { faults_[page] = fault; });
    }
    void Answer(const std::string& page, const std::string& reply)
    {
        Locked([&] { replies_[page] = reply; });
    }
    std::vector<Request> Requests(const std::string& page)
    {
        std::vector<Request> found;
        Locked([&] { std::ranges::copy_if(requests_, back_inserter(found), [&](auto& r) { return r.page == page; }); });
        return found;
    }

    std::string Sell(const std::vector<Good>& goods) // the order
    {
        Locked([&] { sold_.insert(sold_.end(), goods.begin(), goods.end()); });
        return OrderOf(goods);
    }
    static std::string Seal(const std::string& xml, uint32_t buyer = user_number)
    {
        const std::string text =
            CVX_Base64Codec::Encode(*EncryptBuffer(*DeriveKey("orderword", std::to_string(buyer), 10), xml));
        return std::to_string(text.size()) + ";" + text;
    }

private:
    template<class Work>
    void Locked(Work work)
    {
        const std::lock_guard lock(mutex_);
        work();
    }

    static std::string Between(const std::string& text, const std::string& before, const std::string& after,
                               size_t from = 0)
    {
        const size_t start = text.find(before, from);
        return start == text.npos ? ""
                                  : text.substr(start + before.size(),
                                                text.find(after, start + before.size()) - start - before.size());
    }

    static std::string OrderOf(const std::vector<Good>& goods)
    {
        std::string xml = "<reply><salesorder>";
        for (const Good& good : goods) {
            xml += "<file i='" + std::to_string(good.id) + "' k='9' s='1' ft='" + good.type + "' c='Shapes' n='Item " +
                   std::to_string(good.id) + "' a='Otto' cn='" + good.collection + "'/>";
        }
        return Seal(xml + "</salesorder></reply>");
    }

    static void ReadFields(const std::string& head, Request& request)
    {
        const std::string boundary = Between(head, "boundary=", "\r\n");
        const std::string separator = boundary.empty() ? "&" : "\r\n--" + boundary;
        for (size_t start = 0, end; start < request.body.size(); start = end + separator.size()) {
            end = std::min(request.body.find(separator, start), request.body.size());
            const std::string part = request.body.substr(start, end - start);
            if (const size_t value = part.find(boundary.empty() ? "=" : "\r\n\r\n"); value == part.npos)
                continue;
            else if (boundary.empty())
                request.fields[part.substr(0, value)] = part.substr(value + 1);
            else
                request.fields[Between(part, "name=\"", "\"")] = part.substr(value + 4);
        }
    }

    void Serve(int peer)
    {
        std::string text;
        size_t head_size = text.npos, length = 0;
        for (char bytes[16384]; head_size == text.npos || text.size() < head_size + 4 + length;) {
            const ssize_t count = read(peer, bytes, sizeof bytes);
            if (count <= 0)
                return void(close(peer));
            head_size = text.append(bytes, static_cast<size_t>(count)).find("\r\n\r\n");
            length = std::stoul("0" + Between(text.substr(0, head_size), "Content-Length: ", "\r\n"));
        }
        const std::string head = text.substr(0, head_size + 2);
        Request request{
            Between(head, "POST /plenar-marketplace/account/share/share_", ".php"), text.substr(head_size + 4), {}};
        if (head.starts_with("GET /swupdate/swvers.php?pcd=7094 "))
            request.page = "version";
        ReadFields(head, request);

        const std::lock_guard lock(mutex_);
        const Fault fault = faults_[request.page];
        if (fault == Fault::Silent) {
            requests_.push_back(request);
            return kept_waiting_.push_back(peer);
        }
        const bool is_error = fault == Fault::ErrorPage || fault == Fault::FriendlyErrorPage;
        std::string headers, body = "<html>Sorry, we are down</html>";
        if (replies_.contains(request.page))
            body = replies_[request.page];
        else if (!is_error)
            body = Reply(request, head.find("Cookie: visit=1") != head.npos, headers);
        requests_.push_back(request);
        const std::string answer = std::string("HTTP/1.1 ") + (fault == Fault::ErrorPage ? "503 Down" : "200 OK") +
                                   "\r\nConnection: close\r\n" + headers +
                                   "Content-Length: " + std::to_string(body.size() + (fault == Fault::Breaks)) +
                                   "\r\n\r\n" + body;
        send(peer, answer.data(), answer.size(), MSG_NOSIGNAL);
        close(peer);
    }

    std::string Reply(Request& request, bool signed_in, std::string& headers)
    {
        const std::string token = CVX_Base64Codec::Decode(request.fields["v1"]);
        if (request.page == "login") {
            if (token != "s1@" + ToUtf8(user) + ":s2@" + ToUtf8(password) + ":s4@48")
                return "14";
            headers = "Set-Cookie: visit=1; Path=/\r\n";
            const std::string key_size = {static_cast<char>(public_key_.size()),
                                          static_cast<char>(public_key_.size() >> 8)};
            return CVX_Base64Codec::Encode(std::string("VACC\x4D\0\0\0\3\0u77", 13) + key_size + public_key_);
        }
        if (!signed_in)
            return "152";
        if (request.page == "download")
            return Deliver(request, headers);
        if (request.page == "sync_check") {
            const std::string owned = ";" + request.fields["v2"] + ";" + request.fields["v4"] + ";";
            std::vector<Good> missing = sold_;
            std::erase_if(missing, [&](const Good& good) {
                return owned.find(";" + std::to_string(good.id) + ";") != owned.npos;
            });
            return OrderOf(missing);
        }
        if (request.page == "uploadprojcheck")
            return !token.starts_with("s1@4173:") ? "136" : IsKnown(token.substr(token.find("s5@") + 3)) ? "150" : "0";
        if (request.page == "uploadcheck") {
            std::string known;
            for (int i = 0; request.fields.contains("t" + std::to_string(i + 1)); i++) {
                if (IsKnown(CVX_Base64Codec::Decode(request.fields["t" + std::to_string(i + 1)])))
                    known += ";" + std::to_string(i);
            }
            return known.empty() ? "0" : "150;" + std::to_string(std::ranges::count(known, ';')) + known;
        }
        titles_.insert(titles_.end(), checked_titles_.begin(), checked_titles_.end());
        return request.fields["userid"] == "u77" && request.fields["submit"] == "send" ? "0" : "136";
    }

    bool IsKnown(const std::string& title)
    {
        checked_titles_.push_back(title);
        return std::ranges::count(titles_, title) > 0;
    }

    std::string Deliver(Request& request, std::string& headers)
    {
        for (const Good& good : sold_) {
            if (request.body == "v1=4173&v2=" + std::to_string(good.id) + "&v3=9&v4=" + good.type) {
                headers = "Content-Disposition: attachment; filename=\"" + good.file_name + "\"\r\n";
                return good.bytes;
            }
        }
        return "156";
    }

    const OnlineService settings_ = GetOnlineService();
    const std::string public_key_;
    const int listener_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    std::mutex mutex_;
    std::map<std::string, Fault> faults_;
    std::map<std::string, std::string> replies_;
    std::vector<Request> requests_;
    std::vector<Good> sold_;
    std::vector<std::string> checked_titles_, titles_;
    std::vector<int> kept_waiting_;
    std::thread thread_;
};
