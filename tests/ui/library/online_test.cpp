// The user's ways to and from the service, in the real windows, against a server on loopback.
#include "document/text/installed_fonts.h"
#include "formats/native/digi_file.h"
#include "formats/native/vtel_versions.h"
#include "foundation/app_folders.h"
#include "foundation/encodings/zip_reader.h"
#include "foundation/file_names.h"
#include "foundation/user_folders.h"
#include "imaging/codecs/image_png.h"
#include "library/managers.h"
#include "platform/web/web_view.h"
#include "resources/strings/online.h"
#include "testing/disk.h"
#include "testing/main_window.h"
#include "testing/store_server.h"
#include "testing/window_items.h"
#include "ui/library/account/download_manager.h"
#include "ui/library/account/online_services.h"
#include "ui/library/library_window.h"
#include "ui/library/using_entries.h"
#include "ui/toolkit/controls/tab.h"

#include <deque>

namespace {

using Fault = StoreServer::Fault;
using Texts = std::vector<std::wstring>;

// Adjacent literals are joined by the compiler, so this is one Base64 text. The fixture decodes it
// and hands the bytes to the StoreServer it starts.
constexpr char public_key[] = "MIGfMA0GCSqGSIb3DQEBAQUAA4GNADCBiQKBgQC+G/DWqMCcJQgEF4dooZOqosPRdVItphzVcDD1k+ZFET4o3OjM"
                              "nIrsDah1xvoc3ykjRidBE1H66/36wsbRZsZnrGVQxWOrXKgH/tkt4UbEFkqXPnTk9YKwFN5MHXi8iy0c1utN5EBc"
                              "OginU11Iug4eZmV4TYEeTb4kZaA2ZqI9BwIDAQAB";
// Act and Window compare these with the whole caption of a window. A dialog whose caption differs
// in one character is not recognised, and a step queued for it does not run.
constexpr wchar_t login_title[] = L"Sign In Online", share_title[] = L"Share Project",
                  publish_title[] = L"Publish Content", downloads_title[] = L"Download Manager",
                  store_title[] = L"PLENAR Marketplace";

// A command that opens a modal dialog does not return until the dialog is closed, so a test can't
// operate it in the following line. It queues steps with In or the Expect methods first and then
// sends the command; while the program is idle, Act hands each step the dialog it was queued for.
// Message boxes need no step: Act answers them and notes their texts, which the test collects with
// Told.
struct Online : MainWindowTest {
    Online()
    {
        WheneverIdle([this] { Act(); });
    }
    // The end of each test is a check as well: a step still in the queue means that its dialog did
    // not open, and a text still in messages means a box that the test did not ask about. The
    // logout and the emptied folders keep a saved login, downloaded designs and orders from
    // reaching the next test.
    ~Online() override
    {
        // The idle function holds a pointer to this object, so it is removed before anything else
        // is taken down.
        WheneverIdle({});
        EXPECT_TRUE(expected.empty()) << "a dialog has not opened";
        EXPECT_EQ(messages, Texts());
        account.Logout();
        GetAppFolderSet().design_downloads.DeleteFolderContents(true);
        PathInside(GetAppFolderSet().product, L"Orders").DeleteFolderContents(true);
    }

    // Message boxes are noted and agreed to; in a dialog that is expected its step runs; else workers get their time.
    void Act()
    {
        // An active window that has an item with this number is treated as a message box. That is
        // tested before the queue, so a box that opens above an expected dialog is answered first.
        constexpr int text_of_box = 0xFFF1;
        const HWND active = GetActiveWindow();
        if (active && GetDlgItem(active, text_of_box)) {
            messages.push_back(GetWindowTextW(GetDlgItem(active, text_of_box)));
            EndDialog(active, GetDlgItem(active, IDYES) ? IDYES : IDOK);
        } else if (!expected.empty() && GetWindowTextW(active) == expected.front().first &&
                   (!FindItem(active, 1891) || !IsWindowVisible(FindItem(active, 1891)))) {
            // The step leaves the queue before it runs, because it may open a dialog itself and
            // Act is then entered again. While sharing a project, for example, the step queues two
            // logins and presses the upload button; with its own entry still in front, the login
            // dialog would match nothing and wait forever. A dialog that shows item 1891 is not
            // given a step until the item is hidden again.
            const std::function<void(HWND)> step = std::move(expected.front().second);
            expected.pop_front();
            step(active);
        } else {
            WaitEvent().Wait(1);
        }
    }
    // Steps run strictly in the order they were queued, since Act looks at the front entry alone.
    // Several entries with one title can serve a single dialog that stays open between them.
    void In(const wchar_t* title, std::function<void(HWND)> step) { expected.emplace_back(title, std::move(step)); }
    // Hands over the noted texts and leaves the list empty, so each expectation covers just the
    // boxes since the call before. A test that causes a box has to call this, or the destructor
    // reports the text.
    Texts Told() { return std::exchange(messages, {}); }

