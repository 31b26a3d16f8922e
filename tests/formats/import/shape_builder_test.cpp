#include "document/objects/group.h"
#include "document/pictures/picture_files.h"
#include "formats/import/shape_builder.h"
#include "imaging/image.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

TEST(ShapeBuilder, ContoursJoinTheShapeWhenTheyEnd)
{
    CVX_VornObjectGroup group;
    ShapeBuilder builder = {.scale = 2, .current_group = &group};
    builder.OnLineTo(5, 5);
    const auto& contours = builder.OnBeginShape().Path().Subpaths();
    builder.OnMoveTo(0, 0);
    builder.OnLineTo(10, 0);
    builder.OnAddCircle(5, 20, 20);
    builder.OnCurveTo(10, 5, 5, 10, 0.2, 0);
    builder.OnMoveTo(1, 1);
    builder.OnLineTo(2, 2);
    builder.OnEndPath();

    ASSERT_EQ(contours.size(), 3u);
    EXPECT_EQ(contours[0]->GetBounds(), (Bounds{30, 30, 50, 50}));
    EXPECT_TRUE(contours[0]->closed && contours[1]->closed && !contours[2]->closed);
    EXPECT_EQ(contours[1]->Points().size(), 5u);
    EXPECT_EQ(group.GetBounds(), (Bounds{0, 0, 50, 50}));
}

TEST(ShapeBuilder, PicturesArePlacedInUserUnitsAndFillShapes)
{
    const TemporaryFolder folder;
    const CVX_FilePath before = GetSideFileFolder();
    SetSideFileFolder(CVX_FilePath(folder.Path()));
    CVX_Image picture;
    picture.Allocate(4, 4, 24);
    std::fill_n(picture.pixels.data(), picture.pixels.size(), 9);

    CVX_VornObjectGroup group;
    ShapeBuilder builder = {.scale = 7, .current_group = &group, .base_name = L"logo"};
    builder.OnBeginShape();
    builder.OnSetGradient(picture);
    builder.OnAddImage(picture, {1, 1, 2, 3});

    FillType fill = FillType::None;
    group.GetChild(0)->GetFillType(fill);
    EXPECT_EQ(fill, FillType::Pattern);
    EXPECT_EQ(group.GetChild(1)->name, L"logo_2.png");
    EXPECT_EQ(group.GetChild(1)->GetBounds(), (Bounds{96, 96, 192, 288}));
    SetSideFileFolder(before);
}
