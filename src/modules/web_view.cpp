// The web engine, as a module of its own: see platform/web/web_view.h.
#include "platform/web/web_engine.h"

#include <map>
#include <set>
#include <webkit2/webkit2.h>

namespace {

// True only if the address can be parsed, uses https and has the host and port of the first one. A
// port that isn't written counts as -1, so an address with 443 written out differs from one
// without it.
bool IsSecretSafeAt(const std::string& address, const std::string& first_address)
{
    g_autoptr(GUri) to = g_uri_parse(address.c_str(), G_URI_FLAGS_NONE, nullptr);
    g_autoptr(GUri) from = g_uri_parse(first_address.c_str(), G_URI_FLAGS_NONE, nullptr);
    return to && from && g_str_equal(g_uri_get_scheme(to), "https") &&
           g_strcmp0(g_uri_get_host(to), g_uri_get_host(from)) == 0 && g_uri_get_port(to) == g_uri_get_port(from);
}

// Shows pages in one main view and in windows that those pages open, and reports clicks and
// downloads to the program. The signal handlers get a bare pointer to this object, so it can't be
// copied and has to disconnect them before it goes.
class Engine : public WebEngine {
public:
    explicit Engine(const WebOptions& options);
    ~Engine() override;
    Engine(const Engine&) = delete;
    Engine& operator=(const Engine&) = delete;