    // Takes the first top-level window with exactly this caption and gives null if that one is
    // hidden. A closed tool window that merely hides therefore counts as not there, although a
    // handle obtained earlier still works.
    static HWND Window(std::wstring_view title)
    {
        const std::vector<HWND> all = GetTopLevelWindows();
        const auto found = std::ranges::find(all, title, GetWindowTextW);
        return found != all.end() && IsWindowVisible(*found) ? *found : nullptr;
    }
    // Needs the store window to be shown, because the web view is looked up inside it and
    // dereferenced.
    static RecordedWebView& StorePage() { return *RecordedWebView::Over(FindItem(Window(store_title), 1524)); }
    // The click goes to the direct parent of the button, which may be a page inside the dialog and
    // not the dialog itself.
    static void Push(HWND dialog, int id) { ClickItem(GetParent(FindItem(dialog, id)), id); }
    // Keys go to whichever window has the focus, so that is set first. Selecting all and deleting
    // clears the old text even when the new one is empty, as with the empty password in the login
    // test.
    static void Enter(HWND dialog, int id, std::wstring_view text)
    {
        SetFocus(FindItem(dialog, id));
        Press('A', MOD_CONTROL);
        Press(VK_BACK);
        Type(text);
    }
    // CB_SETCURSEL changes the selection without notifying the parent, so CBN_SELCHANGE is sent by
    // hand; without it the dialog would not learn of the choice. The index counts from 0.
    static void Pick(HWND dialog, int id, int index)
    {
        const HWND list = FindItem(dialog, id);
        SendMessageW(list, CB_SETCURSEL, static_cast<WPARAM>(index));
        SendMessageW(GetParent(list), WM_COMMAND, MakeLong(id, CBN_SELCHANGE), reinterpret_cast<LPARAM>(list));
        RunMessages();
    }
    // The cast is unchecked, so the number must belong to a list view.
    static CVX_ControlListView& List(HWND dialog, int id)
    {
        return *static_cast<CVX_ControlListView*>(FindControl(FindItem(dialog, id)));
    }
    static void ShowPage(HWND dialog, int tabs, int page)
    {
        static_cast<CVX_ControlTab*>(FindControl(FindItem(dialog, tabs)))->SelectPage(page);
    }
    // Does nothing unless TEST_PICTURES names a folder. With it set, the dialog is saved there as
    // a PNG file under the given name, for a person to look at.
    static void Look(HWND dialog, const wchar_t* name)
    {
        if (const char* pictures = std::getenv("TEST_PICTURES"))
            SavePicture(dialog, FromUtf8(pictures) + L"/" + name + L".png");
    }

    // Queues one attempt to sign in; a refused attempt that is to be followed by a good one needs
    // two calls. The step keeps only the pointer to the password, so the text must still exist
    // when the dialog opens, as a literal does.
    void ExpectLogin(const wchar_t* password = StoreServer::password)
    {
        In(login_title, [password](HWND dialog) {
            Enter(dialog, 1229, StoreServer::user);
            Enter(dialog, 1230, password);
            Look(dialog, L"login");
            Push(dialog, IDOK);
        });
    }
    void ExpectCancel(const wchar_t* title)
    {
        In(title, [](HWND dialog) { Push(dialog, IDCANCEL); });
    }
    // To be used only while signed out. The same command logs out a user who is signed in, and the
    // queued step would then be left over and fail the test.
    void SignIn()
    {
        ExpectLogin();
        Command(command::Login);
    }

