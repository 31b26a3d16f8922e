#include "cutting/catalogue/cutter_settings.h"
#include "cutting/catalogue/model_class.h"
#include "foundation/file_path.h"
#include "foundation/settings/registry_key.h"
#include "foundation/xml/reader.h"
#include "foundation/xml/writer.h"
#include "testing/disk.h"

#include <functional>
#include <gtest/gtest.h>

namespace {

using Settings = CVX_VornCutterSettings;
using Material = CVX_VornCutMaterialPreset;

// A machine with two holders, lists for its blades, and a second kind of marks for layout 11
constexpr ChoiceRow offsets[] = {{L"0.0 (None)", 0, "TO0.000;"}, {L"0.25", 0.25, "TO0.250;"}};
constexpr ChoiceRow overcuts[] = {{L"0.0 (None)"}, {L"0.25", 0.25}};
constexpr ChoiceRow qualities[] = {{L"Fine", 0, "AS0.2;"}, {L"Draft", 0, "AS0.7;"}};
constexpr MaterialRow materials[] = {{L"Paper", 5, 14, MaterialRow::Selected, {.offset_index = 1}},
                                     {L"Pen", 3, 30, MaterialRow::SelectedPen, {.passes = 2}}};
constexpr ModelReset two_holders_reset = {
    {ConnectionKind::Usb, ConnectionKind::Serial, ConnectionKind::Tcp, ConnectionKind::Printer},
    ConnectionKind::Serial,
    {5, 6},
    1000,
    {0, 0},
    true,
    CutMode::Origin,
    {CVX_DevicePortSettings::XonXoff | CVX_DevicePortSettings::RtsHandshake, 38400, 9100},
    {ConnectionKind::Usb, ConnectionKind::Serial, ConnectionKind::Tcp},
    {.mark_layout = 3}};
constexpr ModelClass two_holders = {
    Feature::Marks,
    OfferedLayout::Four,
    Capability::PrintCut,
    {},
    CommandLanguage::Hpgl,
    {.family = RegMarksFamily::Gcc, .second_family = RegMarksFamily::KnkOrbit, .second_layout = 11},
    PrintCutMode::Automatic,
    &two_holders_reset,
    {.tool_count = 2,
     .holders = {L"1 (L)", L"2 (R)"},
     .materials = materials,
     .second_materials = materials,
     .offsets = offsets,
     .overcuts = overcuts,
     .qualities = qualities}};

std::string Write(Settings& settings)
{
    CVX_XmlWriterMemory writer;
    writer.Open({});
    settings.WriteModelXml(writer);
    writer.Close();
    return std::string(writer.GetDocument());
}

void Read(Settings& settings, std::string_view document)
{
    CVX_XmlReader reader;
    ASSERT_TRUE(reader.OpenMemory(document)) << document;
    EXPECT_TRUE(settings.ReadSettingsXml(reader.GetRoot()));
}

TEST(CutterSettings, StartWithTheDefaultsOfEveryModel)
{
    Settings settings(nullptr, L"PL");
    EXPECT_EQ(settings.steps_per_inch_x, 1016);
    EXPECT_EQ(settings.blade_compensation, 28);
    EXPECT_EQ(settings.port_settings.baud, 9600);
    EXPECT_TRUE(settings.OffersConnection(ConnectionKind::Usb));
    EXPECT_FALSE(settings.OffersConnection(ConnectionKind::Serial));
    EXPECT_EQ(settings.GetPort(ConnectionKind::Tcp).kind, ConnectionKind::Tcp);
    EXPECT_EQ(settings.GetCutTool(0), nullptr) << "tools come with the presets";
    EXPECT_EQ(settings.GetCutLineTypes(), (std::vector<int32_t>{0, 1, 3, 4, 5}));
}

TEST(CutterSettings, AreResetInGroups)
{
    const auto spoil = [](Settings& settings) {
        settings.SetStepsPerInch(7);
        settings.blade_compensation = 7;
        settings.mark_layout = 7;
        settings.origin_offset_x = 7;
        settings.laser_offset_x = 7;
        settings.port_settings.baud = 7;
        settings.GetPort(ConnectionKind::Usb).number = settings.GetPort(ConnectionKind::Parallel).number = 7;
        settings.cut_mode = CutMode::Center;
        settings.software_speed = false;
        settings.end_action = EndAction::Nothing;
        settings.command_language = CommandLanguage::Dmpl;
        settings.jog_steps[2] = 7;
        settings.default_laser_offset_x = 7;
        settings.connection = ConnectionKind::File;
    };
    // What each group changes in a model of a class, and what in a plain one
    const struct {
        const char* name;
        Settings::ResetGroup group;
        std::function<int64_t(Settings&)> value;
        int64_t model, plain;
    } cases[] = {
        {"steps", Settings::ResetStepsPerInch, [](Settings& s) { return s.steps_per_inch_y; }, 1000, 1016},
        {"blade", Settings::ResetBladeCompensation, [](Settings& s) { return s.blade_compensation; }, 0, 28},
        {"marks", Settings::ResetMarkLayout, [](Settings& s) { return s.mark_layout; }, 3, 1},
        {"origin", Settings::ResetOriginOffset, [](Settings& s) { return s.origin_offset_x; }, 0, 0},
        {"laser", Settings::ResetLaserOffset, [](Settings& s) { return s.laser_offset_x; }, 5, 0},
        {"baud", Settings::ResetConnection, [](Settings& s) { return s.port_settings.baud; }, 38400, 9600},
        {"USB port", Settings::ResetPorts, [](Settings& s) { return s.GetPort(ConnectionKind::Usb).number; }, 0, 0},
        {"LPT port", Settings::ResetPorts, [](Settings& s) { return s.GetPort(ConnectionKind::Parallel).number; }, 7,
         0},
        {"mode", Settings::ResetCutMode, [](Settings& s) { return static_cast<int64_t>(s.cut_mode); }, 1, 0},
        {"speed", Settings::ResetCutOptions, [](Settings& s) { return s.software_speed; }, 1, 0},
        {"end", Settings::ResetCutOptions, [](Settings& s) { return static_cast<int64_t>(s.end_action); }, 2, 0},
        {"language", Settings::ResetCommandLanguage,
         [](Settings& s) { return static_cast<int64_t>(s.command_language); }, 2, 0},
        {"jog", Settings::ResetJogSteps, [](Settings& s) { return s.jog_steps[2]; }, 7, 50},
    };
    static constexpr ModelClass plain_model;
    for (const bool plain : {false, true}) {
        for (const auto& [name, group, value, model_default, plain_default] : cases) {
            Settings settings(nullptr, L"Model", plain ? plain_model : two_holders);
            spoil(settings);
            const int64_t spoiled = value(settings);
            settings.ResetToDefaults(Settings::ResetAll & ~group);
            EXPECT_EQ(value(settings), spoiled) << name;
            settings.ResetToDefaults(group);
            EXPECT_EQ(value(settings), plain ? plain_default : model_default) << name;
        }
    }
    Settings settings(nullptr, L"Model", two_holders);
    spoil(settings);
    settings.ResetToDefaults(0);
    EXPECT_EQ(settings.default_laser_offset_x, 5);
    EXPECT_EQ(settings.connection, ConnectionKind::Serial);
    EXPECT_EQ(settings.laser_offset_x, 7);
}

TEST(CutterSettings, ConvertLengths)
{
    Settings settings;
    settings.steps_per_inch_y = 508;
    EXPECT_DOUBLE_EQ(settings.UnitsToStepsX(25.4, LengthUnit::Millimeter), 1016);
    EXPECT_DOUBLE_EQ(settings.StepsToUnitsY(508, LengthUnit::Millimeter), 25.4);
    EXPECT_DOUBLE_EQ(settings.UnitsToStepsX(7.5, LengthUnit::Steps), 7.5);
    settings.SetOriginOffset(-0.0005, 0.5, LengthUnit::Inch);
    EXPECT_EQ(settings.origin_offset_x, -1) << "half away from zero";
    EXPECT_EQ(settings.origin_offset_y, 254);
}

class LoadedSettings : public testing::Test {
protected:
    LoadedSettings()
    {
        for (Settings* loaded : {&settings, &again}) {
            loaded->ResetToDefaults(Settings::ResetAll);
            loaded->LoadPresets(CVX_FilePath(folder.Path()));
        }
    }

