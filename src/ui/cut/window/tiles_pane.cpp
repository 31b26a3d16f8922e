// The tab for designs that are cut in tiles: which tiles are cut, and in which order.

#include "cutting/jobs/cut_job_list.h"
#include "cutting/jobs/tiling.h"
#include "document/objects/object_tree.h"
#include "document/project/project.h"
#include "foundation/language.h"
#include "geometry/units.h"
#include "rendering/object_previews.h"
#include "resources/dialogs/cut_panes.h"
#include "resources/strings/cutting.h"
#include "ui/cut/window/cut_order_list.h"
#include "ui/cut/window/cut_pane.h"
#include "ui/design_dialogs/pages/page_dialogs.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

// The design with the tiles over it. A click switches a tile on or off.
class CVX_VornControlCutTilePreview final : public CVX_VornControlObjectPreview {
public:
    // Keeps a reference and a pointer to the same tiling, which must outlive the control.
    explicit CVX_VornControlCutTilePreview(CVX_VornTileSettings& tiling)
        : CVX_VornControlObjectPreview(L"WNDCLASS_VORN_CUT_TILE_PREVIEW"), tiling_(tiling)
    {
        list_.tiling = &tiling;
    }

    TVX_Event<int> tile_event; // -1: beside all tiles

private:
    void DrawOverlay(CVX_GraphicsContext& context) override { DrawTileLayout(list_, context); }

    void OnLButtonDown(int x, int y, UINT) override
    {
        // FindTileAt is given the point divided by the internal factor, the same division that
        // turns tile sizes into inches in the captions.
        const int tile = FindTileAt(tiling_, PixelToDocument({x, y}) / InternalUnitsFactor);
        if (tile >= 0)
            tiling_.tiles[tile].active = !tiling_.tiles[tile].active;
        Invalidate();
        // Fires on a miss as well, with a negative index, so handlers must check the number before
        // using it as one.
        tile_event.FireToAll(tile);
    }

    CVX_VornTileSettings& tiling_;
};

// Rows are indices into the page's own tile vector, and edits change that vector directly. The
// list keeps no copy, so the preview, which uses the same tiling, shows the same state once it is
// redrawn.
class CVX_VornControlCutTiles final : public CutOrderList {
public:
    CVX_VornControlCutTiles(CVX_VornPage& page, CVX_Control& preview)
        : CutOrderList(L"WNDCLASS_CONTROL_CUT_TILES_LIST", 80), page_(page), tiling_(page.tiling), preview_(preview)
    {
    }

private:
    int GetCount() const override { return static_cast<int>(tiling_.tiles.size()); }
    bool IsChecked(int row) const override { return tiling_.tiles[row].active; }
    int GetCurrent() const override { return tiling_.current_tile; }
    SIZE GetPictureSize() const override { return {60, 60}; }

    void DrawPicture(int row, CVX_GraphicsContext& context) const override
    {
        context.FillAll(theme::Gray(0xFF));
        DrawObjectsInTileRect(ChildrenOf(page_.Root()), tiling_.tiles[row], tiling_, context,
                              {0, 0, context.Width(), context.Height()});
    }

    std::wstring GetCaption(int row) const override
    {
        // Sizes are stored in internal units. With a factor of 100, a width of 1200 would read
        // 12.00.
        const CVX_Rect& area = tiling_.tiles[row].rectangle;
        return Format(TranslateName(L"%.2f x %.2f inch"), area.Width() / InternalUnitsFactor,
                      area.Height() / InternalUnitsFactor);
    }

    void SetCurrent(int row) override
    {
        tiling_.current_tile = row;
        // The preview draws from the same tiling and has to be repainted to show the new current
        // tile.
        preview_.Invalidate();
    }

    void Toggle(int row) override { tiling_.tiles[row].active = !tiling_.tiles[row].active; }

    void Move(int from, int to) override
    {
        MoveTile(tiling_, from, to);
        // The target counts positions before the tile is taken out, so a move down ends one row
        // earlier. From 1 to 4 the tile lands on row 3, while from 4 to 1 it lands on row 1.
        SetCurrent(from < to ? to - 1 : to);
    }

