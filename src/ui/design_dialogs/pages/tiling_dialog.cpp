#include "cutting/jobs/tiling.h"
#include "document/objects/object_tree.h"
#include "geometry/units.h"
#include "operations/crop.h"
#include "platform/system/cancel.h"
#include "rendering/object_previews.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/icons.h"
#include "resources/strings/design.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/hint_pane.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/design_dialogs/previews/line_placing_preview.h"
#include "undo/project_history.h"

#include <tuple>

namespace {

class CVX_VornControlTilePreview : public LinePlacingPreview {
public:
    enum Mode { SplitAllAcross, SplitOneAcross, SplitAllDown, SplitOneDown, RemoveTile };

    explicit CVX_VornControlTilePreview(CVX_VornTileSettings& tiling)
        : LinePlacingPreview(L"WNDCLASS_VORN_TILE_PREVIEW"), tiling_(tiling)
    {
        list_.tiling = &tiling;
    }

    void ShowTiles() // the objects are drawn anew only when the tiles cover something else
    {
        if (std::exchange(covered_, tiling_.GetTileBounds()) == tiling_.GetTileBounds())
            Invalidate();
        else
            Refresh();
    }

    int mode = SplitAllAcross;
    TVX_Event<CVX_VornControlTilePreview&> change_event;

private:
    static Line LineOf(const CVX_VornTileEdgeGroup& edge) { return edge.vertical ? Line::Vertical : Line::Horizontal; }

    std::optional<CVX_VornTileEdgeGroup> FindEdge(Point place) const
    {
        constexpr TileEdge of_mode[] = {TileEdge::WholeHorizontal, TileEdge::SingleHorizontal, TileEdge::WholeVertical,
                                        TileEdge::SingleVertical, TileEdge::WholeHorizontal};
        return FindEdgeAt(tiling_, place, of_mode[mode]);
    }

    Line FindLineAt(Point place) const override
    {
        const auto edge = FindEdge(place);
        return edge ? LineOf(*edge) : Line::None;
    }

    Line BeginLine(Point place) override
    {
        edge_ = FindEdge(place);
        if (edge_)
            return LineOf(*edge_);
        if (mode != RemoveTile)
            return mode <= SplitOneAcross ? Line::Horizontal : Line::Vertical;
        if (const int tile = FindTileAt(tiling_, place); tile >= 0 && MergeTileIntoNeighbours(tiling_, tile))
            change_event.Fire(*this);
        return Line::None;
    }

    void EndLine(Point place) override
    {
        if (!(edge_ ? MoveEdge(tiling_, *edge_, place) : Split(place)))
            return;
        if (!edge_)
            (mode <= SplitOneAcross ? tiling_.row_type : tiling_.column_type) = TileRule::Custom;
        change_event.Fire(*this);
    }

    bool Split(Point place)
    {
        switch (mode) {
        case SplitAllAcross: return SplitAllTilesAtY(tiling_, place.y);
        case SplitOneAcross: return SplitTileAtY(tiling_, place);
        case SplitAllDown: return SplitAllTilesAtX(tiling_, place.x);
        default: return SplitTileAtX(tiling_, place);
        }
    }

    void DrawOverlay(CVX_GraphicsContext& context) override
    {
        DrawTileLayout(list_, context);
        LinePlacingPreview::DrawOverlay(context);
    }

    CVX_VornTileSettings& tiling_;
    std::optional<CVX_VornTileEdgeGroup> edge_; // that is dragged
    CVX_Rect covered_;
};

// None when nothing lies in the tile; it has then used up no number of a page.
std::unique_ptr<CVX_VornPage> MakePageOfTile(const CVX_VornPage& source, const CVX_Rect& area)
{
    constexpr double K = InternalUnitsFactor;
    CVX_VornProject& project = source.GetProject();
    auto page = std::make_unique<CVX_VornPage>(project);
    page->CopyLayersFrom(source);
    CVX_VornObjectUtilsChop chop;
    chop.AddObjects(ChildrenOf(page->Root()));
    if (chop.ChopByRect({area.left / K, area.top / K, area.right / K, area.bottom / K}) <= 0) {
        project.page_name_number--;
        return nullptr;
    }
    const Bounds mat = project.GetDisplayedCutArea();
    const Point shift =
        GetShiftOntoMat(page->Root().GetBounds(), area, {mat.left * K, mat.top * K, mat.right * K, mat.bottom * K});
    if (shift != Point()) {
        for (CVX_VornObject* layer : ChildrenOf(page->Root())) {
            layer->Translate(shift.x / K, shift.y / K, StoreMatrix);
            layer->RebuildEffects();
        }
    }
    return page;
}

class CVX_VornTilingDialog : public DesignDialog {
public:
    explicit CVX_VornTilingDialog(CVX_VornWorkspaceUI& workspace) : DesignDialog(workspace, dialog::tiling::Template) {}

    TilingEnd end = TilingEnd::Done;
    bool only_edits = false;

private:
    using enum dialog::tiling::Item;

    // Columns or rows. One box shows the count or the size, as the rule has it.
    struct Division {
        TileRule& rule;
        int32_t& count;
        double& size;
        ValueBox* box = nullptr;
    };

