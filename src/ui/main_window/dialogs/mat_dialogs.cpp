// A mat's width, as these dialogs show it, is the project's mat_hu, and its height the project's mat_wu.
#include "ui/main_window/dialogs/mat_dialogs.h"

#include "foundation/language.h"
#include "foundation/settings/preferences.h"
#include "platform/system/text.h"
#include "resources/dialogs/projects.h"
#include "resources/strings/bars.h"
#include "resources/strings/design.h"
#include "resources/strings/panels.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/lengths.h"
#include "ui/workspace/workspace.h"

#include <algorithm>
#include <cmath>

namespace {

// Whole thousandths let sizes be compared exactly with ==, which FindEntry and OnSizeTyped rely on
// to match the boxes with a list entry.
struct MatSize { // in thousandths of an inch
    int32_t width, height;
    friend bool operator==(const MatSize&, const MatSize&) = default;
};

// One side of a mat. It keeps its exact value through changes of the unit, until the user types another.
class SideBox : public CVX_ControlEditBoxMeasure {
public:
    // The limits come in thousandths of an inch, both inclusive. The little arrows start out in
    // inches; ShowSide sets their range again for the unit it shows.
    void SetUp(ItemId item, const CVX_Dialog& dialog, int32_t least, int32_t most)
    {
        least_ = least;
        most_ = most;
        Attach(item, dialog);
        SetInputFilter(InputFilter::Decimal);
        AddLittleArrows(least / 1000.0, most / 1000.0, 1);
    }

    // factor_ turns thousandths into the shown unit. At 2.54 cm to the inch, 8270 becomes 21.0058
    // and stands in the box as 21.01. shown_ is read back only after SetValue, so that it holds
    // the text exactly as the control has formatted it.
    void ShowSide(int32_t thousandths, MatUnits units, int decimals = 2)
    {
        value_ = thousandths;
        factor_ = UnitFactor(units) / 1000;
        SetUnit(MeasureUnitOf(units));
        SetSteps(least_ * factor_, most_ * factor_, 1);
        SetValue(value_ * factor_, 0, decimals);
        shown_ = GetText();
    }

    // Text that still equals shown_ gives back value_ and not the rounded number: 21.01 cm would
    // otherwise read as 8272 instead of 8270, and each change of unit could shift the size a
    // little. Typed numbers are clamped to 0 to 1e9 before rounding, so the result fits an int32_t
    // and a negative entry becomes 0.
    int32_t GetSide() const // 0 for what is no number
    {
        if (GetText() == shown_)
            return value_;
        return static_cast<int32_t>(std::lround(std::clamp(GetValue().value_or(0) / factor_, 0.0, 1e9)));
    }

    bool IsInRange() const { return GetSide() >= least_ && GetSide() <= most_; }
    // The limits in the message are converted with factor_, so the user reads them in the unit
    // that the box shows. The focus then goes to the box that is wrong.
    bool Check() // and tells the user
    {
        if (IsInRange())
            return true;
        ShowErrorMessageById(GetParent(), text::InvalidInput, text::TheMatSizeMustBeBetween, least_ * factor_,
                             most_ * factor_);
        Focus();
        return false;
    }

private:
    int32_t least_ = 0, most_ = 0, value_ = 0;
    double factor_ = 1;
    std::wstring shown_;
};

struct SizeBoxes {
    // The maxima go crosswise, because the width shown here is the project's mat_hu and the height
    // its mat_wu.
    void SetUpForMat(ItemId width_item, ItemId height_item, const CVX_Dialog& dialog)
    {
        width.SetUp(width_item, dialog, MinimumMatSide, MaximumMatHeight);
        height.SetUp(height_item, dialog, MinimumMatSide, MaximumMatWidth);
    }
    // The boxes are filled one after the other, so for a moment they hold a mixed size. Going from
    // 12 x 12 to 24 x 24 passes through 24 x 12, which OnSizeTyped would take for a custom size if
    // is_showing did not hold it back.
    void Show(MatSize size, MatUnits units, int decimals = 2)
    {
        is_showing = true;
        width.ShowSide(size.width, units, decimals);
        height.ShowSide(size.height, units, decimals);
        is_showing = false;
    }
    MatSize Get() const { return {width.GetSide(), height.GetSide()}; }
    // The height is not checked when the width has failed, so the user gets one message at a time.
    bool Check() { return width.Check() && height.Check(); }

