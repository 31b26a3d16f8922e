// Real jobs from the first click to the cut sheet, with mouse and keyboard, on a plotter at a serial line.
#include "desktop/watched_program.h"
#include "platform/system/threads.h"
#include "testing/disk.h"
#include "testing/far_ends.h"
#include "testing/plotter.h"

#include <numbers>

namespace {

const std::string main_window = "Quorvanta PLENAR: Untitled";

// Controls that no text names
const std::string side_bar = "1900", rectangle_tool = "1898/1090", selection_tool = "1898/1693", font_list = "1086",
                  font_size = "1116", width_box = "1065", fill_swatch = "1204", hex_color = "2017",
                  weeding_preview = "1481", cut_tabs = "1485", port_list = "1811", job_split_list = "1487",
                  cut_button = "1369", cut_job_button = "1490", recovered_projects = "2396";
enum Section { Position = 1, Fill, Style, Text };

constexpr double steps_per_inch = 1016, blade_offset = 0.3 / 25.4 * steps_per_inch;
constexpr double tolerance = 0.03; // inches; nobody knows where the blade points before the first cut

Bounds BoundsOf(const Polylines& lines)
{
    SimulatedPlotter plotter;
    plotter.cuts = lines;
    return plotter.GetCutBounds();
}

void ExpectNear(const Bounds& a, const Bounds& b, double within = tolerance)
{
    EXPECT_NEAR(a.left, b.left, within);
    EXPECT_NEAR(a.top, b.top, within);
    EXPECT_NEAR(a.right, b.right, within);
    EXPECT_NEAR(a.bottom, b.bottom, within);
}

void ExpectSameLines(const Polylines& cut, const Polylines& wanted)
{
    EXPECT_LT(GetFarthestDistance(cut, wanted, tolerance), tolerance) << "cut where nothing is";
    EXPECT_LT(GetFarthestDistance(wanted, cut, tolerance), tolerance) << "left uncut";
}

std::vector<Point> Outline(const Bounds& box)
{
    return {{box.left, box.top},
            {box.right, box.top},
            {box.right, box.bottom},
            {box.left, box.bottom},
            {box.left, box.top}};
}

double GetNearestDistance(const std::vector<Point>& line, const std::vector<Point>& other)
{
    double nearest = 1e9;
    for (const Point& point : line) {
        for (size_t i = 1; i < other.size(); ++i)
            nearest = std::min(nearest, DistancePointToSegment(point, other[i - 1], other[i]));
    }
    return nearest;
}

void ExpectSameDesign(const std::vector<View::Layer>& layers, const std::vector<View::Layer>& wanted)
{
    ASSERT_EQ(layers.size(), wanted.size());
    for (size_t i = 0; i < layers.size(); ++i) {
        EXPECT_EQ(layers[i].name, wanted[i].name);
        EXPECT_EQ(layers[i].fill, wanted[i].fill);
        ExpectNear(layers[i].inches, wanted[i].inches, 0.001);
    }
}

// A new user: nothing in the home folder, and the edition's own machine on COM1.
struct Job : testing::Test {
    ~Job() override { close(line_keeper); }

    void Start(bool all_commands = false)
    {
        ReplaceWholeFile(home.Path(L"fonts.conf"), "<fontconfig><include>" TESTS_FOLDER "/testing/fonts.conf</include>"
                                                   "<dir>/usr/share/fonts/opentype/dancingscript</dir></fontconfig>");
        user.emplace(home.Path(), std::vector<std::string>{"PLOTTER_TERMINAL=" + plotter.device,
                                                           "FONTCONFIG_FILE=" + NativePath(home.Path(L"fonts.conf")),
                                                           "ORVELLE_ALL_COMMANDS=" + std::to_string(all_commands)});
    }

    void MakeProject()
    {
        user->AwaitWindow("Quorvanta PLENAR");
        user->Click("New Project...");
        user->AwaitWindow("New Project");
        user->Click("OK");
        user->AwaitWindow(main_window);
        user->Press({L"ctrl+1"}); // the library lies over the panels
        user->AwaitWindow(main_window);
    }

    void Show(Section section) { user->Click(side_bar, 22, 38 + 42 * section); }

    void SetFill(const std::wstring& color)
    {
        Show(Fill);
        user->Click(fill_swatch);
        user->AwaitWindow("Color Picker");
        user->Enter(hex_color, color);
        Confirm();
    }

    void Confirm()
    {
        user->Click("OK");
        user->AwaitWindow(main_window);
    }

    void OpenCutWindow()
    {
        user->Press({L"ctrl+shift+c"});
        user->AwaitWindow("Cut Settings");
        user->Choose(port_list, {L"Home", L"Down"}, "COM1 (Communications Port)");
    }

