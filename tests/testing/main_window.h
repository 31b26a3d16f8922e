// The fixture for everything that shows in the main window. There is no stand-in: the real one runs, and tests use it
// through platform/windows/testing.h, its commands and its operations.
#pragma once

#include "document/design.h"
#include "document/objects/object_tree.h"
#include "platform/system/format.h"
#include "platform/system/text.h"
#include "testing/running_program.h"
#include "ui/command_ids.h"
#include "undo/description.h"

#include <cairo.h>
#include <gtest/gtest.h>
#include <numbers>
#include <set>
#include <thread>

// What the user sees of some objects, however their matrices are shared out. Files keep six digits: points that lie
// within a fiftieth of an internal unit are the same.
struct Design {
    void Add(const CVX_VornObject& object, const std::wstring& indent = L"")
    {
        text += Format(L"%s%d \"%s\" clip %d%s%s", indent, static_cast<int>(object.GetType()),
                       object.name.ToStdString(), static_cast<int>(object.GetClipMode()),
                       object.IsVisible() ? L"" : L" hidden", object.IsLocked() ? L" locked" : L"");
        if (object.Children().empty()) {
            FillType fill = FillType::None;
            StrokeType stroke = StrokeType::None;
            CVX_VornColor fill_color, stroke_color;
            double width = 0;
            object.GetFillType(fill);
            object.GetStrokeType(stroke);
            object.GetFillColor(fill_color);
            object.GetStrokeColor(stroke_color);
            object.GetStrokeWidth(width);
            text += Format(L" fill %d %x stroke %d %x %.3f%s", static_cast<int>(fill), fill_color.ToColorRef(),
                           static_cast<int>(stroke), stroke_color.ToColorRef(), width,
                           object.HasEffects() ? L" effects" : L"");
            const CVX_VornGradient* gradient = nullptr;
            object.GetGradient(gradient);
            if (fill == FillType::Gradient && gradient)
                text += Format(L" stops %d", static_cast<int>(gradient->stops.size()));
        }
        for (const auto& contour : object.Path().Subpaths()) {
            text +=
                Format(L" %s %d", contour->closed ? L"closed" : L"open", static_cast<int>(contour->Points().size()));
            for (const CVX_VornPathPoint* point : contour->Points())
                points.push_back(point->Position());
        }
        text += L'\n';
        const Bounds& bounds = object.GetBounds();
        places += Format(L"%.1f,%.1f %.1f,%.1f\n", bounds.left, bounds.top, bounds.right, bounds.bottom);
        ObjectLinks children = ChildrenOf(object);
        if (object.GetType() == CVX_VornObjectType::GroupPath) // which of a text and its path lies in front isn't seen
            std::ranges::sort(children, {}, &CVX_VornObject::GetType);
        for (const CVX_VornObject* child : children)
            Add(*child, indent + L"  ");
    }

    friend bool operator==(const Design& a, const Design& b)
    {
        return a.text == b.text &&
               std::ranges::equal(a.points, b.points, [](Point p, Point q) { return Distance(p, q) < 0.02; });
    }
    friend void PrintTo(const Design& design, std::ostream* stream) // so that a failure shows the lines that differ
    {
        *stream << testing::PrintToString(ToUtf8(design.text + design.places));
    }

    std::wstring text, places;
    std::vector<Point> points;
};

// Begins with one empty project.
struct MainWindowTest : testing::Test, RunningProgram {
    MainWindowTest() { NewProject(); }

    // Selected, and an undo step; in inches
    CVX_VornObject& AddRectangle(double x, double y, double width, double height)
    {
        CVX_VornObject& added = *window.AddObject(MakeRectangle(x, y, width, height));
        RunMessages();
        return added;
    }
    void Select(const ObjectLinks& objects)
    {
        Selection().Clear();
        for (CVX_VornObject* object : objects)
            Selection().AddObject(object);
        window.UpdateTextObjects();
        RunMessages();
    }

