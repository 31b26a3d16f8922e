// "Text": the attributes of the selected texts and of new letters, as CurrentGlyphAttributes holds them.
#include "document/text/font_cache.h"
#include "document/text/glyph_attributes.h"
#include "document/text/text.h"
#include "resources/dialogs/panels.h"
#include "resources/icons.h"
#include "resources/strings/panels.h"
#include "ui/command_ids.h"
#include "ui/panels/section.h"
#include "ui/workspace/edit_scope.h"
#include "ui/workspace/font_samples.h"
#include "ui/workspace/lengths.h"
#include "ui/workspace/panel_dialogs.h"

#include <algorithm>

namespace {

namespace item = dialog::text_section;

constexpr ItemId alignment_items[] = {item::Left, item::Center, item::Right, item::Justified}; // by their codes
constexpr double largest = 99999, smallest_size = 0.05;

class CVX_VornPropertiesSectionUI4Text : public PropertySection {
public:
    using PropertySection::PropertySection;

private:
    // ---- Setting up ----

    void BindControls() override
    {
        Bind(view_, item::View, text::ChooseHowToViewTheAvailable);
        Bind(font_, item::Font, text::ListOfAvailableFonts);
        Bind(favorite_, item::Favorite, text::AddTheFontToYourFavorites);
        Bind(sizing_, item::Sizing);
        Bind(size_, item::Size, text::TextSize);
        Bind(width_, item::Width, text::RelativeWidthOfTheCharacters);
        Bind(tracking_, item::Tracking, text::RelativeLetterSpacing);
        Bind(leading_, item::Leading, text::SpacingBetweenLines);
        Bind(offset_, item::Offset, text::VerticalOffsetFromTheBaseline);
        Bind(rotation_, item::Rotation, text::RotationTypeForTheCharacters);
        Bind(angle_, item::Angle, text::AngleToRotate);
        Bind(skew_angle_, item::SkewAngle, text::AngleToRotateAlongTheY);
        for (const IconButton& button : {IconButton{item::Bold, icon::Bold, text::BoldFont},
                                         {item::Italic, icon::Italic, text::ItalicFont},
                                         {item::Reload, icon::Reload, text::ReloadTheFonts},
                                         {item::LoadFile, icon::LoadFont, text::ChooseAFontFileToLoad},
                                         {item::Left, icon::TextLeft, text::JustifyLeft},
                                         {item::Center, icon::TextCenter, text::JustifyCenter},
                                         {item::Right, icon::TextRight, text::JustifyRight},
                                         {item::Justified, icon::TextJustified, {}},
                                         {item::Justification, icon::Options, {}}})
            BindButton(button);
    }

    void InitControls() override
    {
        view_.Fill({text::All, text::Favorites, text::ThisProject});
        sizing_.Fill({text::Standard, text::FixedHeightSizing, text::FixedHeightProportional});
        rotation_.Fill({text::Rotate, text::Skew});
        sizing_.mixed_text = rotation_.mixed_text = ProgramText(text::MixedChoice);
        size_.SetUp(*this, InputFilter::Decimal, {0.1, largest, 0.1}, 2);
        for (MeasureBox* box : {&leading_, &offset_})
            box->SetUp(*this, InputFilter::Decimal, {-largest, largest, 0.1}, 2);
        for (MeasureBox* box : {&width_, &tracking_}) {
            box->SetUnit(MeasureUnit::Percent);
            box->SetUp(*this, InputFilter::Decimal, {-largest, largest, 5}, 2);
        }
        for (NumberBox* box : {&angle_, &skew_angle_})
            box->SetUp(*this, InputFilter::SignedDecimal, {-360, 360, 10}, 2);
        font_.SetRowSize(300, 20);
        FillFontList();
    }

    // ---- Showing ----