    void Navigate(const std::string& address) override;
    void GoBack() override;
    void GoForward() override { webkit_web_view_go_forward(view_); }
    void Reload() override { webkit_web_view_reload(view_); }
    // Remembers the present depth as the new start. With 3 pages behind now and 5 later, GoBack
    // works twice and then does nothing.
    void ClearBackHistory() override { first_page_ = CountPagesBehind(); }
    GtkWidget* GetWidget() override { return GTK_WIDGET(view_); }
    void SetZoom(double zoom) override
    {
        const double resolution = gdk_screen_get_resolution(gdk_screen_get_default());
        // At a resolution of 192 pages are already doubled, so a wanted zoom of 2 becomes level 1.
        // An unknown resolution is negative and counts as 1.
        const double own_zoom = resolution > 0 ? resolution / 96 : 1; // pages follow the resolution by themselves
        webkit_web_view_set_zoom_level(view_, zoom / own_zoom);
    }

private:
    guint CountPagesBehind() const;
    bool Decide(WebKitWebView* view, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
    bool PrepareMenu(WebKitContextMenu* menu) const; // true: none is shown
    void Connect(WebKitWebView* view);
    GtkWidget* OpenWindow(WebKitWebView* opener);
    bool ShowFailure(WebKitWebView* view, const char* address, const GError* error);
    void HideSecret();
    void Watch(WebKitDownload* download);
    void Report(WebKitDownload* download, WebEvent::Kind kind);

    WebOptions options_;
    WebKitWebContext* const context_ = webkit_web_context_new_ephemeral(); // its cookies go with the view
    // Has to be declared after context_, as members are initialised in this order and the view is
    // created with that context.
    WebKitWebView* view_;
    std::string first_address_, failed_address_;
    std::set<GtkWidget*> windows_; // that its pages have opened
    guint first_page_ = 0;         // the engine can't forget pages
    // Each entry owns one reference to its download, taken in Watch and given back when it
    // finishes or in the destructor.
    std::map<WebKitDownload*, WebEvent> downloads_;
};

// A new widget has a floating reference. Sinking it makes it this object's own, so the view
// outlives its removal from a container until the destructor gives it up.
Engine::Engine(const WebOptions& options)
    : options_(options), view_(WEBKIT_WEB_VIEW(g_object_ref_sink(webkit_web_view_new_with_context(context_))))
{
    gtk_widget_set_can_focus(GTK_WIDGET(view_), options.takes_keys);
    webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(view_),
                                                     WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    const auto started = +[](WebKitWebContext*, WebKitDownload* download, Engine* self) { self->Watch(download); };
    const auto menu = +[](WebKitWebView*, WebKitContextMenu* items, GdkEvent*, WebKitHitTestResult*,
                          Engine* self) -> gboolean { return self->PrepareMenu(items); };
    // Only the main view gets this handler; windows opened by pages keep the engine's menu.
    g_signal_connect(view_, "context-menu", G_CALLBACK(menu), this);
    // Connected to the context rather than the view, so downloads started in opened windows arrive
    // here too.
    g_signal_connect(context_, "download-started", G_CALLBACK(started), this);
    Connect(view_);
    const auto loads = +[](GtkWidget* view, WebKitLoadEvent event) {
        if (event >= WEBKIT_LOAD_COMMITTED) // until then the program's window says that it waits
            gtk_widget_show(view);
    };
    g_signal_connect(view_, "load-changed", G_CALLBACK(loads), nullptr);
    HideSecret();
}

Engine::~Engine()
{
    for (const auto& [download, event] : downloads_) {
        // Disconnecting comes before cancelling, or the finished handler would erase the entry
        // that this loop stands on.
        g_signal_handlers_disconnect_by_data(download, this);
        webkit_download_cancel(download);
        g_object_unref(download);
    }
    // Destroying a window calls its destroy handler, which removes it from the set. The loop
    // therefore takes the first one until none is left, as an iterator kept across the call would
    // be invalid.
    while (!windows_.empty())
        gtk_widget_destroy(*windows_.begin());
    // From here on the context and the view can't call back into an object that is being taken
    // down.
    g_signal_handlers_disconnect_by_data(context_, this);
    g_signal_handlers_disconnect_by_data(view_, this);
    gtk_widget_destroy(GTK_WIDGET(view_));
    g_object_unref(view_);
    g_object_unref(context_);
}

// Sets up what the main view and opened windows share. The plus sign turns each lambda into a
// plain function pointer, which G_CALLBACK needs; that works only as long as they capture nothing.
void Engine::Connect(WebKitWebView* view)
{
    const auto decide = +[](WebKitWebView* which, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                            Engine* self) -> gboolean { return self->Decide(which, decision, type); };
    const auto create = +[](WebKitWebView* opener, WebKitNavigationAction*, Engine* self) -> GtkWidget* {
        return self->OpenWindow(opener);
    };
    const auto failed = +[](WebKitWebView* which, WebKitLoadEvent, const char* address, GError* error,
                            Engine* self) -> gboolean { return self->ShowFailure(which, address, error); };
    g_signal_connect(view, "decide-policy", G_CALLBACK(decide), this);
    g_signal_connect(view, "create", G_CALLBACK(create), this);
    g_signal_connect(view, "load-failed", G_CALLBACK(failed), this);
}

void Engine::Navigate(const std::string& address)
{
    // Later addresses don't change it: Decide measures against this one where the secret may go.
    if (first_address_.empty())
        first_address_ = address;
    webkit_web_view_load_uri(view_, address.c_str());
}

// What a page's script asks for after a click, as for a payment. The window knows the page, and the page the window.
GtkWidget* Engine::OpenWindow(WebKitWebView* opener)
{
    // Without a widget in return, WebKit opens no window for the page.
    if (options_.keeps_links_out)
        return nullptr;
    GtkWidget* window = gtk_window_new(GTK_WINDOW_TOPLEVEL);
    // WebKit demands that a view returned for its create signal is related to the opener.
    GtkWidget* page = webkit_web_view_new_with_related_view(opener);
    gtk_window_set_default_size(GTK_WINDOW(window), 800, 600);
    // For a view that isn't in a window this call returns some other widget, hence the check of
    // the type.
    if (GtkWidget* above = gtk_widget_get_toplevel(GTK_WIDGET(opener)); GTK_IS_WINDOW(above))
        gtk_window_set_transient_for(GTK_WINDOW(window), GTK_WINDOW(above));
    gtk_container_add(GTK_CONTAINER(window), page);
    Connect(WEBKIT_WEB_VIEW(page));
    windows_.insert(window);
    const auto gone = +[](GtkWidget* which, Engine* self) { self->windows_.erase(which); };
    g_signal_connect(window, "destroy", G_CALLBACK(gone), this);
    // The window stays hidden until the page is ready. The swapped connections hand over the
    // window, not the page, as the first argument.
    g_signal_connect_swapped(page, "ready-to-show", G_CALLBACK(gtk_widget_show_all), window);
    g_signal_connect_swapped(page, "close", G_CALLBACK(gtk_widget_destroy), window);
    g_object_bind_property(page, "title", window, "title", G_BINDING_DEFAULT);
    return page;
}

bool Engine::ShowFailure(WebKitWebView* view, const char* address, const GError* error)
{
    const bool is_wanted = error->domain == WEBKIT_POLICY_ERROR || // it became a download, or was refused
                           g_error_matches(error, WEBKIT_NETWORK_ERROR, WEBKIT_NETWORK_ERROR_CANCELLED);
    // False leaves the failure to WebKit's own handling.
    if (is_wanted || !options_.write_failure_page)
        return false;
    failed_address_ = address;
    // The page is shown under the address that failed. That address is also kept, so that Decide
    // can load it when the page asks for WebOptions::again.
    webkit_web_view_load_alternate_html(view, options_.write_failure_page().c_str(), address, nullptr);
    return true;
}

// Before anything of the page is read, so that no request names the address with the secret as the one it comes from.
void Engine::HideSecret()
{
    if (options_.secret.empty())
        return;
    // Looks for the secret as it stands and percent-encoded, as a=b and a%3Db. replaceState
    // changes the shown address without loading the page again.
    const std::string script = "for (const secret of ['" + options_.secret + "', encodeURIComponent('" +
                               options_.secret +
                               "')])\n    if (location.href.includes(secret))\n"
                               "        history.replaceState(null, '', location.href.replace(secret, 'app=vorn'));";
    // The script runs in a script world named "program", apart from the page's own variables, and
    // only in the top frame.
    WebKitUserScript* hiding =
        webkit_user_script_new_for_world(script.c_str(), WEBKIT_USER_CONTENT_INJECT_TOP_FRAME,
                                         WEBKIT_USER_SCRIPT_INJECT_AT_DOCUMENT_START, "program", nullptr, nullptr);
    webkit_user_content_manager_add_script(webkit_web_view_get_user_content_manager(view_), hiding);
    // The content manager keeps its own reference, so this one can go.
    webkit_user_script_unref(hiding);
}

guint Engine::CountPagesBehind() const
{
    GList* pages = webkit_back_forward_list_get_back_list(webkit_web_view_get_back_forward_list(view_));
    const guint count = g_list_length(pages);
    // Frees the list alone; its items belong to WebKit.
    g_list_free(pages);
    return count;
}

void Engine::GoBack()
{
    if (CountPagesBehind() > first_page_)
        webkit_web_view_go_back(view_);
}

// The engine's own menu would follow links and go back where the program doesn't.
bool Engine::PrepareMenu(WebKitContextMenu* menu) const
{
    // Goes from the last item to the first, because a removal shifts those behind it. If there is
    // a page to go back to, the loop ends at once and the item stays.
    for (guint i = webkit_context_menu_get_n_items(menu); i-- > 0 && CountPagesBehind() <= first_page_;) {
        WebKitContextMenuItem* item = webkit_context_menu_get_item_at_position(menu, i);
        if (webkit_context_menu_item_get_stock_action(item) == WEBKIT_CONTEXT_MENU_ACTION_GO_BACK)
            webkit_context_menu_remove(menu, item);
    }
    return options_.keeps_links_out;
}

// True means that the decision has been made here, false leaves it to WebKit.
bool Engine::Decide(WebKitWebView* view, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type)
{
    // Responses have to be dealt with first, as the cast to a navigation decision further down
    // doesn't fit them.
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
        auto* response = WEBKIT_RESPONSE_POLICY_DECISION(decision);
        // What the engine can't display becomes a download, but only if the program can name a
        // file for it.
        if (!options_.name_download || webkit_response_policy_decision_is_mime_type_supported(response))
            return false; // attachments are downloaded by themselves
        webkit_policy_decision_download(decision);
        return true;
    }
    auto* action = webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const std::string address = webkit_uri_request_get_uri(webkit_navigation_action_get_request(action));
    // The retry address stands for no page: it is dropped and the address that failed last is
    // loaded in the same view.
    if (address == WebOptions::again) {
        webkit_policy_decision_ignore(decision);
        webkit_web_view_load_uri(view, failed_address_.c_str());
        return true;
    }
    // An unset secret has to be excluded, as find returns 0 for an empty text and each address
    // would match.
    if (const size_t secret = options_.secret.empty() ? address.npos : address.find(options_.secret);
        secret != address.npos && !IsSecretSafeAt(address, first_address_)) {
        webkit_policy_decision_ignore(decision);
        // Replaces one occurrence and starts a new load, which comes through Decide again, so a
        // second occurrence is caught then.
        webkit_web_view_load_uri(view,
                                 std::string(address).replace(secret, options_.secret.size(), "app=vorn").c_str());
        return true;
    }
    const bool clicked = webkit_navigation_action_get_navigation_type(action) == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED;
    const bool new_window = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
    // Typed addresses, redirects and scripts go on as usual. A clicked link is held back if links
    // are kept out or if it wants a new window.
    if (!clicked || !(options_.keeps_links_out || new_window))
        return false;
    // A click that a script has made up is dropped as well, but not reported.
    if (webkit_navigation_action_is_user_gesture(action))
        options_.report({WebEvent::Kind::LinkClicked, address});
    webkit_policy_decision_ignore(decision);
    return true;
}

void Engine::Watch(WebKitDownload* download)
{
    // Cancelled before a reference is taken or a handler connected, so nothing has to be cleaned
    // up.
    if (!options_.name_download)
        return webkit_download_cancel(download);
    // The entry has to exist before the signals are connected, since their handlers look it up
    // with at(), which throws if it is missing.
    downloads_[WEBKIT_DOWNLOAD(g_object_ref(download))] = {
        .kind = WebEvent::Kind::DownloadBegin,
        .address = webkit_uri_request_get_uri(webkit_download_get_request(download)),
        .file = options_.name_download(),
        .succeeded = true};
    const auto begin = +[](WebKitDownload* which, const char* name, Engine* self) -> gboolean {
        WebEvent& event = self->downloads_.at(which);
        // The name is the one suggested for the download; the file is written where name_download
        // said.
        event.name = name;
        g_autofree char* address = g_filename_to_uri(event.file.c_str(), nullptr, nullptr);
        // Without this, a file that already exists at the destination would make the download
        // fail.
        webkit_download_set_allow_overwrite(which, true);
        webkit_download_set_destination(which, address);
        self->Report(which, WebEvent::Kind::DownloadBegin);
        return true;
    };
    const auto received =
        +[](WebKitDownload* which, guint64, Engine* self) { self->Report(which, WebEvent::Kind::DownloadProgress); };
    // Only marks the failure. WebKit emits finished after failed too, so the report and the
    // cleanup happen there once.
    const auto failed =
        +[](WebKitDownload* which, GError*, Engine* self) { self->downloads_.at(which).succeeded = false; };
    const auto finished = +[](WebKitDownload* which, Engine* self) {
        // The report reads the entry, so it comes before the erasing. The reference goes last, as
        // the download may be freed with it.
        self->Report(which, WebEvent::Kind::DownloadEnd);
        self->downloads_.erase(which);
        g_signal_handlers_disconnect_by_data(which, self);
        g_object_unref(which);
    };
    g_signal_connect(download, "decide-destination", G_CALLBACK(begin), this);
    g_signal_connect(download, "received-data", G_CALLBACK(received), this);
    g_signal_connect(download, "failed", G_CALLBACK(failed), this);
    g_signal_connect(download, "finished", G_CALLBACK(finished), this);
}

void Engine::Report(WebKitDownload* download, WebEvent::Kind kind)
{
    // Works on a copy, so the status found below isn't stored in the entry.
    WebEvent event = downloads_.at(download);
    event.kind = kind;
    event.received = webkit_download_get_received_data_length(download);
    // Until a response has arrived there is no expected size. A status such as 404 turns succeeded
    // off even though the transfer itself went through.
    if (WebKitURIResponse* response = webkit_download_get_response(download)) {
        event.expected = webkit_uri_response_get_content_length(response);
        event.succeeded = event.succeeded && webkit_uri_response_get_status_code(response) < 400;
    }
    options_.report(event);
}

} // namespace

// Exported under its plain C name, so that it can be looked up in the loaded module. The caller
// owns the engine and has to delete it.
extern "C" __attribute__((visibility("default"))) WebEngine* CreateWebEngine(const WebOptions& options)
{
    return new Engine(options);
}
