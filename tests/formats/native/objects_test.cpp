#include "cutting/catalogue/material_preset.h"
#include "document/effects/rhinestone.h"
#include "document/effects/stone_shapes.h"
#include "document/objects/canvas.h"
#include "document/objects/object_tree.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "document/style/pen.h"
#include "formats/native/documents.h"
#include "formats/native/point_text.h"

using Objects = Documents;

// A shape in which everything differs from a new one
static std::unique_ptr<CVX_VornObjectShape> MakeStyledShape()
{
    auto shape = MakeCircle(2, 3, 1);
    shape->name = L"<\"caf\u00E9\" & '\U0001F41D'>";
    shape->SetLibrary(L"Insects");
    shape->SetFillType(FillType::Color);
    shape->SetFillColor(CVX_VornColor::FromColorRef(0x123456));
    shape->SetFillOpacity(0.25);
    shape->SetFillRule(FillRule::Winding);
    shape->SetBlendMode(BlendMode::Multiply);
    shape->SetStrokeColor(CVX_VornColor::FromColorRef(0x654321));
    shape->SetStrokeOpacity(0.5);
    shape->SetStrokeWidth(2.5);
    shape->SetStrokeCap(StrokeCap::Round);
    shape->SetStrokeJoin(StrokeJoin::Bevel);
    shape->SetMiterLimit(4);
    shape->SetCutDrawType(CutDrawType::Creasing);
    shape->SetShadowType(ShadowType::Pointed, false);
    shape->SetShadowSize(0.125);
    shape->SetShadowParam(3);
    shape->SetKeepAspectRatio(true);
    shape->SetWeld(true);
    shape->SetTool(2);
    shape->SetRotateType(RotateType::Skew);
    shape->SetClipMode(ClipMode::Mask);
    shape->permanent_group = shape->expanded = true;
    return shape;
}

TEST_F(Objects, ComeBackWithAllTheyHave)
{
    auto& layer = Add<CVX_VornObjectGroupFolder>(root);
    layer.SetLayerColor(CVX_VornColor::FromColorRef(0xFF8000));
    Add(layer, MakeStyledShape());

    auto& group = Add<CVX_VornObjectGroup>(layer);
    auto& inner = Add<CVX_VornObjectGroup>(group);
    Add(inner, MakeRectangle(0, 0, 1, 2)).SetMatrix({1, 0.5, 0, 0, 2, 0, 10, 20, 1}, StoreMatrix);
    Add(inner, MakeCircle(4, 4, 1)).SetVisible(false);
    inner.RotateAboutPivot(30, 30, StoreMatrix);
    group.Scale(1.5, -0.5, StoreMatrix);
    CVX_VornCutMaterialPreset preset(L"Vinyl", 10, 20, PresetType::Draw);
    group.SetCutMaterialPreset(&preset);
    inner.GetChild(0)->SetCutDrawType(CutDrawType::PrintCutCut);
    inner.GetChild(1)->SetLayerColor(CVX_VornColor::FromColorRef(0x00FF80));
    inner.GetChild(1)->Path().Subpaths()[0]->pierce = true; // perforations that became a path

    CVX_VornPenSet& pens = *GetDefaultPenLibrary().sets.emplace_back(std::make_unique<CVX_VornPenSet>());
    pens.name = L"Glitter";
    pens.AddPen(std::make_unique<CVX_VornPen>());
    auto& drawn = Add(layer, MakeCircle(8, 1, 1));
    drawn.SetStrokeType(StrokeType::Pen);
    drawn.SetPen(pens.pens.front().get());
    auto& no_longer_drawn = Add(layer, MakeCircle(8, 5, 1)); // it keeps its pen, but not the pen's color
    no_longer_drawn.SetPen(pens.pens.front().get());
    no_longer_drawn.SetStrokeColor(CVX_VornColor::FromColorRef(0x888888));
    CVX_VornLineStyle dashes;
    dashes.lengths = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10};
    dashes.stroke_custom = true;
    drawn.SetDashStyle(GetLineStyleList().FindStored(dashes), false);

    CVX_VornGradient gradient;
    gradient.kind = GradientKind::Radial;
    gradient.stops = {{0, CVX_VornColor::FromColorRef(1), 1},
                      {0.5, CVX_VornColor::FromColorRef(2), 0.5},
                      {0.5, CVX_VornColor::FromColorRef(3), 1}};
    auto& shaded = Add(layer, MakeCircle(5, 5, 1));
    shaded.SetFillType(FillType::Gradient);
    shaded.SetGradient(&gradient, &shaded.GetBounds());
    shaded.Translate(1, 2, StoreMatrix);

    ASSERT_TRUE(Save());
    const std::string first = WithoutMasks(file);
    Opened opened(file);
    EXPECT_LT(FarthestApart(OriginalPoints(opened.Root()), OriginalPoints(root)), 1e-9);
    ExpectSamePlace(*opened.Object()->GetChild(1), group.GetBounds());
    EXPECT_TRUE(opened.Object()->GetChild(1)->GetChild(0)->GetChild(1)->Path().Subpaths()[0]->pierce);
    ASSERT_TRUE(CVX_VornVtelV5().Save(file, opened.project, OmitPreview));
    EXPECT_EQ(WithoutMasks(file), first);

    pens.pens.front()->name = L"Gold";
    Opened renamed(file);
    const CVX_VornPen *pen = nullptr, *same = nullptr;
    renamed.Object()->GetChild(2)->GetPen(pen);
    renamed.Object()->GetChild(3)->GetPen(same);
    ASSERT_TRUE(pen && same) << "pens that the library lacks stay apart";
    EXPECT_EQ(pen->identifier, same->identifier);
    EXPECT_NE(pen->identifier, pens.pens.front()->identifier);
    ASSERT_TRUE(CVX_VornVtelV5().Save(file, renamed.project, OmitPreview));
    EXPECT_EQ(WithoutMasks(file), first);
}

