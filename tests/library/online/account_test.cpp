/*
 * Runs sign-in, server replies, order files and the download queue against a StoreServer object
 * whose answers and faults each test sets. The fixture holds one account, and both its session and
 * its queue work on that account. Where downloads are tested, a sealed order is parsed into queue
 * items, StartNext sets the queue going, and the test waits on events until the queue stops. It
 * then compares item states, files on disk and the requests the server recorded. App folders,
 * preferences and saved logins outlive a fixture object, so its destructor clears what a test left
 * behind.
 */
#include "foundation/app_folders.h"
#include "foundation/file_names.h"
#include "foundation/settings/preferences.h"
#include "foundation/settings/registry_key.h"
#include "foundation/user_folders.h"
#include "library/content.h"
#include "library/online/download_queue.h"
#include "library/online/online_account.h"
#include "library/online/update_check.h"
#include "platform/windows/testing.h"
#include "testing/disk.h"
#include "testing/store_server.h"

#include <gtest/gtest.h>

namespace {

using namespace online_code;
using Fault = StoreServer::Fault;
using State = CVX_VornDownloadItem::State;
using Names = std::vector<std::string>;

struct Account : testing::Test {
    Account()
    {
        CreateProductTempFolder();
        folders.CreateFolders();
    }
    // The body runs while the members still exist, so Logout can still use the server and the
    // preferences. The folders come by reference from GetAppFolderSet and do not belong to the
    // fixture, so files left in them would turn up in the next test's Downloads list.
    ~Account() override
    {
        account.Logout();
        for (const CVX_FilePath& folder :
             {folders.design_downloads, folders.project_downloads, folders.pattern_downloads})
            folder.DeleteFolderContents(true);
        PathInside(folders.product, L"Orders").DeleteFolderContents(true);
    }

    int32_t Login(const wchar_t* password = StoreServer::password)
    {
        return account.session.Login(StoreServer::user, password, progress);
    }

    // One StartNext carries the queue through its items. The loop only waits for events until
    // nothing runs, then returns the states in queue order. Items that failed or were cancelled
    // earlier are started again by the same call, which the retry test relies on.
    std::vector<State> RunQueue()
    {
        EXPECT_TRUE(queue.StartNext());
        while (queue.IsRunning())
            WaitEvent().Wait(2);
        std::vector<State> states;
        for (const CVX_VornDownloadItem& item : queue.GetItems())
            states.push_back(item.state);
        return states;
    }

    // Gives paths relative to the user folder; the extra 1 in substr skips the separator after the
    // root. Only regular files with "Downloads" somewhere in that path count. Directory iteration
    // has no fixed order, so the names are sorted before they are compared with a literal list.
    Names Downloads() const
    {
        Names names;
        const std::string root = NativePath(folders.user.GetPath());
        for (const auto& entry : std::filesystem::recursive_directory_iterator(root)) {
            if (const std::string name = entry.path().string().substr(root.size() + 1);
                entry.is_regular_file() && name.find("Downloads") != name.npos)
                names.push_back(name);
        }
        std::ranges::sort(names);
        return names;
    }

