#include "ui/cut/cut_preview_mode.h"

#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/project/project.h"
#include "foundation/settings/preferences.h"
#include "geometry/units.h"
#include "imaging/graphics_context.h"
#include "resources/dialogs/cut.h"
#include "ui/canvas/control_mat.h"
#include "ui/cut/cut_preparation.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/image_control.h"
#include "ui/workspace/workspace.h"

#include <array>
#include <unordered_set>
#include <utility>

// ---- The options ----

class CVX_VornPreviewOptionsDialog4 : public CVX_Dialog {
public:
    explicit CVX_VornPreviewOptionsDialog4(CVX_VornWorkspaceUI& workspace) : workspace_(workspace) {}

    void Open()
    {
        CreateModeless(dialog::preview_options::Template, workspace_);
        const CVX_VornControlMatUI& canvas = workspace_.GetMatUI();
        const Bounds mat = Scaled({0, 0, canvas.GetView().width, canvas.GetView().height}, InternalUnitsFactor);
        first_place_ = {GetPreferences().preview_window_x, GetPreferences().preview_window_y};
        if (!workspace_.GetWorkArea().Contains(first_place_)) // the user hasn't chosen any, or the screen is gone
            first_place_ = FindPlaceBeside(mat, canvas, *this);
        SetPosition(first_place_.x, first_place_.y);
        Show();
    }

    void Close()
    {
        constexpr int title_height = 40; // the desktop may count a window's place with it
        const CVX_Rect place = GetNormalRect();
        if (std::abs(place.left - first_place_.x) > title_height ||
            std::abs(place.top - first_place_.y) > title_height) {
            GetPreferences().preview_window_x = place.left;
            GetPreferences().preview_window_y = place.top;
        }
        DestroyWindow();
    }

private:
    using enum dialog::preview_options::Item;
    struct Option {
        ItemId item;
        bool CVX_VornPreferences::*value;
    };
    static constexpr Option options[] = {
        {ShowCut, &CVX_VornPreferences::show_preview_cut},
        {ShowDraw, &CVX_VornPreferences::show_preview_draw},
        {ShowPrint, &CVX_VornPreferences::show_preview_print},
        {ShowPenColors, &CVX_VornPreferences::show_preview_pen_colors},
        {ShowMarks, &CVX_VornPreferences::show_preview_reg_marks},
        {ShowMargins, &CVX_VornPreferences::show_preview_print_margins},
        {ShowNodes, &CVX_VornPreferences::show_preview_nodes},
    };

    void BindControls() override
    {
        for (size_t i = 0; i < boxes_.size(); ++i)
            boxes_[i].Attach(options[i].item, *this);
        cut_swatch_.Attach(CutSwatch, *this);
        draw_swatch_.Attach(DrawSwatch, *this);
        print_swatch_.Attach(PrintSwatch, *this);
    }

    void InitControls() override
    {
        cut_swatch_.FillColor({1, 0, 0});
        draw_swatch_.FillColor({0, 0, 1});
        print_swatch_.FillColor({0, 0, 0});
    }

    void DataToControls() override
    {
        for (size_t i = 0; i < boxes_.size(); ++i)
            boxes_[i].SetChecked(GetPreferences().*options[i].value);
    }

    bool OnCommand(ItemId id, Notice) override
    {
        if (id == IDOK || id == IDCANCEL)
            return OnClose();
        for (size_t i = 0; i < boxes_.size(); ++i)
            GetPreferences().*options[i].value = boxes_[i].IsChecked();
        workspace_.RedrawMat(RedrawFlag::Mat);
        return true;
    }

    bool OnClose() override
    {
        workspace_.GetMatUI().LeavePreview();
        return true;
    }

    CVX_VornWorkspaceUI& workspace_;
    POINT first_place_;
    std::array<CVX_ControlCheckBox, std::size(options)> boxes_;
    CVX_ControlImage cut_swatch_, draw_swatch_, print_swatch_;
};

// ---- Drawing ----