    void OnChanges(Changes changes) override
    {
        if (changes.Has(Change::Selection | Change::GlyphAttributes | Change::Units))
            DataToControls();
        if (changes.Has(Change::Fonts)) {
            FillFontList();
        } else if (changes.Has(Change::FontLists) && GetView() != FontView::All) {
            const int row = font_.GetCurSel();
            FillFontList();
            if (!has_placeholder_)
                font_.SetCurSel(std::min(std::max(row, 0), font_.GetCount() - 1));
        }
    }

    void DataToControls() override
    {
        const CVX_GlyphAttributes& now = CurrentGlyphAttributes;
        const auto show = [](auto& box, double value, bool mixed) {
            mixed ? box.PresentText({}) : box.Present(value, 2);
        };
        const double factor = UnitFactor(workspace_.GetUnits());
        for (MeasureBox* box : {&size_, &leading_, &offset_})
            box->SetUnit(MeasureUnitOf(workspace_.GetUnits()));

        SelectFont();
        SetChecked(item::Bold, now.font.bold);
        SetChecked(item::Italic, now.font.italic);
        for (int code = 0; code < std::ssize(alignment_items); code++)
            SetChecked(alignment_items[code], now.alignment == LineAlignment{code});
        ShowItem(item::Justification, now.alignment == LineAlignment::Justified);
        sizing_.Present(static_cast<int>(now.sizing), now.mixed.sizing);
        show(size_, now.size * factor, now.mixed.size);
        show(width_, now.char_width * 100, now.mixed.char_width);
        show(tracking_, now.tracking * 100, now.mixed.tracking);
        show(leading_, now.leading * factor, now.mixed.leading);
        show(offset_, now.vertical_offset * factor, now.mixed.vertical_offset);
        rotation_.Present(static_cast<int>(now.rotate_type), now.mixed.rotate_type);
        show(angle_, now.rotate_angle, now.mixed.rotate_angle);
        show(skew_angle_, now.skew_angle, now.mixed.skew_angle);
        skew_angle_.Show(!now.mixed.rotate_type && now.rotate_type == RotateType::Skew);
    }

    // ---- The font list ----

    FontView GetView() const { return FontView{view_.GetChoice().value_or(0)}; }
    int GetFontIndex() const { return font_.GetCurSel() - has_placeholder_; } // below 0 for none

    void FillFontList()
    {
        favorite_.SetIcon(GetView() == FontView::Favorites ? icon::RemoveFavorite : icon::AddFavorite);
        const CVX_FontList& fonts = workspace_.GetFontLibrary().GetList(GetView());
        samples_.Prepare(fonts);
        font_.Clear();
        has_placeholder_ = false;
        for (const std::unique_ptr<CVX_VornFont>& font : fonts)
            font_.AddString(font->GetFaceName().ToStdString());
        SelectFont();
    }

    void SelectFont()
    {
        const bool mixed = CurrentGlyphAttributes.mixed.font;
        if (std::exchange(has_placeholder_, mixed) != mixed)
            mixed ? font_.InsertString(L"----------------", 0) : font_.DeleteString(0);
        font_.SetCurSel(mixed ? 0 : std::max(FindRow(CurrentGlyphAttributes.font), 0));
    }

    // For a missing font, of the one that its letters are drawn with
    int FindRow(const CVX_VornFont& font) const
    {
        const int found = workspace_.GetFontLibrary().FindFont(font, GetView());
        const OpenedFont opened = found < 0 ? font.OpenFace() : OpenedFont();
        if (!opened || !opened.is_substitute)
            return found;
        CVX_VornFont substitute;
        substitute.CreateByName(opened.face->GetFamily());
        return workspace_.GetFontLibrary().FindFont(substitute, GetView());
    }

    bool OnDrawItem(ItemId id, const DrawnItem& row) override
    {
        if (id == item::Font)
            samples_.Draw(row.row - has_placeholder_, row, theme::GetFieldColor({.ground = theme::PanelGround}));
        return id == item::Font;
    }

    void ToggleFavourite()
    {
        const CVX_VornFont* font = samples_.GetFont(GetFontIndex());
        if (font && GetView() == FontView::Favorites)
            workspace_.RemoveFavoriteFont(GetFontIndex());
        else if (font)
            workspace_.AddFontToList(*font);
    }