    // Saves a package with a small rectangle, puts its bytes on sale at the server and returns the
    // order for it, which tests write to a file or let the store page download. The title goes
    // into the package and is what the library finds; file_name is only the name the server gives
    // for the download, and the two may differ.
    std::string SellDesign(uint32_t id, const wchar_t* title, const std::string& file_name)
    {
        CVX_VornDigiFile package;
        package.design_id = id;
        package.flags = IsSecondGeneration;
        package.header.emplace().title = title;
        package.contents.emplace().SetObject(MakeRectangle(0, 0, 2, 3).get());
        // The same file is overwritten by each call, which does no harm because its bytes are read
        // before the return.
        const CVX_FilePath file(folder.Path(L"good"));
        package.SaveFile(file);
        return server.Sell({{id, "vorn2", file_name, *file.ReadAll()}});
    }
    // Waits for the queue of one account's download manager. The kind must be the account that the
    // order went to; the other queue may be idle and would end the wait at once.
    void FinishDownloads(AccountKind kind = SharingAccount)
    {
        while (online.GetDownloadManager(kind).queue.IsRunning())
            WaitEvent().Wait(1);
        Advance(500);
    }
    // Each call writes the same photo.png again and returns its path.
    std::wstring MakePhoto() const
    {
        CVX_Image image;
        image.Allocate(300, 200, 24);
        // A row has 300 pixels of 3 bytes, which is 900 bytes, so i % 900 is the place within the
        // row. Two bytes of each pixel rise from 0 at the left to 899 / 4 = 224 at the right,
        // which still fits a byte, and the third stays at 240.
        for (size_t i = 0; i < image.pixels.size(); i++)
            image.pixels.data()[i] = static_cast<uint8_t>(i % 3 ? i % 900 / 4 : 240);
        WritePngFile(image, CVX_FilePath(folder.Path(L"photo.png")));
        return folder.Path(L"photo.png");
    }

    // Members are built in this order and destroyed in reverse: account is taken from online, so
    // it has to come after it, and the folder outlives the server.
    const TemporaryFolder folder;
    StoreServer server{CVX_Base64Codec::Decode(public_key)};
    OnlineServices& online = window.GetOnline();
    CVX_VornOnlineAccount& account = online.GetAccount(SharingAccount);
    std::deque<std::pair<std::wstring, std::function<void(HWND)>>> expected;
    Texts messages;
};

// Builds the expected text from the program's own string resources, so rewording a message does
// not break a test. The number must exist there, since the loaded text is dereferenced.
std::wstring Text(int id, int number = 0)
{
    return Format(*LoadText(TextId{id}), number);
}

// Four commands and one dropped order make the five equal messages. The dropped file is not
// created at all, so the refusal has to come before anything tries to read it.
TEST_F(Online, WithoutAServiceEachCommandSaysSo)
{
    GetOnlineService().address.clear();
    for (const int id : {command::Login, command::ShareProject, command::PublishContentOnline, command::SyncPurchases})
        Command(id);
    DropFiles(window.GetWindow(), 300, 300, {folder.Path(L"a.vornorder")});
    EXPECT_EQ(Told(), Texts(5, Text(62900)));
}

// One Login command serves all the attempts up to the successful one, because each refusal leaves
// the dialog open for the next queued step.
TEST_F(Online, TheLoginDialogStaysUntilTheServerAgrees)
{
    ExpectLogin(L"");
    ExpectLogin(L"wrong");
    for (const Fault fault : {Fault::ErrorPage, Fault::FriendlyErrorPage, Fault::Breaks, Fault::None}) {
        // The fault is set by a step of its own, between two attempts. Called directly in the
        // loop, Fail would run four times before the dialog opens, and only the last value, None,
        // would be in force.
        In(login_title, [=, this](HWND) { server.Fail("login", fault); });
        ExpectLogin();
    }
    Command(command::Login);
    // One message for each failed attempt, in order: empty password, wrong password, error page,
    // friendly error page, broken connection. The sixth attempt succeeds silently.
    EXPECT_EQ(Told(), (Texts{Text(344), Text(832), Text(479), Text(62902, 4), Text(479)}));
    EXPECT_TRUE(account.IsReady());

    In(L"Preferences", [this](HWND dialog) {
        ShowPage(dialog, 3000, 4);
        Look(dialog, L"preferences");
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, 3053)), L"Logout (Änna)");
        EXPECT_FALSE(IsWindowVisible(FindItem(dialog, 3056)));
        // Logging out takes effect at once. The dialog is cancelled afterwards, and the saved
        // login must be gone all the same.
        Push(dialog, 3053);
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, 3053)), L"Login...");
        Push(dialog, IDCANCEL);
    });
    Command(command::Preferences);
    EXPECT_FALSE(account.LoadSavedLogin());

    // With a server that doesn't answer, the dialog is caught in the middle of its attempt: OK is
    // disabled, Cancel still works, and no record of an account may remain afterwards.
    server.Fail("login", Fault::Silent);
    In(login_title, [](HWND dialog) {
        Enter(dialog, 1229, L"a");
        Enter(dialog, 1230, L"b");
        Push(dialog, IDOK);
        Look(dialog, L"login_waiting");
        EXPECT_FALSE(IsWindowEnabled(FindItem(dialog, IDOK)));
        Push(dialog, IDCANCEL);
    });
    Command(command::Login);
    EXPECT_FALSE(account.GetRecord());
}

