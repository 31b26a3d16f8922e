// Real windows, through GTK on X11. Its widgets only frame the pictures that this layer draws; its handlers only queue
// what happened.
#include "platform/drawing/private/drawing_core.h"
#include "platform/drawing/theme.h"
#include "platform/system/clock.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/windows/private/gtk_desktop.h"

#include <X11/Xlib.h>
#include <algorithm>
#include <clocale>
#include <cmath>
#include <csignal>
#include <gdk/gdkx.h>
#include <glib-unix.h>
#include <gtk/gtk.h>
#include <unordered_map>

namespace {

// How long a program waits for its new window to be on the screen before it goes on.
constexpr uint64_t map_patience = 500;
// How long the desktop may take to give a window the place that the program wants.
constexpr guint place_patience = 1000;

// One for each top-level window, held by unique_ptr in windows_. Its address is the data of the
// signal handlers, the server filter and the timer, so it must stay where it is, and Destroy must
// undo all of these before it erases the entry.
struct NativeWindow {
    HWND handle = nullptr;
    NativeStyle style;
    GtkWidget* window = nullptr; // GtkWindow
    GtkWidget* layout = nullptr; // GtkLayout: holds embedded views, and shows the picture
    GtkIMContext* input_method = nullptr;
    // A reference of its own, taken by Present and given back there or in Destroy. Null until the
    // first Present; OnDraw then shows the bare ground.
    cairo_surface_t* picture = nullptr;
    // Oldest wish first. Place adds to it only once the window is on the screen, OnPlaced removes
    // what is answered, and OnNoAnswer gives up the rest.
    std::vector<RECT> asked; // places that the desktop hasn't confirmed yet
    // 0 when no timer runs. It has to be cleared when the timer ends by itself, or the next Place
    // would remove a source that is gone.
    guint asked_timer = 0;
    RECT told; // the last one that it told
    NativeState state = NativeState::Normal;
    // Set by the first Expose, cleared when the window is hidden. Until it is set, Present only
    // keeps the picture and Place records no wish.
    bool on_screen = false; // really, not only asked for
    struct {
        // GDK gives the scale against the start of the gesture, so it is replaced each time, while
        // turn and way come as differences and are summed.
        double scale = 1, turn = 0, way_x = 0, way_y = 0;
    } pinch; // on the touchpad, since it began

