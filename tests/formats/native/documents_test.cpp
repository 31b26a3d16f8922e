#include "document/effects/effect_settings.h"
#include "formats/native/documents.h"
#include "formats/native/vtel_versions.h"
#include "imaging/codecs/image_png.h"
#include "platform/system/cancel.h"

// A project that has something of everything around its objects
static void Furnish(CVX_VornProject& project)
{
    project.SetMatSizeRaw(24000, 12500);
    project.mat_orientation = MatOrientation::Horizontal;
    project.mat_units = MatUnits::Centimeters;
    project.tool_state.tool_type = CVX_VornToolType::StencilBridge;
    project.info.title = L"\"Bees\" & <flowers>\r\n\t\u8702";
    project.info.keywords = {L"a", L"", L"c", L"d"};
    project.info.online_id = 77;
    project.info.cut_type = ProjectCutType::Draw;
    project.info.help_type = ProjectHelpType::Text;
    project.info.help_text = L"Cut twice.\nWeed once.";

    CVX_VornPage& page = project.AddPage(std::make_unique<CVX_VornPage>(project));
    page.SetName(L"Back");
    page.SetColor(CVX_VornColor::FromColorRef(0x102030));
    page.regmark_mode = RegMarkMode::Corners;
    page.regmark_corners.bottom_left = {1.5, 7};
    page.printed_marks = {1, 2, 7, 9};
    page.printed_objects = {{5, {1, 1}, {2.5, 3}}, {6, {0.25, 1}, {2, 2}}};
    page.guidelines_shown = true;
    page.ShowCanvas(false);
    auto guideline = std::make_unique<CVX_VornGuideline>();
    guideline->kind = GuidelineKind::Vertical;
    guideline->x = 2.25;
    guideline->name = L"fold";
    guideline->locked = true;
    guideline->color.SetRgb(0.5, 0.25, 0);
    page.guidelines.Add(std::move(guideline));
    page.tiling.column_type = TileRule::Custom;
    page.tiling.row_height = 3.5;
    page.tiling.column_overlap_on = true;
    page.tiling.tiles = {{{0, 1, 20, 30}, false}, {{5, 5, 9, 9}, true}};
}

TEST_F(Documents, KeepWhatIsAroundTheObjects)
{
    Furnish(project);
    Add(root, MakeCircle(1, 1, 1));
    page.regmark_mode = RegMarkMode::Margins;
    page.regmark_margins = {1, 2, 3, 4};
    project.SetCurrentPage(project.Pages()[1].get());
    ASSERT_TRUE(Save());
    const std::string text = *file.ReadAll();
    EXPECT_TRUE(text.starts_with("<xml version=\"1.0\" encoding=\"UTF-8\">\n<vornatel version_major=\"1\" "
                                 "version_minor=\"1\" product=\"vorn5pro\">\n<project_notes title="));
    EXPECT_TRUE(text.ends_with("</vornatel>\n\n</xml>\n"));

    Opened opened(file);
    ASSERT_TRUE(opened.succeeded);
    EXPECT_EQ(opened.project.GetCurrentPageIndex(), 1);
    EXPECT_EQ(opened.project.info.help_text, project.info.help_text);
    EXPECT_EQ(opened.project.Pages()[1]->printed_marks, project.Pages()[1]->printed_marks);
    EXPECT_EQ(opened.project.Pages()[1]->printed_objects, project.Pages()[1]->printed_objects);
    const std::string first = WithoutMasks(file);
    ASSERT_TRUE(CVX_VornVtelV5().Save(file, opened.project, OmitPreview));
    EXPECT_EQ(WithoutMasks(file), first);
}

