#include "platform/windows/private/gtk_desktop.h"

#include "platform/drawing/drawing.h"
#include "platform/system/cancel.h"
#include "platform/system/clock.h"
#include "platform/system/disk_call.h"
#include "platform/system/file_bytes.h"
#include "platform/system/files.h"
#include "platform/system/folders.h"
#include "platform/system/format.h"
#include "platform/system/resource.h"
#include "platform/system/text.h"
#include "platform/system/threads.h"
#include "platform/windows/private/window_core.h"

#include <algorithm>
#include <atomic>
#include <filesystem>
#include <gtk/gtk.h>

// ---- Clipboard ----

namespace {

GtkClipboard* DesktopClipboard()
{
    return gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
}

void OnOwnerChange(GtkClipboard*, GdkEvent*, gpointer)
{
    ClipboardChanged();
}

using Items = std::vector<ClipboardItem>;

void OnPaste(GtkClipboard*, GtkSelectionData* selection, guint index, gpointer data)
{
    const ClipboardItem& item = (*static_cast<const Items*>(data))[index];
    const int size = static_cast<int>(item.data.size());
    if (item.type == clipboard_text)
        gtk_selection_data_set_text(selection, item.data.c_str(), size);
    else
        gtk_selection_data_set(selection, gtk_selection_data_get_target(selection), 8,
                               reinterpret_cast<const guchar*>(item.data.data()), size);
}

void OnReplaced(GtkClipboard*, gpointer data)
{
    std::unique_ptr<Items>(static_cast<Items*>(data));
}

// Programs call the same kinds of text and pictures by many names.
std::string CommonType(const std::string& type)
{
    if (type == "UTF8_STRING" || type == "STRING" || type == "TEXT" || type == "COMPOUND_TEXT" ||
        type.starts_with("text/plain"))
        return clipboard_text;
    return type.starts_with("image/") && type != clipboard_drawing ? clipboard_picture : type;
}

std::optional<std::string> ReadPicture()
{
    GdkPixbuf* picture = gtk_clipboard_wait_for_image(DesktopClipboard());
    if (!picture)
        return std::nullopt;
    char* bytes = nullptr;
    gsize size = 0;
    std::optional<std::string> png;
    if (gdk_pixbuf_save_to_buffer(picture, &bytes, &size, "png", nullptr, "compression", "1", nullptr))
        png.emplace(bytes, size);
    g_free(bytes);
    g_object_unref(picture);
    return png;
}

} // namespace

GtkDesktop::GtkDesktop()
{
    g_signal_connect(DesktopClipboard(), "owner-change", G_CALLBACK(OnOwnerChange), nullptr);
}

GtkDesktop::~GtkDesktop()
{
    g_signal_handlers_disconnect_by_func(DesktopClipboard(), reinterpret_cast<gpointer>(OnOwnerChange), nullptr);
    gtk_clipboard_store(DesktopClipboard()); // what the user copied outlives the program
}

void GtkDesktop::OfferClipboard(Items items)
{
    if (items.empty()) {
        gtk_clipboard_set_text(DesktopClipboard(), "", 0); // what another program has can't be cleared, only replaced
        gtk_clipboard_clear(DesktopClipboard());
        return;
    }
    GtkTargetList* list = gtk_target_list_new(nullptr, 0);
    for (guint i = 0; i < items.size(); ++i) {
        if (items[i].type == clipboard_text)
            gtk_target_list_add_text_targets(list, i);
        else
            gtk_target_list_add(list, gdk_atom_intern(items[i].type.c_str(), false), 0, i);
    }
    int count = 0;
    GtkTargetEntry* targets = gtk_target_table_new_from_list(list, &count);
    auto kept = std::make_unique<Items>(std::move(items));
    if (gtk_clipboard_set_with_data(DesktopClipboard(), targets, static_cast<guint>(count), OnPaste, OnReplaced,
                                    kept.get()))
        kept.release(); // OnReplaced ends it
    // Only text means something when this program has ended.
    const auto is_text = [](const GtkTargetEntry& target) { return CommonType(target.target) == clipboard_text; };
    const GtkTargetEntry* const end = std::partition(targets, targets + count, is_text);
    if (end != targets)
        gtk_clipboard_set_can_store(DesktopClipboard(), targets, static_cast<int>(end - targets));
    gtk_target_table_free(targets, count);
    gtk_target_list_unref(list);
}

