/*
 * Checks the preferences against the raw registry values, so that names and formats are pinned as
 * well as the round trip. A table of names with two values each drives the test of plain settings;
 * the others cover a first start, odd input, lists, passwords and failing saves. Tests reach the
 * registry through Set and Get, past the class under test, and the fixture removes the settings
 * file first so that no test sees values of another.
 */
#include "foundation/settings/preferences.h"

#include "foundation/app_folders.h"
#include "foundation/settings/registry_key.h"
#include "foundation/user_folders.h"
#include "platform/system/format.h"
#include "platform/system/text.h"
#include "testing/disk.h"

#include <gtest/gtest.h>
#include <map>

namespace {

constexpr wchar_t key_path[] = L"SOFTWARE\\Tessivane\\Orvelle";

// What lies in the registry after a start with the defaults, and another value for each. Older and newer programs and
// installers read these names.
struct StoredValue {
    // The value name under key_path, which the tests use to set, read and delete the entry.
    std::wstring name;
    // The two must differ, or the test couldn't tell a loaded value from a default. The type
    // counts too: a number stored as text compares unequal.
    RegistryValue standard, other;
};

// Real numbers are compared as their eight raw bytes in the machine's own byte order, so a match
// means the same double to the last bit, with no rounding through text.
std::string Bytes(double number)
{
    return {reinterpret_cast<const char*>(&number), sizeof number};
}

// A setting that is saved under a fixed name belongs in one of these groups, chosen by its stored
// type and default. Each entry runs through every step of EveryValueIsSavedAndLoaded without
// further code.
std::vector<StoredValue> StoredValues()
{
    std::vector<StoredValue> values;
    // Flags that are on by default. They are stored as the number 1, and the other value is 0.
    for (const wchar_t* name : {L"oxbrim_start2",
                                L"first_run",
                                L"show_hints",
                                L"show_first_calibrate_warning",
                                L"shortcut_warn",
                                L"show_font_menu_sample",
                                L"show_toolbar",
                                L"show_statusbar",
                                L"embed_image_vtel",
                                L"auto_scale_mat_to_fit_window",
                                L"show_rulers",
                                L"show_grid",
                                L"show_guidelines",
                                L"fill_closed_only",
                                L"show_preview_pen_colors",
                                L"show_preview_reg_marks",
                                L"show_preview_cut",
                                L"show_preview_draw",
                                L"show_preview_score",
                                L"spooler_remove_after_done",
                                L"check_software_updates",
                                L"auto_prop_tabs",
                                L"keep_proportions_by_default",
                                L"auto_simplify",
                                L"warn_too_many_fonts",
                                L"show_svg_preview",
                                L"show_svg_preview_outlines",
                                L"show_vtel_preview",
                                L"show_cut_data_sent_window",
                                L"linefill_alternate",
                                L"erase_keep_closed",
                                L"stencil_neg",
                                L"fx_wrapper_at",
                                L"fx_wrapper_kp",
                                L"keep_mat_visible",
                                L"remember_last_mat_size",
                                L"snap_obj",
                                L"snap_objc",
                                L"lstwnd_shape_sh"})
        values.push_back({name, 1u, 0u});
    // Flags that are off by default, so the two numbers are swapped. A flag put in the wrong group
    // fails at the first comparison after saving the defaults.
    for (const wchar_t* name : {L"trace_prompt_continue",
                                L"display_full_settings_path",
                                L"recover_crash",
                                L"show_mat_cake_circles",
                                L"outlines_only",
                                L"print_outlines_only",
                                L"scale_stroke",
                                L"import_flat",
                                L"show_preview_print_margins",
                                L"show_preview_nodes",
                                L"show_preview_print",
                                L"fx_auto_update_preview",
                                L"fx_auto_update",
                                L"cut_connection_check",
                                L"always_overwrite",
                                L"keep_drag_objects_on_mat",
                                L"keep_proportions_free_transform",
                                L"simplify_show_nodes",
                                L"disable_quicktime",
                                L"disable_open_preview",
                                L"export_svg_ds",
                                L"export_reg_marks",
                                L"export_selection",
                                L"export_bg_transparent",
                                L"export_crop",
                                L"export_drop_shadow",
                                L"export_drop_shadow_layers",
                                L"path_offset_inset",
                                L"linefill_original",
                                L"draw_bez_constrain",
                                L"draw_shape_constain",
                                L"crop_selection",
                                L"cuttiles",
                                L"cutmpreset",
                                L"last_mat_orientation",
                                L"server_pass",
                                L"autostart_server",
                                L"old_font_scan",
                                L"snap_grid",
                                L"snap_objl",
                                L"snap_guide",
                                L"lastwnd_work_max"})
        values.push_back({name, 0u, 1u});
    // Whole numbers, with signed ones stored as their 32-bit pattern: -1 becomes 0xFFFFFFFF, and
    // its other value is -1 + 7 = 6. The map is ordered by the addresses of the names, not their
    // text, which is harmless because the order of entries doesn't matter.
    for (const auto& [name, number] : std::map<const wchar_t*, int>{{L"last_colorpick_cmode", 2},
                                                                    {L"user_grid_hsubdivisions", 6},
                                                                    {L"preview_window_x", -1},
                                                                    {L"preview_window_y", -1},
                                                                    {L"auto_simplify_thresh", 10},
                                                                    {L"simplify_thresh", 10},
                                                                    {L"workspace_alpha_fill", 100},
                                                                    {L"svg_dpi", 0},
                                                                    {L"export_dpi", 72},
                                                                    {L"path_offset_type", 2},
                                                                    {L"linefill_crosshatch", 0},
                                                                    {L"brush_shape", 0},
                                                                    {L"erase_shape", 0},
                                                                    {L"shape_star_pts", 5},
                                                                    {L"shape_poly_corners", 5},
                                                                    {L"tool_submenu_delay", 0},
                                                                    {L"last_mat_xu", 1200},
                                                                    {L"last_mat_yu", 1200},
                                                                    {L"last_material_wu", 12000},
                                                                    {L"last_material_hu", 12000},
                                                                    {L"trace_mps", 1},
                                                                    {L"current_workspace", 1},
                                                                    {L"lstwnd_shape_x", 0},
                                                                    {L"lstwnd_shape_y", 0},
                                                                    {L"lstwnd_shape_w", 0},
                                                                    {L"lstwnd_shape_h", 0},
                                                                    {L"lstwnd_work_x", 0},
                                                                    {L"lstwnd_work_y", 0},
                                                                    {L"lstwnd_work_w", 0},
                                                                    {L"lstwnd_work_h", 0}})
        values.push_back({name, static_cast<uint32_t>(number), static_cast<uint32_t>(number + 7)});
    // Real numbers, stored as bytes. Adding 1.5 gives a different value for each, such as 7.5 for
    // 6.0, and both sides do the same sum, so exact comparison holds.
    for (const auto& [name, number] : std::map<const wchar_t*, double>{{L"user_grid_hdistance", 6.0},
                                                                       {L"default_shadow_size", 0.05},
                                                                       {L"angle_constrain", 15.0},
                                                                       {L"nudge_increment", 0.01},
                                                                       {L"arrow_key_increment", 0.1},
                                                                       {L"touch_thresh", 0.0},
                                                                       {L"export_crop_bx", 0.0},
                                                                       {L"export_crop_by", 0.0},
                                                                       {L"export_drop_shadow_x", 0.1},
                                                                       {L"export_drop_shadow_y", 0.1},
                                                                       {L"export_drop_shadow_blur", 5.0},
                                                                       {L"export_drop_shadow_opacity", 0.5},
                                                                       {L"path_offset_inch", 0.1},
                                                                       {L"path_offset_miter", 1.0},
                                                                       {L"linefill_spacing", 0.05},
                                                                       {L"linefill_angle", 0.0},
                                                                       {L"freehand_smooth", 20.0},
                                                                       {L"brush_thick", 0.25},
                                                                       {L"erase_thick", 0.25},
                                                                       {L"stencil_width", 0.1},
                                                                       {L"shape_star_radius", 0.5},
                                                                       {L"shape_rrect_radius", 0.25},
                                                                       {L"fx_wrapper_td", 2.25},
                                                                       {L"fx_wrapper_bd", 1.5},
                                                                       {L"fx_wrapper_sh", 2.25},
                                                                       {L"fx_wrapper_x", 0.0},
                                                                       {L"fx_wrapper_y", 0.0},
                                                                       {L"fx_wrapper_w", 1.0},
                                                                       {L"fx_wrapper_h", 1.0},
                                                                       {L"last_mat_zoom", 1.0},
                                                                       {L"weed_bo", 0.2}})
        values.push_back({name, Bytes(number), Bytes(number + 1.5)});
    // Choices are stored as short words and colors as text with a mode letter and six decimals.
    // The other color of last_fillcolor has five numbers after its letter where the default has
    // four, so the change of mode is covered too.
    for (const auto& [name, word, other] : {
             std::array{L"grip_mode", L"basic", L"adv"},
             std::array{L"dropper_sample", L"sf", L"s"},
             std::array{L"cutcolor_j", L"s", L"m"},
             std::array{L"cutcolor_c", L"f", L"s"},
             std::array{L"cutmpreset_j", L"s", L"m"},
             std::array{L"cutmpreset_jo", L"p", L"n"},
             std::array{L"trace_m", L"m", L"cs"},
             std::array{L"last_mat_units", L"inch", L"cm"},
             std::array{L"last_mat_custom", L"", L"Mein Maß"},
             std::array{L"share_username", L"", L"anna"},
             std::array{L"share_username2", L"", L"otto"},
             std::array{L"last_fillcolor", L"r;0.000000;0.000000;0.000000;1.000000;",
                        L"c;0.100000;0.200000;0.300000;0.400000;0.500000;"},
             std::array{L"last_strokecolor", L"r;0.000000;0.000000;0.000000;1.000000;",
                        L"r;1.000000;0.500000;0.000000;1.000000;"},
         })
        values.push_back({name, std::wstring(word), std::wstring(other)});
    // These two colors are plain numbers, unlike the fill and stroke colors above, which are text.
    values.push_back({L"export_bg_color", 0xFFFFFFu, 0x0000FFu});
    values.push_back({L"export_drop_shadow_color", 0u, 0x123456u});
    // Sixteen names, custcol_0 to custcol_15. The other value is the index, so a mix-up of two
    // slots would show.
    for (int i = 0; i < 16; i++)
        values.push_back({Format(L"custcol_%d", i), 0xFFFFFFu, static_cast<uint32_t>(i)});
    return values;
}

// Gives each test an empty registry and direct access to it.
class Preferences : public testing::Test {
protected:
    Preferences()
    {
        // The folders come first, since saving needs them to be there. The result of remove is
        // ignored because the file is missing when nothing has been saved yet.
        GetAppFolderSet().CreateFolders();
        remove(NativePath(GetConfigFolderPath() + L"/tessivane/settings.txt").c_str());
    }

