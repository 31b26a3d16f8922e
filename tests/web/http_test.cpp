/*
 * Drives the HTTP client and the one-call URL class against a loopback socket that plays the
 * server with answers written out here. Serve starts a thread that takes one request per
 * connection, sends the next answer in the list and hangs up, while the test thread makes the
 * requests; the recorded requests come back through the future. Answers are matched to requests by
 * order alone, so a redirect uses up an answer of its own.
 */
#include "foundation/log_file.h"
#include "platform/system/threads.h"
#include "testing/disk.h"
#include "testing/far_ends.h"
#include "web/inet_url.h"
#include "web/internet_http.h"

#include <future>
#include <gtest/gtest.h>

namespace {

using Texts = std::vector<std::string>;

// Each header passed in must bring its own line end. The lower-case names and the blanks around
// the length are valid HTTP that the client has to accept.
std::string Answer(const std::string& body, const std::string& headers = "", const std::string& status = "200 OK")
{
    return "HTTP/1.1 " + status + "\r\nconnection: close\r\n" + headers +
           "content-length:  " + std::to_string(body.size()) + " \r\n\r\n" + body;
}

bool Has(const std::string& text, const std::string& part)
{
    return text.find(part) != std::string::npos;
}

class Http : public testing::Test {
protected:
    Http()
    {
        // Curl takes the star as all hosts, so a proxy named in the environment can't catch the
        // requests for the loopback.
        setenv("no_proxy", "*", true);
        client.Open();
        client.on_data = [this](std::string_view bytes) { body += bytes; };
    }

    std::string ReadRequest()
    {
        std::string request;
        // A request is whole once the blank line is there and as many bytes after it as
        // Content-Length names, whose digits begin 16 characters on. Without that header find
        // gives npos, which isn't below end, so nothing more is awaited.
        const auto is_whole = [&] {
            const size_t end = request.find("\r\n\r\n"), length = request.find("Content-Length: ");
            return end != request.npos &&
                   request.size() >= end + 4 + (length < end ? std::stoul(request.substr(length + 16)) : 0);
        };
        for (std::string more; !is_whole() && !(more = server.Take(4096)).empty();)
            request += more;
        return request;
    }
    // Gives one answer to each request, and the requests to the test.
    std::future<Texts> Serve(Texts answers)
    {
        // The thread has its own copy of the answers, as it runs on after this call returns. A
        // future from std::async waits for its thread when destroyed.
        return std::async(std::launch::async, [this, answers] {
            Texts requests;
            for (const std::string& answer : answers) {
                requests.push_back(ReadRequest());
                server.Send(answer);
                server.Unplug();
            }
            return requests;
        });
    }

