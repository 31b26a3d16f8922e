// The real web engine in a real window.
#include "desktop/hands.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "platform/web/web_view.h"
#include "testing/disk.h"

#include <fstream>

TEST(RealWebView, ReportsLinksAndDownloads)
{
    const TemporaryFolder folder;
    const std::string path = NativePath(folder.Path());
    std::ofstream(path + "/page.html") << "<a href='https://link.example/' style='display:block;height:100%'>Link</a>";
    ASSERT_TRUE(OpenPlatform(false));
    RegisterClassExW({.lpfnWndProc = DefWindowProcW, .lpszClassName = L"RealWebView"});
    const HWND top = CreateWindowExW(0, L"RealWebView", L"Web", WS_OVERLAPPEDWINDOW | WS_VISIBLE, 200, 150, 400, 300);
    const HWND place = CreateWindowExW(0, L"RealWebView", L"", WS_CHILD | WS_VISIBLE, 100, 50, 200, 200, top);
    std::vector<WebEvent> events;
    auto view = CreateWebView(
        place, {true, [&] { return path + "/got.bin"; }, [&](WebEvent event) { events.push_back(event); }});
    ASSERT_TRUE(view);
    view->Navigate("file://" + path + "/page.html");
    const POINT middle = ClientToScreen(place, POINT{100, 100});
    for (int tries = 0; tries < 300 && events.empty(); ++tries) // until the page is there
        Do("mousemove " + std::to_string(middle.x) + " " + std::to_string(middle.y) + " click 1 sleep 0.2");
    ASSERT_FALSE(events.empty());
    EXPECT_EQ(events[0].address, "https://link.example/");

    view->Navigate("data:application/octet-stream,order");
    ASSERT_TRUE(RunUntil([&] { return events.back().kind == WebEvent::Kind::DownloadEnd; }));
    std::string got;
    std::ifstream(events.back().file) >> got;
    EXPECT_TRUE(events.back().succeeded);
    EXPECT_EQ(got, "order");
    view.reset();
    ClosePlatform();
}
