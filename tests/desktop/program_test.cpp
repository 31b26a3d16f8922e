// The program itself, as somebody starts it and uses it without a mouse.
#include "platform/system/clock.h"
#include "platform/system/folders.h"
#include "platform/system/system.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"

#include <gtest/gtest.h>

namespace {

std::string Hands(const std::vector<std::wstring>& words)
{
    std::vector<std::wstring> command = {L"xdotool"};
    command.insert(command.end(), words.begin(), words.end());
    const ProgramResult result = RunProgram(command, "", 30'000);
    EXPECT_EQ(result.exit_code, 0) << ToUtf8(words.front());
    return result.output;
}

void PressKeys(std::vector<std::wstring> keys)
{
    keys.insert(keys.begin(), {L"key", L"--delay", L"100"});
    Hands(keys);
}

// Starts the program, waits for its window, and for its end after `use`.
void UseProgram(const std::function<void()>& use)
{
    ProgramResult program;
    Thread run;
    ASSERT_TRUE(run.Start([&] { program = RunProgram({GetExecutableFolderPath() + L"/orvelle"}, "", 60'000); }));
    const std::vector<std::wstring> name = {L"sh", L"-c", L"xdotool getactivewindow getwindowname 2>/dev/null"};
    while (run.IsRunning() && !RunProgram(name, "", 30'000).output.starts_with("Quorvanta PLENAR"))
        Sleep(50);
    use();
    run.Wait();
    EXPECT_EQ(program.exit_code, 0);
    EXPECT_EQ(program.output, "");
}

std::string GetPlace()
{
    const std::string answer = Hands({L"getactivewindow", L"getwindowgeometry"});
    return answer.substr(answer.find('\n')); // the window has another number each time
}

} // namespace

TEST(Program, KeepsPlaceAndLanguage)
{
    std::string place;
    UseProgram([&] {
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
}
