#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "document/design_page.h"
#include "document/project/data_list.h"
#include "testing/disk.h"

namespace {

CVX_VornPage& AddPage(CVX_VornProject& project, const wchar_t* name = nullptr)
{
    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    if (name)
        page.SetName(name);
    return page;
}

std::wstring NamesOf(const CVX_VornProject& project)
{
    std::wstring names;
    for (const auto& page : project.Pages())
        names += page->GetName();
    return names;
}

} // namespace

TEST(Projects, MatSizes)
{
    const struct {
        double width, height;
        int32_t mat_wu, mat_hu; // 0 when it is refused
    } cases[] = {
        {0.9999, 12, 0, 0}, {1, 12, 1000, 12000},     {12.0009, 12, 12000, 12000}, {1.001, 215.9 / 25.4, 1001, 8500},
        {12, 1200.1, 0, 0}, {12, std::nan(""), 0, 0}, {1e300, 12, 0, 0},
    };
    for (const auto& each : cases) {
        CVX_VornProject project;
        project.material_wu = 5000;
        EXPECT_EQ(project.SetMatSize(each.width, each.height), each.mat_wu > 0) << each.width << " " << each.height;
        EXPECT_EQ(project.mat_wu, each.mat_wu ? each.mat_wu : 12000);
        EXPECT_EQ(project.material_wu, each.mat_wu ? each.mat_wu : 5000);
        EXPECT_EQ(project.mat_hu, each.mat_hu ? each.mat_hu : 12000);
    }
    CVX_VornProject project;
    EXPECT_TRUE(project.SetMatSize(11, 8.5));
    EXPECT_EQ(project.mat_wu, 11000);
    EXPECT_EQ(project.cut_area, (Bounds{0, 0, 11, 8.5}));
    double width = 0, height = 0;
    project.GetMaterialSizeInches(width, height);
    EXPECT_EQ(width, 8.5);
    EXPECT_EQ(height, 11);
}

TEST(Projects, TheCutterLimitsTheMat)
{
    CVX_VornProject project;
    project.SetMatSize(12, 8);
    EXPECT_EQ(GetCurrentRegMarks(), nullptr);

    CVX_VornCutterList* cutters = CVX_VornCutterList::Create(CVX_VornCutterList::user_list);
    CVX_VornCutter cutter(GetCutterBrands().front());
    cutter.margins = {0.2, 0.2, 0.8, 0.2};
    cutters->Add(&cutter);
    cutters->SetCurrent(&cutter);
    for (const MatOrientation orientation : {MatOrientation::Horizontal, MatOrientation::Vertical}) {
        project.SetMatOrientation(orientation, false);
        EXPECT_EQ(project.cut_area, (Bounds{0.2, 0.2, 11.2, 7.8}));
    }
    cutters->Clear();
    DestroyAllCutterLists();
}

TEST(Projects, TheContentTurnsWithTheMat)
{
    CVX_VornProject project;
    project.SetMatSize(24, 12); // shown upright, 12 x 24
    CVX_VornObjectRoot& root = AddPage(project).Root();
    CVX_VornObjectGroupFolder& layer = Add<CVX_VornObjectGroupFolder>(root);
    CVX_VornObjectShape& shape = Add(layer, MakeRectangle(1, 2, 3, 5));

    project.SetMatOrientation(MatOrientation::Vertical, true);
    ExpectBounds(shape, {1, 2, 4, 7});
    project.SetMatOrientation(MatOrientation::Horizontal, true);
    ExpectBounds(shape, {2, 8, 7, 11});
    project.SetMatOrientation(MatOrientation::Vertical, true);
    ExpectBounds(shape, {1, 2, 4, 7});
    project.SetMatOrientation(MatOrientation::Horizontal, false);
    ExpectBounds(shape, {1, 2, 4, 7});
}

TEST(Projects, PagesMove)
{
    const struct {
        int from, to;
        bool result;
        const wchar_t* order;
    } cases[] = {
        {0, 2, true, L"BAC"},  {0, 3, true, L"BCA"}, {2, 0, true, L"CAB"},
        {1, 1, false, L"ABC"}, {5, 0, true, L"ABC"}, {-2, 9, true, L"BCA"},
    };
    for (const auto& each : cases) {
        CVX_VornProject project;
        for (const wchar_t* name : {L"A", L"B", L"C"})
            AddPage(project, name);
        EXPECT_EQ(project.MovePage(each.from, each.to), each.result);
        EXPECT_EQ(NamesOf(project), each.order) << each.from << " " << each.to;
    }
}

