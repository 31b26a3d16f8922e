#include "ui/cut/dialogs/test_cut_dialog.h"

#include "resources/dialogs/cut.h"
#include "ui/cut/device_task.h"
#include "ui/cut/dialogs/tool_dialog.h"

namespace {

// What is tried here is kept by "Save" only.
class CVX_VornCutterTestCutDialog : public ToolDialog {
public:
    explicit CVX_VornCutterTestCutDialog(const CutContext& cut) : ToolDialog(cut), trial_(cut.GetSettings())
    {
        controls_.trial = &trial_;
    }

private:
    using enum dialog::test_cut_of_gcc::Item;

    void DataToControls() override
    {
        controls_.LoadToolData();
        OnToolDataShown();
    }

    bool ControlsToData() override { return controls_.SaveControls(); }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (controls_.OnCommand(id, notice))
            return true;
        if (id == IDOK && ControlsToData())
            trial_.Keep();
        if (id != TestCut)
            return CVX_Dialog::OnCommand(id, notice);
        if (ControlsToData())
            RunTestCut(cut_, *controls_.GetShownTool(), *this);
        return true;
    }

    bool OnClose() override
    {
        EndModal(IDCANCEL);
        return true;
    }

    ToolTrial trial_;
};

} // namespace

std::unique_ptr<CVX_Dialog> CreateTestCutDialog(const CutContext& cut)
{
    return std::make_unique<CVX_VornCutterTestCutDialog>(cut);
}
