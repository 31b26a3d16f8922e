// Tools in any order, at places where things tend to meet. TOOLS_SEEDS in the environment asks for more rounds.
#include "ui/canvas/on_the_mat.h"

#include <random>

namespace {

struct AnyOrder : OnTheMat {
    int Below(size_t count) { return static_cast<int>(random() % count); }
    Point Place() { return {1 + Below(5) * 0.5, 1 + Below(5) * 0.5}; }

    void Step()
    {
        using enum Tool;
        // Without the gradient, whose direction is no undo step, and the magnifiers
        constexpr Tool tools[] = {Arrow,     Arrow, ArrowNode, ArrowNode,     Draw,        Draw,      Distort,
                                  Cut,       Crop,  Erase,     StencilBridge, DrawBrush,   ShapeRect, ShapeCircle,
                                  ShapeStar, Text,  TextVert,  TextArch,      SelectLasso, EyeDropper};
        constexpr UINT keys[] = {VK_RETURN, VK_RETURN, VK_ESCAPE, VK_DELETE, VK_LEFT, VK_DOWN, VK_TAB};
        constexpr UINT modifiers[] = {0, 0, 0, 0, 0, MOD_SHIFT, MOD_CONTROL, MOD_ALT};
        const Point from = Place(), to = Place();
        const UINT held = modifiers[Below(std::size(modifiers))];
        const int kind = Below(20);
        if (kind < 4)
            Use(tools[Below(std::size(tools))]);
        else if (kind < 11)
            DragAlong(from, to, held);
        else if (kind < 15)
            ClickAt(from, held);
        else if (kind < 17)
            Press(keys[Below(std::size(keys))], held & MOD_SHIFT);
        else if (kind < 18)
            Type(L"L");
        else
            Command(Below(2) ? command::Undo : command::SelectAll);
    }

    std::mt19937 random;
};

} // namespace

TEST_F(AnyOrder, AllStepsLeadBackAndForthAgain)
{
    const char* wanted = std::getenv("TOOLS_SEEDS");
    MoveWindow(window.GetWindow(), 0, 0, 900, 700);
    for (int seed = 1; seed <= (wanted ? std::atoi(wanted) : 4) && !HasFailure(); ++seed) {
        SCOPED_TRACE(seed);
        random.seed(seed);
        NewProject();
        Zoom(1);
        AddRectangle(1, 1, 1.5, 1);
        ExpectUndoable([&] {
            window.AddObject(MakeCircle(2.5, 2.5, 0.5));
            for (int step = 0; step < 80; ++step) {
                Step();
                if (Steps() == 0)
                    Command(command::Redo);
                if (step % 8 == 0)
                    ExpectNothingStale(("step " + std::to_string(step)).c_str());
            }
            Use(Tool::DrawBrush); // the tool before it ends what it holds
            ClickAt({4, 4});
        });
    }
}
