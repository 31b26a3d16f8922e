// The real web engine in a real window.
#include "desktop/hands.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "platform/web/web_view.h"
#include "testing/disk.h"
#include "testing/far_ends.h"

#include <algorithm>
#include <fstream>
#include <future>

TEST(RealWebView, ReportsLinksAndDownloads)
{
    const TemporaryFolder folder;
    const std::string path = NativePath(folder.Path());
    // The stream is a temporary and closes with this statement, so the page is whole before it is
    // loaded. The link fills the height to catch a click in the middle.
    std::ofstream(path + "/page.html") << "<a href='https://link.example/' style='display:block;height:100%'>Link</a>";
    ASSERT_TRUE(OpenPlatform(false));
    RegisterClassExW({.lpfnWndProc = DefWindowProcW, .lpszClassName = L"RealWebView"});
    const HWND top = CreateWindowExW(0, L"RealWebView", L"Web", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 400, 300);
    const HWND place = CreateWindowExW(0, L"RealWebView", L"", WS_CHILD | WS_VISIBLE, 100, 50, 200, 200, top);
    // Declared before the view, so it outlives the callback that fills it.
    std::vector<WebEvent> events;
    auto view = CreateWebView(
        place, {true, [&] { return path + "/got.bin"; }, [&](WebEvent event) { events.push_back(event); }});
    ASSERT_TRUE(view);
    view->Navigate("file://" + path + "/page.html");
    // The centre of the child window, which is 200 pixels wide and high.
    const POINT middle = ClientToScreen(place, POINT{100, 100});
    // Clicks before the page is loaded find no link, so there are up to 300 of them, 0.2 seconds
    // apart, until something is reported.
    for (int tries = 0; tries < 300 && events.empty(); ++tries) // until the page is there
        Do("mousemove " + std::to_string(middle.x) + " " + std::to_string(middle.y) + " click 1 sleep 0.2");
    ASSERT_FALSE(events.empty());
    EXPECT_EQ(events[0].address, "https://link.example/");

    Do("sleep 1"); // a click that is still on its way would stop the download
    // The engine can't show application/octet-stream as a page, so it downloads what stands behind
    // the comma.
    view->Navigate("data:application/octet-stream,order");
    auto end = events.end(); // a late click may come behind it
    ASSERT_TRUE(RunUntil([&] {
        // Searched by kind and not by place, as link events may stand on both sides of it.
        end = std::ranges::find(events, WebEvent::Kind::DownloadEnd, &WebEvent::kind);
        return end != events.end();
    }));
    std::string got;
    std::ifstream(end->file) >> got;
    EXPECT_TRUE(end->succeeded);
    EXPECT_EQ(got, "order");
    // The view goes before the platform it runs on.
    view.reset();
    ClosePlatform();
}

TEST(RealWebView, TriesAgainAndKeepsTheSignInFromOtherServers)
{
    // Keeps a proxy named in the environment out of the way to the loopback address.
    setenv("no_proxy", "*", true);
    // The socket is a temporary: it gets a port and closes with this statement, so the first
    // attempt finds no listener.
    const uint16_t port = LoopbackSocket().port; // where nobody listens now
    ASSERT_TRUE(OpenPlatform(false));
    RegisterClassExW({.lpfnWndProc = DefWindowProcW, .lpszClassName = L"RealWebView"});
    const HWND top = CreateWindowExW(0, L"RealWebView", L"Web", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 400, 300);
    bool has_failed = false;
    auto view = CreateWebView(top, {.name_download = {},
                                    .report = [](const WebEvent&) {},
                                    .secret = "czFA==",
                                    .write_failure_page =
                                        [&] {
                                            // This shows that the first attempt has failed. The
                                            // link to WebOptions::again fills the page, so a click
                                            // in the window asks for another attempt.
                                            has_failed = true;
                                            return "<a style='display:block;height:100%' href='" +
                                                   std::string(WebOptions::again) + "'>Again</a>";
                                        }});
    ASSERT_TRUE(view);
    view->Navigate("http://127.0.0.1:" + std::to_string(port) + "/store?czFA==");
    ASSERT_TRUE(RunUntil([&] { return has_failed; }));

    // The same port, now with a listener, so the second attempt can reach the address that failed.
    LoopbackSocket server(INADDR_LOOPBACK, port);
    // Take waits for the request, so it runs in a thread of its own while this one goes on
    // clicking.
    auto request = std::async(std::launch::async, [&] { return server.Take(4096); });
    const POINT middle = ClientToScreen(top, POINT{200, 100});
    for (int tries = 0; tries < 100 && request.wait_for(std::chrono::seconds(0)) != std::future_status::ready; ++tries)
        Do("mousemove " + std::to_string(middle.x) + " " + std::to_string(middle.y) + " click 1 sleep 0.2");
    // The address was opened with the secret as its query, but the server gets app=vorn instead.
    // The blank at the end shows that nothing follows it.
    EXPECT_TRUE(request.get().starts_with("GET /store?app=vorn "));
    view.reset();
    ClosePlatform();
}
