// The fonts that can be chosen, and all characters of one of them.
#pragma once

#include "resources/dialogs/library.h"
#include "resources/icons.h"
#include "ui/library/picture_grid.h"
#include "ui/toolkit/controls/button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/edit_box.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/controls/tooltips.h"
#include "ui/toolkit/dialog.h"
#include "ui/workspace/changes.h"
#include "ui/workspace/font_samples.h"

// It follows the workspace's lists and its current font by itself, and holds only copies of fonts.
class LibraryFontView : public CVX_Dialog {
public:
    using enum dialog::font_view::Item;

    explicit LibraryFontView(CVX_VornWorkspaceUI& workspace);
    ~LibraryFontView() override;

    bool Create(const CVX_Dialog& parent, const CVX_Rect& area);
    void Refresh();

private:
    // Cell n stands for characters_[n], both when it is drawn and when it is clicked.
    class CharacterGrid : public PictureGrid {
    public:
        explicit CharacterGrid(CVX_VornWorkspaceUI& workspace);
        void ShowFont(const CVX_VornFont* font);

    private:
        Picture MakePicture(int index) override;
        void OnLButtonDown(int x, int y, UINT keys) override;

        CVX_VornWorkspaceUI& workspace_;
        // Empty while no font is shown. MakePicture reads it unchecked, which holds because there
        // are cells only for a font that could be opened.
        std::optional<CVX_VornFont> font_;
        // Single 16-bit codes, so characters beyond U+FFFF have no place here.
        std::vector<uint16_t> characters_;
    };

    void BindControls() override;
    void OnSize(int width, int height) override;
    void OnPaint(HDC dc) override;
    bool OnCommand(ItemId id, Notice notice) override;
    void OnRowChanged(ItemId id, RowChange change, int row) override;
    bool OnDrawItem(ItemId id, const DrawnItem& item) override;

    FontView GetList() const;
    // Null has to be expected, as when no row is selected. The pointer leads into samples_ and
    // must not be kept across a Refresh.
    const CVX_VornFont* GetSelectedFont() const { return samples_.GetFont(fonts_.GetSelectedIndex()); }
    void SelectCurrentFont();
    void ShowSelectedFont();
    void ToggleFavorite();

    CVX_VornWorkspaceUI& workspace_;
    CVX_VornFontSampleList samples_; // of the rows
    // True while code changes the rows; OnRowChanged then does nothing.
    bool holds_notifications_ = false;

    CVX_ControlEditBox search_box_;
    CVX_ControlDropList lists_;
    CVX_ControlButton favorite_;
    CVX_ControlListView fonts_;
    CharacterGrid characters_;
    ProgramIcon search_icon_{icon::Search};
    Tooltips tooltips_;
    // Stands last so that it is made after the controls its callback uses and goes before them.
    ChangeWatch watch_;
};