    // Declaration order matters: the platform is built first and destroyed last, and the account
    // must come before the queue that is constructed from it.
    HeadlessPlatform platform;
    const CVX_VornAppFolderSet& folders = GetAppFolderSet();
    StoreServer server;
    CVX_VornPublishProgress progress;
    CVX_VornOnlineAccount account{SharingAccount};
    CVX_VornDownloadQueue queue{account};
};

TEST_F(Account, ASignInLastsUntilLogoutAndBelongsToItsKindAndThisUser)
{
    ASSERT_EQ(Login(), Success);
    EXPECT_TRUE(account.IsReady());
    // Empties the accounts held in memory, so that next_run has to get its login from what was
    // saved.
    GetPreferences().accounts = {};

    CVX_VornOnlineAccount next_run(SharingAccount);
    EXPECT_FALSE(CVX_VornOnlineAccount(FirstAccount).LoadSavedLogin());
    ASSERT_TRUE(next_run.LoadSavedLogin());
    EXPECT_EQ(next_run.GetRecord()->user_number, StoreServer::user_number);
    // A loaded login restores the record, but the account is ready only after the server has
    // accepted a sign-in.
    EXPECT_FALSE(next_run.IsReady());

    // With the connection broken the saved credentials must survive, so the same object signs in
    // once the fault is lifted.
    server.Fail("login", Fault::Breaks);
    EXPECT_EQ(next_run.session.LoginWithSavedCredentials(progress), NoReply);
    EXPECT_FALSE(next_run.IsReady());
    server.Fail("login", Fault::None);
    EXPECT_EQ(next_run.session.LoginWithSavedCredentials(progress), Success) << "a lost connection forgets nothing";

    // The key lies in a file of its own that only its owner may read or write. With that file gone
    // the saved settings no longer yield a login.
    const std::filesystem::path secret = NativePath(GetStateFolderPath() + L"/orvelle-account.key");
    EXPECT_EQ(status(secret).permissions(), static_cast<std::filesystem::perms>(0600));
    remove(secret);
    EXPECT_FALSE(next_run.LoadSavedLogin()) << "the settings alone open no password";

    // Signing in again gives Logout something to erase; without it the missing values below would
    // prove little.
    ASSERT_EQ(Login(), Success);
    account.Logout();
    const CVX_RegistryKey key(RegOpenKeyExW(L"SOFTWARE\\Tessivane\\Orvelle"));
    for (const wchar_t* name : {L"user_ds2", L"stoken2", L"share_username2"})
        EXPECT_FALSE(RegQueryValueExW(key.key, name));
}

TEST_F(Account, NothingButARecordSignsIn)
{
    EXPECT_EQ(Login(L"wrong"), WrongPassword);
    for (const auto& [fault, code] : {std::pair{Fault::ErrorPage, NoReply}, {Fault::FriendlyErrorPage, BadRecord}}) {
        server.Fail("login", fault);
        EXPECT_EQ(Login(), code);
    }
    // 222 and 333 have codes of their own. Another number is added to 100, so 42 gives 142, and an
    // empty reply gives 100 alone.
    for (const auto& [reply, code] : {std::pair{"222", 1}, {"333", 2}, {"42", 142}, {"", 100}}) {
        server.Answer("login", reply);
        EXPECT_EQ(Login(), code) << reply;
    }
    // None of the failed attempts may leave a session or a saved login. The upload check then
    // gives zero, the same value that a "0" reply gives in RepliesBecomeCodes.
    EXPECT_FALSE(account.session.IsReady() || account.LoadSavedLogin());
    EXPECT_FALSE(account.session.UploadProjectCheck(L"Box", progress));

    // Without an address no request goes out. The count of 7 is one wrong password, two faults and
    // four replies; this eighth attempt does not reach the server.
    GetOnlineService().address.clear();
    EXPECT_EQ(Login(), NoReply);
    EXPECT_EQ(server.Requests("login").size(), 7u);
}

TEST_F(Account, RepliesBecomeCodes)
{
    ASSERT_EQ(Login(), Success);
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"package"));
    file.WriteAll("bytes", true);
    using Row = std::pair<const char*, int32_t>;
    // Here 555 means success like 0, and a plain number such as 7 passes through unchanged. 222
    // and 333 become 1001 and 1002, and a reply that is empty or not a number becomes 1000.
    for (const auto& [reply, code] :
         {Row{"0", 0}, {"555", 0}, {"7", 7}, {"222", 1001}, {"333", 1002}, {"", 1000}, {"<p>", 1000}}) {
        server.Answer("uploadproj", reply);
        EXPECT_EQ(account.session.UploadProject(file, {}, progress), code) << reply;
    }
    for (const auto& [reply, code] : {Row{"0", 0}, {"150", 150}, {";", 1000}, {"<p>", 1000}}) {
        server.Answer("uploadprojcheck", reply);
        EXPECT_EQ(account.session.UploadProjectCheck(L"Box", progress), code) << reply;
    }
    std::vector<uint32_t> known;
    // The reply is a code, a count and then that many numbers: "150;2;7;9" yields 150 with 7 and
    // 9. "150;3;1;2" promises three but brings two, so it is refused as 1000. The list is compared
    // only after the last row, so the later replies must leave 7 and 9 in place.
    for (const auto& [reply, code] :
         {Row{"150;2;7;9", 150}, {"150;3;1;2", 1000}, {"150", 150}, {"0", 0}, {"<p>", 1000}}) {
        server.Answer("uploadcheck", reply);
        EXPECT_EQ(account.session.UploadCheck(1, {L"Rose", L"Bär"}, known, progress), code) << reply;
    }
    EXPECT_EQ(known, (std::vector<uint32_t>{7, 9}));
    // Titles travel as Base64 of their UTF-8 bytes, numbered from t1. "Bär" is four bytes in
    // UTF-8, which gives QsOkcg==.
    EXPECT_EQ(server.Requests("uploadcheck")[0].body,
              "v1=" + CVX_Base64Codec::Encode("s1@4173:s2@1:s5@2") + "&t1=Um9zZQ==&t2=QsOkcg==");

    // The content type decides which list is sent. Designs send the first, here empty, as a count
    // of 0; projects send the second as its count 2 and then "2;3". The other list does not appear
    // in the body.
    account.session.SyncCheck(ContentType::Designs, {}, {1}, queue, progress);
    account.session.SyncCheck(ContentType::Projects, {1}, {2, 3}, queue, progress);
    EXPECT_EQ(server.Requests("sync_check")[0].body, "v1=0");
    EXPECT_EQ(server.Requests("sync_check")[1].body, "&v3=2&v4=2;3");
}

