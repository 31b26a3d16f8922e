// The desktop's own dialogs, for files and printers, in the program's font and colors.
#include "platform/drawing/theme.h"
#include "platform/windows/private/gtk_desktop.h"

#include <cstdio>
#include <gtk/gtk.h>

namespace {

// The rules below refer to these names with an at sign in front. StyleDesktopDialogs writes one
// definition for each pair ahead of the rules, so a name that changes here has to change there
// too.
constexpr std::pair<const char*, COLORREF> colors[] = {
    {"ground", theme::Ground},
    {"ink", theme::Text},
    {"quiet_ink", theme::QuietText},
    {"disabled_ink", theme::DisabledText},
    {"field", theme::Field},
    {"disabled_field", theme::DisabledField},
    {"hot_row", theme::HotRow},
    {"header", theme::Header},
    {"face", theme::Face},
    {"hot_face", theme::HotFace},
    {"pressed_face", theme::PressedFace},
    {"disabled_face", theme::DisabledFace},
    {"edge", theme::Edge},
    {"hot_edge", theme::HotEdge},
    {"rule", theme::Line},
    {"accent", theme::Accent},
    {"hot_accent", theme::HotAccent},
    {"pressed_accent", theme::PressedAccent},
    {"focus", theme::Focus},
    {"thumb", theme::ScrollThumb},
    {"menu", theme::Menu},
    {"tip", theme::Tip},
};

// Order and weight matter, as in any style sheet. Of two selectors with equal weight the later
// wins: button.flat stands after button:hover, so a flat button stays without a background under
// the pointer. The disabled rule names the default buttons once more because button:disabled alone
// weighs less than button.default:hover. The short form "background" also clears the images that a
// theme may have put there, which a plain background color would leave on top.
constexpr char rules[] = R"(
* { text-shadow: none; -gtk-icon-shadow: none; outline-width: 0; }
window, .background, box.dialog-vbox, .dialog-action-box, headerbar, actionbar, toolbar, .titlebar, .path-bar, notebook,
notebook > header, notebook > stack, placessidebar list, placessidebar row, infobar, viewport, paned
    { background: @ground; color: @ink; border-color: @edge; box-shadow: none; }
label { color: inherit; }
.dim-label { color: @quiet_ink; opacity: 1; }
entry, spinbutton, textview text, iconview, treeview.view, list, .view
    { background: @field; color: @ink; }
entry, spinbutton, button
    { min-height: 16px; padding: 2px 8px; border: 1px solid @edge; border-radius: 3px; box-shadow: none; }
spinbutton entry, spinbutton button { border: none; background: none; }
entry:disabled, spinbutton:disabled { background: @disabled_field; color: @disabled_ink; }
entry:focus, spinbutton:focus, button:focus { border-color: @focus; box-shadow: none; }
button { background: @face; color: @ink; }
button:hover { background: @hot_face; border-color: @hot_edge; }
button:active, button:checked { background: @pressed_face; }
button.default, button.suggested-action { background: @accent; }
button.default:hover, button.suggested-action:hover { background: @hot_accent; }
button.default:active, button.suggested-action:active { background: @pressed_accent; }
button:disabled, button.default:disabled, button.suggested-action:disabled
    { background: @disabled_face; color: @disabled_ink; }
button.flat, button.titlebutton, placessidebar button { background: none; border-color: transparent; }
treeview.view header button
    { background: @header; color: @quiet_ink; border-width: 0 1px 1px 0; border-radius: 0; font-weight: normal; }
treeview.view:hover, placessidebar row:hover { background: @hot_row; }
treeview.view:selected, iconview:selected, row:selected, placessidebar row:selected, entry selection, selection,
menuitem:hover { background: @accent; color: @ink; }
check, radio { background: @field; color: @ink; border: 1px solid @hot_edge; box-shadow: none; }
check:checked, radio:checked, check:indeterminate { background: @accent; }
notebook tab { min-height: 20px; padding: 2px 10px; color: @quiet_ink; }
notebook tab:checked { color: @ink; box-shadow: inset 0 -2px @hot_accent; }
frame > border, scrolledwindow { border-color: @edge; }
separator { background: @rule; }
scrollbar { background: @field; border-color: @edge; }
scrollbar slider { background: @thumb; }
scale trough, progressbar trough { background: @edge; border-color: @edge; }
scale highlight, progressbar progress { background: @accent; border-color: @accent; }
menu, .menu { background: @menu; color: @ink; border-color: @edge; }
tooltip, tooltip.background { background: @tip; color: @ink; }
)";

} // namespace

// GTK must have been initialized and have a screen, since both the settings and the style provider
// belong to it. One call is enough for the whole process: each further one would add another
// provider.
void StyleDesktopDialogs()
{
    // Changes the settings for this process only, not for the desktop. The dark variant of the
    // theme serves for whatever the rules don't name. The list of properties has to end with a
    // null pointer.
    g_object_set(gtk_settings_get_default(), "gtk-application-prefer-dark-theme", true, "gtk-font-name",
                 "Liberation Sans 8", nullptr);
    std::string sheet;
    for (const auto& [name, color] : colors) {
        // The longest names have 14 characters and make a line of 38, so there is ample room; a
        // name of more than 39 would be cut off.
        char line[64];
        // A COLORREF has red in its lowest byte and blue in its third, the reverse of the order in
        // a style sheet: 0x00332211 becomes #112233.
        std::snprintf(line, sizeof line, "@define-color %s #%02x%02x%02x;\n", name, color & 0xFF, color >> 8 & 0xFF,
                      color >> 16 & 0xFF);
        sheet += line;
    }
    sheet += rules;
    GtkCssProvider* style = gtk_css_provider_new();
    // The length of -1 makes GTK read up to the terminating zero.
    gtk_css_provider_load_from_data(style, sheet.c_str(), -1, nullptr);
    // This priority ranks above the theme and the desktop's settings, so a rule here wins even
    // over a more specific one of the theme. The user's own style sheet still ranks higher.
    gtk_style_context_add_provider_for_screen(gdk_screen_get_default(), GTK_STYLE_PROVIDER(style),
                                              GTK_STYLE_PROVIDER_PRIORITY_APPLICATION);
    // The screen holds a reference of its own, which keeps the provider alive.
    g_object_unref(style);
}
