// The desktop's own print dialog, printing to a file.
#include "desktop/hands.h"
#include "platform/printing/printing.h"
#include "testing/disk.h"
#include "testing/printed_sheet.h"

#include <atomic>
#include <gtk/gtk.h>

// The one that is chosen in the list
static void FindPaper(GtkWidget* widget, gpointer name)
{
    // Unlike foreach, forall also visits internal children, so combo boxes inside composite
    // widgets are found. A combo box is a container itself, so the walk goes on to the checks
    // below instead of returning.
    if (GTK_IS_CONTAINER(widget))
        gtk_container_forall(GTK_CONTAINER(widget), FindPaper, name);
    GtkTreeIter row;
    if (!GTK_IS_COMBO_BOX(widget) || !gtk_combo_box_get_active_iter(GTK_COMBO_BOX(widget), &row))
        return;
    GtkTreeModel* list = gtk_combo_box_get_model(GTK_COMBO_BOX(widget));
    if (gtk_tree_model_get_column_type(list, 0) != G_TYPE_OBJECT) // papers
        return;
    // The model hands out a new reference, which g_autoptr gives back.
    g_autoptr(GtkPageSetup) paper = nullptr;
    gtk_tree_model_get(list, &row, 0, &paper, -1);
    *static_cast<std::string*>(name) = gtk_paper_size_get_name(gtk_page_setup_get_paper_size(paper));
}

TEST(RealPrinting, APageGoesToAFileAtItsTrueSize)
{
    ASSERT_TRUE(OpenPlatform(false));
    g_object_set(gtk_settings_get_default(), "gtk-print-backends", "file", nullptr); // never a real printer
    const TemporaryFolder folder;
    const std::wstring path = folder.Path(L"sheet.pdf");
    PrinterSetup setup;
    setup.choices = "[Print Settings]\nprinter=Print to File\noutput-uri=file://" + ToUtf8(path) +
                    "\n[Page Setup]\nName=iso_a3\nWidth=297\nHeight=420\nMarginTop=5\nMarginBottom=5\nMarginLeft=5\n"
                    "MarginRight=5\nOrientation=landscape\n";
    std::vector<PrintOption> options = {{L"One", true}, {L"Two"}};

    // Written by this thread and read by the one that plays the keys.
    std::atomic<bool> closed = false;
    Thread hands;
    ASSERT_TRUE(hands.Start([&] { // the button waits for the list of printers
        while (!closed)
            std::ignore = std::system("xdotool search --onlyvisible --name '^Print$' windowfocus sleep 0.2 key alt+p "
                                      ">/dev/null 2>&1 || sleep 0.1");
    }));
    std::string shown_paper;
    // The plus turns the lambda into the plain function pointer that g_timeout_add takes. The
    // timer fires inside the dialog's own loop, while this function is blocked in ShowPrintDialog,
    // and the last paper seen stays in shown_paper.
    const auto look = +[](gpointer name) -> gboolean {
        g_autoptr(GList) windows = gtk_window_list_toplevels();
        for (GList* window = windows; window; window = window->next)
            FindPaper(GTK_WIDGET(window->data), name);
        return G_SOURCE_CONTINUE;
    };
    const guint timer = g_timeout_add(20, look, &shown_paper);
    std::unique_ptr<PrintJob> job = ShowPrintDialog(nullptr, setup, options, 0);
    g_source_remove(timer);
    // This must come before the wait, since the other thread presses keys until it sees the flag.
    closed = true;
    hands.Wait();
    std::ignore = std::system("xdotool keyup p keyup alt"); // it dies with the keys down when the dialog goes at once
    ASSERT_TRUE(job);
    EXPECT_TRUE(options[0].checked && !options[1].checked);
    EXPECT_EQ(shown_paper, "iso_a3");

    const PrinterPage* page = job->StartDoc(L"Sheet");
    ASSERT_TRUE(page);
    const int inch = page->metrics.dots_per_inch.cx;
    // In dots, from 1 to 11 inches across and 2 to 3 inches down. The ink found in the file must
    // have the same bounds in inches.
    FillRect(page->GetDC(), {inch, 2 * inch, 11 * inch, 3 * inch}, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    ASSERT_TRUE(job->EndDoc([] {}));
    // The file is read back below, so the sending has to be over first.
    EXPECT_TRUE(RunUntil([&] { return !job->IsSending(); }));
    EXPECT_FALSE(job->GetFailure());
    job.reset();

    const PrintedSheet sheet(path);
    // The A3 sheet of 297 by 420 mm lies in landscape, so it is 420 / 25.4 = 16.54 inches wide and
    // 11.69 high.
    ExpectInk(sheet.GetPaper(), {0, 0, 420 / 25.4, 297 / 25.4});
    ExpectInk(sheet.FindInk(), {1, 2, 11, 3});
    ClosePlatform();
}