// The first order is refused a sign-in and opens no download window, but it is kept: after the
// sign-in for the second order, both rows reach "Done".
TEST_F(Online, AnOrderFromTheStoreWaitsForTheSignInAndEndsOnTheMat)
{
    Command(command::GetShapes);
    EXPECT_EQ(StorePage().GetAddress(), ToUtf8(GetOnlineService().address));
    Look(Window(store_title), L"store");

    ExpectCancel(login_title);
    // Two things are tried at once: the ending of the order is in capitals, and the server's file
    // name tries to climb two folders up. The check further down expects plain Lantern.vorn2
    // inside the downloads folder.
    StorePage().Download("first.VORNORDER2", SellDesign(11, L"Lantern", "../../Lantern.vorn2"));
    RunMessages();
    EXPECT_FALSE(Window(downloads_title));

    ExpectLogin();
    // An order with the older ending still belongs to the sharing account when it comes from the
    // store page. Dropped on the window, the same ending leads to the first account, as a later
    // test shows.
    StorePage().Download("second.vornorder", SellDesign(12, L"Kite", "Kite.vorn2"));
    RunMessages();
    FinishDownloads();
    Look(Window(downloads_title), L"downloads");
    for (const int row : {0, 1})
        EXPECT_EQ(List(Window(downloads_title), 3000).GetItem(row, 2)->text, L"Done");

    const CVX_VornFileEntry* found = GetContentLibrary()->designs.Search(L"Lantern");
    ASSERT_TRUE(found && found->Files().size() == 1);
    EXPECT_TRUE(PathInside(GetAppFolderSet().design_downloads, L"Lantern.vorn2").Exists());
    UseEntries(window, WatchedEntries(GetContentLibrary()->designs, found->Files()));
    EXPECT_EQ(window.GetSelectionCount(), 1);

    // A page of HTML under the name of an order must be turned down with a message and not be
    // queued.
    StorePage().Download("third.vornorder2", "<html>Sorry</html>");
    RunMessages();
    EXPECT_EQ(Told(), Texts{Text(62904)});

    // The address carries the project as p, the number of missing designs as d, and then each one
    // numbered from 1: two designs give d=2, d1=70 and d2=80.
    online.AskForMissingDesigns(5, {70, 80});
    EXPECT_EQ(Told(), Texts{Text(482)});
    EXPECT_TRUE(StorePage().GetAddress().ends_with("/projects/project_requirements.php?p=5&d=2&d1=70&d2=80&app=vorn"));
}

TEST_F(Online, TheStoreForgetsWhoLogsOut)
{
    SignIn();
    Command(command::GetShapes);
    StorePage().ClickLink("https://shop.example/basket");
    Command(command::Login); // which is "Logout" now
    EXPECT_FALSE(Window(store_title));

    // Here the store is opened before the sign-in. Signing in must lead the open page to the start
    // of the marketplace, not back to the basket visited earlier.
    Command(command::GetShapes);
    SignIn();
    EXPECT_TRUE(StorePage().GetAddress().ends_with("/plenar-marketplace?app=vorn"));
}

