// A project with everything in it comes back as it was: the next save says the same, and it looks the same.
#include "formats/native/whole_project.h"

namespace {

// Whether two documents differ only in what each has for itself, and in the last digits of numbers.
bool SayTheSame(const CVX_FilePath& first, const CVX_FilePath& second)
{
    static const std::regex own(
        " (thumb_src|img_src_tmp|img_src2|img_data_id[0-9]?)=\"[^\"]*\"|<hilite_box  id=\"\\d+\"");
    std::istringstream a(std::regex_replace(WithoutMasks(first), own, ""));
    std::istringstream b(std::regex_replace(WithoutMasks(second), own, ""));
    std::string x, y;
    while (std::getline(a, x, '"')) {
        if (!std::getline(b, y, '"'))
            return false;
        const auto number_x = ParseNumber(FromUtf8(x)), number_y = ParseNumber(FromUtf8(y));
        if (x != y && !(number_x && number_y && std::abs(*number_x - *number_y) < 1e-3)) {
            ADD_FAILURE() << x.substr(0, 100) << " became " << y.substr(0, 100);
            return false;
        }
    }
    return !std::getline(b, y, '"');
}

} // namespace

TEST_F(WholeProject, ComesBack)
{
    AddStyles();
    AddEffects();
    AddGroups();
    AddTexts();
    AddPictures();
    layer->SetLayerColor(CVX_VornColor::FromColorRef(0x123456));
    Select({layer->GetChild(3), layer->GetChild(5)});

    CVX_VornPage& second = project.AddPage(std::make_unique<CVX_VornPage>(project));
    auto canvas = std::make_unique<CVX_VornObjectCanvas>();
    Add(*canvas, MakeRectangle(0, 0, 4, 3)).SetFillColor(CVX_VornColor::FromColorRef(0xC0E0A0));
    CVX_VornCanvasRecord record;
    record.x = 1;
    record.width = 5;
    record.height = 4;
    record.rotation = 30;
    canvas->ApplyCanvasRecord(record);
    second.SetCanvas(std::move(canvas));
    Add(Add<CVX_VornObjectGroupFolder>(second.Root()), MakeShape());

    root.RebuildEffects(); // as after each move

    ASSERT_TRUE(Save());
    Opened opened(file);
    ASSERT_TRUE(opened.succeeded);
    const CVX_FilePath copy(folder.Path(L"again.vtel5"));
    ASSERT_TRUE(CVX_VornVtelV5().Save(copy, opened.project, OmitPreview));
    EXPECT_TRUE(SayTheSame(file, copy));
    for (size_t i = 0; i < project.Pages().size(); ++i) {
        CVX_GraphicsContext before, after;
        Draw(*project.Pages()[i], before);
        Draw(opened.Page(int(i)), after);
        EXPECT_LT(CountDifferences(before, after), 20);
    }
    EXPECT_EQ(opened.Page().selection.Objects().size(), 2u);
}
