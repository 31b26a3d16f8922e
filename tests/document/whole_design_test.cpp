// One of everything, in turned groups, through the hands of a user: what keeps the design keeps the picture, too.
#include "design_page.h"
#include "document/objects/group_path.h"
#include "document/objects/object_list.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"
#include "testing/disk.h"
#include "text/typing.h"

namespace {

class WholeDesign : public DesignPage {
protected:
    // The importers are needed before AddLooks and AddPicturesAndGroups read their PNG back. Side
    // files go to a temporary folder that lasts as long as the fixture.
    WholeDesign()
    {
        RegisterMediaImporters();
        SetSideFileFolder(CVX_FilePath(work_folder_.Path()));
    }
    // The pages go first, while the work folder still exists: members of this class are destroyed
    // after this body, but before the base class.
    ~WholeDesign() override
    {
        project.DeletePages();
        SetSideFileFolder({});
    }

    // In cells of two inches
    Point NextCell()
    {
        // Fills rows of five. Cell 7 is column 2 in row 1 and gives (4.3, 2.3). The division drops
        // the remainder before it is doubled, which keeps a row level.
        const int cell = cells_++;
        return {cell % 5 * 2 + 0.3, cell / 5 * 2 + 0.3};
    }

    // An ellipse with a hole
    CVX_VornObjectShape& AddShape(CVX_VornObject& parent)
    {
        // Path coordinates are internal units, hence the factor K. SetPosition further down takes
        // the cell's inches as they are.
        const Point at = NextCell() * K;
        auto shape = std::make_unique<CVX_VornObjectShape>();
        shape->Path().AddEllipse({at.x, at.y, at.x + 1.4 * K, at.y + K});
        // A second contour in the same path, 0.3 inch square and wholly within the ellipse, makes
        // the hole.
        shape->Path().AddRectangle({at.x + 0.5 * K, at.y + 0.4 * K, at.x + 0.8 * K, at.y + 0.7 * K});
        shape->SetFillColor(CVX_VornColor::FromColorRef(0x3070E0));
        shape->SetStrokeWidth(3);
        return Add(parent, std::move(shape));
    }

    // Gives a cell of its own to each kind of fill, dash, style and effect. An ASSERT that fails
    // leaves this function but not the test that called it.
    void AddLooks(CVX_VornObject& parent)
    {
        for (const GradientKind kind : {GradientKind::Linear, GradientKind::Radial}) {
            CVX_VornObjectShape& shape = AddShape(parent);
            CVX_VornGradient gradient;
            gradient.kind = kind;
            shape.SetFillType(FillType::Gradient);
            shape.SetGradient(&gradient, &shape.GetBounds());
        }
        CVX_VornPatternFill pattern;
        ASSERT_TRUE(pattern.SetFromFile(StorePicture()));
        // Set after loading and before the pattern is handed to the shape, so the tiles are drawn
        // turned.
        pattern.rotation = 10;
        CVX_VornObjectShape& tiled = AddShape(parent);
        tiled.SetFillType(FillType::Pattern);
        ASSERT_TRUE(tiled.SetPatternFill(&pattern));

        // Static, so the address given to SetDashStyle stays good after this function returns,
        // while the page is still being drawn and copied.
        static CVX_VornLineStyle dashes{.lengths = {6, 6}};
        AddShape(parent).SetDashStyle(&dashes, false);
        for (const ObjectStyle style : {ObjectStyle::Shadow, ObjectStyle::Blackout, ObjectStyle::ShadowBlackout})
            AddShape(parent).SetStyle(style, true);

        const CVX_RhinestoneSettings stones;
        const CVX_LatticeSettings lattice;
        const CVX_LineFillSettings lines{.Angle = 20, .KeepOriginal = true};
        const double spacing = 0.1;
        EXPECT_TRUE(AddShape(parent).SetRhinestoneSettings(&stones, true));
        EXPECT_TRUE(AddShape(parent).SetLatticeSettings(&lattice, true));
        EXPECT_TRUE(AddShape(parent).SetLineFillSettings(&lines, true));
        EXPECT_TRUE(AddShape(parent).SetPierceSettings(&spacing, true));
    }

