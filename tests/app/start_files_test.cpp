#include "app/start_files.h"

#include "app/command_line.h"
#include "document/project/project.h"
#include "foundation/app_folders.h"
#include "foundation/settings/preferences.h"
#include "foundation/user_folders.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

struct StartFiles : testing::Test {
    TemporaryFolder folder;

    CVX_FilePath Write(std::wstring_view name, std::string_view text)
    {
        const CVX_FilePath file(folder.Path(name));
        EXPECT_TRUE(file.WriteAll(text, true));
        return file;
    }
};

} // namespace

TEST_F(StartFiles, TheInstallerNamesTheEdition)
{
    EXPECT_FALSE(ReadInstallerXml(CVX_FilePath()));
    EXPECT_FALSE(ReadInstallerXml(CVX_FilePath(folder.Path(L"Installer.xml"))));
    EXPECT_FALSE(CVX_FilePath(folder.Path(L"Installer.xml")).Exists());
    EXPECT_FALSE(ReadInstallerXml(Write(L"a.xml", "<x")));
    EXPECT_EQ(ReadInstallerXml(Write(L"a.xml", "<x><vorn_install bundle='GCC'/></x>"))->bundle, 0);
    const auto edition = ReadInstallerXml(Write(L"a.xml", "<x><vorn_install bundle='tenneth' units='in'/><y/>"
                                                          "<vorn_install bundle='gcc' units='cm'/></x>"));
    EXPECT_EQ(edition->bundle, 1);
    EXPECT_EQ(edition->units, MatUnits::Centimeters);
}

TEST_F(StartFiles, TheDesktopsRegionNamesTheUnitsThatNoFileDoes)
{
    for (const auto& [locale, units] : {std::pair("de_AT.UTF-8", MatUnits::Millimeters),
                                        {"en_GB", MatUnits::Millimeters},
                                        {"en_US.UTF-8", MatUnits::Inches},
                                        {"C.UTF-8", MatUnits::Inches}}) {
        setenv("LANG", locale, true);
        EXPECT_EQ(GetDesktopUnits(), units) << locale;
        EXPECT_EQ(ReadInstallerXml(Write(L"a.xml", "<x><vorn_install/></x>"))->units, units) << locale;
    }
    unsetenv("LANG");
}

TEST_F(StartFiles, EditionsHaveDefaultsOfTheirOwn)
{
    const int32_t old_width = MaximumMatWidth, old_height = MaximumMatHeight;
    CVX_VornPreferences& preferences = GetPreferences();
    const auto apply = [&](int32_t bundle, bool first_run) {
        preferences.SetDefaults();
        preferences.simplify_thresh = 50;
        preferences.first_run = first_run;
        ApplyEditionDefaults({bundle, MatUnits::Millimeters});
    };
    apply(1, false);
    EXPECT_EQ(MaximumMatWidth, 590'560);
    EXPECT_EQ(MaximumMatHeight, 72'050);
    EXPECT_EQ(preferences.simplify_thresh, 50);
    apply(1, true);
    EXPECT_EQ(preferences.simplify_thresh, 10);
    EXPECT_EQ(preferences.last_mat_units, MatUnits::Millimeters);
    EXPECT_EQ(preferences.last_mat_xu, 1200);
    apply(4, true);
    EXPECT_EQ(MaximumMatWidth, 196'850);
    EXPECT_EQ(preferences.last_mat_xu, 1654);
    EXPECT_EQ(preferences.last_material_hu, 11690);
    EXPECT_DOUBLE_EQ(preferences.user_grid_hdistance, 3.937007874015748);
    apply(6, false);
    EXPECT_EQ(preferences.last_mat_yu, 1169);
    EXPECT_EQ(preferences.user_grid_hsubdivisions, 6);
    apply(5, true);
    EXPECT_EQ(preferences.last_mat_yu, 1200);

    MaximumMatWidth = old_width;
    MaximumMatHeight = old_height;
    preferences.SetDefaults();
}

TEST_F(StartFiles, TheLanguageFileIsReadOnce)
{
    const CVX_FilePath file = Write(L"Setup_Lang.xml", "zh_hant;Chinese");
    EXPECT_EQ(ReadSetupLanguageFile(file), L"ZH-HANT");
    EXPECT_FALSE(file.Exists());
    EXPECT_FALSE(ReadSetupLanguageFile(file));
    EXPECT_EQ(ReadSetupLanguageFile(Write(L"Setup_Lang.xml", "portuguese\n")), L"PORTUGUESE");
}

TEST_F(StartFiles, WhatTheProgramIsStartedFor)
{
    const std::wstring design = Write(L"Entwürfe.PLENAR", "").GetPath(), drawing = Write(L"a.svg", "").GetPath();
    const std::wstring missing = folder.Path(L"missing.vtel5");
    const auto read = [](std::vector<std::wstring> arguments) {
        const auto request = ReadCommandLine(arguments);
        return request ? (request->kind == StartRequest::Kind::Open ? L"open " : L"import ") + request->file.GetPath()
                       : std::wstring();
    };
    EXPECT_EQ(read({design}), L"open " + design);
    EXPECT_EQ(read({L"/o", missing, L"more"}), L"open " + missing);
    EXPECT_EQ(read({L"/i", L"logo"}), L"import " + GetImportFolder().GetPath() + L"/logo.svg");
    for (const std::vector<std::wstring>& nothing : std::vector<std::vector<std::wstring>>{
             {}, {L""}, {drawing}, {missing}, {L"/O", design}, {L"/i"}, {L"/i", L"../x"}})
        EXPECT_EQ(read(nothing), L"");
}
