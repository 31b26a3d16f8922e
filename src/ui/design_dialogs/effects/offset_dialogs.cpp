// Outlines at a distance from the selected objects: in their place, or as a new layer.
#include "foundation/settings/preferences.h"
#include "geometry/units.h"
#include "operations/effects/shadow_layer.h"
#include "resources/dialogs/effects.h"
#include "resources/strings/main_window.h"
#include "resources/strings/panels.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/effects/fx_dialog.h"

namespace {

// Both dialogs build outlines from corners, a distance, a miter limit and an inset flag, which the
// shared base holds and binds to the controls. A change requests a preview, built without fitted
// curves; Apply computes the shape again with fitted curves. That happens before an edit is
// opened, so stopping it leaves the page as it was. One dialog then puts the offset outlines in
// place of the selection, while the other adds a single shadow object behind or in front of it.
enum class Corners { Regular, Rounded, Bevel }; // as the lists have them

// What both dialogs ask for. Their previews follow every change.
class OffsetDialog : public DesignDialog {
protected:
    using DesignDialog::DesignDialog;

    // The dialogs have separate item enums that share these names, so the enum is a template
    // parameter. Both must offer Type, MiterLabel, Miter, Distance, Slider and Inset.
    template<class Item>
    void BindOffset(const std::vector<TextId>& type_texts)
    {
        // The miter limit matters for Regular corners alone. This runs on a change of type, and
        // once below for the first state.
        const auto show_miter = [this] { ShowItems({Item::MiterLabel, Item::Miter}, corners_ == Corners::Regular); };
        Choice(Item::Type, corners_, type_texts, show_miter);
        Length(Item::Distance, distance_)
            .Arrows({0.001, 10, 0.1}, {0.001, 200, 5}, {0.001, 20, 0.2})
            .Slider(Item::Slider, 0, static_cast<int>(3 * InternalUnitsFactor), 1 / InternalUnitsFactor)
            .NotNegative()
            .Required();
        Number(Item::Miter, miter_, 2).Arrows({0, 10, 1}).Required();
        Check(Item::Inset, inset_, [this] {
            // Switching the direction discards the distance that was entered: 0.3 becomes 0.05
            // when inset is ticked. The box has to be refreshed, since the value changes behind
            // its back.
            distance_ = inset_ ? 0.05 : 0.1;
            ShowSetting(Item::Distance);
        });
        show_miter();
        RequestPreview();
    }

    void OnSettingChanged(ItemId) override { RequestPreview(); }

    OffsetJoin GetJoin() const
    {
        return corners_ == Corners::Regular   ? OffsetJoin::Miter
               : corners_ == Corners::Rounded ? OffsetJoin::Round
                                              : OffsetJoin::Square;
    }

    Corners corners_ = Corners::Regular;
    // The distance is in inches and carries no sign; the direction lies in inset_.
    double distance_ = 0, miter_ = 1;
    bool inset_ = false;
};

class CVX_VornPathOffsetDialog : public OffsetDialog {
public:
    explicit CVX_VornPathOffsetDialog(CVX_VornWorkspaceUI& workspace)
        : OffsetDialog(workspace, dialog::path_offset::Template)
    {
        const auto& preferences = GetPreferences();
        // The preference stores the number of the join, not the position in the list, so it is
        // translated back here. A join that is neither Square nor Round shows as Regular.
        const auto join = static_cast<OffsetJoin>(preferences.path_offset_type);
        corners_ = join == OffsetJoin::Square  ? Corners::Bevel
                   : join == OffsetJoin::Round ? Corners::Rounded
                                               : Corners::Regular;
        distance_ = preferences.path_offset_inch;
        miter_ = preferences.path_offset_miter;
        inset_ = preferences.path_offset_inset;
        offset_.AddObjects(Selection().Objects());
    }

private:
    void BindControls() override { BindOffset<dialog::path_offset::Item>({text::Regular, text::Rounded, text::Bevel}); }

