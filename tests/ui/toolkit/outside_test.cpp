// Web pages, cameras and scanners.
#include "platform/capture/scanner.h"
#include "resources/dialogs/main_window.h"
#include "testing/disk.h"
#include "ui/toolkit/capture.h"
#include "ui/toolkit/controls/web_browser.h"
#include "ui/toolkit/fixture.h"

#include <climits>
#include <dlfcn.h>

namespace {

struct OutsideTest : ToolkitTest {
    TestDialog dialog;

    OutsideTest()
    {
        dialog.CreateModeless(dialog::save_workspace::Template, main_window);
        SetWindowPos(dialog.GetWindow(), nullptr, 0, 0, 400, 300, SWP_NOMOVE | SWP_NOZORDER);
        ShowWindow(dialog.GetWindow(), SW_SHOW);
    }
    ~OutsideTest() override
    {
        GetStandInCameras().clear();
        GetStandInScanners().clear();
    }
};

} // namespace

TEST_F(OutsideTest, PagesOpenOnlyWebAddressesAndNameNoFolders)
{
    struct Store : CVX_WebBrowserControl {
        bool TakesDownloads() const override { return true; }
        void OnDownloadComplete(const WebDownload& download, bool succeeded) override
        {
            name = succeeded && download.file.Exists() ? download.name : L"failed";
        }
        std::wstring name;
    } browser;
    browser.Create(dialog, ItemId(11), {10, 100, 210, 250});
    browser.SetHandleEvents(true);
    ASSERT_TRUE(browser.NavigateToFile(CVX_FilePath(L"/hints/a b#1.html")));
    RecordedWebView& page = *RecordedWebView::Over(browser.GetWindow());
    for (const std::string& link : {std::string("file:///bin/sh"), std::string("ssh://x"),
                                    std::string("https://a.example/"), "https://" + std::string(3000, 'a')})
        page.ClickLink(link);
    page.Download("../../order.txt", "bytes");
    RunMessages();
    EXPECT_EQ(TakeOpenedAddresses(), std::vector<std::string>{"https://a.example/"});
    EXPECT_EQ(page.GetAddress(), "file:///hints/a%20b%231.html");
    EXPECT_EQ(browser.name, L"order.txt");
}

TEST_F(OutsideTest, ACameraIsFoundByAPartOfItsName)
{
    struct Red : Camera {
        std::optional<CapturedFrame> TakeFrame() override
        {
            const uint8_t pair[] = {81, 90, 81, 240};
            return ConvertYuyv(pair, 2, 1, 4);
        }
    };
    GetStandInCameras() = {{L"Busy one", [] { return nullptr; }},
                           {L"USB Camera", [] { return std::make_unique<Red>(); }}};
    CVX_WebCamera view;
    view.Create(dialog, ItemId(11), {10, 100, 210, 250});
    EXPECT_FALSE(view.SelectDevice(L"camera"));
    EXPECT_TRUE(view.SelectDevice(L""));
    EXPECT_FALSE(view.Start());
    EXPECT_TRUE(view.SelectDevice(L"Camera") && view.Start());
    Advance(100);
    EXPECT_EQ(PixelAt(view.GetWindow(), 100, 75), RGB(255, 0, 0));
}

TEST_F(OutsideTest, AScanComesAtTheResolutionThatTheScannerTook)
{
    GetStandInScanners() = {{L"Flatbed", [](const ScanRequest& request) {
                                 return ScanResult{CapturedFrame{1, 1, {1, 2, 3}, request.dots_per_inch + 20.0}};
                             }}};
    // The window that stands while scanners are looked for comes first.
    const std::function<void()> confirm = [&] {
        GetDlgItem(GetActiveWindow(), 1002) ? ClickItem(GetActiveWindow(), IDOK) : WhenIdle(confirm);
    };
    WhenIdle(confirm);
    const auto scan = AcquireScan(dialog.GetWindow());
    ASSERT_TRUE(scan);
    EXPECT_EQ(scan->dots_per_inch, 320);
    EXPECT_EQ(scan->image.Row(0)[2], 3);
}

TEST(Scanners, TheLibrarysOwnTestDeviceScans)
{
    // The test driver loses memory now and then: leaks.supp can name it only while it stays loaded.
    std::string driver(PATH_MAX, '\0');
    ASSERT_EQ(dlinfo(dlopen("libsane.so.1", RTLD_NOW), RTLD_DI_ORIGIN, driver.data()), 0);
    ASSERT_TRUE(dlopen((driver.c_str() + std::string("/sane/libsane-test.so.1")).c_str(), RTLD_NOW | RTLD_NODELETE));
    const TemporaryFolder settings;
    FileReplacement drivers(settings.Path() + L"/dll.conf");
    ASSERT_TRUE(drivers.Write("test\n", 5) && drivers.Commit());
    setenv("SANE_CONFIG_DIR", NativePath(settings.Path()).c_str(), 1);
    const std::vector<ScannerEntry> scanners = ListScanners();
    ASSERT_FALSE(scanners.empty());
    const ScanResult result = scanners[0].scan({50});
    ASSERT_TRUE(result.picture) << result.failure;
    EXPECT_EQ(result.picture->dots_per_inch, 50);
    EXPECT_NEAR(result.picture->width, 200 / 25.4 * 50, 1); // all of its glass
    unsetenv("SANE_CONFIG_DIR");
}
