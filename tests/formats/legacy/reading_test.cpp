// Versions 2 to 4, from files that no writer of this program made.
#include "document/objects/group_path.h"
#include "document/pictures/image_object.h"
#include "document/style/line_style.h"
#include "formats/legacy/older_documents.h"
#include "foundation/encodings/base64_codec.h"
#include "imaging/image.h"
#include "imaging/readers/media_importer_registry.h"

namespace {

const std::string Outlines = "<outlines emx='0'><path s='7' t='e'><pt x='0' y='0'/><pt x='96' y='0'/>"
                             "<pt x='96' y='48.0'/><pt x='0' y='0'/></path></outlines>";

std::string Shape(int id, const std::string& attributes = "", const std::string& children = "")
{
    return "<shape id='" + std::to_string(id) + "' " + attributes + ">" + Outlines + children + "</shape>";
}

std::string Layer(const std::string& name, const std::string& objects, const std::string& attributes = "")
{
    return "<layer name='" + name + "' " + attributes + "><objects>" + objects + "</objects></layer>";
}

std::string Folder(const std::string& name, const std::string& objects, const std::string& layers)
{
    return "<layer_folder name='" + name + "'><objects>" + objects + "</objects><layers>" + layers +
           "</layers></layer_folder>";
}

std::string Group(int id, std::initializer_list<int> members, const std::string& transform = "")
{
    std::string group = "<group id='" + std::to_string(id) + "'>" + transform;
    for (const int member : members)
        group += "<obj id='" + std::to_string(member) + "'/>";
    return group + "</group>";
}

std::string Layers(const std::string& layers, const std::string& beside = "")
{
    return "<vorn2_data><pages><page><layers>" + layers + "</layers>" + beside + "</page></pages></vorn2_data>";
}

std::string Data(const std::string& element, const std::string& attributes, const std::string& pages)
{
    return "<" + element + " " + attributes + "><pages>" + pages + "</pages></" + element + ">";
}

std::string Objects(int version, const std::string& objects)
{
    return Data("vorn" + std::to_string(version) + "_data", "", "<page><objects>" + objects + "</objects></page>");
}

const std::string Moved = "<transform a='1' b='0' c='0' d='0' e='1' f='0' g='96' h='0' i='1'/>";

} // namespace

TEST_F(OlderDocuments, WithoutADesignChangeNothing)
{
    project.info.title = L"mine";
    for (const wchar_t* extension : {L"vtel", L"vtel2", L"vtel3", L"qd4", L"unknown"}) {
        EXPECT_FALSE(Load(extension, "<project_notes title='theirs'/><vorn5_data/>"));
        EXPECT_FALSE(LoadText(extension, "<xml><vorn_undo/><vorn2_data/></xml>"));
        EXPECT_FALSE(LoadText(extension, "<xml><vornatel>"));
        EXPECT_EQ(reader.vtel->last_error, VtelError::NotReadable);
    }
    EXPECT_FALSE(Load(L"vtel2", "<vorn2_data><page_data/><layers_data d1='0' d2=''/></vorn2_data>"));
    EXPECT_EQ(project.info.title, L"mine");
    EXPECT_TRUE(project.Pages().empty());

    EXPECT_TRUE(LoadText(L"vtel3", "<xml><vorn_undo page_index='5' page='1'/><vorn2_data/></xml>", ReplaceSamePages));
    EXPECT_EQ(project.page_name_number, 5);
    ASSERT_TRUE(LoadText(L"vtel2", "<vornatel>" + Layers(Layer("a", Shape(1))) + "</vornatel>")); // no envelope
    EXPECT_EQ(Tree(Page().Root()), "shape a");
}

TEST_F(OlderDocuments, TellTheirMats)
{
    const struct {
        const wchar_t* extension;
        std::string element, attributes;
        int32_t width, height;
    } cases[] = {
        {L"vtel2", "vorn2_data", "", 12000, 6000},
        {L"vtel2", "vorn2_data", "mat_size='24x12'", 24000, 12000},
        {L"vtel2", "vorn2_data", "mat_size='18x12' mat_w='8.5'", 8500, 6000},
        {L"vtel2", "vorn2_data", "mat_w='0.5' mat_h='24'", 12000, 12000},
        {L"vtel2", "vorn2_data", "mat_wu='9000' mat_w='8.5'", 9000, 12000},
        {L"vtel2", "vorn_data", "mat_w='8.9999'", 8999, 12000},
        {L"vtel3", "vorn2_data", "mat_size='24x12' mat_hu='0x1000'", 12000, 4096},
        {L"vtel3", "vorn3_data", "mat_wu='-5' material_wu='5000'", 12000, 12000},
        {L"ylm4", "vorn4_data", "mat_w='12.5' material_wu='5000'", 12500, 12000},
    };
    for (const auto& [extension, element, attributes, width, height] : cases) {
        ASSERT_TRUE(Load(extension, Data(element, attributes + " tool_type='lasso' mat_units='cm'", "")));
        EXPECT_EQ(project.mat_wu, width) << attributes;
        EXPECT_EQ(project.material_wu, width) << attributes;
        EXPECT_EQ(project.mat_hu, height) << attributes;
        EXPECT_EQ(project.mat_units, MatUnits::Centimeters);
        EXPECT_EQ(project.tool_state.tool_type == CVX_VornToolType::SelectLasso, element == "vorn4_data");
        EXPECT_EQ(project.Pages().size(), 1u);
    }
}

