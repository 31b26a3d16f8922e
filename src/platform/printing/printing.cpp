#include "platform/printing/printing.h"

#include "platform/printing/desktop_printing.h"
#include "platform/windows/private/window_core.h"

#include <utility>

namespace {

StandInPrinter* stand_in = nullptr;

bool Confirm(PrinterSetup& setup, std::vector<PrintOption>& options)
{
    std::vector<PrintOption> answers = options;
    if (stand_in->in_dialog && !stand_in->in_dialog(answers))
        return false;
    setup = stand_in->setup;
    options = answers;
    return true;
}

} // namespace

class StandInJob : public PrintJob {
public:
    explicit StandInJob(std::vector<PageRange> pages) { pages_ = std::move(pages); }
    ~StandInJob() override
    {
        if (stand_in && is_sending_)
            stand_in->held_ = nullptr;
    }

    PrinterPage* StartDoc(const std::wstring& name) override
    {
        name_ = name;
        if (stand_in->paper)
            page_.emplace(stand_in->paper, stand_in->setup.metrics);
        else if (!stand_in->pdf_path.empty())
            page_.emplace(stand_in->pdf_path, stand_in->setup.metrics);
        return page_ ? &*page_ : nullptr;
    }

    bool EndDoc(std::function<void()> on_sent) override
    {
        if (!page_ || !page_->Finish())
            return false;
        is_sending_ = true;
        stand_in->documents.push_back(name_);
        stand_in->held_ = [this, on_sent = std::move(on_sent)] {
            is_sending_ = false;
            failure_ = stand_in->refusal;
            on_sent();
        };
        if (!stand_in->holds_jobs)
            stand_in->ReleaseJob();
        return true;
    }

private:
    std::wstring name_;
    std::optional<PrinterPage> page_;
};

StandInPrinter::StandInPrinter()
{
    stand_in = this;
}

StandInPrinter::~StandInPrinter()
{
    stand_in = nullptr;
}

void StandInPrinter::ReleaseJob()
{
    if (held_)
        std::exchange(held_, nullptr)();
}

std::optional<PrinterSetup> GetDefaultPrinter()
{
    if (stand_in)
        return stand_in->setup;
    return Core().headless ? std::nullopt : desktop::GetDefaultPrinter();
}

bool ShowPrintSetup(HWND owner, const std::wstring& title, PrinterSetup& setup)
{
    if (std::vector<PrintOption> none; stand_in)
        return Confirm(setup, none);
    return !Core().headless && desktop::ShowPrintSetup(owner, title, setup);
}

std::unique_ptr<PrintJob> ShowPrintDialog(HWND owner, PrinterSetup& setup, std::vector<PrintOption>& options,
                                          int current_page)
{
    const std::vector<PageRange> current = {{current_page, current_page}};
    if (stand_in)
        return Confirm(setup, options) ? std::make_unique<StandInJob>(stand_in->pages.value_or(current)) : nullptr;
    return Core().headless ? nullptr : desktop::ShowPrintDialog(owner, setup, options, current_page);
}
