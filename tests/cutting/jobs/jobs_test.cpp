#include "cut_page.h"
#include "document/pictures/image_object.h"
#include "document/pictures/pattern_fill.h"
#include "document/style/gradient.h"
#include "foundation/user_folders.h"
#include "imaging/codecs/image_png.h"
#include "imaging/readers/media_importer_registry.h"
#include "testing/disk.h"

namespace {

constexpr uint32_t red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;
constexpr auto draw = CutDrawType::Draw, cut = CutDrawType::Cut, key = CutDrawType::ColorLayerKeyCut;
constexpr CVX_VornCutJobOptions by_color = {.color_mode = JobSplit::Separate};

struct Jobs : CutPage {
    ~Jobs() override { GetDefaultPenLibrary().other.pens.clear(); }

    std::string Colors() const
    {
        std::string text;
        for (const auto& group : list.color_groups.GetGroups())
            text += NamesOf(group->objects) + " ";
        return text;
    }

    std::string Materials() const
    {
        std::string text;
        for (const auto& group : list.material_groups.GetGroups()) {
            ObjectLinks objects;
            group->CollectObjects(objects);
            text += NamesOf(objects) + " ";
        }
        return text;
    }

    std::string Form(const CVX_VornCutJobOptions& options = {})
    {
        list.BuildJobs(options, *cutter);
        std::string text;
        for (const auto& job : list.jobs)
            text += NamesOf(job->objects) + " ";
        return text;
    }

    void Build() { list.Build(page, *cutter, {}); }

    static void HavePens(std::initializer_list<uint32_t> colors)
    {
        for (const uint32_t color : colors) {
            auto pen = std::make_unique<CVX_VornPen>();
            pen->color = CVX_VornColor::FromColorRef(color);
            GetDefaultPenLibrary().other.AddPen(std::move(pen));
        }
    }

