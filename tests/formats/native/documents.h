// Projects that are saved and opened again, and documents written by hand.
#pragma once

#include "document/design_page.h"
#include "document/text/typing.h"
#include "formats/native/vtel_v5.h"
#include "platform/system/text.h"
#include "testing/disk.h"

#include <regex>

// A document without what each save draws anew: the numbers that mask the points, and the points masked by them.
inline std::string WithoutMasks(const CVX_FilePath& file)
{
    static const std::regex masks(" (emx|s|pts)=\"[^\"]*\"(?=[^<]*>)");
    return std::regex_replace(file.ReadAll().value_or(""), masks, "");
}

inline std::vector<Point> OriginalPoints(const CVX_VornObject& object)
{
    std::vector<Point> points;
    for (const auto& contour : object.Path().Subpaths()) {
        for (const CVX_VornPathPoint* point : contour->Points())
            points.push_back(point->Origin());
    }
    for (const ObjectPtr& child : object.Children()) {
        const std::vector<Point> below = OriginalPoints(*child);
        points.insert(points.end(), below.begin(), below.end());
    }
    return points;
}

// Matrices are stored with six digits.
inline void ExpectSamePlace(const CVX_VornObject& read, const Bounds& stored)
{
    const Bounds& bounds = read.GetBounds();
    EXPECT_LT(Distance({bounds.left, bounds.top}, {stored.left, stored.top}), 0.01);
    EXPECT_LT(Distance({bounds.right, bounds.bottom}, {stored.right, stored.bottom}), 0.01);
}

struct Documents : DesignPage {
    TemporaryFolder folder;
    const CVX_FilePath file{folder.Path(L"design.vtel5")};

    bool Save(VtelSaveOptions options = OmitPreview) { return CVX_VornVtelV5().Save(file, project, options); }

    // What stands inside the root element
    void WriteDocument(std::string_view content) const
    {
        EXPECT_TRUE(file.WriteAll("<xml version=\"1.0\" encoding=\"UTF-8\">\n"
                                  "<vornatel version_major=\"1\" version_minor=\"1\" product=\"vorn5pro\">" +
                                      std::string(content) + "</vornatel></xml>",
                                  true));
    }
    void WriteObjects(std::string_view objects) const
    {
        WriteDocument("<vorn5_data><pages><page><objects>" + std::string(objects) +
                      "</objects></page></pages></vorn5_data>");
    }
};

// A document that was opened
struct Opened {
    explicit Opened(const CVX_FilePath& file, VtelLoadOptions options = 0)
        : succeeded(vtel.Load(file, project, options))
    {
    }

    CVX_VornPage& Page(int index = 0) const { return *project.Pages().at(index); }
    CVX_VornObjectRoot& Root() const { return Page().Root(); }
    CVX_VornObject* Object(int index = 0) const { return Root().GetChild(index); }

    CVX_VornProject project;
    CVX_VornVtelV5 vtel;
    bool succeeded;
};