std::vector<std::wstring> GetFilePaths(const GtkSelectionData* selection)
{
    std::vector<std::wstring> paths;
    char** addresses = gtk_selection_data_get_uris(selection);
    for (char** address = addresses; address && *address; ++address) {
        if (char* path = g_filename_from_uri(*address, nullptr, nullptr)) {
            paths.push_back(FromFileBytes(path));
            g_free(path);
        }
    }
    g_strfreev(addresses);
    return paths;
}

std::vector<std::string> GtkDesktop::GetClipboardTypes()
{
    GdkAtom* atoms = nullptr;
    int count = 0;
    std::vector<std::string> types;
    if (!gtk_clipboard_wait_for_targets(DesktopClipboard(), &atoms, &count))
        return types;
    for (int i = 0; i < count; ++i) {
        char* name = gdk_atom_name(atoms[i]);
        std::string type = CommonType(name);
        g_free(name);
        if (std::find(types.begin(), types.end(), type) == types.end())
            types.push_back(std::move(type));
    }
    g_free(atoms);
    return types;
}

std::optional<std::string> GtkDesktop::ReadClipboard(const std::string& type)
{
    std::optional<std::string> data;
    if (type == clipboard_text) {
        if (char* text = gtk_clipboard_wait_for_text(DesktopClipboard())) {
            data = text;
            g_free(text);
        }
        return data;
    }
    GtkSelectionData* contents =
        gtk_clipboard_wait_for_contents(DesktopClipboard(), gdk_atom_intern(type.c_str(), false));
    int size = 0;
    if (contents && type == clipboard_files) {
        data.emplace();
        for (const std::wstring& path : GetFilePaths(contents))
            data->append(ToUtf8(path) + "\n");
    } else if (const guchar* bytes = contents ? gtk_selection_data_get_data_with_length(contents, &size) : nullptr)
        data.emplace(reinterpret_cast<const char*>(bytes), std::max(size, 0));
    if (contents)
        gtk_selection_data_free(contents);
    return !data && type == clipboard_picture ? ReadPicture() : data;
}

// ---- File dialogs ----

const char* Translated(const char* text)
{
    return g_dgettext("gtk30", text);
}

int AskUser(GtkWidget* dialog)
{
    int answer = GTK_RESPONSE_NONE;
    const auto respond = +[](GtkDialog*, int response, gpointer data) {
        *static_cast<int*>(data) = response;
        PostMessageW(nullptr, WM_NULL);
    };
    const auto close = +[](GtkDialog*, GdkEvent*, gpointer data) -> gboolean {
        *static_cast<int*>(data) = GTK_RESPONSE_DELETE_EVENT;
        PostMessageW(nullptr, WM_NULL);
        return true; // the caller ends the dialog
    };
    const gulong handlers[] = {g_signal_connect(dialog, "response", G_CALLBACK(respond), &answer),
                               g_signal_connect(dialog, "delete-event", G_CALLBACK(close), &answer)};
    // GTK keeps the input of a group for its modal dialog. What asks for one is in its group; all else of the program
    // is the layer's to disable, and a message that comes meanwhile isn't.
    if (g_autoptr(GtkWindowGroup) own = gtk_window_group_new(); !gtk_window_has_group(GTK_WINDOW(dialog)))
        gtk_window_group_add_window(own, GTK_WINDOW(dialog));
    gtk_widget_show(dialog);
    RunLoop([&] { return answer != GTK_RESPONSE_NONE; },
            [](MSG& message) {
                TranslateMessage(message);
                DispatchMessageW(message);
            });
    Core().act_time = GetTickCount(); // what comes next has been opened by the answer
    for (gulong handler : handlers)
        g_signal_handler_disconnect(dialog, handler);
    return answer;
}

