// The desktop's own print dialog, printing to a file.
#include "desktop/hands.h"
#include "platform/printing/printing.h"
#include "testing/disk.h"
#include "testing/printed_sheet.h"

#include <atomic>
#include <gtk/gtk.h>

TEST(RealPrinting, APageGoesToAFileAtItsTrueSize)
{
    ASSERT_TRUE(OpenPlatform(false));
    g_object_set(gtk_settings_get_default(), "gtk-print-backends", "file", nullptr); // never a real printer
    const TemporaryFolder folder;
    const std::wstring path = folder.Path(L"sheet.pdf");
    PrinterSetup setup;
    setup.choices = "[Print Settings]\nprinter=Print to File\noutput-uri=file://" + ToUtf8(path) +
                    "\n[Page Setup]\nName=iso_a4\nWidth=210\nHeight=297\nMarginTop=5\nMarginBottom=5\nMarginLeft=5\n"
                    "MarginRight=5\nOrientation=landscape\n";
    std::vector<PrintOption> options = {{L"One", true}, {L"Two"}};

    std::atomic<bool> closed = false;
    Thread hands;
    ASSERT_TRUE(hands.Start([&] { // the button waits for the list of printers
        while (!closed)
            std::ignore = std::system("xdotool search --onlyvisible --name '^Print$' windowfocus sleep 0.2 key alt+p "
                                      ">/dev/null 2>&1 || sleep 0.1");
    }));
    std::unique_ptr<PrintJob> job = ShowPrintDialog(nullptr, setup, options, 0);
    closed = true;
    hands.Wait();
    std::ignore = std::system("xdotool keyup p keyup alt"); // it dies with the keys down when the dialog goes at once
    ASSERT_TRUE(job);
    EXPECT_TRUE(options[0].checked && !options[1].checked);

    const PrinterPage* page = job->StartDoc(L"Sheet");
    ASSERT_TRUE(page);
    const int inch = page->metrics.dots_per_inch.cx;
    FillRect(page->GetDC(), {inch, 2 * inch, 11 * inch, 3 * inch}, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    ASSERT_TRUE(job->EndDoc([] {}));
    EXPECT_TRUE(RunUntil([&] { return !job->IsSending(); }));
    EXPECT_FALSE(job->GetFailure());
    job.reset();

    const PrintedSheet sheet(path);
    ExpectInk(sheet.GetPaper(), {0, 0, 297 / 25.4, 210 / 25.4});
    ExpectInk(sheet.FindInk(), {1, 2, 11, 3});
    ClosePlatform();
}
