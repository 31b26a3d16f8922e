// The effects that put a new object behind the selection.
#include "operations/effects/shadows.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"

namespace {

constexpr ValueBox::Steps offset_steps = {-100, 100, 0.1};

class CVX_VornFxDialog_DropShadow : public FxDialogOf<CVX_VornFxDropShadow, dialog::drop_shadow::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::drop_shadow::Item;

    void BindControls() override
    {
        Length(XOffset, settings_.x_offset).Arrows(offset_steps);
        Length(YOffset, settings_.y_offset).Arrows(offset_steps);
        Length(Inset, settings_.inset).Arrows({0, 100, 0.1});
        Color(ShadowColor, settings_.color);
        Check(RemoveForeground, settings_.remove_foreground);
    }

    ObjectPtr BuildShadow(bool for_preview)
    {
        settings_.preview_mode = for_preview;
        return effect_.Apply() ? effect_.CreateResultGroup() : nullptr;
    }

    void Preview() override
    {
        ObjectPtr shadow;
        const bool finished = Compute([&] { shadow = BuildShadow(true); });
        canvas_preview_.Show(finished ? std::move(shadow) : nullptr, TemporaryList::Lower);
    }

    bool Apply() override
    {
        ObjectPtr shadow;
        if (!workspace_.WorkOnDocuments([&] { shadow = BuildShadow(false); }, *this))
            return false;
        if (!shadow)
            return true;
        shadow->name = L"Shadow";
        if (!InsertBehindSelection(Edit(GetText(), Record::Items), std::move(shadow)))
            return false;
        Selection().Clear();
        return true;
    }
};

class CVX_VornFxDialog_CastShadow : public FxDialogOf<CVX_VornFxCastShadow, dialog::cast_shadow::Template> {
    using FxDialogOf::FxDialogOf;
    using enum dialog::cast_shadow::Item;

    void BindControls() override
    {
        Number(LightX, settings_.light_x, 3).Arrows(offset_steps);
        Number(LightY, settings_.light_y, 3).Arrows(offset_steps);
        Number(LightZ, settings_.light_z, 3).Arrows(offset_steps);
        Number(ViewX, settings_.view_x, 3).Arrows(offset_steps);
        Number(ViewY, settings_.view_y, 3).Arrows(offset_steps);
        Number(ViewZ, settings_.view_z, 3).Arrows(offset_steps);
        Color(ShadowColor, settings_.color);
        settings_.remove_foreground = false;
        Check(RemoveForeground, settings_.remove_foreground);
    }

    void Preview() override
    {
        ObjectPtr shadow;
        const bool finished = Compute([&] { shadow = effect_.Apply() ? effect_.CreateResultGroup() : nullptr; });
        canvas_preview_.Show(finished ? std::move(shadow) : nullptr, TemporaryList::Lower);
    }

    bool Apply() override
    {
        if (Selection().IsEmpty())
            return true;
        ObjectPtr shadow;
        const auto compute = [&] {
            if (!effect_.Apply())
                return;
            effect_.FitResultCurves();
            shadow = effect_.CreateResultGroup();
        };
        if (!workspace_.WorkOnDocuments(compute, *this) || !shadow)
            return false;
        shadow->name = L"Shadow";
        return InsertBehindSelection(Edit(GetText(), Record::Items), std::move(shadow));
    }
};

class CVX_VornFxExtrudeDialog : public DesignDialog {
public:
    explicit CVX_VornFxExtrudeDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::extrude::Template)
    {
    }

private:
    using enum dialog::extrude::Item;

    void BindControls() override
    {
        for (const auto& [id, offset] : {std::pair(XOffset, &settings_.x_offset), {YOffset, &settings_.y_offset}})
            Length(id, *offset).Arrows({-100, 100, 0.2}, {-1000, 1000, 1}, {-1000, 1000, 0.5}).Required();
        Length(Depth, settings_.depth).Arrows({0, 100, 0.2}, {0, 1000, 1}, {0, 1000, 0.5}).Required();
        Check(UsePerspective, settings_.use_perspective);
        Check(RemoveForeground, settings_.remove_foreground);
        Check(OutlineOnly, settings_.outline_only);
        Color(SideColor, settings_.color);
        Check(AutoPreview, auto_preview_);
        Button(UpdatePreviewButton, [this] { UpdatePreview(); });
        RequestPreview();
    }

    void OnSettingChanged(ItemId id) override
    {
        if (auto_preview_ && id != RemoveForeground)
            RequestPreview();
    }

    void Preview() override
    {
        CVX_VornFxExtrudeSettings shown = settings_;
        shown.remove_foreground = false;
        ObjectPtr sides;
        const bool finished = Compute([&] { sides = BuildExtrusion(Selection().Objects(), shown); });
        canvas_preview_.Show(finished ? std::move(sides) : nullptr, TemporaryList::Lower);
    }

    bool Apply() override
    {
        ObjectPtr sides;
        if (!workspace_.WorkOnDocuments([&] { sides = BuildExtrusion(Selection().Objects(), settings_); }, *this))
            return false;
        if (!sides)
            return true;
        sides->name = L"3D Extrude";
        return InsertBehindSelection(Edit(text::Extrude3D, Record::Items), std::move(sides));
    }

    CVX_VornFxExtrudeSettings settings_;
    bool auto_preview_ = true;
};

} // namespace

void OnDropShadow(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_DropShadow(workspace).Run();
}

void OnCastShadow(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornFxDialog_CastShadow(workspace).Run();
}

void OnExtrude(CVX_VornWorkspaceUI& workspace)
{
    if (HasOutlines(workspace))
        CVX_VornFxExtrudeDialog(workspace).Run();
}
