#include "cutting/catalogue/cutter_brand.h"
#include "cutting/catalogue/cutter_list.h"
#include "cutting/catalogue/model_settings.h"
#include "cutting/catalogue/sheet_placement.h"
#include "cutting/catalogue/tables/models.h"
#include "foundation/file_path.h"
#include "foundation/settings/registry_key.h"
#include "platform/system/files.h"
#include "testing/disk.h"

#include <gtest/gtest.h>

class CVX_VornDevice {
public:
    virtual ~CVX_VornDevice() = default;
};

namespace {

const CutterBrand& GetBrand(std::wstring_view key)
{
    return *std::ranges::find(GetCutterBrands(), key, &CutterBrand::key);
}

class Cutters : public testing::Test {
protected:
    std::unique_ptr<CVX_VornCutter> Start(const CutterBrand& brand) const // as the program does
    {
        auto cutter = std::make_unique<CVX_VornCutter>(brand);
        cutter->LoadPresets(CVX_FilePath(folder.Path()), true);
        return cutter;
    }

    TemporaryFolder folder;
    const CVX_FilePath prefs{folder.Path()};
};

constexpr CutterBrand slash = {Brand::PlotterGeneric,
                               L"Cutter (1/2)",
                               L"slash",
                               3,
                               {1, 10},
                               {1, 10},
                               {{L"721/1351", &models::PlotterGenericHpgl}, {L"FC", &models::PlotterGenericHpgl}}};

TEST_F(Cutters, KeepTheirSettingsInAFile)
{
    auto cutter = Start(slash);
    cutter->SetCurrentModel(1);
    cutter->GetSettings().laser_offset_x = 55;
    cutter->GetSettings().GetCutTool(0)->speed = 44;
    EXPECT_TRUE(cutter->SavePrefs(prefs));

    // A start in which the cutter isn't used ends with a save, too.
    EXPECT_FALSE(CVX_VornCutter(slash).SavePrefs(prefs)) << "the tools come with the presets";
    EXPECT_TRUE(Start(slash)->SavePrefs(prefs));
    cutter = Start(slash);
    EXPECT_TRUE(cutter->LoadPrefs(prefs));
    EXPECT_EQ(cutter->GetModelName(), L"FC");
    EXPECT_EQ(cutter->GetSettings().laser_offset_x, 55);
    EXPECT_EQ(cutter->GetSettings().GetCutTool(0)->speed, 44);

    cutter = Start(slash);
    cutter->SetCurrentModel(0); // in the cutter manager
    EXPECT_TRUE(cutter->SavePrefs(prefs));
    EXPECT_EQ(cutter->GetModelName(), L"721/1351");
    EXPECT_EQ(cutter->FindModelSettings(L"FC")->laser_offset_x, 55);
    cutter = Start(slash);
    EXPECT_TRUE(cutter->LoadPrefs(prefs));
    EXPECT_EQ(cutter->GetModelListIndex(), 0);

    const FullDisk full(100);
    cutter->GetSettings().laser_offset_x = 7;
    EXPECT_FALSE(cutter->SavePrefs(prefs));
}

TEST_F(Cutters, TakeWhatAnotherCopyOfTheProgramHasSet)
{
    Start(slash)->SavePrefs(prefs);
    auto idle = Start(slash), used = Start(slash);
    idle->LoadPrefs(prefs);
    used->LoadPrefs(prefs);
    used->SetCurrentModel(1);
    used->GetSettings().GetCutTool(0)->pressure = 8;
    EXPECT_TRUE(used->SavePrefs(prefs));
    EXPECT_TRUE(idle->SavePrefs(prefs)); // every few seconds
    EXPECT_TRUE(idle->LoadPrefs(prefs)); // before each cut
    EXPECT_EQ(idle->GetModelName(), L"FC");
    EXPECT_EQ(idle->GetSettings().GetCutTool(0)->pressure, 8);

    idle->GetSettings().GetCutTool(0)->pressure = 5;
    used->GetSettings().laser_offset_x = 55;
    EXPECT_TRUE(used->SavePrefs(prefs));
    EXPECT_TRUE(idle->LoadPrefs(prefs));
    EXPECT_EQ(idle->GetSettings().GetCutTool(0)->pressure, 5) << "what is new here stays";
}

// As the cut window does it: what is set by hand goes through the custom presets.
void SetBladeByHand(CVX_VornCutterSettings& settings, int32_t holder, int32_t offset, int32_t overcut)
{
    CVX_VornBladePreset& blade = settings.GetBladePresets(holder).custom_cut;
    blade.offset = offset;
    blade.overcut = overcut;
    CVX_VornCutMaterialPreset& material = settings.GetMaterialPresets(holder).custom_cut;
    material.SetHolder(&blade);
    settings.GetCutTool(holder)->SetMaterialPreset(&material);
}

constexpr CutterBrand two_heads = {Brand::SkyCut, L"Two", L"two", 3, {1, 10}, {1, 10}, {{L"D", &models::SkyCutD}}};

TEST_F(Cutters, KeepBladesThatWereSetByHand)
{
    for (const int32_t holder : {0, 1}) {
        auto cutter = Start(two_heads);
        cutter->LoadPrefs(prefs);
        SetBladeByHand(cutter->GetSettings(), holder, 20, 60);
        EXPECT_EQ(cutter->GetSettings().GetCutTool(holder)->offset, 20) << holder;
        cutter->GetSettings().GetCutTool(holder)->blade_depth = 7;
        ASSERT_TRUE(cutter->SavePrefs(prefs));

        cutter = Start(two_heads);
        ASSERT_TRUE(cutter->LoadPrefs(prefs));
        CVX_VornCutterSettingsToolData& tool = *cutter->GetSettings().GetCutTool(holder);
        CVX_VornCutMaterialPreset& custom = cutter->GetSettings().GetMaterialPresets(holder).custom_cut;
        tool.pressure += 1; // a slider moves
        tool.StoreToMaterialPreset(&custom, false);
        tool.SetMaterialPreset(&custom);
        EXPECT_EQ(tool.offset, 20) << holder;
        EXPECT_EQ(tool.overcut, 60) << holder;
        EXPECT_EQ(tool.blade_depth, 7) << holder;
    }
}

TEST_F(Cutters, BeginWithTheUsualBlade)
{
    for (const CutterBrand& brand : GetCutterBrands()) {
        auto cutter = Start(brand);
        CVX_VornCutterSettings& settings = cutter->GetSettings();
        EXPECT_EQ(settings.GetCutTool(0)->GetBladePreset(), settings.GetBladePresets(0).GetDefaultCut())
            << ToUtf8(brand.key);
        EXPECT_EQ(settings.GetCutTool(0)->blade_depth, brand.id == Brand::SilhouetteCameo4 ? 4 : 1);
    }
}

TEST_F(Cutters, SaveAMaterialThatWasReplaced)
{
    using Manager = CVX_VornCutMaterialPresetManager;
    auto cutter = Start(two_heads);
    cutter->GetMaterialPresetManager().AddUser({L"Felt", 2, 30, PresetType::Cut},
                                               Manager::for_all_holders | Manager::mark_modified);
    ASSERT_TRUE(cutter->SavePresets(prefs, false));

    cutter = Start(two_heads);
    Manager& second = cutter->GetSettings().GetMaterialPresets(1);
    second.ReplaceUser(*second.FindUserByName(L"Felt"), {L"", 3, 90, PresetType::Cut});
    EXPECT_EQ(second.FindUserByName(L"Felt")->pressure, 90);
    ASSERT_TRUE(cutter->SavePresets(prefs, false));
    EXPECT_EQ(Start(two_heads)->GetMaterialPresetManager().FindUserByName(L"Felt")->pressure, 90);
}

TEST_F(Cutters, TakeThePresetsThatAnotherCopyOfTheProgramHasSaved)
{
    using Manager = CVX_VornCutMaterialPresetManager;
    const auto add = [](CVX_VornCutter& cutter, const wchar_t* name) {
        cutter.GetMaterialPresetManager().AddUser({name, 2, 30, PresetType::Cut},
                                                  Manager::for_all_holders | Manager::mark_modified);
    };
    auto first = Start(two_heads), second = Start(two_heads);
    add(*first, L"Felt");
    first->GetSettings().GetBladePresets(0).AddUser({L"Thin", 1, 2, CVX_VornBladePreset::Offset, PresetType::Cut});
    first->GetSettings().GetBladePresets(0).SetModified(true);
    ASSERT_TRUE(first->SavePresets(prefs, true));

    second->LoadPresets(prefs, true); // before each cut
    Manager& materials = second->GetSettings().GetMaterialPresets(1);
    ASSERT_TRUE(materials.FindUserByName(L"Felt"));
    EXPECT_TRUE(second->GetSettings().GetBladePresets(0).FindUserByName(L"Thin"));
    materials.ReplaceUser(*materials.FindUserByName(L"Felt"), {L"", 3, 90, PresetType::Cut});
    add(*second, L"Cork");
    ASSERT_TRUE(second->SavePresets(prefs, true));

    first->LoadPresets(prefs, true);
    EXPECT_EQ(first->GetMaterialPresetManager().GetUserCount(), 2);
    EXPECT_EQ(first->GetMaterialPresetManager().FindUserByName(L"Felt")->pressure, 90);
}

TEST_F(Cutters, LoseThePresetsThatAnotherCopyOfTheProgramHasDeletedButNotTheirValues)
{
    using Manager = CVX_VornCutMaterialPresetManager;
    auto first = Start(two_heads);
    Manager& materials = first->GetMaterialPresetManager();
    CVX_VornBladePresetManager& blades = first->GetSettings().GetBladePresets(0);
    const std::wstring standard = materials.GetBuiltInAt(0)->name; // and wasn't where it was saved, as in a language
    for (const std::wstring& name : {std::wstring(L"Felt"), standard})
        materials.AddUser({name, 2, 30, PresetType::Cut}, Manager::for_all_holders | Manager::mark_modified);
    blades.AddUser({L"Thin", 70, 2, CVX_VornBladePreset::Offset, PresetType::Cut});
    blades.SetModified(true);
    ASSERT_TRUE(first->SavePresets(prefs, true));

    auto second = Start(two_heads);
    CVX_VornCutterSettings& settings = second->GetSettings();
    for (const int32_t holder : {0, 1}) {
        settings.GetCutTool(holder)->SetMaterialPreset(settings.GetMaterialPresets(holder).FindUserByName(L"Felt"));
        settings.GetCutTool(holder)->SetBladePreset(settings.GetBladePresets(holder).FindUserByName(L"Thin"));
    }
    ASSERT_TRUE(second->SavePrefs(prefs));
    materials.RefreshLists();
    materials.RemoveUserAt(materials.IndexOf(materials.FindUserByName(L"Felt")) - materials.GetFirstUserIndex());
    blades.RemoveUser(blades.FindUserByName(L"Thin"));
    ASSERT_TRUE(first->SavePresets(prefs, true));

    second->LoadPresets(prefs, true);
    for (const int32_t holder : {0, 1}) {
        Manager& own = settings.GetMaterialPresets(holder);
        const CVX_VornCutterSettingsToolData& tool = *settings.GetCutTool(holder);
        EXPECT_FALSE(own.FindUserByName(L"Felt") || settings.GetBladePresets(holder).FindUserByName(L"Thin"));
        EXPECT_TRUE(own.FindUserByName(standard + L" *"));
        EXPECT_TRUE(tool.GetMaterialPreset() == &own.custom_cut && own.custom_cut.pressure == 30) << holder;
        EXPECT_EQ(tool.GetBladePreset()->offset, 70);
    }
    first->LoadPrefs(prefs);
    first->GetSettings().GetCutTool(0)->pressure = 55;
    ASSERT_TRUE(first->SavePrefs(prefs));
    second->LoadPrefs(prefs);
    EXPECT_EQ(settings.GetCutTool(0)->pressure, 55) << "nothing else was chosen here";
}

TEST_F(Cutters, LendAModelToAJob)
{
    auto cutter = Start(slash);
    cutter->SetCurrentModel(1);
    ASSERT_TRUE(cutter->SavePrefs(prefs));

    cutter = Start(slash); // and not used yet
    EXPECT_FALSE(cutter->SelectModelForJob(L"Unknown"));
    EXPECT_TRUE(cutter->SelectModelForJob(L"721/1351"));
    ASSERT_TRUE(cutter->SavePrefs(prefs));
    EXPECT_EQ(cutter->GetModelName(), L"721/1351");
    cutter->RestoreUsersModel();
    EXPECT_EQ(cutter->GetModelName(), L"FC");
    cutter = Start(slash);
    cutter->LoadPrefs(prefs);
    EXPECT_EQ(cutter->GetModelName(), L"FC");
}

TEST_F(Cutters, HavePresetsOfTheirOwn)
{
    // Another brand has a model "FC".
    ReplaceWholeFile(folder.Path(L"Cut_FC.xml"), "<xml><cut_material_presets name=''><preset name='Old' type='cut'/>"
                                                 "</cut_material_presets></xml>");
    auto cutter = Start(slash);
    CVX_VornCutMaterialPresetManager& presets = cutter->FindModelSettings(L"FC")->GetMaterialPresets(0);
    EXPECT_EQ(presets.GetUserAt(0)->name, L"Old");
    presets.AddUser({L"New", 1, 2, PresetType::Cut}, CVX_VornCutMaterialPresetManager::mark_modified);
    cutter->FindModelSettings(L"721/1351")
        ->GetBladePresets(0)
        .AddUser({L"Blade 2", 1, 2, CVX_VornBladePreset::Offset | CVX_VornBladePreset::Overcut, PresetType::Cut});
    cutter->FindModelSettings(L"721/1351")->GetBladePresets(0).SetModified(true);
    EXPECT_TRUE(cutter->SavePresets(prefs, true));

    cutter = Start(slash);
    EXPECT_EQ(cutter->FindModelSettings(L"FC")->GetMaterialPresets(0).GetUserCount(), 2);
    EXPECT_EQ(cutter->FindModelSettings(L"721/1351")->GetBladePresets(0).GetUserCount(), 1);
    EXPECT_EQ(Start(GetBrand(L"graphtec"))->FindModelSettings(L"FC")->GetMaterialPresets(0).GetUserCount(), 1);
}

TEST_F(Cutters, FindTheMaterialsOfDocuments)
{
    auto cutter = Start(slash);
    CVX_VornCutMaterialPreset stored; // with its type and name alone
    stored.name = L"Pen";
    stored.type = PresetType::Draw;
    EXPECT_EQ(cutter->FindMaterialPresetIndex(&stored), 1);
    stored.name = L"Gold";
    EXPECT_EQ(cutter->FindMaterialPresetIndex(&stored), -1);
    EXPECT_EQ(cutter->FindMaterialPresetIndex(nullptr), -1);
}

TEST_F(Cutters, SelectModelsByTheNamesThatTheUserSees)
{
    const CutterBrand& generic = GetBrand(L"plottergeneric");
    auto cutter = Start(generic);
    TextList list;
    cutter->FillModelList(list);
    EXPECT_EQ(list, (TextList{L"HPGL", L"DMPL"}));
    EXPECT_FALSE(cutter->SelectModelByName(L"PlotterGenericDmpl"));
    EXPECT_TRUE(cutter->SelectModelByName(L"DMPL"));
    EXPECT_EQ(cutter->GetSettings().command_language, CommandLanguage::Dmpl);
    EXPECT_TRUE(cutter->SavePrefs(prefs));
    cutter = Start(generic);
    EXPECT_TRUE(cutter->LoadPrefs(prefs));
    EXPECT_EQ(cutter->GetModelListIndex(), 1);

    CVX_VornCutter graphtec(GetBrand(L"graphtec"));
    EXPECT_TRUE(graphtec.SelectModelByName(L"FC"));
    EXPECT_TRUE(graphtec.SelectModelByName(L"fc")) << "which changes nothing";
    EXPECT_EQ(graphtec.GetModelName(), L"FC");
    EXPECT_EQ(graphtec.GetSpeedRange().maximum, 110);
    graphtec.SetCurrentModel(9);
    EXPECT_EQ(graphtec.GetModelName(), L"");
    EXPECT_EQ(graphtec.GetSettings().model_name, L"Graphtec");
    EXPECT_EQ(graphtec.GetSpeedRange().maximum, 10);
}

TEST_F(Cutters, CountModelsAsTheirDriversDo)
{
    const struct {
        const wchar_t* key;
        int32_t row, index;
        const wchar_t *name, *settings;
        int32_t speed;
    } cases[] = {
        {L"foison", 2, 3, L"S24/48", L"FoisonSx", 19},
        {L"gcc", 8, 8, L"Expert II 52", L"Expert II 24", 15},
        {L"gccrxii", 0, 23, L"", L"RX II", 51},
        {L"gccicraft", 0, 22, L"", L"i-Craft", 10},
        {L"knk_force", 0, 0, L"", L"KNKForce", 40},
        {L"silhouette_cameo", 0, 1, L"CAMEO", L"Silhouette", 10},
        {L"silhouette_portrait2", 0, 0, L"Porrait 2", L"Silhouette Portrait 2", 10},
        {L"Roland", 7, 7, L"STIKA", L"STIKA", 40},
        {L"focusbinding", 2, 2, L"", L"FocusBindingFpt", 200},
        {L"foison_koala", 1, 1, L"KoalaManual", L"KoalaManual", 19},
        {L"vevor", 3, 0, L"1350", L"1350", 10},
        {L"vinylexpress", 5, 8, L"Q Series", L"Q Series", 10},
        {L"vinylexpresspanther", 0, 11, L"", L"Panther", 51},
    };
    for (const auto& [key, row, index, name, settings, speed] : cases) {
        auto cutter = Start(GetBrand(key));
        cutter->SetCurrentModel(row);
        EXPECT_TRUE(cutter->SavePrefs(prefs));
        cutter = Start(GetBrand(key));
        EXPECT_TRUE(cutter->LoadPrefs(prefs));
        EXPECT_EQ(cutter->GetCurrentModel(), index) << ToUtf8(key);
        EXPECT_EQ(cutter->GetModelListIndex(), row) << ToUtf8(key);
        EXPECT_EQ(cutter->GetModelName(), name);
        EXPECT_EQ(cutter->GetSettings().model_name, settings);
        EXPECT_EQ(cutter->GetSpeedRange().maximum, speed) << ToUtf8(key);
    }
}

TEST_F(Cutters, KeepWhatOnlyTheirMachinesHave)
{
    auto cutter = Start(GetBrand(L"skycut"));
    auto& cylinder = dynamic_cast<CVX_VornCutterSettings_SkyCut&>(cutter->GetSettings());
    cylinder.cylinder_mode = true;
    cylinder.calibration.x = 12;
    cylinder.laser_offset_x = 5;
    EXPECT_TRUE(cutter->SavePrefs(prefs));
    cutter = Start(GetBrand(L"skycut"));
    EXPECT_TRUE(cutter->LoadPrefs(prefs));
    auto& loaded = dynamic_cast<CVX_VornCutterSettings_SkyCut&>(cutter->GetSettings());
    EXPECT_TRUE(loaded.cylinder_mode);
    EXPECT_EQ(loaded.calibration.x, 12);
    EXPECT_EQ(loaded.laser_offset_x, 0) << "which the calibration replaces";
    loaded.ResetToDefaults(CVX_VornCutterSettings::ResetLaserOffset);
    EXPECT_FALSE(loaded.cylinder_mode);
    EXPECT_EQ(loaded.calibration.x, -1638);

    cutter = Start(GetBrand(L"pembrolin"));
    auto& emalto = dynamic_cast<CVX_VornCutterSettings_Pembrolin&>(cutter->GetSettings());
    emalto.cut_draw_mode = CVX_VornCutterSettings_Pembrolin::CutDrawMode::DrawAll;
    emalto.second_firmware = false;
    EXPECT_TRUE(cutter->SavePrefs(prefs));
    cutter = Start(GetBrand(L"pembrolin"));
    EXPECT_TRUE(cutter->LoadPrefs(prefs));
    auto& loaded_emalto = dynamic_cast<CVX_VornCutterSettings_Pembrolin&>(cutter->GetSettings());
    EXPECT_EQ(loaded_emalto.cut_draw_mode, CVX_VornCutterSettings_Pembrolin::CutDrawMode::DrawAll);
    EXPECT_FALSE(loaded_emalto.second_firmware);

    const CVX_VornCutter knk(GetBrand(L"knk_force"));
    CVX_VornCutterSettings& force = knk.GetSettings();
    EXPECT_EQ(force.second_tool_offset_y, 1778);
    EXPECT_EQ(force.GetPrintCutMode(), PrintCutMode::Manual);
    force.SetRegMarkType(11);
    EXPECT_EQ(force.GetPrintCutMode(), PrintCutMode::Automatic);
    TextList depths;
    force.FillDepthList(depths);
    EXPECT_EQ(depths.size(), 370u);
    force.tool_surface_height = 700;
    force.FillDepthList(depths);
    EXPECT_EQ(depths, TextList{L"1"});

    CVX_VornCutter saga(GetBrand(L"saga"));
    saga.SetCurrentModel(1);
    EXPECT_EQ(saga.GetSettings().GetPort(ConnectionKind::BridgeServer).number, 9101);
    saga.GetRegMarks()->SetSize(33);
    saga.GetSettings().ResetToDefaults(0);
    EXPECT_EQ(saga.GetRegMarks()->size, 20);
}

TEST_F(Cutters, CreateTheDriversThatWereEntered)
{
    struct Driver : CVX_VornDevice {
        static std::unique_ptr<CVX_VornDevice> Make(CVX_VornCutter&) { return std::make_unique<Driver>(); }
    };
    CVX_VornCutter cutter(slash);
    EXPECT_EQ(cutter.CreateDevice(), nullptr);
    SetDeviceFactory(L"slash", Driver::Make);
    EXPECT_NE(dynamic_cast<Driver*>(cutter.CreateDevice().get()), nullptr);
}

// Mapping

void ExpectNear(Point point, Point expected, const char* what)
{
    EXPECT_NEAR(point.x, expected.x, 0.01) << what;
    EXPECT_NEAR(point.y, expected.y, 0.01) << what;
}

TEST_F(Cutters, MapPointsAsTheMatLies)
{
    const struct {
        const char* name;
        MatMapping mapping;
        int32_t corner;
        Point upright, turned;
    } cases[] = {
        {"standard", MatMapping::Standard, 3, {12092, 200}, {11992, 24284}},
        {"i-Craft", MatMapping::ICraft, 0, {100, 24184}, {200, 100}},
        {"Roland", MatMapping::Roland, 2, {24184, 12092}, {100, 11992}},
        {"small Roland", MatMapping::Roland, 0, {24184, 100}, {100, 200}},
        {"Graphtec", MatMapping::Graphtec, 3, {200, 12092}, {24284, 11992}},
        {"KNK Force", MatMapping::KnkForce, 3, {200, 12092}, {24284, 11992}},
        {"Silhouette", MatMapping::Silhouette, 0, {24184, 100}, {100, 200}},
        {"Pembrolin", MatMapping::Pembrolin, 1, {100, 200}, {-24184, -100}},
        {"Pazzles", MatMapping::Pazzles, 1, {12092, 200}, {200, 100}},
        {"Pazzles Vue", MatMapping::PazzlesVue, 1, {24284, 200}, {200, 100}},
    };
    for (const auto& [name, mapping, corner, upright, turned] : cases) {
        CutterBrand brand = slash;
        brand.origin_corner = corner;
        brand.more.mapping = mapping;
        const CVX_VornCutter cutter(brand);
        SheetPlacement sheet = {.mat_width = 12, .mat_height = 24}; // 12192 by 24384 steps
        ExpectNear(cutter.MapPoint({100, 200}, sheet), upright, name);
        sheet.turned = true;
        ExpectNear(cutter.MapPoint({100, 200}, sheet), turned, name);
    }
}

TEST_F(Cutters, CorrectPointsByTheMarks)
{
    CutterBrand brand = slash;
    brand.more.four_mark_models = model_of::saga::Arms;
    CVX_VornCutter cutter(brand);
    SheetPlacement sheet;
    ExpectNear(cutter.MapPointForDevice({96, 192}, sheet), {1016, 2032}, "no marks");
    sheet.correction = {.scale_x = 2, .scale_y = 1, .rotation = 90, .center = {1, 1}, .offset = {0, 1}};
    ExpectNear(cutter.MapPointForDevice({192, 96}, sheet), {1016, 0}, "scaled, turned, moved");

    sheet.quad.source = {{{0, 0}, {10, 0}, {0, 10}, {10, 10}}};
    sheet.quad.target = {{{1, 1}, {11, 1}, {1, 11}, {9, 9}}};
    ExpectNear(cutter.MapPointForDevice({192, 96}, sheet), {1016, 0}, "a model that reads three marks");
    cutter.SetCurrentModel(1);
    ExpectNear(cutter.MapPointForDevice({960, 960}, sheet), {9144, 9144}, "the fourth mark");
    ExpectNear(cutter.MapPointForDevice({0, 960}, sheet), {1016, 11176}, "the third");
    sheet.quad.target[3] = sheet.quad.target[1];
    ExpectNear(cutter.MapPointForDevice({192, 96}, sheet), {1016, 0}, "marks that can't be");
    sheet.quad = {};
    ExpectNear(cutter.MapPointForDevice({192, 96}, sheet), {1016, 0}, "marks without a fourth");
}

// Lists

class CutterLists : public testing::Test {
protected:
    CutterLists() { catalogue.BuildCatalogue(0); }
    ~CutterLists() override { DestroyAllCutterLists(); }

