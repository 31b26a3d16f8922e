// The program with watcher.cpp in it, and a user who looks before each step and never waits for a time.
#pragma once

#include "desktop/other_program.h"
#include "desktop/view.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"

#include <csignal>
#include <filesystem>
#include <spawn.h>
#include <stdexcept>
#include <sys/wait.h>

// What goes wrong on the way is thrown: the steps behind it would only wait in vain.
class WatchedProgram {
public:
    // `settings` are words for env.
    WatchedProgram(const std::wstring& home, std::vector<std::string> settings) : view_file_(home + L"/view")
    {
        // env takes NAME=value words up to the first word without an equals sign, and that one is
        // the program to run. So the settings go between the variables here and the path.
        std::vector<std::string> words = {"env", "HOME=" + NativePath(home), "WATCHED_VIEW=" + NativePath(view_file_)};
        words.insert(words.end(), settings.begin(), settings.end());
        words.push_back(NativePath(GetExecutableFolderPath() + L"/orvelle_watched"));
        std::vector<char*> arguments;
        for (std::string& word : words)
            arguments.push_back(word.data());
        // posix_spawnp finds the end of the list by this null pointer. The other pointers lead
        // into words, which must not change from the loop on.
        arguments.push_back(nullptr);
        // An error here concerns env itself. If env can't find the program, it exits, and the next
        // Await reports that as an early end.
        if (posix_spawnp(&process_, "env", nullptr, nullptr, arguments.data(), environ) != 0)
            throw std::runtime_error("The program can't be started.");
    }
    ~WatchedProgram()
    {
        // Once ended_ is set, waitpid has already collected the process and its number may belong
        // to another one, so no signal may be sent to it.
        if (!ended_ && kill(process_, SIGKILL) == 0)
            waitpid(process_, nullptr, 0);
        // Otherwise the next test could take the title of this window for that of its own.
        WaitUntil([] { return GetActiveTitle().empty(); });
    }
    // Two copies would kill and collect the same process.
    WatchedProgram(const WatchedProgram&) = delete;
    WatchedProgram& operator=(const WatchedProgram&) = delete;

    void Await(const std::string& what, const std::function<bool()>& condition)
    {
        // waitpid gives 0 while the process runs, its number once when it has ended, and -1 after
        // that. ended_ keeps the result, so the process isn't asked for again. An end also stops
        // the waiting, hence the second test of ended_ below.
        const auto is_over = [&] {
            return (ended_ = ended_ || waitpid(process_, nullptr, WNOHANG) != 0) || condition();
        };
        if (!WaitUntil(is_over) || ended_)
            throw std::runtime_error((ended_ ? "The program ended before " : "Waited in vain for ") + what + " in " +
                                     GetActiveTitle());
    }

    // After all that the hands have done
    View Look()
    {
        // The old answer goes before the signal, so that a file found afterwards isn't the one
        // from the last look.
        std::filesystem::remove(NativePath(view_file_));
        kill(process_, SIGUSR2);
        std::optional<std::string> text;
        Await("an answer", [&] { return (text = ReadWholeFile(view_file_)).has_value(); });
        return View::Read(*text);
    }

    // Until the desktop and the program agree that it is the active one
    void AwaitWindow(const std::string& title)
    {
        // The desktop is asked first, which needs no signal and no file; Look runs once that title
        // fits. The beginning of a title is enough.
        Await(title, [&] { return GetActiveTitle().starts_with(title) && Look().title.starts_with(title); });
    }

    // `name` is its text or its number, or the numbers "parent/child". Of several, the first.
    static std::optional<View::Control> Find(const View& view, const std::string& name)
    {
        // With the number 7 in a parent numbered 3, a control answers to its text, to "7" and to
        // "3/7".
        const auto found = std::ranges::find_if(view.controls, [&](const View::Control& control) {
            const std::string id = std::to_string(control.id);
            return name == control.text || name == id || name == std::to_string(control.parent) + '/' + id;
        });
        // Returns a copy, since the View that AwaitControl passes lives no longer than its
        // expression.
        return found == view.controls.end() ? std::nullopt : std::optional(*found);
    }
    View::Control AwaitControl(const std::string& name)
    {
        std::optional<View::Control> control;
        Await(name, [&] { return (control = Find(Look(), name)).has_value(); });
        return *control;
    }

    void Click(const std::string& name)
    {
        const View::Control control = AwaitControl(name);
        // The middle in pixels of the window: x 40 and width 25 give 52.
        ClickAt(control.x + control.width / 2, control.y + control.height / 2);
    }
    void Click(const std::string& name, int x, int y)
    {
        const View::Control control = AwaitControl(name);
        ClickAt(control.x + x, control.y + y);
    }
    void ClickOnMat(Point inches)
    {
        const Point pixel = Look().PixelOf(inches);
        ClickAt(static_cast<int>(pixel.x), static_cast<int>(pixel.y));
    }
    void DragOnMat(Point from, Point to)
    {
        // One look serves the whole drag, so its three points share the same origin and scale even
        // if the mat moves meanwhile.
        const View view = Look();
        const auto move = [&](Point inches, std::vector<std::wstring> then) {
            const Point pixel = view.PixelOf(inches);
            // The move goes in front of the button word, so the button changes at the new place.
            // %1 is the window that getactivewindow has just found.
            then.insert(then.begin(), {L"getactivewindow", L"mousemove", L"--window", L"%1",
                                       std::to_wstring(std::lround(pixel.x)), std::to_wstring(std::lround(pixel.y))});
            Hands(then);
        };
        move(from, {L"mousedown", L"1"});
        // A stop halfway gives the program a movement while the button is down.
        move((from + to) / 2, {});
        move(to, {L"mouseup", L"1"});
    }

    static void Press(std::vector<std::wstring> keys, int times = 1)
    {
        keys.insert(keys.begin(), {L"key", L"--delay", L"0", L"--repeat", std::to_wstring(times)});
        Hands(keys);
    }
    static void Type(const std::wstring& text) { Hands({L"type", L"--delay", L"0", text}); }

    void Enter(const std::string& box, const std::wstring& text)
    {
        // The click brings the focus, ctrl+a selects the old text so that typing replaces it, and
        // Tab moves the focus on.
        Click(box);
        Press({L"ctrl+a"});
        Type(text);
        Press({L"Tab"});
    }

    // From a drop list
    void Choose(const std::string& list, std::vector<std::wstring> keys, const std::string& entry)
    {
        Click(list);
        // The view is not used. Look returns once the program has handled the click, so the keys
        // come after the list's reaction to it.
        Look();
        keys.push_back(L"Return");
        Press(keys);
        AwaitControl(entry);
    }

    void ChooseFile(const std::string& path)
    {
        AwaitWindow("Open");
        Await("the file's name", [&] { // the box loses what is typed while it appears
            // Without the box, ctrl+l asks for it and the next round looks again. With it, the
            // name is typed over whatever an earlier round left.
            if (!Look().types_file_name) {
                Press({L"ctrl+l"});
                return false;
            }
            Press({L"ctrl+a"});
            Type(FromUtf8(path));
            return Look().file_name == path;
        });
        Await("the chooser's end", [&] { // it takes Enter only once it has looked at the name
            // A box without the focus counts as the end of the chooser; until then Enter is
            // pressed again.
            if (!Look().types_file_name)
                return true;
            Press({L"Return"});
            return false;
        });
    }

private:
    const std::wstring view_file_;
    pid_t process_ = 0;
    // Set by Await when waitpid reports the end, and not reset; the destructor relies on it.
    bool ended_ = false;
};