TEST_F(Documents, KeepHelpFiles)
{
    const CVX_FilePath page_file(folder.Path(L"index.html")), picture(folder.Path(L"\u8702.png"));
    ASSERT_TRUE(page_file.WriteAll("<html/>", true) && picture.WriteAll(std::string("\0\x01", 2), true));
    project.info.help_type = ProjectHelpType::Html;
    project.info.help_files.Add(page_file);
    project.info.help_files.Add(picture);
    ASSERT_TRUE(Save());
    page_file.Delete();
    picture.Delete();

    Opened opened(file);
    ASSERT_EQ(opened.project.info.help_files.size(), 2u);
    EXPECT_EQ(opened.project.info.help_files[1].GetFileName(), L"\u8702.png");
    EXPECT_EQ(opened.project.info.help_files[1].ReadAll(), std::string("\0\x01", 2));
    opened.project.info.help_files.DeleteAll(); // the work folder is emptied
    ASSERT_TRUE(CVX_VornVtelV5().Save(file, opened.project, OmitPreview));
    std::optional<Opened> without_room;
    {
        const FullDisk full(1);
        without_room.emplace(file);
    }
    ASSERT_TRUE(CVX_VornVtelV5().Save(file, without_room->project, OmitPreview));
    EXPECT_EQ(Opened(file).project.info.help_files.at(0).ReadAll(), "<html/>");
    EXPECT_FALSE(Save()) << "its files are gone, and the document has them";
}

// Into an open project

struct InsertedDocuments : Documents {
    InsertedDocuments()
    {
        Add<CVX_VornObjectGroupFolder>(root).name = L"A";
        Add(*root.GetChild(0), MakeCircle(1, 1, 1));
        Add<CVX_VornObjectGroupFolder>(root).name = L"B";
        Select({root.GetChild(1)});
        Furnish(project);
        EXPECT_TRUE(Save());
        target.info.title = L"mine";
        target.info.online_id = 5;
        target.SetCurrentPage(&target.AddPage(std::make_unique<CVX_VornPage>(target)));
    }

    static std::wstring Layers(const CVX_VornPage& page)
    {
        std::wstring names;
        for (const ObjectPtr& layer : page.Root().Children())
            names += layer->name.GetText();
        return names;
    }
    void ExpectUniqueIds() const
    {
        std::set<int32_t> pages, objects;
        const std::function<void(const CVX_VornObject&)> add = [&](const CVX_VornObject& object) {
            EXPECT_TRUE(objects.insert(object.GetId()).second) << object.GetId();
            for (const ObjectPtr& child : object.Children())
                add(*child);
        };
        for (const auto& each : target.Pages()) {
            EXPECT_TRUE(pages.insert(each->GetId()).second);
            EXPECT_LT(each->GetId(), target.next_page_id);
            for (const ObjectPtr& layer : each->Root().Children())
                add(*layer);
        }
    }

    CVX_VornProject target;
    CVX_VornVtelV5 vtel;
};

TEST_F(InsertedDocuments, JoinTheCurrentPage)
{
    CVX_VornPage& current = *target.GetCurrentPage();
    Add<CVX_VornObjectGroupFolder>(current.Root()).name = L"1";
    current.Root().GetChild(0)->SetId(root.GetChild(0)->GetId());
    ASSERT_TRUE(vtel.Load(file, target, InsertDocument));
    EXPECT_EQ(Layers(current), L"1AB");
    ASSERT_EQ(target.Pages().size(), 2u);
    EXPECT_EQ(target.Pages()[1]->GetName(), L"Back (design)");
    ExpectUniqueIds();
    EXPECT_EQ(target.info.title, L"mine");
    EXPECT_EQ(target.info.online_id, 5);
    EXPECT_EQ(target.mat_wu, 12000);
    EXPECT_EQ(target.tool_state.tool_type, CVX_VornToolType::Arrow);
}

TEST_F(InsertedDocuments, TakeThePlaceOfAnEmptyPage)
{
    ASSERT_TRUE(vtel.Load(file, target, InsertDocument | ReplaceEmptyPage));
    ASSERT_EQ(target.Pages().size(), 2u);
    EXPECT_EQ(Layers(*target.Pages()[0]), L"AB");
    EXPECT_EQ(target.GetCurrentPage(), target.Pages()[1].get());
    ASSERT_TRUE(CVX_VornVtelV5().Load(file, target, InsertDocument | ReplaceEmptyPage));
    EXPECT_EQ(target.Pages().size(), 4u);
    ExpectUniqueIds();
}

