/*
 * Checks gradients by themselves: the list of stops, comparison and copying, placing, drawing, and
 * loading from files. A gradient keeps its geometry twice: applied holds what is settled and
 * displayed what is shown, so a drag can be previewed without being stored. The stops have to stay
 * in order of offset, and editing them returns the index of the stop to select next.
 */
#include "document/style/gradient.h"

#include "document/objects/object_types.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

CVX_VornColor Red()
{
    return CVX_VornColor::FromColorRef(0x0000FF);
}

std::vector<float> Offsets(const CVX_VornGradient& gradient)
{
    std::vector<float> offsets;
    for (const GradientStop& stop : gradient.stops)
        offsets.push_back(stop.offset);
    return offsets;
}

using Floats = std::vector<float>;

} // namespace

TEST(Gradient, StopsStaySortedAndNeverFewerThanTwo)
{
    CVX_VornGradient gradient;
    EXPECT_EQ(gradient.InsertStop(0.5f), 1);
    // The new stop takes the color between its neighbors, black and white.
    EXPECT_EQ(gradient.stops[1].color.ToColorRef(), 0x7F7F7Fu);
    // A stop at this offset exists, so it is replaced and not doubled; the one at 0.25 is new and
    // is sorted in before it.
    EXPECT_EQ(gradient.SetStop(0.5f, Red(), 0.5f), 1);
    EXPECT_EQ(gradient.SetStop(0.25f, Red(), 1), 1);
    EXPECT_EQ(Offsets(gradient), (Floats{0, 0.25f, 0.5f, 1}));

    gradient.Reverse();
    // Each offset becomes 1 minus itself and the order turns around, so 0.25 ends up as 0.75.
    EXPECT_EQ(Offsets(gradient), (Floats{0, 0.5f, 0.75f, 1}));
    EXPECT_EQ(gradient.stops.front().color.ToColorRef(), 0xFFFFFFu);

    gradient.stops[1].offset = 0.9f; // dragged past its neighbor
    // Inserting also sorts the dragged stop back into place. The new stop goes behind the one that
    // already stands at 1, hence index 4.
    EXPECT_EQ(gradient.InsertStop(1), 4);
    EXPECT_EQ(Offsets(gradient), (Floats{0, 0.75f, 0.9f, 1, 1}));

    // The index of the stop before the removed one comes back, and 0 when there is none or the
    // index is out of range.
    EXPECT_EQ(gradient.RemoveStop(3), 2);
    EXPECT_EQ(gradient.RemoveStop(0), 0);
    EXPECT_EQ(gradient.RemoveStop(99), 0);
    EXPECT_EQ(gradient.RemoveStop(1), 0);
    EXPECT_EQ(gradient.RemoveStop(1), 0);
    EXPECT_EQ(gradient.stops.size(), 2u);
}

TEST(Gradient, CopiesOfItselfLoseNothing)
{
    CVX_VornGradient gradient;
    gradient.SetStop(0.5f, Red(), 1);
    // Clearing the target before reading the source would empty both here.
    gradient.CopyFrom(gradient);
    EXPECT_EQ(gradient.stops.size(), 3u);

    CVX_VornGradient copy;
    EXPECT_FALSE(copy.Equals(gradient));
    copy.CopyFrom(gradient);
    copy.name = L"Other";
    copy.identifier = 0;
    // Name and identifier do not count in the comparison, but the opacity of a stop does.
    EXPECT_TRUE(copy.Equals(gradient));
    copy.stops[1].opacity = 0.5f;
    EXPECT_FALSE(copy.Equals(gradient));
}

