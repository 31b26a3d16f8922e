// What the sections of the properties panel have in common.
#pragma once

#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box_measure.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/workspace/workspace.h"

// Saved layouts hold these numbers.
enum class SectionId : int32_t { Document = 2, PosSize = 3, Appearance = 4, Style = 5, Text = 6, Layers = 7 };

// A child dialog that shows the selection or the project, and edits it. The side bar decides where it is seen.
class CVX_VornPropertiesSectionUI4 : public CVX_Dialog {
public:
    explicit CVX_VornPropertiesSectionUI4(CVX_VornWorkspaceUI& workspace);

    void DataToControls() override {}
    virtual void OnChanges(Changes) {} // every section hears of all that the panel watches

protected:
    void OnInitDialog() override;

    void Bind(CVX_Control& control, ItemId item, TextId tip = {});
    void AddTip(ItemId item, TextId tip);
    void ShowItem(ItemId item, bool shown);
    void EnableItem(ItemId item, bool enabled);

    // Buttons need no member of their own.
    struct IconButton {
        ItemId item;
        IconId icon;
        TextId tip;
    };
    void BindButton(const IconButton& button);
    void SetChecked(ItemId item, bool checked);
    bool IsChecked(ItemId item) const;

    // None while it stands for no object: a folder counts as what is in it, an emptied text as one that is yet to come.
    CVX_VornSelection* GetCountedSelection() const;

    CVX_VornWorkspaceUI& workspace_;

private:
    Tooltips tooltips_;
    std::vector<std::unique_ptr<CVX_ControlButtonSticky>> buttons_;
};
using PropertySection = CVX_VornPropertiesSectionUI4;

bool HoldsPen(int32_t holder); // of the current machine

std::unique_ptr<PropertySection> MakeDocumentSection(CVX_VornWorkspaceUI& workspace);
std::unique_ptr<PropertySection> MakePosSizeSection(CVX_VornWorkspaceUI& workspace);
std::unique_ptr<PropertySection> MakeAppearanceSection(CVX_VornWorkspaceUI& workspace);
std::unique_ptr<PropertySection> MakeStyleSection(CVX_VornWorkspaceUI& workspace);
std::unique_ptr<PropertySection> MakeTextSection(CVX_VornWorkspaceUI& workspace);
// `on_select` is called whenever the list has changed the selection.
std::unique_ptr<PropertySection> MakeLayersSection(CVX_VornWorkspaceUI& workspace, std::function<void()> on_select);

// A number box that knows whether the user has changed it, so that passing through it applies no rounded value.
template<class Box>
class PropertyBox : public Box {
public:
    struct Steps {
        double minimum, maximum, step;
    };
    void SetUp(CVX_Dialog& section, InputFilter filter, Steps steps, int decimals)
    {
        this->SetInputFilter(filter);
        this->AddLittleArrows(steps.minimum, steps.maximum, steps.step);
        this->SetDecimals(decimals);
        this->ReportTo(section);
    }

    void Present(double value, int decimals)
    {
        this->SetDouble(value, 1, decimals);
        Remember();
    }
    void PresentText(std::wstring_view text)
    {
        CVX_ControlEditBox::SetText(text);
        Remember();
    }
    // The objects differ and the old text stays: typing that same number counts then.
    void KeepForMixed() { mixed_ = true; }

    // What the user has entered since the last call. Text that is no number gives way to the old one.
    std::optional<double> TakeInput()
    {
        if (this->GetText() == shown_ && !(mixed_ && typed_))
            return std::nullopt;
        const std::optional<double> value = this->GetDouble();
        if (!value)
            CVX_ControlEditBox::SetText(shown_);
        shown_ = this->GetText();
        typed_ = false;
        return value;
    }

private:
    void Remember()
    {
        shown_ = this->GetText();
        mixed_ = typed_ = false;
        if (this->HasFocus()) // what is typed next is another value
            this->SelectAll();
    }
    void OnTyped() override { typed_ = true; }

    std::wstring shown_;
    bool mixed_ = false, typed_ = false;
};
using NumberBox = PropertyBox<CVX_ControlEditBox>;
using MeasureBox = PropertyBox<CVX_ControlEditBoxMeasure>;

// A drop list that has one more row, its last, while the selected objects differ.
class ChoiceList : public CVX_ControlDropList {
public:
    void Fill(std::initializer_list<TextId> string_ids);
    void Fill(const std::vector<std::wstring>& texts);
    void Present(int row, bool mixed = false);
    std::optional<int> GetChoice() const; // none for that row

    std::wstring mixed_text = L"---------";

private:
    int regular_rows_ = 0;
};

// Icons of the program's resources, loaded when they are first drawn.
class IconSet {
public:
    IconSet() = default;
    ~IconSet();
    IconSet(const IconSet&) = delete;
    IconSet& operator=(const IconSet&) = delete;

    void Draw(HDC dc, IconId id, const CVX_Rect& area, COLORREF ground, bool enabled = true); // in the middle

private:
    std::vector<std::pair<IconId, HICON>> icons_;
};