    // What the canvas has kept and patched is what it would draw afresh.
    void ExpectNothingStale(const char* when = "")
    {
        constexpr int step = 20, blink = 800, longest = 400'000; // milliseconds
        int stride = 0;
        const auto take = [&] {
            cairo_surface_t* picture = Picture(window.GetWindow());
            // The caret is then as it was.
            for (int time = 0; time < longest && (canvas.IsDrawingLater() || time % blink != 0); time += step) {
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
                Advance(step);
                picture = Picture(window.GetWindow());
            }
            cairo_surface_flush(picture);
            const uint8_t* bytes = cairo_image_surface_get_data(picture);
            stride = cairo_image_surface_get_stride(picture);
            return std::vector(bytes, bytes + stride * cairo_image_surface_get_height(picture));
        };
        const std::vector<uint8_t> kept = take();
        canvas.Redraw(RedrawFlag::Mat);
        const std::vector<uint8_t> fresh = take();
        std::set<int> rows, columns; // that differ; elsewhere carets blink
        const RECT whole = GetWindowRect(window.GetWindow()), mat = GetWindowRect(canvas.GetWindow());
        const double fineness = stride / 4.0 / (whole.right - whole.left);
        const auto is_on_mat = [&](int column, int row) {
            return mat.Contains(
                {whole.left + static_cast<int>(column / fineness), whole.top + static_cast<int>(row / fineness)});
        };
        const auto difference_at = [&](int i) { return i >= 0 && i < std::ssize(kept) ? kept[i] - fresh[i] : 0; };
        for (int i = 0; i < std::ssize(kept); ++i) {
            if (i % 4 == 3 || std::abs(difference_at(i)) <= 32)
                continue;
            // Edges are smoothed by what is drawn with them: they may lie a fraction of a pixel beside, which no eye
            // sees.
            int around = 0;
            for (int neighbor = 0; neighbor < 9; ++neighbor)
                around += difference_at(i + (neighbor / 3 - 1) * stride + (neighbor % 3 - 1) * 4);
            if (std::abs(around) > 9 * 16 && is_on_mat(i % stride / 4, i / stride)) {
                rows.insert(i / stride);
                columns.insert(i % stride / 4);
            }
        }
        EXPECT_TRUE(rows.empty()) << when << ", from " << *columns.begin() << "," << *rows.begin() << " to "
                                  << *columns.rbegin() << "," << *rows.rbegin();
    }

    // Of more nodes than are drawn at once; around 2,2 inches
    static ObjectPtr MakeIntricateDisc(COLORREF color)
    {
        constexpr int nodes = 30'000;
        auto disc = std::make_unique<CVX_VornObjectShape>();
        for (int i = 0; i < nodes; ++i) {
            const double angle = i * 2 * std::numbers::pi / nodes;
            disc->Path().LineTo(Point{200, 200} + Point{std::cos(angle), std::sin(angle)} * 90);
        }
        disc->Path().EndSubpath();
        disc->UpdateBoundsFromPath();
        disc->SetFillType(FillType::Color);
        disc->SetFillColor(CVX_VornColor::FromColorRef(color));
        return disc;
    }
    static void ExpectColorSoon(HWND control, int x, int y, COLORREF color) // other processes may have to draw it
    {
        for (int tries = 0; PixelAt(control, x, y) != color && tries < 5000; ++tries) {
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
            Advance(20);
        }
        EXPECT_EQ(PixelAt(control, x, y), color);
    }

    Design DescribeProject() const
    {
        Design design;
        for (const std::unique_ptr<CVX_VornPage>& page : Project().Pages()) {
            design.text += L"page " + page->GetName().ToStdString() + L'\n';
            for (const ObjectPtr& layer : page->Root().Children())
                design.Add(*layer);
        }
        return design;
    }
    std::wstring UndoName() const // of the step that Undo would take back
    {
        const CVX_UndoAction* action = History().GetUndoAction();
        return action ? action->name.ToStdString() : L"";
    }

    // The edit changes the project; undone, that is as it was, and redone, as it became.
    void ExpectUndoable(const std::function<void()>& edit)
    {
        const Description before = DocumentDescriber::Describe(Project());
        const size_t first_step = History().GetIndex();
        edit();
        RunMessages();
        const Description after = DocumentDescriber::Describe(Project());
        const size_t steps = History().GetIndex() - first_step;
        EXPECT_FALSE(AreEqual(after, before));
        for (size_t step = 0; step < steps; step++)
            Command(command::Undo);
        EXPECT_TRUE(AreEqual(DocumentDescriber::Describe(Project()), before)) << "undone";
        for (size_t step = 0; step < steps; step++)
            Command(command::Redo);
        EXPECT_TRUE(AreEqual(DocumentDescriber::Describe(Project()), after)) << "redone";
    }
};
