// How long the window leaves its user without an answer, whatever he has drawn and typed. MONKEY_SEED and MONKEY_STEPS
// in the environment let it run longer, and elsewhere.
#include "formats/import/import_formats.h"
#include "ui/main_window/monkey.h"

#include <chrono>
#include <ctime>

namespace {

// From one wait for input to the next, which a progress window has too. What other programs take of the processors
// doesn't count.
class Waits {
public:
    void NoteAnswer()
    {
        const Moment now;
        longest_ = std::max(longest_, std::min(now.real - last_.real, now.computed - last_.computed));
        last_ = now;
    }
    double TakeLongest() // in seconds
    {
        NoteAnswer();
        return std::exchange(longest_, 0);
    }

private:
    struct Moment {
        double real = std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
        double computed = double(std::clock()) / CLOCKS_PER_SEC;
    };
    Moment last_;
    double longest_ = 0;
};

std::string Repeat(int count, const std::function<std::string(int)>& describe)
{
    std::string text;
    for (int i = 0; i < count; i++)
        text += describe(i);
    return text;
}

std::string LineTo(double x, double y)
{
    return 'L' + std::to_string(x) + ' ' + std::to_string(y);
}

// Far too large, far too small, and more than anybody needs
std::vector<std::string> MakeExtremes()
{
    return {R"(<ellipse rx="960000" ry="500000" fill="red"/>)",
            R"(<rect x="200" y="200" width="0.01" height="0.02" fill="blue"/>)",
            R"(<image href="picture.png" width="600" height="400"/>)",
            R"(<text y="50" font-size="9">)" + Repeat(2000, [](int i) { return i % 7 ? "x" : " "; }) + "</text>",
            R"(<path fill="green" stroke="black" d="M500 400)" +
                Repeat(20'000,
                       [](int i) { // a traced snail
                           const double turn = i * 0.01, radius = i * 0.02 + 5 * std::sin(i * 0.7);
                           return LineTo(500 + radius * std::cos(turn), 400 + radius * std::sin(turn));
                       }) +
                "\"/>",
            R"(<path fill="none" stroke="black" d="M0 0)" + // a scribble
                Repeat(400, [](int i) { return LineTo(i * 7919 % 1000, i * 104729 % 900); }) + "\"/>",
            R"(<path stroke="black" d="M0 5H900000" stroke-dasharray="0.1"/>)",
            R"(<path stroke="black" d="M5 5C900 900 -900 900 800 5" stroke-width="90000"/>)",
            Repeat(1000, [](int i) {
                return "<circle r=\"9\" cx=\"" + std::to_string(i % 40 * 20) + "\" cy=\"" +
                       std::to_string(i / 40 * 20) + "\"/>";
            })};
}

class WaitsOfTheUser : public Monkey {
protected:
    WaitsOfTheUser()
    {
        uses_dialogs_ = true;
        SavePicture(window.GetWindow(), folder.Path(L"picture.png"));
        WheneverIdle([this] {
            waits_.NoteAnswer();
            AnswerWhateverIsOpen();
        });
    }
    ~WaitsOfTheUser() override { WheneverIdle({}); }

    void OnUse() override { waits_.NoteAnswer(); }

    void AddExtreme()
    {
        const int kind = Below(extremes_.size());
        step_name_ += " extreme " + std::to_string(kind);
        const CVX_FilePath file(folder.Path(L"drawing.svg"));
        file.WriteAll("<svg xmlns=\"http://www.w3.org/2000/svg\">" + extremes_[kind] + "</svg>", true);
        if (ObjectPtr object = FindImportFormat(L"svg")->read(file, 0).object)
            window.AddObject(std::move(object), Below(2) ? AddFlag::InView : AddFlag::AtOrigin);
    }

    Waits waits_;

private:
    const std::vector<std::string> extremes_ = MakeExtremes();
};

} // namespace

TEST_F(WaitsOfTheUser, AreShortOrExplained)
{
#ifdef __SANITIZE_ADDRESS__ // everything takes several times as long
    constexpr double patience = 10;
#else
    constexpr double patience = 2;
#endif
    constexpr double most_points = 100'000;
    const unsigned seed = FromEnvironment("MONKEY_SEED", 5);
    random_.seed(seed);
    double longest = 0;
    for (int step = 0, steps = FromEnvironment("MONKEY_STEPS", 140); step < steps; step++) {
        if (!window.GetCurrentPage() || (CountPoints(Page().Root()) > most_points && !canvas.IsDragging()))
            NewProject();
        step_name_.clear();
        waits_.TakeLongest();
        if (Below(12) == 0)
            AddExtreme();
        else
            Step();
        RunMessages();
        const double wait = waits_.TakeLongest();
        longest = std::max(longest, wait);
        EXPECT_LT(wait, patience) << "seed " << seed << ", step " << step << ":" << step_name_;
    }
    std::printf("The longest wait took %.2f s.\n", longest);
}