    // ---- Editing ----

    // Else the letters that are chosen. With the node tool, only numbers reach all of a text.
    bool StylesWholeTexts() const { return workspace_.GetToolType() == CVX_VornToolType::Arrow; }
    bool MeasuresWholeTexts() const
    {
        return StylesWholeTexts() || workspace_.GetToolType() == CVX_VornToolType::ArrowNode;
    }

    // Does nothing, and says so, unless texts alone are selected.
    bool EditTexts(TextId name, const std::function<void(CVX_VornSelection&, CVX_UndoRecorder*)>& change)
    {
        if (!workspace_.GetSelection() || !workspace_.GetSelection()->IsAllText())
            return false;
        EditScope edit{workspace_, name, Record::Items};
        change(edit.Selection(), edit.Undo());
        if (edit.HasChanges())
            edit.Selection().RebuildEffects();
        return true;
    }

    using Setter = int (CVX_VornSelection::*)(double, bool whole_text, CVX_UndoRecorder*);
    bool Apply(TextId name, Setter setter, double value, double& current, bool& mixed)
    {
        const bool applied = EditTexts(
            name, [&](auto& selection, auto* undo) { (selection.*setter)(value, MeasuresWholeTexts(), undo); });
        if (applied) {
            current = value;
            mixed = false;
        }
        return applied;
    }

    bool OnValueChanged(int, CVX_Control& control) override
    {
        using S = CVX_VornSelection;
        CVX_GlyphAttributes& now = CurrentGlyphAttributes;
        const double factor = UnitFactor(workspace_.GetUnits());
        const auto input = [&](auto& box, double per_unit) -> std::optional<double> {
            const std::optional<double> value = control == box ? box.TakeInput() : std::nullopt;
            return value ? std::optional(std::clamp(*value, -largest, largest) / per_unit) : std::nullopt;
        };
        if (const auto size = input(size_, factor)) {
            workspace_.SetCurrentTextSize(std::max(*size, smallest_size));
            Apply(text::TextSizeStep, &S::SetTextSize, now.size, now.size, now.mixed.size);
        } else if (const auto width = input(width_, 100)) {
            if (*width > 0)
                Apply(text::CharacterWidth, &S::SetTextCharWidth, *width, now.char_width, now.mixed.char_width);
        } else if (const auto tracking = input(tracking_, 100)) {
            Apply(text::TextTracking, &S::SetTextTracking, *tracking, now.tracking, now.mixed.tracking);
        } else if (const auto leading = input(leading_, factor)) {
            ApplyLeading(*leading);
        } else if (const auto offset = input(offset_, factor)) {
            Apply(text::TextVerticalOffset, &S::SetTextVerticalOffset, *offset, now.vertical_offset,
                  now.mixed.vertical_offset);
        } else if (const auto angle = input(angle_, 1)) {
            if (Apply(text::TextRotate, &S::SetTextRotateAngle, *angle, now.rotate_angle, now.mixed.rotate_angle) &&
                rotation_.GetChoice() == static_cast<int>(RotateType::Angle))
                now.skew_angle = *angle;
        } else if (const auto skew = input(skew_angle_, 1)) {
            Apply(text::TextSkew, &S::SetTextSkewAngle, *skew, now.skew_angle, now.mixed.skew_angle);
        } else {
            return false;
        }
        workspace_.Notify(Change::GlyphAttributes);
        return true;
    }

    void ApplyLeading(double leading)
    {
        if (EditTexts(text::TextTracking,
                      [=](auto& selection, auto* undo) { selection.SetTextLeading(leading, undo); })) {
            CurrentGlyphAttributes.leading = leading;
            CurrentGlyphAttributes.mixed.leading = false;
        }
    }