    // Opens the key anew for each value, creating it if needed, and lets go of it on return, so no
    // handle stays open while preferences are loaded or saved.
    static void Set(std::wstring_view name, RegistryValue value)
    {
        CVX_RegistryKey key(RegCreateKeyExW(key_path));
        RegSetValueExW(key.key, name, std::move(value));
    }
    // An absent value comes back as an empty optional. Comparing that with an expected value is
    // simply false, so a missing name is reported as a failed expectation. Opening creates the
    // key, so asking is possible before anything was saved.
    static std::optional<RegistryValue> Get(std::wstring_view name)
    {
        CVX_RegistryKey key(RegCreateKeyExW(key_path));
        return RegQueryValueExW(key.key, name);
    }
};

} // namespace

// Goes round in three steps: defaults to the registry, other values from the registry into an
// object and back, then defaults again over the other values. Each step compares all names, and
// the name is printed on failure because the loop hides which one it was.
TEST_F(Preferences, EveryValueIsSavedAndLoaded)
{
    ASSERT_TRUE(CVX_VornPreferences().Save());
    const std::vector<StoredValue> values = StoredValues();
    for (const StoredValue& value : values)
        EXPECT_EQ(Get(value.name), value.standard) << ToUtf8(value.name);

    {
        // The block ends the key's life before Load opens the same key.
        CVX_RegistryKey key(RegCreateKeyExW(key_path));
        for (const StoredValue& value : values)
            RegSetValueExW(key.key, value.name, value.other);
    }
    CVX_VornPreferences changed;
    ASSERT_TRUE(changed.Load());
    {
        // Without deleting the values, a setting that Save forgets would still be found with the
        // value written above. Now whatever is found must come from the object.
        CVX_RegistryKey key(RegCreateKeyExW(key_path));
        for (const StoredValue& value : values)
            RegDeleteValueW(key.key, value.name);
    }
    ASSERT_TRUE(changed.Save());
    for (const StoredValue& value : values)
        EXPECT_EQ(Get(value.name), value.other) << ToUtf8(value.name);

    // SetDefaults leaves first_run alone: it was loaded as 0 and has to be saved as 0, while all
    // other values return to their defaults. Otherwise resetting the settings would make the next
    // start look like the first.
    changed.SetDefaults();
    ASSERT_TRUE(changed.Save());
    for (const StoredValue& value : values)
        EXPECT_EQ(Get(value.name), value.name == L"first_run" ? value.other : value.standard) << ToUtf8(value.name);
}