TEST_F(OlderDocuments, AreImportedAsPagesOfTheirOwn)
{
    const struct {
        const wchar_t* extension;
        std::string element;
        VtelLoadOptions options;
        bool replaces_empty_page;
    } cases[] = {
        {L"vtel2", "vorn2_data", InsertDocument, false},
        {L"vtel2", "vorn_data", InsertDocument, true},
        {L"vtel3", "vorn2_data", InsertDocument, true},
        {L"vtel3", "vorn3_data", InsertDocument, true},
        {L"vtel4", "vorn4_data", InsertDocument, false},
        {L"vtel4", "vorn4_data", InsertDocument | ReplaceEmptyPage, true},
    };
    for (const auto& [extension, element, options, replaces_empty_page] : cases) {
        for (const bool is_empty : {true, false}) {
            project.ResetToNew();
            project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project)));
            project.next_page_id = 20; // the pages in between were deleted
            if (!is_empty)
                Add(Page().Root(), MakeCircle(1, 1, 1));
            ASSERT_TRUE(Load(extension, Data(element, "mat_w='5'", "<page id='1'/><page id='2' name='B'/>"), options));
            EXPECT_EQ(project.Pages().size(), is_empty && replaces_empty_page ? 2u : 3u) << element;
            EXPECT_EQ(Page().GetName(), L"B (Design)");
            EXPECT_GE(Page().GetId(), 20);
            EXPECT_GT(project.next_page_id, Page().GetId());
            EXPECT_EQ(project.mat_wu, 12000);
        }
    }
}

TEST_F(OlderDocuments, LayersHandWhatTheyHaveToEachObject)
{
    const std::string objects = Shape(1, "name='own'") + "<group_path/><group_text_vert/>" + Shape(2) + "<object>" +
                                Outlines + "</object><object_group>" + Moved + Shape(3, "name='inner'") + "<object>" +
                                Outlines + "</object></object_group>";
    for (const bool is_version_2 : {true, false}) {
        ASSERT_TRUE(Load(is_version_2 ? L"vtel2" : L"vtel3",
                         Layers(Layer("L", objects, "color='255' visible='false' locked='true'") + Layer("M", Shape(4)),
                                "<selection><select id='4'/><select id='99'/></selection>")));
        EXPECT_EQ(Tree(Page().Root()), std::string("shape L,") + (is_version_2 ? "" : "text L,") +
                                           "shape L,plain L,group L{shape inner,shape},shape M");
        const int last = is_version_2 ? 4 : 5;
        const CVX_VornObject& inner = Object({last - 1, 0});
        ExpectBounds(inner, {1, 0, 2, 0.5});
        EXPECT_TRUE(!inner.IsVisible() && inner.IsLocked() && inner.GetLayerColor().red == 1);
        EXPECT_TRUE(inner.Path().Subpaths().at(0)->closed);
        EXPECT_EQ(Object({last}).GetLayerColor().mode, is_version_2 ? ColorMode::Cmyk : ColorMode::Rgb);
        EXPECT_EQ(Page().selection.Objects(), ObjectLinks{&Object({last})});
    }
}

