#include "document/objects/undo_recorder.h"
#include "document/objects/weed_box.h"
#include "foundation/settings/preferences.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/icons.h"
#include "resources/strings/main_window.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/hint_pane.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/design_dialogs/previews/line_placing_preview.h"

namespace {

class CVX_VornControlWeedPreview : public LinePlacingPreview {
public:
    CVX_VornControlWeedPreview() : LinePlacingPreview(L"WNDCLASS_VORN_WEED_PREVIEW") {}

    CVX_VornObjectWeedBox box;
    int mode = 0; // the four kinds across, then down

private:
    static constexpr WeedLineKind kinds[] = {WeedLineKind::AroundObjects, WeedLineKind::InsideObjects,
                                             WeedLineKind::Alternating, WeedLineKind::ClickedPart};

    Line FindLineAt(Point place) const override
    {
        const CVX_WeedLine* line = box.FindLine(place.x, place.y);
        return !line ? Line::None : line->horizontal ? Line::Horizontal : Line::Vertical;
    }

    Line BeginLine(Point place) override
    {
        if (const CVX_WeedLine* line = box.FindLine(place.x, place.y)) {
            box.RemoveLine(line);
            Refresh();
        }
        return mode < 4 ? Line::Horizontal : Line::Vertical;
    }

    void EndLine(Point place) override
    {
        if (mode < 4)
            box.AddHorizontalLine(place.x, place.y, kinds[mode]);
        else
            box.AddVerticalLine(place.x, place.y, kinds[mode - 4]);
        Refresh();
    }
};

class CVX_VornWeedDialog : public DesignDialog {
public:
    explicit CVX_VornWeedDialog(CVX_VornWorkspaceUI& workspace) : DesignDialog(workspace, dialog::weeding::Template) {}

private:
    using enum dialog::weeding::Item;

    void BindControls() override
    {
        double& offset = GetPreferences().weed_bo;
        CVX_VornObjectWeedBox& box = picture_.box;
        box.name = L"<Weeding>";
        box.Build(Selection().Objects(), offset, offset);
        ObjectLinks shown = Selection().Objects();
        shown.push_back(&box);
        picture_.Attach(Picture, *this);
        picture_.SetObjects(shown);
        hints_.Attach(Hints, *this);
        hints_.ShowPage(L"Weeding", L"weeding");

        Length(Offset, offset).Arrows({0, 100, 0.2}, {0, 1000, 1}, {0, 1000, 0.5}).NotNegative().OnChange([&] {
            box.SetMargins(offset, offset);
            picture_.Refresh();
        });
        Check(Border, box.outline);
        Modes({{AcrossAround, icon::WeedAcrossAround},
               {AcrossInside, icon::WeedAcrossInside},
               {AcrossAlternating, icon::WeedAcrossAlternating},
               {AcrossPart, icon::WeedAcrossPart},
               {DownAround, icon::WeedDownAround},
               {DownInside, icon::WeedDownInside},
               {DownAlternating, icon::WeedDownAlternating},
               {DownPart, icon::WeedDownPart}},
              picture_.mode);
        Button(Reset, [&] {
            box.ClearLines();
            picture_.Refresh();
        });
        Anchor({Picture}, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({Hints}, anchor::GrowHeight);
        Anchor({Reset}, anchor::MoveY);
        Anchor({IDCANCEL, IDOK}, anchor::MoveX | anchor::MoveY);
    }

    bool Apply() override
    {
        ObjectPtr shape = picture_.box.BuildShape();
        if (!shape)
            return true;
        shape->SetCutDrawType(CutDrawType::ColorLayerKeyCut); // each color's sheet is weeded
        EditScope& edit = Edit(text::Weeding, Record::Items);
        if (CVX_VornObject* added = workspace_.AddObject(std::move(shape), AddFlag::NoUndo)) {
            edit.Undo()->ObjectAdded(*added);
            edit.MarkChanged();
        }
        return true;
    }

    CVX_VornControlWeedPreview picture_;
    HintPane hints_;
};

} // namespace

void OnWeeding(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornWeedDialog(workspace).Run();
}