// An empty registry is no failure for Load, although LoadLanguageCode reports that it found
// nothing. Load itself stores the two paths here, as Save is never called.
TEST_F(Preferences, FirstStartTellsOthersWhereTheProgramIs)
{
    CVX_VornPreferences preferences;
    EXPECT_FALSE(preferences.LoadLanguageCode());
    ASSERT_TRUE(preferences.Load());
    EXPECT_TRUE(preferences.first_run);
    EXPECT_EQ(Get(L"app_path"), RegistryValue(GetAppFolder().GetPath()));
    EXPECT_EQ(Get(L"import_path"), RegistryValue(GetImportFolder().GetPath()));
}

TEST_F(Preferences, OddValuesAreTakenAsFarAsTheyMakeSense)
{
    // A number other than 0 counts as on, so 2 is taken as true.
    Set(L"show_grid", 2u);
    // Text where a number belongs is ignored, and the default stays on.
    Set(L"show_rulers", L"no");
    // Twelve bytes can't be a double, which has eight. The value is refused whole instead of being
    // read from the first eight, which would give 0 and not the default of 0.2.
    Set(L"weed_bo", std::string(12, '\0'));
    // Words are compared with their case: the known word is adv, so this one leaves the default.
    Set(L"grip_mode", L"Adv");
    // A valid word besides the two in the table, sf and s.
    Set(L"dropper_sample", L"f");
    Set(L"trace_m", L"x");
    // Expected values are in hundredths of an inch. For the width both names are stored, and
    // last_mat_xu wins with 1500 over 12 * 100 = 1200. For the height there is just the old name,
    // so 24 * 100 = 2400 is taken.
    Set(L"last_mat_x", 12u); // whole inches, as older versions wrote them
    Set(L"last_mat_y", 24u);
    Set(L"last_mat_xu", 1500u);
    // With both names stored, fx_auto_update decides: its 0 gives false in spite of the 1 under
    // the other name.
    Set(L"fx_auto_update_preview", 1u);
    Set(L"fx_auto_update", 0u);
    // The count promises three fonts, but favfont1 is absent. The gap is skipped and the font
    // behind it still counts, unlike with the workspaces below.
    Set(L"favorite_fonts", 3u);
    Set(L"favfont0", L"Arial");
    Set(L"favfont2", L"Ärger");
    // A position and a height without a width are not used in part: the whole rectangle stays
    // empty, including the 100 that was stored.
    Set(L"lstwnd_shape_x", 100u);
    Set(L"lstwnd_shape_h", 300u); // no width: no place
    // 40 + 0x7FFFFFFF doesn't fit a signed 32-bit number and would wrap round to a negative edge.
    // The window must still come out with a positive width.
    Set(L"lstwnd_work_x", 40u);
    Set(L"lstwnd_work_w", 0x7FFFFFFFu);
    // As a signed number this count is -1, as an unsigned one over four billion. Either way there
    // are no sizes behind it, and the list has to stay empty.
    Set(L"custom_mat_sz", 0xFFFFFFFFu);
    // Three workspaces are announced, but number 1 has no values. Reading ends there, so number 2
    // isn't loaded and one layout remains.
    Set(L"total_workspaces", 3u);
    Set(L"w0_id", 0u);
    Set(L"w0_name", L"Büro");
    // Workspace sizes are stored as real inches and kept in whole hundredths: 24 becomes 2400.
    // 11.995 lies between 1199 and 1200 hundredths and is expected as 1199, so the fraction is
    // dropped.
    Set(L"w0_matW", Bytes(24));
    Set(L"w0_matH", Bytes(11.995));
    Set(L"w2_id", 2u); // behind a gap

    CVX_VornPreferences preferences;
    // Set to something other than the expected 0, so that the check shows Load putting the unknown
    // word right and not just leaving the field untouched.
    preferences.trace_m = 1;
    ASSERT_TRUE(preferences.Load());
    EXPECT_TRUE(preferences.show_grid);
    EXPECT_TRUE(preferences.show_rulers);
    EXPECT_EQ(preferences.weed_bo, 0.2);
    EXPECT_EQ(preferences.grip_mode, GripMode::Basic);
    EXPECT_EQ(preferences.dropper_sample, DropperSample::Fill);
    EXPECT_EQ(preferences.trace_m, 0);
    EXPECT_EQ(preferences.last_mat_xu, 1500);
    EXPECT_EQ(preferences.last_mat_yu, 2400);
    EXPECT_FALSE(preferences.fx_auto_update);
    EXPECT_EQ(preferences.favorite_fonts, (std::vector<std::wstring>{L"Arial", L"Ärger"}));
    EXPECT_EQ(preferences.shapes_window, CVX_Rect());
    EXPECT_GT(preferences.main_window.Width(), 0);
    EXPECT_TRUE(preferences.mat_sizes.empty());
    ASSERT_EQ(preferences.workspace_layouts.size(), 1u);
    EXPECT_EQ(preferences.workspace_layouts[0].mat_width, 2400);
    EXPECT_EQ(preferences.workspace_layouts[0].mat_height, 1199);
    // No window values were stored for w0, so the layout keeps those of a fresh one.
    EXPECT_EQ(preferences.workspace_layouts[0].main_window, CVX_VornWorkspaceLayout().main_window);
    // The search ignores case, for the umlaut too, and returns a pointer to the element in the
    // list itself, not to a copy.
    EXPECT_EQ(preferences.FindWorkspaceLayout(L"BÜRO"), &preferences.workspace_layouts[0]);
}

