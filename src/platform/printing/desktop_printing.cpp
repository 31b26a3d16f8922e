#include "platform/printing/desktop_printing.h"

#include "platform/system/text.h"
#include "platform/windows/dialog.h"
#include "platform/windows/private/gtk_desktop.h"

#include <algorithm>
#include <cairo-pdf.h>
#include <cairo-ps.h>
#include <cmath>
#include <cups/cups.h>
#include <gtk/gtk.h>
#include <gtk/gtkunixprint.h>
#include <span>

namespace {

template<class Object>
using Owned = std::unique_ptr<Object, decltype([](Object* object) { g_object_unref(object); })>;

// In inches
struct Sheet {
    double width, height;
    double left = 0, top = 0, right = 0, bottom = 0; // where the printer can't print
};

// Only pictures are made at this resolution, and a finer one would take gigabytes.
PrinterMetrics ToMetrics(const Sheet& sheet, int dots_per_inch)
{
    const int resolution = std::clamp(dots_per_inch, 300, 600);
    const auto dots = [&](double inches) {
        return static_cast<int>(std::lround(std::clamp(inches, 0.0, 1e4) * resolution));
    };
    return {.dots_per_inch = {resolution, resolution},
            .paper = {dots(sheet.width), dots(sheet.height)},
            .offset = {dots(sheet.left), dots(sheet.top)},
            .printable = {dots(sheet.width - sheet.right) - dots(sheet.left),
                          dots(sheet.height - sheet.bottom) - dots(sheet.top)}};
}

// Upright. A real printer lists its papers with their margins; a file has none.
Sheet MeasurePaper(GtkPrinter* printer, GtkPaperSize* size)
{
    constexpr double points_per_inch = 72, alike = 0.02;
    Sheet sheet = {gtk_paper_size_get_width(size, GTK_UNIT_INCH), gtk_paper_size_get_height(size, GTK_UNIT_INCH)};
    if (gtk_printer_is_virtual(printer))
        return sheet;
    if (gtk_printer_get_hard_margins(printer, &sheet.top, &sheet.bottom, &sheet.left, &sheet.right)) {
        for (double* margin : {&sheet.left, &sheet.top, &sheet.right, &sheet.bottom})
            *margin /= points_per_inch;
    }
    GList* papers = gtk_printer_list_papers(printer);
    bool found = false;
    for (GList* entry = papers; entry; entry = entry->next) {
        GtkPageSetup* paper = GTK_PAGE_SETUP(entry->data);
        const bool fits = std::abs(gtk_page_setup_get_paper_width(paper, GTK_UNIT_INCH) - sheet.width) < alike &&
                          std::abs(gtk_page_setup_get_paper_height(paper, GTK_UNIT_INCH) - sheet.height) < alike;
        // The same size may be there once more, without borders.
        if (!fits || (found && !gtk_paper_size_is_equal(gtk_page_setup_get_paper_size(paper), size)))
            continue;
        found = true;
        sheet.left = gtk_page_setup_get_left_margin(paper, GTK_UNIT_INCH);
        sheet.top = gtk_page_setup_get_top_margin(paper, GTK_UNIT_INCH);
        sheet.right = gtk_page_setup_get_right_margin(paper, GTK_UNIT_INCH);
        sheet.bottom = gtk_page_setup_get_bottom_margin(paper, GTK_UNIT_INCH);
    }
    g_list_free_full(papers, g_object_unref);
    return sheet;
}

Sheet MeasureSheet(GtkPrinter* printer, GtkPageSetup* page)
{
    const Sheet upright = MeasurePaper(printer, gtk_page_setup_get_paper_size(page));
    const double ends = std::max(upright.top, upright.bottom), sides = std::max(upright.left, upright.right);
    switch (gtk_page_setup_get_orientation(page)) { // which way a page is turned is up to the printer
    case GTK_PAGE_ORIENTATION_PORTRAIT: return upright;
    case GTK_PAGE_ORIENTATION_REVERSE_PORTRAIT: return {upright.width, upright.height, sides, ends, sides, ends};
    default: return {upright.height, upright.width, ends, sides, ends, sides};
    }
}

std::string StoreChoices(GtkPrintSettings* settings, GtkPageSetup* page)
{
    g_autoptr(GKeyFile) file = g_key_file_new();
    gtk_print_settings_to_key_file(settings, file, nullptr);
    gtk_page_setup_to_key_file(page, file, nullptr);
    g_autofree char* text = g_key_file_to_data(file, nullptr, nullptr);
    return text;
}

// The library's own default is Letter, unless the user has set another one for the queue.
bool FindDefaultPaper(http_t* spooler, cups_dest_t* queue, cups_dinfo_t* about, cups_size_t& paper)
{
    const char* name = cupsGetOption("media", queue->num_options, queue->options);
    if (!name)
        name = ippGetString(cupsFindDestDefault(spooler, queue, about, "media"), 0, nullptr);
    return (name && cupsGetDestMediaByName(spooler, queue, about, name, 0, &paper)) ||
           cupsGetDestMediaDefault(spooler, queue, about, 0, &paper);
}

std::vector<PageRange> GetChosenPages(GtkPrintSettings* settings, int current_page)
{
    const GtkPrintPages choice = gtk_print_settings_get_print_pages(settings);
    if (choice == GTK_PRINT_PAGES_ALL)
        return {{0, LastPage}};
    if (choice != GTK_PRINT_PAGES_RANGES)
        return {{current_page, current_page}};
    int count = 0;
    g_autofree GtkPageRange* ranges = gtk_print_settings_get_page_ranges(settings, &count);
    std::vector<PageRange> pages;
    for (const GtkPageRange& range : std::span(ranges, count))
        pages.push_back({range.start, range.end < 0 ? LastPage : range.end}); // "3-" is open
    return pages;
}

// ---- The job ----

class DesktopJob : public PrintJob {
public:
    DesktopJob(GtkPrinter* printer, GtkPrintSettings* settings, GtkPageSetup* page, const PrinterMetrics& metrics,
               std::vector<PageRange> pages);
    ~DesktopJob() override;