TEST(Gradient, FitsRectanglesAndFollowsTransforms)
{
    CVX_VornGradient gradient;
    gradient.FitToRect({0, 0, 10, 5.9});
    // The middle of 5.9 is 2.95, yet y is 2: fractions are cut off and not rounded.
    EXPECT_EQ(gradient.displayed.start, (Point{0, 2}));
    EXPECT_EQ(gradient.displayed.end, (Point{10, 2}));
    gradient.kind = GradientKind::Radial;
    gradient.FitToRect({0, 0, 10, 5.9});
    EXPECT_EQ(gradient.displayed.start, (Point{5, 2}));
    EXPECT_EQ(gradient.displayed.end_radius, (Point{10, 2}));

    CVX_Matrix3x3 moved;
    moved.Translate(7, 0);
    gradient.Transform(moved, 0); // only shown
    EXPECT_EQ(gradient.displayed.start, (Point{12, 2}));
    EXPECT_EQ(gradient.applied.start, (Point{5, 2}));
    EXPECT_EQ(gradient.matrix, CVX_Matrix3x3());
    gradient.Transform(moved, StoreMatrix);
    gradient.Transform(moved, StoreMatrix);
    // Two stored moves give 5 + 7 + 7 = 19. The move that was only shown does not add up with
    // them.
    EXPECT_EQ(gradient.displayed.start, (Point{19, 2}));
    gradient.RestoreMatrix();
    EXPECT_EQ(gradient.displayed.start, (Point{5, 2}));
}

TEST(Gradient, DrawsItsColors)
{
    CVX_GraphicsContext context;
    ASSERT_TRUE(context.Create(20, 10, SurfaceKind::Picture));
    CVX_VornGradient gradient;
    gradient.SetEndPoints(1, 1, 2, 2);
    // Two stops almost at the same offset make a hard edge in the middle: opaque red to the left,
    // nothing to the right.
    gradient.SetStops({{0, Red()}, {0.5f, Red()}, {0.5f + 1e-6f, Red(), 0}, {1, Red(), 0}});
    const GradientGeometry before = gradient.displayed;
    gradient.DrawPreview(context, {0, 0, 20, 10});
    // The preview fits the run to its own rectangle for drawing and must leave the gradient's
    // geometry as it was.
    EXPECT_EQ(gradient.displayed, before);
    CVX_Image image;
    ASSERT_TRUE(context.CopyToImage(image));
    // A pixel takes four bytes, red first and opacity last. Columns 2 and 17 lie well away from
    // the edge at 10.
    EXPECT_EQ(image.Row(5)[2 * 4], 255);
    EXPECT_EQ(image.Row(5)[2 * 4 + 3], 255);
    EXPECT_EQ(image.Row(5)[17 * 4 + 3], 0);
}

TEST(Gradient, FilesKeepNameKindAndStops)
{
    const TemporaryFolder folder;
    CVX_VornGradient saved;
    // Characters with a meaning in XML and one outside ASCII must survive, and so must a file
    // ending in capitals.
    saved.name = L"Sun & <Möhre>";
    saved.kind = GradientKind::Radial;
    saved.SetStop(0.5f, Red(), 0.25f);
    const CVX_FilePath file(folder.Path(L"a.GRAD"));
    ASSERT_TRUE(saved.SaveToFile(&file));
    ReplaceWholeFile(folder.Path(L"b.grad"),
                     "<xml><gradient name=\"One\" type=\"linear\"><stop offset=\"0\"/></gradient>"
                     "<gradient name=\"Two\"><stop offset=\"0.5\" color=\"255\"/></gradient></xml>");
    ReplaceWholeFile(folder.Path(L"c.grad"), "<xml><gradient><stop offset=\"0.5\" color=\"255\"/></gradient></xml>");
    ReplaceWholeFile(folder.Path(L"d.grad"), "no gradient");
    ReplaceWholeFile(folder.Path(L"e.txt"), "<xml/>");

    CVX_VornGradientList list;
    list.AddPresets();
    list.LoadFolder(CVX_FilePath(folder.Path()));
    // Two presets and one gradient each from a, b and c. A file makes one gradient, even b with
    // two elements: their stops are joined and the last name holds.
    ASSERT_EQ(list.gradients.size(), 5u);
    EXPECT_EQ(list.current->name, L"BW Linear");
    for (size_t index = 2; index < 5; ++index) {
        const CVX_VornGradient& loaded = *list.gradients[index];
        // The order in which the folder is read is left open, so the gradients are told apart by
        // path and name.
        if (loaded.file.GetPath() == file.GetPath()) {
            EXPECT_TRUE(loaded.Equals(saved));
            EXPECT_EQ(loaded.name, saved.name);
        } else if (loaded.name == L"Two") {
            EXPECT_EQ(Offsets(loaded), (Floats{0, 0.5f}));
            EXPECT_EQ(loaded.stops[1].color.ToColorRef(), 255u);
        } else {
            EXPECT_EQ(Offsets(loaded), (Floats{0, 1})); // one stop makes no gradient
        }
    }
}
