// The tool reaches every format through the tables that the wiring fills.
#include "foundation/file_path.h"
#include "imaging/image.h"
#include "testing/disk.h"

#include <algorithm>
#include <gtest/gtest.h>

TEST(ConvertDesign, GoesFromFormatToFormat)
{
    const TemporaryFolder folder;
    const auto convert = [&](const std::string& arguments) {
        const std::string command =
            "cd " + NativePath(folder.Path()) + " && " CONVERT_DESIGN " " + arguments + " 2>error";
        return WEXITSTATUS(std::system(command.c_str()));
    };
    const auto file = [&](const wchar_t* name) { return CVX_FilePath(folder.Path(name)); };

    file(L"in.SVG").WriteAll("<svg><rect id='r.PERF.9.3' x='-9' width='1440' height='36' fill='red'/></svg>", true);
    ASSERT_EQ(convert("in.SVG a.vtel5"), 0);
    for (const char* older : {"a.vtel5 a.vtel4", "a.vtel4 a.vtel3", "a.vtel3 a.vtel2", "a.vtel2 a.vtel5"})
        ASSERT_EQ(convert(older), 0) << older;
    ASSERT_EQ(convert("a.vtel5 b.svg"), 0);
    EXPECT_NE(file(L"b.svg").ReadAll()->find("viewBox=\"0 0 1440 36\""), std::string::npos);
    ASSERT_EQ(convert("b.svg c.txt"), 0);
    EXPECT_NE(file(L"c.txt").ReadAll()->find(
                  "shape \"r\" fill #FF0000 stroke #000000 dashed bounds 0.00 0.00 1920.00 48.00\n"),
              std::string::npos);

    CVX_Image picture;
    picture.Allocate(72, 72, 24);
    std::ranges::fill(picture.pixels, 0);
    file(L"p.png").WriteAll(*picture.EncodePng(), true);
    ASSERT_EQ(convert("--trace p.png d.txt"), 0);
    EXPECT_NE(file(L"d.txt").ReadAll()->find("96.00 96.00\n  closed"), std::string::npos);

    for (const char* arguments : {"absent.svg e.txt", "c.txt e.txt", "in.SVG e.unknown", "in.SVG nowhere/e.svg", ""}) {
        EXPECT_EQ(convert(arguments), 1) << arguments;
        EXPECT_EQ(std::ranges::count(*file(L"error").ReadAll(), '\n'), 1) << arguments;
    }
}