TEST_F(Objects, MasksKeepTheirPartWhateverTheirNamesAre)
{
    auto& group = Add<CVX_VornObjectGroup>(root);
    Add(group, MakeRectangle(0, 0, 2, 1)).name = L"<area>"; // the user's own
    SetGroupOpacity(group, 0.5, group.GetBounds());
    const auto parts = [&] {
        Opened opened(file);
        return std::pair(opened.Object()->GetChild(0)->look_part, opened.Object()->GetChild(1)->look_part);
    };
    ASSERT_TRUE(Save());
    EXPECT_EQ(parts(), std::pair(LookPart::None, LookPart::OpacityMask));
    ASSERT_TRUE(file.WriteAll(std::regex_replace(*file.ReadAll(), std::regex(" look_part=\"[a-z]*\""), ""), true));
    EXPECT_EQ(parts(), std::pair(LookPart::MaskArea, LookPart::OpacityMask)) << "older files have only names";
    group.GetChild(1)->name = L"veil";
    ASSERT_TRUE(Save());
    EXPECT_EQ(parts(), std::pair(LookPart::None, LookPart::OpacityMask));
}

// What they generate isn't stored, but made again where they stand.
TEST_F(Objects, ComeBackWithTheirEffects)
{
    GetStoneShapes().shapes.push_back(MakeCircle(0, 0, 0.1));
    GetStoneShapes().shapes.push_back(MakeRectangle(0, 0, 0.2, 0.2));
    GetStoneShapes().shapes.back()->name = L"square";
    auto& group = Add<CVX_VornObjectGroup>(Add<CVX_VornObjectGroupFolder>(root));
    CVX_RhinestoneSettings stones{.sizemm = 3, .threshold = 10, .adjustment = SpacingAdjustment::Increase, .aa = true};
    stones.stone = GetStoneShapes().FindShape(L"square");
    CVX_LatticeSettings lattice{.gap = 0.2, .inverse = true, .lines = VerticalBars};
    CVX_LineFillSettings lines{.Angle = 30, .Spacing = 0.1, .CrosshatchCount = 1, .KeepOriginal = true};
    const double spacing = 0.25;
    Add(group, MakeRectangle(0, 0, 2, 1)).SetRhinestoneSettings(&stones, true);
    Add(group, MakeRectangle(3, 0, 2, 1)).SetLatticeSettings(&lattice, true);
    Add(group, MakeRectangle(6, 0, 2, 1)).SetLineFillSettings(&lines, true);
    Add(group, MakeRectangle(9, 0, 2, 1)).SetPierceSettings(&spacing, true);
    Add(group, MakeRectangle(0, 5, 2, 1)).SetStyle(ObjectStyle::Shadow, true);
    group.Scale(2, 2, StoreMatrix);
    root.RebuildEffects();
    ASSERT_TRUE(Save());

    Opened opened(file);
    const CVX_VornObject& read = *opened.Object()->GetChild(0);
    EXPECT_EQ(*read.GetChild(0)->GetRhinestoneSettings(), stones);
    EXPECT_EQ(*read.GetChild(1)->GetLatticeSettings(), lattice);
    EXPECT_EQ(*read.GetChild(2)->GetLineFillSettings(), lines);
    EXPECT_EQ(*read.GetChild(3)->GetPierceSettings(), spacing);
    const auto generated = [](const CVX_VornObject& object) {
        const CVX_VornObject* child = object.GetGeneratedChild();
        return child ? child->GetBounds() : object.GetShadowObject() ? object.GetShadowObject()->GetBounds() : Bounds();
    };
    for (int i = 0; i < 5; ++i) {
        const Bounds now = generated(*read.GetChild(i)), before = generated(*group.GetChild(i));
        EXPECT_LT(Distance({now.left, now.top}, {before.left, before.top}), 0.01) << i;
        EXPECT_LT(Distance({now.right, now.bottom}, {before.right, before.bottom}), 0.01) << i;
    }
    GetStoneShapes().shapes.clear();
}

