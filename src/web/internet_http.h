// The HTTP client of the online account. One client serves one login: its requests, one after another, share cookies.
#pragma once

#include "foundation/flags.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class CVX_LogFile;

enum class HttpRequestFlag : uint32_t {
    CollectHeaders = 1,
    ReportProgress = 2, // form posts always do
    OnWorker = 4,
};

struct CVX_InternetHttpFormField {
    enum class Kind { Text = 0, File = 1 };

    std::wstring name;
    std::wstring value; // the text, or the file's path
    Kind kind = Kind::Text;
};

struct CVX_InternetHttpHeader {
    std::string name, value;
};

struct HttpProgress { // bytes; a total is 0 while it is unknown
    double download_total, downloaded, upload_total, uploaded;
};

struct HttpResult {
    bool Succeeded() const { return error == 0 && status < 400; }

    int32_t error = 0;  // libcurl's; 0: the server's whole answer has arrived
    int32_t status = 0; // of that answer: 200, 404
    std::string error_text;
};

// Callbacks run on the thread of the request. Until that of its end is called nothing may be changed or asked but
// Cancel; inside it and afterwards anything may. Certificates are verified; a transfer that stands still ends.
class CVX_InternetHttp {
public:
    enum class Escaping { None, BlanksAndPluses };

    CVX_InternetHttp();
    ~CVX_InternetHttp(); // cancels a worker and waits for it
    CVX_InternetHttp(const CVX_InternetHttp&) = delete;
    CVX_InternetHttp& operator=(const CVX_InternetHttp&) = delete;

    bool Open();
    void Close(); // forgets the cookies

    // The next request
    void SetUrl(std::string_view base, std::string_view path = {});
    void SetPostFields(std::string_view text, Escaping escaping = Escaping::None); // makes the next Request a POST

    // `id` comes back in the callback. False when the transfer has failed, or no worker could be started for it.
    bool Request(int32_t id, Flags<HttpRequestFlag> flags = {});
    bool PostForm(int32_t id, Flags<HttpRequestFlag> flags = {});
    bool Cancel();            // from any thread; false when the client is not open
    bool IsCancelled() const; // until the next request

    // Of the last request. Headers are those of its last answer, and only there when they were collected.
    const HttpResult& GetResult() const;
    std::optional<std::wstring> GetContentDispositionFileName() const; // without any folder

    std::function<void(std::string_view bytes)> on_data;
    std::function<void(const HttpProgress&)> on_progress;
    std::function<void(int32_t id, const HttpResult&)> on_request_done, on_post_done;

    std::vector<CVX_InternetHttpFormField> form_fields;
    int32_t timeout = 0;     // seconds for a whole Request; 0: no limit
    int32_t standstill = 60; // seconds in which something has to move
    CVX_LogFile* log = nullptr;

private:
    struct State;
    bool Start(Flags<HttpRequestFlag> flags, std::function<bool()> perform);
    bool PerformRequest(Flags<HttpRequestFlag> flags);
    bool PerformPostForm();
    bool Perform(bool collect_headers, bool report_progress, int32_t seconds);

    std::unique_ptr<State> state_;
};
