#include "ui/cut/device_task.h"

#include "cutting/catalogue/cutter_brand.h"
#include "resources/dialogs/cut.h"
#include "resources/dialogs/toolkit.h"
#include "resources/strings/cut_window.h"
#include "ui/cut/cut_errors.h"
#include "ui/toolkit/progress_hud.h"
#include "ui/toolkit/timer.h"

namespace {

// Stays until the driver has given up, also after Cancel.
class TaskWindow : public CVX_PleaseWaitDialog {
public:
    TaskWindow(std::function<void()> task, uint32_t deadline)
        : CVX_PleaseWaitDialog({.can_cancel = true}), task_(std::move(task)), deadline_(deadline)
    {
    }

    void Run(CVX_Window owner)
    {
        DoModal(dialog::please_wait::Template, owner);
        worker_.Wait(); // the end of the session closes the window too
    }

    CVX_VornProgress progress;
    bool timed_out = false;

private:
    void InitControls() override
    {
        CVX_PleaseWaitDialog::InitControls();
        deadline_timer_.Once(static_cast<int>(deadline_));
        const auto run = [this] {
            task_();
            Later([this] { EndModal(IDOK); });
        };
        if (!worker_.Start(run))
            run();
    }
    bool OnCommand(ItemId id, Notice) override { return id != IDCANCEL || OnClose(); }
    bool OnClose() override
    {
        progress.cancelled = true;
        deadline_timer_.Stop();
        Item(IDCANCEL).Enable(false);
        return true;
    }

    const std::function<void()> task_;
    const uint32_t deadline_;
    Thread worker_;
    Timer deadline_timer_{*this, [this] {
                              timed_out = true;
                              OnClose();
                          }};
};

class TestConnectionDialog : public CVX_Dialog {
public:
    explicit TestConnectionDialog(Brand brand) : brand_(brand) {}

private:
    void InitControls() override
    {
        using enum Brand;
        const bool touches = IsSilhouette(brand_) || brand_ == Xyron || brand_ == Summa || brand_ == HoustonInstrument;
        if (!touches)
            Item(dialog::test_connection::Promise).SetTextById(text::ThisTestWillNotLowerThe);
    }

    const Brand brand_;
};

void RunTest(const CutContext& cut, CVX_Window owner,
             const std::function<bool(CVX_VornDevice&, CVX_VornProgress*)>& test)
{
    // The model may have been changed since the cut's driver was made.
    const std::unique_ptr<CVX_VornDevice> device = cut.GetCutter().CreateDevice();
    if (!device)
        return;
    device->log = cut.device.log;
    const auto task = [&](CVX_VornProgress* progress) { return test(*device, progress); };
    if (RunDeviceTask(owner, *device, task) == TaskResult::Failed)
        ReportCutError(*device, owner);
}

} // namespace

TaskResult RunDeviceTask(CVX_Window owner, CVX_VornDevice& device, const std::function<bool(CVX_VornProgress*)>& task,
                         uint32_t deadline)
{
    bool done = false;
    TaskWindow window([&] { done = task(&window.progress); }, deadline);
    device.error_code = DeviceError::None;
    window.Run(owner);
    device.SetProgress(nullptr);
    if (done)
        return TaskResult::Done;
    if (window.timed_out)
        device.error_code = DeviceError::NoAnswer;
    return window.progress.cancelled && !window.timed_out ? TaskResult::Cancelled : TaskResult::Failed;
}

void RunTestConnection(const CutContext& cut, CVX_Window owner)
{
    if (TestConnectionDialog(cut.GetCutter().brand.id).DoModal(dialog::test_connection::Template, owner) == IDOK)
        RunTest(cut, owner, [&](CVX_VornDevice& device, CVX_VornProgress* progress) {
            return device.TestCut(&cut.project, progress);
        });
}

void RunTestCut(const CutContext& cut, const CVX_VornCutterSettingsToolData& tool, CVX_Window owner)
{
    RunTest(cut, owner, [&](CVX_VornDevice& device, CVX_VornProgress* progress) {
        return device.TestPattern(&cut.project, tool, progress);
    });
}

void RunMatTask(const CutContext& cut, MatAction action, CVX_Window owner)
{
    CVX_VornDevice& device = cut.device;
    RunDeviceTask(owner, device, [&](CVX_VornProgress* progress) {
        const auto move = action == MatAction::Load     ? &CVX_VornDevice::LoadMat
                          : action == MatAction::Unload ? &CVX_VornDevice::UnloadMat
                                                        : &CVX_VornDevice::ToggleMat;
        const bool done = device.OpenForControl(&cut.project, progress) && (device.*move)();
        device.Close();
        return done;
    });
}