TEST_F(Objects, ComeBackWithTheirMatTemplate)
{
    auto canvas = std::make_unique<CVX_VornObjectCanvas>();
    Add(*canvas, MakeRectangle(0, 0, 4, 1));
    CVX_VornCanvasRecord record;
    record.keep_ratio = false;
    record.width = 6;
    record.height = 3;
    record.x = 2;
    record.rotation = 90;
    record.size_name = L"large";
    canvas->ApplyCanvasRecord(record);
    page.SetCanvas(std::move(canvas));
    ASSERT_TRUE(Save());
    Opened opened(file);
    ASSERT_TRUE(opened.Page().GetCanvas());
    ExpectBounds(*opened.Page().GetCanvas(), InUnits(page.GetCanvas()->GetBounds()));
    EXPECT_EQ(dynamic_cast<CVX_VornObjectCanvas*>(opened.Page().GetCanvas())->GetRecord().size_name, L"large");
}

TEST_F(Objects, ReadAttributesOfOtherPrograms)
{
    const auto read = [&](const char* attributes) {
        WriteObjects("<shape " + std::string(attributes) + "/>");
        return std::make_unique<Opened>(file);
    };
    const auto color = [](const Opened& opened) {
        CVX_VornColor fill;
        opened.Object()->GetFillColor(fill);
        return fill.ToColorRef();
    };
    EXPECT_EQ(color(*read("fill_color='0xff0000'")), 0xFF0000u);
    EXPECT_EQ(color(*read("fill_color=''")), 0u);
    FillType fill = FillType::None;
    read("fill_type='None'")->Object()->GetFillType(fill);
    EXPECT_EQ(fill, FillType::Color);
    const std::string name(127, 'n');
    EXPECT_EQ(read(("name='" + name + "'").c_str())->Object()->name.GetLength(), 127u);
    EXPECT_TRUE(read(("name='" + name + "n'").c_str())->Object()->name.IsEmpty());
    EXPECT_FALSE(read("selected='true'")->Object()->IsSelected());

    // Dashes are those of the program's list, which takes in the user's own. Scored lines became dashed ones.
    CVX_VornLineStyleList& styles = GetLineStyleList();
    if (styles.GetStyles().empty())
        styles.AddBuiltInStyles();
    const size_t count = styles.GetStyles().size();
    EXPECT_FALSE(read("stroke_sz='2' stroke_d1='77' stroke_g1='7'")->Object()->GetDashStyle());
    EXPECT_FALSE(read("stroke_sz='0' stroke_custom='true' stroke_d1='77'")->Object()->GetDashStyle());
    CVX_VornLineStyle* own = read("stroke_sz='1' stroke_custom='true' stroke_d1='77'")->Object()->GetDashStyle();
    EXPECT_EQ(own, styles.GetStyles().back());
    EXPECT_EQ(own->stroke_sz, 2);
    EXPECT_EQ(read("stroke_sz='1' stroke_custom='true' stroke_d1='77'")->Object()->GetDashStyle(), own);
    EXPECT_EQ(styles.GetStyles().size(), count + 1);
    const auto scored = read("cutdraw_type='score'");
    CutDrawType type = CutDrawType::Keep;
    scored->Object()->GetCutDrawType(type);
    EXPECT_EQ(type, CutDrawType::Cut);
    EXPECT_EQ(scored->Object()->GetDashStyle(), styles.GetStyles()[1]);
}

TEST_F(Objects, ReadTreesOfOtherPrograms)
{
    WriteObjects("<object_group name='o'><object/></object_group>"
                 "<group><shape/><group><shape/></group><object/></group>"
                 "<group_folder><tiles/><shape/></group_folder>"
                 "<group_path><objects><shape/></objects></group_path>"
                 "<shape_rhinestone><path_list/><object/><object_group/></shape_rhinestone>"
                 "<shape><transform a='-1' b='-1' c='-1' d='-1' e='-1' f='-1' g='-1' h='-1' i='-1'/></shape>"
                 "<shape><transform a='inf' e='x' g='1e999'/></shape>");
    Opened opened(file);
    std::wstring tree;
    for (const ObjectPtr& object : opened.Root().Children())
        tree += Format(L"%d:%d ", object->GetType(), object->CountObjects());
    EXPECT_EQ(tree, L"2:0 1:2 16:1 17:0 11:2 2:0 2:0 ");
    EXPECT_EQ(opened.Object(5)->GetMatrix(), CVX_Matrix3x3());
    EXPECT_EQ(opened.Object(6)->GetMatrix().m00, 1);
    EXPECT_EQ(opened.Object(6)->GetMatrix().m20, 0);
}