    // While a key goes through the input method: the text that it writes.
    bool in_key = false;
    std::wstring key_text;
};

RECT MakeRect(int x, int y, int width, int height)
{
    return {x, y, x + width, y + height};
}

// ---- The desktop's resolution ----

// GTK scales by whole factors, and leaves a resolution of 120 or 192 dots per inch to fonts alone. Here everything
// follows it: one pixel of the layer is so many of GTK's.
double zoom = 1;

// It stays small enough for the buttons at the bottom of the highest windows to lie on the screen; on a very low one
// everything is smaller than usual.
double ReadZoom()
{
    constexpr double lowest_screen = 690, title_bar = 30, steps = 4, fine_steps = 20, least = 0.75;
    // 144 dots per inch give 1.5, to the nearest quarter. A screen that has no resolution set
    // answers -1, which comes out as 0 here and is lifted to 1 by the clamp below.
    const double wished = std::round(gdk_screen_get_resolution(gdk_screen_get_default()) / 96 * steps) / steps;
    GdkDisplay* display = gdk_display_get_default();
    GdkMonitor* primary = gdk_display_get_primary_monitor(display);
    GdkRectangle work{};
    // The desktop needn't name a primary monitor; then the first one counts.
    gdk_monitor_get_workarea(primary ? primary : gdk_display_get_monitor(display, 0), &work);
    // A work area 600 high gives (600 - 30) / 690 = 0.826, rounded down to twentieths: 0.8. The
    // resolution plays no part here, and 0.75 is the least.
    if (work.height < lowest_screen)
        return std::max(std::floor((work.height - title_bar) / lowest_screen * fine_steps) / fine_steps, least);
    // Rounded down, so that 690 pixels of the layer still fit in the height. With 1080 the largest
    // is 1.5: a wish for 2 becomes 1.5, one for 1.25 stays.
    const double largest = std::floor(work.height / lowest_screen * steps) / steps;
    return std::clamp(std::min(wished, largest), 1.0, 4.0);
}

int ToGtk(int length)
{
    // At a zoom of 1 or more a length comes back from FromGtk as it was: 3 at 1.5 becomes 5, and 5
    // / 1.5 rounds to 3. OnPlaced relies on this when it looks for a reported place among the
    // wishes.
    return static_cast<int>(std::lround(length * zoom));
}

RECT FromGtk(int x, int y, int width, int height)
{
    // Width and height are converted as lengths, not by way of the right and bottom edges, so a
    // window's size doesn't change by a pixel with its position.
    const auto back = [](int length) { return static_cast<int>(std::lround(length / zoom)); };
    return MakeRect(back(x), back(y), back(width), back(height));
}

POINT FromGtk(double x, double y)
{
    // A point belongs to the pixel that it lies in, so it is rounded down, also left of and above
    // the origin. At a zoom of 1.5, 4 is in pixel 2 (2.67), where rounding to the nearest would
    // give 3.
    return {static_cast<int>(std::floor(x / zoom)), static_cast<int>(std::floor(y / zoom))};
}

// One pixel of the picture for one of the screen.
void PaintPicture(cairo_t* cairo, cairo_surface_t* picture)
{
    cairo_save(cairo);
    cairo_scale(cairo, zoom, zoom);
    cairo_set_source_surface(cairo, picture, 0, 0);
    // Without blending of neighbours, so edges and text stay sharp. The filter belongs to the
    // source pattern, so it must be set after the source.
    cairo_pattern_set_filter(cairo_get_source(cairo), CAIRO_FILTER_NEAREST);
    cairo_paint(cairo);
    cairo_restore(cairo);
}

// ---- Keys ----

UINT NamedKey(guint symbol)
{
    // Gives 0 for a symbol without a key here. Capital letters are accepted too, but signs written
    // with Shift mostly aren't, which is why FindKey looks for the key's other symbols.
    switch (symbol) {
    case GDK_KEY_BackSpace: return VK_BACK;
    case GDK_KEY_Tab:
    case GDK_KEY_KP_Tab:
    // X reports Tab with Shift held as this symbol of its own.
    case GDK_KEY_ISO_Left_Tab: return VK_TAB;
    case GDK_KEY_Return:
    case GDK_KEY_KP_Enter: return VK_RETURN;
    case GDK_KEY_Shift_L:
    case GDK_KEY_Shift_R: return VK_SHIFT;
    case GDK_KEY_Control_L:
    case GDK_KEY_Control_R: return VK_CONTROL;
    case GDK_KEY_Alt_L:
    case GDK_KEY_Alt_R:
    case GDK_KEY_Meta_L:
    case GDK_KEY_Meta_R: return VK_MENU;
    case GDK_KEY_Pause: return VK_PAUSE;
    case GDK_KEY_Caps_Lock: return VK_CAPITAL;
    case GDK_KEY_Escape: return VK_ESCAPE;
    case GDK_KEY_space:
    case GDK_KEY_KP_Space: return VK_SPACE;
    case GDK_KEY_Page_Up:
    case GDK_KEY_KP_Page_Up: return VK_PRIOR;
    case GDK_KEY_Page_Down:
    case GDK_KEY_KP_Page_Down: return VK_NEXT;
    case GDK_KEY_End:
    case GDK_KEY_KP_End: return VK_END;
    case GDK_KEY_Home:
    case GDK_KEY_KP_Home: return VK_HOME;
    case GDK_KEY_Left:
    case GDK_KEY_KP_Left: return VK_LEFT;
    case GDK_KEY_Up:
    case GDK_KEY_KP_Up: return VK_UP;
    case GDK_KEY_Right:
    case GDK_KEY_KP_Right: return VK_RIGHT;
    case GDK_KEY_Down:
    case GDK_KEY_KP_Down: return VK_DOWN;
    case GDK_KEY_Execute: return VK_EXECUTE;
    case GDK_KEY_Insert:
    case GDK_KEY_KP_Insert: return VK_INSERT;
    case GDK_KEY_Delete:
    case GDK_KEY_KP_Delete: return VK_DELETE;
    case GDK_KEY_Menu: return VK_APPS;
    case GDK_KEY_KP_Multiply: return VK_MULTIPLY;
    case GDK_KEY_KP_Add: return VK_ADD;
    case GDK_KEY_KP_Subtract: return VK_SUBTRACT;
    case GDK_KEY_KP_Decimal: return VK_DECIMAL;
    case GDK_KEY_KP_Divide: return VK_DIVIDE;
    // Layouts differ in which of the two signs is written without Shift; both stand for the same
    // key.
    case GDK_KEY_plus:
    case GDK_KEY_equal: return VK_OEM_PLUS;
    case GDK_KEY_minus: return VK_OEM_MINUS;
    case GDK_KEY_comma: return VK_OEM_COMMA;
    case GDK_KEY_period: return VK_OEM_PERIOD;
    default: break;
    }
    // The keypad gives digits while Num Lock is on; otherwise it gives the keypad symbols for
    // Home, Left and so on, handled above.
    if (symbol >= GDK_KEY_KP_0 && symbol <= GDK_KEY_KP_9)
        return VK_NUMPAD0 + symbol - GDK_KEY_KP_0;
    if (symbol >= GDK_KEY_F1 && symbol <= GDK_KEY_F12)
        return VK_F1 + symbol - GDK_KEY_F1;
    // Symbols below 128 are ASCII, and letter and digit keys have the codes of the capital letters
    // and digits: c (0x63) becomes 0x43. The limit is tested before the cast, which would cut
    // 0x0141 down to 0x41 and take it for A.
    if (symbol < 128 && g_ascii_isalnum(static_cast<char>(symbol)))
        return static_cast<UINT>(g_ascii_toupper(static_cast<char>(symbol)));
    return 0;
}

// The key, whatever its shifted sign is. On keyboards without Latin letters, their place on the others counts, so that
// Ctrl+C works there too.
UINT FindKey(const GdkEventKey& event)
{
    // Without Shift the symbol itself is enough. With it, the sign may belong to another key's
    // name or to none, so the search below goes through whatever the physical key can write:
    // Shift+1 on a US keyboard comes as an exclamation mark, and the search finds 1.
    if (const UINT key = NamedKey(gdk_keyval_to_lower(event.keyval)); key && !(event.state & GDK_SHIFT_MASK))
        return key;
    GdkKeymap* keymap = gdk_keymap_get_for_display(gdk_display_get_default());
    GdkKeymapKey* places = nullptr;
    guint* symbols = nullptr;
    int count = 0;
    gdk_keymap_get_entries_for_keycode(keymap, event.hardware_keycode, &places, &symbols, &count);
    UINT found = 0;
    // First the active layout, then the others. With a Cyrillic layout active and a Latin one
    // installed, the first round finds no name for the key, and the second finds the c in the
    // Latin layout.
    for (const bool own_group : {true, false}) {
        for (int i = 0; i < count && !found; ++i) {
            if ((places[i].group == event.group) == own_group)
                found = NamedKey(gdk_keyval_to_lower(symbols[i]));
        }
    }
    // Both arrays are the caller's to free. When the keymap knows nothing of the key they stay
    // null, which g_free accepts, and the count of 0 skips the loops.
    g_free(places);
    g_free(symbols);
    if (!found)
        found = NamedKey(gdk_keyval_to_lower(event.keyval));
    // A key that writes some character still gets a code, VK_OEM_OTHER, though it has no name
    // here. One that writes none gets 0, and OnKey reports it even so.
    return found ? found : gdk_keyval_to_unicode(event.keyval) ? UINT{VK_OEM_OTHER} : 0;
}

UINT GetModifiers(guint state)
{
    // X gives the state from just before the event: the press of Ctrl itself comes without
    // MOD_CONTROL, its release with it.
    return (state & GDK_SHIFT_MASK ? UINT{MOD_SHIFT} : 0) | (state & GDK_CONTROL_MASK ? UINT{MOD_CONTROL} : 0) |
           (state & GDK_MOD1_MASK ? UINT{MOD_ALT} : 0);
}

// Keys that write a control character, which input methods leave alone.
std::wstring GetControlText(UINT key, UINT modifiers)
{
    // The codes of these four keys are also the control characters that they write, 13, 8, 9 and
    // 27, so the key can be turned into text as it is. With Ctrl or Alt they write nothing.
    const bool writes = key == VK_RETURN || key == VK_BACK || key == VK_TAB || key == VK_ESCAPE;
    return writes && !(modifiers & (MOD_CONTROL | MOD_ALT)) ? std::wstring(1, static_cast<wchar_t>(key)) : L"";
}

// ---- What the desktop reports ----

InputEvent MakeEvent(InputEvent::Kind kind, const NativeWindow& native, const GdkEvent* event)
{
    InputEvent result{.kind = kind, .window = native.handle};
    double x = 0, y = 0;
    GdkModifierType state{};
    // Events without a position leave the point at 0, 0, and those without a state leave no
    // modifiers. Without a time GDK gives 0, which stands for now.
    if (gdk_event_get_root_coords(event, &x, &y))
        result.point = FromGtk(x, y);
    if (gdk_event_get_state(event, &state))
        result.modifiers = GetModifiers(state);
    result.time = ServerTimeToClock(gdk_event_get_time(event));
    return result;
}

void OnScroll(const NativeWindow& native, GdkEvent* event)
{
    InputEvent result = MakeEvent(InputEvent::Kind::Wheel, native, event);
    const GdkEventScroll& scroll = event->scroll;
    switch (scroll.direction) {
    case GDK_SCROLL_UP: result.turn = WHEEL_DELTA; break;
    case GDK_SCROLL_DOWN: result.turn = -WHEEL_DELTA; break;
    case GDK_SCROLL_LEFT: result.turn_sideways = -WHEEL_DELTA; break;
    case GDK_SCROLL_RIGHT: result.turn_sideways = WHEEL_DELTA; break;
    case GDK_SCROLL_SMOOTH:
        // GDK counts downwards as positive, the wheel upwards, hence the minus. Half a notch up is
        // a delta_y of -0.5 and becomes a turn of 60.
        result.turn = static_cast<int>(std::lround(-scroll.delta_y * WHEEL_DELTA));
        result.turn_sideways = static_cast<int>(std::lround(scroll.delta_x * WHEEL_DELTA));
        break;
    }
    // Movements under half a unit round to nothing, and GDK also sends an event without movement
    // when the fingers leave the touchpad. Neither is worth an event.
    if (result.turn || result.turn_sideways)
        QueueInput(std::move(result));
}

void OnTouch(const NativeWindow& native, const GdkEvent* event)
{
    InputEvent result = MakeEvent(InputEvent::Kind::Touch, native, event);
    result.phase = event->type == GDK_TOUCH_BEGIN    ? TouchPhase::Begin
                   : event->type == GDK_TOUCH_UPDATE ? TouchPhase::Move
                   : event->type == GDK_TOUCH_END    ? TouchPhase::End
                                                     : TouchPhase::Cancel;
    // Only tells one finger from another while it touches; the pointer is never followed.
    result.finger = reinterpret_cast<uintptr_t>(event->touch.sequence);
    // Takes the keys back from an embedded view that had them, as a mouse button does in OnEvent.
    if (result.phase == TouchPhase::Begin)
        gtk_widget_grab_focus(native.layout);
    QueueInput(std::move(result));
}

// The touchpad tells how far the fingers have turned and moved since the last event, and leaves the pointer where it
// is.
void OnPinch(NativeWindow& native, const GdkEvent* event)
{
    const GdkEventTouchpadPinch& pinch = event->touchpad_pinch;
    InputEvent result = MakeEvent(InputEvent::Kind::Pinch, native, event);
    result.phase = pinch.phase == GDK_TOUCHPAD_GESTURE_PHASE_BEGIN    ? TouchPhase::Begin
                   : pinch.phase == GDK_TOUCHPAD_GESTURE_PHASE_UPDATE ? TouchPhase::Move
                   : pinch.phase == GDK_TOUCHPAD_GESTURE_PHASE_END    ? TouchPhase::End
                                                                      : TouchPhase::Cancel;
    // Starts again from scale 1 with no turn and no way, so nothing of the last gesture is carried
    // over.
    if (result.phase == TouchPhase::Begin)
        native.pinch = {};
    native.pinch.turn += pinch.angle_delta;
    native.pinch.way_x += pinch.dx;
    native.pinch.way_y += pinch.dy;
    // At the end or a cancellation the last scale of the gesture holds, not what that event says.
    // The comparison needs Begin and Move to come before End and Cancel in TouchPhase.
    if (result.phase <= TouchPhase::Move)
        native.pinch.scale = pinch.scale;
    result.pinch.scale = native.pinch.scale;
    result.pinch.turn = native.pinch.turn;
    // The sum is converted, not each step. At a zoom of 1, three steps of 0.4 make a way of 1;
    // rounded down one by one they would make none. The pointer itself doesn't move, so the way is
    // added to its place.
    const POINT way = FromGtk(native.pinch.way_x, native.pinch.way_y);
    result.point = {result.point.x + way.x, result.point.y + way.y};
    QueueInput(std::move(result));
}

void OnKey(NativeWindow& native, GdkEvent* event)
{
    const bool down = event->type == GDK_KEY_PRESS;
    // The input method answers within the filter call: OnCommit sees in_key and puts the text into
    // key_text instead of queueing it. So a key and its text travel in one KeyDown. With a dead
    // accent and then e, the first press is taken without text and dropped here; the second is
    // reported as the key E with the finished letter.
    native.key_text.clear();
    native.in_key = true;
    const bool taken = gtk_im_context_filter_keypress(native.input_method, &event->key);
    native.in_key = false;
    if (down && taken && native.key_text.empty())
        return; // a part of a sequence
    InputEvent result = MakeEvent(down ? InputEvent::Kind::KeyDown : InputEvent::Kind::KeyUp, native, event);
    result.key = FindKey(event->key);
    // Return, Backspace, Tab and Escape normally come back from the input method without text, so
    // their character is added here.
    if (down)
        result.text = native.key_text.empty() ? GetControlText(result.key, result.modifiers) : native.key_text;
    QueueInput(std::move(result));
}

void OnPlaced(NativeWindow& native)
{
    GdkWindow* window = gtk_widget_get_window(native.window);
    int x = 0, y = 0;
    // The origin is that of the content, without the frame of the window manager, and so matches
    // the places that Create and Place are given.
    gdk_window_get_origin(window, &x, &y);
    const RECT place = FromGtk(x, y, gdk_window_get_width(window), gdk_window_get_height(window));
    // Until the newest wish is met, what the desktop tells of older places is no news.
    const auto asked = std::find(native.asked.begin(), native.asked.end(), place);
    if (asked == native.asked.end()) {
        // The desktop may repeat its last place before it gets to the new wish. Taken as news, it
        // would send the program back to where it was.
        if (!native.asked.empty() && place == native.told)
            return;
        native.asked.clear();
    } else {
        native.asked.erase(native.asked.begin(), asked + 1);
    }
    native.told = place;
    if (!native.asked.empty())
        return;
    InputEvent result{.kind = InputEvent::Kind::Placed, .window = native.handle};
    result.place = place;
    result.state = native.state;
    QueueInput(std::move(result));
}

// A desktop that refuses a place may have nothing new to tell: then the old one holds.
gboolean OnNoAnswer(gpointer data)
{
    NativeWindow& native = *static_cast<NativeWindow*>(data);
    // The source ends with the return below, so its number is forgotten first.
    native.asked_timer = 0;
    if (!native.asked.empty() && native.on_screen) {
        // With the wishes gone, OnPlaced takes the present place for news and tells the program
        // where its window really is.
        native.asked.clear();
        OnPlaced(native);
    }
    return G_SOURCE_REMOVE;
}

void OnState(NativeWindow& native, const GdkEventWindowState& event)
{
    // A minimized window can still carry the maximized bit, so minimized is tested first. This is
    // where the state changes; SetState merely asks for it.
    native.state = event.new_window_state & GDK_WINDOW_STATE_ICONIFIED   ? NativeState::Minimized
                   : event.new_window_state & GDK_WINDOW_STATE_MAXIMIZED ? NativeState::Maximized
                                                                         : NativeState::Normal;
    // Other changes of state, such as the focus, say nothing about the place. OnPlaced copies
    // native.state into its event, so the state has to be set before.
    if (event.changed_mask & (GDK_WINDOW_STATE_ICONIFIED | GDK_WINDOW_STATE_MAXIMIZED))
        OnPlaced(native);
}

// Embedded views have their own keys.
bool IsTypingElsewhere(const NativeWindow& native)
{
    // No focus at all counts as the layer's own, so keys aren't lost before anything has been
    // clicked.
    const GtkWidget* focus = gtk_window_get_focus(GTK_WINDOW(native.window));
    return focus && focus != native.layout;
}

gboolean OnEvent(GtkWidget*, GdkEvent* event, gpointer data)
{
    // Connected to both the layout and the window. Returning true ends GTK's handling, so what the
    // layout has queued isn't passed up and queued again by the window; false lets GTK do its own
    // part as well.
    NativeWindow& native = *static_cast<NativeWindow*>(data);
    switch (event->type) {
    case GDK_MOTION_NOTIFY: QueueInput(MakeEvent(InputEvent::Kind::MouseMove, native, event)); return true;
    case GDK_BUTTON_PRESS:
    case GDK_BUTTON_RELEASE: {
        const bool down = event->type == GDK_BUTTON_PRESS;
        InputEvent result = MakeEvent(down ? InputEvent::Kind::MouseDown : InputEvent::Kind::MouseUp, native, event);
        result.button = static_cast<int>(event->button.button);
        gdk_window_set_event_compression(event->button.window, !down); // a drawn line needs every move
        // A click on the layer's own picture takes the keys back from an embedded view.
        if (down)
            gtk_widget_grab_focus(native.layout);
        // Further buttons, such as those at the side of a mouse, are swallowed here and never
        // reach the program.
        if (result.button <= 3)
            QueueInput(std::move(result));
        return true;
    }
    // GDK sends these in addition to the ordinary press, which has been queued already. Counting
    // them too would report one press twice.
    case GDK_2BUTTON_PRESS:
    case GDK_3BUTTON_PRESS: return true;
    case GDK_SCROLL: OnScroll(native, event); return true;
    case GDK_TOUCH_BEGIN:
    case GDK_TOUCH_UPDATE:
    case GDK_TOUCH_END:
    case GDK_TOUCH_CANCEL: OnTouch(native, event); return true;
    case GDK_TOUCHPAD_PINCH: OnPinch(native, event); return true;
    case GDK_LEAVE_NOTIFY:
        // Grabs also cause crossings, and so does moving into a child window. In neither case has
        // the pointer really left.
        if (event->crossing.mode == GDK_CROSSING_NORMAL && event->crossing.detail != GDK_NOTIFY_INFERIOR)
            QueueInput(MakeEvent(InputEvent::Kind::MouseLeave, native, event));
        return false;
    case GDK_KEY_PRESS:
        if (event->key.state & GDK_MOD4_MASK) // Super: the key is the desktop's
            return true;
        [[fallthrough]];
    case GDK_KEY_RELEASE:
        // False lets GTK hand the key on to the embedded view that has the focus, and the layer's
        // input method doesn't see it.
        if (IsTypingElsewhere(native))
            return false;
        OnKey(native, event);
        return true;
    case GDK_FOCUS_CHANGE: {
        const bool in = event->focus_change.in;
        in ? gtk_im_context_focus_in(native.input_method) : gtk_im_context_focus_out(native.input_method);
        QueueInput({.kind = in ? InputEvent::Kind::Activated : InputEvent::Kind::Deactivated, .window = native.handle});
        return false;
    }
    // True keeps GTK from destroying the window itself. Whether it closes is up to whoever handles
    // the queued event; the widget goes in Destroy.
    case GDK_DELETE: QueueInput({.kind = InputEvent::Kind::Close, .window = native.handle}); return true;
    case GDK_CONFIGURE: OnPlaced(native); return false;
    case GDK_WINDOW_STATE: OnState(native, event->window_state); return false;
    default: return false;
    }
}

// A window manager first puts its frame round a new window. The first exposure says that both are there, which GTK
// doesn't tell.
GdkFilterReturn OnServerEvent(GdkXEvent* event, GdkEvent*, gpointer data)
{
    // The filter sees the raw X event before GDK does. It only takes note, and lets the event
    // continue so that GDK still draws.
    if (static_cast<XEvent*>(event)->type == Expose)
        static_cast<NativeWindow*>(data)->on_screen = true;
    return GDK_FILTER_CONTINUE;
}

// The picture may still have the size from before; the rest shows the ground until the window has drawn itself.
gboolean OnDraw(GtkWidget*, cairo_t* cairo, gpointer data)
{
    const NativeWindow& native = *static_cast<NativeWindow*>(data);
    // The ground fills the whole area first, so strips that a smaller, older picture doesn't cover
    // are painted too.
    SetSource(cairo, theme::Ground);
    cairo_paint(cairo);
    if (native.picture)
        PaintPicture(cairo, native.picture);
    return false; // embedded views draw themselves after it
}

// By this much a window has grown before the program draws it: the server fills it, with black unless it is told.
void SetServerGround(GdkWindow* window)
{
    // The lowest byte of the colour serves for red, green and blue alike, so the ground has to be
    // a gray.
    constexpr double gray = (theme::Ground & 0xFF) / 255.0;
    const GdkRGBA ground{gray, gray, gray, 1};
    G_GNUC_BEGIN_IGNORE_DEPRECATIONS
    gdk_window_set_background_rgba(window, &ground); // only so does it outlast a menu over the window
    G_GNUC_END_IGNORE_DEPRECATIONS
}

void OnCommit(GtkIMContext*, const char* text, gpointer data)
{
    NativeWindow& native = *static_cast<NativeWindow*>(data);
    if (native.in_key) {
        native.key_text += FromUtf8(text);
        return;
    }
    // Text that comes outside a key press, for example when a candidate is chosen with the mouse,
    // has no KeyDown to travel in and is queued by itself.
    InputEvent event{.kind = InputEvent::Kind::Text, .window = native.handle};
    event.text = FromUtf8(text);
    QueueInput(std::move(event));
}

void OnComposition(GtkIMContext* context, gpointer data)
{
    const NativeWindow& native = *static_cast<const NativeWindow*>(data);
    char* text = nullptr;
    int caret = 0;
    // The caret is counted in characters, not in bytes of UTF-8. An empty text is queued as well,
    // since that is how the end of a composition shows. The string is ours to free.
    gtk_im_context_get_preedit_string(context, &text, nullptr, &caret);
    InputEvent result{.kind = InputEvent::Kind::Composition, .window = native.handle};
    result.text = FromUtf8(text);
    result.key = static_cast<UINT>(caret);
    QueueInput(std::move(result));
    g_free(text);
}

void OnScale(GtkWidget*, GParamSpec*, gpointer data)
{
    QueueInput({.kind = InputEvent::Kind::ScaleChanged, .window = static_cast<NativeWindow*>(data)->handle});
}

void OnMonitors(GdkDisplay*, GdkMonitor*, gpointer)
{
    // No window is named, as the change concerns all of them.
    QueueInput({.kind = InputEvent::Kind::MonitorsChanged});
}

gboolean OnTerminate(gpointer)
{
    // GLib calls this from the main loop, not inside the signal handler, so it may allocate and
    // queue. The watch stays in place: a second signal is reported too, and the destructor can
    // still remove it.
    QueueInput({.kind = InputEvent::Kind::EndOfSession});
    return G_SOURCE_CONTINUE;
}

// Called by whatever spoke to the display and got no answer. The process ends when it returns.
int OnDisplayLost(Display*)
{
    // Queueing would be of no use, since the loop won't run again. On other threads nothing is
    // done before Xlib ends the process.
    if (IsUserInterfaceThread())
        EndSession();
    return 0;
}

void OnDrop(GtkWidget* layout, GdkDragContext*, int x, int y, GtkSelectionData* selection, guint, guint, gpointer data)
{
    InputEvent event{.kind = InputEvent::Kind::FilesDropped, .window = static_cast<NativeWindow*>(data)->handle};
    int left = 0, top = 0;
    // The drop position is relative to the layout; adding the layout's origin makes it one on the
    // screen, still in GTK's units.
    gdk_window_get_origin(gtk_widget_get_window(layout), &left, &top);
    event.point = FromGtk(left + x, top + y);
    event.files = GetFilePaths(selection);
    // A drag that brings no usable file paths is dropped without a word to the program.
    if (!event.files.empty())
        QueueInput(std::move(event));
}

const char* GetCursorName(SystemCursor shape)
{
    switch (shape) {
    case IDC_IBEAM: return "text";
    case IDC_WAIT: return "wait";
    case IDC_APPSTARTING: return "progress";
    case IDC_CROSS: return "crosshair";
    case IDC_HAND: return "pointer";
    case IDC_HELP: return "help";
    case IDC_NO: return "not-allowed";
    case IDC_SIZEALL: return "move";
    case IDC_SIZENS: return "ns-resize";
    case IDC_SIZEWE: return "ew-resize";
    case IDC_SIZENWSE: return "nwse-resize";
    case IDC_SIZENESW: return "nesw-resize";
    default: return "default";
    }
}

// ---- The back end ----

class GtkBackend : public GtkDesktop {
public:
    GtkBackend() : display_(gdk_display_get_default())
    {
        for (const char* signal : {"monitor-added", "monitor-removed"})
            g_signal_connect(display_, signal, G_CALLBACK(OnMonitors), nullptr);
        for (const int signal : {SIGTERM, SIGHUP, SIGINT})
            end_watches_.push_back(g_unix_signal_add(signal, OnTerminate, nullptr));
        XSetIOErrorHandler(OnDisplayLost);
        // Null belongs to no window, so this is the scale of the primary monitor. The class is
        // named because the object is still being built and the call must not depend on a later
        // override.
        drawing::screen_scale = GtkBackend::GetScale(nullptr);
    }
    ~GtkBackend() override
    {
        for (const guint watch : end_watches_)
            g_source_remove(watch);
        g_signal_handlers_disconnect_by_func(display_, reinterpret_cast<gpointer>(OnMonitors), nullptr);
        // Destroy erases the entry that it is given, so the first one is taken afresh each time;
        // an iterator kept over the call would be invalid.
        while (!windows_.empty())
            GtkBackend::Destroy(windows_.begin()->first);
    }