    CVX_OffsetRequest MakeRequest(bool fit_curves) const
    {
        CVX_OffsetRequest request;
        request.JoinKind = GetJoin();
        // The inset becomes the sign: 0.1 with inset gives -0.1 times the factor.
        request.Distance = distance_ * InternalUnitsFactor * (inset_ ? -1 : 1);
        request.MiterLimit = std::max(miter_, 0.0);
        request.FitCurves = fit_curves;
        return request;
    }

    void Preview() override
    {
        // The canvas drops its links before the previews behind them are rebuilt.
        canvas_preview_.Clear();
        Compute([this] { offset_.BuildPreviews(MakeRequest(false)); });
        ObjectLinks shown = offset_.GetPreviews();
        for (CVX_VornObject* object : Selection().Objects())
            object->CollectImages(shown); // they have no outline, and stay as they are
        for (CVX_VornObject* object : shown)
            canvas_preview_.AddLink(object, TemporaryList::Upper);
    }

    bool Apply() override
    {
        auto& preferences = GetPreferences();
        // Stored before the computation, so the settings are remembered even when it is stopped or
        // yields nothing.
        preferences.path_offset_type = static_cast<int32_t>(GetJoin());
        preferences.path_offset_inch = distance_;
        preferences.path_offset_miter = miter_;
        preferences.path_offset_inset = inset_;

        canvas_preview_.Clear();
        if (!workspace_.WorkOnDocuments([this] { offset_.BuildPreviews(MakeRequest(true)); }, *this))
            return false;
        // No outline is left, as can happen with a large inset. The dialog ends without an edit,
        // and the selection stays as it is.
        if (offset_.GetPreviews().empty())
            return true;
        Edit(text::PathOffset, Record::Page).MarkChanged();
        Selection().CommitTopLevel(BakePoints);
        Selection().Clear();
        for (CVX_VornObject* object : offset_.CommitPreviews())
            Selection().AddObject(object);
        return true;
    }

    CVX_VornObjectUtilsOffset offset_;
};

class CVX_VornShadowLayerDialog : public OffsetDialog {
public:
    explicit CVX_VornShadowLayerDialog(CVX_VornWorkspaceUI& workspace)
        : OffsetDialog(workspace, dialog::shadow_layer::Template), maker_(Selection().ObjectsInOrder())
    {
        distance_ = GetPreferences().default_shadow_size;
        CVX_VornColor stroke;
        // Without a common stroke colour, the colours that the settings start with are kept.
        if (Selection().GetCommonStrokeColor(stroke) != Agreement::Same)
            return;
        // Black would stay black however it is scaled, so grey takes its place: 0x80 is 128, which
        // gives 96 at 0.75 and 12 at 0.1.
        const uint32_t base = stroke.ToColorRef() == 0 ? 0x808080 : stroke.ToColorRef();
        settings_.color = Darkened(base, 0.75);
        settings_.end_color = Darkened(base, 0.1);
    }

private:
    using enum dialog::shadow_layer::Item;

    static CVX_VornColor Darkened(uint32_t color, double share)
    {
        // Takes out one byte, scales it and puts it back. The share must not exceed 1, or a
        // channel could spill into its neighbour.
        const auto channel = [&](int shift) { return static_cast<uint32_t>((color >> shift & 255) * share) << shift; };
        return CVX_VornColor::FromColorRef(channel(0) | channel(8) | channel(16));
    }

    void BindControls() override
    {
        BindOffset<dialog::shadow_layer::Item>({text::Shadow, text::ShadowRounded, text::ShadowStraight});
        // With a single layer there is nothing to vary between, so both controls are disabled.
        const auto enable_layers = [this] { EnableItems({Variance, EndColor}, settings_.layer_count > 1); };
        Number(LayerCount, settings_.layer_count)
            .Arrows({1, 10, 1})
            .ClampedToArrows()
            .Required()
            .OnChange(enable_layers);
        Number(Variance, settings_.variance, 1).Arrows({0.1, 3, 0.1}).ClampedToArrows();
        Color(ShadowColor, settings_.color);
        Color(EndColor, settings_.end_color);
        Check(OutlineOnly, settings_.outline_only);
        Check(Blackout, settings_.blackout);
        Check(Fabric, settings_.fabric);
        Check(PrintAndCut, settings_.print_and_cut);
        enable_layers();
    }

