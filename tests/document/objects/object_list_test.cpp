#include "document/objects/object_list.h"

#include "document/design.h"
#include "document/project/project.h"

namespace {

struct Clipboard : testing::Test {
    CVX_VornProject project;
    CVX_VornPage page{project};
    CVX_VornObjectList list;
};

} // namespace

TEST_F(Clipboard, PastesWhereItLooksTheSame)
{
    auto& outer = Add<CVX_VornObjectGroup>(page.Root());
    auto& inner = Add<CVX_VornObjectGroup>(outer);
    auto& shape = Add(inner, MakeRectangle(1, 1, 2, 1));
    inner.Scale(2, 1, StoreMatrix);
    outer.RotateAboutCenter(90);
    const Bounds before = InUnits(shape.GetBounds());

    page.selection.AddObject(&shape);
    ASSERT_TRUE(list.CopySelection(&page.selection));
    ASSERT_TRUE(list.PasteToPage(&page, false, nullptr, nullptr));
    ASSERT_EQ(page.Root().Children().size(), 2u);
    const CVX_VornObject& pasted = *page.Root().Children().back();
    ExpectBounds(pasted, before);
    EXPECT_TRUE(pasted.IsSelected());
    EXPECT_FALSE(shape.IsSelected());
}

TEST_F(Clipboard, CountsAndShiftsThePastes)
{
    auto& back = Add(page.Root(), MakeRectangle(0, 0, 1, 1));
    auto& front = Add(page.Root(), MakeRectangle(0, 0, 2, 2));
    back.name = L"back";
    front.name = L"front";
    page.selection.AddObject(&front);
    page.selection.AddObject(&back);
    list.CopySelection(&page.selection);
    list.PasteToPage(&page, true, nullptr, nullptr);
    list.PasteToPage(&page, true, nullptr, nullptr);

    const auto& layers = page.Root().Children();
    ASSERT_EQ(layers.size(), 6u);
    const wchar_t* names[] = {L"back", L"front", L"back (1)", L"front (1)", L"back (2)", L"front (2)"};
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(layers[i]->name, names[i]);
    ExpectBounds(*layers[4], {0.5, 0.5, 1.5, 1.5});

    EXPECT_FALSE(list.CopySelection(nullptr));
    EXPECT_FALSE(list.PasteToPage(nullptr, false, nullptr, nullptr));
}

TEST_F(Clipboard, FillsAreas)
{
    list.objects.push_back(MakeRectangle(5, 5, 1, 1));
    const CVX_LatticeSettings bars;
    list.objects[0]->SetLatticeSettings(&bars, true);
    CVX_FillArea area{.width = 1, .height = 1, .right = 3.5, .bottom = 2.5};
    area.horizontal_spacing = area.vertical_spacing = 0.1;
    ASSERT_TRUE(list.FillArea(page, area));
    const CVX_VornObject& filled = *page.Root().Children().back();
    EXPECT_EQ(filled.name, L"<Fill>");
    EXPECT_EQ(filled.Children().size(), 6u);
    ExpectBounds(filled, {0.1, 0.1, 3.3, 2.2});
    EXPECT_NEAR(filled.Children().back()->GetEffectChild(LatticePath)->GetLeft(), 2.3, 1e-3);

    area.right = 0.5; // less than one cell
    EXPECT_TRUE(list.FillArea(page, area));
    EXPECT_TRUE(page.Root().Children().back()->Children().empty());
    area.width = area.horizontal_spacing = 0;
    EXPECT_TRUE(list.FillArea(page, area));
    area.width = 1e-9;
    EXPECT_FALSE(list.FillArea(page, area));
}
