/*
 * Puts a web page from a separately loaded engine module over a window, or a recording of one when
 * there is no display. CreateWebView wraps the engine that the module makes in an Embedding and
 * hands out a pointer that keeps both alive. The Embedding registers Follow in Core().followers;
 * Follow moves the engine's widget into the native layout of the window's top-level window and
 * over its client area. Recorded views enter themselves in `recorded_views`, where Over finds them
 * by window.
 */
#include "platform/web/web_view.h"

#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/text.h"
#include "platform/windows/private/window_core.h"

#include <cmath>
#include <cstdio>
#include <dlfcn.h>
#include <gtk/gtk.h>
#include <map>

namespace {

std::map<HWND, RecordedWebView*> recorded_views;

WebEngineMaker LoadEngine()
{
    // RTLD_NOW resolves the module's functions here, so a missing one fails with the message below
    // and not at a later call.
    void* module = dlopen(ToUtf8(GetExecutableFolderPath() + L"/web_view.so").c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!module)
        std::fprintf(stderr, "Web pages can't be shown: %s\n", dlerror());
    return module ? reinterpret_cast<WebEngineMaker>(dlsym(module, "CreateWebEngine")) : nullptr;
}

// Keeps the engine's widget over its window.
class Embedding {
public:
    Embedding(HWND window, std::unique_ptr<WebEngine> made) : engine(std::move(made)), window_(window)
    {
        gtk_container_add(GTK_CONTAINER(box_), engine->GetWidget());
        // The engine's widget may appear between two calls of Follow, and the box around it has to
        // appear with it.
        g_signal_connect_swapped(engine->GetWidget(), "show", G_CALLBACK(gtk_widget_show), box_);
        Core().followers.emplace_back(this, [this] { Follow(); });
    }
    ~Embedding()
    {
        // The follower captures `this`, so it goes first. The engine goes while its box still
        // stands.
        std::erase_if(Core().followers, [this](const auto& follower) { return follower.first == this; });
        engine.reset();
        gtk_widget_destroy(box_);
        g_object_unref(box_);
    }
    Embedding(const Embedding&) = delete;
    Embedding& operator=(const Embedding&) = delete;

    std::unique_ptr<WebEngine> engine;

private:
    void Follow();

    HWND window_;
    // Our own reference keeps the box alive while Follow takes it out of one layout and puts it
    // into another.
    GtkWidget* box_ = GTK_WIDGET(g_object_ref_sink(gtk_event_box_new()));
    RECT place_;
};

void Embedding::Follow()
{
    Window* window = FindWindowOf(window_);
    GtkWidget* layout = window && IsShown(*window) ? GetBackend().GetNativeLayout(TopOf(*window).handle) : nullptr;
    gtk_widget_set_visible(box_, layout && gtk_widget_get_visible(engine->GetWidget()));
    if (!layout)
        return;
    // With a scale of 2 and a GTK factor of 1 the zoom is 2, and a client area 300 wide takes 600
    // units of the layout.
    const double zoom = GetBackend().GetScale(TopOf(*window).handle) / gtk_widget_get_scale_factor(layout);
    if (GtkWidget* parent = gtk_widget_get_parent(box_); parent != layout) {
        if (parent)
            gtk_container_remove(GTK_CONTAINER(parent), box_);
        gtk_layout_put(GTK_LAYOUT(layout), box_, 0, 0);
        engine->SetZoom(zoom);
        // Forgets the old place, so that the comparison below doesn't skip the move in the new
        // layout.
        place_ = {};
    }
    gtk_widget_set_sensitive(box_, TakesInput(window_));
    const POINT corner = GetClientOrigin(*window);
    const RECT client = GetClient(*window);
    const auto scaled = [&](int length) { return static_cast<int>(std::lround(length * zoom)); };
    const RECT place{scaled(corner.x), scaled(corner.y), scaled(corner.x + client.right),
                     scaled(corner.y + client.bottom)};
    if (place == place_)
        return;
    place_ = place;
    gtk_layout_move(GTK_LAYOUT(layout), box_, place.left, place.top);
    gtk_widget_set_size_request(box_, place.Width(), place.Height());
}

} // namespace

std::shared_ptr<WebEngine> CreateWebView(HWND window, const WebOptions& options)
{
    if (Core().headless)
        return std::make_shared<RecordedWebView>(window, options);
    // A failed load is remembered too: later calls return null without another try.
    static const WebEngineMaker make = LoadEngine();
    if (!make)
        return nullptr;
    const auto embedding = std::make_shared<Embedding>(window, std::unique_ptr<WebEngine>(make(options)));
    // Shares ownership of the embedding but points to its engine, so the last copy to go ends
    // both.
    return {embedding, embedding->engine.get()};
}

// ---- For tests ----

RecordedWebView* RecordedWebView::Over(HWND window)
{
    const auto found = recorded_views.find(window);
    return found == recorded_views.end() ? nullptr : found->second;
}

RecordedWebView::RecordedWebView(HWND window, WebOptions options) : window_(window), options_(std::move(options))
{
    recorded_views[window] = this;
}

RecordedWebView::~RecordedWebView()
{
    recorded_views.erase(window_);
}

void RecordedWebView::Navigate(const std::string& address)
{
    // Cuts off what lies ahead. At the first of a, b, c, going to d leaves a, d and `at_` at 2.
    history_.resize(at_++);
    history_.push_back(address);
}

void RecordedWebView::ClearBackHistory()
{
    // The current page becomes the first, and the pages ahead stay: at c in a, b, c, d this leaves
    // c, d and `at_` at 1.
    for (; at_ > 1; --at_)
        history_.erase(history_.begin());
}

void RecordedWebView::ClickLink(const std::string& address)
{
    if (options_.keeps_links_out)
        options_.report({WebEvent::Kind::LinkClicked, address});
    else
        Navigate(address);
}

void RecordedWebView::Download(const std::string& name, const std::string& bytes)
{
    if (!options_.name_download)
        return;
    WebEvent event{WebEvent::Kind::DownloadBegin, GetAddress(), name, options_.name_download(), 0, bytes.size()};
    options_.report(event);
    FileReplacement file(FromUtf8(event.file));
    event.kind = WebEvent::Kind::DownloadEnd;
    event.received = bytes.size();
    event.succeeded = file.Write(bytes.data(), bytes.size()) && file.Commit();
    options_.report(event);
}