    void Create(HWND handle, const NativeStyle& style, const RECT& place, HWND owner) override;
    void Destroy(HWND handle) override;
    void Show(HWND handle, bool shown, bool activate) override;
    void Place(HWND handle, const RECT& place) override;
    void SetSmallestSize(HWND handle, SIZE size) override;
    void SetState(HWND handle, NativeState state) override;
    void SetTitle(HWND handle, const std::wstring& title, HICON icon) override;
    void Raise(HWND handle, bool activate) override;
    double GetScale(HWND handle) override;
    void Present(HWND handle, cairo_surface_t* picture, const RECT& part) override;

    void SetCursor(HWND handle, HCURSOR cursor) override;
    void Grab(HWND handle) override;
    POINT GetPointer() override;
    bool IsKeyHeld(UINT key) override;
    void SetTextInputArea(HWND handle, const RECT& area) override;
    void Beep() override { gdk_display_beep(display_); }

    std::vector<MONITORINFO> GetMonitors() override;

    GtkWidget* GetNativeWindow(HWND handle) override
    {
        NativeWindow* native = Find(handle);
        return native ? native->window : nullptr;
    }
    GtkWidget* GetNativeLayout(HWND handle) override
    {
        NativeWindow* native = Find(handle);
        return native ? native->layout : nullptr;
    }

private:
    NativeWindow* Find(HWND handle)
    {
        // Null for a handle without a window here, null handles included. Most methods then do
        // nothing, GetScale falls back to a monitor, and Grab lets go.
        const auto found = windows_.find(handle);
        return found == windows_.end() ? nullptr : found->second.get();
    }
    void Resize(NativeWindow& native, const RECT& place);
    RECT KeepTitleBarInReach(const NativeWindow& native, RECT place);

