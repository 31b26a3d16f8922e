// The project's notes, and how many colors, letters and stones it holds.
#include "document/text/font_usage.h"
#include "operations/counters.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/dialogs.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/file_dialogs/color_rows.h"
#include "ui/file_dialogs/file_dialogs.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/controls/static_text.h"
#include "undo/project_history.h"

namespace {

using namespace anchor;

// What one entry of the page list adds up to. CountChosenPages fills all three parts together,
// although a tab shows only one of them.
struct Counts {
    CVX_ColorCountMap colors;
    CVX_FontUsageMap fonts;
    // Grouped by color and then by size, with the number of stones for each pair.
    CVX_StoneCountByColor stones;
};

// A page of the dialog
struct CountList {
    void SetCell(int row, int column, std::wstring text) { list.SetItem({row, column, std::move(text)}); }
    // To be called after the rows are filled in, as it goes by their number. With rows present the
    // note gets an empty id in place of the reason.
    void ShowWhyEmpty(TextId text_id) { note.SetTextById(list.GetItemCount() == 0 ? text_id : TextId{}); }

    CVX_ControlListView list;
    CVX_ControlStaticText note;
};

// The first tab edits copies of the project's notes, which Apply writes back. The other three show
// counts for all pages or for one, chosen in a list they share. A change of tab or of page leads
// to ShowCounts, which takes the numbers from CountChosenPages and refills the visible list.
class CVX_VornProjectInfoDialog : public DesignDialog {
public:
    explicit CVX_VornProjectInfoDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::project_info::Template)
    {
    }

private:
    using enum dialog::project_info::Item;
    using enum dialog::project_notes::Item;
    using enum dialog::project_items::Item;

    // The order must match the item ids that follow Title, because BindControls finds the control
    // of a field as Title + index. The notes, at index 4, belong to the fourth id after Title.
    static constexpr CVX_WideBuffer CVX_VornProjectInfo::*fields[] = {
        &CVX_VornProjectInfo::title, &CVX_VornProjectInfo::author, &CVX_VornProjectInfo::email,
        &CVX_VornProjectInfo::website, &CVX_VornProjectInfo::notes};

    void BindControls() override
    {
        AddPage(Tabs, dialog::project_notes::Template, text::Notes);
        for (int index = 0; index < std::ssize(fields); index++) {
            texts_[index] = (project_.info.*fields[index]).ToStdString();
            Text(ItemId(Title + index), texts_[index]);
        }
        // The notes are tab 0, so these become tabs 1, 2 and 3, the numbers ShowCounts tests for.
        // Another order here needs a change there.
        AddList(colors_, text::Colors, {text::Color, text::Objects});
        AddList(fonts_, text::Fonts, {text::Font, text::Glyphs});
        AddList(stones_, text::Rhinestones, {text::Color, text::Size, text::Stones});

        pages_list_.Attach(Pages, *this);
        // Entry 0 stands for all pages, which puts the page with index n at entry n + 1.
        pages_list_.AddStringById(text::AllPages);
        for (const auto& page : project_.Pages())
            pages_list_.AddString(page->GetName().ToStdString());
        pages_list_.SetCurSel(0);
        tab_.selection_event.AddHandler([this](auto&) { ShowCounts(); });
        // The first tab needs no counts, but this call sets the first state of the page list.
        ShowCounts();

        Item(Title).Focus();

        Anchor({Tabs, Notes}, GrowWidth | GrowHeight);
        Anchor({Title, Author, Email, Website}, GrowWidth);
        Anchor({PagesLabel, Pages}, MoveY);
        Anchor({IDCANCEL, IDOK}, MoveX | MoveY);
    }