    void BindControls() override
    {
        CopyTileSettings(tiling_, Page().tiling);
        LayoutTiles(tiling_, Page());
        picture_.Attach(Picture, *this);
        picture_.SetObjects(ChildrenOf(Page().Root()));
        picture_.change_event.AddHandler([this](auto&) { RefreshControls(); });
        hints_.Attach(Hints, *this);
        hints_.ShowPage(L"Tiles", L"tiles");

        BindDivision(columns_, ColumnRule, ColumnValue, text::FixedWidth);
        BindDivision(rows_, RowRule, RowValue, text::FixedHeight);
        Check(OverlapColumns, tiling_.column_overlap_on);
        Check(OverlapRows, tiling_.row_overlap_on);
        for (ValueBox* box : {&Length(ColumnOverlap, tiling_.column_overlap), &Length(RowOverlap, tiling_.row_overlap)})
            box->Arrows({0, 100, 0.1}, {0, 5000, 1}, {0, 500, 0.5}).ClampedToArrows();
        Modes({{SplitAllAcross, icon::TilesSplitAcross},
               {SplitAcross, icon::TileSplitAcross},
               {SplitAllDown, icon::TilesSplitDown},
               {SplitDown, icon::TileSplitDown},
               {RemoveTile, icon::TileRemove}},
              picture_.mode);
        Button(Reset, [this] { OnReset(); });
        Button(Export, [this] { EndWith(TilingEnd::Export); });
        Button(MakePages, [this] { EndWith(TilingEnd::PagesMade); });
        ShowItems({Export, MakePages}, !only_edits);
        RefreshControls();
    }

    void BindDivision(Division& division, ItemId rule_id, ItemId box_id, TextId fixed_text_id)
    {
        Choice(rule_id, division.rule, {text::EvenlySpaced, fixed_text_id, text::Custom}, [this] { ComputeGrid(); });
        const auto get = [&division] { return division.rule == TileRule::Even ? division.count : division.size; };
        const auto set = [&division](double value) {
            if (division.rule == TileRule::Even)
                division.count = static_cast<int32_t>(std::clamp(value, 0.0, 500.0));
            else
                division.size = std::clamp(value, 0.1, 500.0);
        };
        division.box = &Length(box_id, {get, set}).OnChange([this] { ComputeGrid(); });
    }

    void ComputeGrid()
    {
        if (tiling_.tiles.empty()) { // after a count of 0 nothing tells what is to be covered
            CVX_VornTileSettings whole;
            LayoutTiles(whole, Page());
            tiling_.tiles = whole.tiles;
        }
        ComputeTileGrid(tiling_);
    }

    void OnSettingChanged(ItemId) override { RefreshControls(); }

    void RefreshControls()
    {
        const MatUnits units = workspace_.GetUnits();
        for (const Division* division : {&columns_, &rows_}) {
            ValueBox& box = *division->box;
            if (division->rule == TileRule::Even)
                box.SetUnit(MeasureUnit::None, 1, 0).Arrows({1, 500, 1});
            else
                box.SetUnit(MeasureUnitOf(units), UnitFactor(units), 3)
                    .Arrows({0.1, 500, 0.1}, {0.1, 5000, 1}, {0.1, 5000, 0.5});
            box.Box().Show(division->rule != TileRule::Custom);
        }
        ShowItems({ColumnOverlap}, tiling_.column_overlap_on);
        ShowItems({RowOverlap}, tiling_.row_overlap_on);
        DataToControls();
        picture_.ShowTiles();
    }

    void OnReset()
    {
        tiling_.column_type = tiling_.row_type = TileRule::Even;
        tiling_.column_count = tiling_.row_count = 1;
        tiling_.tiles.clear();
        ComputeGrid();
        picture_.mode = CVX_VornControlTilePreview::SplitAllAcross;
        RefreshControls();
    }

    void EndWith(TilingEnd wanted)
    {
        if (!ControlsToData())
            return;
        end = wanted;
        OnCommand(IDOK, Notice::Clicked);
    }

    bool Apply() override
    {
        if (end != TilingEnd::PagesMade) {
            CopyTileSettings(Page().tiling, tiling_);
            HistoryOf(Page().GetProject()).MarkUnsaved();
            return true;
        }
        if (MakeTilePages())
            return true;
        end = TilingEnd::Done; // the dialog stays, and its OK means something else
        return false;
    }

    bool MakeTilePages() // false after Cancel
    {
        const CVX_VornPage& source = Page();
        CVX_VornProject& project = source.GetProject();
        auto counters = std::tie(project.next_page_id, project.page_name_number, project.page_color_index);
        const std::tuple<int32_t, int32_t, int32_t> before = counters;
        std::vector<std::unique_ptr<CVX_VornPage>> pages;
        const bool finished = Compute([&] {
            for (const CVX_VornTilingData_Tile& tile : tiling_.tiles) {
                if (IsCancelled())
                    break;
                if (auto page = MakePageOfTile(source, GetTileArea(tiling_, tile)))
                    pages.push_back(std::move(page));
            }
        });
        if (!finished)
            counters = before;
        if (!finished || pages.empty())
            return finished;

        EditScope& edit = Edit(text::AddPage, Record::Items);
        int number = 0;
        for (std::unique_ptr<CVX_VornPage>& page : pages) {
            page->SetName(CVX_WideBuffer(Format(ProgramText(text::Tile), ++number)));
            project.SetCurrentPage(&project.AddPage(std::move(page)));
            edit.Undo()->PageAdded(*project.GetCurrentPage());
        }
        edit.MarkChanged();
        workspace_.OnPagesChanged();
        return true;
    }

    CVX_VornTileSettings tiling_;
    Division columns_{tiling_.column_type, tiling_.column_count, tiling_.column_width};
    Division rows_{tiling_.row_type, tiling_.row_count, tiling_.row_height};
    CVX_VornControlTilePreview picture_{tiling_};
    HintPane hints_;
};

} // namespace

TilingEnd RunTilingDialog(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornTilingDialog dialog(workspace);
    return dialog.Run() == IDOK ? dialog.end : TilingEnd::Done;
}

void EditTilesOnly(CVX_VornWorkspaceUI& workspace, CVX_Window owner)
{
    CVX_VornTilingDialog dialog(workspace);
    dialog.only_edits = true;
    dialog.Run(owner);
}