    GdkDisplay* display_;
    std::vector<guint> end_watches_;
    std::unordered_map<HWND, std::unique_ptr<NativeWindow>> windows_;
};

void GtkBackend::Create(HWND handle, const NativeStyle& style, const RECT& place, HWND owner)
{
    auto made = std::make_unique<NativeWindow>();
    NativeWindow& native = *made;
    native.handle = handle;
    native.style = style;
    native.window = gtk_window_new(style.menu ? GTK_WINDOW_POPUP : GTK_WINDOW_TOPLEVEL);
    native.layout = gtk_layout_new(nullptr, nullptr);
    GtkWindow* window = GTK_WINDOW(native.window);
    // Keeps GTK from painting the theme's background, so that OnDraw alone decides what lies under
    // the embedded views.
    gtk_widget_set_app_paintable(native.window, true);
    gtk_widget_set_app_paintable(native.layout, true);
    // A layout can't have the focus by default, and the grabs of focus in OnEvent and OnTouch
    // would do nothing.
    gtk_widget_set_can_focus(native.layout, true);
    gtk_container_add(GTK_CONTAINER(native.window), native.layout);
    for (GtkWidget* widget : {native.window, native.layout})
        gtk_widget_add_events(widget, GDK_POINTER_MOTION_MASK | GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK |
                                          GDK_SCROLL_MASK | GDK_SMOOTH_SCROLL_MASK | GDK_LEAVE_NOTIFY_MASK |
                                          GDK_KEY_PRESS_MASK | GDK_KEY_RELEASE_MASK | GDK_FOCUS_CHANGE_MASK |
                                          GDK_STRUCTURE_MASK | GDK_TOUCH_MASK | GDK_TOUCHPAD_GESTURE_MASK);

    gtk_window_set_decorated(window, style.caption);
    gtk_window_set_deletable(window, style.closable);
    gtk_window_set_resizable(window, style.resizable);
    gtk_window_set_keep_above(window, style.topmost);
    gtk_window_set_gravity(window, GDK_GRAVITY_STATIC); // places are those of the content, without the title bar
    gtk_window_set_skip_taskbar_hint(window, style.tool);
    gtk_window_set_type_hint(window, style.menu   ? GDK_WINDOW_TYPE_HINT_POPUP_MENU
                                     : style.tool ? GDK_WINDOW_TYPE_HINT_UTILITY
                                     : owner      ? GDK_WINDOW_TYPE_HINT_DIALOG
                                                  : GDK_WINDOW_TYPE_HINT_NORMAL);
    if (GtkWidget* parent = GetNativeWindow(owner))
        gtk_window_set_transient_for(window, GTK_WINDOW(parent));

    // The address stays valid when the unique_ptr moves into windows_ at the end: the pointer
    // moves, not the object.
    g_signal_connect(native.layout, "draw", G_CALLBACK(OnDraw), &native);
    g_signal_connect(native.layout, "event", G_CALLBACK(OnEvent), &native);
    g_signal_connect(native.window, "event", G_CALLBACK(OnEvent), &native);
    g_signal_connect(native.window, "notify::scale-factor", G_CALLBACK(OnScale), &native);
    gtk_drag_dest_set(native.layout, GTK_DEST_DEFAULT_ALL, nullptr, 0, GDK_ACTION_COPY);
    gtk_drag_dest_add_uri_targets(native.layout);
    g_signal_connect(native.layout, "drag-data-received", G_CALLBACK(OnDrop), &native);

    // Size and place are set before the window exists on the server, so it is made there and
    // doesn't jump.
    Resize(native, KeepTitleBarInReach(native, place));
    gtk_widget_show(native.layout);
    // Makes the window on the server without showing it. The modal hint, the filter, the ground
    // and the input method below all need it, and Show can come much later.
    gtk_widget_realize(native.window);
    gdk_window_set_modal_hint(gtk_widget_get_window(native.window), style.modal); // the layer keeps input away itself

    gdk_window_add_filter(gtk_widget_get_window(native.window), OnServerEvent, &native);
    SetServerGround(gtk_widget_get_window(native.window));

    native.input_method = gtk_im_multicontext_new();
    gtk_im_context_set_client_window(native.input_method, gtk_widget_get_window(native.window));
    g_signal_connect(native.input_method, "commit", G_CALLBACK(OnCommit), &native);
    g_signal_connect(native.input_method, "preedit-changed", G_CALLBACK(OnComposition), &native);
    windows_[handle] = std::move(made);
}

void GtkBackend::Destroy(HWND handle)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    // First the handlers go: destroying the widget causes events, and those would still find this
    // NativeWindow and queue input for a window that is going away.
    g_signal_handlers_disconnect_by_data(native->window, native);
    g_signal_handlers_disconnect_by_data(native->layout, native);
    g_signal_handlers_disconnect_by_data(native->input_method, native);
    if (native->asked_timer)
        g_source_remove(native->asked_timer);
    // Needs the window on the server, so it comes before the widget is destroyed.
    gdk_window_remove_filter(gtk_widget_get_window(native->window), OnServerEvent, native);
    gtk_widget_destroy(native->window);
    g_object_unref(native->input_method);
    if (native->picture)
        cairo_surface_destroy(native->picture);
    // Frees the NativeWindow; nothing may use native after this.
    windows_.erase(handle);
    gdk_display_flush(display_);
}

