// One panel of the tool options: a template whose controls are tied to settings.
#pragma once

#include "ui/main_window/bars/bar.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/controls/slider.h"
#include "ui/toolkit/controls/tooltips.h"

// After each change all controls show what the settings hold now, so a value that is refused goes back by itself.
class CVX_VornFooterSectionUI : public Bar {
public:
    enum class Shown {
        Number,
        Length,   // inches, in the project's units
        Fraction, // in percent
        Zoom,     // percent, "150 %"
    };
    struct Box {
        ItemId item;
        Shown shown = Shown::Number;
        int decimals = 0;
        double minimum, maximum, step; // of the arrows, in what is shown
    };
    using Getter = std::function<double()>;
    using Setter = std::function<void(double)>;

    explicit CVX_VornFooterSectionUI(CVX_VornWorkspaceUI& workspace) : Bar(workspace, theme::ToolOptionsGround) {}

    CVX_VornWorkspaceUI& GetWorkspace() const { return workspace_; }
    using Bar::GetZoomPercent;
    using Bar::ZoomTo;

    // Setting it up, once it has its window
    void AddBox(const Box& box, Getter get, Setter set);
    void AddSlider(ItemId item, int minimum, int maximum, Getter get, Setter set);
    void AddList(ItemId item, std::initializer_list<TextId> string_ids, Getter get, Setter set); // the index
    void AddCheckBox(ItemId item, bool& setting, std::function<void()> on_change = {});
    void AddButton(ItemId item, IconId icon, TextId tooltip, std::function<void()> action);

    void DataToControls() override;
    bool OnValueChanged(int value, CVX_Control& control) override;

protected:
    bool OnCommand(ItemId id, Notice notice) override;
    bool OnSlide(SliderMove move, CVX_Control& control) override;

private:
    struct Tie {
        std::shared_ptr<CVX_Control> control;
        std::function<void()> show, store;
        std::optional<Notice> notice{}; // by which it tells of a change
    };
    template<class Control>
    std::shared_ptr<Control> Bind(ItemId item);
    bool Store(ItemId item, std::optional<Notice> notice = {});

    std::vector<Tie> ties_;
    Tooltips tooltips_;
    bool storing_ = false;
};