    SideBox width, height;
    bool is_showing = false; // their texts change, and not by the user
};

// ---- New project ----

struct Preset {
    const wchar_t* text;
    MatSize size;
};
constexpr Preset presets[] = {
    {L"12\" x 12\"", {12000, 12000}}, {L"12\" x 24\"", {12000, 24000}},       {L"24\" x 24\"", {24000, 24000}},
    {L"8.5\" x 11\"", {8500, 11000}}, {L"A3 (29.7 x 42 cm)", {11690, 16540}}, {L"A4 (21 x 29.7 cm)", {8270, 11690}},
};

// Asks for the name, size, orientation and units of a new project. The size list and the two boxes
// follow each other: choosing an entry fills the boxes, and typing a size that differs from the
// entry moves the list to its last one, the custom size.
class CVX_VornNewProjectDialog : public CVX_Dialog {
public:
    explicit CVX_VornNewProjectDialog(const CVX_VornWorkspaceUI& workspace) : workspace_(workspace) {}

    std::unique_ptr<CVX_VornProject> project; // after OK

protected:
    using enum dialog::new_project::Item;
    // With six presets at 0 to 5, the separator takes 6 and the first named size is entry 7.
    static constexpr int first_named = std::size(presets) + 1; // behind a separator

    void BindControls() override
    {
        name_.Attach(Name, *this);
        sizes_.Attach(Sizes, *this);
        orientation_.Attach(Orientation, *this);
        units_.Attach(Units, *this);
        boxes_.SetUpForMat(Width, Height, *this);
    }

    // The order of entries is a contract. GetNamedSize and GetSizeOf count on presets, separator,
    // named sizes and then the custom entry, and the positions in the other two lists are cast
    // straight to MatOrientation and MatUnits.
    void InitControls() override
    {
        for (const Preset& preset : presets)
            sizes_.AddString(preset.text);
        sizes_.AddSeparator();
        for (const CVX_VornMatSize& size : GetPreferences().mat_sizes)
            sizes_.AddString(size.Describe());
        sizes_.AddStringById(text::CustomSize);
        for (const TextId text : {text::HorizontalLandscape, text::VerticalPortrait})
            orientation_.AddStringById(text);
        for (const TextId text : {text::Inches, text::Mm, text::Cm})
            units_.AddStringById(text);
    }

    // The size comes from the current project, else from the remembered one if the preferences ask
    // for that, else from the first preset. The units must be selected before the boxes are shown,
    // since GetUnits reads them from the list.
    void DataToControls() override
    {
        const CVX_VornPreferences& preferences = GetPreferences();
        MatSize size = presets[0].size;
        MatOrientation orientation = MatOrientation::Vertical;
        if (const CVX_VornProject* current = workspace_.GetCurrentProject()) {
            size = {current->mat_hu, current->mat_wu};
            orientation = current->mat_orientation;
        } else if (preferences.remember_last_mat_size) {
            // The material is known more finely, and mostly as large.
            const auto thousandths = [](int32_t hundredths, int32_t material) {
                // A material of 11693 gives 1169 when divided by 10, so for a mat of 1169
                // hundredths the finer 11693 is taken. If they disagree, 1200 hundredths simply
                // become 12000. The clamp keeps the multiplication within int32_t.
                return material / 10 == hundredths ? material : std::clamp(hundredths, 0, 1'000'000) * 10;
            };
            size = {thousandths(preferences.last_mat_yu, preferences.last_material_hu),
                    thousandths(preferences.last_mat_xu, preferences.last_material_wu)};
            orientation = preferences.last_mat_orientation ? MatOrientation::Horizontal : MatOrientation::Vertical;
        }
        name_.SetText(workspace_.GetDataList().GetNextUntitledName().ToStdString());
        orientation_.SetCurSel(static_cast<int>(orientation));
        units_.SetCurSel(static_cast<int>(workspace_.GetUnits()));
        boxes_.Show(size, GetUnits());
        // A size from a project or from the preferences may lie outside the limits; one bad side
        // is enough to fall back to 12 x 12 inches for both.
        if (!boxes_.width.IsInRange() || !boxes_.height.IsInRange())
            boxes_.Show(presets[0].size, GetUnits());
        sizes_.SetCurSel(FindEntry(boxes_.Get()));
    }