// Lists are stored under numbered names, so a shorter list leaves higher numbers behind from the
// save before. The test saves three layouts and two sizes, removes one of each, saves again, and
// expects nothing of the removed ones on loading.
TEST_F(Preferences, ListsComeBackInOrder)
{
    CVX_VornPreferences saved;
    // The second size has an empty name and tiny measures, which must not keep the list from being
    // saved.
    saved.mat_sizes.assign({{L"Door", MatUnits::Centimeters, 30000, 80000}, {L"", MatUnits::Millimeters, 1, 2}});
    for (const wchar_t* name : {L"Home", L"Shop", L"Fair"})
        saved.workspace_layouts.emplace_back().name = name;
    // A reference into the vector: it is good until the erase below moves the elements, and isn't
    // used after that.
    CVX_VornWorkspaceLayout& shop = saved.workspace_layouts[1];
    shop.mat_orientation = MatOrientation::Horizontal;
    shop.mat_units = MatUnits::Millimeters;
    // The negative left edge, as on a screen left of the main one, has to survive being stored.
    shop.main_window = {-20, 30, 800, 700};
    shop.main_maximized = shop.library_shown = true;
    // The first numbers run downwards on purpose: sections sorted by them would come back with 300
    // in front, and the check of the second height would fail.
    shop.panel_sections = {{5, 120}, {2, 300}};
    ASSERT_TRUE(saved.Save());
    // Shop moves from number 1 to 0 and Fair from 2 to 1. Shop's fields must now replace all those
    // of Home, and number 2 must not come back as a third layout.
    saved.workspace_layouts.erase(saved.workspace_layouts.begin()); // all others move up
    saved.mat_sizes.pop_back();
    ASSERT_TRUE(saved.Save());

    CVX_VornPreferences loaded;
    ASSERT_TRUE(loaded.Load());
    ASSERT_EQ(loaded.mat_sizes.size(), 1u);
    // The name is found whatever its case. The height also tells that the first size was kept and
    // the second one dropped.
    EXPECT_EQ(loaded.mat_sizes.FindByName(L"DOOR")->height, 80000);
    EXPECT_EQ(loaded.mat_sizes[0].units, MatUnits::Centimeters);
    // Units are stored as the same short words as last_mat_units.
    EXPECT_EQ(Get(L"custom_mat_u_0"), RegistryValue(L"cm"));
    ASSERT_EQ(loaded.workspace_layouts.size(), 2u);
    const CVX_VornWorkspaceLayout& layout = loaded.workspace_layouts[0];
    EXPECT_EQ(layout.name, L"Shop");
    EXPECT_EQ(layout.mat_orientation, MatOrientation::Horizontal);
    EXPECT_EQ(layout.mat_units, MatUnits::Millimeters);
    EXPECT_EQ(layout.main_window, (CVX_Rect{-20, 30, 800, 700}));
    EXPECT_TRUE(layout.main_maximized && layout.library_shown);
    ASSERT_EQ(layout.panel_sections.size(), 2u);
    EXPECT_EQ(layout.panel_sections[1].height, 300);
    EXPECT_EQ(loaded.workspace_layouts[1].name, L"Fair");
}