    // Where the tip of the blade went, in inches on the mat
    Polylines TakeJob()
    {
        std::string bytes;
        user->Await("the end of the job", [&] {
            for (std::string more; !(more = plotter.Take(4096, 100)).empty();)
                bytes += more;
            return bytes.ends_with("@;");
        });
        SimulatedPlotter machine(blade_offset);
        machine.Read(bytes);
        EXPECT_EQ(machine.page_ends, 1);
        EXPECT_EQ(machine.broken_commands, 0);
        EXPECT_FALSE(machine.blade_down);
        for (std::vector<Point>& cut : machine.cuts) {
            for (Point& point : cut) // it counts from the bottom right corner, first along the mat
                point = Point{12, 12} - Point{point.y, point.x} / steps_per_inch;
        }
        // Where the blade has to turn first, it touches the line for a moment.
        std::erase_if(machine.cuts,
                      [](const auto& cut) { return BoundsOf({cut}).Width() + BoundsOf({cut}).Height() < 0.005; });
        return machine.cuts;
    }

    Polylines CutAll()
    {
        OpenCutWindow();
        user->Click(cut_button);
        const Polylines cuts = TakeJob();
        user->AwaitWindow(main_window);
        return cuts;
    }

    TemporaryFolder home;
    PseudoTerminal plotter;
    const int line_keeper = open(plotter.device.c_str(), O_RDWR | O_NOCTTY | O_CLOEXEC); // no hang-up between jobs
    std::optional<WatchedProgram> user;
};

} // namespace

TEST_F(Job, WeldedNameWithShadowIsCutMirroredInTwoColors)
{
    Start();
    MakeProject();
    user->Press({L"t"});
    user->ClickOnMat({1, 4});
    user->Type(L"Amelia");
    user->Click(selection_tool);
    Show(Text);
    user->Choose(font_list, {L"d"}, "Dancing Script");
    user->Enter(font_size, L"3");
    Show(Style);
    user->Click("Weld");
    SetFill(L"FF0000");
    user->Press({L"alt+s", L"End", L"Up", L"Up", L"Up", L"Up", L"Return"}); // Effects, Shadow Layer
    user->AwaitWindow("Shadow Layer");
    user->Enter("0.050 in", L"0.2");
    user->Click("Blackout Shadow");
    Confirm();
    const std::vector<View::Layer> layers = user->Look().layers;
    ASSERT_EQ(layers.size(), 2u);
    const Bounds shadow_on_mat = layers[0].inches, name_on_mat = layers[1].inches;
    EXPECT_NEAR(name_on_mat.Width(), 7.6, 0.05);

    OpenCutWindow();
    user->Click("Mirror H");
    user->Click(cut_tabs, 110, 12); // Cut By Color
    user->Choose(job_split_list, {L"Home"}, "Cut each color separately (Separate jobs)");
    user->Click(cut_button);
    std::vector<Polylines> jobs;
    for (const char* color : {" Color #606060", " Color #FF0000"}) {
        user->AwaitControl(color);
        user->AwaitWindow("Job");
        EXPECT_EQ(plotter.CountWaitingBytes(), 0u) << "sent before the material was changed";
        user->Click(cut_job_button);
        Thread impatience;
        if (jobs.empty())
            impatience.Start([] { Hands({L"key", L"--delay", L"150", L"--repeat", L"40", L"Return"}); });
        jobs.push_back(TakeJob());
        impatience.Wait();
    }
    user->AwaitWindow(main_window);

    // Each color has a sheet of its own. The design is turned over as a whole, so that one can be laid on the other.
    Polylines &shadow = jobs[0], &name = jobs[1];
    ExpectNear(BoundsOf(shadow), shadow_on_mat);
    const double both_sides = shadow_on_mat.left + shadow_on_mat.right;
    ExpectNear(BoundsOf(name),
               {both_sides - name_on_mat.right, name_on_mat.top, both_sides - name_on_mat.left, name_on_mat.bottom});
    ASSERT_EQ(shadow.size(), 1u);
    ASSERT_EQ(name.size(), 6u) << R"("A", "melia", the dot, and the holes of A, e and l)";
    EXPECT_LT(GetFarthestDistance(shadow, name, tolerance), 0.4); // at its mitered corners
    for (size_t i = 0; i < name.size(); ++i) {
        EXPECT_LT(Distance(name[i].front(), name[i].back()), 0.06) << "closed, but for the overcut";
        EXPECT_GT(GetNearestDistance(name[i], shadow[0]), 0.2 - tolerance);
        for (size_t other = 0; other < i; ++other)
            EXPECT_GT(GetNearestDistance(name[i], name[other]), 0.01) << "a letter is cut into";
    }
    const auto& dot = *std::ranges::min_element(name, {}, [](const auto& cut) { return BoundsOf({cut}).Height(); });
    EXPECT_NEAR((BoundsOf({dot}).left - BoundsOf(name).left) / name_on_mat.Width(), 0.18, 0.02)
        << "from the word's end";
}

