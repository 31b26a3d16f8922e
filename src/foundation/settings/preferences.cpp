#include "foundation/settings/preferences.h"

#include "foundation/app_folders.h"
#include "foundation/settings/registry_key.h"
#include "foundation/settings/saved_login.h"
#include "foundation/settings/stored_passwords.h"
#include "foundation/settings/stored_words.h"
#include "foundation/user_folders.h"
#include "platform/system/format.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr wchar_t key_path[] = L"SOFTWARE\\Tessivane\\Orvelle";

using Values = PreferenceValues;

// ---- Values that are stored as they are, under the name of their field ----

template<class Value>
struct Stored {
    const wchar_t* name;
    Value Values::*field;
};

#define STORED(field)                                                                                                  \
    {                                                                                                                  \
        L"" #field, &Values::field                                                                                     \
    }

constexpr Stored<bool> flags[] = {
    STORED(oxbrim_start2),
    STORED(check_software_updates),
    STORED(recover_crash),
    STORED(show_hints),
    STORED(shortcut_warn),
    STORED(show_first_calibrate_warning),
    STORED(display_full_settings_path),
    STORED(disable_quicktime),
    STORED(old_font_scan),
    STORED(warn_too_many_fonts),
    STORED(show_toolbar),
    STORED(show_statusbar),
    STORED(show_font_menu_sample),
    STORED(auto_prop_tabs),
    {L"lastwnd_work_max", &Values::main_window_maximized},
    {L"lstwnd_shape_sh", &Values::shapes_window_shown},
    STORED(remember_last_mat_size),
    STORED(last_mat_orientation),
    STORED(auto_scale_mat_to_fit_window),
    STORED(keep_mat_visible),
    STORED(show_rulers),
    STORED(show_grid),
    STORED(show_mat_cake_circles),
    STORED(show_guidelines),
    STORED(outlines_only),
    STORED(snap_grid),
    STORED(snap_guide),
    STORED(snap_obj),
    STORED(snap_objc),
    STORED(snap_objl),
    STORED(keep_proportions_by_default),
    STORED(keep_proportions_free_transform),
    STORED(keep_drag_objects_on_mat),
    STORED(scale_stroke),
    STORED(fill_closed_only),
    STORED(auto_simplify),
    STORED(simplify_show_nodes),
    STORED(draw_bez_constrain),
    STORED(draw_shape_constain),
    STORED(crop_selection),
    STORED(erase_keep_closed),
    STORED(stencil_neg),
    {L"fx_auto_update_preview", &Values::fx_auto_update}, // its name in older versions
    STORED(fx_auto_update),
    STORED(path_offset_inset),
    STORED(linefill_alternate),
    STORED(linefill_original),
    STORED(fx_wrapper_at),
    STORED(fx_wrapper_kp),
    STORED(show_vtel_preview),
    STORED(show_svg_preview),
    STORED(show_svg_preview_outlines),
    STORED(disable_open_preview),
    STORED(import_flat),
    STORED(embed_image_vtel),
    STORED(trace_prompt_continue),
    STORED(always_overwrite),
    STORED(export_selection),
    STORED(export_reg_marks),
    STORED(export_svg_ds),
    STORED(export_crop),
    STORED(export_bg_transparent),
    STORED(export_drop_shadow),
    STORED(export_drop_shadow_layers),
    STORED(print_outlines_only),
    STORED(cut_connection_check),
    STORED(cuttiles),
    STORED(cutmpreset),
    STORED(show_cut_data_sent_window),
    STORED(spooler_remove_after_done),
    STORED(show_preview_cut),
    STORED(show_preview_draw),
    STORED(show_preview_score),
    STORED(show_preview_print),
    STORED(show_preview_print_margins),
    STORED(show_preview_reg_marks),
    STORED(show_preview_nodes),
    STORED(show_preview_pen_colors),
    STORED(server_pass),
    STORED(autostart_server),
};