TEST_F(OlderDocuments, GroupsFindTheirMembers)
{
    const int next = CVX_VornObject().GetId() + 1000; // ids that new objects are about to get
    const std::string a = Layer("a", Shape(1)), b = Layer("b", Shape(2)), c = Layer("c", Shape(3));
    const struct {
        const wchar_t* extension;
        std::string document, tree;
    } cases[] = {
        {L"vtel2", Layers(Folder("F", Group(9, {1, 3}), a + b) + c), "folder F{group{shape a,shape c},shape b}"},
        {L"vtel2", Layers(Folder("F", Group(9, {1, 8}), a + Folder("G", Group(8, {2}), b))),
         "folder F{group{shape a,group{shape b}}}"},
        {L"vtel2", Layers(Folder("F", Group(9, {8}), Folder("G", Group(8, {2}), a + b))),
         "folder F{group{group{shape b}},folder G{shape a}}"},
        {L"vtel2", Layers(Folder("F", Group(next, {next + 1}), Folder("G", "", a) + Layer("n", Shape(next + 1)))),
         "folder F{group{shape n},folder G{shape a}}"},
        {L"vtel2", Layers(Folder("F", Group(9, {9, 1}), a)), "folder F{group{shape a}}"},
        {L"vtel2", Layers("<layer_folder name='F'><objects>" + Group(9, {1}) + "</objects></layer_folder>" + a),
         "folder F{group{shape a}}"},
        {L"vtel2", Layers("<layer_folder><layers>" + a + "</layers></layer_folder>" + b), "shape b"},
        {L"vtel2", Layers(a + b + c, "<groups>" + Group(8, {3, 3, 1, 77}) + Group(9, {8, 9}) + "</groups>"),
         "shape b,group{group{shape c,shape a}}"},
        {L"vtel3", Layers(Folder("F", Shape(7) + Group(9, {3}) + Group(8, {}), a + b) + c),
         "group F{shape a,shape b},shape c"},
        {L"vtel3", Layers(Folder("F", "", a + Folder("G", "<group_path/>", b))),
         "folder F{shape a,on_path G{shape b}}"},
    };
    for (const auto& [extension, document, tree] : cases) {
        ASSERT_TRUE(Load(extension, document));
        EXPECT_EQ(Tree(Page().Root()), tree);
    }
    for (const wchar_t* extension : {L"vtel2", L"vtel3"}) {
        ASSERT_TRUE(Load(extension, Layers(Folder("F", Group(9, {1}, Moved), a))));
        ExpectBounds(Page().Root(), {1, 0, 2, 0.5});
    }

    // No group waits for what stands on another page.
    ASSERT_TRUE(Load(L"vtel2", Data("vorn_data", "",
                                    "<page><layers>" + Folder("F", Group(9, {1}), "") + "</layers></page>" +
                                        "<page><layers>" + a + "</layers></page>")));
    EXPECT_EQ(Tree(project.Pages()[1]->Root()), "shape a");
}

TEST_F(OlderDocuments, GroupsThatListEachOtherNestOnlySoDeep)
{
    std::string folders, groups;
    for (int id = 2; id < 3000; ++id) {
        folders += Folder("", Group(id, {id + 1}), "");
        groups += Group(id, {id - 1});
    }
    for (const std::string& document :
         {Layers(folders), Layers(Layer("a", Shape(1)), "<groups>" + groups + "</groups>")}) {
        ASSERT_TRUE(Load(L"vtel2", document));
        EXPECT_TRUE(CVX_VornVtelWriter().Save(CVX_FilePath(folder.Path(L"a.vtel5")), project, OmitPreview));
    }
}

TEST_F(OlderDocuments, AttributesMeanWhatTheirVersionSays)
{
    GetLineStyleList().AddBuiltInStyles();
    const std::string attributes = "shadow_size='144' cutdraw_type='score' fill_type='gradient'";
    const std::string effects = "<gradient_fill/><pierce s='0.1'/>";
    const std::string layers = Layers(Layer("a", Shape(1, attributes, effects) + "<object>" + effects + "</object>" +
                                                     "<group_text><glyph shadow_size='144'/></group_text>"));
    const std::string objects = "<shape " + attributes + ">" + effects + "</shape><object>" + effects + "</object>" +
                                "<group_text><glyph shadow_size='144'/></group_text>";
    const struct {
        const wchar_t* extension;
        std::string document;
        double shadow, glyph_shadow;
        bool shape_gradient, plain_gradient, pierce;
    } cases[] = {
        {L"vtel2", layers, 2, 0.4, false, false, false},
        {L"vtel3", layers, 7.2, 7.2, false, true, false},
        {L"vtel3", Objects(3, objects), 7.2, 7.2, true, true, false},
        {L"vtel4", Objects(4, objects), 144, 144, true, true, true},
    };
    for (const auto& each : cases) {
        ASSERT_TRUE(Load(each.extension, each.document));
        CVX_VornObject& shape = Object({0});
        EXPECT_DOUBLE_EQ(ValueOf(shape, &CVX_VornObject::GetShadowSize), each.shadow);
        EXPECT_DOUBLE_EQ(ValueOf(Object({2, 0}), &CVX_VornObject::GetShadowSize), each.glyph_shadow);
        EXPECT_EQ(ValueOf(shape, &CVX_VornObject::GetCutDrawType), CutDrawType::Cut);
        EXPECT_EQ(shape.GetDashStyle(), GetLineStyleList().GetStyles().at(1));
        EXPECT_EQ(shape.EditGradient() != nullptr, each.shape_gradient);
        EXPECT_EQ(Object({1}).EditGradient() != nullptr, each.plain_gradient);
        EXPECT_EQ(shape.GetPierceSettings() != nullptr, each.pierce);
    }
}

