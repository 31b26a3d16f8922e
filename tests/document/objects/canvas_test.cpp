/*
 * Checks how a canvas record keeps its numbers within their rules, how a canvas object applies
 * such a record to its children, and how mat sizes are read from a database. Applying a record
 * again must not add to the earlier turn and scaling, and the database test goes from a missing
 * file to filled tables and back through a reopened connection.
 */
#include "document/objects/canvas.h"
#include "document/project/mats_database.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

TEST(CanvasRecord, TurnsStayWithinOneRound)
{
    CVX_VornCanvasRecord record;
    // Adding 360 to -1e-300 rounds to exactly 360, which still has to become 0. An infinite angle
    // has no remainder, so the previous 90 is kept and returned.
    for (const auto& [angle, kept] : std::vector<std::pair<double, double>>{
             {-30, 330}, {720, 0}, {360, 0}, {-1e-300, 0}, {1e300, std::fmod(1e300, 360)}, {90, 90}}) {
        record.SetRotation(angle);
        EXPECT_EQ(record.rotation, kept) << angle;
    }
    EXPECT_EQ(record.SetRotation(-INFINITY), 90);
    EXPECT_EQ(record.rotation, 90);
}

TEST(CanvasRecord, SidesKeepTheirProportion)
{
    CVX_VornCanvasRecord record;
    record.keep_ratio = false;
    record.SetWidth(2);
    EXPECT_EQ(record.height, 1);
    record.keep_ratio = true;
    record.SetWidth(4);
    // The same width again is not a change: 2 and 4 count, the repeated 4 does not. The height
    // follows from 1 to 2.
    record.SetWidth(4);
    EXPECT_EQ(record.height, 2);
    EXPECT_EQ(record.change_count, 2);
    // A width of 0 has no proportion to keep, so the height stays at 2 instead of being divided by
    // zero.
    record.width = 0;
    record.SetWidth(3);
    EXPECT_EQ(record.height, 2);
}

TEST(CanvasObject, TurnsBackBeforeItTurnsAgain)
{
    CVX_VornObjectCanvas canvas;
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AddRectangle({0, 0, 96, 96});
    shape->UpdateBoundsFromPath();
    canvas.AddChild(std::move(shape));
    CVX_VornCanvasRecord record;
    record.keep_ratio = false;
    record.x = 3;
    record.width = 4;
    record.height = 2;
    record.rotation = 30;
    canvas.ApplyCanvasRecord(record);
    const Bounds once = canvas.GetBounds();
    // The clone has to carry along what was applied to it; otherwise the same record would turn it
    // by another 30 degrees.
    const ObjectPtr clone = canvas.Clone();
    for (CVX_VornObject* each : {static_cast<CVX_VornObject*>(&canvas), clone.get()}) {
        static_cast<CVX_VornObjectCanvas*>(each)->ApplyCanvasRecord(record);
        EXPECT_NEAR(each->GetBounds().left, once.left, 1e-6);
        EXPECT_NEAR(each->GetBounds().bottom, once.bottom, 1e-6);
    }
    CVX_VornColor color;
    canvas.GetFillColor(color);
    EXPECT_DOUBLE_EQ(color.red, 0.9);
    record.use_fill_color = false;
    canvas.ApplyCanvasRecord(record);
    FillType type;
    canvas.GetFillType(type);
    EXPECT_EQ(type, FillType::None);
}

TEST(MatsDatabase, VariantNamesAreTakenLiterally)
{
    const TemporaryFolder folder;
    const CVX_FilePath data(folder.Path());
    Database database;
    // The first call returns false but leaves an open, empty database, so loading sizes fails for
    // want of tables.
    EXPECT_FALSE(OpenMatsDatabase(database, data)); // there was none
    ASSERT_TRUE(database.IsOpen());
    EXPECT_FALSE(LoadMatSizes(database, L"Shirt", L""));
    for (const char* statement : {"CREATE TABLE mats(mat_id, name)", "CREATE TABLE mat_sz(mat_id, sz, w, h, v)",
                                  "INSERT INTO mats VALUES(1, 'Shirt'), (2, 'Cup')",
                                  "INSERT INTO mat_sz VALUES(1, 'S', 10, 12.5, 'men,wo_men'), (1, NULL, 20, 22, "
                                  "'women'), (2, 'L', 3, 4, 'women')"})
        ASSERT_TRUE(database.Change(statement));
    database = Database();
    EXPECT_TRUE(OpenMatsDatabase(database, data));
    EXPECT_TRUE(OpenMatsDatabase(database, data));

    EXPECT_EQ(LoadMatSizes(database, L"Shirt", L"")->size(), 2u);
    EXPECT_EQ(LoadMatSizes(database, L"Shirt", L"women")->size(), 1u);
    EXPECT_EQ(LoadMatSizes(database, L"Shirt", L"m%n")->size(), 0u);
    // As a wildcard, the underscore would match "women" too and give two rows. Taken literally it
    // finds just "wo_men", as a part of the variant list.
    const auto sizes = *LoadMatSizes(database, L"Shirt", L"wo_");
    ASSERT_EQ(sizes.size(), 1u);
    EXPECT_EQ(sizes[0].name, L"S");
    EXPECT_EQ(sizes[0].height, 12.5);
}