    PrinterPage* StartDoc(const std::wstring& name) override;
    bool EndDoc(std::function<void()> on_sent) override;

private:
    using Listener = std::shared_ptr<std::function<void(const GError*)>>; // GTK may outlast this object

    const Owned<GtkPrinter> printer_;
    const Owned<GtkPrintSettings> settings_;
    const Owned<GtkPageSetup> page_setup_;
    const PrinterMetrics metrics_;
    Owned<GtkPrintJob> job_;
    std::optional<PrinterPage> page_;
    const Listener on_sent_ = std::make_shared<Listener::element_type>();
};

DesktopJob::DesktopJob(GtkPrinter* printer, GtkPrintSettings* settings, GtkPageSetup* page,
                       const PrinterMetrics& metrics, std::vector<PageRange> pages)
    : printer_(GTK_PRINTER(g_object_ref(printer))), settings_(gtk_print_settings_copy(settings)),
      page_setup_(gtk_page_setup_copy(page)), metrics_(metrics)
{
    pages_ = std::move(pages);
    gtk_print_settings_set_print_pages(settings_.get(), GTK_PRINT_PAGES_ALL); // of the job, which has only those
    gtk_print_settings_set_page_set(settings_.get(), GTK_PAGE_SET_ALL);
    // A page that is shrunk to fit the margins no longer matches its cut.
    gtk_print_settings_set(settings_.get(), "cups-print-scaling", "none");
}

DesktopJob::~DesktopJob()
{
    constexpr gint64 patience = 20 * G_USEC_PER_SEC;
    *on_sent_ = [this](const GError*) { is_sending_ = false; };
    for (const gint64 end = g_get_monotonic_time() + patience; is_sending_ && g_get_monotonic_time() < end;) {
        if (!g_main_context_iteration(nullptr, false))
            g_usleep(1000);
    }
    *on_sent_ = [](const GError*) {};
}

PrinterPage* DesktopJob::StartDoc(const std::wstring& name)
{
    job_.reset(gtk_print_job_new(ToUtf8(name).c_str(), printer_.get(), settings_.get(), page_setup_.get()));
    g_autoptr(GError) error = nullptr;
    cairo_surface_t* paper = gtk_print_job_get_surface(job_.get(), &error);
    if (error)
        failure_ = FromUtf8(error->message);
    if (!paper || cairo_surface_status(paper) != CAIRO_STATUS_SUCCESS)
        return nullptr;
    const double width = gtk_page_setup_get_paper_width(page_setup_.get(), GTK_UNIT_POINTS);
    const double height = gtk_page_setup_get_paper_height(page_setup_.get(), GTK_UNIT_POINTS);
    if (cairo_surface_get_type(paper) == CAIRO_SURFACE_TYPE_PDF)
        cairo_pdf_surface_set_size(paper, width, height);
    else if (cairo_surface_get_type(paper) == CAIRO_SURFACE_TYPE_PS)
        cairo_ps_surface_set_size(paper, width, height);
    return &page_.emplace(paper, metrics_);
}

bool DesktopJob::EndDoc(std::function<void()> on_sent)
{
    if (!page_ || !page_->Finish())
        return false;
    is_sending_ = true;
    *on_sent_ = [this, on_sent = std::move(on_sent)](const GError* error) {
        is_sending_ = false;
        if (error)
            failure_ = FromUtf8(error->message);
        on_sent();
    };
    const auto sent =
        +[](GtkPrintJob*, gpointer data, const GError* error) { (**static_cast<Listener*>(data))(error); };
    const auto forget = +[](gpointer data) { std::unique_ptr<Listener>(static_cast<Listener*>(data)); };
    gtk_print_job_send(job_.get(), sent, std::make_unique<Listener>(on_sent_).release(), forget);
    return true;
}

// ---- The dialog ----

class PrintDialog {
public:
    PrintDialog(HWND owner, const PrinterSetup& setup, int current_page = 0);
    ~PrintDialog() { gtk_widget_destroy(window_); }
    PrintDialog(const PrintDialog&) = delete;
    PrintDialog& operator=(const PrintDialog&) = delete;

