// "Layers": the list with its scroll bar, and buttons that add a folder and delete the selection.
#include "resources/dialogs/panels.h"
#include "resources/icons.h"
#include "resources/strings/panels.h"
#include "ui/canvas/tool.h"
#include "ui/command_ids.h"
#include "ui/panels/layers_list.h"
#include "ui/toolkit/timer.h"

#include <algorithm>

namespace {

namespace item = dialog::layers_section;

// Passes changes in the workspace on to the list and lays out list, scroll bar and buttons. The
// list sets the range of the scroll bar, and the scroll bar repaints the list when its position
// changes.
class CVX_VornPropertiesSectionUI4Layers : public PropertySection {
public:
    CVX_VornPropertiesSectionUI4Layers(CVX_VornWorkspaceUI& workspace, std::function<void()> on_select)
        : PropertySection(workspace), list_(workspace, scroll_bar_, std::move(on_select))
    {
    }

private:
    void BindControls() override
    {
        Bind(list_, item::List);
        Bind(scroll_bar_, item::ScrollBar);
        BindButton({item::AddFolder, icon::AddFolder, text::AddLayerFolder});
        BindButton({item::Delete, icon::DeleteLayer, text::DeleteLayer});
        scroll_bar_.position_event.AddHandler([this](long) { list_.Invalidate(); });
    }

    void OnChanges(Changes changes) override
    {
        // A new project starts at the top; the position is reset before Refresh sets the new
        // range.
        if (changes.Has(Change::Project))
            scroll_bar_.SetPos(0);
        if (!changes.Has(Change::Objects | Change::Selection))
            return;
        // Marked even when the refresh is put off below, because a paint in between would
        // otherwise use rows of objects that may be gone.
        list_.MarkRowsStale();
        if (IsTyping() && !changes.Has(Change::Project))
            return refresh_timer_.Once(typing_pause); // a long text takes a while to draw, and would hold up each key
        list_.Refresh();
        // Comes after Refresh, as scrolling depends on the new range.
        if (changes.Has(Change::SelectionAnnounced))
            list_.ScrollToSelection();
    }

    bool IsTyping() const
    {
        // The selection is null when there is nothing to select in.
        const CVX_VornSelection* selection = workspace_.GetSelection();
        return selection && selection->GetSingleText() && IsTextTool(workspace_.GetToolType());
    }

    void DataToControls() override { list_.Refresh(); }

    void OnSize(int width, int height) override
    {
        constexpr int button = 24, margin = 3;
        // At a height of 200 the list ends at 170 and the buttons take 173 to 197. The lower limit
        // of 0 keeps a tiny section from getting inverted rectangles.
        const int right = std::max(width - theme::ScrollBarWidth, 0),
                  bottom = std::max(height - button - 2 * margin, 0);
        list_.SetRect({0, 0, right, bottom});
        scroll_bar_.SetRect({right, 0, width, bottom});
        Item(item::AddFolder).SetRect({2 * margin, bottom + margin, 2 * margin + button, bottom + margin + button});
        Item(item::Delete)
            .SetRect({3 * margin + button, bottom + margin, 3 * margin + button + button, bottom + margin + button});
        // The number of whole rows in view depends on the height, and the scroll range on that
        // number.
        list_.Refresh();
    }

    bool OnMouseWheel(int turn, UINT) override
    {
        // One row per message, however far the wheel has turned; a positive turn scrolls up.
        list_.ScrollBy((turn < 0) - (turn > 0));
        return true;
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (notice == Notice::Clicked && id == item::AddFolder)
            return workspace_.RunCommand(command::AddLayerFolder);
        if (notice != Notice::Clicked || id != item::Delete)
            return false;
        // Tools finish first, so the deletion acts on the selection they leave.
        workspace_.NotifyTools();
        workspace_.DeleteSelectionAndRefresh();
        return true;
    }

    // Declared before the list, which holds a reference to it, so it outlives the list.
    CVX_ControlScrollBar scroll_bar_;
    CVX_VornControlLayers list_;

    static constexpr int typing_pause = 300;
    Timer refresh_timer_{*this, [this] { list_.Refresh(); }};
};

} // namespace

std::unique_ptr<PropertySection> MakeLayersSection(CVX_VornWorkspaceUI& workspace, std::function<void()> on_select)
{
    return std::make_unique<CVX_VornPropertiesSectionUI4Layers>(workspace, std::move(on_select));
}