void GtkBackend::Show(HWND handle, bool shown, bool activate)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    if (!shown) {
        gtk_widget_hide(native->window);
        // The next showing has to wait for an Expose of its own.
        native->on_screen = false;
        gdk_display_flush(display_);
        return;
    }
    if (!gtk_widget_get_visible(native->window)) {
        Resize(*native, KeepTitleBarInReach(*native, GetWindowRect(handle))); // window managers forget hidden windows
        gtk_window_set_focus_on_map(GTK_WINDOW(native->window), activate);
        gtk_widget_show(native->window);
        // What a busy program draws right afterwards must find the window on the screen.
        const uint64_t start = GetTickCount64();
        // Runs GTK's loop so that OnServerEvent can see the exposure, and sleeps half a
        // millisecond when there is nothing to do. Handlers only queue, so no window procedure
        // runs in here. When the patience is over, the program goes on and OnDraw shows the
        // picture later.
        while (!native->on_screen && GetTickCount64() - start < map_patience)
            g_main_context_iteration(nullptr, false) || (g_usleep(500), true);
        if (activate && native->style.tool) // window managers leave the keys where they were
            gtk_window_present(GTK_WINDOW(native->window));
    } else if (activate) {
        gtk_window_present(GTK_WINDOW(native->window));
    }
}