// Looks at the stored form as well as the round trip, then at what happens when a password is
// cleared or its user name changes.
TEST_F(Preferences, PasswordsAreStoredEnciphered)
{
    CVX_VornPreferences saved;
    saved.server_password = L"Schlüssel";
    saved.accounts[1] = {L"anna", L"geheim"};
    ASSERT_TRUE(saved.Save());
    // Nine characters of two bytes each, plus 48 bytes on top, make 66. The count is of 16-bit
    // characters: in UTF-8 the umlaut would make it ten bytes.
    EXPECT_EQ(std::get<std::string>(*Get(L"wi_val")).size(), 9 * 2 + 48u);
    // Nothing was put in for this one, so Save leaves the name out instead of storing an
    // enciphered empty text.
    EXPECT_FALSE(Get(L"stoken"));

    CVX_VornPreferences loaded;
    ASSERT_TRUE(loaded.Load());
    EXPECT_EQ(loaded.server_password, L"Schlüssel");
    EXPECT_EQ(loaded.accounts[1].password, L"geheim");

    Set(L"share_username2", L"otto"); // the password is anna's
    // Clearing the field has to delete the value of the earlier save; merely not writing it would
    // let the old password load again.
    loaded.server_password.clear();
    ASSERT_TRUE(loaded.Save());
    EXPECT_FALSE(Get(L"wi_val")) << "a password that was taken back doesn't return";
    // Saving has put the object's own user name back, so the other name is set once more. The
    // stored password then no longer fits the name, and loading gives an empty one without failing
    // as a whole.
    Set(L"share_username2", L"otto");
    CVX_VornPreferences other;
    ASSERT_TRUE(other.Load());
    EXPECT_EQ(other.accounts[1].password, L"");
}

// Save has two ways to fail here, the disk and the callback for the cutters, and must return false
// for both.
TEST_F(Preferences, FailuresToSaveAreTold)
{
    CVX_VornPreferences preferences;
    ASSERT_TRUE(preferences.Save());
    // A changed value makes sure that there is something new to write when the disk is full.
    preferences.weed_bo = 0.5;
    {
        // The disk is full just within this block, so the failure further down comes from the
        // callback alone.
        const FullDisk disk(100);
        EXPECT_FALSE(preferences.Save());
    }
    preferences.save_cutters = [](CVX_RegistryKey&) { return false; };
    EXPECT_FALSE(preferences.Save());
}
