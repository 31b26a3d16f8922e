// Filters over the pictures of the selection.
#include "operations/effects/image_effects.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/dialogs.h"
#include "ui/file_dialogs/checked_dialog.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/message_box.h"

namespace {

class CVX_VornImageFxDialog : public CheckedDialog {
protected:
    using CheckedDialog::CheckedDialog;

    using enum dialog::brightness_contrast::Item;
    using enum dialog::grayscale::Item;

    virtual CVX_VornImageFx& Effect() = 0;
    virtual void BindSettings() = 0;
    virtual void EnableSettings() {}

    void BindPattern(int32_t& matrix, DitherPattern& pattern)
    {
        const auto take = [this, &matrix, &pattern] {
            if (pattern == DitherPattern::Degree45 && matrix_index_ == 0) // there is no such pattern
                matrix_index_ = 1;
            matrix = 2 << matrix_index_;
            ShowSetting(Matrix);
        };
        Choice(Matrix, matrix_index_, {text::Pattern2x2, text::Pattern4x4, text::Pattern8x8}, take);
        Choice(Pattern, pattern, {text::Dot, text::Bayer, text::Corner, text::Degrees45}, take);
    }

private:
    void BindControls() override
    {
        BindSettings();
        Check(AutoPreview, AutoPreviewOfEffects);
        Button(ShowPreview, [this] { UpdatePreview(); });

        ObjectLinks images;
        for (CVX_VornObject* object : Selection().Objects())
            object->CollectImages(images);
        Item(NoImage).SetRect(Item(AutoPreview).GetRectInParent()); // which is of no use then
        ShowItems({NoImage}, images.empty());
        ShowItems({AutoPreview}, !images.empty());
        EnableItems({IDOK, ShowPreview}, !images.empty());
        Effect().Prepare(Selection());
        OnSettingChanged({});
    }

    void OnSettingChanged(ItemId) override
    {
        EnableSettings();
        is_stale_ = true;
        if (AutoPreviewOfEffects && !is_sliding_)
            RequestPreview();
    }

    bool OnSlide(SliderMove move, CVX_Control& slider) override
    {
        is_sliding_ = move == SliderMove::Drag;
        CheckedDialog::OnSlide(move, slider);
        if (is_stale_)
            OnSettingChanged({});
        return true;
    }

    bool Filter()
    {
        canvas_preview_.Clear();
        is_stale_ = !Compute([this] { Effect().Apply(); });
        return !is_stale_;
    }

    void Preview() override
    {
        if (!Filter())
            return;
        for (CVX_VornObject* picture : Effect().GetPreviews())
            canvas_preview_.AddLink(picture, TemporaryList::Upper);
    }

    bool Apply() override
    {
        if (is_stale_ && !Filter())
            return false;
        EditScope& edit = Edit(GetText(), Record::Page);
        edit.Selection().Clear();
        bool is_stored = false;
        workspace_.WorkOnDocuments([&] { is_stored = Effect().CommitToDocument(); }, *this, {.can_cancel = false});
        edit.MarkChanged();
        if (!is_stored)
            ShowErrorMessageById(*this, text::Error, text::TheFilteredImageCouldNotBe);
        return true;
    }

    int matrix_index_ = 2; // 2, 4 or 8 pixels
    bool is_stale_ = true, is_sliding_ = false;
};

template<class Fx, DialogId template_id>
class DialogOf : public CVX_VornImageFxDialog {
public:
    explicit DialogOf(CVX_VornWorkspaceUI& workspace) : CVX_VornImageFxDialog(workspace, template_id) {}

protected:
    CVX_VornImageFx& Effect() override { return effect_; }

    Fx effect_;
};

class CVX_VornImageFxDialog_BlackWhite : public DialogOf<CVX_VornImageFxBlackWhite, dialog::black_and_white::Template> {
    using DialogOf::DialogOf;

    void BindSettings() override { Whole(FirstBox, effect_.settings.threshold, 0, 255).Slider(FirstSlider, 0, 255); }
};

class CVX_VornImageFxDialog_Brightness
    : public DialogOf<CVX_VornImageFxBrightness, dialog::brightness_contrast::Template> {
    using DialogOf::DialogOf;

    void BindSettings() override
    {
        Whole(FirstBox, effect_.settings.brightness, -100, 100).Slider(FirstSlider, -100, 100);
        Whole(SecondBox, effect_.settings.contrast, -100, 100).Slider(SecondSlider, -100, 100);
    }
};

class CVX_VornImageFxDialog_Grayscale : public DialogOf<CVX_VornImageFxGrayscale, dialog::grayscale::Template> {
    using DialogOf::DialogOf;

    void BindSettings() override
    {
        Whole(FirstBox, effect_.settings.threshold, 2, 255).Slider(FirstSlider, 2, 255);
        Choice(Method, effect_.settings.method,
               {text::Average, text::DecompositionMax, text::DecompositionMin, text::Desaturation, text::Luma,
                text::SingleColorRedChannel, text::SingleColorGreenChannel, text::SingleColorBlueChannel});
        Choice(Dither, effect_.settings.dither, {text::None, text::Ordered, text::Floyd, text::Jarvis, text::Stucki});
        BindPattern(effect_.settings.matrix, effect_.settings.pattern);
    }

    void EnableSettings() override
    {
        const bool dithers = effect_.settings.method == GreyMethod::Mean;
        EnableItems({Dither}, dithers);
        EnableItems({Matrix, Pattern}, dithers && effect_.settings.dither == DitherMode::Ordered);
    }
};

class CVX_VornImageFxDialog_Halftone : public DialogOf<CVX_VornImageFxHalftone, dialog::halftone::Template> {
    using DialogOf::DialogOf;

    void BindSettings() override
    {
        Choice(Method, effect_.settings.kind, {text::Dithering, text::ErrorDiffusion});
        Choice(Dither, effect_.settings.kernel, {text::Floyd, text::Stucki, text::Jarvis});
        BindPattern(effect_.settings.matrix, effect_.settings.pattern);
    }

    void EnableSettings() override
    {
        EnableItems({Matrix, Pattern}, effect_.settings.kind == HalftoneMode::Dithering);
        EnableItems({Dither}, effect_.settings.kind == HalftoneMode::ErrorDiffusion);
    }
};

} // namespace

void OnBlackWhite(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornImageFxDialog_BlackWhite(workspace).Run();
}

void OnBrightnessContrast(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornImageFxDialog_Brightness(workspace).Run();
}

void OnGrayscale(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornImageFxDialog_Grayscale(workspace).Run();
}

void OnHalftone(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornImageFxDialog_Halftone(workspace).Run();
}