    void OnlyChoose(const std::wstring& title);
    void AddOptionBoxes(const std::vector<PrintOption>& options);
    void ReadOptionBoxes(std::vector<PrintOption>& options) const;
    std::unique_ptr<PrintJob> Run(PrinterSetup& setup);

private:
    GtkWidget* window_;
    GtkPrintUnixDialog* dialog_;
    std::vector<GtkWidget*> boxes_;
    const int current_page_;
};

PrintDialog::PrintDialog(HWND owner, const PrinterSetup& setup, int current_page) : current_page_(current_page)
{
    GtkWidget* parent = GetBackend().GetNativeWindow(GetAncestor(owner, GA_ROOT));
    window_ = gtk_print_unix_dialog_new(nullptr, parent ? GTK_WINDOW(parent) : nullptr);
    dialog_ = GTK_PRINT_UNIX_DIALOG(window_);
    gtk_window_set_modal(GTK_WINDOW(window_), true);
    gtk_print_unix_dialog_set_manual_capabilities(dialog_, GTK_PRINT_CAPABILITY_GENERATE_PDF);
    gtk_print_unix_dialog_set_embed_page_setup(dialog_, true);
    gtk_print_unix_dialog_set_current_page(dialog_, current_page);

    g_autoptr(GKeyFile) file = g_key_file_new();
    g_key_file_load_from_data(file, setup.choices.data(), setup.choices.size(), G_KEY_FILE_NONE, nullptr);
    const Owned<GtkPrintSettings> settings(gtk_print_settings_new());
    gtk_print_settings_load_key_file(settings.get(), file, nullptr, nullptr);
    gtk_print_settings_set_print_pages(settings.get(), GTK_PRINT_PAGES_CURRENT);
    gtk_print_settings_set_n_copies(settings.get(), 1);
    if (setup.name.empty()) // there is no printer
        gtk_print_settings_set_printer(settings.get(), Translated("Print to File"));
    if (const Owned<GtkPageSetup> page{gtk_page_setup_new_from_key_file(file, nullptr, nullptr)})
        gtk_print_unix_dialog_set_page_setup(dialog_, page.get());
    gtk_print_unix_dialog_set_settings(dialog_, settings.get()); // last: it chooses the printer, whose papers are shown
}

// The print button would ask whether a file may be replaced.
void PrintDialog::OnlyChoose(const std::wstring& title)
{
    gtk_window_set_title(GTK_WINDOW(window_), ToUtf8(title).c_str());
    GtkWidget* print = gtk_dialog_get_widget_for_response(GTK_DIALOG(window_), GTK_RESPONSE_OK);
    GtkWidget* ok = gtk_dialog_add_button(GTK_DIALOG(window_), Translated("_OK"), GTK_RESPONSE_ACCEPT);
    g_object_bind_property(print, "sensitive", ok, "sensitive", G_BINDING_SYNC_CREATE);
    gtk_widget_hide(print);
    gtk_dialog_set_default_response(GTK_DIALOG(window_), GTK_RESPONSE_ACCEPT);
}

// Below the tabs, where they are always seen
void PrintDialog::AddOptionBoxes(const std::vector<PrintOption>& options)
{
    GtkWidget* column = gtk_box_new(GTK_ORIENTATION_VERTICAL, 2);
    gtk_container_set_border_width(GTK_CONTAINER(column), 10);
    for (const PrintOption& option : options) {
        GtkWidget* box = boxes_.emplace_back(gtk_check_button_new_with_label(ToUtf8(option.text).c_str()));
        gtk_toggle_button_set_active(GTK_TOGGLE_BUTTON(box), option.checked);
        gtk_container_add(GTK_CONTAINER(column), box);
    }
    gtk_widget_show_all(column);
    gtk_box_pack_start(GTK_BOX(gtk_dialog_get_content_area(GTK_DIALOG(window_))), column, false, false, 0);
}

void PrintDialog::ReadOptionBoxes(std::vector<PrintOption>& options) const
{
    for (size_t i = 0; i < boxes_.size(); ++i)
        options[i].checked = gtk_toggle_button_get_active(GTK_TOGGLE_BUTTON(boxes_[i]));
}

std::unique_ptr<PrintJob> PrintDialog::Run(PrinterSetup& setup)
{
    const ModalRun others_wait(GetTopLevelWindows());
    const int answer = AskUser(window_);
    GtkPrinter* printer = gtk_print_unix_dialog_get_selected_printer(dialog_);
    if (!printer || (answer != GTK_RESPONSE_OK && answer != GTK_RESPONSE_ACCEPT))
        return nullptr;
    const Owned<GtkPrintSettings> settings(gtk_print_unix_dialog_get_settings(dialog_));
    GtkPageSetup* page = gtk_print_unix_dialog_get_page_setup(dialog_);
    setup = {FromUtf8(gtk_printer_get_name(printer)),
             ToMetrics(MeasureSheet(printer, page), gtk_print_settings_get_resolution(settings.get())),
             StoreChoices(settings.get(), page)};
    return std::make_unique<DesktopJob>(printer, settings.get(), page, setup.metrics,
                                        GetChosenPages(settings.get(), current_page_));
}

} // namespace