    void AddPicturesAndGroups(CVX_VornObject& parent)
    {
        auto& image = Add<CVX_VornObjectImage>(parent);
        ASSERT_TRUE(image.SetPictureFromFile(StorePicture()));
        const Point place = NextCell();
        image.SetPosition(place.x, place.y);

        // The three shapes overlap but don't coincide, so clipping has something to cut off. The
        // mode is set once they are all in the group.
        for (const ClipMode mode : {ClipMode::Path, ClipMode::Mask}) {
            const Point at = NextCell();
            auto& group = Add<CVX_VornObjectGroup>(parent);
            Add(group, MakeRectangle(at.x, at.y, 1, 0.7));
            Add(group, MakeRectangle(at.x + 0.3, at.y + 0.3, 1, 0.7)).SetFillColor(CVX_VornColor());
            Add(group, MakeCircle(at.x + 0.6, at.y + 0.5, 0.45));
            group.SetClipMode(mode);
        }
    }

    void AddTexts(CVX_VornObject& parent)
    {
        // The text holds two lines, which puts the line spacing of each layout into the picture.
        // It is typed first and moved to its cell afterwards.
        for (const TextLayout layout : {TextLayout::Horizontal, TextLayout::Vertical, TextLayout::Arched}) {
            const Point at = NextCell();
            CVX_VornObjectGroupText& text = Add(parent, CVX_VornObjectGroupText::Create(layout));
            Type(text, L"Ab\ncd", Attributes(0.4));
            text.SetPosition(at.x, at.y);
        }
        const Point at = NextCell();
        auto& group = Add<CVX_VornObjectGroupPath>(parent);
        auto& text = Add<CVX_VornObjectGroupTextPath>(group);
        Add(group, MakeCircle(at.x + 0.7, at.y + 0.7, 0.4));
        // A length in internal units, not inches: there is no factor K here.
        group.SetStartLength(20);
        Type(text, L"around", Attributes(0.25));
    }

    // Returns a copy of the pixels, because the context and its surface end with this function.
    // The size is fixed, so two results can be compared byte by byte.
    std::vector<uint8_t> Draw(CVX_VornPage& shown)
    {
        CVX_GraphicsContext context;
        context.Create(1100, 900, SurfaceKind::Mask);
        shown.Root().Draw(context, DrawFills | DrawStrokes);
        // Cairo asks for a flush before the pixels are read directly, as drawing may still be
        // pending.
        cairo_surface_flush(context.Surface());
        const uint8_t* pixels = cairo_image_surface_get_data(context.Surface());
        // Counts whole rows by their stride, which includes padding at the end of a row.
        return {pixels, pixels + context.GetStride() * context.Height()};
    }

private:
    // Writes the picture under one name, so a second call replaces the file with the same content.
    CVX_FilePath StorePicture()
    {
        CVX_Image picture;
        picture.Allocate(40, 20, 32);
        picture.dpiX = picture.dpiY = 72;
        for (int y = 0; y < 20; ++y) {
            // Sets the fourth byte of each pixel. The left half gets 255, the right half rises
            // with the row from 0 to 12 * 19 = 228, which still fits a byte.
            for (int x = 0; x < 40; ++x)
                picture.Row(y)[4 * x + 3] = static_cast<uint8_t>(x < 20 ? 255 : 12 * y);
        }
        CVX_FilePath file(files_.Path(L"picture.png"));
        file.WriteAll(*picture.EncodePng(), true);
        return file;
    }