TEST_F(Online, ADroppedOrderStaysAndSyncFetchesOnlyWhatIsMissing)
{
    const CVX_FilePath order(folder.Path(L"a.vornorder2"));
    order.WriteAll(SellDesign(11, L"Lantern", "Lantern.vorn2"), true);
    server.Fail("download", Fault::Breaks);
    ExpectLogin();
    DropFiles(window.GetWindow(), 300, 300, {order.GetPath()});
    FinishDownloads();
    const HWND downloads = Window(downloads_title);
    EXPECT_EQ(List(downloads, 3000).GetItem(0, 2)->text, L"Failed");
    // The order file has to survive a failed download, since it is the user's own and may be
    // needed again.
    EXPECT_TRUE(order.Exists());
    Push(downloads, IDCANCEL);
    EXPECT_FALSE(Window(downloads_title));
    Command(command::Downloads);
    EXPECT_TRUE(Window(downloads_title));
    server.Fail("download", Fault::None);
    // Cancel only hid the window, so the handle from before is still good. Button 3002 tries the
    // failed row again, and 3005 then clears the finished one.
    Push(downloads, 3002);
    FinishDownloads();
    Push(downloads, 3005);
    EXPECT_EQ(List(downloads, 3000).GetItemCount(), 0);

    // Opens the sync dialog and runs the step once item 3002 has disappeared, which marks the end
    // of the listing. The loop has to run messages as well as wait, or the dialog would not get to
    // hide the item.
    const auto when_listed = [this](std::function<void(HWND)> step) {
        In(L"Sync Library", [step](HWND dialog) {
            while (IsWindowVisible(FindItem(dialog, 3002))) {
                WaitEvent().Wait(1);
                RunMessages();
            }
            step(dialog);
        });
        Command(command::SyncPurchases);
    };
    when_listed([](HWND dialog) {
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, 3001)), Text(62914));
        Push(dialog, IDCANCEL);
    });

    SellDesign(12, L"Kite", "Kite.vorn2");
    SellDesign(13, L"Owl", "Owl.vorn2");
    account.session.Reset(); // as after a start
    server.Answer("download", "156");
    when_listed([](HWND dialog) {
        Look(dialog, L"sync");
        EXPECT_EQ(List(dialog, 3000).GetItemCount(), 2);
        // Row 0 is Kite, so only number 13 is fetched. That is why the next dialog names "Item 13"
        // and the download list ends with a single row.
        List(dialog, 3000).SetItem({.index = 0, .checked = false});
        Push(dialog, IDOK);
    });
    // This can be queued after the sync command, because the answer "156" comes only with the
    // download, during the wait below.
    In(L"Not Purchased", [](HWND dialog) {
        Look(dialog, L"not_purchased");
        EXPECT_EQ(List(dialog, 3000).GetItem(0)->text, L"Item 13");
        Push(dialog, IDOK);
    });
    FinishDownloads();
    EXPECT_EQ(List(downloads, 3000).GetItemCount(), 1);

    server.Fail("sync_check", Fault::ErrorPage);
    Command(command::SyncPurchases);
    EXPECT_EQ(Told(), Texts{Text(479)});
    // Without a session, syncing has to sign in afresh with the saved login. No step is queued for
    // a login dialog, so the test would hang if one opened.
    account.session.Reset();
    server.Fail("login", Fault::ErrorPage); // no password would mend that
    Command(command::SyncPurchases);
    EXPECT_EQ(Told(), Texts{Text(479)});
}

// Checks that the two accounts are kept apart: the download runs in the first account's manager,
// and the sharing account has no record afterwards. Button 3056 in the preferences then logs out
// the first account alone.
TEST_F(Online, ADroppedOrderOfTheOlderTypeIsTheFirstAccounts)
{
    const CVX_FilePath order(folder.Path(L"a.vornorder"));
    order.WriteAll(SellDesign(11, L"Lantern", "Lantern.vorn2"), true);
    ExpectLogin();
    DropFiles(window.GetWindow(), 300, 300, {order.GetPath()});
    FinishDownloads(FirstAccount);
    EXPECT_EQ(List(Window(downloads_title), 3000).GetItem(0, 2)->text, L"Done");
    EXPECT_FALSE(account.GetRecord());

    In(L"Preferences", [](HWND dialog) {
        ShowPage(dialog, 3000, 4);
        Push(dialog, 3056);
        Push(dialog, IDCANCEL);
    });
    Command(command::Preferences);
    EXPECT_FALSE(online.GetAccount(FirstAccount).LoadSavedLogin());
}

TEST_F(Online, DesignsOfOneNameAreBothKeptAndAMatIsFiled)
{
    SignIn();
    const auto fetch = [this](const std::string& text) {
        const CVX_FilePath order(folder.Path(L"a.vornorder2"));
        order.WriteAll(text, true);
        online.OpenOrderFile(order);
        FinishDownloads();
    };
    fetch(SellDesign(11, L"Star", "Star.vorn2"));
    // The order is kept in a variable so that the very same one can be opened twice. The second
    // design called Star must get a file of its own, while repeating its order adds none: two
    // files, with the numbers 11 and 12.
    const std::string second = SellDesign(12, L"Star", "Star.vorn2");
    fetch(second);
    fetch(second);
    CVX_FilePathList files;
    GetAppFolderSet().design_downloads.ListFolder(files);
    EXPECT_EQ(files.size(), 2u);
    EXPECT_EQ(online.CollectOwnedIds(ContentType::SecondGenerationDesigns).designs, (std::vector<uint32_t>{11, 12}));

    // The content is a copy of the Mug mat that comes with the program, so the library finds Mug
    // twice although the server calls the file Cup. The fixture doesn't empty the folder of the
    // user's mats, hence the line at the end.
    fetch(server.Sell({{13, "vornmat", "Cup.vornmat", *GetAppFolderFile(L"Mats/Mug.vornmat").ReadAll()}}));
    EXPECT_EQ(GetContentLibrary()->mats.Search(L"Mug")->Files().size(), 2u);
    GetAppFolderSet().my_mats.DeleteFolderContents(false);
}