bool desktop::ShowPrintSetup(HWND owner, const std::wstring& title, PrinterSetup& setup)
{
    PrintDialog dialog(owner, setup);
    dialog.OnlyChoose(title);
    return dialog.Run(setup) != nullptr;
}

std::unique_ptr<PrintJob> desktop::ShowPrintDialog(HWND owner, PrinterSetup& setup, std::vector<PrintOption>& options,
                                                   int current_page)
{
    PrintDialog dialog(owner, setup, current_page);
    dialog.AddOptionBoxes(options);
    std::unique_ptr<PrintJob> job = dialog.Run(setup);
    if (job)
        dialog.ReadOptionBoxes(options);
    return job;
}

// Not through GTK, which looks for all printers of the network first: this is asked at every start.
std::optional<PrinterSetup> desktop::GetDefaultPrinter()
{
    constexpr int patience = 1;             // second
    constexpr double units_per_inch = 2540; // hundredths of a millimetre
    const std::unique_ptr<http_t, decltype(&httpClose)> spooler(
        httpConnect2(cupsServer(), ippPort(), nullptr, AF_UNSPEC, cupsEncryption(), 1, 1000 * patience, nullptr),
        httpClose);
    if (!spooler)
        return std::nullopt;
    httpSetTimeout(spooler.get(), patience, nullptr, nullptr);
    cups_dest_t* queue = cupsGetNamedDest(spooler.get(), nullptr, nullptr);
    cups_dinfo_t* about = queue ? cupsCopyDestInfo(spooler.get(), queue) : nullptr;
    std::optional<PrinterSetup> setup;
    if (cups_size_t paper{}; about && FindDefaultPaper(spooler.get(), queue, about, paper)) {
        int across = 0, down = 0;
        ipp_res_t unit = IPP_RES_PER_INCH;
        if (ipp_attribute_t* resolution = cupsFindDestDefault(spooler.get(), queue, about, "printer-resolution"))
            across = ippGetResolution(resolution, 0, &down, &unit);
        const Sheet sheet = {paper.width / units_per_inch, paper.length / units_per_inch,
                             paper.left / units_per_inch,  paper.top / units_per_inch,
                             paper.right / units_per_inch, paper.bottom / units_per_inch};
        setup = PrinterSetup{FromUtf8(queue->name), ToMetrics(sheet, across)};
    }
    cupsFreeDestInfo(about);
    cupsFreeDests(queue ? 1 : 0, queue);
    return setup;
}
