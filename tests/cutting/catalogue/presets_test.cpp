#include "cutting/catalogue/blade_preset_manager.h"
#include "cutting/catalogue/material_preset_manager.h"
#include "cutting/catalogue/tool_data.h"
#include "foundation/file_path.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

namespace {

using Blade = CVX_VornBladePreset;
using Material = CVX_VornCutMaterialPreset;
using Materials = CVX_VornCutMaterialPresetManager;

template<class Manager>
std::vector<std::wstring> UserNames(Manager& presets)
{
    std::vector<std::wstring> names;
    for (int i = 0; const auto* preset = presets.GetUserAt(i); ++i)
        names.push_back(preset->name);
    return names;
}

using Names = std::vector<std::wstring>;

Blade MakeBlade(const wchar_t* name, int32_t offset, PresetType type = PresetType::Cut)
{
    return {name, offset, 40, Blade::Offset | Blade::Overcut, type};
}

template<class Preset>
Preset ReadBack(const Preset& preset)
{
    CVX_XmlWriterMemory writer;
    writer.Open({});
    preset.WriteXml(writer);
    writer.Close();
    CVX_XmlReader reader;
    EXPECT_TRUE(reader.OpenMemory(writer.GetDocument()));
    Preset read;
    EXPECT_TRUE(read.ReadXml(reader.GetRoot()));
    return read;
}

TEST(BladePresets, AreListedAndFound)
{
    CVX_VornBladePresetManager presets;
    presets.AddBuiltIn(MakeBlade(L"Blade", 12), true);
    Blade& pen = presets.AddBuiltIn(MakeBlade(L"Pen", 0, PresetType::Draw), false);
    for (const wchar_t* name : {L"b", L"A", L"c"})
        presets.AddUser(MakeBlade(name, 30));
    EXPECT_EQ(UserNames(presets), (Names{L"c", L"b", L"A"}));
    EXPECT_EQ(presets.GetAt(2), &presets.custom_cut);
    EXPECT_EQ(presets.GetAt(3)->name, L"c");
    EXPECT_EQ(presets.GetAt(6), nullptr);
    EXPECT_EQ(presets.IndexOf(&presets.custom_draw), -1);
    EXPECT_EQ(presets.FindByName(L"a"), nullptr);
    int index = -1;
    EXPECT_EQ(presets.FindUserByName(L"a", &index)->name, L"A");
    EXPECT_EQ(index, 5);

    const Blade like_pen = MakeBlade(L"", 0, PresetType::Draw), unknown = MakeBlade(L"", 99);
    EXPECT_EQ(presets.FindMatching(&like_pen, &index), &pen);
    EXPECT_EQ(index, 1);
    EXPECT_EQ(presets.FindMatching(&unknown), nullptr);
}

TEST(BladePresets, LeaveTheirValuesWhenTheyAreRemoved)
{
    CVX_VornBladePresetManager presets;
    CVX_VornBladePresetManagerRef second(presets);
    CVX_VornCutterSettingsToolData tool;
    Blade& fine = presets.AddUser(MakeBlade(L"Fine", 7, PresetType::Draw));
    presets.SetCurrent(&fine);
    second.SetCurrent(&fine);
    tool.SetBladePreset(&fine);
    const CVX_VornCutterSettingsToolData copy = tool;

    EXPECT_TRUE(presets.RemoveUserAt(0));
    EXPECT_FALSE(presets.RemoveUserAt(0));
    EXPECT_EQ(presets.custom_draw.offset, 7);
    EXPECT_EQ(presets.GetCurrent(), nullptr);
    EXPECT_EQ(second.GetCurrent(), &second.custom_cut);
    EXPECT_EQ(copy.GetBladePreset(), nullptr);
    EXPECT_EQ(copy.offset, 7);
}

TEST(MaterialPresets, AreListedOnceTheyAreRefreshed)
{
    Materials presets;
    Material& paper = presets.AddBuiltIn({L"Paper", 5, 14, PresetType::Cut}, true);
    Material& pen = presets.AddBuiltIn({L"Pen", 3, 30, PresetType::Draw}, false);
    presets.AddUser({L"Vinyl", 8, 9, PresetType::Cut}, 0);
    EXPECT_EQ(presets.GetAt(0), &presets.custom_cut);

    presets.RefreshLists();
    EXPECT_EQ(presets.GetAt(2), &presets.custom_cut);
    EXPECT_EQ(presets.GetAt(3), &presets.custom_draw);
    EXPECT_EQ(presets.GetAt(4)->name, L"Vinyl");
    EXPECT_EQ(presets.custom_cut.speed, 5) << "the custom preset starts as the selected one";
    EXPECT_EQ(presets.FindFirstDraw(), &pen);

    Material probe(L"Another name", 5, 14, PresetType::Cut);
    EXPECT_EQ(presets.FindMatching(&probe, 0), &paper);
    EXPECT_EQ(presets.FindMatchingOrCustom(&probe, Materials::same_name), nullptr);
    probe.fields = 0;
    EXPECT_EQ(presets.FindMatching(&probe, Materials::some_values), nullptr);
}

TEST(MaterialPresets, OfTheUserSurviveInTheirFile)
{
    const TemporaryFolder folder;
    const CVX_FilePath path(folder.Path(L"Cut_FC.xml"));
    Material leather(L"Leather <\"1 mm\">", 4, 90, PresetType::Cut);
    leather.fields |= Material::Passes | Material::Blade | Material::Creasing | Material::OffsetIndex;
    leather.passes = 3;
    leather.blade = L"Blade";
    leather.creasing = true;
    leather.offset_index = 5;
    EXPECT_TRUE(ReadBack(leather).Matches(leather, false));

    Materials presets;
    EXPECT_TRUE(presets.Save(path, false));
    EXPECT_FALSE(path.Exists()) << "nothing was modified";
    presets.AddUser(leather, Materials::mark_modified);
    presets.AddUser({L"Vinyl", 8, 9, PresetType::Cut}, 0);
    presets.AddUser({L"Vinyl", 7, 9, PresetType::Draw}, 0);
    EXPECT_TRUE(presets.Save(path, false));
    {
        const FullDisk full(100);
        EXPECT_FALSE(presets.Save(path, true));
    }

    Materials loaded;
    CVX_VornCutMaterialPresetManagerRef second(loaded);
    CVX_VornCutterSettingsToolData tool;
    EXPECT_TRUE(loaded.Load(path, false));
    loaded.RefreshLists();
    EXPECT_EQ(UserNames(loaded), (Names{L"Vinyl *", L"Vinyl", leather.name}));
    EXPECT_EQ(UserNames(second), UserNames(loaded));
    EXPECT_TRUE(loaded.GetUserAt(2)->Matches(leather, false));

    tool.SetMaterialPreset(loaded.GetUserAt(0));
    loaded.SetCurrent(loaded.GetUserAt(0));
    EXPECT_TRUE(loaded.RemoveUserAt(0));
    EXPECT_EQ(loaded.GetCurrent(), &loaded.custom_draw);
    EXPECT_EQ(tool.GetMaterialPreset(), nullptr);
    EXPECT_EQ(UserNames(second), (Names{L"Vinyl", leather.name}));
    EXPECT_TRUE(loaded.Save(path, false));
    EXPECT_TRUE(loaded.Load(path, true));
    loaded.RefreshLists();
    EXPECT_EQ(UserNames(loaded), (Names{L"Vinyl", leather.name})) << "a deleted preset is back";
}

} // namespace