    // Declared before base, whose initialiser reads the port. The client comes last and is thus
    // destroyed first, while the body that on_data writes to still exists.
    LoopbackSocket server;
    const std::string base = "http://127.0.0.1:" + std::to_string(server.port);
    std::string body;
    CVX_InternetHttp client;
};

TEST_F(Http, ALoginsCookieStaysAndItsFieldsDont)
{
    auto requests = Serve({Answer("in", "Set-Cookie: id=7\r\n"), Answer("no", "", "404 Not Found")});
    client.SetUrl(base, "/login");
    client.SetPostFields("a=b c+d&e", CVX_InternetHttp::Escaping::BlanksAndPluses);
    EXPECT_TRUE(client.Request(1) && client.GetResult().Succeeded());
    client.SetUrl(base, "/file");
    EXPECT_TRUE(client.Request(2));
    EXPECT_EQ(client.GetResult().status, 404);
    EXPECT_FALSE(client.GetResult().Succeeded());

    const Texts seen = requests.get();
    EXPECT_TRUE(seen[0].starts_with("POST /login ") && seen[0].ends_with("\r\na=b%20c%2Bd&e")) << seen[0];
    EXPECT_TRUE(seen[1].starts_with("GET /file ") && Has(seen[1], "Cookie: id=7")) << seen[1];
    EXPECT_EQ(body, "inno");
}

TEST_F(Http, HeadersAreThoseOfTheLastAnswerAndNameNoFolder)
{
    const std::pair<std::string, std::optional<std::wstring>> names[] = {
        {"filename=\"../../x.png\"; size=\"10\"", L"x.png"}, {"filename=\"..\"", {}}, {"filename=x.png", {}}};
    for (const auto& [value, expected] : names) {
        // The redirect names a file as well; its "old" must be gone even when the last answer has
        // no name that can be used.
        auto requests =
            Serve({Answer("abc", "Location: /next\r\nContent-Disposition: filename=\"old\"\r\n", "302 Found"),
                   Answer("0123456789", "content-disposition: attachment; " + value + "\r\n")});
        client.SetUrl(base);
        ASSERT_TRUE(client.Request(0, HttpRequestFlag::CollectHeaders));
        EXPECT_EQ(client.GetContentDispositionFileName(), expected) << value;
    }
}

TEST_F(Http, APasswordStaysOnTheHostThatWasAsked)
{
    // Both addresses reach the same socket, but the differing host names make them two hosts to
    // the client.
    const std::string elsewhere = "Location: http://localhost:" + std::to_string(server.port) + "/b\r\n",
                      here = "Location: /b\r\n";
    const auto post = [&](const std::string& location, const std::string& status) {
        auto requests = Serve({Answer("", location, status), Answer("ok")});
        client.SetUrl(base, "/a");
        client.SetPostFields("secret");
        const bool answered = client.Request(1);
        return std::pair(answered, requests.get()[1]);
    };
    // A 307 asks for the POST to be repeated with its fields, so it must fail on another host,
    // whereas a 302 is followed as a GET without them.
    EXPECT_FALSE(post(elsewhere, "307 Moved").first);
    const auto [reached, request] = post(elsewhere, "302 Found");
    EXPECT_TRUE(reached && request.starts_with("GET /b ") && !Has(request, "secret")) << request;
    EXPECT_TRUE(post(here, "307 Moved").second.ends_with("secret"));
}

TEST_F(Http, AFormCarriesFilesAndItsFailureIsReported)
{
    const TemporaryFolder folder;
    ReplaceWholeFile(folder.Path(L"a.svg"), "<svg/>");
    client.form_fields = {{L"title", L"Bär"}, {L"file", folder.Path(L"a.svg"), CVX_InternetHttpFormField::Kind::File}};
    std::vector<bool> ends;
    double uploaded = 0;
    client.on_post_done = [&](int32_t, const HttpResult& result) { ends.push_back(result.Succeeded()); };
    client.on_progress = [&](const HttpProgress& progress) { uploaded = progress.uploaded; };
    client.SetUrl(base);

    // The empty answer closes the connection without a byte, which curl reports as error 52.
    auto requests = Serve({Answer("ok"), ""});
    EXPECT_TRUE(client.PostForm(1));
    EXPECT_GT(uploaded, 0);
    CVX_LogFile log;
    log.file.SetPath(folder.Path(L"log"));
    log.file.CreateEmptyFile(true);
    client.log = &log;
    EXPECT_FALSE(client.PostForm(2));
    EXPECT_EQ(ends, (std::vector{true, false}));
    EXPECT_TRUE(Has(*log.file.ReadAll(), "CURL Err: 52"));

    const std::string form = requests.get()[0];
    EXPECT_TRUE(Has(form, "name=\"title\"\r\n\r\nBär\r\n") && Has(form, "filename=\"a.svg\"") && Has(form, "<svg/>"));
    EXPECT_FALSE(Has(form, "Expect"));
}

TEST_F(Http, AWorkerCanBeCancelledAndMayStartTheNextRequest)
{
    // The callback refers to these locals and the client outlives them, so the test must not
    // return before the second request has ended.
    WaitEvent finished;
    std::vector<bool> ends;
    client.on_request_done = [&](int32_t id, const HttpResult& result) {
        ends.push_back(result.Succeeded());
        if (id == 1)
            client.Request(2, HttpRequestFlag::OnWorker);
        else
            finished.Set();
    };
    client.SetUrl(base);
    ASSERT_TRUE(client.Request(1, HttpRequestFlag::OnWorker));
    ReadRequest();
    EXPECT_TRUE(client.Cancel());
    server.Send("HTTP/1.1 200 OK\r\n"); // and never more
    server.TakeAll();
    server.Unplug();
    Serve({Answer("second")}).get();
    finished.Wait();
    EXPECT_EQ(ends, (std::vector{false, true}));
    EXPECT_EQ(body, "second");
}

TEST_F(Http, WholeRepliesAreFetchedAndPosted)
{
    // The first Get takes two answers because of the redirect. The last answer has 59 characters
    // of headers, so cutting at 62 leaves three of the seven bytes it promises; that and an empty
    // body both count as failures.
    auto requests = Serve({Answer("", "Location: /b\r\n", "302 Found"), Answer("picture"), Answer("thanks"), Answer(""),
                           Answer("cut off").substr(0, 62)});
    CVX_InetUrl request(FromUtf8(base + "/a"));
    EXPECT_TRUE(request.Get());
    EXPECT_EQ(request.response, "picture");

    request.url = FromUtf8(base.substr(7)); // without a scheme, with a port
    request.headers = {{L"X-Key", L"old"}, {L"x-key", L"new"}};
    request.body = std::string("a\0b", 3);
    EXPECT_TRUE(request.Post());
    EXPECT_EQ(request.response, "thanks");
    EXPECT_FALSE(request.Get());
    EXPECT_FALSE(request.Get());

    const Texts seen = requests.get();
    EXPECT_TRUE(Has(seen[0], "User-Agent: InetURL/1.0"));
    EXPECT_TRUE(seen[2].starts_with("POST / ") && seen[2].ends_with(request.body)) << seen[2];
    EXPECT_TRUE(Has(seen[2], "x-key: new") && !Has(seen[2], "old"));
    EXPECT_FALSE(CVX_InetUrl(L"file:///etc/passwd").Get());
}

} // namespace
