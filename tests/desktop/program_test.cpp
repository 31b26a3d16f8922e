// The program itself, as somebody starts it and uses it without a mouse.
#include "desktop/other_program.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/threads.h"
#include "testing/disk.h"
#include "testing/far_ends.h"
#include "testing/plotter.h"

#include <csignal>
#include <gtest/gtest.h>

namespace {

// Starts the program, waits for its window, and for its end after `use`.
ProgramResult StartAndUse(std::string_view first_window, const std::function<void()>& use)
{
    const char* installed = std::getenv("INSTALLED_PROGRAM");
    const std::wstring file = installed ? FromUtf8(installed) : GetExecutableFolderPath() + L"/orvelle";
    ProgramResult program;
    Thread run;
    EXPECT_TRUE(run.Start([&] { program = RunProgram({file}, "", 180'000); }));
    WaitForWindow(first_window);
    use();
    run.Wait();
    return program;
}

void UseProgram(const std::function<void()>& use)
{
    const ProgramResult program = StartAndUse("Quorvanta PLENAR", use);
    EXPECT_EQ(program.exit_code, 0);
    EXPECT_EQ(program.output, "");
}

void SendSignal(int signal)
{
    int process = 0;
    ASSERT_TRUE(WaitUntil([&] { // while a dialog closes, no window is active
        const std::wstring ask = L"xdotool getactivewindow getwindowpid 2>/dev/null";
        return (process = std::atoi(RunProgram({L"sh", L"-c", ask}, "", 30'000).output.c_str())) > 0;
    }));
    kill(process, signal);
}

void ChooseFile(std::wstring_view keys, std::string_view dialog, const std::wstring& path)
{
    PressKeys({std::wstring(keys)});
    WaitForWindow(dialog);
    Sleep(500);
    PressKeys({L"ctrl+l"}); // the box for the name; letters that come while it appears are lost
    Sleep(500);
    PressKeys({L"ctrl+a"});
    Hands({L"type", L"--delay", L"30", path});
    EXPECT_TRUE(WaitUntil([&] { // the dialog takes Enter only once it has looked at the name
        PressKeys({L"Return"});
        Sleep(500);
        return !GetActiveTitle().starts_with(dialog);
    }));
}

// The documents that were made of what the last run left, and which go now.
std::vector<std::string> Recover()
{
    const std::wstring folder = SHGetSpecialFolderPathW(CSIDL_PERSONAL) + L"/Quorvanta PLENAR/Data/ORVELLE/Recovery";
    const auto is_there = [&] { return !std::filesystem::is_empty(NativePath(folder)); };
    StartAndUse("Recover Last Project", [&] {
        PressKeys({L"Return"});
        EXPECT_TRUE(WaitUntil(is_there));
        Sleep(500);
        SendSignal(SIGTERM);
    });
    std::vector<std::string> documents;
    for (const auto& entry : std::filesystem::directory_iterator(NativePath(folder))) {
        documents.push_back(ReadWholeFile(FromUtf8(entry.path().string())).value_or(""));
        std::filesystem::remove(entry.path());
    }
    return documents;
}

int Count(std::string_view text, std::string_view part)
{
    int count = 0;
    for (size_t at = text.find(part); at != text.npos; at = text.find(part, at + 1))
        count++;
    return count;
}

void MakeProject()
{
    PressKeys({L"ctrl+n"});
    WaitForWindow("New Project");
    PressKeys({L"Return"});
    WaitForWindow("Quorvanta PLENAR: Untitled");
}

void WriteOnMat(const std::wstring& text)
{
    PressKeys({L"t"});
    ClickAt(300, 500);
    Hands({L"type", L"--delay", L"50", text});
}

std::string GetPlace()
{
    const std::string answer = Hands({L"getactivewindow", L"getwindowgeometry"});
    return answer.substr(answer.find('\n')); // the window has another number each time
}

} // namespace

TEST(Program, FindsTheWorkAgainAfterACrash)
{
    const TemporaryFolder folder;
    ReplaceWholeFile(folder.Path(L"drawing.svg"), R"(<svg><rect id="imported" width="50" height="50"/></svg>)");
    StartAndUse("Quorvanta PLENAR", [&] {
        MakeProject();
        PressKeys({L"p"});
        for (const int x : {250, 330, 410})
            ClickAt(x, x == 330 ? 330 : 280);
        PressKeys({L"Return"});
        WriteOnMat(L"Hello");
        ChooseFile(L"ctrl+shift+i", "Open", folder.Path(L"drawing.svg"));
        WaitForWindow("Quorvanta PLENAR: Untitled");
        Sleep(1000);
        ChooseFile(L"ctrl+s", "Save", folder.Path(L"work.plenar"));
        WaitForWindow("Quorvanta PLENAR: work");
        PressKeys({L"Escape", L"ctrl+a", L"Right"}); // what was saved and not changed needs no recovery
        Sleep(5000);
        SendSignal(SIGKILL);
    });
    std::vector<std::string> documents = Recover();
    ASSERT_EQ(documents.size(), 1u);
    documents.push_back(ReadWholeFile(folder.Path(L"work.plenar")).value_or(""));
    for (const std::string& document : documents) {
        EXPECT_EQ(Count(document, "<shape "), 2);
        EXPECT_EQ(Count(document, "<glyph "), 5);
        EXPECT_NE(document.find("imported"), document.npos);
    }
}

TEST(Program, LosesNoLetterWhenItIsEndedFromOutsideOrLosesItsDisplay)
{
    for (const bool loses_display : {false, true}) {
        StartAndUse("Quorvanta PLENAR", [&] {
            MakeProject();
            WriteOnMat(L"Unsaved");
            PressKeys({L"ctrl+n"}); // its answer comes after the letters
            WaitForWindow("New Project");
            if (loses_display)
                Hands({L"getactivewindow", L"windowkill"});
            else
                SendSignal(SIGTERM);
        });
        const std::vector<std::string> documents = Recover();
        ASSERT_EQ(documents.size(), 1u) << loses_display;
        EXPECT_EQ(Count(documents[0], "<glyph "), 7) << loses_display;
    }
}

TEST(Installed, KeepsPlaceAndLanguage)
{
    setenv("ORVELLE_ALL_COMMANDS", "1", 1); // this edition has no menu of languages
    std::string place;
    UseProgram([&] {
        PressKeys({L"alt+F5"}); // a maximized window takes no size
        Hands({L"getactivewindow", L"windowsize", L"--sync", L"900", L"600", L"windowmove", L"--sync", L"120", L"90"});
        place = GetPlace();
        PressKeys({L"alt+h", L"l", L"g"});              // Help, Language, German
        PressKeys({L"Return"});                         // "Please restart"
        PressKeys({L"F10", L"Down", L"Up", L"Return"}); // File, Exit
    });
    UseProgram([&] {
        EXPECT_EQ(GetPlace(), place);
        PressKeys({L"alt+d", L"Up", L"Return"}); // Datei, Beenden
    });
    unsetenv("ORVELLE_ALL_COMMANDS"); // the next test may have the same home, and reads English
    EXPECT_TRUE(std::filesystem::remove(std::string(std::getenv("HOME")) + "/.config/tessivane/settings.txt"));
}

TEST(Program, CutsAnImportedDrawingOverTheNetwork)
{
    // The machine's port is fixed, so each run of the tests takes a loopback address of its own.
    const auto run = static_cast<uint32_t>(getpid()) & 0xFFFF;
    LoopbackSocket machine(127u << 24 | 77 << 16 | run, 8080);
    const TemporaryFolder folder;
    ReplaceWholeFile(folder.Path(L"drawing.svg"), R"(<svg width="12in" height="12in" viewBox="0 0 12 12">
        <path d="M1 2h3v1h-3z"/></svg>)");

    const auto cut = [&](const std::function<void()>& in_cut_window) {
        std::string job;
        StartAndUse("Quorvanta PLENAR", [&] {
            MakeProject();
            ChooseFile(L"ctrl+shift+i", "Open", folder.Path(L"drawing.svg"));
            WaitForWindow("Quorvanta PLENAR: Untitled");
            Sleep(1000);
            PressKeys({L"ctrl+shift+c"});
            WaitForWindow("Cut Settings");
            in_cut_window();
            PressKeys({L"shift+Tab", L"space"}); // from the tabs back to the last button
            job = machine.TakeAll();
            machine.Unplug();
            WaitForWindow("Quorvanta PLENAR: Untitled");
            SendSignal(SIGTERM);
        });
        Recover();
        return job;
    };
    const std::string job = cut([&] {
        PressKeys({L"Tab", L"Tab", L"Tab", L"t", L"Tab", L"Tab"}); // Connection: TCP/IP; the address
        Hands(
            {L"type", L"--delay", L"30", L"127.77." + std::to_wstring(run >> 8) + L"." + std::to_wstring(run & 0xFF)});
        ClickAt(40, 25);
    });
    const Bounds steps = SimulatedPlotter().Read(job).GetCutBounds();
    // An import lands at 3, 3 inches. The machine counts from the bottom right corner, first along the mat.
    EXPECT_LT(Distance(Point{steps.left, steps.top} / 1016, {8, 6}), 0.03);
    EXPECT_LT(Distance(Point{steps.right, steps.bottom} / 1016, {9, 9}), 0.03);
    EXPECT_EQ(cut([] {}), job) << "after a restart";
}