TEST_F(Online, KeysInItsWindowsLeaveTheDesignAlone)
{
    // The selected rectangle is the bait: a key that leaked through to the main window would
    // delete it, move it or undo its creation, and the description of the project would change.
    Select({&AddRectangle(1, 1, 4, 3)});
    const Design before = DescribeProject();
    online.GetDownloadManager(SharingAccount).Show();
    Command(command::PublishContentOnline);
    Push(Window(publish_title), 1618);
    for (const HWND item : {FindItem(Window(downloads_title), 3000), FindItem(Window(publish_title), 1619),
                            FindItem(Window(publish_title), 1658)}) {
        SetFocus(item);
        Press(VK_DELETE);
        Press(VK_RIGHT);
        EXPECT_EQ(DescribeProject(), before);
        Press('Z', MOD_CONTROL);
        EXPECT_EQ(DescribeProject(), before);
    }
}

// Fills in the dialog page by page, uploads twice, then unpacks what the server received and
// compares it with the project.
TEST_F(Online, ASharedProjectArrivesWhole)
{
    AddRectangle(1, 1, 4, 3);
    Project().info.prices[1] = 350; // which the list doesn't have
    In(share_title, [this](HWND dialog) {
        // An upload without a title and then one without a category are refused, each with its own
        // message. The slash in the title can't be part of a file name, so the package inside the
        // archive is expected as Boxes_Bags.
        Push(dialog, 1572);
        Enter(dialog, 1582, L"Boxes/Bags");
        Push(dialog, 1572);
        EXPECT_EQ(Told(), (Texts{Text(512), Text(513)}));
        Pick(dialog, 1584, 7);
        Pick(dialog, 1807, 7);
        Enter(dialog, 1588, L"gift");
        Look(dialog, L"share_general");

        ShowPage(dialog, 1564, 1);
        NextFile(MakePhoto());
        Push(dialog, 1581);
        Pick(dialog, 1578, 1);
        Pick(dialog, 1776, 0);
        Look(dialog, L"share_images");
        Click(FindItem(dialog, 1565));
        EXPECT_EQ(Told(), Texts{Text(62927)});
        EXPECT_EQ(List(dialog, 1573).GetSelectedIndex(), 1);
        // The spaces around the address must be trimmed; the package is checked for the bare
        // address in its second preview entry.
        Enter(dialog, 1579, L" https://a.example/b.mp4 ");

        ShowPage(dialog, 1564, 2);
        Pick(dialog, 1589, 1);
        Enter(dialog, 1590, L"Fold first");
        Push(dialog, 1595);
        Look(dialog, L"share_help");

        ExpectLogin(L"wrong");
        ExpectLogin();
        Push(dialog, 1572);
        EXPECT_EQ(Told(), (Texts{Text(832), Text(523)}));
        EXPECT_EQ(GetWindowTextW(FindItem(dialog, 1569)), L"Hi, Änna");
        // The title is already on the server now, so the program asks whether to replace it. Act
        // answers yes, and this second request must carry replace=1, which the first must not.
        Push(dialog, 1572);
        EXPECT_EQ(Told(), (Texts{Format(*LoadText(text::YouHaveAlreadyUploadedAProject), L"Boxes/Bags"), Text(523)}));
        Push(dialog, IDCANCEL);
    });
    Command(command::ShareProject);

    auto uploads = server.Requests("uploadproj");
    ASSERT_EQ(uploads.size(), 2u);
    EXPECT_TRUE(!uploads[0].fields.contains("replace") && uploads[1].fields["replace"] == "1");
    const CVX_FilePath archive(folder.Path(L"got.zip"));
    archive.WriteAll(uploads[1].fields["upload_file1"], true);
    CVX_VornDigiFile package;
    ASSERT_TRUE(UnzipArchive(archive, CVX_FilePath(folder.Path()), true));
    ASSERT_TRUE(package.LoadFile(CVX_FilePath(folder.Path(L"Boxes_Bags.vornvtel"))));
    EXPECT_TRUE(package.header->artist == StoreServer::user && package.header->category == L"Boxes & Bags");
    EXPECT_EQ(package.prices, (std::array<uint16_t, 4>{400, 350, 0, 0}));
    EXPECT_EQ(package.preview->entries.at(1).address, L"https://a.example/b.mp4");
    EXPECT_NE(package.instructions->files.at(0).Read()->find("Fold first"), std::string::npos);
    // Recorded before the package's document is loaded, because the call to NewProject in that
    // line leaves this project behind.
    const Design shared = DescribeProject();
    const std::optional<CVX_FilePath> document = package.document->document.CopyTo(CVX_FilePath(folder.Path()));
    ASSERT_TRUE(document && CVX_VornVtelReader().Load(*document, NewProject(), InsertDocument | ReplaceEmptyPage));
    EXPECT_EQ(DescribeProject().places, shared.places);
}