    TemporaryFolder files_, work_folder_;
    int cells_ = 0;
};

// Gives what is in a group to what the group is in.
void Ungroup(CVX_VornObject& group)
{
    // The parent is fetched first, since the group is removed from it at the end. Children are
    // detached before that, or they would leave together with the group.
    CVX_VornObject& parent = *group.GetParent();
    for (ObjectPtr& child : group.DetachAllChildren())
        parent.AddChild(std::move(child));
    parent.RemoveChild(&group);
}

// What leaves everything where it is seen
const struct {
    // Name of the edit, printed when the picture has changed.
    const char* what;
    // A plain function pointer, so the lambdas in the table can't capture anything and work on the
    // page they are given.
    void (*edit)(CVX_VornPage& page);
} HarmlessEdits[] = {
    {"copied", [](CVX_VornPage&) {}},
    {"matrices handed down", [](CVX_VornPage& page) { page.Root().ApplyIdentity(0); }},
    {"baked", [](CVX_VornPage& page) { page.Root().ApplyIdentity(BakePoints); }},
    {"ungrouped",
     [](CVX_VornPage& page) {
         // The first call dissolves the outer group, which makes the inner one the layer's first
         // child. The same expression therefore reaches the inner group in the second call.
         Ungroup(*page.Root().GetChild(0)->GetChild(0));
         Ungroup(*page.Root().GetChild(0)->GetChild(0));
     }},
    {"each nudged there and back",
     [](CVX_VornPage& page) {
         // Goes from the root through layer, outer and inner group to the single objects, so the
         // nudge has to work beneath turned and unevenly scaled parents.
         for (const ObjectPtr& object : page.Root().GetChild(0)->GetChild(0)->GetChild(0)->Children()) {
             page.selection.SelectOnly(object.get());
             page.selection.MoveRight(1);
             page.selection.MoveLeft(1);
         }
     }},
    {"a drag given up",
     [](CVX_VornPage& page) {
         page.SelectAll(true);
         // Must come before the turn and the resize: RestoreMatrices goes back to what is saved
         // here.
         page.selection.SaveMatrices();
         page.selection.RotateAboutCenter(30);
         page.selection.Resize(3, 4, false, true);
         page.selection.RestoreMatrices();
     }},
    {"mirrored twice",
     [](CVX_VornPage& page) {
         page.SelectAll(true);
         page.selection.FlipVertical(0, 5);
         page.selection.FlipVertical(0, 5);
     }},
    {"cut and pasted in place",
     [](CVX_VornPage& page) {
         page.SelectAll(true);
         page.selection.SendToPage(&page, false, nullptr);
     }},
    {"moved to another layer",
     [](CVX_VornPage& page) {
         // The new folder is still empty when the selection is made, and then receives what was
         // selected.
         auto& target = Add<CVX_VornObjectGroupFolder>(page.Root());
         page.SelectAll(true);
         page.MoveObjects(&target, nullptr);
     }},
};

} // namespace

// Draws the design once, then applies each harmless edit to a fresh copy and compares the
// pictures. New entries in HarmlessEdits are picked up by the loop, but those that address groups
// by index rely on the nesting built here.
TEST_F(WholeDesign, LooksTheSame)
{
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    auto& outer = Add<CVX_VornObjectGroup>(layer);
    auto& inner = Add<CVX_VornObjectGroup>(outer);
    AddLooks(inner);
    AddPicturesAndGroups(inner);
    AddTexts(inner);
    inner.RotateAboutCenter(17);
    // Uneven scaling between two rotations gives the objects skewed world matrices, which are
    // harder to hand down or bake than plain turns.
    outer.Scale(0.8, 0.9, StoreMatrix);
    layer.RotateAboutCenter(5);
    layer.SetPosition(0.3, 0.3);
    // The first picture is drawn from rebuilt effects, as the later ones are, so both sides of the
    // comparison start alike.
    layer.RebuildEffects();
    const std::vector<uint8_t> before = Draw(page);

    for (const auto& [what, edit] : HarmlessEdits) {
        // A new copy for each edit keeps one edit from affecting the next and leaves page itself
        // as it was for the mat check at the end.
        CVX_VornPage edited(project);
        edited.CopyLayersFrom(page);
        edit(edited);
        edited.Root().RebuildEffects(); // as every command does in the end
        const std::vector<uint8_t> after = Draw(edited);
        // Counts bytes that differ by more than 64: 200 against 130 counts, 200 against 140 does
        // not. Slight shifts in smoothed edges pass, while a missing or moved object exceeds the
        // limit of 50.
        int changed = 0;
        for (size_t i = 0; i < before.size(); ++i)
            changed += std::abs(before[i] - after[i]) > 64;
        EXPECT_LT(changed, 50) << what;
    }

    // Compares the picture before and after a rebuild in the new orientation. Nothing is redone
    // from scratch in between, so the two must be equal to the byte.
    project.SetMatOrientation(MatOrientation::Horizontal, true);
    const std::vector<uint8_t> turned = Draw(page);
    root.RebuildEffects();
    EXPECT_TRUE(Draw(page) == turned) << "stones and lattices turn with the mat";
}
