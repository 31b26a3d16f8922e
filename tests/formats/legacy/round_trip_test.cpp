// A project with everything in it comes back with all that its version can hold.
#include "formats/legacy/older_documents.h"
#include "formats/native/whole_project.h"

#include <set>

namespace {

void CollectLeaves(CVX_VornObject& container, ObjectLinks& leaves)
{
    for (const ObjectPtr& child : container.Children()) {
        if (child->IsContainer())
            CollectLeaves(*child, leaves);
        else
            leaves.push_back(child.get());
    }
}

// What only later versions have
void Reduce(CVX_VornObject& object, int version)
{
    for (const ObjectPtr& child : object.Children())
        Reduce(*child, version);
    object.SetClipMode(ClipMode::None);
    auto* arch = dynamic_cast<CVX_VornObjectGroupTextArch*>(&object); // which is laid out again
    if (arch && version == 4 && arch->alignment == LineAlignment::Justified)
        arch->SetAlignment(LineAlignment::Left);
    if (object.IsContainer())
        return;
    object.SetBlendMode(BlendMode::Normal);
    if (object.GetType() != CVX_VornObjectType::Glyph)
        object.SetFillRule(FillRule::EvenOdd);
    if (static_cast<int>(ValueOf(object, &CVX_VornObject::GetCutDrawType)) > version + 2)
        object.SetCutDrawType(CutDrawType::Cut);
    if (const CVX_RhinestoneSettings* held = object.GetRhinestoneSettings()) {
        CVX_RhinestoneSettings stones = *held;
        stones.aa = false;
        object.SetRhinestoneSettings(&stones, true);
    }
    if (version < 4) {
        object.RemoveEffects(RemoveLineFill | RemovePierce);
        object.SetFillOpacity(1);
        object.SetStrokeOpacity(1);
        object.SetStrokeWidth(1);
        object.SetStrokeCap(StrokeCap::Butt);
        object.SetStrokeJoin(StrokeJoin::Miter);
        object.SetTool(0);
    }
    if (version < 3 && object.EditGradient())
        object.SetFillType(FillType::Color);
}

// Without the lone dots that some letters have, and never none
std::vector<Point> LinePoints(const CVX_VornObject& object)
{
    std::vector<Point> points(1);
    for (const auto& contour : object.Path().Subpaths()) {
        if (contour->GetLength() > 0)
            std::ranges::transform(contour->Points(), std::back_inserter(points), &CVX_VornPathPoint::Position);
    }
    return points;
}

void ExpectSameLeaf(const CVX_VornObject& read, const CVX_VornObject& stored)
{
    EXPECT_EQ(read.GetType(), stored.GetType());
    EXPECT_EQ(read.name, stored.name);
    EXPECT_EQ(read.IsVisible(), stored.IsVisible());
    EXPECT_EQ(read.IsLocked(), stored.IsLocked());
    EXPECT_EQ(read.IsSelected(), stored.IsSelected());
    EXPECT_EQ(read.GetDashStyle(), stored.GetDashStyle());
    EXPECT_EQ(read.GetGuidePath() != nullptr, stored.GetGuidePath() != nullptr);
    EXPECT_EQ(ValueOf(read, &CVX_VornObject::GetCutDrawType), ValueOf(stored, &CVX_VornObject::GetCutDrawType));
    EXPECT_EQ(ValueOf(read, &CVX_VornObject::GetTool), ValueOf(stored, &CVX_VornObject::GetTool));
    EXPECT_EQ(ValueOf(read, &CVX_VornObject::IsWeld), ValueOf(stored, &CVX_VornObject::IsWeld));
    EXPECT_NEAR(ValueOf(read, &CVX_VornObject::GetShadowSize), ValueOf(stored, &CVX_VornObject::GetShadowSize), 1e-6);
    EXPECT_LT(FarthestApart(LinePoints(read), LinePoints(stored)), 0.02);
}

std::set<std::string> NamesIn(const std::string& document) // of elements and attributes
{
    std::set<std::string> names;
    std::string word;
    bool quoted = false;
    for (const char character : document) {
        quoted ^= character == '"';
        if (!quoted && (std::isalnum(character) || character == '_'))
            word += character;
        else
            names.insert(std::exchange(word, {}));
    }
    return names;
}

struct RoundTrip : WholeProject, testing::WithParamInterface<int> {
    RoundTrip() { RegisterOnce(); }
    bool SaveOlder(VtelSaveOptions options = OmitPreview) const
    {
        return CVX_VornVtelWriter().Save(older, project, options);
    }

    const CVX_FilePath older{folder.Path(L"design.vtel" + std::to_wstring(GetParam()))};
    CVX_VornProject read;
};

} // namespace