TEST_F(OlderDocuments, ContoursTakeWhatMakesSense)
{
    ASSERT_TRUE(
        Load(L"vtel2", Layers(Layer("a", "<shape><outlines emx='5'><path/>"
                                         "<path><pt/><pt t='co' x='1'/><pt t='co' x='2'/><pt x='3.5' a='y'/>"
                                         "<pt t='co'/><pt x='4'/><pt t='c' x='5'/></path></outlines></shape>"))));
    ASSERT_EQ(Object({0}).Path().Subpaths().size(), 1u);
    const auto& points = Object({0}).Path().Subpaths()[0]->Points();
    ASSERT_EQ(points.size(), 5u);
    EXPECT_TRUE(points[2]->IsControl() && points[3]->x == 3.5 && points[3]->nodeMode == NodeMode::Symmetric);
    EXPECT_EQ(points[4]->x, 5);

    for (const int version : {3, 4}) {
        ASSERT_TRUE(Load(version == 3 ? L"vtel3" : L"vtel4",
                         Objects(version, "<shape><path_list emx='9'><path pts='Lp:1,2 Z;'/>"
                                          "<path pts='Mp:0,0 Lp:9.6e1,0 Lp:96,48.0 Z;'/></path_list></shape>")));
        ASSERT_EQ(Object({0}).Path().Subpaths().size(), 1u);
        EXPECT_TRUE(Object({0}).Path().Subpaths()[0]->closed);
        ExpectBounds(Object({0}), {0, 0, 1, 0.5});
    }
}

TEST_F(OlderDocuments, LettersOnAPathArePlacedByTheirOutlineMatrix)
{
    const std::string text = "<group_text_path><glyph glyph_type='p' glyph_id='65'>" + Moved + Outlines +
                             "<transform_glypho a='2' e='-2' h='96'/></glyph></group_text_path>";
    for (const wchar_t* extension : {L"vtel2", L"vtel3"}) {
        ASSERT_TRUE(Load(extension, Layers(Layer("a", text))));
        ExpectBounds(Object({0, 0}), {0, 0, 2, 1});
    }
}

TEST_F(OlderDocuments, PicturesComeFromTheFirstPlaceThatHasThemAndFilesStay)
{
    RegisterMediaImporters();
    TemporaryFolder side_files;
    SetSideFileFolder(CVX_FilePath(side_files.Path()));
    const auto picture = [](int width) {
        CVX_Image image;
        image.Allocate(width, 1, 24);
        std::fill_n(image.pixels.data(), image.pixels.size(), 9);
        return *image.EncodePng();
    };
    const CVX_FilePath copy(folder.Path(L"copy.png")), source(folder.Path(L"source.png"));
    ASSERT_TRUE(copy.WriteAll(picture(3), true) && source.WriteAll(picture(4), true));
    const std::string from_source = " img_src2='" + ToUtf8(source.GetPath()) + "'";
    const std::string from_copy =
        " img_src_tmp='" + ToUtf8(copy.GetPath()) + "' thumb_src='" + ToUtf8(source.GetPath()) + "'" + from_source;
    const std::pair<std::string, int> cases[] = {
        {"img_data='" + CVX_Base64Codec::Encode(picture(2)) + "'" + from_copy, 2},
        {"img_data='AAAA'" + from_copy, 3},
        {from_source, 4},
        {"img_src='x' img_w='6' img_h='1' img_d='8' img_data='AAAAAAAA'", 6},
        {"img_src='x' img_w='60000' img_h='60000' img_d='4' img_data=''", 1},
    };
    for (const auto& [attributes, width] : cases) {
        for (const int version : {2, 3, 4}) {
            const std::string image = "<image " + attributes + "/>";
            ASSERT_TRUE(Load((L"vtel" + std::to_wstring(version)).c_str(),
                             version == 2 ? Layers(Layer("a", image)) : Objects(version, image)));
            CVX_Image read;
            ASSERT_TRUE(dynamic_cast<CVX_VornObjectImage&>(Object({0})).LoadImage(read));
            EXPECT_EQ(read.width, width) << attributes;
            project.DeletePages();
        }
    }
    EXPECT_TRUE(copy.Exists() && source.Exists());
    SetSideFileFolder({});
    CVX_MediaImporterRegistry::DeleteAll();
}

TEST_F(OlderDocuments, AFontWithoutANameIsThatOfTheLetter)
{
    const std::string text = "<group_text><glyph glyph_id='65' library='Old Script'><font name='' bold='true'/>" +
                             Outlines + "</glyph></group_text>";
    for (const wchar_t* extension : {L"vtel2", L"vtel3"}) {
        ASSERT_TRUE(Load(extension, Layers(Layer("a", text))));
        const CVX_VornFont& font = dynamic_cast<const CVX_VornObjectGlyph&>(Object({0, 0})).font;
        EXPECT_EQ(std::wstring_view(font.GetFaceName()), L"Old Script");
        EXPECT_TRUE(font.bold);
    }
}