namespace {

constexpr int preview_size = 240;

bool MayReplace(GtkWidget* dialog, const std::string& path)
{
    const std::filesystem::path file(path);
    const auto is_there = [&] {
        const CancelScope brief(1000); // a drive that doesn't answer may have it
        return GetFileStatus(FromFileBytes(path)) || IsCancelled();
    };
    if (!is_there()) // where it can't be looked for, saving will fail and say so
        return true;
    const auto say = [](const char* text, const std::filesystem::path& name) {
        return ToUtf8(Format(FromUtf8(Translated(text)), name.filename().string()));
    };
    GtkWidget* question =
        gtk_message_dialog_new(GTK_WINDOW(dialog), GTK_DIALOG_MODAL, GTK_MESSAGE_QUESTION, GTK_BUTTONS_NONE, "%s",
                               say("A file named “%s” already exists.  Do you want to replace it?", file).c_str());
    gtk_message_dialog_format_secondary_text(
        GTK_MESSAGE_DIALOG(question), "%s",
        say("The file already exists in “%s”.  Replacing it will overwrite its contents.", file.parent_path()).c_str());
    gtk_window_set_title(GTK_WINDOW(question), Translated("Question"));
    gtk_dialog_add_buttons(GTK_DIALOG(question), Translated("_Cancel"), GTK_RESPONSE_CANCEL, Translated("_Replace"),
                           GTK_RESPONSE_ACCEPT, nullptr);
    gtk_dialog_set_default_response(GTK_DIALOG(question), GTK_RESPONSE_CANCEL);
    const bool may = AskUser(question) == GTK_RESPONSE_ACCEPT;
    gtk_widget_destroy(question);
    return may;
}

// GTK compares letter case, but "LOGO.SVG" is a drawing as well.
std::string AnyCase(const std::wstring& pattern)
{
    std::wstring any;
    for (wchar_t c : pattern == L"*.*" ? L"*" : pattern) {
        if (ToLower(c) == ToUpper(c))
            any += c;
        else
            any += {L'[', ToLower(c), ToUpper(c), L']'};
    }
    return ToUtf8(any);
}

// A file chooser for one request.
class FileChooser {
public:
    FileChooser(FileRequest& request, const std::wstring& folder, GtkWidget* owner);
    ~FileChooser()
    {
        StopPreview();
        gtk_widget_destroy(dialog_);
    }
    FileChooser(const FileChooser&) = delete;
    FileChooser& operator=(const FileChooser&) = delete;

    std::vector<std::wstring> Run();

private:
    void AddFilters();
    void AddPreview();
    void ReadFilter();
    void ShowPreview();
    void StopPreview();
    std::vector<std::wstring> GetPaths();

    // A thread draws it: a photograph may take seconds.
    struct Preview {
        ~Preview() { cairo_surface_destroy(picture); }

        cairo_surface_t* picture = cairo_image_surface_create(CAIRO_FORMAT_ARGB32, preview_size, preview_size);
        bool is_drawn = false;
        std::atomic<bool> is_stopped = false;
    };