void GtkBackend::Resize(NativeWindow& native, const RECT& place)
{
    GtkWindow* window = GTK_WINDOW(native.window);
    // GTK refuses a size of 0, so an empty window is one pixel wide or high.
    const int width = std::max(1, ToGtk(place.Width())), height = std::max(1, ToGtk(place.Height()));
    // GTK gives a window of fixed size the size that its content requests, and ignores a resize.
    // For resizable ones the request is the lower limit, which belongs to SetSmallestSize. A menu
    // gets both.
    if (!native.style.resizable)
        gtk_widget_set_size_request(native.layout, width, height);
    if (native.style.resizable || native.style.menu)
        gtk_window_resize(window, width, height);
    gtk_window_move(window, ToGtk(place.left), ToGtk(place.top));
}

// A window whose title bar lies above the screen could never be moved.
RECT GtkBackend::KeepTitleBarInReach(const NativeWindow& native, RECT place)
{
    constexpr int title_bar = 28;
    if (!native.style.caption)
        return place;
    // The monitor is chosen by the middle of the top edge, as that is where the title bar is.
    const POINT middle{(place.left + place.right) / 2, place.top};
    MONITORINFO info;
    if (!GetMonitorInfoW(MonitorFromPoint(middle, MONITOR_DEFAULTTONEAREST), info))
        return place;
    // Places are those of the content, so there must be 28 pixels above it. With a panel 24 high
    // at the top, a window at 10 moves down by 42 to 52. The bottom moves along, so the size
    // stays; a window that is low enough isn't moved.
    const int down = std::max(0, info.rcWork.top + title_bar - place.top);
    return {place.left, place.top + down, place.right, place.bottom + down};
}