TEST_F(InsertedDocuments, ReplacePagesByTheirIds)
{
    Add<CVX_VornObjectGroupFolder>(target.GetCurrentPage()->Root()).name = L"old";
    ASSERT_EQ(target.GetCurrentPage()->GetId(), page.GetId());
    ASSERT_TRUE(vtel.Load(file, target, ReplaceSamePages));
    ASSERT_EQ(target.Pages().size(), 1u);
    EXPECT_EQ(Layers(*target.GetCurrentPage()), L"AB");
    EXPECT_EQ(target.GetCurrentPage()->Root().GetChild(0)->GetId(), root.GetChild(0)->GetId());
    EXPECT_EQ(target.info.title, L"mine");
    EXPECT_EQ(target.mat_wu, 12000);
}

// Selections

TEST_F(Documents, SelectWhatWasSelected)
{
    WriteDocument("<vorn5_data><pages><page><selection><select id=\"3\" /><select id=\"3\" /><select id=\"4\" />"
                  "<select id=\"5\" /><select id=\"6\" /><select id=\"99\" /><select id=\"8\" /></selection><objects>"
                  "<shape id=\"3\" name=\"first\"/><shape id=\"3\" name=\"second\"/><shape id=\"4\" locked=\"true\"/>"
                  "<shape id=\"5\" visible=\"false\"/>"
                  "<group id=\"6\"><objects><shape id=\"8\"/></objects></group></objects></page>"
                  "<page><objects><shape id=\"99\"/></objects></page></pages></vorn5_data>");
    Opened opened(file);
    const ObjectLinks& selected = opened.Page().selection.Objects();
    ASSERT_EQ(selected.size(), 2u);
    EXPECT_EQ(selected[0]->name, L"second");
    EXPECT_EQ(selected[1], opened.Object(4));
    EXPECT_TRUE(opened.Page(1).selection.IsEmpty());
}

// Path and text are dropped here after they were read.
TEST_F(Documents, ForgetWhatWasDropped)
{
    WriteDocument("<vorn5_data><pages><page><selection><select id=\"3\" /></selection>"
                  "<canvas><objects><shape id=\"3\"/><shape id=\"3\"/></objects></canvas>"
                  "<objects><group_path><objects><image id=\"3\" img_src2=\"/gone.png\"/></objects></group_path>"
                  "</objects></page></pages></vorn5_data>");
    Opened opened(file);
    EXPECT_TRUE(opened.succeeded);
    EXPECT_TRUE(opened.Page().selection.IsEmpty());
    EXPECT_TRUE(opened.vtel.context.missing_images.at(L"gone.png").images.empty());
    EXPECT_EQ(opened.Object()->Children().size(), 0u);
}

// Settings written by others

TEST_F(Documents, ReadSettingsOfOtherPrograms)
{
    const struct {
        const char* attributes;
        int32_t width;
        MatOrientation orientation;
        MatUnits units;
        CVX_VornToolType tool;
    } cases[] = {
        {"", 12000, MatOrientation::Vertical, MatUnits::Inches, CVX_VornToolType::Arrow},
        {"mat_w='12.5' mat_units='mm'", 12500, MatOrientation::Vertical, MatUnits::Millimeters,
         CVX_VornToolType::Arrow},
        {"mat_w='20' mat_wu='14000' material_wu='3' mat_orientation='horizontal'", 14000, MatOrientation::Horizontal,
         MatUnits::Inches, CVX_VornToolType::Arrow},
        {"mat_wu='999' mat_orientation='Horizontal' mat_units='ft' tool_type='shape_arrow'", 12000,
         MatOrientation::Vertical, MatUnits::Inches, CVX_VornToolType::Arrow},
        {"mat_w='1e300' tool_type='shape_spiral'", 12000, MatOrientation::Vertical, MatUnits::Inches,
         CVX_VornToolType::ShapeSpiral},
    };
    for (const auto& each : cases) {
        WriteDocument("<vorn5_data " + std::string(each.attributes) + "><pages/></vorn5_data>");
        Opened opened(file);
        EXPECT_TRUE(opened.succeeded) << each.attributes;
        EXPECT_EQ(opened.project.mat_wu, each.width) << each.attributes;
        EXPECT_EQ(opened.project.material_wu, each.width) << each.attributes;
        EXPECT_EQ(opened.project.mat_orientation, each.orientation) << each.attributes;
        EXPECT_EQ(opened.project.mat_units, each.units) << each.attributes;
        EXPECT_EQ(opened.project.tool_state.tool_type, each.tool) << each.attributes;
        EXPECT_EQ(opened.project.Pages().size(), 1u);
        EXPECT_EQ(opened.project.GetCurrentPage(), &opened.Page());
    }
}