TEST_F(Online, NoFailedUploadCountsAsSent)
{
    SignIn();
    AddRectangle(1, 1, 4, 3);
    Command(command::PublishContentOnline);
    const HWND publisher = Window(publish_title);
    Push(publisher, 1618);
    Pick(publisher, 1650, 3);
    // Tries three faults on the checking page and then on the uploading page, six failed attempts
    // in all. The first page has to be set right before the second is tried, because the upload is
    // reached only after a successful check.
    const auto fail = [this](HWND dialog, int button, const char* check, const char* upload) {
        for (const char* page : {check, upload}) {
            for (const Fault fault : {Fault::ErrorPage, Fault::FriendlyErrorPage, Fault::Breaks}) {
                server.Fail(page, fault);
                Push(dialog, button);
                EXPECT_EQ(Told(), Texts{Text(516, 1000)}) << page;
            }
            server.Fail(page, Fault::None);
        }
    };
    Enter(publisher, 1658, L"Rose");
    fail(publisher, 1672, "uploadcheck", "upload3");
    server.Answer("uploadcheck", "136");
    Push(publisher, 1672);
    EXPECT_EQ(Told(), Texts{L"Invalid user"});
    EXPECT_EQ(List(Window(publish_title), 1619).GetItemCount(), 1);

    // Title and category are filled in beforehand so that the dialog's own checks pass and each
    // press reaches the server.
    Project().info.title = L"Box";
    Project().info.category = L"Cards";
    In(share_title, [&](HWND dialog) {
        fail(dialog, 1572, "uploadprojcheck", "uploadproj");
        server.Fail("uploadprojcheck", Fault::Silent);
        // Shortens how long a silent server is waited for, so that the attempt ends in the
        // ordinary failure message.
        GetOnlineService().standstill = 1;
        Push(dialog, 1572);
        EXPECT_EQ(Told(), Texts{Text(516, 1000)});
        Push(dialog, IDCANCEL);
    });
    Command(command::ShareProject);
}

TEST_F(Online, TextsDrawingsAndFontsBecomePackages)
{
    window.PasteText(L"Hi");
    Command(command::SelectAll);
    Command(command::PublishContentOnline);
    const HWND dialog = Window(publish_title);
    Push(dialog, 1618);
    Enter(dialog, 1658, L"Hi");
    ReplaceWholeFile(folder.Path(L"Dot.svg"), "<svg xmlns='http://www.w3.org/2000/svg'><circle r='9'/></svg>");
    NextFiles({folder.Path(L"Dot.svg"), FromUtf8(FindInstalledFont(L"DejaVu Sans", false, false).file)});
    Push(dialog, 1610);
    List(dialog, 1619).SelectItem(0);
    Pick(dialog, 1650, 1);
    Push(dialog, 1615);

    EXPECT_TRUE(window.GetMyLibraryDialog().IsShown());
    Look(window.GetMyLibraryDialog().GetWindow(), L"test_folder");

    CVX_VornDigiFile text, drawing, letters;
    ASSERT_TRUE(text.LoadFile(PathInside(GetLibraryTestFolder(), L"test_Hi.vorn")));
    const ObjectPtr design = text.contents->LoadDesign();
    // The two letters come back as a group with two children and not as a text object, so whoever
    // receives the package can do without the font.
    EXPECT_TRUE(design->GetType() == CVX_VornObjectType::Group && design->Children().size() == 2) << "needs no font";
    EXPECT_TRUE(drawing.LoadFile(PathInside(GetLibraryTestFolder(), L"test_Dot.vorn")) && drawing.contents);
    EXPECT_TRUE(letters.LoadFile(PathInside(GetLibraryTestFolder(), L"test_DejaVuSans.vornfont")) && letters.font);
    Pick(dialog, 1609, 1);
    Look(dialog, L"publish_kinds");
}