// Old documents store the members of groups elsewhere.
TEST(PendingChildren, GoToTheirGroups)
{
    CVX_VornVtelContext context;
    CVX_VornObjectGroup first, second;
    context.pending_children = {{5, &first}, {6, &second}};
    ObjectPtr member = MakeCircle(0, 0, 1);
    member->SetId(5);
    ASSERT_TRUE(context.AttachPendingChild(member));
    EXPECT_EQ(first.Children().size(), 1u);
    ObjectPtr folder = std::make_unique<CVX_VornObjectGroupFolder>();
    Add(*folder, MakeCircle(0, 0, 1)).SetId(6);
    ASSERT_TRUE(context.AttachPendingChild(folder));
    EXPECT_EQ(second.GetChild(0)->GetId(), 6);
    EXPECT_TRUE(folder->Children().empty());
    EXPECT_FALSE(context.AttachPendingChild(folder));
}

// Points

TEST(PointTexts, KeepEveryPointAsItIs)
{
    CVX_VornPathList path;
    const double extremes[] = {0, -0.0, 1e-5, -3e-9, 1.0 / 3, -8190.123456789, 999999.5, -1e7 / 3, 1e15, 1e300};
    for (const double extreme : extremes)
        path.LineTo({extreme, -extreme});
    path.CurveTo({0.1, 0.2}, {1, 2}, {3, 4});
    path.Current()->LastPoint()->nodeMode = NodeMode::Symmetric;
    path.EndSubpath();
    path.AddRectangle({0, 0, 1, 1});
    const PointKeys keys{NewPointKey(65536), NewPointKey(8192), 3};
    for (const auto& contour : path.Subpaths()) {
        std::string text;
        AppendPointText(text, *contour, keys);
        EXPECT_EQ(text.find('e'), text.npos);
        CVX_VornPathList read;
        ASSERT_TRUE(ReadPointText(text, keys, read));
        ASSERT_EQ(read.CountPoints(), contour->Points().size());
        EXPECT_EQ(read.Subpaths()[0]->closed, contour->closed);
        for (size_t i = 0; i < contour->Points().size(); ++i) {
            const CVX_VornPathPoint &wrote = *contour->Points()[i], &got = *read.Subpaths()[0]->Points()[i];
            EXPECT_NEAR(got.originX, wrote.originX, 1e-12 * std::max(1e4, std::abs(wrote.originX)));
            EXPECT_NEAR(got.originY, wrote.originY, 1e-12 * std::max(1e4, std::abs(wrote.originY)));
            EXPECT_EQ(got.kind, wrote.kind);
            EXPECT_EQ(got.nodeMode, wrote.nodeMode);
        }
    }
}

TEST_F(Objects, PassOverFaultyOutlines)
{
    const struct {
        const char* points;
        int contours; // of this one and the good one behind it
        int32_t error;
    } cases[] = {
        {"Mp:1,1 Lp:9,1 Lp:9,9 Z;", 2, 0},
        {"Mp:1,1 Lp:9,1 Lp:9,9 ;", 2, 0},
        {"", 1, 1},
        {"Z;", 1, 1},
        {";", 1, 1},
        {"Cp:1,1,2,2,3,3 Z;", 1, 1},
        {"Mx:1,1 Z;", 1, 1},
        {"Mp 1,1", 1, 1},
        {"Mp:1,1", 1, 1},
        {"Mp:1,nan ;", 1, 1},
        {"Mp:1,1 Lp:9,1 Lp:a,9 Z;", 2, 1}, // what was read of it joins the list when the next one starts
        {"Mp:1,1 Cp:1,1,2,2,3 Z;", 2, 1},
    };
    for (const auto& each : cases) {
        const std::string good = "<pth i='2' pts='Mp:1,1 Lp:900,1 Lp:900,900 Z;'/>";
        WriteObjects("<shape><path_list><pth i='1' pts='" + std::string(each.points) + "'/>" + good +
                     "</path_list></shape>");
        Opened opened(file);
        EXPECT_EQ(opened.Object()->CountSubpaths(false), each.contours) << each.points;
        EXPECT_EQ(opened.vtel.context.error_code, each.error) << each.points;
    }
    WriteObjects("<shape><path_list><pth i='2' pts='Mp:1,1 Lp:900,1 Lp:900,900 Zp'/><pth pts='Mp:1,1 Lp:2'/>"
                 "</path_list></shape>");
    Opened opened(file);
    EXPECT_EQ(opened.Object()->Path().Current(), nullptr);
}