TEST_F(Account, OnlyTheStoresOwnSecureHostGetsTheToken)
{
    GetOnlineService().address = L"https://shop.example/market";
    // The token is added only for https with the store's exact host and port. Case in the host and
    // a different path do not matter. A longer host name, a store name standing before an @ as
    // user info, or another port gets just the app mark. An address that already has a query is
    // continued with & instead of ?.
    const std::pair<const wchar_t*, const wchar_t*> pages[] = {{L"https://shop.example/market", L"?T"},
                                                               {L"https://SHOP.example/p?d=1", L"&T"},
                                                               {L"http://shop.example/market", L"?app=vorn"},
                                                               {L"https://shop.example.evil.example/", L"?app=vorn"},
                                                               {L"https://shop.example@evil.example", L"?app=vorn"},
                                                               {L"https://shop.example:8/?a", L"&app=vorn"}};
    for (const auto& [address, query] : pages)
        EXPECT_EQ(AddSignInQuery(address, "T"), std::wstring(address) + query);
    // When the store address itself is plain http, even a matching host gets no token. The query
    // goes before the # fragment, since what follows # is not sent to a server.
    GetOnlineService().address = L"http://shop.example/market";
    EXPECT_EQ(AddSignInQuery(L"http://shop.example/#top", "T"), L"http://shop.example/?app=vorn#top");
}

TEST_F(Account, TheUpdateServerNamesAVersion)
{
    using Version = std::optional<ProgramVersion>;
    // A version needs both numbers: "1.2" with a line end gives {1, 2}, while "3" alone gives
    // none.
    for (const auto& [reply, version] :
         {std::pair<const char*, Version>{"1.2\n", {{1, 2}}}, {"3", {}}, {"", {}}, {"<p>a.b", {}}}) {
        server.Answer("version", reply);
        EXPECT_EQ(FetchOfferedVersion(), version) << reply;
    }
    GetOnlineService().update_address.clear();
    EXPECT_FALSE(CheckForUpdate());
}

TEST_F(Account, BadOrdersAddNothing)
{
    ASSERT_EQ(Login(), Success);
    const std::string item = "<file i='1' k='2' s='3' ft='vorn' c='' n='a'/>";
    // One complete item is followed by one with number 0 and empty type and name, and by one
    // lacking most attributes. The last two are skipped without spoiling the order, hence a queue
    // of one below.
    const std::string xml =
        "<r><salesorder>" + item + "<file i='0' k='2' s='3' ft='' c='' n=''/><file i='5'/></salesorder></r>";
    const std::string good = StoreServer::Seal(xml);
    const TemporaryFolder folder;
    const CVX_FilePath file(folder.Path(L"order"));
    // In turn: sealed for user 78, cut short by one character, an extra digit in front, twelve
    // zeros in front, no salesorder element, and nothing at all. The count of one after the good
    // order also shows that these six added nothing.
    for (const std::string& order :
         {StoreServer::Seal(xml, 78), good.substr(0, good.size() - 1), "9" + good, std::string(12, '0') + good,
          StoreServer::Seal("<r>" + item + "</r>"), std::string()}) {
        file.WriteAll(order, true);
        EXPECT_FALSE(queue.ReadOrderFile(file));
    }
    file.WriteAll(good + "\n", true);
    EXPECT_TRUE(queue.ReadOrderFile(file));
    EXPECT_EQ(queue.GetItems().size(), 1u);
    GetOnlineService().order_password.clear();
    EXPECT_FALSE(queue.ParseOrderReply(good));
}

