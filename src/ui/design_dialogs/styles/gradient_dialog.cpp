#include "document/style/default_style.h"
#include "foundation/app_folders.h"
#include "imaging/graphics_context.h"
#include "platform/system/text.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/styles/gradient_controls.h"
#include "ui/design_dialogs/styles/name_prompt.h"
#include "ui/design_dialogs/styles/style_dialogs.h"
#include "ui/design_dialogs/styles/swatch_list.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

std::vector<std::unique_ptr<CVX_VornGradient>>& Presets()
{
    return GetActiveGradientList().gradients;
}

TextId ValidateGradientName(const std::wstring& name)
{
    const auto has_it = [&](const auto& preset) {
        return !preset->preset && EqualsIgnoreCase(preset->name.ToStdString(), name);
    };
    return name.empty()                             ? text::PleaseEnterAValidNameForThe
           : std::ranges::any_of(Presets(), has_it) ? text::AGradientWithThatNameAlready
                                                    : TextId{};
}

class CVX_VornControlGradientPresets : public SwatchList {
public:
    CVX_VornControlGradientPresets() : SwatchList(L"WNDCLASS_CONTROLVORNGRADIENTPRESETS", 32) {}

private:
    int GetCount() const override { return static_cast<int>(Presets().size()); }
    std::wstring GetName(int row) const override { return Presets()[row]->name.ToStdString(); }
    void DrawSwatch(int row, CVX_GraphicsContext& swatch) const override
    {
        Presets()[row]->DrawPreview(swatch, {0, 0, swatch.Width(), swatch.Height()});
    }
};

class CVX_VornGradientDialog : public DesignDialog {
public:
    explicit CVX_VornGradientDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::gradient::Template)
    {
        const CVX_VornGradient* gradient = nullptr;
        Selection().GetCommonGradient(gradient);
        if (gradient)
            gradient_.CopyFrom(*gradient);
    }

private:
    using enum dialog::gradient_settings::Item;
    using enum dialog::gradient::Item;
    using enum dialog::gradient_presets::Item;

    void BindControls() override
    {
        const CVX_Dialog& settings = AddPage(Tabs, dialog::gradient_settings::Template, text::Settings);
        presets_.Bind(AddPage(Tabs, dialog::gradient_presets::Template, text::Presets), PresetList, PresetBar);
        presets_.choice_event.AddHandler([this](int row) { TakePreset(*Presets()[row]); });
        swatch_.Attach(Swatch, *this);
        bar_.Attach(Bar, settings);
        bar_.draws_linear = true;
        stops_.Attach(Stops, settings);
        stops_.change_event.AddHandler([this](auto&) { ShowGradient(); });

        Choice(Kind, gradient_.kind, {text::Linear, text::Radial});
        Color(StopColor, stop_color_, [this] {
            if (GradientStop* stop = stops_.GetSelectedStop())
                stop->color = stop_color_;
        });
        Button(Reverse, [this] { stops_.Reverse(); });
        Button(AddPreset, [this] { OnAddPreset(); });
        Button(RemovePreset, [this] { OnRemovePreset(); });
        EnableItems({RemovePreset}, false);
        ShowGradient();
    }

    void OnSettingChanged(ItemId) override { ShowGradient(); }

    void ShowGradient()
    {
        const GradientStop* stop = stops_.GetSelectedStop();
        if (stop)
            stop_color_ = stop->color;
        Item(Position).SetText(stop ? Format(L"%d", static_cast<int>(stop->offset * 100)) : L"");
        EnableItems({Position, StopColor}, stop != nullptr);
        DataToControls();
        swatch_.Invalidate();
        bar_.Invalidate();
        stops_.Invalidate();
    }

    void TakePreset(const CVX_VornGradient& preset)
    {
        gradient_.CopyFrom(preset);
        stops_.SelectStop(-1);
        EnableItems({RemovePreset}, !preset.preset);
    }

    void OnAddPreset()
    {
        if (!AskForName(name_request_, *this))
            return;
        auto preset = std::make_unique<CVX_VornGradient>();
        preset->kind = gradient_.kind;
        preset->stops = gradient_.stops;
        preset->name = name_request_.name;
        const CVX_FilePath file = FindFreeFile(GetAppFolderSet().gradients, name_request_.name, L"grad");
        if (!preset->SaveToFile(&file))
            ShowErrorMessageById(*this, text::Error, text::TheFileCouldNotBeWritten, file.GetPath());
        Presets().push_back(std::move(preset));
        presets_.ShowRows(presets_.GetSelected());
    }

    void OnRemovePreset()
    {
        const int row = presets_.GetSelected();
        if (row < 0 || Presets()[row]->preset || !Presets()[row]->file.Exists() || !Presets()[row]->file.Delete())
            return;
        if (GetActiveGradientList().current == Presets()[row].get())
            GetActiveGradientList().current = nullptr;
        Presets().erase(Presets().begin() + row);
        presets_.ShowRows(-1);
        presets_.Focus();
        EnableItems({RemovePreset}, false);
    }

    bool Apply() override
    {
        Selection().AddSimpleAppearanceUndoItems(*Edit(text::Gradient, Record::Items).Undo(),
                                                 CVX_UndoRecorder::Property::Fill);
        Selection().SetGradient(&gradient_);
        GetDefaultStyle().gradient = std::make_unique<CVX_VornGradient>(gradient_);
        return true;
    }

    CVX_VornGradient gradient_;
    CVX_VornColor stop_color_;
    CVX_VornRenameRequest name_request_{text::GradientTitle, text::GradientName, {}, ValidateGradientName};
    CVX_VornControlFillGradient swatch_{gradient_}, bar_{gradient_};
    CVX_VornControlFillGradientSlider stops_{gradient_};
    CVX_VornControlGradientPresets presets_;
};

} // namespace

void EditGradient(CVX_VornWorkspaceUI& workspace)
{
    if (workspace.GetCurrentPage())
        CVX_VornGradientDialog(workspace).Run();
}
