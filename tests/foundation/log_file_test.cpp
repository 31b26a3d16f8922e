/*
 * Checks what ends up in a log file byte for byte, and which file it is in. The fixture stops the
 * clock and points a log at a temporary folder; each test then decides whether the file exists
 * beforehand, because that decides whether anything is written.
 */
#include "foundation/log_file.h"

#include "platform/system/clock.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <thread>

namespace {

class LogFile : public testing::Test {
protected:
    LogFile()
    {
        StopClock({2024, 5, 17, 9, 3, 7});
        log.file.SetPath(folder.Path(L"log.txt"));
    }
    ~LogFile() override { StartClock(); }

    std::string Read(std::wstring_view name) { return ReadWholeFile(folder.Path(name)).value_or("missing"); }

    TemporaryFolder folder;
    CVX_LogFile log;
};

} // namespace

TEST_F(LogFile, WritesOnlyWhileTheFileExists)
{
    log.Write("lost");
    log.WriteDeferred("lost");
    EXPECT_EQ(folder.Count(), 0);
    log.file.CreateEmptyFile(false);
    log.Write("%s: %d of %04X", "Größe", 5, 0xAB);
    log.WriteDeferred("next");
    // With the clock stopped, the 1500 ms of Sleep are the whole difference, so the text is
    // exactly 1.500000 sec.
    log.tickStart = GetTickCount();
    Sleep(1500);
    log.WriteElapsed(true);
    EXPECT_EQ(Read(L"log.txt"), "Größe: 5 of 00AB\r\nnext\r\n1.500000 sec\r\n\r\n");
    CVX_LogFile().Write("no file");
}

TEST_F(LogFile, DeferredLinesStartANewFile)
{
    log.file.WriteAll("old", false);
    log.deferred = true;
    log.WriteDeferred("one");
    log.WriteDeferred("two");
    // Deferred lines wait in memory and leave the old content alone; the first Write replaces it
    // with them, and later ones append.
    EXPECT_EQ(Read(L"log.txt"), "old");
    log.Write("three");
    log.Write("four");
    EXPECT_EQ(Read(L"log.txt"), "one\r\ntwo\r\nthree\r\nfour\r\n");
}

TEST_F(LogFile, PreservedLogGoesOnUnderANameWithTheDate)
{
    log.file.CreateEmptyFile(false);
    log.Write("failure");
    log.RequestPreserve();
    log.Write("after");
    // The minute shows that a second request changes nothing: the name keeps 9-3-7, the time of
    // the first.
    Sleep(60'000);
    log.RequestPreserve();
    log.Write("once only");
    EXPECT_EQ(Read(L"log_2024-5-17-9-3-7.txt"), "failure\r\nafter\r\nonce only\r\n");
    EXPECT_EQ(folder.Count(), 1);

    StopClock({2024, 5, 17, 9, 3, 7});
    CVX_LogFile second; // of the same second: the first one's record stays, and so does its own
    second.file.SetPath(folder.Path(L"log.txt"));
    second.file.CreateEmptyFile(false);
    second.Write("second failure");
    second.RequestPreserve();
    second.Write("after");
    EXPECT_EQ(Read(L"log.txt"), "second failure\r\nafter\r\n");

    // Starting anew would erase the record, so without a free name the line is appended.
    CVX_LogFile third; // would begin a new file, but has nowhere to move the old one
    third.file = second.file;
    third.deferred = true;
    third.RequestPreserve();
    third.Write("third");
    EXPECT_EQ(Read(L"log.txt"), "second failure\r\nafter\r\nthird\r\n");
}

TEST_F(LogFile, LinesOfThreadsStayWhole)
{
    log.file.CreateEmptyFile(false);
    std::string line(3000, 'x');
    std::thread other([&] {
        for (int i = 0; i < 100; i++)
            log.Write("%s", line);
    });
    for (int i = 0; i < 100; i++)
        log.Write("%s", line);
    other.join();
    // Equal lines make the order of the threads irrelevant; a torn line would still misplace a
    // line break.
    std::string expected;
    for (int i = 0; i < 200; i++)
        expected += line + "\r\n";
    EXPECT_TRUE(Read(L"log.txt") == expected);
}

TEST_F(LogFile, StartLogNeedsAFile)
{
    EXPECT_FALSE(StartLog(CVX_FilePath()));
    EXPECT_TRUE(StartLog(log.file));
    process_log.Write("start");
    EXPECT_EQ(Read(L"log.txt"), "start\r\n");
    // process_log outlives this test, so its path is cleared.
    process_log.file.SetPath(L"");
}