    FileRequest& request_;
    GtkWidget* dialog_;
    GtkFileChooser* chooser_;
    std::vector<GtkFileFilter*> filters_; // the dialog's
    GtkWidget* preview_ = nullptr;
    std::shared_ptr<Preview> next_preview_;
    Thread drawer_;
};

FileChooser::FileChooser(FileRequest& request, const std::wstring& folder, GtkWidget* owner) : request_(request)
{
    struct {
        GtkFileChooserAction action;
        int title_id; // GTK has no words of its own for these
        const wchar_t* title;
        const char* button;
    } kinds[] = {
        {GTK_FILE_CHOOSER_ACTION_OPEN, 61022, L"Open", "_Open"},
        {GTK_FILE_CHOOSER_ACTION_OPEN, 61022, L"Open", "_Open"},
        {GTK_FILE_CHOOSER_ACTION_SAVE, 61023, L"Save", "_Save"},
        {GTK_FILE_CHOOSER_ACTION_SELECT_FOLDER, 61024, L"Select a Folder", "_Select"},
    };
    const auto& [action, title_id, title, button] = kinds[static_cast<size_t>(request.kind)];
    const std::wstring caption = request.title.empty() ? LoadText(TextId{title_id}).value_or(title) : request.title;
    dialog_ = gtk_file_chooser_dialog_new(ToUtf8(caption).c_str(), owner ? GTK_WINDOW(owner) : nullptr, action,
                                          Translated("_Cancel"), GTK_RESPONSE_CANCEL, Translated(button),
                                          GTK_RESPONSE_ACCEPT, nullptr);
    gtk_window_set_modal(GTK_WINDOW(dialog_), true);
    gtk_dialog_set_default_response(GTK_DIALOG(dialog_), GTK_RESPONSE_ACCEPT);
    chooser_ = GTK_FILE_CHOOSER(dialog_);
    gtk_file_chooser_set_select_multiple(chooser_, request.kind == FileRequest::Kind::OpenSeveral);
    gtk_file_chooser_set_current_folder(chooser_, NativePath(folder).c_str());
    AddFilters();
    if (request.kind == FileRequest::Kind::Save)
        gtk_file_chooser_set_current_name(chooser_, ToUtf8(CompleteFileName(request.name, request)).c_str());
    if (request.draw_preview)
        AddPreview();
    // The columns of an empty folder are wider than the window until that changes its size. With large letters GTK
    // makes it larger than a small screen, and its buttons would lie below that.
    const auto fit = +[](GtkWindow* window, GtkWidget* near) {
        constexpr int title_bar = 40;
        int width = 0, height = 0;
        gtk_window_get_size(window, &width, &height);
        GdkWindow* place = gtk_widget_get_window(near);
        GdkRectangle work{};
        gdk_monitor_get_workarea(gdk_display_get_monitor_at_window(gdk_window_get_display(place), place), &work);
        gtk_window_resize(window, std::min(width + 1, work.width), std::min(height, work.height - title_bar));
    };
    g_signal_connect(dialog_, "map", G_CALLBACK(fit), owner ? owner : dialog_); // it has no place of its own yet
}

void FileChooser::AddFilters()
{
    for (const FileFilter& filter : request_.filters) {
        GtkFileFilter* made = gtk_file_filter_new();
        gtk_file_filter_set_name(made, ToUtf8(filter.name).c_str());
        for (const std::wstring& pattern : filter.patterns)
            gtk_file_filter_add_pattern(made, AnyCase(pattern).c_str());
        gtk_file_chooser_add_filter(chooser_, made);
        filters_.push_back(made);
    }
    if (request_.chosen_filter < filters_.size())
        gtk_file_chooser_set_filter(chooser_, filters_[request_.chosen_filter]);
    if (request_.kind != FileRequest::Kind::Save)
        return;
    // The name follows the type that the user chooses.
    const auto changed = +[](GtkFileChooser* chooser, GParamSpec*, gpointer data) {
        FileChooser& self = *static_cast<FileChooser*>(data);
        self.ReadFilter();
        char* name = gtk_file_chooser_get_current_name(chooser);
        if (name && *name)
            gtk_file_chooser_set_current_name(chooser, ToUtf8(CompleteFileName(FromUtf8(name), self.request_)).c_str());
        g_free(name);
    };
    g_signal_connect(chooser_, "notify::filter", G_CALLBACK(changed), this);
}

void FileChooser::ReadFilter()
{
    const auto chosen = std::find(filters_.begin(), filters_.end(), gtk_file_chooser_get_filter(chooser_));
    if (chosen != filters_.end())
        request_.chosen_filter = static_cast<size_t>(chosen - filters_.begin());
}

void FileChooser::AddPreview()
{
    preview_ = gtk_image_new();
    gtk_widget_set_size_request(preview_, preview_size, preview_size);
    gtk_widget_set_margin_end(preview_, 12); // as GTK leaves on its other side
    gtk_widget_show(preview_);
    gtk_file_chooser_set_preview_widget(chooser_, preview_);
    gtk_file_chooser_set_use_preview_label(chooser_, false);
    gtk_file_chooser_set_preview_widget_active(chooser_, false); // until a file is marked
    const auto update = +[](GtkFileChooser*, gpointer data) { static_cast<FileChooser*>(data)->ShowPreview(); };
    g_signal_connect(chooser_, "update-preview", G_CALLBACK(update), this);
}

void FileChooser::StopPreview()
{
    if (next_preview_)
        next_preview_->is_stopped = true;
    drawer_.Wait();
}

void FileChooser::ShowPreview()
{
    StopPreview();
    gtk_image_clear(GTK_IMAGE(preview_));
    char* marked = gtk_file_chooser_get_preview_filename(chooser_);
    const std::wstring path = marked ? FromFileBytes(marked) : L"";
    g_free(marked);
    if (path.empty())
        return gtk_file_chooser_set_preview_widget_active(chooser_, false);

    struct Drawn {
        FileChooser& chooser;
        std::shared_ptr<Preview> preview;
    };
    const auto show = +[](gpointer data) -> gboolean {
        const auto& [chooser, preview] = *static_cast<Drawn*>(data);
        if (!preview->is_stopped) { // else the chooser may be gone
            gtk_image_set_from_surface(GTK_IMAGE(chooser.preview_), preview->picture);
            gtk_file_chooser_set_preview_widget_active(chooser.chooser_, preview->is_drawn);
        }
        return G_SOURCE_REMOVE;
    };
    next_preview_ = std::make_shared<Preview>();
    drawer_.Start([this, path, show, preview = next_preview_] {
        const CancelScope scope([preview] { return preview->is_stopped.load(); });
        if (IsRegularFile(path) && AwaitFile(path)) {
            const HDC dc = CreateSurfaceDC(preview->picture);
            preview->is_drawn = request_.draw_preview(path, dc, {preview_size, preview_size});
            DeleteDC(dc);
        }
        g_idle_add_full(G_PRIORITY_DEFAULT, show, new Drawn{*this, preview},
                        [](gpointer data) { delete static_cast<Drawn*>(data); });
    });
}

std::vector<std::wstring> FileChooser::GetPaths()
{
    std::vector<std::wstring> paths;
    GSList* names = gtk_file_chooser_get_filenames(chooser_);
    for (GSList* name = names; name; name = name->next)
        paths.push_back(FromFileBytes(static_cast<const char*>(name->data)));
    g_slist_free_full(names, g_free);
    return paths;
}

std::vector<std::wstring> FileChooser::Run()
{
    while (AskUser(dialog_) == GTK_RESPONSE_ACCEPT) {
        std::vector<std::wstring> paths = GetPaths();
        ReadFilter();
        if (paths.empty())
            continue;
        if (request_.kind != FileRequest::Kind::Save)
            return paths;
        // Only the complete name tells whether a file is replaced.
        paths[0] = AcceptFileName(paths[0], request_);
        if (MayReplace(dialog_, NativePath(paths[0])))
            return paths;
    }
    return {};
}

} // namespace