TEST_F(Job, ImportedDrawingIsResizedRecoloredAndCutWithWeedingLines)
{
    Start(true); // this edition hides Weeding
    MakeProject();
    user->Press({L"ctrl+shift+i"});
    user->ChooseFile(TESTS_FOLDER "/desktop/house.svg");
    user->AwaitWindow(main_window);
    Show(Position);
    user->Enter(width_box, L"6");
    const auto on_mat = [](double x, double y) { return Point{3, 3} + Point{x, y} / 50; }; // of the file's numbers
    user->Press({L"ctrl+shift+g"});                                                        // the file's folder
    user->ClickOnMat(on_mat(180, 140));
    user->Press({L"ctrl+shift+g"}); // its group, whose members stay selected
    user->ClickOnMat({11, 11});
    user->ClickOnMat(on_mat(80, 45));
    SetFill(L"2040C0");
    ExpectSameDesign(user->Look().layers, {{"wall", 0x80C0E0, {3, 4.6, 7.8, 7}},
                                           {"roof", 0xC04020, {3, 3, 7.8, 4.4}},
                                           {"sun", 0x00D0FF, {8.2, 3, 9, 3.8}}});

    user->Press({L"ctrl+a", L"alt+s", L"End", L"Up", L"Up", L"Return"}); // Effects, Weeding
    user->AwaitWindow("Weeding");
    user->Enter("0.200 in", L"0.5");
    user->Click(weeding_preview); // across the middle, from the box up to the objects
    Confirm();
    const Polylines cuts = CutAll();

    const auto line = std::ranges::find_if(cuts, [](const auto& cut) { return BoundsOf({cut}).Height() < 0.05; });
    ASSERT_NE(line, cuts.end());
    const double y = line->back().y;
    EXPECT_NEAR(y, 5, 0.05);
    Polylines wanted = {Outline({3, 4.6, 7.8, 7}),
                        Outline({3.8, 5.2, 4.8, 6.2}),
                        {on_mat(0, 70), on_mat(60, 0), on_mat(240, 70), on_mat(0, 70)},
                        Outline({2.5, 2.5, 9.5, 7.5}),
                        {{2.5, y}, {3, y}},
                        {{7.8, y}, {9.5, y}},
                        {}};
    for (int degrees = 0; degrees <= 360; degrees += 5) {
        const double angle = degrees * std::numbers::pi / 180;
        wanted.back().push_back(on_mat(280 + 20 * std::cos(angle), 20 + 20 * std::sin(angle)));
    }
    EXPECT_EQ(cuts.size(), wanted.size());
    ExpectSameLines(cuts, wanted);
}

TEST_F(Job, HundredsOfEditsAreUndoneRedoneAndRecoveredAfterAKill)
{
    constexpr int rounds = 18, edits_in_round = 16, last_edits = 5;
    Start();
    MakeProject();
    const auto draw = [&](Point corner) {
        user->Click(rectangle_tool);
        user->Press({L"Escape"}); // on a busy machine the click may be so long that it opens the other shapes
        user->DragOnMat(corner, corner + Point{1, 0.6});
        user->Press({L"v"});
    };

    struct Stage {
        int edits;
        std::vector<View::Layer> design;
    };
    std::vector<Stage> stages = {{0, {}}};
    draw({1, 10.5});
    stages.push_back({1, user->Look().layers});
    for (int round = 0; round < rounds; ++round) {
        draw({1 + round % 6 * 1.7, 2 + round / 6 * 2.5});
        user->Press({L"Right", L"Right", L"Up", L"Right", L"ctrl+c", L"ctrl+shift+v", L"shift+Down", L"shift+Down",
                     L"shift+Right", L"ctrl+shift+Down", L"ctrl+shift+v", L"Left", L"Left", L"shift+Up", L"Delete",
                     L"ctrl+a", L"Up"});
        stages.push_back({edits_in_round, user->Look().layers});
        ASSERT_EQ(stages.back().design.size(), 3u + 2 * round);
    }
    const std::vector<View::Layer> snapshot = stages.back().design;
    user->Press({L"shift+Right"}, last_edits);
    stages.push_back({last_edits, user->Look().layers});
    ASSERT_GT(stages.back().design[0].inches.left, snapshot[0].inches.left + tolerance);

    for (size_t stage = stages.size() - 1; stage > 0 && !HasFailure(); --stage) {
        SCOPED_TRACE("undone: " + std::to_string(stage));
        user->Press({L"ctrl+z"}, stages[stage].edits);
        ExpectSameDesign(user->Look().layers, stages[stage - 1].design);
    }
    for (size_t stage = 1; stage < stages.size() && !HasFailure(); ++stage) {
        SCOPED_TRACE("redone: " + std::to_string(stage));
        user->Press({L"ctrl+shift+z"}, stages[stage].edits);
        ExpectSameDesign(user->Look().layers, stages[stage].design);
    }

    const std::vector<View::Layer> last = user->Look().layers;
    Sleep(5000);  // a copy for recovery is made soon after the last edit
    user.reset(); // SIGKILL
    Start();
    user->AwaitWindow("Recover Last Project");
    user->Click("&Yes");
    user->AwaitWindow("Recovered Projects");
    user->Click(recovered_projects, 60, 60);
    user->AwaitWindow(main_window);
    ExpectSameDesign(user->Look().layers, last);

    Polylines wanted;
    for (const View::Layer& layer : last)
        wanted.push_back(Outline(layer.inches));
    const Polylines cuts = CutAll();
    EXPECT_EQ(cuts.size(), wanted.size());
    ExpectSameLines(cuts, wanted);
}