TEST_F(Online, DesignsArePublishedAndReplacedAsTheUserChooses)
{
    Command(command::PublishContentOnline);
    const HWND dialog = Window(publish_title);
    CVX_ControlListView& list = List(dialog, 1619);
    Push(dialog, 1672);
    Push(dialog, 1618);
    // The first message is for uploading an empty list, the second for adding a design while
    // nothing is selected.
    EXPECT_EQ(Told(), (Texts{Text(521), Text(524)}));

    Select({&AddRectangle(1, 1, 4, 3), &AddRectangle(3, 2, 2, 4)});
    Push(dialog, 1618);
    EXPECT_EQ(list.GetItem(0)->text, L"<Group>");
    Enter(dialog, 1658, L"Rose");
    Enter(dialog, 1651, L"red");
    // The second file does not exist. It is passed over without a message, and the list ends up
    // with two rows, the group and the photo.
    NextFiles({MakePhoto(), folder.Path(L"gone.svg")});
    Push(dialog, 1610);
    Enter(dialog, 1651, L"blue");

    // With both rows selected and their keywords different, the field is shown empty. What is
    // picked now goes to both rows, but the empty field must not overwrite "red" and "blue".
    list.SelectItem(0); // both
    EXPECT_EQ(GetWindowTextW(FindItem(dialog, 1651)), L"");
    Pick(dialog, 1650, 17);
    Pick(dialog, 1656, 3);
    EXPECT_EQ(list.GetItem(1, 3)->text, L"1.50");
    list.SelectItem(1, false);
    EXPECT_EQ(GetWindowTextW(FindItem(dialog, 1651)), L"red") << "what differed has stayed";
    Look(dialog, L"publish_info");
    ShowPage(dialog, 1614, 1);
    NextFile(MakePhoto());
    Push(dialog, 1643);
    EXPECT_EQ(list.GetItem(0, 4)->text, L"2");
    Look(dialog, L"publish_images");
    ShowPage(dialog, 1614, 2);
    Pick(dialog, 1663, 2);
    Push(dialog, 1667);
    EXPECT_EQ(Told(), Texts{Text(528)});
    Look(dialog, L"publish_instructions");
    Pick(dialog, 1663, 1);
    Push(dialog, 1667);
    Look(Window(L"Hints"), L"hints");
    SendMessageW(Window(L"Hints"), WM_CLOSE);

    ExpectLogin();
    Push(dialog, 1617);
    EXPECT_EQ(Told(), Texts{Text(523)});
    const auto expect_replace = [this](bool ticked) {
        // Leaving the design unticked means that nothing is sent, so the server still has the one
        // upload from before. Ticking it brings a second request, marked with replace=1.
        In(L"Replace Designs", [ticked](HWND question) {
            Look(question, L"replace");
            EXPECT_EQ(List(question, 1670).GetItem(0, 1)->text, L"Rose");
            List(question, 1670).SetItem({.index = 0, .checked = ticked});
            Push(question, 1671);
        });
    };
    expect_replace(false);
    Push(dialog, 1617);
    EXPECT_EQ(server.Requests("upload3").size(), 1u) << "nothing is left to send";
    expect_replace(true);
    Push(dialog, 1672);
    EXPECT_EQ(Told(), Texts{Text(523)});
    EXPECT_EQ(server.Requests("upload3").at(1).fields["replace"], "1");

    // A save that fails keeps the items from "New Project".
    NextFile(folder.Path(L"missing/a.vornproj"));
    Choose(dialog, command::PublishNewProject);
    EXPECT_EQ(Told(), (Texts{Text(144), Text(141)}));
    NextFile(folder.Path(L"a.vornproj"));
    Choose(dialog, command::PublishNewProject);
    EXPECT_EQ(Told(), Texts{Text(144)});
    EXPECT_EQ(list.GetItemCount(), 0);
    NextFile(folder.Path(L"a.vornproj"));
    Choose(dialog, command::PublishOpenProject);
    ASSERT_EQ(list.GetItemCount(), 2);

    Push(dialog, 1615);
    window.GetMyLibraryDialog().Show(false);
    for (const wchar_t* name : {L"test_Rose.vorn", L"test_photo.vornpat"})
        EXPECT_TRUE(PathInside(GetLibraryTestFolder(), name).Exists());
    Pick(dialog, 1609, 1);
    ShowPage(dialog, 1614, 0);
    Look(dialog, L"publish_collection");
    // For a collection this button is disabled, and removing the selected row only brings a
    // message.
    EXPECT_FALSE(IsWindowEnabled(FindItem(dialog, 1617)));
    list.SelectItem(1);
    Push(dialog, 1611);
    EXPECT_EQ(Told(), Texts{Text(62958, 2)});
    EXPECT_EQ(list.GetItemCount(), 2) << "the collection's own row stays";
}

} // namespace