    CVX_VornPage& page_;
    CVX_VornTileSettings& tiling_;
    CVX_Control& preview_;
};

// Shows the current page's tiles twice, as a list and as a preview, both working on the page's
// tiling. The page is looked up once, on construction, and has to outlive the pane. The members'
// order matters: preview_ needs page_, and list_ needs both.
class CVX_VornCutSettings2Pane_Tiles final : public CutPane {
public:
    explicit CVX_VornCutSettings2Pane_Tiles(CutPaneHost& host)
        : host_(host), cut_(host.GetCut()), page_(*cut_.project.GetCurrentPage()), preview_(page_.tiling),
          list_(page_, preview_)
    {
        // A click has already switched the tile in the shared data, so the list only needs
        // repainting, whichever tile it was.
        preview_.tile_event.AddHandler([this](int) { list_.Invalidate(); });
    }

private:
    using enum dialog::tiles_pane::Item;

    DialogId GetTemplate() const override { return dialog::tiles_pane::Template; }

    void BindControls() override
    {
        cut_tiles_.Attach(CutTiles, *this);
        check_all_.Attach(CheckAll, *this);
        list_.Attach(List, ScrollBar, *this);
        preview_.Attach(Preview, *this);
        edit_.Attach(EditTiles, *this);
    }

    void DataToControls() override
    {
        const bool on = cut_.jobs.choices.tiles;
        // Fitting can change the tiles, so it comes before the check box and the list are filled
        // from them.
        if (on)
            FitTilesToMat(page_.tiling, page_);
        cut_tiles_.SetChecked(on);
        // With no tiles at all, all_of is true and the box is checked.
        check_all_.SetChecked(std::ranges::all_of(page_.tiling.tiles, &CVX_VornTilingData_Tile::active));
        list_.Reload();
        // With tiling off, the preview gets an empty set of objects, and the controls below are
        // hidden.
        preview_.SetObjects(on ? ChildrenOf(page_.Root()) : ObjectLinks());
        list_.ShowWithBar(on);
        preview_.Show(on);
        check_all_.Show(on);
        edit_.Show(on);
    }

    bool ControlsToData() override
    {
        // Refuses only when tiling is on and no tile is active. An empty tile list counts as none
        // active.
        if (!cut_.jobs.choices.tiles || std::ranges::any_of(page_.tiling.tiles, &CVX_VornTilingData_Tile::active))
            return true;
        ShowErrorMessageById(*this, text::Error, text::ThereAreNoShapesToCut);
        return false;
    }

    bool OnCommand(ItemId id, Notice) override
    {
        switch (id) {
        case CutTiles:
            // The tick is written to the project, while DataToControls below reads the choice from
            // the jobs. The refresh runs between the two.
            cut_.project.cut_ticks.tiles = cut_tiles_.IsChecked();
            host_.RefreshPreview();
            break;
        case EditTiles: EditTilesOnly(cut_.workspace, *this); break;
        case CheckAll:
            // Only the active flags change here, so both views are repainted and the tab is not
            // refilled. The other two commands go on to DataToControls.
            for (CVX_VornTilingData_Tile& tile : page_.tiling.tiles)
                tile.active = check_all_.IsChecked();
            list_.Invalidate();
            preview_.Invalidate();
            return true;
        default: return false;
        }
        DataToControls();
        return true;
    }

    CutPaneHost& host_;
    const CutContext& cut_;
    CVX_VornPage& page_;
    CVX_VornControlCutTilePreview preview_;
    CVX_VornControlCutTiles list_;
    CVX_ControlCheckBox cut_tiles_, check_all_;
    CVX_ControlButton edit_;
};

} // namespace

std::unique_ptr<CutPane> CreateTilesPane(CutPaneHost& host)
{
    return std::make_unique<CVX_VornCutSettings2Pane_Tiles>(host);
}
