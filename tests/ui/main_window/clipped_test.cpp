// Drawings that are clipped or masked, and cropped photographs: whatever is done with them, they stay that.
#include "document/pictures/image_object.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "ui/main_window/window.h"

namespace {

constexpr COLORREF seen = RGB(230, 0, 0), hidden = RGB(0, 0, 230);

struct Clipped : Window {
    enum Kind { Path, Mask, Photograph };

    static ObjectPtr Painted(ObjectPtr object, COLORREF color)
    {
        object->SetFillType(FillType::Color);
        object->SetFillColor(CVX_VornColor::FromColorRef(color));
        object->SetStrokeColor(CVX_VornColor::FromColorRef(color));
        return object;
    }

    // A square, or photograph, and in front of it another one that isn't seen
    void AddGroup(Kind kind)
    {
        ObjectPtr below = Painted(MakeRectangle(3, 3, 2, 3), seen);
        if (kind == Photograph) {
            CVX_GraphicsContext picture;
            picture.Create(60, 60, SurfaceKind::Picture);
            picture.FillAll(seen);
            auto image = std::make_unique<CVX_VornObjectImage>();
            image->SetPicture(*picture.CreateImage(), TakePictureSize);
            image->SetSize(2, 3);
            image->SetPosition(3, 3);
            below = std::move(image);
        }
        auto group = std::make_unique<CVX_VornObjectGroup>();
        group->AddChild(std::move(below));
        group->AddChild(Painted(MakeRectangle(3, 3, 1, 1), hidden));
        group->AddChild(Painted(MakeCircle(5, 5, 0.9), kind == Mask ? RGB(255, 255, 255) : hidden));
        group->SetClipMode(kind == Mask ? ClipMode::Mask : ClipMode::Path);
        window.AddObject(std::move(group));
    }

    static int GetDistance(COLORREF a, COLORREF b)
    {
        int distance = 0;
        for (const int shift : {0, 8, 16})
            distance = std::max(distance, std::abs(int(a >> shift & 255) - int(b >> shift & 255)));
        return distance;
    }

    // Square inches
    double GetArea(COLORREF color) const
    {
        constexpr int per_inch = 48;
        CVX_GraphicsContext page;
        page.Create(12 * per_inch, 12 * per_inch, SurfaceKind::Picture);
        page.FillAll(RGB(255, 255, 255));
        cairo_scale(page.Cairo(), per_inch / K, per_inch / K);
        for (const ObjectPtr& layer : Layers())
            layer->Draw(page, DrawStrokes | DrawFills);
        cairo_surface_flush(page.Surface());
        int count = 0;
        for (int y = 0; y < page.Height(); ++y) {
            const uint8_t* bgr = cairo_image_surface_get_data(page.Surface()) + y * page.GetStride();
            for (int x = 0; x < page.Width(); ++x, bgr += 4)
                count += GetDistance(RGB(bgr[2], bgr[1], bgr[0]), color) < 40;
        }
        return 1.0 * count / per_inch / per_inch;
    }
};

} // namespace

TEST_F(Clipped, StayWhatTheyAre)
{
    using namespace command;
    using Members = std::vector<int>;
    const struct {
        const char* name;
        int id;
        Members selected = {}; // none: the group itself
        bool with_bar = false; // in front of it
        bool comes_out = false;
    } edits[] = {
        {"stones", Rhinestones},
        {"lattice", Lattice},
        {"lines", LineFill},
        {"barrel", BarrelDistortion},
        {"wrapper", Wrapper},
        {"arch", Arch},
        {"wave", Wave},
        {"mirror", SymmetricalMirror},
        {"break apart", BreakApart},
        {"object to path", ObjectToPath},
        {"stroke to path", StrokeToPath},
        {"union", Union, {}, true},
        {"intersection", Intersection, {}, true},
        {"exclude", Exclude, {}, true},
        {"front minus back", FrontMinusBack, {}, true},
        {"back minus front", BackMinusFront, {}, true},
        {"knockout", Knockout, {}, true},
        {"merge", Merge, {}, true},
        {"bring to front", BringToFront, {0}},
        {"bring forward", BringForward, {1}},
        {"duplicate", DuplicateCurrentLayer, {0}},
        {"group", Group, {0, 1}},
        {"clip to back", SendToBack, {2}},
        {"clip to path", StrokeToPath, {2}},
        {"clip deleted", Delete, {2}, false, true},
    };
    WheneverIdle([this] { ClickItem(GetActiveWindow(), IDOK); });
    for (const Kind kind : {Path, Mask, Photograph}) {
        NewProject();
        AddGroup(kind);
        const Design before = DescribeProject();
        const size_t first_step = History().GetIndex();
        const auto undo_all = [&] {
            while (History().GetIndex() > first_step)
                Command(Undo);
            EXPECT_EQ(DescribeProject(), before);
        };
        for (const auto& edit : edits) {
            SCOPED_TRACE(testing::Message() << edit.name << " of kind " << kind);
            CVX_VornObject& group = *Layers().front();
            ObjectLinks selected;
            for (const int member : edit.selected)
                selected.push_back(group.GetChild(member));
            if (selected.empty())
                selected.push_back(&group);
            if (edit.with_bar)
                selected.push_back(window.AddObject(Painted(MakeRectangle(4, 5, 4, 0.5), seen)));
            Select(selected);
            Command(edit.id);
            RunMessages();
            EXPECT_EQ(GetArea(hidden) > 0, edit.comes_out);
            EXPECT_GT(GetArea(seen), 0);
            EXPECT_LT(GetArea(RGB(0x88, 0x88, 0x88)), 0.3) << "a sheet with no look of its own";

            const Design after = DescribeProject();
            const size_t steps = History().GetIndex() - first_step;
            undo_all();
            for (size_t step = 0; step < steps; ++step)
                Command(Redo);
            EXPECT_EQ(DescribeProject(), after);
            undo_all();
        }
    }
    WheneverIdle({});
}