void GtkBackend::Place(HWND handle, const RECT& place)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    const RECT reachable = KeepTitleBarInReach(*native, place);
    // What is recorded is the corrected place, since that is what the desktop will confirm. Each
    // new wish starts the waiting time again. A window that isn't on the screen yet needs no
    // record: Show reads its place anew.
    if (native->on_screen) {
        native->asked.push_back(reachable);
        if (native->asked_timer)
            g_source_remove(native->asked_timer);
        native->asked_timer = g_timeout_add(place_patience, OnNoAnswer, native);
    }
    Resize(*native, reachable);
}

void GtkBackend::SetSmallestSize(HWND handle, SIZE size)
{
    // For a window of fixed size the request is its actual size, set by Resize, and must not be
    // overwritten.
    if (NativeWindow* native = Find(handle); native && native->style.resizable)
        gtk_widget_set_size_request(native->layout, ToGtk(size.cx), ToGtk(size.cy));
}

void GtkBackend::SetState(HWND handle, NativeState state)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    GtkWindow* window = GTK_WINDOW(native->window);
    switch (state) {
    case NativeState::Minimized: gtk_window_iconify(window); break;
    case NativeState::Maximized:
        // A minimized window would stay out of sight if it were only maximized, so it is brought
        // back first. The same holds for the normal state.
        gtk_window_deiconify(window);
        gtk_window_maximize(window);
        break;
    case NativeState::Normal:
        gtk_window_deiconify(window);
        gtk_window_unmaximize(window);
        break;
    }
}

void GtkBackend::SetTitle(HWND handle, const std::wstring& title, HICON icon_handle)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    gtk_window_set_title(GTK_WINDOW(native->window), ToUtf8(title).c_str());
    const auto icon = drawing::Find<drawing::Icon>(icon_handle);
    // Without a picture the title has changed already and the icon stays as it was.
    if (!icon || !icon->picture)
        return;
    cairo_surface_t* picture = icon->fine_picture ? icon->fine_picture.get() : icon->picture.get();
    GdkPixbuf* pixels = gdk_pixbuf_get_from_surface(picture, 0, 0, cairo_image_surface_get_width(picture),
                                                    cairo_image_surface_get_height(picture));
    gtk_window_set_icon(GTK_WINDOW(native->window), pixels);
    // The window keeps its own reference to the pixels.
    g_object_unref(pixels);
}

void GtkBackend::Raise(HWND handle, bool activate)
{
    NativeWindow* native = Find(handle);
    if (!native || !gtk_widget_get_visible(native->window))
        return;
    // Read again each time, since the program can change the style after Create.
    gtk_window_set_keep_above(GTK_WINDOW(native->window), GetWindowLongPtrW(handle, GWL_EXSTYLE) & WS_EX_TOPMOST);
    if (activate)
        gtk_window_present(GTK_WINDOW(native->window));
    else
        gdk_window_raise(gtk_widget_get_window(native->window));
}

double GtkBackend::GetScale(HWND handle)
{
    // Screen pixels for one pixel of the layer: with a zoom of 1.5 and GTK's own factor of 2 it is
    // 3.
    if (NativeWindow* native = Find(handle))
        return zoom * gtk_widget_get_scale_factor(native->window);
    GdkMonitor* monitor = gdk_display_get_primary_monitor(display_);
    monitor = monitor ? monitor : gdk_display_get_monitor(display_, 0);
    return zoom * (monitor ? gdk_monitor_get_scale_factor(monitor) : 1);
}

void GtkBackend::Present(HWND handle, cairo_surface_t* picture, const RECT& part)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    // The reference lets OnDraw repaint after the call, when a covered part is exposed again. The
    // same picture presented again needs no second one.
    if (native->picture != picture) {
        if (native->picture)
            cairo_surface_destroy(native->picture);
        native->picture = cairo_surface_reference(picture);
    }
    // Finishes drawing that cairo still holds back, before the pixels are read here or in OnDraw.
    cairo_surface_flush(picture);
    if (!native->on_screen)
        return; // OnDraw shows it
    GdkWindow* window = gtk_widget_get_window(native->layout);
    // Rounded outwards, so that pixels only partly covered are painted too. At a zoom of 1.25,
    // columns 3 to 10 start at 3 (3.75) and end at 14 (12.5 rounded to 13, and one more).
    const int left = static_cast<int>(part.left * zoom), top = static_cast<int>(part.top * zoom);
    const cairo_rectangle_int_t area{left, top, ToGtk(part.right) + 1 - left, ToGtk(part.bottom) + 1 - top};
    cairo_region_t* region = cairo_region_create_rectangle(&area);
    // Takes the places of visible embedded views out of the region, or the picture would be
    // painted over them. The plus turns the lambda into the plain function that GTK calls.
    const auto spare = +[](GtkWidget* embedded, gpointer shown) {
        GtkAllocation place;
        gtk_widget_get_allocation(embedded, &place);
        if (gtk_widget_get_visible(embedded))
            cairo_region_subtract_rectangle(static_cast<cairo_region_t*>(shown), &place);
    };
    gtk_container_foreach(GTK_CONTAINER(native->layout), spare, region);
    GdkDrawingContext* frame = gdk_window_begin_draw_frame(window, region);
    cairo_t* cairo = gdk_drawing_context_get_cairo_context(frame);
    gdk_cairo_region(cairo, region); // GDK limits only the frames of native windows
    cairo_clip(cairo);
    // Replaces what is there instead of blending with it, so transparent parts of the picture
    // don't let an older one show through.
    cairo_set_operator(cairo, CAIRO_OPERATOR_SOURCE);
    PaintPicture(cairo, picture);
    gdk_window_end_draw_frame(window, frame);
    cairo_region_destroy(region);
    gdk_display_flush(display_);
}