TEST_F(Documents, OpenWithTheVersionOfTheirName)
{
    WriteDocument("<vorn5_data tool_type=\"shape_arrow\"/>");
    const struct {
        const wchar_t* name;
        bool reads, writes;
        CVX_VornToolType tool;
    } cases[] = {
        {L"a.VTEL5", true, true, CVX_VornToolType::Arrow},       {L"a.kzr5", true, true, CVX_VornToolType::Arrow},
        {L"a.vtel6", true, false, CVX_VornToolType::ShapeArrow}, {L"a.b", false, false, CVX_VornToolType::Arrow},
        {L"a", false, false, CVX_VornToolType::Arrow},
    };
    for (const auto& each : cases) {
        const CVX_FilePath path(folder.Path(each.name));
        ASSERT_TRUE(path.WriteAll(*file.ReadAll(), true));
        CVX_VornProject opened;
        CVX_VornVtelReader reader;
        EXPECT_EQ(reader.Load(path, opened, 0), each.reads) << ToUtf8(each.name);
        EXPECT_EQ(opened.tool_state.tool_type, each.tool) << ToUtf8(each.name);
        EXPECT_EQ(CVX_VornVtelWriter().Save(path, project, OmitPreview), each.writes) << ToUtf8(each.name);
    }
}

TEST_F(Documents, TellWhatTheyAreForWithoutBeingOpened)
{
    project.application = L"Designer";
    ASSERT_TRUE(Save(OmitPreview | IncludeSpoolData));
    CVX_VornVtelReader reader;
    CVX_VornSpoolData data;
    ASSERT_TRUE(reader.ReadSpoolData(file, data));
    EXPECT_EQ(data.name, L"Page 1");
    EXPECT_EQ(data.app, L"Designer");
    ASSERT_TRUE(reader.ReadHeader(file));
    EXPECT_EQ(reader.vtel->context.version_major, 1);
    ASSERT_TRUE(Save());
    EXPECT_FALSE(reader.ReadSpoolData(file, data));
}

TEST_F(Documents, ShowWhatIsInThem)
{
    auto square = MakeRectangle(0, 0, 1, 1);
    square->SetFillColor(CVX_VornColor::FromColorRef(0x0000FF));
    Add(root, std::move(square));
    CVX_VornVtelReader reader;
    CVX_ImagePng preview;
    ASSERT_TRUE(Save(PreviewFirstPage));
    ASSERT_TRUE(reader.ReadPreview(file, preview));
    ASSERT_EQ(preview.width, 240);
    const uint8_t* middle = preview.Row(120) + 120 * preview.BytesPerPixel();
    EXPECT_GT(middle[0], 200);
    EXPECT_LT(middle[1], 50);
    ASSERT_TRUE(Save(0)); // of the mat
    ASSERT_TRUE(reader.ReadPreview(file, preview));
    EXPECT_EQ(preview.width, 240);
    EXPECT_LT(std::ranges::min(preview.pixels), 200) << "no white sheet";
    ASSERT_TRUE(Save());
    EXPECT_FALSE(reader.ReadPreview(file, preview));
}

// Failures

TEST_F(Documents, OpenWithoutEffectsThatWouldNeverEnd)
{
    CVX_RhinestoneSettings stones;
    stones.fill = true;
    for (const Point far : {Point{0, 1e18}, {1e308, 0}}) {
        auto& square = Add(root, MakeRectangle(0, 0, 1, 1));
        square.SetRhinestoneSettings(&stones, false);
        square.SetMatrix({1, 0, 0, 0, 1, 0, far.x, far.y, 1}, StoreMatrix);
    }
    const CVX_LineFillSettings endless = {.CrosshatchCount = INT32_MAX}, dense = {.Spacing = 0.0002};
    Add<CVX_VornObjectShape>(root).SetLineFillSettings(&endless, false);
    for (int i = 0; i < 70; ++i)
        Add(root, MakeRectangle(0, 0, 10, 10)).SetLineFillSettings(&dense, false);
    ASSERT_TRUE(Save());

    const Opened opened(file);
    for (const int index : {0, 1, 2, 72})
        EXPECT_FALSE(opened.Object(index)->HasEffects()) << index;
    EXPECT_TRUE(opened.Object(3)->HasEffects());
    EXPECT_TRUE(opened.Object(72)->GetLineFillSettings());
}