    // On a change of unit, boxes_.Get() is evaluated before Show starts, so the old text is still
    // read with the old factor.
    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Sizes && notice == Notice::Chosen)
            OnMatSizeSelected();
        else if (id == Units && notice == Notice::Chosen)
            boxes_.Show(boxes_.Get(), GetUnits());
        else if ((id == Width || id == Height) && notice == Notice::Edited)
            OnSizeTyped();
        return CVX_Dialog::OnCommand(id, notice);
    }

    // Everything is checked before the project is made, so a refused OK leaves `project` empty.
    bool ControlsToData() override
    {
        if (name_.GetText().empty()) {
            name_.Focus();
            return false;
        }
        if (!boxes_.Check())
            return false;
        // The name is remembered because several named sizes can have the same measures; FindEntry
        // uses it to pick the right one next time.
        if (const CVX_VornMatSize* named = GetNamedSize(sizes_.GetCurSel()))
            GetPreferences().last_mat_custom = named->name;
        project = std::make_unique<CVX_VornProject>();
        project->title = CVX_WideBuffer(name_.GetText());
        project->mat_orientation = static_cast<MatOrientation>(orientation_.GetCurSel());
        project->mat_units = GetUnits();
        // The shown height goes first, as it is the project's mat_wu.
        project->SetMatSizeRaw(boxes_.Get().height, boxes_.Get().width);
        return true;
    }

private:
    // A negative index, for no selection, counts as the first entry.
    MatUnits GetUnits() const { return static_cast<MatUnits>(std::max(units_.GetCurSel(), 0)); }

    // Null for presets, the separator, the custom entry and no selection. The pointer leads into
    // the list in the preferences, so it must not be kept across a change of that list.
    static const CVX_VornMatSize* GetNamedSize(int entry)
    {
        const CVX_VornMatSizeList& named = GetPreferences().mat_sizes;
        return entry >= first_named && entry - first_named < std::ssize(named) ? &named[entry - first_named] : nullptr;
    }

    // Empty for the separator, the custom entry and no selection, so these never equal a real
    // size.
    static std::optional<MatSize> GetSizeOf(int entry)
    {
        if (const CVX_VornMatSize* named = GetNamedSize(entry))
            return MatSize{named->width, named->height};
        return entry >= 0 && entry < std::ssize(presets) ? std::optional(presets[entry].size) : std::nullopt;
    }

    // Presets come first and match by size alone. A named size must also bear the name last used;
    // with another name it is passed over, and the custom entry at the end is the answer when
    // nothing matches.
    int FindEntry(MatSize size) const
    {
        const int last = sizes_.GetCount() - 1;
        for (int entry = 0; entry < last; entry++) {
            const CVX_VornMatSize* named = GetNamedSize(entry);
            if (GetSizeOf(entry) == size && (!named || EqualsIgnoreCase(named->name, GetPreferences().last_mat_custom)))
                return entry;
        }
        return last;
    }

    // Choosing the custom entry leaves the boxes as they are. Named sizes get three decimals, so
    // that 8125 shows in inches as 8.125 and not rounded to two places.
    void OnMatSizeSelected()
    {
        const int entry = sizes_.GetCurSel();
        if (const std::optional<MatSize> size = GetSizeOf(entry))
            boxes_.Show(*size, GetUnits(), entry < first_named ? 2 : 3);
    }

    // An entry without a size differs from whatever is typed, so the list then stays on the custom
    // entry. Typing the measures of a preset by hand does not select that preset again.
    void OnSizeTyped()
    {
        if (!boxes_.is_showing && GetSizeOf(sizes_.GetCurSel()) != boxes_.Get())
            sizes_.SetCurSel(sizes_.GetCount() - 1);
    }

    const CVX_VornWorkspaceUI& workspace_;
    CVX_ControlEditBox name_;
    CVX_ControlDropList sizes_, orientation_, units_;
    SizeBoxes boxes_;
};

