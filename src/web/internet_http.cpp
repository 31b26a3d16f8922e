#include "web/internet_http.h"

#include "foundation/log_file.h"
#include "platform/system/files.h"
#include "platform/system/threads.h"
#include "web/curl_handle.h"

#include <atomic>
#include <mutex>
#include <utility>

struct CVX_InternetHttp::State {
    CurlHandle handle;
    char error_text[CURL_ERROR_SIZE] = {};
    std::string url;
    std::optional<std::string> post_fields;
    std::vector<CVX_InternetHttpHeader> headers;
    HttpResult result;
    bool collects_headers = false, reports_progress = false;
    std::atomic<bool> cancelled = false;

    // The callback of a request's end may start the next one, so the worker before the last may still be leaving.
    std::mutex workers_mutex;
    std::vector<Thread> workers;
};

namespace {

std::string_view Trim(std::string_view text)
{
    constexpr char blanks[] = " \t\r\n";
    text.remove_prefix(std::min(text.find_first_not_of(blanks), text.size()));
    return text.substr(0, text.find_last_not_of(blanks) + 1);
}

// libcurl hands over whole lines. Each answer, a redirect's too, begins with its status line.
void ParseHeaderData(std::string_view line, std::vector<CVX_InternetHttpHeader>& headers)
{
    if (line.starts_with("HTTP/"))
        headers.clear();
    else if (const size_t colon = line.find(':'); colon != line.npos)
        headers.push_back({std::string(line.substr(0, colon)), std::string(Trim(line.substr(colon + 1)))});
}

bool IsNamed(const CVX_InternetHttpHeader& header, std::wstring_view name)
{
    return EqualsIgnoreCase(FromAnsi(header.name), name);
}

} // namespace

CVX_InternetHttp::CVX_InternetHttp() : state_(std::make_unique<State>()) {}

CVX_InternetHttp::~CVX_InternetHttp()
{
    Close();
}

bool CVX_InternetHttp::Open()
{
    Close();
    state_->handle = MakeCurlHandle();
    CURL* curl = state_->handle.get();
    if (!curl)
        return false;

    curl_write_callback on_body = [](char* bytes, size_t, size_t count, void* context) {
        const CVX_InternetHttp& client = *static_cast<CVX_InternetHttp*>(context);
        if (client.on_data)
            client.on_data({bytes, count});
        return count;
    };
    curl_write_callback on_header = [](char* bytes, size_t, size_t count, void* context) {
        State& state = *static_cast<State*>(context);
        if (state.collects_headers)
            ParseHeaderData({bytes, count}, state.headers);
        return count;
    };
    curl_xferinfo_callback on_tick = [](void* context, curl_off_t download_total, curl_off_t downloaded,
                                        curl_off_t upload_total, curl_off_t uploaded) {
        const CVX_InternetHttp& client = *static_cast<CVX_InternetHttp*>(context);
        if (!client.IsCancelled() && client.state_->reports_progress && client.on_progress)
            client.on_progress({static_cast<double>(download_total), static_cast<double>(downloaded),
                                static_cast<double>(upload_total), static_cast<double>(uploaded)});
        return client.IsCancelled() ? -1 : 0;
    };
    // Connected, and nothing sent yet. Most redirects turn a POST into a GET without a body; what still has one, as a
    // password, is for the host that was asked.
    curl_prereq_callback on_connected = [](void* context, char*, char*, int, int) {
        const State& state = *static_cast<State*>(context);
        char *address = nullptr, *method = nullptr;
        curl_easy_getinfo(state.handle.get(), CURLINFO_EFFECTIVE_URL, &address);
        curl_easy_getinfo(state.handle.get(), CURLINFO_EFFECTIVE_METHOD, &method);
        const bool stays = std::string_view(method) == "GET" || GetHost(address) == GetHost(state.url.c_str());
        return stays ? CURL_PREREQFUNC_OK : CURL_PREREQFUNC_ABORT;
    };
    curl_easy_setopt(curl, CURLOPT_PREREQFUNCTION, on_connected);
    curl_easy_setopt(curl, CURLOPT_PREREQDATA, state_.get());
    curl_easy_setopt(curl, CURLOPT_COOKIEFILE, ""); // in memory
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, state_->error_text);
    curl_easy_setopt(curl, CURLOPT_FOLLOWLOCATION, 1L);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, on_body);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, this);
    curl_easy_setopt(curl, CURLOPT_HEADERFUNCTION, on_header);
    curl_easy_setopt(curl, CURLOPT_HEADERDATA, state_.get());
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, on_tick);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, this);
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L); // every request can be cancelled
    return true;
}

void CVX_InternetHttp::Close()
{
    for (;;) {
        std::unique_lock lock(state_->workers_mutex);
        std::vector<Thread> workers = std::exchange(state_->workers, {});
        if (workers.empty())
            break;
        state_->cancelled = true;
        lock.unlock();
        for (Thread& worker : workers) {
            if (worker.GetId() == GetCurrentThreadId()) // in the callback of its end
                worker.Detach();
        }
    }
    state_->handle.reset();
}

// ---- Requests ----

void CVX_InternetHttp::SetUrl(std::string_view base, std::string_view path)
{
    state_->url = std::string(base).append(path);
}

