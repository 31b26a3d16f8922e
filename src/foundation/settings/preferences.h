// The user's settings, and what else the program remembers from one start to the next.
//
// There is one object, which the dialogs and windows that own a setting change in place. Fields that are saved have the
// name of their value in the registry, unless another one stands beside them.
#pragma once

#include "foundation/color.h"
#include "foundation/file_path.h"
#include "foundation/settings/mat_sizes.h"
#include "foundation/settings/recent_entries.h"
#include "foundation/settings/workspace_layout.h"
#include "platform/system/rect.h"

#include <array>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class CVX_RegistryKey;

enum class GripMode : int32_t { Basic, Advanced };                  // handles of the selection
enum class DropperSample : int32_t { StrokeAndFill, Fill, Stroke }; // what the eyedropper takes
enum class CutColor : int32_t { Fill, Stroke };                     // which one sorts objects by colour

// Values that a return to the defaults resets. Lengths are inches where nothing else is said.
struct PreferenceValues {
    PreferenceValues(); // folders

    // ---- The program ----
    bool oxbrim_start2 = true;
    bool check_software_updates = true; // at start
    bool recover_crash = false;
    bool show_hints = true;
    bool shortcut_warn = true; // before a shortcut is added to the library
    bool show_first_calibrate_warning = true;
    bool display_full_settings_path = false;
    bool disable_quicktime = false;
    bool old_font_scan = false;
    bool warn_too_many_fonts = true;
    int32_t tool_submenu_delay = 0;
    std::vector<std::wstring> favorite_fonts; // favfont%d

    // ---- Windows ----
    bool show_toolbar = true;
    bool show_statusbar = true;
    bool show_font_menu_sample = true;
    bool auto_prop_tabs = true;         // the properties panel follows the selection
    CVX_Rect main_window;               // lstwnd_work_; empty before the first end of the program
    bool main_window_maximized = false; // lastwnd_work_max
    CVX_Rect shapes_window;             // lstwnd_shape_
    bool shapes_window_shown = true;    // lstwnd_shape_sh
    int32_t preview_window_x = -1, preview_window_y = -1;
    int32_t current_workspace = 1; // 0 basic, 1 advanced, 100 and above: a saved layout

    // ---- Mat and view ----
    bool remember_last_mat_size = true;
    int32_t last_mat_xu = 1200, last_mat_yu = 1200;             // hundredths of an inch
    int32_t last_material_wu = 12000, last_material_hu = 12000; // thousandths of an inch
    bool last_mat_orientation = false;                          // landscape
    double last_mat_zoom = 1.0;
    MatUnits last_mat_units = MatUnits::Inches;
    std::wstring last_mat_custom; // name of a custom mat size
    bool auto_scale_mat_to_fit_window = true;
    bool keep_mat_visible = true;
    bool show_rulers = true;
    bool show_grid = true;
    bool show_mat_cake_circles = false;
    bool show_guidelines = true;
    bool outlines_only = false;
    int32_t workspace_alpha_fill = 100; // percent
    double user_grid_hdistance = 6.0;
    int32_t user_grid_hsubdivisions = 6;
    double user_grid_vdistance = 6.0; // this one and the next are not saved
    int32_t user_grid_vsubdivisions = 6;

    // ---- Drawing and selecting ----
    GripMode grip_mode = GripMode::Basic;
    DropperSample dropper_sample = DropperSample::StrokeAndFill;
    bool snap_grid = false;
    bool snap_guide = false;
    bool snap_obj = true;   // bounds of objects
    bool snap_objc = true;  // their centres
    bool snap_objl = false; // sub-layers
    bool keep_proportions_by_default = true;
    bool keep_proportions_free_transform = false;
    bool keep_drag_objects_on_mat = false;
    bool scale_stroke = false;
    bool fill_closed_only = true;
    double angle_constrain = 15.0; // degrees
    double nudge_increment = 0.01;
    double arrow_key_increment = 0.1;
    double touch_thresh = 0.0;
    bool auto_simplify = true;
    int32_t auto_simplify_thresh = 10; // hundredths
    int32_t simplify_thresh = 10;
    bool simplify_show_nodes = false;
    double default_shadow_size = 0.05;
    CVX_VornColor last_fillcolor, last_strokecolor;
    std::array<uint32_t, 16> custom_colors; // custcol_%d; red in the low byte
    int32_t last_colorpick_cmode = 2;

    // ---- Tools ----
    bool draw_bez_constrain = false;
    bool draw_shape_constain = false;
    bool crop_selection = false;
    double freehand_smooth = 20.0;
    int32_t brush_shape = 0; // 0 round, 1 square
    double brush_thick = 0.25;
    int32_t erase_shape = 0; // 0 round, 1 square
    double erase_thick = 0.25;
    bool erase_keep_closed = true;
    double stencil_width = 0.1;
    bool stencil_neg = true;
    int32_t shape_star_pts = 5;
    double shape_star_radius = 0.5; // of the outer radius
    int32_t shape_poly_corners = 5;
    double shape_rrect_radius = 0.25;