    void AddList(CountList& counts, TextId title_id, std::initializer_list<TextId> column_ids)
    {
        constexpr int number_width = 90;
        const CVX_Dialog& page = AddPage(Tabs, dialog::project_items::Template, title_id);
        counts.list.Attach(List, page);
        counts.note.Attach(Note, page);
        // The first column gets what the number columns leave over. With a list 400 wide, a scroll
        // bar of 17 and three columns, that is 400 - 17 - 2 - 180 = 201.
        int width = counts.list.GetWidth() - theme::ScrollBarWidth - 2 -
                    number_width * (static_cast<int>(column_ids.size()) - 1);
        for (const TextId id : column_ids)
            counts.list.AddColumnById(id, std::exchange(width, number_width));
        anchors_.Add(counts.list, GrowWidth | GrowHeight);
        anchors_.Add(counts.note, MoveY);
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Pages && notice == Notice::Chosen)
            ShowCounts();
        return DesignDialog::OnCommand(id, notice);
    }

    // Counts an entry the first time it is chosen and answers from counted_ afterwards, so going
    // back and forth between tabs doesn't walk the objects again. The reference stays valid when
    // further entries are added, because a std::map doesn't move its elements.
    const Counts& CountChosenPages()
    {
        const int chosen = pages_list_.GetCurSel();
        const auto [entry, is_new] = counted_.try_emplace(chosen);
        for (int index = 0; is_new && index < std::ssize(project_.Pages()); index++) {
            // Entry 0 lets every page through and sums them up in the same maps; entry 3 lets
            // through only index 2.
            if (chosen != 0 && chosen != index + 1)
                continue;
            const CVX_VornObject& root = project_.Pages()[index]->Root();
            CountObjectColors(root, entry->second.colors);
            CountFonts(root, entry->second.fonts);
            CollectStoneCounts(root, entry->second.stones);
        }
        return entry->second;
    }

    void ShowCounts()
    {
        const int page = tab_.GetSelectedPage();
        // The notes belong to the whole project, so the choice of a page is off on their tab.
        EnableItems({PagesLabel, Pages}, page > 0);
        if (page == 1)
            ShowColors(CountChosenPages().colors);
        else if (page == 2)
            ShowFonts(CountChosenPages().fonts);
        else if (page == 3)
            ShowStones(CountChosenPages().stones);
    }

    void ShowColors(const CVX_ColorCountMap& counts)
    {
        std::vector<uint32_t> colors;
        for (const auto& [color, count] : counts)
            colors.push_back(color);
        FillWithColors(colors_.list, colors);
        // Relies on FillWithColors having made one row for each color in the order given. Both
        // loops walk the same map, so row and count belong together.
        for (int row = 0; const auto& [color, count] : counts)
            colors_.SetCell(row++, 1, Format(L"%d", count));
        colors_.ShowWhyEmpty(text::NoObjectIsFilledWithA);
    }

    void ShowFonts(const CVX_FontUsageMap& counts)
    {
        // The list is filled anew each time it is shown, so the rows of the page chosen before
        // have to go first.
        fonts_.list.DeleteAllItems();
        for (const auto& [name, count] : counts.Counts())
            fonts_.SetCell(fonts_.list.InsertItem({fonts_.list.GetItemCount(), 0, name}), 1, Format(L"%d", count));
        fonts_.ShowWhyEmpty(text::ThereIsNoText);
    }

    void ShowStones(const CVX_StoneCountByColor& counts)
    {
        std::vector<uint32_t> colors;
        // A color is repeated for each of its sizes: red in 2 mm and 3 mm takes two rows, both
        // red.
        for (const auto& [color, sizes] : counts)
            colors.insert(colors.end(), sizes.size(), color);
        FillWithColors(stones_.list, colors);
        for (int row = 0; const auto& [color, sizes] : counts) {
            for (const auto& [size, count] : sizes) {
                stones_.SetCell(row, 1, Format(L"%g mm", size));
                // The row moves on only after its last cell, in step with the repeated colors
                // above.
                stones_.SetCell(row++, 2, Format(L"%d", count));
            }
        }
        stones_.ShowWhyEmpty(text::ThereAreNoRhinestones);
    }

    bool Apply() override
    {
        for (int index = 0; index < std::ssize(fields); index++) {
            CVX_WideBuffer& stored = project_.info.*fields[index];
            // Only fields that differ are written, so OK without an edit doesn't mark the project
            // as unsaved.
            if (stored.ToStdString() == texts_[index])
                continue;
            stored = texts_[index];
            HistoryOf(project_).MarkUnsaved();
        }
        workspace_.Notify(Change::Projects);
        return true;
    }

    // Taken once, when the dialog is made; the notes, the page list and the counts all refer to
    // this project.
    CVX_VornProject& project_ = Page().GetProject();
    std::wstring texts_[std::size(fields)];
    CountList colors_, fonts_, stones_;
    CVX_ControlDropList pages_list_;
    std::map<int, Counts> counted_; // by the entry of that list
};

} // namespace

void OnProjectInfo(CVX_VornWorkspaceUI& workspace)
{
    CVX_VornProjectInfoDialog(workspace).Run();
}