    static void Give(CVX_VornObject& object, const wchar_t* name, PresetType type = PresetType::Cut)
    {
        const CVX_VornCutMaterialPreset preset(name, 1, 1, type);
        object.SetCutMaterialPreset(&preset);
    }
};

TEST_F(Jobs, ColorGroupsTakeEveryKindOfFill)
{
    CVX_VornColor glass = CVX_VornColor::FromColorRef(red);
    glass.opacity = 0.5;
    CVX_VornGradient gradient;
    Square(L"k", green, key);
    Square(L"a", red).SetStrokeColor(CVX_VornColor::FromColorRef(blue));
    Square(L"b", blue).SetFillColor(glass);
    Square(L"c", blue).SetFillColor(glass);
    CVX_VornObject& line = Square(L"d", red);
    line.SetFillType(FillType::None);
    CVX_VornObject& bare = Square(L"e");
    bare.SetFillType(FillType::None);
    bare.SetStrokeType(StrokeType::None);
    CVX_VornObject& shaded = Square(L"f", red);
    shaded.SetGradient(&gradient);
    shaded.SetFillType(FillType::Gradient);
    Add(root, shaded.Clone()).name = L"g";
    Square(L"h").SetVisible(false);
    Build();
    EXPECT_EQ(Colors(), "adk bck ek fgk ");

    EXPECT_TRUE(list.color_groups.Move(0, 2));
    EXPECT_FALSE(list.color_groups.Move(4, 0));
    Form(by_color);
    EXPECT_EQ(list.jobs.back()->name, L" Gradient");
    list.color_groups.GetGroups()[3]->enabled = false;
    EXPECT_EQ(Form(by_color), "kbc kad ke ");
    EXPECT_EQ(list.jobs[1]->name, L" Color #FF0000");
    EXPECT_EQ(list.Compute(), 3);
    EXPECT_EQ(Form(), "kabcde ") << "the key is cut once";

    const auto get_swatch = [](const CVX_VornCutJob& job) {
        CVX_Image swatch;
        swatch.Allocate(4, 4, 24);
        job.DrawSwatch(swatch);
        return std::vector(swatch.Row(3), swatch.Row(3) + 3);
    };
    CVX_VornCutJob lines_only;
    lines_only.objects = {&line};
    EXPECT_EQ(get_swatch(lines_only), (std::vector<uint8_t>{255, 0, 0}));

    EXPECT_FALSE(list.color_groups.SetUseStrokeColor(false));
    EXPECT_TRUE(list.color_groups.SetUseStrokeColor(true));
    EXPECT_EQ(Colors(), "abck dfgk ek ");
    Form(by_color);
    EXPECT_EQ(get_swatch(*list.jobs[0]), (std::vector<uint8_t>{0, 0, 255}));

    for (const auto& group : list.color_groups.GetGroups())
        group->enabled = false;
    EXPECT_EQ(list.BuildJobs({}, *cutter), 0);
    EXPECT_EQ(list.jobs.size(), 3u);
}

TEST_F(Jobs, PatternsAndPicturesHaveGroupsOfTheirOwn)
{
    RegisterMediaImporters();
    ASSERT_TRUE(CreateProductTempFolder());
    const TemporaryFolder folder;
    const auto fill = [&](CVX_VornObject& object, const wchar_t* name, uint8_t gray) {
        CVX_Image picture;
        picture.Allocate(4, 4, 24);
        std::fill_n(picture.Row(0), 4 * picture.Stride(), gray);
        const CVX_FilePath file(folder.Path(name));
        CVX_VornPatternFill pattern;
        ASSERT_TRUE(WritePngFile(picture, file) && pattern.SetFromFile(file) && object.SetPatternFill(&pattern));
        object.SetFillType(FillType::Pattern);
    };
    fill(Square(L"a"), L"dark.png", 40);
    fill(Square(L"b"), L"light.png", 200);
    Add(root, root.GetChild(0)->Clone()).name = L"c";
    Add<CVX_VornObjectImage>(root).name = L"i";
    list.Build(page, *cutter, {.images = true});
    EXPECT_EQ(Colors(), "ac b i ");
    EXPECT_EQ(Materials(), "i abc ");

    EXPECT_EQ(Form(by_color), "ac b i ");
    EXPECT_EQ(list.Compute(), 3) << "each waits for its material";
    CVX_Image swatch;
    swatch.Allocate(8, 8, 24);
    list.jobs[1]->DrawSwatch(swatch);
    EXPECT_EQ(*swatch.Row(5), 200);
}

TEST_F(Jobs, MaterialGroupsGoByNameAndHolder)
{
    Square(L"a", 0, draw);
    Give(Square(L"b"), L"vinyl");
    Give(Square(L"c", 0, cut, 1), L"vinyl");
    Give(Square(L"d"), L"Card");
    Give(Square(L"e"), L"vinyl");
    Give(Square(L"f", 0, cut, 1), L"Felt");
    Square(L"g");
    Build();
    EXPECT_EQ(Materials(), "g d f be c a ");

    CUT_MATERIAL_PRESET_GROUPS& groups = list.material_groups;
    const auto change = [&](CVX_VornCutMaterialGroup& node, const wchar_t* name) {
        const CVX_VornCutMaterialPreset preset(name, 1, 1, PresetType::Cut);
        node.ApplyPreset(&preset);
        return groups.Regroup(node);
    };
    EXPECT_EQ(change(*groups.GetGroups()[2]->children[0], L"vinyl")->holder, 1);
    EXPECT_EQ(Materials(), "g d be cf a ");
    change(*groups.GetGroups()[2], L"Card")->expanded = true;
    EXPECT_EQ(Materials(), "g dbe cf a ");
    EXPECT_EQ(root.GetChild(4)->PeekCutMaterialPreset()->name, L"Card");
}

TEST_F(Jobs, MaterialsBringTheirValues)
{
    CVX_VornCutMaterialPreset* own = cutter->GetMaterialPresetAt(0);
    own->pressure = 31;
    Tool().pressure = 7;
    Square(L"a", red).SetCutMaterialPreset(own);
    Square(L"b", blue).SetCutMaterialPreset(own);
    Give(Square(L"c", red), L"");
    Square(L"k", green, key).SetCutMaterialPreset(own); // on each sheet it is cut as that one
    Build();
    EXPECT_EQ(Form({.by_material = true}), "ck abk ");
    EXPECT_EQ(list.jobs[0]->name, L"< Default >");
    std::vector<int> pressures;
    for (const auto& stroke : Emit().strokes)
        pressures.push_back(stroke.pressure);
    EXPECT_EQ(pressures, (std::vector{7, 7, 31, 31, 31}));

    list.material_groups.GetGroups()[1]->children.back()->enabled = false;
    EXPECT_EQ(Form({.color_mode = JobSplit::Separate, .by_material = true}), "ck a k b ");
    EXPECT_EQ(list.jobs[1]->name, L" Color #FF0000_" + own->name);
    EXPECT_EQ(list.Compute(), 2);
    Form();
    EXPECT_EQ(Emit().strokes[0].pressure, 7);
}

TEST_F(Jobs, ABladeDoesNotDrawAndEachPenHasAJob)
{
    HavePens({blue, red});
    Square(L"a");
    Square(L"b", 0x1010C0, draw);
    Square(L"c", 0xC01010, draw, 1);
    Square(L"d", red, draw);
    Square(L"e", 0, CutDrawType::Creasing);
    Build();
    EXPECT_EQ(Form(), "ae ");
    Tool().SetHolderKind(HolderKind::Pen);
    EXPECT_EQ(Form(), "c bd e ");
    EXPECT_EQ(list.jobs[1]->pen->color.ToColorRef(), red);
    root.GetChild(3)->SetStrokeColor(CVX_VornColor::FromColorRef(blue));
    EXPECT_EQ(Form(), "cd b e ") << "the pen that it had before counts no more";
    root.GetChild(3)->SetStrokeColor(CVX_VornColor::FromColorRef(red));
    list.choices.all_lines[0] = true;
    EXPECT_EQ(Form(), "c bd ae ");
    list.choices.each_pen = false;
    EXPECT_EQ(Form(), "abcde ");

    list.choices.selection_only = true;
    EXPECT_FALSE(list.HasCutObjects());
    Select({root.GetChild(1)});
    EXPECT_EQ(Form(), "b ");
}

TEST_F(Jobs, PensHaveTheirOwnValues)
{
    CVX_VornCutMaterialPresetManager& presets = cutter->GetMaterialPresetManager();
    CVX_VornCutMaterialPreset marker(L"Marker", 3, 22, PresetType::Draw);
    marker.offset = 18;
    marker.fields |= CVX_VornCutMaterialPreset::Offset;
    presets.AddUser(marker, 0);
    presets.RefreshLists();
    CVX_VornCutMaterialPreset* usual = presets.FindFirstDraw();
    Tool().pressure = 31;
    Square(L"a", red);
    Square(L"b", red, draw);
    Build();
    EXPECT_EQ(Form(), "a ");
    Tool().prompt = true;
    EXPECT_EQ(Form(), "b a ");
    EXPECT_EQ(list.jobs[0]->tool_kind, HolderKind::Pen);
    EXPECT_EQ(list.jobs[0]->tool_data[0].GetMaterialPreset(), usual);
    EXPECT_EQ(list.jobs[0]->tool_data[0].pressure, usual->pressure);
    EXPECT_EQ(list.jobs[1]->tool_data[0].pressure, 31);

    root.GetChild(1)->SetCutMaterialPreset(&marker);
    Build();
    EXPECT_EQ(Form(), "b a ");
    EXPECT_EQ(list.jobs[0]->tool_data[0].pressure, 22);
    EXPECT_EQ(list.jobs[0]->tool_data[0].GetHolderKind(), HolderKind::Pen);

    Square(L"c", red, draw); // with the same pen, pressed as usual
    Build();
    EXPECT_EQ(Form(), "c b a ");
    EXPECT_EQ(list.jobs[0]->tool_data[0].pressure, usual->pressure);
    EXPECT_EQ(list.jobs[1]->tool_data[0].pressure, 22);

    // The pen is in the machine, with values that the cut window shows.
    cutter->GetSettings().SetActiveTool(0, HolderKind::Pen);
    EXPECT_EQ(Form(), "c b ");
    EXPECT_EQ(list.jobs[1]->tool_data[0].pressure, 22);
    cutter->GetSettings().GetDrawTool(0)->SetMaterialPreset(&presets.custom_draw);
    cutter->GetSettings().GetDrawTool(0)->pressure = 7;
    EXPECT_EQ(Form(), "bc ");
    EXPECT_EQ(list.jobs[0]->tool_data[0].pressure, 7);
}

TEST_F(Jobs, TwoHoldersWorkInOneJobEachWithItsValues)
{
    Use(L"silhouette_cameo3");
    Tool(0).pressure = 5;
    cutter->GetSettings().GetActiveTool(1)->pressure = 9; // usually a pen
    Square(L"a", red);
    Square(L"b", red, draw, 1);
    Square(L"c", green, draw, 1);
    Square(L"d", blue, cut, 7);
    Square(L"e", blue, cut, 1);
    list.choices.each_pen = false;
    Build();
    EXPECT_EQ(Form(), "abcd ");
    EXPECT_TRUE(list.jobs[0]->flags.Has(JobFlag::BothHolders));
    std::string tools;
    for (const auto& stroke : Emit().strokes)
        tools += stroke.action + std::to_string(stroke.pressure);
    EXPECT_EQ(tools, "D9D9C5C5");
    EXPECT_EQ(Form(by_color), "ab c d ");
    list.choices.place = CutMode::Origin;
    for (const auto& job : list.jobs) {
        Bounds own;
        job->GetBounds(own);
        EXPECT_EQ(job->GetBoundsOnMaterial(), own) << "each color has a sheet of its own";
    }
}

TEST_F(Jobs, ASheetIsCutOutWhenAllPensOfTheOtherHolderHaveDrawn)
{
    HavePens({red, green});
    Use(L"silhouette_cameo3");
    Square(L"a");
    Square(L"b", red, draw, 1);
    Square(L"c", green, draw, 1);
    Square(L"d", red, cut, 1);
    Build();
    EXPECT_EQ(Form(), "b ac ");
    EXPECT_EQ(Form(by_color), "a b c ");
    list.choices.all_lines[1] = true;
    EXPECT_EQ(Form(), "b d ac ");
}

TEST_F(Jobs, ColorKeysLeaveEachHolderItsTool)
{
    Use(L"silhouette_cameo3");
    Square(L"a", red);
    Square(L"b", red, cut, 1);
    Square(L"k", green, key);
    Square(L"l", green, key, 1);
    Build();
    Form({.color_mode = JobSplit::Separate, .by_material = true});
    for (const auto& job : list.jobs) {
        ObjectLinks objects;
        job->CollectCutObjects(objects, OutputFlag::WithToolData);
        for (const CVX_VornObject* object : objects)
            EXPECT_EQ(object->GetToolData()->holder, HolderOf(*object));
    }
}

TEST_F(Jobs, SomeMachinesCutAllMaterialsOfAColorInOneJob)
{
    Use(L"gcc");
    Give(Square(L"a", red), L"vinyl");
    Square(L"b", blue);
    Give(Square(L"c", red), L"Card");
    Build();
    const CVX_VornCutJobOptions by_color_and_material = {.color_mode = JobSplit::Separate, .by_material = true};
    EXPECT_EQ(Form(by_color), "ac b ");
    EXPECT_EQ(Form({.by_material = true}), "abc ");
    EXPECT_EQ(Form(by_color_and_material), "ac b ");
    EXPECT_EQ(Form({JobSplit::Separate, JobSplit::Separate, true}), "c a b ");

    // Its second holder keeps the lines that it draws, whatever their pens.
    Use(L"gccrxiicr");
    list.choices.all_lines[1] = true;
    Square(L"d", red, draw, 1);
    Square(L"e", blue, draw, 1);
    Build();
    EXPECT_EQ(Form(), "abcde ");
    EXPECT_FALSE(list.jobs[0]->pen);
}

TEST_F(Jobs, ThatAreJoinedCountAsOneRun)
{
    const Flags<JobFlag> joined = JobFlag::Continues;
    for (const Flags<JobFlag> flags : {joined, joined, joined, Flags(JobFlag::Color), joined, Flags<JobFlag>()})
        list.AddJob(std::make_unique<CVX_VornCutJob>()).flags = flags;
    EXPECT_EQ(list.Compute(), 4);
    EXPECT_EQ(list.jobs[0]->CountJoinedJobs(), 2);
    EXPECT_FALSE(list.jobs[4]->ContinuesInNextJob());
    list.jobs[2]->tool_kind = HolderKind::Pen;
    EXPECT_EQ(list.jobs[0]->CountJoinedJobs(), 1);
}

} // namespace