// Returns the bytes of a freshly written package. They are read into the result before the
// temporary folder goes away at the end of the function.
std::string Package(uint32_t id)
{
    const TemporaryFolder folder;
    return *Write(CVX_FilePath(folder.Path()), L"a.vorn", MakePackage(L"Shape", id)).ReadAll();
}

TEST_F(Account, AnOrderIsFetchedWholeAndOnceHoweverOftenTheProgramIsKilled)
{
    ASSERT_EQ(Login(), Success);
    std::vector<StoreServer::Good> goods;
    for (uint32_t id = 1; id <= 20; id++)
        goods.push_back(
            {id, "vorn", "Design " + std::to_string(id) + ".vorn", Package(id), "Tom&apos;s &quot;A &amp; B&quot;"});
    const TemporaryFolder folder;
    const CVX_FilePath order(folder.Path(L"order")), of_another_user(folder.Path(L"other"));
    order.WriteAll(server.Sell(goods), true);
    of_another_user.WriteAll(StoreServer::Seal("<r><salesorder/></r>", 78), true);
    KeepOrder(order);
    const CVX_FilePath kept = KeepOrder(of_another_user);

    for (size_t run = 1; run <= 6; run++) {
        // A new queue on each pass stands for a new program run. It knows only what TakeUpOrders
        // finds in the kept orders, and going out of scope with a download under way stands for
        // the kill.
        CVX_VornDownloadQueue next_run(account);
        next_run.TakeUpOrders();
        ASSERT_TRUE(next_run.StartNext()) << run;
        // Runs 1 to 5 end once the server has seen 3, 6, 9, 12 and 15 requests in total; run 6
        // goes on to the end. Each broken run may waste one download, so 20 goods cost at most 25
        // requests.
        while (run < 6 ? server.Requests("download").size() < run * 3 : next_run.IsRunning())
            WaitEvent().Wait(2);
    }
    EXPECT_EQ(Downloads().size(), 20u);
    EXPECT_LE(server.Requests("download").size(), 25u);
    // A finished order must not be offered again, while the order sealed for another user stays on
    // disk for that user.
    queue.TakeUpOrders();
    EXPECT_TRUE(queue.GetItems().empty());
    EXPECT_TRUE(kept.Exists());
}

TEST_F(Account, PurchasesAreFiledByTypeAndStayInTheirFolders)
{
    ASSERT_EQ(Login(), Success);
    // This file takes the name that the purchase Cards.vtel5 would be filed under, so the purchase
    // has to become "Cards (2).plenar" and leave these bytes alone.
    PathInside(folders.project_downloads, L"Cards.plenar").WriteAll("my own work", true);
    // Each row bends one rule of filing: the type is matched in any case, leading path parts are
    // dropped, a leading dot becomes an underscore, slashes in a group name become underscores, an
    // absent extension is added from the type, and a stem of 240 letters is cut to 230.
    const std::string order = server.Sell({{1, "VORN", "../../../Star.vorn", Package(1)},
                                           {2, "vorn2", ".hidden.vorn2", Package(2), "../Boxes/Bags"},
                                           {3, "vtel5", "Cards.vtel5", "<vtel/>"},
                                           {4, "vornpat", std::string(240, 'o') + ".vornpat", Package(4)},
                                           {5, "pdf", "How to.pdf", "fold"},
                                           {6, "svg", "Rose", "<svg/>"}});
    const Names filed = {"Design Downloads/How to.pdf",
                         "Design Downloads/Rose.svg",
                         "Design Downloads/Star.vorn",
                         "Design Downloads/_._Boxes_Bags (Otto)/_hidden.vorn2",
                         "Pattern Downloads/" + std::string(230, 'o') + ".vornpat",
                         "Project Downloads/Cards (2).plenar",
                         "Project Downloads/Cards.plenar"};
    // In the first round the second merge meets six waiting items and adds none, leaving 6. In the
    // second round those six are done, so one merge adds six and the next adds none, making 12.
    // The file list stays the same, so a repeated purchase makes no further numbered copy.
    for (const size_t count : {6, 12}) { // what waits is merged away, what is done comes again
        for (int twice = 0; twice < 2; twice++) {
            CVX_VornDownloadQueue read(account);
            ASSERT_TRUE(read.ParseOrderReply(order));
            queue.MergeItems(read);
        }
        EXPECT_EQ(RunQueue(), std::vector(count, State::Done));
        EXPECT_EQ(Downloads(), filed);
    }
    EXPECT_EQ(PathInside(folders.project_downloads, L"Cards.plenar").ReadAll(), "my own work");
    // One sign-in by the test, then one for each of the 12 downloads, as the queue signs in anew
    // for every item.
    EXPECT_EQ(server.Requests("login").size(), 1 + 12u);
}

