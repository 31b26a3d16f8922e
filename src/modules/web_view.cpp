// The web engine, as a module of its own: see platform/web/web_view.h.
#include "platform/web/web_engine.h"

#include <map>
#include <webkit2/webkit2.h>

namespace {

// All views share their cookies, and nothing of them outlasts the program.
WebKitWebContext* GetContext()
{
    static WebKitWebContext* const context = webkit_web_context_new_ephemeral();
    return context;
}

class Engine : public WebEngine {
public:
    explicit Engine(const WebOptions& options);
    ~Engine() override;
    Engine(const Engine&) = delete;
    Engine& operator=(const Engine&) = delete;

    void Navigate(const std::string& address) override { webkit_web_view_load_uri(view_, address.c_str()); }
    void GoBack() override;
    void GoForward() override { webkit_web_view_go_forward(view_); }
    void Reload() override { webkit_web_view_reload(view_); }
    void ClearBackHistory() override { first_page_ = CountPagesBehind(); }
    GtkWidget* GetWidget() override { return GTK_WIDGET(view_); }
    void SetZoom(double zoom) override { webkit_web_view_set_zoom_level(view_, zoom); }

private:
    guint CountPagesBehind() const;
    bool Decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type);
    bool PrepareMenu(WebKitContextMenu* menu) const; // true: none is shown
    void Watch(WebKitDownload* download);
    void Report(WebKitDownload* download, WebEvent::Kind kind);

    WebOptions options_;
    WebKitWebView* view_;
    guint first_page_ = 0; // the engine can't forget pages
    std::map<WebKitDownload*, WebEvent> downloads_;
};

Engine::Engine(const WebOptions& options)
    : options_(options), view_(WEBKIT_WEB_VIEW(g_object_ref_sink(webkit_web_view_new_with_context(GetContext()))))
{
    gtk_widget_set_can_focus(GTK_WIDGET(view_), options.takes_keys);
    webkit_settings_set_hardware_acceleration_policy(webkit_web_view_get_settings(view_),
                                                     WEBKIT_HARDWARE_ACCELERATION_POLICY_NEVER);
    const auto decide = +[](WebKitWebView*, WebKitPolicyDecision* decision, WebKitPolicyDecisionType type,
                            Engine* self) -> gboolean { return self->Decide(decision, type); };
    const auto started = +[](WebKitWebContext*, WebKitDownload* download, Engine* self) { self->Watch(download); };
    const auto menu = +[](WebKitWebView*, WebKitContextMenu* items, GdkEvent*, WebKitHitTestResult*,
                          Engine* self) -> gboolean { return self->PrepareMenu(items); };
    g_signal_connect(view_, "context-menu", G_CALLBACK(menu), this);
    g_signal_connect(view_, "decide-policy", G_CALLBACK(decide), this);
    g_signal_connect(GetContext(), "download-started", G_CALLBACK(started), this);
}

Engine::~Engine()
{
    for (const auto& [download, event] : downloads_) {
        g_signal_handlers_disconnect_by_data(download, this);
        webkit_download_cancel(download);
        g_object_unref(download);
    }
    g_signal_handlers_disconnect_by_data(GetContext(), this);
    g_signal_handlers_disconnect_by_data(view_, this);
    gtk_widget_destroy(GTK_WIDGET(view_));
    g_object_unref(view_);
}

guint Engine::CountPagesBehind() const
{
    GList* pages = webkit_back_forward_list_get_back_list(webkit_web_view_get_back_forward_list(view_));
    const guint count = g_list_length(pages);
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
    for (guint i = webkit_context_menu_get_n_items(menu); i-- > 0 && CountPagesBehind() <= first_page_;) {
        WebKitContextMenuItem* item = webkit_context_menu_get_item_at_position(menu, i);
        if (webkit_context_menu_item_get_stock_action(item) == WEBKIT_CONTEXT_MENU_ACTION_GO_BACK)
            webkit_context_menu_remove(menu, item);
    }
    return options_.keeps_links_out;
}

bool Engine::Decide(WebKitPolicyDecision* decision, WebKitPolicyDecisionType type)
{
    if (type == WEBKIT_POLICY_DECISION_TYPE_RESPONSE) {
        auto* response = WEBKIT_RESPONSE_POLICY_DECISION(decision);
        if (!options_.name_download || webkit_response_policy_decision_is_mime_type_supported(response))
            return false; // attachments are downloaded by themselves
        webkit_policy_decision_download(decision);
        return true;
    }
    auto* action = webkit_navigation_policy_decision_get_navigation_action(WEBKIT_NAVIGATION_POLICY_DECISION(decision));
    const bool clicked = webkit_navigation_action_get_navigation_type(action) == WEBKIT_NAVIGATION_TYPE_LINK_CLICKED;
    const bool new_window = type == WEBKIT_POLICY_DECISION_TYPE_NEW_WINDOW_ACTION;
    if (!clicked || !(options_.keeps_links_out || new_window))
        return false;
    if (webkit_navigation_action_is_user_gesture(action))
        options_.report(
            {WebEvent::Kind::LinkClicked, webkit_uri_request_get_uri(webkit_navigation_action_get_request(action))});
    webkit_policy_decision_ignore(decision);
    return true;
}

void Engine::Watch(WebKitDownload* download)
{
    if (webkit_download_get_web_view(download) != view_)
        return;
    if (!options_.name_download)
        return webkit_download_cancel(download);
    downloads_[WEBKIT_DOWNLOAD(g_object_ref(download))] = {
        .kind = WebEvent::Kind::DownloadBegin,
        .address = webkit_uri_request_get_uri(webkit_download_get_request(download)),
        .file = options_.name_download(),
        .succeeded = true};
    const auto begin = +[](WebKitDownload* which, const char* name, Engine* self) -> gboolean {
        WebEvent& event = self->downloads_.at(which);
        event.name = name;
        g_autofree char* address = g_filename_to_uri(event.file.c_str(), nullptr, nullptr);
        webkit_download_set_allow_overwrite(which, true);
        webkit_download_set_destination(which, address);
        self->Report(which, WebEvent::Kind::DownloadBegin);
        return true;
    };
    const auto received =
        +[](WebKitDownload* which, guint64, Engine* self) { self->Report(which, WebEvent::Kind::DownloadProgress); };
    const auto failed =
        +[](WebKitDownload* which, GError*, Engine* self) { self->downloads_.at(which).succeeded = false; };
    const auto finished = +[](WebKitDownload* which, Engine* self) {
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
    WebEvent event = downloads_.at(download);
    event.kind = kind;
    event.received = webkit_download_get_received_data_length(download);
    if (WebKitURIResponse* response = webkit_download_get_response(download)) {
        event.expected = webkit_uri_response_get_content_length(response);
        event.succeeded = event.succeeded && webkit_uri_response_get_status_code(response) < 400;
    }
    options_.report(event);
}

} // namespace

extern "C" __attribute__((visibility("default"))) WebEngine* CreateWebEngine(const WebOptions& options)
{
    return new Engine(options);
}