    TemporaryFolder folder;
    Settings settings{nullptr, L"Model", two_holders};
    Settings again{nullptr, L"Model", two_holders};
};

TEST_F(LoadedSettings, HaveToolsForEachHolder)
{
    EXPECT_EQ(settings.GetActiveTool(0), settings.GetCutTool(0));
    EXPECT_EQ(settings.GetActiveTool(1), settings.GetDrawTool(1)) << "the second holder has the pen";
    EXPECT_EQ(settings.GetActiveTool(2), nullptr);
    EXPECT_EQ(settings.GetCutTool(7), settings.GetCutTool(0));

    EXPECT_FALSE(settings.SetCurrentTool(2));
    CVX_VornCutMaterialPresetManager* first = &settings.GetMaterialPresetManager();
    EXPECT_TRUE(settings.SetCurrentTool(1));
    EXPECT_NE(&settings.GetMaterialPresetManager(), first);
    EXPECT_EQ(settings.GetMaterialPresetManager().GetAt(1)->name, L"Pen");

    CVX_VornCutterSettingsToolData& tool = *settings.GetCutTool(0);
    tool.offset_index = tool.overcut_index = tool.quality = 1;
    EXPECT_EQ(settings.GetToolOffsetCommand(tool), "TO0.250;");
    EXPECT_EQ(settings.GetToolOvercutSteps(tool), 9);
    tool.quality = tool.offset_index = 9;
    EXPECT_EQ(settings.GetAccelerationCommand(tool), "AS0.2;");
    EXPECT_EQ(settings.GetToolOffsetCommand(tool), "TO0.000;");
}

TEST_F(LoadedSettings, TakeValuesFromPresets)
{
    CVX_VornBladePreset& deep = settings.GetBladePresets(0).AddUser(
        {L"Deep", 1, 1, CVX_VornBladePreset::OffsetIndex | CVX_VornBladePreset::OvercutIndex, PresetType::Cut});
    CVX_VornCutterSettingsToolData& tool = *settings.GetCutTool(0);
    const int32_t usual_pressure = tool.pressure;
    EXPECT_GT(usual_pressure, 0) << "before any window has shown the tool";
    Material preset(L"Leather", 4, 90, PresetType::Cut);
    preset.fields = Material::Speed | Material::Offset | Material::OffsetIndex | Material::OvercutIndex;
    preset.offset = 30;
    preset.offset_index = 9;
    preset.overcut_index = 1;
    preset.passes = 5;
    tool.ApplyMaterialPreset(&preset);
    EXPECT_EQ(tool.speed, 4);
    EXPECT_EQ(tool.pressure, usual_pressure) << "not carried";
    EXPECT_EQ(tool.passes, 1);
    EXPECT_EQ(tool.offset, 30);
    EXPECT_EQ(tool.offset_index, 0) << "steps come before the list";
    EXPECT_EQ(tool.overcut_index, 1);

    preset.SetHolder(&deep);
    tool.ApplyMaterialPreset(&preset);
    EXPECT_EQ(tool.GetBladePreset(), &deep);
    EXPECT_EQ(tool.offset_index, 1);

    preset.blade = L"gone";
    preset.type = PresetType::Draw;
    tool.ApplyMaterialPreset(&preset);
    EXPECT_EQ(tool.GetBladePreset()->name, L"Pen");
    EXPECT_EQ(tool.GetHolderKind(), HolderKind::Pen);

    tool.offset = 12.9;
    tool.StoreToMaterialPreset(&preset, false);
    EXPECT_EQ(preset.offset, 12);
}

TEST_F(LoadedSettings, AreReadAsTheyWereWritten)
{
    settings.SetRegMarkType(11);
    settings.GetRegMarks()->SetSize(33);
    settings.advance_distance = 2.5;
    settings.cut_mode = CutMode::Center;
    settings.curve_resolution = CurveResolution::High;
    settings.preview_speed = 9;
    settings.prompt_pen_color = settings.use_cutting_mat = false;
    settings.connection = ConnectionKind::Tcp;
    settings.GetPort(ConnectionKind::Tcp).path = L"10.0.0.7";
    settings.jog_steps[3] = 123;
    settings.SetActiveTool(1, HolderKind::Blade);
    CVX_VornCutterSettingsToolData& tool = *settings.GetCutTool(1);
    tool.prompt = true;
    tool.start_depth = 4;
    for (int32_t holder : {0, 1}) {
        settings.GetDrawTool(holder)->SetMaterialPreset(&settings.GetMaterialPresets(holder).custom_draw);
        for (CVX_VornCutterSettingsToolData* each : {settings.GetCutTool(holder), settings.GetDrawTool(holder)})
            each->speed = each->up_speed = each->pressure = 7 + holder;
    }

    const std::string document = Write(settings);
    Read(again, document);
    EXPECT_EQ(Write(again), document);
    EXPECT_EQ(again.GetRegMarks()->family, RegMarksFamily::KnkOrbit);
    EXPECT_EQ(again.GetRegMarks()->size, 33);
    EXPECT_FALSE(again.prompt_pen_color || again.use_cutting_mat);
    EXPECT_EQ(again.GetActiveTool(1)->start_depth, 4);
}

TEST_F(LoadedSettings, KeepWhatWasSetByHand)
{
    // The sliders select the custom presets.
    CVX_VornCutterSettingsToolData& tool = *settings.GetCutTool(0);
    tool.SetMaterialPreset(&settings.GetMaterialPresets(0).custom_cut);
    tool.SetBladePreset(&settings.GetBladePresets(0).custom_cut);
    tool.speed = 77;
    tool.pressure = 88;
    tool.offset_index = 1;
    Read(again, Write(settings));
    EXPECT_EQ(again.GetCutTool(0)->speed, 77);
    EXPECT_EQ(again.GetCutTool(0)->pressure, 88);
    EXPECT_EQ(again.GetCutTool(0)->offset_index, 1);
    EXPECT_EQ(again.GetMaterialPresets(0).custom_cut.speed, 77);
    EXPECT_EQ(again.GetMaterialPresets(0).GetCurrent(), &again.GetMaterialPresets(0).custom_cut);

    // Other presets bring their own values.
    tool.SetMaterialPreset(settings.GetMaterialPresets(0).GetAt(0));
    tool.speed = 77;
    Read(again, Write(settings));
    EXPECT_EQ(again.GetCutTool(0)->speed, 5);
    EXPECT_EQ(again.GetCutTool(0)->GetMaterialPreset()->name, L"Paper");
}

TEST_F(LoadedSettings, ReadOnlyWhatMakesSense)
{
    settings.GetMaterialPresets(0).custom_draw.speed = 6;
    Read(settings, R"(<model><settings uix="0x3F8" uiy="0" cutmode="CENTER" use_softsp="TRUE" unknown="1">
        <tool_draw i="0" spc="0"/><tool spc="5"/><tool i="99" spc="8" multic="2000000000"/><later/>
        <regmarks t="?" sens="30" thick="1.5" size="nan" segx="-1"/>
        <connection last="airprint" p2c_regmark="-5"><conn_tcp><devport t="usb" p="0x10" path="" n="Name"/></conn_tcp>
        </connection></settings></model>)");
    EXPECT_EQ(settings.steps_per_inch_x, 1000) << "none of the three when one can't be";
    EXPECT_EQ(settings.cut_mode, CutMode::Origin);
    EXPECT_TRUE(settings.software_speed);
    EXPECT_EQ(settings.GetDrawTool(0)->speed, 6);
    EXPECT_EQ(settings.GetCutTool(0)->speed, 8);
    EXPECT_EQ(settings.GetCutTool(0)->passes, 100);
    EXPECT_EQ(settings.mark_layout, 3);
    EXPECT_EQ(settings.GetRegMarks()->type, 3);
    EXPECT_EQ(settings.GetRegMarks()->sensitivity, 19);
    EXPECT_EQ(settings.GetRegMarks()->thickness, 1.5);
    EXPECT_EQ(settings.GetRegMarks()->size, 15);
    EXPECT_EQ(settings.GetRegMarks()->segment_spacing_x, 500);
    EXPECT_EQ(settings.connection, ConnectionKind::Serial);
    const CVX_DevicePort& port = settings.GetPort(ConnectionKind::Tcp);
    EXPECT_EQ(port.kind, ConnectionKind::Tcp);
    EXPECT_EQ(port.number, 16);
    EXPECT_EQ(port.name, L"Name");
}

TEST_F(LoadedSettings, OfferLists)
{
    TextList list;
    settings.FillBladePresetList(list);
    EXPECT_EQ(list, (TextList{L"Blade (0.30 mm, 1.02 mm)", L"Pen (0.00 mm, 0.00 mm)", L"< Custom Cut Preset >"}));
    settings.FillOffsetList(list);
    EXPECT_EQ(list, (TextList{L"0.0 (None)", L"0.25"}));
    settings.FillStepSizeList(list);
    EXPECT_TRUE(list.empty());
}

TEST(DevicePort, HasANameAndATarget)
{
    const struct {
        CVX_DevicePort port;
        const wchar_t* name;
        bool has_target;
    } cases[] = {
        {{ConnectionKind::Serial, 3, L"", L"USB Serial Port"}, L"COM3 (USB Serial Port)", true},
        {{ConnectionKind::Parallel, 2, L"", L""}, L"LPT2", true},
        {{ConnectionKind::Printer, 1, L"", L""}, L"<>", false},
        {{ConnectionKind::Tcp, 0, L"10.0.0.7", L""}, L"COM0", true},
        {{ConnectionKind::Usb, 0, L"", L"Cutter"}, L"COM0 (Cutter)", false},
    };
    for (const auto& [port, name, has_target] : cases) {
        EXPECT_EQ(port.FormatDisplayName(), name);
        EXPECT_EQ(port.HasTarget(), has_target) << ToUtf8(name);
    }
}

TEST(RegMarks, RefuseOrLimitWhatTheMachineCannotRead)
{
    using Marks = CVX_VornRegMarks;
    const struct {
        RegMarksFamily family;
        bool (Marks::*set)(double);
        double wanted;
        bool accepted;
        double Marks::*value;
        double expected;
    } cases[] = {
        {RegMarksFamily::Generic, &Marks::SetSize, 1, false, &Marks::size, 20},
        {RegMarksFamily::AutoScan, &Marks::SetSize, 0.5, false, &Marks::size, 1},
        {RegMarksFamily::AutoScan, &Marks::SetSize, 150, false, &Marks::size, 100},
        {RegMarksFamily::Summa, &Marks::SetThickness, 1.5, false, &Marks::thickness, 1},
        {RegMarksFamily::HefeiKaxing, &Marks::SetThickness, 3, true, &Marks::thickness, 1},
        {RegMarksFamily::Gcc, &Marks::SetThickness, 2, true, &Marks::thickness, 2},
        {RegMarksFamily::Graphtec, &Marks::SetOffset, 3, true, &Marks::offset, 20 / 25.4},
        {RegMarksFamily::Pazzles, &Marks::SetSize, 15, true, &Marks::size, 12.7},
        {RegMarksFamily::Pazzles, &Marks::SetSize, 50.8, true, &Marks::offset, 2},
    };
    for (const auto& [family, set, wanted, accepted, value, expected] : cases) {
        Marks marks(family);
        EXPECT_EQ((marks.*set)(wanted), accepted) << wanted;
        EXPECT_DOUBLE_EQ(marks.*value, expected) << wanted;
        marks.ResetDefaults();
        EXPECT_EQ(marks.*value, Marks(family).*value) << wanted;
    }
    CVX_RegistryKey key(RegCreateKeyExW(L"SOFTWARE\\Tessivane\\Test"));
    Marks marks(RegMarksFamily::Roland), loaded(RegMarksFamily::Roland);
    EXPECT_TRUE(marks.SetOffset(1.25));
    marks.SetSensitivity(-24);
    marks.SaveToRegistry(key, L"marks");
    loaded.LoadFromRegistry(key, L"marks");
    EXPECT_EQ(loaded.offset, 1.25);
    EXPECT_EQ(loaded.sensitivity, -24);
}

} // namespace