    void ApplySizing(TextSizing sizing)
    {
        CVX_GlyphAttributes& now = CurrentGlyphAttributes;
        if (now.mixed.size) // it is set together with one size
            return;
        now.sizing = sizing;
        now.mixed.sizing = false;
        EditTexts(text::TextSizeStep, [&](auto& selection, auto* undo) {
            selection.SetTextSizing(sizing, now.size, MeasuresWholeTexts(), undo);
        });
    }

    void ApplyRotateType(RotateType type)
    {
        const auto set = [&](auto& selection, auto* undo) {
            selection.SetTextRotateType(type, StylesWholeTexts(), undo);
        };
        if (EditTexts(text::TextRotate, set)) {
            CurrentGlyphAttributes.rotate_type = type;
            CurrentGlyphAttributes.mixed.rotate_type = false;
        }
    }

    void ApplyAlignment(LineAlignment alignment)
    {
        CurrentGlyphAttributes.alignment = alignment;
        CurrentGlyphAttributes.mixed.alignment = false;
        EditTexts(text::TextAlignment, [=](CVX_VornSelection& selection, CVX_UndoRecorder* undo) {
            for (CVX_VornObjectGroupText* text : TextsOf(selection.Objects()))
                undo->TextChanges(*text);
            selection.SetTextAlignment(alignment);
        });
    }

    void ApplyFontStyle(TextId name, bool CVX_VornFont::*style, bool on)
    {
        EditTexts(name, [&](CVX_VornSelection& selection, CVX_UndoRecorder* undo) {
            CurrentGlyphAttributes.font.*style = on;
            for (CVX_VornObjectGroupText* text : TextsOf(selection.Objects()))
                text->SetFontStyle(style, on, StylesWholeTexts() || text->GetCaret() == text->GetAnchor(), undo);
        });
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (notice == Notice::Chosen)
            return OnChosen(id);
        if (notice != Notice::Clicked)
            return false;
        switch (id) {
        case item::Favorite: ToggleFavourite(); return true;
        case item::Reload: workspace_.ReloadFonts(); return true;
        case item::LoadFile: return workspace_.RunCommand(command::LoadFontFile);
        case item::Bold: ApplyFontStyle(text::BoldText, &CVX_VornFont::bold, IsChecked(id)); break;
        case item::Italic: ApplyFontStyle(text::ItalicText, &CVX_VornFont::italic, IsChecked(id)); break;
        case item::Left: ApplyAlignment(LineAlignment::Left); break;
        case item::Center: ApplyAlignment(LineAlignment::Center); break;
        case item::Right: ApplyAlignment(LineAlignment::Right); break;
        case item::Justified: ApplyAlignment(LineAlignment::Justified); break;
        case item::Justification:
            if (workspace_.GetCurrentPage())
                RunJustificationDialog(workspace_);
            break;
        default: return false;
        }
        workspace_.Notify(Change::GlyphAttributes);
        return true;
    }

    bool OnChosen(ItemId id)
    {
        if (id == item::View) {
            FillFontList();
        } else if (id == item::Font) {
            if (const CVX_VornFont* font = samples_.GetFont(GetFontIndex()))
                workspace_.SetTextFont(*font);
        } else if (id == item::Sizing && sizing_.GetChoice()) {
            ApplySizing(TextSizing{*sizing_.GetChoice()});
            workspace_.Notify(Change::GlyphAttributes);
        } else if (id == item::Rotation && rotation_.GetChoice()) {
            ApplyRotateType(RotateType{*rotation_.GetChoice()});
            workspace_.Notify(Change::GlyphAttributes);
        }
        return true;
    }

    ChoiceList view_, sizing_, rotation_;
    CVX_ControlDropList font_;
    CVX_VornFontSampleList samples_;
    bool has_placeholder_ = false; // the font list's first row, while the letters differ
    CVX_ControlButtonSticky favorite_;
    MeasureBox size_, width_, tracking_, leading_, offset_;
    NumberBox angle_, skew_angle_;
};

} // namespace

std::unique_ptr<PropertySection> MakeTextSection(CVX_VornWorkspaceUI& workspace)
{
    return std::make_unique<CVX_VornPropertiesSectionUI4Text>(workspace);
}