constexpr Stored<int32_t> numbers[] = {
    STORED(tool_submenu_delay),
    STORED(preview_window_x),
    STORED(preview_window_y),
    STORED(current_workspace),
    STORED(last_mat_xu),
    STORED(last_mat_yu),
    STORED(last_material_wu),
    STORED(last_material_hu),
    STORED(workspace_alpha_fill),
    STORED(user_grid_hsubdivisions),
    STORED(auto_simplify_thresh),
    STORED(simplify_thresh),
    STORED(last_colorpick_cmode),
    STORED(brush_shape),
    STORED(erase_shape),
    STORED(shape_star_pts),
    STORED(shape_poly_corners),
    STORED(path_offset_type),
    STORED(linefill_crosshatch),
    STORED(svg_dpi),
    STORED(trace_mps),
    STORED(export_dpi),
};

constexpr Stored<double> reals[] = {
    STORED(last_mat_zoom),
    STORED(user_grid_hdistance),
    STORED(angle_constrain),
    STORED(nudge_increment),
    STORED(arrow_key_increment),
    STORED(touch_thresh),
    STORED(default_shadow_size),
    STORED(freehand_smooth),
    STORED(brush_thick),
    STORED(erase_thick),
    STORED(stencil_width),
    STORED(shape_star_radius),
    STORED(shape_rrect_radius),
    STORED(path_offset_inch),
    STORED(path_offset_miter),
    STORED(linefill_spacing),
    STORED(linefill_angle),
    STORED(weed_bo),
    STORED(fx_wrapper_td),
    STORED(fx_wrapper_bd),
    STORED(fx_wrapper_sh),
    STORED(fx_wrapper_x),
    STORED(fx_wrapper_y),
    STORED(fx_wrapper_w),
    STORED(fx_wrapper_h),
    STORED(export_crop_bx),
    STORED(export_crop_by),
    STORED(export_drop_shadow_x),
    STORED(export_drop_shadow_y),
    STORED(export_drop_shadow_blur),
    STORED(export_drop_shadow_opacity),
};

#undef STORED

// ---- Choices, stored as words ----

constexpr const wchar_t* unit_words[] = {L"inch", L"mm", L"cm"};
constexpr const wchar_t* orientation_words[] = {L"h", L"v"};
constexpr const wchar_t* trace_words[] = {L"m", L"c", L"cs"};

// Calls `choice` with the name, the field and the words of each.
template<class AnyValues, class Choice>
void ForEachChoice(AnyValues& values, Choice choice)
{
    static constexpr const wchar_t* grips[] = {L"basic", L"adv"};
    static constexpr const wchar_t* samples[] = {L"sf", L"f", L"s"};
    static constexpr const wchar_t* jobs[] = {L"s", L"m"};
    static constexpr const wchar_t* colors[] = {L"f", L"s"};
    static constexpr const wchar_t* orders[] = {L"n", L"p"};
    choice(L"grip_mode", values.grip_mode, grips);
    choice(L"dropper_sample", values.dropper_sample, samples);
    choice(L"cutcolor_j", values.cutcolor_j, jobs);
    choice(L"cutcolor_c", values.cutcolor_c, colors);
    choice(L"cutmpreset_j", values.cutmpreset_j, jobs);
    choice(L"cutmpreset_jo", values.cutmpreset_jo, orders);
    choice(L"last_mat_units", values.last_mat_units, unit_words);
}

// ---- Colours as packed numbers, which know no mode and no opacity ----

void ReadPackedColor(CVX_RegistryKey& key, std::wstring_view name, CVX_VornColor& color)
{
    int32_t packed = 0;
    if (!key.ReadNumber(name, packed))
        return;
    const CVX_VornColor stored = CVX_VornColor::FromColorRef(static_cast<uint32_t>(packed));
    color.SetRgb(stored.red, stored.green, stored.blue);
}

void WritePackedColor(CVX_RegistryKey& key, std::wstring_view name, const CVX_VornColor& color)
{
    key.WriteNumber(name, static_cast<int32_t>(color.ToColorRef()));
}