namespace {

bool IsShownInPreview(const CVX_VornObject& object)
{
    const CVX_VornPreferences& preferences = GetPreferences();
    switch (CutDrawTypeOf(object)) {
    case CutDrawType::Cut:
    case CutDrawType::FlexCut:
    case CutDrawType::FlexCutGcc: return preferences.show_preview_cut || preferences.show_preview_print;
    case CutDrawType::Draw: return preferences.show_preview_draw;
    case CutDrawType::Score: return preferences.show_preview_score;
    case CutDrawType::PrintCutCut: return preferences.show_preview_cut;
    case CutDrawType::PrintCutPrint: return preferences.show_preview_print;
    default: return true;
    }
}

void DrawPreviewObject(CVX_VornObject& object, CVX_GraphicsContext& context, DrawFlags flags)
{
    if (!IsShownInPreview(object))
        return;
    if (object.GetClipMode() != ClipMode::Path) {
        CVX_VornColor fill, stroke;
        object.GetFillColor(fill);
        object.GetStrokeColor(stroke);
        if (GetPreferences().show_preview_nodes)
            object.Draw(context, DrawNodeMarks | DrawSmallNodeMarks, &fill, &stroke);
        object.Draw(context, flags, &fill, &stroke);
        return;
    }
    CVX_VornObject* clip = GetClip(object);
    if (!clip)
        return;
    cairo_t* cairo = context.Cairo();
    cairo_save(cairo);
    clip->Draw(context, flags | BuildPathOnly);
    cairo_clip(cairo);
    for (const ObjectPtr& member : GetMembers(object))
        DrawPreviewObject(*member, context, flags);
    cairo_restore(cairo);
}

} // namespace

void CutPreviewMode::RenderCutPreview(CVX_GraphicsContext& context) const
{
    const CVX_VornColor not_cut = CVX_VornColor::FromColorRef(RGB(200, 200, 200));
    const Bounds inches = workspace_.GetCurrentProject()->GetDisplayedCutArea();
    constexpr double K = InternalUnitsFactor;
    const Bounds cut_area = {inches.left * K, inches.top * K, inches.right * K, inches.bottom * K};
    for (CVX_VornObject* source : cut_set_.Sources()) {
        bool welded = false;
        source->IsWeld(welded);
        if (welded || !cut_area.Contains(source->GetBounds()))
            source->Draw(context, DrawOutlines | StrokeWithColor, &not_cut, &not_cut);
    }
    const CVX_VornPreferences& preferences = GetPreferences();
    const DrawFlags flags =
        DrawCutPreview | DrawFullPictures | FlagIf(!preferences.show_preview_pen_colors, CutRedDrawBlue);
    for (CVX_VornObject* object : visible_objects_)
        DrawPreviewObject(*object, context, flags);
    if (preferences.show_preview_reg_marks && marks_)
        marks_.DrawOnCanvas(context); // in black: red are the lines that are cut
}

// ---- The mode ----

CutPreviewMode::CutPreviewMode(CVX_VornWorkspaceUI& workspace, std::vector<ItemId> bars)
    : workspace_(workspace), bars_(std::move(bars)),
      options_(std::make_unique<CVX_VornPreviewOptionsDialog4>(workspace))
{
}

CutPreviewMode::~CutPreviewMode() = default;

void CutPreviewMode::OnCutPreview()
{
    workspace_.NotifyTools(); // also ends a preview that is shown
    const CVX_VornProject& project = *workspace_.GetCurrentProject();
    CVX_VornPage& page = *workspace_.GetCurrentPage();
    marks_ = LayoutRegMarks(project, page);

    ObjectLinks cuttable, printable;
    page.Root().CollectCuttable(cuttable);
    page.Root().CollectPrintable(printable);
    const std::unordered_set<CVX_VornObject*> taken(cuttable.begin(), cuttable.end());
    std::erase_if(printable, [&](CVX_VornObject* object) { return taken.contains(object); });
    cut_set_.AddObjects(cuttable);
    cut_set_.AddObjects(printable);
    const bool is_ready = workspace_.WorkOnDocuments(
        [&] {
            cut_set_.Prepare(GetCutPrepareOptions(project));
            cut_set_.CollectVisibleObjects(visible_objects_, 0);
            ObjectLinks pictures; // else the window would stand still while it reads them
            for (CVX_VornObject* object : visible_objects_)
                object->CollectImages(pictures);
            for (const CVX_VornObject* picture : pictures)
                dynamic_cast<const CVX_VornObjectImage&>(*picture).PrepareForCanvas();
        },
        workspace_);
    if (!is_ready) {
        visible_objects_.clear();
        return cut_set_.Clear();
    }

    workspace_.GetMatUI().BeginPreview({.draw = [this](CVX_GraphicsContext& context) { RenderCutPreview(context); },
                                        .leave = [this] { LeaveCutPreviewMode(); }});
    EnterCutPreviewMode();
}

void CutPreviewMode::EnterCutPreviewMode()
{
    hidden_windows_ = workspace_.HideModelessDialogs();
    EnableBars(false);
    options_->Open();
}

void CutPreviewMode::LeaveCutPreviewMode()
{
    options_->Close();
    visible_objects_.clear();
    cut_set_.Clear();
    marks_ = {};
    for (CVX_Window window : std::exchange(hidden_windows_, {}))
        window.ShowInactive();
    EnableBars(true);
    workspace_.RefreshPropertySections();
}

void CutPreviewMode::EnableBars(bool enabled)
{
    for (const ItemId bar : bars_)
        workspace_.Item(bar).Enable(enabled);
}