TEST_F(Documents, ReadFontsAndLineFillsAsTheyAreMeant)
{
    WriteObjects("<shape><linefill/></shape>"
                 "<group_text><glyph glyph_id='65'><font src='file' name='Elsewhere'/></glyph></group_text>");
    const Opened opened(file);
    EXPECT_TRUE(opened.Object()->GetLineFillSettings()->Alternate);
    auto& letter = dynamic_cast<CVX_VornObjectGlyph&>(*opened.Object(1)->GetChild(0));
    EXPECT_EQ(letter.font.source, FontSource::File);
    EXPECT_TRUE(letter.LoadOutline()) << "from a substitute";
}

TEST_F(Documents, RefuseWhatIsNoDocument)
{
    std::string nested;
    for (int i = 0; i < 20000; ++i)
        nested += "<group>";
    const struct {
        std::string text;
        bool succeeds;
        VtelError error;
    } cases[] = {
        {"", false, VtelError::NotReadable},
        {"<xml><vornatel>", false, VtelError::NotReadable},
        {"<xml>" + nested, false, VtelError::NotReadable},
        {"<!DOCTYPE xml [<!ENTITY a 'aaaa'>]><xml><vornatel><project_notes title=\"&a;\"/></vornatel></xml>", false,
         VtelError::NotReadable},
        {"<vornatel><vorn5_data/></vornatel>", false, VtelError::None},
        {"<xml><vornatel/></xml>", true, VtelError::None},
    };
    for (const auto& each : cases) {
        ASSERT_TRUE(file.WriteAll(each.text, true));
        CVX_VornVtelV5 vtel;
        EXPECT_EQ(vtel.Load(file, project, 0), each.succeeds) << each.text.substr(0, 100);
        EXPECT_EQ(vtel.last_error, each.error) << each.text.substr(0, 100);
        EXPECT_EQ(project.Pages().size(), 1u);
    }
    file.Delete();
    EXPECT_FALSE(CVX_VornVtelV5().Load(file, project, 0));
}

TEST_F(Documents, StayAsTheyWereWhenSavingFails)
{
    for (int i = 0; i < 200; ++i)
        Add(root, MakeCircle(i, 1, 1));
    ASSERT_TRUE(Save());
    const std::string before = *file.ReadAll();
    for (const rlim_t bytes : {0u, 1000u, 100000u}) {
        const FullDisk full(bytes);
        CVX_VornVtelV5 vtel;
        EXPECT_FALSE(vtel.Save(file, project, OmitPreview));
        EXPECT_EQ(vtel.last_error, VtelError::NotWritten);
    }
    EXPECT_TRUE(*file.ReadAll() == before);
    EXPECT_EQ(folder.Count(), 1);

    for (const int questions : {0, 100, 300, 500}) {
        const CancelScope cancel([asked = 0, questions]() mutable { return ++asked > questions; });
        CVX_VornProject copy;
        EXPECT_FALSE(CVX_VornVtelV5().Save(file, project, PreviewFirstPage));
        EXPECT_FALSE(CVX_VornVtelV5().Load(file, copy, 0));
    }
    EXPECT_TRUE(*file.ReadAll() == before);
    EXPECT_EQ(folder.Count(), 1);

    CVX_VornVtelV5 vtel;
    const CVX_FilePath taken(folder.Path(L"folder.vtel5"));
    ASSERT_TRUE(taken.CreateFolder());
    EXPECT_FALSE(vtel.Save(taken, project, OmitPreview));
    EXPECT_EQ(vtel.last_error, VtelError::NotWritten);
}

// An old file is not given up for one that no reader opens.
TEST_F(Documents, AreNotNestedDeeperThanTheyCanBeRead)
{
    CVX_VornObject* deepest = &root;
    bool saved = true;
    for (int depth = 1; saved && depth < 1000; ++depth) {
        deepest = &Add<CVX_VornObjectGroup>(*deepest);
        saved = depth % 10 != 0 || Save();
    }
    EXPECT_FALSE(saved);
    EXPECT_TRUE(Opened(file).succeeded);
}