TEST(Projects, PagesComeAndGo)
{
    CVX_VornProject project;
    CVX_VornPage& first = AddPage(project);
    AddPage(project);
    EXPECT_EQ(NamesOf(project), L"Page 1Page 2");
    EXPECT_EQ(first.GetId(), 1);
    ObjectChangeCounter = 0;
    first.SetName(L"Page 1");
    first.SetColor(first.GetColor());
    EXPECT_EQ(ObjectChangeCounter, 0u);

    EXPECT_TRUE(project.ReplacePage(std::make_unique<CVX_VornPage>(project), 2));
    EXPECT_FALSE(project.ReplacePage(std::make_unique<CVX_VornPage>(project), 2));
    EXPECT_EQ(NamesOf(project), L"Page 1Page 3");

    TestHistory history;
    project.SetCurrentPage(&first);
    EXPECT_TRUE(project.DeletePage(&first, &history));
    EXPECT_EQ(project.GetCurrentPage(), project.Pages()[0].get());
    EXPECT_FALSE(project.DeletePage(&first, &history));
    EXPECT_TRUE(project.DeletePage(project.GetCurrentPage(), &history));
    EXPECT_EQ(NamesOf(project), L"Page 5") << "a project that can be undone always has a page";
    EXPECT_EQ(history.pages.size(), 2u);
    EXPECT_FALSE(project.DeletePageAt(1));
    EXPECT_TRUE(project.DeletePageAt(0));
    EXPECT_EQ(project.GetCurrentPage(), nullptr);
    EXPECT_EQ(project.GetCurrentPageIndex(), 0);
}

TEST(Projects, TheTemplateFollowsItsSwitch)
{
    CVX_VornProject project;
    CVX_VornPage& page = AddPage(project);
    page.ShowCanvas(false);
    page.SetCanvas(MakeRectangle(0, 0, 1, 1));
    EXPECT_FALSE(page.GetCanvas()->IsVisible());
    page.ShowCanvas(true);
    EXPECT_TRUE(page.GetCanvas()->IsVisible());

    page.Root().AddChild(MakeRectangle(0, 0, 1, 1));
    EXPECT_TRUE(page.CopyLayersFrom(page));
    EXPECT_EQ(page.Root().Children().size(), 2u);
}

TEST(Projects, ToolsForgetDeletedObjects)
{
    CVX_VornProject project;
    CVX_VornObjectRoot& root = AddPage(project).Root();
    project.tool_state.pen_path = &Add(root, MakeRectangle(0, 0, 1, 1));
    root.RemoveAllChildren();
    EXPECT_EQ(project.tool_state.pen_path, nullptr);
    EXPECT_TRUE(project.tool_state.pen_path_dropped);
}

TEST(Projects, InformationKeepsTheRequiredPicture)
{
    CVX_VornProjectInfo info;
    info.author = L"A";
    EXPECT_TRUE(info.HasNotes());
    info.pictures.resize(3);
    info.pictures[1].required = true;
    info.Clear();
    EXPECT_FALSE(info.HasNotes());
    ASSERT_EQ(info.pictures.size(), 1u);
    EXPECT_TRUE(info.pictures[0].required);
}

namespace {

struct OpenProjects : testing::Test {
    std::unique_ptr<CVX_VornDataList> list = CVX_VornDataList::Create();

    CVX_VornProject& AddProject(const wchar_t* title)
    {
        CVX_VornProject* project = list->AddProject(std::make_unique<CVX_VornProject>());
        project->title = title;
        return *project;
    }
};

} // namespace

TEST_F(OpenProjects, OneIsCurrent)
{
    EXPECT_EQ(CVX_VornDataList::Create(), nullptr);
    EXPECT_EQ(CVX_VornDataList::GetActive(), list.get());
    EXPECT_EQ(list->AddProject(nullptr), nullptr);
    CVX_VornProject& a = AddProject(L"A");
    CVX_VornProject& b = AddProject(L"B");
    CVX_VornProject& c = AddProject(L"C");
    EXPECT_EQ(list->GetCurrentProject(), &c);
    EXPECT_TRUE(list->RemoveProject(c.GetId()));
    EXPECT_EQ(list->GetCurrentProject(), &b);
    EXPECT_TRUE(list->RemoveProject(a.GetId()));
    EXPECT_EQ(list->GetCurrentProject(), &b);
    EXPECT_FALSE(list->RemoveProject(0));
    EXPECT_TRUE(list->RemoveProject(b.GetId()));
    EXPECT_EQ(list->GetCurrentProject(), nullptr);
}

TEST_F(OpenProjects, AreCalledLikeTheirFile)
{
    CVX_VornProject& project = AddProject(L"");
    EXPECT_TRUE(project.SetPath(CVX_FilePath(L"/Designs/Leaf.vtel5"), {}));
    EXPECT_EQ(project.title, L"Leaf");
}

TEST_F(OpenProjects, NewNames)
{
    EXPECT_EQ(list->GetNextUntitledName(), L"Untitled-1");
    for (const wchar_t* title : {L"Untitled-1", L"Untitled-3", L"Design", L"My Untitled-2 copy", L"Untitled-"})
        AddProject(title);
    EXPECT_EQ(list->GetNextUntitledName(), L"Untitled-4");
}