    CVX_VornCutterList& user = *CVX_VornCutterList::Create(CVX_VornCutterList::user_list);
    CVX_VornCutterList& catalogue = *CVX_VornCutterList::Create(CVX_VornCutterList::catalogue);
    CVX_RegistryKey key{RegCreateKeyExW(L"SOFTWARE\\Tessivane\\Cutters")};
};

TEST_F(CutterLists, AreInTheOrderOfNames)
{
    EXPECT_EQ(CVX_VornCutterList::Create(0), nullptr);
    EXPECT_TRUE(std::ranges::is_sorted(catalogue.GetCutters(), {}, [](const CVX_VornCutter* cutter) {
        std::wstring name = cutter->GetBrandName();
        std::ranges::transform(name, name.begin(), ToLower);
        return name;
    }));
    CVX_VornCutter* graphtec = catalogue.FindByKey(L"graphtec");
    EXPECT_FALSE(user.SetCurrent(graphtec));
    EXPECT_TRUE(user.Add(graphtec));
    EXPECT_FALSE(user.Add(graphtec));
    EXPECT_TRUE(user.SetCurrent(graphtec));
    CVX_VornCutter* other = catalogue.FindByKey(L"gcc");
    user.Add(other);
    EXPECT_TRUE(user.Remove(other));
    EXPECT_EQ(user.GetCurrent(), graphtec);
    EXPECT_TRUE(user.Remove(graphtec));
    EXPECT_EQ(user.GetCurrent(), nullptr);
}

TEST_F(CutterLists, SurviveInTheRegistry)
{
    CVX_VornCutter* graphtec = catalogue.FindByKey(L"graphtec");
    user.Add(graphtec);
    user.Add(catalogue.FindByKey(L"plottergeneric"));
    user.SetCurrent(graphtec);
    user.SaveToRegistry(key);
    user.Clear();
    user.LoadFromRegistry(key);
    EXPECT_EQ(user.GetCutters().size(), 2u);
    EXPECT_EQ(user.GetCurrent(), graphtec);

    user.Clear();
    key.WriteNumber(L"total_cutters", -1);
    key.WriteString(L"cutter_current", L"Graphtec");
    user.LoadFromRegistry(key);
    EXPECT_TRUE(user.GetCutters().empty());
    EXPECT_EQ(user.GetCurrent(), nullptr);
}

TEST_F(CutterLists, TakeCuttersFromAnInstaller)
{
    const TemporaryFolder folder;
    const std::wstring path = folder.Path(L"Init_Cutter.xml");
    EXPECT_FALSE(user.ImportCutterListFile(CVX_FilePath(path)));
    ReplaceWholeFile(path,
                     "<xml><cutters><cutter company='none'/><cutter company='graphtec' model='FC'/></cutters></xml>");
    EXPECT_TRUE(user.ImportCutterListFile(CVX_FilePath(path)));
    EXPECT_EQ(user.GetCurrent(), catalogue.FindByKey(L"graphtec"));
    EXPECT_EQ(user.GetCutters().size(), 1u);
    ReplaceWholeFile(path, "<xml><cutters>");
    EXPECT_FALSE(user.ImportCutterListFile(CVX_FilePath(path)));
    EXPECT_EQ(folder.Count(), 0) << "the file is read once";
}

TEST(CutterCatalogue, HasSoundBrands)
{
    std::vector<std::wstring_view> keys;
    for (const CutterBrand& brand : GetCutterBrands()) {
        keys.push_back(brand.key);
        CVX_VornCutter cutter(brand);
        TextList list;
        cutter.FillModelList(list);
        ASSERT_FALSE(list.empty());
        for (int32_t row = 0; row < static_cast<int32_t>(list.size()); ++row) {
            cutter.SetCurrentModel(row);
            const LevelRange speed = cutter.GetSpeedRange();
            EXPECT_LT(speed.minimum, speed.maximum) << ToUtf8(brand.name);
            EXPECT_GT(cutter.GetSettings().steps_per_inch_x, 0) << ToUtf8(brand.name);
            EXPECT_EQ(cutter.DeviceToSpeed(cutter.SpeedToDevice(speed.maximum)), speed.maximum) << ToUtf8(brand.name);
        }
    }
    std::ranges::sort(keys);
    EXPECT_EQ(std::ranges::adjacent_find(keys), keys.end()) << "two brands with one key";
}

} // namespace