    // ---- Effects ----
    bool fx_auto_update = false; // the preview follows each change
    int32_t path_offset_type = 2;
    bool path_offset_inset = false;
    double path_offset_inch = 0.1;
    double path_offset_miter = 1.0;
    double linefill_spacing = 0.05;
    double linefill_angle = 0.0;
    int32_t linefill_crosshatch = 0;
    bool linefill_alternate = true;
    bool linefill_original = false;
    double weed_bo = 0.2; // distance of the border from what is weeded
    double fx_wrapper_td = 2.25, fx_wrapper_bd = 1.5, fx_wrapper_sh = 2.25; // diameters at top and bottom, height
    double fx_wrapper_x = 0.0, fx_wrapper_y = 0.0, fx_wrapper_w = 1.0, fx_wrapper_h = 1.0;
    bool fx_wrapper_at = true, fx_wrapper_kp = true;

    // ---- Opening, importing, tracing ----
    bool show_vtel_preview = true;
    bool show_svg_preview = true;
    bool show_svg_preview_outlines = true;
    bool disable_open_preview = false;
    bool import_flat = false;
    bool embed_image_vtel = true;
    int32_t svg_dpi = 0; // 0 72, 1 90, 2 96, 3 100, 4 300 dots per inch
    int32_t trace_m = 0; // 0 monochrome, 1 colour layers, 2 single colour
    int32_t trace_mps = 1;
    bool trace_prompt_continue = false;

    // ---- Exporting and printing ----
    bool always_overwrite = false;
    int32_t export_dpi = 72;
    bool export_selection = false;
    bool export_reg_marks = false;
    bool export_svg_ds = false;
    bool export_crop = false;
    double export_crop_bx = 0.0, export_crop_by = 0.0;
    bool export_bg_transparent = false;
    CVX_VornColor export_bg_color = CVX_VornColor::FromColorRef(0xFFFFFF);
    bool export_drop_shadow = false;
    bool export_drop_shadow_layers = false;
    double export_drop_shadow_x = 0.1, export_drop_shadow_y = 0.1;
    double export_drop_shadow_blur = 5.0;
    double export_drop_shadow_opacity = 0.5;
    CVX_VornColor export_drop_shadow_color;
    bool print_outlines_only = false;

    // ---- Cutting ----
    bool cut_connection_check = false;
    bool cuttiles = false;
    bool cutcolor_j = false; // a job for each colour
    CutColor cutcolor_c = CutColor::Fill;
    bool cutmpreset = false;   // by material preset
    bool cutmpreset_j = false; // a job for each preset
    int32_t cutmpreset_jo = 1;
    bool show_cut_data_sent_window = true;
    bool spooler_remove_after_done = true;
    bool show_preview_cut = true;
    bool show_preview_draw = true;
    bool show_preview_score = true;
    bool show_preview_print = false;
    bool show_preview_print_margins = false;
    bool show_preview_reg_marks = true;
    bool show_preview_nodes = false;
    bool show_preview_pen_colors = true;

    // ---- Accounts and the server of the local network ----
    struct Account {
        std::wstring user_name; // share_username, share_username2
        std::wstring password;  // stoken, stoken2; enciphered there
    };
    std::array<Account, 2> accounts;
    bool server_pass = false; // who connects needs the password
    bool autostart_server = false;
    std::wstring server_password; // wi_val; enciphered there

    // ---- Folders ----
    CVX_FilePath library_folder; // user_library_path
    CVX_FilePath artwork_folder; // user_art_path

    // ---- Not saved: as the user left them since the start ----
    int32_t reference_point = 0; // of position and size: 0 to 8, row by row from the top left
    bool align_to_page = true;   // else to the selection
    int32_t distribute_to = 0;   // 0 page, 1 selection, 2 selection below
    bool show_page_color = false;
    bool show_print_margins = false;
    bool show_reg_marks = false;
    bool erase_inverse = false;
    double spiral_turns = 3.0, spiral_divergence = 1.0, spiral_inner_radius = 0.0;
    bool spiral_clockwise = true;
    int32_t move_mode = 0, rotate_mode = 0, scale_mode = 0; // of the dialogs of these names
    double rotate_angle = 0.0, skew_angle = 0.0;
    bool scale_keep_proportions = true;
};

class CVX_VornPreferences : public PreferenceValues {
public:
    CVX_VornPreferences() = default;
    CVX_VornPreferences(const CVX_VornPreferences&) = delete;
    CVX_VornPreferences& operator=(const CVX_VornPreferences&) = delete;

    void SetDefaults() { static_cast<PreferenceValues&>(*this) = PreferenceValues(); }

    // From and to the registry. Loading changes nothing when it fails; saving fails when anything could not be saved.
    bool Load();
    bool Save();
    bool LoadLanguageCode(); // known before all else

    // The user's cutters lie in the same key. Start-up puts these here, since they belong to a higher layer.
    std::function<void(CVX_RegistryKey&)> load_cutters;
    std::function<bool(CVX_RegistryKey&)> save_cutters;

    void SetUsualGrid(MatUnits units);   // six inches in six parts, ten centimeters in five
    bool FitGridToUnits(MatUnits units); // unless the user has a grid of his own; whether it has changed

    CVX_VornWorkspaceLayout* FindWorkspaceLayout(std::wstring_view name); // letter case doesn't count; null for none

    bool first_run = true;
    int32_t edition_bundle = 0; // as the installer named it: 0 none, 1 to 7. Not saved
    std::wstring language_code; // lang_code: "DE", "ZH-HANT"; "EN" and the empty one are English
    bool language_is_chosen = false; // only then it is saved; otherwise each start takes the desktop's
    CVX_VornRecentEntries recent_projects;
    CVX_VornMatSizeList mat_sizes;
    std::vector<CVX_VornWorkspaceLayout> workspace_layouts;
};

CVX_VornPreferences& GetPreferences();