void CVX_InternetHttp::SetPostFields(std::string_view text, Escaping escaping)
{
    std::string& fields = state_->post_fields.emplace();
    for (char byte : text) {
        if (escaping == Escaping::BlanksAndPluses && (byte == ' ' || byte == '+'))
            fields += byte == ' ' ? "%20" : "%2B";
        else
            fields += byte;
    }
}

// The callback of the end may destroy the client, so it gets copies, and nothing is touched after it.
bool CVX_InternetHttp::Request(int32_t id, Flags<HttpRequestFlag> flags)
{
    return Start(flags, [this, id, flags, done = on_request_done] {
        const bool transferred = PerformRequest(flags);
        if (done)
            done(id, HttpResult(state_->result));
        return transferred;
    });
}

bool CVX_InternetHttp::PostForm(int32_t id, Flags<HttpRequestFlag> flags)
{
    return Start(flags, [this, id, done = on_post_done] {
        const bool transferred = PerformPostForm();
        if (done)
            done(id, HttpResult(state_->result));
        return transferred;
    });
}

bool CVX_InternetHttp::Cancel()
{
    state_->cancelled = state_->handle != nullptr;
    return state_->handle != nullptr;
}

bool CVX_InternetHttp::IsCancelled() const
{
    return state_->cancelled;
}

bool CVX_InternetHttp::Start(Flags<HttpRequestFlag> flags, std::function<bool()> perform)
{
    state_->cancelled = false; // here, as a Cancel may come before the worker runs
    if (!flags.Has(HttpRequestFlag::OnWorker))
        return perform();
    const std::lock_guard lock(state_->workers_mutex);
    std::erase_if(state_->workers, [](const Thread& worker) { return !worker.IsRunning(); });
    return state_->workers.emplace_back().Start(std::move(perform));
}

bool CVX_InternetHttp::PerformRequest(Flags<HttpRequestFlag> flags)
{
    // The fields are for this request only: those of a login must not go out again with the next download.
    const std::optional<std::string> fields = std::exchange(state_->post_fields, std::nullopt);
    CURL* curl = state_->handle.get();
    if (fields) {
        curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(fields->size()));
        curl_easy_setopt(curl, CURLOPT_POSTFIELDS, fields->c_str());
    } else {
        curl_easy_setopt(curl, CURLOPT_HTTPGET, 1L);
    }
    return Perform(flags.Has(HttpRequestFlag::CollectHeaders), flags.Has(HttpRequestFlag::ReportProgress), timeout);
}

bool CVX_InternetHttp::PerformPostForm()
{
    CURL* curl = state_->handle.get();
    const CurlForm form(curl_mime_init(curl));
    for (const CVX_InternetHttpFormField& field : form_fields) {
        curl_mimepart* part = curl_mime_addpart(form.get());
        curl_mime_name(part, ToUtf8(field.name).c_str());
        if (field.kind == CVX_InternetHttpFormField::Kind::File)
            curl_mime_filedata(part, NativePath(field.value).c_str()); // one that can't be read fails the transfer
        else
            curl_mime_data(part, ToUtf8(field.value).c_str(), CURL_ZERO_TERMINATED);
    }
    CurlHeaders headers;
    AppendHeader(headers, "Expect:"); // no waiting for "100 Continue"
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers.get());
    curl_easy_setopt(curl, CURLOPT_MIMEPOST, form.get());
    const bool transferred = Perform(false, true, 0);
    curl_easy_setopt(curl, CURLOPT_MIMEPOST, nullptr);
    curl_easy_setopt(curl, CURLOPT_HTTPHEADER, nullptr);
    return transferred;
}

bool CVX_InternetHttp::Perform(bool collect_headers, bool report_progress, int32_t seconds)
{
    State& state = *state_;
    CURL* curl = state.handle.get();
    state.headers.clear();
    state.collects_headers = collect_headers;
    state.reports_progress = report_progress;
    state.error_text[0] = '\0';
    SetAddress(curl, state.url);
    curl_easy_setopt(curl, CURLOPT_TIMEOUT, static_cast<long>(std::max(seconds, 0)));
    curl_easy_setopt(curl, CURLOPT_LOW_SPEED_TIME, static_cast<long>(standstill));

    const CURLcode error = curl_easy_perform(curl);
    long status = 0;
    curl_easy_getinfo(curl, CURLINFO_RESPONSE_CODE, &status);
    state.result = {error, static_cast<int32_t>(status), state.error_text};
    if (error && log) {
        log->Write("CURL Err: %d", state.result.error);
        log->Write("%s", state.result.error_text);
    }
    return !error;
}

// ---- The answer ----

const HttpResult& CVX_InternetHttp::GetResult() const
{
    return state_->result;
}

std::optional<std::wstring> CVX_InternetHttp::GetContentDispositionFileName() const
{
    constexpr std::string_view opening = "filename=\"";
    for (const CVX_InternetHttpHeader& header : state_->headers) {
        const size_t start = header.value.find(opening);
        if (!IsNamed(header, L"Content-Disposition") || start == std::string::npos)
            continue;
        const std::string_view rest = std::string_view(header.value).substr(start + opening.size());
        if (const size_t end = rest.find('"'); end != rest.npos)
            return GetSafeFileName(FromAnsi(rest.substr(0, end)));
    }
    return {};
}