void GtkBackend::SetCursor(HWND handle, HCURSOR cursor_handle)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    const auto icon = drawing::Find<drawing::Icon>(cursor_handle);
    GdkCursor* cursor = nullptr;
    if (icon && icon->picture) {
        // With a scale of 3 and a zoom of 1.5 the factor is 2, which is GTK's own. The icon is
        // drawn at full scale first; then two of its pixels count as one GTK unit, so that its
        // size agrees with the hot spot, which ToGtk gives in the same units.
        const double scale = GetScale(handle), factor = scale / zoom;
        const Surface picture(CreateFineSurface(icon->size.cx, icon->size.cy, true, scale));
        const HDC dc = CreateSurfaceDC(picture.get());
        DrawIconEx(dc, 0, 0, cursor_handle);
        DeleteDC(dc);
        cairo_surface_set_device_scale(picture.get(), factor, factor);
        cursor = gdk_cursor_new_from_surface(display_, picture.get(), ToGtk(icon->hot_spot.x), ToGtk(icon->hot_spot.y));
    } else {
        // A handle without an icon, null among them, hides the pointer. An icon without a picture
        // is one of the system's shapes.
        cursor = gdk_cursor_new_from_name(display_, icon ? GetCursorName(icon->shape) : "none");
    }
    // When the theme lacks the cursor it is null, and the window then shows that of its parent.
    // The window keeps its own reference, so ours is given back.
    gdk_window_set_cursor(gtk_widget_get_window(native->window), cursor);
    if (cursor)
        g_object_unref(cursor);
    gdk_display_flush(display_);
}

void GtkBackend::Grab(HWND handle)
{
    // Keys go on to the active window; a grab of them would count as losing the focus.
    GdkSeat* seat = gdk_display_get_default_seat(display_);
    // The argument true lets events over the program's own windows still go to those windows; just
    // the ones from elsewhere go to the grabbing window.
    if (NativeWindow* native = Find(handle))
        gdk_seat_grab(seat, gtk_widget_get_window(native->window), GDK_SEAT_CAPABILITY_ALL_POINTING, true, nullptr,
                      nullptr, nullptr, nullptr);
    else
        gdk_seat_ungrab(seat);
    gdk_display_flush(display_);
}

POINT GtkBackend::GetPointer()
{
    POINT point;
    GdkDevice* pointer = gdk_seat_get_pointer(gdk_display_get_default_seat(display_));
    gdk_device_get_position(pointer, nullptr, &point.x, &point.y);
    return FromGtk(point.x, point.y);
}

bool GtkBackend::IsKeyHeld(UINT key)
{
    char held[32] = {}; // a bit for each key of the keyboard
    // Asks the server for the state right now, which can be ahead of the key events still in the
    // queue.
    XQueryKeymap(gdk_x11_display_get_xdisplay(display_), held);
    for (guint code = 0; code < 8 * sizeof held; code++) {
        // The key's symbol without Shift in the first layout. Several keys can have the same name,
        // such as both Shift keys, so the search goes on until one of them is held. Key 38 is bit
        // 6 of byte 4.
        const GdkKeymapKey plain = {code, 0, 0};
        if (held[code / 8] >> code % 8 & 1 &&
            NamedKey(gdk_keymap_lookup_key(gdk_keymap_get_for_display(display_), &plain)) == key)
            return true;
    }
    return false;
}

void GtkBackend::SetTextInputArea(HWND handle, const RECT& area)
{
    NativeWindow* native = Find(handle);
    if (!native)
        return;
    int x = 0, y = 0;
    gdk_window_get_origin(gtk_widget_get_window(native->window), &x, &y);
    // The area comes in screen coordinates, the input method wants them from the window's corner.
    // At a zoom of 1.5, a left of 200 is 300 for GTK; with the window at 120 that leaves 180.
    const GdkRectangle there{ToGtk(area.left) - x, ToGtk(area.top) - y, ToGtk(area.Width()), ToGtk(area.Height())};
    gtk_im_context_set_cursor_location(native->input_method, &there);
}

std::vector<MONITORINFO> GtkBackend::GetMonitors()
{
    std::vector<MONITORINFO> monitors;
    for (int i = 0; i < gdk_display_get_n_monitors(display_); ++i) {
        GdkMonitor* monitor = gdk_display_get_monitor(display_, i);
        GdkRectangle all, work;
        gdk_monitor_get_geometry(monitor, &all);
        gdk_monitor_get_workarea(monitor, &work);
        // At a zoom of 1.5 a monitor of 1920 by 1080 counts as 1280 by 720, and one to the right
        // of it begins at 1280, so the two still meet.
        monitors.push_back({FromGtk(all.x, all.y, all.width, all.height),
                            FromGtk(work.x, work.y, work.width, work.height), gdk_monitor_is_primary(monitor) != 0});
    }
    return monitors;
}

} // namespace

std::unique_ptr<Backend> CreateGtkBackend()
{
    // Runs once in the life of the process, at the first call. Later calls get the same answer,
    // and the zoom stays what it was then.
    static const bool opened = [] {
        // Elsewhere, windows can't be placed. Programs that this one starts keep the user's wish.
        const char* wish = g_getenv("GDK_BACKEND");
        // Copied, because the pointer from g_getenv needn't survive the change of the environment
        // that follows.
        const std::string wished = wish ? wish : "";
        // GDK would look for the wished back end among the allowed ones, and fail to open the
        // display if it isn't X11.
        g_unsetenv("GDK_BACKEND");
        gdk_set_allowed_backends("x11");
        const bool done = gtk_init_check(nullptr, nullptr);
        if (!wished.empty())
            g_setenv("GDK_BACKEND", wished.c_str(), true);
        std::setlocale(LC_NUMERIC, "C"); // GTK has set the user's; stored numbers don't depend on that
        if (done) {
            StyleDesktopDialogs();
            // Needs the open display, and must come before the first GtkBackend, whose constructor
            // already works out the scale from it.
            zoom = ReadZoom();
        }
        return done;
    }();
    return opened ? std::make_unique<GtkBackend>() : nullptr;
}
