#include "document/objects/group.h"
#include "document/pictures/image_object.h"
#include "formats/import/importer.h"

#include <gtest/gtest.h>

TEST(Importer, NestedShapesBecomeContoursOfTheOuterOne)
{
    CVX_VornObjectGroupFolder folder;
    const auto add = [&](const wchar_t* name, const Bounds& box, ObjectPtr object) {
        object->name = name;
        object->Path().AddRectangle(box);
        folder.AddChild(std::move(object));
    };
    const auto shape = [] { return std::make_unique<CVX_VornObjectShape>(); };
    add(L"hole", {20, 20, 30, 30}, shape());
    add(L"picture", {1, 1, 500, 500}, std::make_unique<CVX_VornObjectImage>());
    add(L"outer", {10, 10, 50, 50}, shape());
    add(L"twin", {10, 10, 50, 50}, shape());
    add(L"apart", {40, 40, 90, 90}, shape());

    EXPECT_TRUE(CVX_VornObjectImporter::CombineNestedShapes(&folder));
    ASSERT_EQ(folder.Children().size(), 3u);
    EXPECT_EQ(folder.GetChild(0)->name, L"picture");
    EXPECT_EQ(folder.GetChild(1)->name, L"outer");
    EXPECT_EQ(folder.GetChild(1)->Path().Subpaths().size(), 3u);
    EXPECT_EQ(folder.GetChild(2)->name, L"apart");
    EXPECT_FALSE(CVX_VornObjectImporter::CombineNestedShapes(nullptr));
}