// ---- Rectangles, as four numbers whose names begin alike ----

void ReadRect(CVX_RegistryKey& key, const std::wstring& prefix, CVX_Rect& area)
{
    int32_t width = area.Width(), height = area.Height();
    key.ReadNumber(prefix + L"x", area.left);
    key.ReadNumber(prefix + L"y", area.top);
    key.ReadNumber(prefix + L"w", width);
    key.ReadNumber(prefix + L"h", height);
    // What somebody wrote there may be out of all reason.
    constexpr int32_t most = 1'000'000;
    area.left = std::clamp(area.left, -most, most);
    area.top = std::clamp(area.top, -most, most);
    area.right = area.left + std::clamp(width, -most, most);
    area.bottom = area.top + std::clamp(height, -most, most);
}

void WriteRect(CVX_RegistryKey& key, const std::wstring& prefix, const CVX_Rect& area)
{
    key.WriteNumber(prefix + L"x", area.left);
    key.WriteNumber(prefix + L"y", area.top);
    key.WriteNumber(prefix + L"w", area.Width());
    key.WriteNumber(prefix + L"h", area.Height());
}

// ---- Groups of values ----

void ReadLastMat(CVX_RegistryKey& key, Values& values)
{
    int32_t width = 0, height = 0; // whole inches, from older versions
    if (key.ReadNumber(L"last_mat_x", width) && key.ReadNumber(L"last_mat_y", height)) {
        values.last_mat_xu = std::clamp(width, 0, 100'000) * 100;
        values.last_mat_yu = std::clamp(height, 0, 100'000) * 100;
    }
    ReadText(key, L"last_mat_custom", values.last_mat_custom);
}

constexpr std::wstring_view account_suffixes[] = {L"", L"2"};

void ReadAccount(CVX_RegistryKey& key, size_t kind, Values::Account& account)
{
    ReadText(key, Format(L"share_username%s", account_suffixes[kind]), account.user_name);
    if (std::string sealed; key.ReadBytes(Format(L"stoken%s", account_suffixes[kind]), sealed))
        account.password = OpenAccountPassword(sealed, account.user_name).value_or(account.password);
}

// What seals a password makes other bytes of it each time, and these would be written again and again.
bool WriteAccount(CVX_RegistryKey& key, size_t kind, const Values::Account& account)
{
    key.WriteString(Format(L"share_username%s", account_suffixes[kind]), account.user_name);
    if (account.password.empty())
        return false;
    const std::wstring name = Format(L"stoken%s", account_suffixes[kind]);
    std::string sealed;
    if (key.ReadBytes(name, sealed) && OpenAccountPassword(sealed, account.user_name) == account.password)
        return true;
    sealed = SealAccountPassword(account.password, account.user_name);
    return !sealed.empty() && key.WriteBytes(name, sealed);
}

void ReadPasswords(CVX_RegistryKey& key, Values& values)
{
    if (std::string sealed; key.ReadBytes(L"wi_val", sealed))
        values.server_password = OpenServerPassword(sealed).value_or(values.server_password);
    for (size_t kind = 0; kind < values.accounts.size(); kind++)
        ReadAccount(key, kind, values.accounts[kind]);
}

void WritePasswords(CVX_RegistryKey& key, const Values& values)
{
    std::string sealed;
    if (values.server_password.empty())
        RegDeleteValueW(key.key, L"wi_val");
    else if (!key.ReadBytes(L"wi_val", sealed) || OpenServerPassword(sealed) != values.server_password)
        key.WriteBytes(L"wi_val", SealServerPassword(values.server_password));
    for (size_t kind = 0; kind < values.accounts.size(); kind++)
        WriteAccount(key, kind, values.accounts[kind]);
}

void ReadFavoriteFonts(CVX_RegistryKey& key, std::vector<std::wstring>& fonts)
{
    fonts.clear();
    for (int32_t i = 0, count = ReadCount(key, L"favorite_fonts"); i < count; i++) {
        std::wstring font;
        if (ReadText(key, Format(L"favfont%d", i), font))
            fonts.push_back(std::move(font));
    }
}

void ReadLayout(CVX_RegistryKey& key, const std::wstring& prefix, CVX_VornWorkspaceLayout& layout)
{
    ReadText(key, prefix + L"name", layout.name);
    ReadWord(key, prefix + L"matUnits", layout.mat_units, unit_words);
    ReadWord(key, prefix + L"matOrientation", layout.mat_orientation, orientation_words);
    int32_t width = 0, height = 0;
    double old_width = 0, old_height = 0; // inches, from older versions
    if (key.ReadNumber(prefix + L"matWU", width) && key.ReadNumber(prefix + L"matHU", height)) {
        layout.mat_width = width;
        layout.mat_height = height;
    } else if (key.ReadReal(prefix + L"matW", old_width) && key.ReadReal(prefix + L"matH", old_height)) {
        layout.mat_width = static_cast<int32_t>(std::clamp(old_width, 0.0, 100'000.0) * 100);
        layout.mat_height = static_cast<int32_t>(std::clamp(old_height, 0.0, 100'000.0) * 100);
    }
    ReadRect(key, prefix + L"shapes", layout.library_window);
    key.ReadFlag(prefix + L"shapesVisible", layout.library_shown);
    ReadRect(key, prefix + L"main", layout.main_window);
    key.ReadFlag(prefix + L"mainmax", layout.main_maximized);

    for (int32_t i = 0, count = ReadCount(key, prefix + L"propsplits"); i < count; i++) {
        CVX_VornWorkspaceLayout::PanelSection section;
        if (key.ReadNumber(prefix + Format(L"propi%d", i), section.section) &&
            key.ReadNumber(prefix + Format(L"proph%d", i), section.height))
            layout.panel_sections.push_back(section);
    }
}

void WriteLayout(CVX_RegistryKey& key, const std::wstring& prefix, const CVX_VornWorkspaceLayout& layout)
{
    key.WriteString(prefix + L"name", layout.name);
    WriteWord(key, prefix + L"matUnits", layout.mat_units, unit_words);
    WriteWord(key, prefix + L"matOrientation", layout.mat_orientation, orientation_words);
    key.WriteNumber(prefix + L"matWU", layout.mat_width);
    key.WriteNumber(prefix + L"matHU", layout.mat_height);
    WriteRect(key, prefix + L"shapes", layout.library_window);
    key.WriteFlag(prefix + L"shapesVisible", layout.library_shown);
    WriteRect(key, prefix + L"main", layout.main_window);
    key.WriteFlag(prefix + L"mainmax", layout.main_maximized);
    key.WriteNumber(prefix + L"propsplits", static_cast<int32_t>(layout.panel_sections.size()));
    for (size_t i = 0; i < layout.panel_sections.size(); i++) {
        key.WriteNumber(prefix + Format(L"propi%d", i), layout.panel_sections[i].section);
        key.WriteNumber(prefix + Format(L"proph%d", i), layout.panel_sections[i].height);
    }
}

// Other programs find the running one, and where to hand over files, by these.
void WritePaths(CVX_RegistryKey& key)
{
    key.WriteString(L"app_path", GetAppFolder().GetPath());
    key.WriteString(L"import_path", GetImportFolder().GetPath());
}

} // namespace

PreferenceValues::PreferenceValues()
{
    custom_colors.fill(0xFFFFFF);
    const CVX_FilePath vendor = GetSpecialFolderFilePath(L"Tessivane", CSIDL_COMMON_DOCUMENTS);
    library_folder.CombineFolder(L"Library", vendor);
    artwork_folder.CombineFolder(L"Artwork", vendor);
}

CVX_VornPreferences& GetPreferences()
{
    static CVX_VornPreferences preferences;
    return preferences;
}

static constexpr double inch_grid = 6, metric_grid = 10 / 2.54; // inches

void CVX_VornPreferences::SetUsualGrid(MatUnits units)
{
    const bool metric = units != MatUnits::Inches;
    user_grid_hdistance = user_grid_vdistance = metric ? metric_grid : inch_grid;
    user_grid_hsubdivisions = user_grid_vsubdivisions = metric ? 5 : 6;
}

bool CVX_VornPreferences::FitGridToUnits(MatUnits units)
{
    const double usual_elsewhere = units != MatUnits::Inches ? inch_grid : metric_grid;
    if (std::abs(user_grid_hdistance - usual_elsewhere) > 0.001)
        return false;
    SetUsualGrid(units);
    return true;
}

CVX_VornWorkspaceLayout* CVX_VornPreferences::FindWorkspaceLayout(std::wstring_view name)
{
    const auto found = std::ranges::find_if(workspace_layouts,
                                            [&](const auto& layout) { return EqualsIgnoreCase(layout.name, name); });
    return found == workspace_layouts.end() ? nullptr : &*found;
}

bool CVX_VornPreferences::LoadLanguageCode()
{
    CVX_RegistryKey key(RegCreateKeyExW(key_path));
    language_is_chosen = key.key && ReadText(key, L"lang_code", language_code) && !language_code.empty();
    return language_is_chosen;
}

bool CVX_VornPreferences::Load()
{
    CVX_RegistryKey key(RegCreateKeyExW(key_path));
    if (!key.key)
        return false;

    ReadLastMat(key, *this);
    key.ReadFlag(L"first_run", first_run);
    for (const auto& [name, field] : flags)
        key.ReadFlag(name, this->*field);
    for (const auto& [name, field] : numbers)
        key.ReadNumber(name, this->*field);
    for (const auto& [name, field] : reals)
        key.ReadReal(name, this->*field);
    ForEachChoice(*this, [&](auto name, auto& value, StoredWords words) { ReadWord(key, name, value, words); });
    if (std::wstring word; ReadText(key, L"trace_m", word))
        trace_m = 0; // what an unknown word stands for
    ReadWord(key, L"trace_m", trace_m, trace_words);

    key.ReadColor(L"last_fillcolor", last_fillcolor);
    key.ReadColor(L"last_strokecolor", last_strokecolor);
    ReadPackedColor(key, L"export_bg_color", export_bg_color);
    ReadPackedColor(key, L"export_drop_shadow_color", export_drop_shadow_color);
    for (size_t i = 0; i < custom_colors.size(); i++) {
        auto color = static_cast<int32_t>(custom_colors[i]);
        key.ReadNumber(Format(L"custcol_%d", i), color);
        custom_colors[i] = static_cast<uint32_t>(color);
    }

    ReadPasswords(key, *this);
    ReadFavoriteFonts(key, favorite_fonts);
    mat_sizes.Load(key);
    if (load_cutters)
        load_cutters(key);

    ReadRect(key, L"lstwnd_shape_", shapes_window);
    if (shapes_window.IsEmpty())
        shapes_window = {};
    ReadRect(key, L"lstwnd_work_", main_window);
    if (main_window.Width() < 0)
        main_window = {};
    for (int32_t i = 0, count = ReadCount(key, L"total_workspaces"); i < count; i++) {
        int32_t id = 0;
        if (!key.ReadNumber(Format(L"w%d_id", i), id))
            break;
        ReadLayout(key, Format(L"w%d_", i), workspace_layouts.emplace_back());
    }

    std::wstring path, app_path, import_path;
    if (ReadText(key, L"user_library_path", path))
        library_folder.SetPath(path);
    if (ReadText(key, L"user_art_path", path))
        artwork_folder.SetPath(path);
    ReadText(key, L"app_path", app_path);
    ReadText(key, L"import_path", import_path);
    if (IsDifferentPath(CVX_FilePath(app_path), GetAppFolder()) ||
        IsDifferentPath(CVX_FilePath(import_path), GetImportFolder()))
        WritePaths(key);
    return true;
}

bool CVX_VornPreferences::Save()
{
    CVX_RegistryKey key(RegCreateKeyExW(key_path));
    if (!key.key)
        return false;

    key.WriteFlag(L"first_run", first_run);
    key.WriteString(L"lang_code", language_is_chosen ? language_code : L"");
    for (const auto& [name, field] : flags)
        key.WriteFlag(name, this->*field);
    for (const auto& [name, field] : numbers)
        key.WriteNumber(name, this->*field);
    for (const auto& [name, field] : reals)
        key.WriteReal(name, this->*field);
    ForEachChoice(*this, [&](auto name, auto& value, StoredWords words) { WriteWord(key, name, value, words); });
    WriteWord(key, L"trace_m", trace_m, trace_words);
    key.WriteString(L"last_mat_custom", last_mat_custom);

    key.WriteColor(L"last_fillcolor", last_fillcolor);
    key.WriteColor(L"last_strokecolor", last_strokecolor);
    WritePackedColor(key, L"export_bg_color", export_bg_color);
    WritePackedColor(key, L"export_drop_shadow_color", export_drop_shadow_color);
    for (size_t i = 0; i < custom_colors.size(); i++)
        key.WriteNumber(Format(L"custcol_%d", i), static_cast<int32_t>(custom_colors[i]));

    WritePasswords(key, *this);
    key.WriteNumber(L"favorite_fonts", static_cast<int32_t>(favorite_fonts.size()));
    for (size_t i = 0; i < favorite_fonts.size(); i++)
        key.WriteString(Format(L"favfont%d", i), favorite_fonts[i]);
    mat_sizes.Save(key);

    WriteRect(key, L"lstwnd_shape_", shapes_window);
    WriteRect(key, L"lstwnd_work_", main_window);
    key.WriteNumber(L"total_workspaces", static_cast<int32_t>(workspace_layouts.size()));
    for (size_t i = 0; i < workspace_layouts.size(); i++) {
        key.WriteNumber(Format(L"w%d_id", i), static_cast<int32_t>(i));
        WriteLayout(key, Format(L"w%d_", i), workspace_layouts[i]);
    }

    WritePaths(key);
    key.WriteString(L"user_library_path", library_folder.GetPath());
    key.WriteString(L"user_art_path", artwork_folder.GetPath());

    const bool cutters_saved = !save_cutters || save_cutters(key);
    key.Close();
    return key.lastError == 0 && cutters_saved;
}

// ---- Saved sign-ins ----

std::string LoadAccountCredentials(int kind)
{
    CVX_RegistryKey key(RegOpenKeyExW(key_path));
    if (!key.key)
        return {};
    Values::Account& account = GetPreferences().accounts[kind] = {};
    ReadAccount(key, kind, account);
    std::string data;
    if (!account.user_name.empty() && !account.password.empty())
        key.ReadBytes(Format(L"user_ds%s", account_suffixes[kind]), data);
    return data;
}

bool SaveAccountCredentials(int kind, std::wstring_view user_name, std::wstring_view password, std::string_view data)
{
    const Values::Account account{std::wstring(user_name), std::wstring(password)};
    const bool removes = user_name.empty() || password.empty() || data.empty();
    GetPreferences().accounts[kind] = {};
    CVX_RegistryKey key(RegCreateKeyExW(key_path));
    if (!key.key)
        return false;
    const bool written = !removes && WriteAccount(key, kind, account) &&
                         key.WriteBytes(Format(L"user_ds%s", account_suffixes[kind]), std::string(data));
    if (!written) {
        for (const wchar_t* name : {L"user_ds", L"stoken", L"share_username"})
            RegDeleteValueW(key.key, Format(L"%s%s", name, account_suffixes[kind]));
    }
    key.Close();
    if (written && key.lastError == 0)
        GetPreferences().accounts[kind] = account;
    return (written || removes) && key.lastError == 0;
}