TEST_F(Account, AFailedDownloadFilesNothingAndCanBeTriedAgain)
{
    ASSERT_EQ(Login(), Success);
    // The padding makes the file larger than the 100,000 given to FullDisk below, yet the package
    // is still accepted once nothing fails.
    ASSERT_TRUE(queue.ParseOrderReply(server.Sell({{1, "vorn", "Star.vorn", Package(1) + std::string(200'000, 'x')}})));
    // Every download signs in first, so a fault on either page must end in Failed. The fault is
    // lifted after each page so that the next page is tried alone.
    for (const char* page : {"login", "download"}) {
        for (const Fault fault : {Fault::ErrorPage, Fault::FriendlyErrorPage, Fault::Breaks}) {
            server.Fail(page, fault);
            EXPECT_EQ(RunQueue(), std::vector{State::Failed}) << page;
        }
        server.Fail(page, Fault::None);
    }
    {
        const FullDisk full(100'000);
        EXPECT_EQ(RunQueue(), std::vector{State::Failed});
    }

    server.Fail("download", Fault::Silent);
    const size_t asked = server.Requests("download").size();
    ASSERT_TRUE(queue.StartNext());
    // Waits until the silent server has received the request, so that the calls below meet a
    // download that is truly under way.
    while (server.Requests("download").size() == asked)
        WaitEvent().Wait(2);
    // While an item runs, neither a second start nor the removal of that item is allowed.
    EXPECT_FALSE(queue.StartNext() || queue.RemoveItem(queue.GetItems().front()));
    // Stop only asks for the end; the state may be read once the queue has come to rest.
    queue.Stop();
    while (queue.IsRunning())
        WaitEvent().Wait(2);
    EXPECT_EQ(queue.GetItems().front().state, State::Cancelled);
    EXPECT_EQ(Downloads(), Names());

    server.Fail("download", Fault::None);
    EXPECT_EQ(RunQueue(), std::vector{State::Done});

    // Takes out the finished Star, so that the states below belong to the five new items alone.
    queue.PurgeFinished();
    // The download itself succeeds but brings a web page, so the failure comes from checking the
    // content against the type.
    const auto broken = [](uint32_t id, const char* type) {
        return StoreServer::Good{id, type, "Broken", "<html><p>Sorry</p></html>"};
    };
    ASSERT_TRUE(queue.ParseOrderReply(server.Sell({broken(2, "vorn"),
                                                   {3, "vorn", "Sun.vorn", Package(3)},
                                                   broken(4, "svg"),
                                                   broken(5, "vtel5"),
                                                   broken(6, "vorn")})));
    // Item 2 fails and item 3 succeeds, which clears the tally. Items 4 and 5 then fail in a row,
    // so item 6 is not tried and stays Waiting.
    EXPECT_EQ(RunQueue(), (std::vector{State::Failed, State::Done, State::Failed, State::Failed, State::Waiting}))
        << "one holds up no other, but a server that fails twice is left alone";
    EXPECT_EQ(Downloads(), (Names{"Design Downloads/Star.vorn", "Design Downloads/Sun.vorn"}));
}

} // namespace