// ---- Mat size, and the sizes that the user has named ----

class CVX_VornCustomMatSizeDialog : public CVX_Dialog {
public:
    explicit CVX_VornCustomMatSizeDialog(const CVX_VornProject& project)
        : size{project.mat_hu, project.mat_wu}, first_units_(project.mat_units)
    {
    }

    // Starts as the project's size, and holds the confirmed one after OK.
    MatSize size;

protected:
    using enum dialog::custom_mat_size::Item;
    // The same order as the texts that InitControls adds, which is not the order of the new
    // project dialog. Positions are therefore looked up here and never cast to MatUnits.
    static constexpr MatUnits listed_units[] = {MatUnits::Inches, MatUnits::Centimeters, MatUnits::Millimeters};

    void BindControls() override
    {
        boxes_.SetUpForMat(Width, Height, *this);
        units_.Attach(Units, *this);
        presets_.Attach(Presets, *this);
        save_.Attach(SaveAsPreset, *this);
        name_.Attach(Name, *this);
    }

    void InitControls() override
    {
        for (const TextId text : {text::InchesUnit, text::CmUnit, text::MmUnit})
            units_.AddStringById(text);
        units_.SetCurSel(static_cast<int>(std::ranges::find(listed_units, first_units_) - listed_units));
        boxes_.Show(size, GetUnits());
        presets_.AddColumnById(text::Presets, std::max(200, presets_.GetWidth() - theme::ScrollBarWidth));
        FillPresetList();
    }

    // Removals change the preferences at once, without waiting for OK. The rows stand in the order
    // of mat_sizes, so a row's index is also the index of the size to erase; the list is filled
    // again after each removal to keep this true.
    bool OnCommand(ItemId id, Notice notice) override
    {
        CVX_VornMatSizeList& named = GetPreferences().mat_sizes;
        if (id == Units && notice == Notice::Chosen) {
            boxes_.Show(boxes_.Get(), GetUnits());
        } else if (id == SaveAsPreset) {
            EnableControls();
        } else if (id == Remove && presets_.GetSelectedIndex() >= 0) {
            named.erase(named.begin() + presets_.GetSelectedIndex());
            FillPresetList();
        } else if (id == RemoveAll) {
            named.clear();
            FillPresetList();
        }
        return CVX_Dialog::OnCommand(id, notice);
    }

    void OnRowChanged(ItemId, RowChange, int) override { EnableControls(); }

    // `size` has to be set before SavePreset, which stores it under the name. If SavePreset
    // refuses, the dialog's answer is refused too.
    bool ControlsToData() override
    {
        if (!boxes_.Check())
            return false;
        size = boxes_.Get();
        return !save_.IsChecked() || SavePreset(name_.GetText());
    }

private:
    MatUnits GetUnits() const { return listed_units[std::max(units_.GetCurSel(), 0)]; }

    void EnableControls()
    {
        name_.Enable(save_.IsChecked());
        Item(Remove).Enable(presets_.GetSelectedIndex() >= 0);
        Item(RemoveAll).Enable(presets_.GetItemCount() > 0);
    }