    ObjectPtr BuildShadow(bool fit_curves)
    {
        // The base's controls write to its own fields, so these are copied into the settings
        // before each build.
        settings_.size = distance_;
        settings_.join = GetJoin();
        settings_.miter = miter_;
        settings_.inset = inset_;
        ObjectPtr shadow = maker_.BuildShadow(settings_, fit_curves);
        // For print and cut, the shadow turns into a grey line to cut by, without a fill.
        if (shadow && settings_.print_and_cut) {
            shadow->SetCutDrawType(CutDrawType::PrintCutCut);
            shadow->SetFillType(FillType::None);
            shadow->SetStrokeType(StrokeType::Color);
            shadow->SetStrokeColor(CVX_VornColor::FromColorRef(0x888888));
        }
        return shadow;
    }

    void Preview() override
    {
        ObjectPtr shadow;
        const bool finished = Compute([&] { shadow = BuildShadow(false); });
        // A null pointer after a stop leaves no outdated shadow on show. An inset shape or a cut
        // line would be hidden beneath the objects, so it is shown on top.
        canvas_preview_.Show(finished ? std::move(shadow) : nullptr,
                             settings_.print_and_cut || inset_ ? TemporaryList::Top : TemporaryList::Lower);
    }

    bool Apply() override
    {
        ObjectPtr shadow;
        if (!workspace_.WorkOnDocuments([&] { shadow = BuildShadow(true); }, *this) || !shadow)
            return false;
        shadow->name = L"Shadow Layer";
        // Ownership moves to the page below; this pointer remains for selecting the new object.
        CVX_VornObject* added = shadow.get();
        EditScope& edit = Edit(text::ShadowLayer, Record::Items);
        // An inset shape goes in front. A cut line does so only if the maker has grounds, and
        // otherwise goes behind like a plain shadow.
        const bool in_front = inset_ || (settings_.print_and_cut && maker_.HasGrounds());
        if (!(in_front ? Page().AddObject(std::move(shadow), true, edit.Undo())
                       : InsertBehindSelection(edit, std::move(shadow))))
            return false;
        if (settings_.print_and_cut) {
            Selection().AddSimpleAppearanceUndoItems(*edit.Undo(), CVX_UndoRecorder::Property::CutDrawType);
            // Must come before the selection is switched to PrintCutPrint, because it finds the
            // lines by their PrintCutCut type. The undo items above are likewise taken before the
            // change.
            HideCutLines(*edit.Undo());
            Selection().SetCutDrawType(CutDrawType::PrintCutPrint);
            // Added only now, because otherwise the call above would turn the new cut line into a
            // printed one.
            Selection().AddObject(added); // the next move takes the line along
        }
        edit.MarkChanged();
        return true;
    }

    // Of a sticker that had a line to be cut by: now that it is cut around, that line would be printed.
    void HideCutLines(CVX_UndoRecorder& undo)
    {
        ObjectLinks lines;
        for (CVX_VornObject* object : Selection().Objects())
            object->CollectCuttable(lines);
        for (CVX_VornObject* line : lines) {
            CutDrawType type{};
            line->GetCutDrawType(type);
            if (type != CutDrawType::PrintCutCut)
                continue;
            // Records the stroke while it still has its old value.
            undo.PropertyChanges(*line, CVX_UndoRecorder::Property::Stroke);
            line->SetStrokeType(StrokeType::None);
        }
    }

    ShadowLayerMaker maker_;
    ShadowLayerSettings settings_;
};

} // namespace

void OnOffsetPath(CVX_VornWorkspaceUI& workspace)
{
    if (HasOutlines(workspace))
        CVX_VornPathOffsetDialog(workspace).Run();
}

void OnShadowLayer(CVX_VornWorkspaceUI& workspace)
{
    // Opens without the check for outlines that the path offset makes; if no shadow results, Apply
    // returns false.
    CVX_VornShadowLayerDialog(workspace).Run();
}
