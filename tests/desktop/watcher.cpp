// Linked into the program, this gives a test eyes and a serial port. It changes nothing that the program does.
//
// PLOTTER_TERMINAL names a pseudo terminal, which the system would not list; it is COM1.
// On SIGUSR2 (the web engine takes SIGUSR1), once all input so far is handled, the file WATCHED_VIEW says
// what is on the screen: see view.h.
#include "desktop/view.h"
#include "document/project/project.h"
#include "geometry/units.h"
#include "platform/ports/serial.h"
#include "platform/system/files.h"
#include "platform/system/text.h"
#include "platform/windows/private/window_core.h"
#include "ui/canvas/control_mat.h"
#include "ui/main_window/main_window.h"

#include <csignal>
#include <glib-unix.h>
#include <gtk/gtk.h>

namespace {

class TerminalAsPort : public SerialPorts {
public:
    std::vector<SerialPortInfo> List() override { return {{1, L"Communications Port", L"serial\\ttyS0", device_}}; }
    Opened<> Open(int32_t number) override
    {
        // Another number fails like a device that doesn't exist.
        return number == 1 ? OpenSerialDevice(device_) : Opened<>{nullptr, ENOENT};
    }
    Opened<> OpenParallel(int32_t) override { return {nullptr, ENOENT}; }

private:
    // Read once, when the global watcher is made, so the variable must be set before the program
    // starts.
    std::string device_ = std::getenv("PLOTTER_TERMINAL");
};

// Goes depth first: a control is listed before its children, and these before its next sibling.
// WatchedProgram::Find takes the first match in this order.
void AddControls(View& view, HWND parent, HWND active)
{
    for (HWND child = GetWindow(parent, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT)) {
        // This leaves out the children of a hidden window too.
        if (!IsWindowVisible(child))
            continue;
        // Positions count from the frame of the active window at whatever depth, not from the
        // parent.
        const RECT frame = GetWindowRect(active), place = GetWindowRect(child);
        view.controls.push_back({GetDlgCtrlID(parent), GetDlgCtrlID(child), ToUtf8(GetWindowTextW(child)),
                                 place.left - frame.left, place.top - frame.top, place.Width(), place.Height()});
        AddControls(view, child, active);
    }
}

void AddDesign(View& view, MainWindow& window)
{
    // Without a project the mat's origin and scale stay 0 and there are no layers.
    if (!window.GetCurrentProject())
        return;
    CVX_VornControlMatUI& canvas = window.GetMatUI();
    const RECT frame = GetWindowRect(window.GetWindow()), place = GetWindowRect(canvas.GetWindow());
    const Point origin = canvas.DocumentToScreen({0, 0});
    // If the canvas starts 200 pixels inside the frame and shows the document's origin at 30, this
    // gives 230.
    view.mat_origin = origin + Point{1.0 * (place.left - frame.left), 1.0 * (place.top - frame.top)};
    // The distance on the screen between 0 and 1 inch in x; View::PixelOf uses it for both
    // directions.
    view.pixels_per_inch = canvas.DocumentToScreen({1, 0}).x - origin.x;
    for (const ObjectPtr& layer : window.GetCurrentPage()->Root().Children()) {
        CVX_VornColor fill;
        layer->GetFillColor(fill);
        const Bounds& bounds = layer->GetBounds();
        constexpr double K = InternalUnitsFactor;
        view.layers.push_back({ToUtf8(layer->name.ToStdString()),
                               fill.ToColorRef(),
                               {bounds.left / K, bounds.top / K, bounds.right / K, bounds.bottom / K}});
    }
}

void AddFileName(View& view)
{
    GList* windows = gtk_window_list_toplevels();
    const GList* found = windows;
    while (found && !GTK_IS_FILE_CHOOSER(found->data))
        found = found->next;
    // The list must be freed here, but its windows must not. found points into the list, so the
    // window is taken out first.
    auto* dialog = found ? static_cast<GtkWidget*>(found->data) : nullptr;
    g_list_free(windows);
    if (!dialog)
        return;
    // Replaces the title that OnLoopIsIdle has set from the active window, so this has to run
    // after it. A chooser that isn't active leaves the title empty.
    view.title = gtk_window_is_active(GTK_WINDOW(dialog)) ? gtk_window_get_title(GTK_WINDOW(dialog)) : "";
    GtkWidget* focus = gtk_window_get_focus(GTK_WINDOW(dialog));
    // GTK_IS_ENTRY is false for a null pointer, so a chooser without a focus passes through here
    // as well.
    view.types_file_name = GTK_IS_ENTRY(focus) && gtk_widget_get_mapped(focus);
    if (view.types_file_name)
        view.file_name = gtk_entry_get_text(GTK_ENTRY(focus));
}

void OnLoopIsIdle(HWND, UINT, uintptr_t timer, uint32_t)
{
    // Returning leaves the timer running, so the loop is looked at again at the next tick. Timer
    // and paint messages don't count as input, and PM_NOREMOVE leaves what is waiting to the
    // program.
    if (MSG waiting; PeekMessageW(waiting, PM_NOREMOVE) && waiting.message != WM_TIMER && waiting.message != WM_PAINT)
        return;
    if (GetTimeToSee()) // what has come by itself takes nothing yet
        return;
    // From here on the answer is written, and one signal gets one answer.
    KillTimer(nullptr, timer);
    View view;
    if (const HWND active = GetActiveWindow()) {
        view.title = ToUtf8(GetWindowTextW(active));
        AddControls(view, active, active);
    }
    EnumThreadWindows([&](HWND window) {
        // For a window that isn't a MainWindow the cast gives null.
        if (auto* main_window = dynamic_cast<MainWindow*>(FindDialog(window)))
            AddDesign(view, *main_window);
        return true;
    });
    AddFileName(view);
    // Comes last, since the test takes the mere presence of the file as the answer.
    ReplaceWholeFile(FromUtf8(std::getenv("WATCHED_VIEW")), view.Write());
}

gboolean OnAsked(gpointer)
{
    gdk_display_sync(gdk_display_get_default()); // now all that the hands did has arrived
    // A timer answers later instead of this function at once, so that the loop can first work off
    // the input that has arrived.
    SetTimer(nullptr, 0, 1, OnLoopIsIdle);
    // Keeps the handler for the next signal.
    return G_SOURCE_CONTINUE;
}

// The global object below hooks this in while the program's globals are constructed. port is a
// member, so it exists before the constructor's body hands out its address.
struct Watcher {
    Watcher()
    {
        serial_ports_stand_in = &port;
        g_unix_signal_add(SIGUSR2, OnAsked, nullptr);
    }
    TerminalAsPort port;
} watcher;

} // namespace