std::vector<std::wstring> GtkDesktop::ChooseFiles(FileRequest& request)
{
    // Left to itself, GTK would offer the folder that the program was started in.
    static std::wstring last_folder = SHGetSpecialFolderPathW(CSIDL_PERSONAL);
    GtkWidget* owner = GetNativeWindow(GetAncestor(request.owner, GA_ROOT));
    std::vector<std::wstring> paths =
        FileChooser(request, request.folder.empty() ? last_folder : request.folder, owner).Run();
    if (!paths.empty())
        last_folder = paths.front().substr(0, paths.front().rfind(L'/') + 1);
    return paths;
}

// ---- Other programs ----

namespace {

bool Launch(const char* address)
{
    GdkAppLaunchContext* context = gdk_display_get_app_launch_context(gdk_display_get_default());
    const bool launched = g_app_info_launch_default_for_uri(address, G_APP_LAUNCH_CONTEXT(context), nullptr);
    g_object_unref(context);
    return launched;
}

std::string FolderOf(const std::string& address)
{
    return address.substr(0, address.rfind('/') + 1);
}

// A desktop without such a file manager at least shows the folder.
void OnShown(GObject* connection, GAsyncResult* result, gpointer data)
{
    const std::unique_ptr<std::string> address(static_cast<std::string*>(data));
    if (GVariant* answer = g_dbus_connection_call_finish(G_DBUS_CONNECTION(connection), result, nullptr))
        g_variant_unref(answer);
    else
        Launch(FolderOf(*address).c_str());
}

} // namespace

bool GtkDesktop::OpenAddress(const std::string& address, bool in_file_manager)
{
    if (!in_file_manager)
        return Launch(address.c_str());
    GDBusConnection* connection = g_bus_get_sync(G_BUS_TYPE_SESSION, nullptr, nullptr);
    if (!connection)
        return Launch(FolderOf(address).c_str());
    const char* const addresses[] = {address.c_str(), nullptr};
    g_dbus_connection_call(connection, "org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                           "org.freedesktop.FileManager1", "ShowItems", g_variant_new("(^ass)", addresses, ""), nullptr,
                           G_DBUS_CALL_FLAGS_NONE, -1, nullptr, OnShown,
                           std::make_unique<std::string>(address).release());
    g_object_unref(connection);
    return true;
}