TEST_P(RoundTrip, KeepsAllThatTheVersionHolds)
{
    AddStyles();
    AddEffects();
    AddGroups();
    AddTexts();
    CVX_VornObject& baked = Place(layer->Children().back()->Clone()); // the text on its path
    baked.SetStyle(ObjectStyle::Shadow, true);
    baked.ApplyIdentity(BakePoints);
    AddPictures();
    auto tiny = std::make_unique<CVX_VornObjectShape>(); // open, though its own ends lie close together
    for (const Point corner : {Point{0, 0}, {0.3, 0}, {0.3, 0.25}, {0.3, 0.3}})
        tiny->Path().LineTo(corner);
    tiny->Path().EndSubpath();
    tiny->Scale(300, 300, StoreMatrix);
    Place(std::move(tiny));
    Select({layer->GetChild(3), layer->GetChild(5)});
    project.SetMatSize(24, 15.5);
    project.info.author = L"Zo\u00eb";
    root.RebuildEffects();

    ASSERT_TRUE(SaveOlder(OmitPreview | RelativeImages));
    picture.Delete();
    ASSERT_TRUE(CVX_VornVtelReader().Load(older, read, 0));
    EXPECT_EQ(read.mat_hu, 15500);
    EXPECT_EQ(read.info.author, project.info.author);

    Reduce(root, GetParam());
    ObjectLinks stored_leaves, read_leaves;
    CollectLeaves(root, stored_leaves);
    CollectLeaves(read.GetCurrentPage()->Root(), read_leaves);
    ASSERT_EQ(read_leaves.size(), stored_leaves.size());
    for (size_t i = 0; i < read_leaves.size(); ++i) {
        SCOPED_TRACE(i);
        ExpectSameLeaf(*read_leaves[i], *stored_leaves[i]);
    }
    CVX_GraphicsContext before, after;
    Draw(page, before);
    Draw(*read.GetCurrentPage(), after);
    EXPECT_LT(CountDifferences(before, after), 20);

    const std::set<std::string> names = NamesIn(*older.ReadAll());
    const std::pair<const char*, int> first_versions[] = {
        {"lattice", 2},   {"tiles", 3},    {"gradient_fill", 3}, {"layer_color", 3}, {"keyword1", 3},
        {"path_list", 3}, {"regmark", 4},  {"linefill", 4},      {"fill_alpha", 4},  {"group_text_arch", 4},
        {"rx1a", 4},      {"justify", 4},  {"pth", 5},           {"clip", 5},        {"guides", 5},
        {"fixsm", 5},     {"cmpreset", 5}, {"img_cropl", 5},     {"rel", 5},
    };
    for (const auto& [name, version] : first_versions)
        EXPECT_EQ(names.contains(name), GetParam() >= version) << name;
    read.DeletePages();
}

TEST_P(RoundTrip, KeepsTheTreeAndMasksThePoints)
{
    layer->name = L"L";
    auto& group = Add<CVX_VornObjectGroup>(*layer);
    group.name = L"G";
    Add(group, MakeRectangle(1, 1, 1, 1)).SetVisible(false);
    Add(Add<CVX_VornObjectGroup>(group), MakeRectangle(1, 1, 1, 1));
    Add(root, MakeRectangle(1, 1, 1, 1));
    project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project)));
    ASSERT_TRUE(SaveOlder(PreviewFirstPage));
    ASSERT_TRUE(CVX_VornVtelReader().Load(older, read, 0));
    EXPECT_EQ(Tree(read.Pages().at(0)->Root()), "folder L{group G{shape,group{shape}}},shape");
    EXPECT_FALSE(read.Pages()[0]->Root().GetChild(0)->GetChild(0)->GetChild(0)->IsVisible());
    EXPECT_EQ(read.GetCurrentPageIndex(), 1);

    const std::string text = *older.ReadAll();
    EXPECT_NE(text.find(GetParam() == 2 ? "product=\"vorn5pro\">" : "product=\"\">"), text.npos);
    EXPECT_NE(text.find("<preview data="), text.npos);
    EXPECT_EQ(text.find(GetParam() == 2 ? "x=\"96\" y=\"96\"" : ":96,96 "), text.npos);

    const FullDisk full(200);
    CVX_VornVtelWriter writer;
    EXPECT_FALSE(writer.Save(older, project, OmitPreview));
    EXPECT_EQ(writer.vtel->last_error, VtelError::NotWritten);
    EXPECT_EQ(older.ReadAll(), text);
}

INSTANTIATE_TEST_SUITE_P(Versions, RoundTrip, testing::Values(2, 3, 4));