    // Sizes saved in inches are written out here with two decimals, so 12000 x 24000 reads 12.00 x
    // 24.00; the other units use the size's own description. EnableControls follows, as the
    // selection and the row count have changed.
    void FillPresetList()
    {
        presets_.DeleteAllItems();
        for (const CVX_VornMatSize& named : GetPreferences().mat_sizes) {
            const std::wstring text = named.units == MatUnits::Inches
                                          ? Format(TranslateName(L"%s (%.2f x %.2f inch)"), named.name,
                                                   named.width / 1000.0, named.height / 1000.0)
                                          : named.Describe();
            presets_.InsertItem({.index = presets_.GetItemCount(), .text = text});
        }
        EnableControls();
    }

    // Returns false when the name is empty or when the user answers the question about an existing
    // name with anything but Yes.
    bool SavePreset(const std::wstring& name)
    {
        if (name.empty()) {
            ShowErrorMessageById(*this, text::InvalidInput, text::PleaseEnterANameForTheMat);
            name_.Focus();
            return false;
        }
        CVX_VornMatSizeList& all = GetPreferences().mat_sizes;
        CVX_VornMatSize* named = all.FindByName(name);
        if (named && ShowMessageBoxById({*this, MB_YESNOCANCEL | MB_ICONWARNING}, text::InvalidInput,
                                        text::AMatSizeWithTheName, name) != IDYES)
            return false;
        // A new name gets an entry at the end. An existing entry keeps its name and its place in
        // the list, and only its units and measures are replaced.
        if (!named)
            named = &all.emplace_back(CVX_VornMatSize{.name = name});
        *named = {named->name, GetUnits(), size.width, size.height};
        return true;
    }

    const MatUnits first_units_;
    SizeBoxes boxes_;
    CVX_ControlDropList units_;
    CVX_ControlListView presets_;
    CVX_ControlCheckBox save_;
    CVX_ControlEditBox name_;
};

// ---- Material size ----

class CVX_VornCustomMaterialSizeDialog : public CVX_Dialog {
public:
    MatSize size{};

protected:
    using enum dialog::custom_material_size::Item;

    void BindControls() override
    {
        // Both sides may run from 2 to 40 inches.
        boxes_.width.SetUp(Width, *this, 2000, 40000);
        boxes_.height.SetUp(Height, *this, 2000, 40000);
    }
    void DataToControls() override { boxes_.Show(size, MatUnits::Inches); }
    // Unlike the mat dialogs, a side out of range brings no message here, only the focus to the
    // first box that is wrong.
    bool ControlsToData() override
    {
        for (SideBox* box : {&boxes_.width, &boxes_.height}) {
            if (!box->IsInRange()) {
                box->Focus();
                return false;
            }
        }
        size = boxes_.Get();
        return true;
    }

private:
    SizeBoxes boxes_;
};

} // namespace

// The dialog builds the project only on a valid OK, and ownership then passes to the workspace.
void AskForNewProject(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornNewProjectDialog dialog(workspace);
    if (dialog.DoModal(dialog::new_project::Template, workspace) == IDOK)
        workspace.AddProject(std::move(dialog.project));
}

// There must be a current project, as it is dereferenced without a test.
void AskForMatSize(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornCustomMatSizeDialog dialog(*workspace.GetCurrentProject());
    if (dialog.DoModal(dialog::custom_mat_size::Template, workspace) == IDOK)
        workspace.SetMatSize(dialog.size.width, dialog.size.height);
    workspace.Notify(Change::Preferences); // named sizes come and go also with Cancel
}

void AskForMaterialSize(CVX_VornWorkspaceUI& workspace)
{
    const CVX_VornProject& project = *workspace.GetCurrentProject();
    CVX_VornCustomMaterialSizeDialog dialog;
    // Set before DoModal, because DataToControls fills the boxes from it. The material follows the
    // mat's convention: the shown width is the hu side, and the height goes first when it is
    // handed back.
    dialog.size = {project.material_hu, project.material_wu};
    if (dialog.DoModal(dialog::custom_material_size::Template, workspace) == IDOK)
        workspace.SetMaterialSize(dialog.size.height, dialog.size.width);
}
