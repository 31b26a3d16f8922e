/*
 * Shows a dialog in which the user ticks the parts of a file with several, and adds the ticked
 * ones to the workspace. Selecting a row leads to Preview, which reads that one part; Apply reads
 * all ticked parts again, reports those that failed and places the rest. Both go through Read,
 * which runs in a cancellable worker and gathers in left_out_ what the import dropped. A file with
 * a single part never gets here, which ImportChosenParts tells its caller.
 */
#include "ui/file_dialogs/part_choice_dialog.h"

#include "formats/import/import_formats.h"
#include "platform/system/cancel.h"
#include "resources/dialogs/files_and_preferences.h"
#include "resources/strings/dialogs.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/previews/object_preview.h"
#include "ui/file_dialogs/left_out_message.h"
#include "ui/toolkit/controls/list_view.h"
#include "ui/toolkit/cursors.h"
#include "ui/toolkit/message_box.h"
#include "ui/toolkit/progress_hud.h"

namespace {

class PartChoiceDialog : public DesignDialog {
public:
    PartChoiceDialog(CVX_VornWorkspaceUI& workspace, const CVX_FilePath& file, const ImportFormat& format, int count)
        : DesignDialog(workspace, dialog::import_pdf::Template), file_(file), format_(format), count_(count)
    {
    }

private:
    using enum dialog::import_pdf::Item;

    // Every extension but this one counts as having pages, which decides the title and the names
    // of the rows.
    bool HasPages() const { return format_.extension != L"mtc"; }
    std::wstring NameOf(int row) const { return Format(ProgramText(HasPages() ? text::Page : text::Design), row + 1); }

    void BindControls() override
    {
        if (!HasPages())
            SetTextById(text::ImportMTC);
        picture_.Attach(Picture, *this);
        list_.Attach(List, *this);
        list_.ShowCheckBoxes();
        list_.AddColumn(L"", list_.GetWidth() - theme::ScrollBarWidth - 2);
        // Only the first row starts ticked, so OK without a change imports a single part.
        for (int row = 0; row < count_; row++)
            list_.InsertItem({.index = row, .text = NameOf(row), .checked = row == 0});
        list_.SelectItem(0);
        Check(All, all_, [this] { TickAll(all_); });
        Anchor({List}, anchor::GrowHeight);
        Anchor({Picture}, anchor::GrowWidth | anchor::GrowHeight);
        Anchor({IDCANCEL, IDOK}, anchor::MoveX | anchor::MoveY);
        // The flag is true from construction on, so that OnRowChanged ignores what the filling
        // above sets off. It is cleared last, before the first preview is asked for.
        is_filling_ = false;
        RequestPreview();
    }

    // Without the flag each row set here could reach OnRowChanged, which would move the selection
    // along and work out all_ from a half ticked list. As that method is held off, OK is set here
    // directly.
    void TickAll(bool ticked)
    {
        is_filling_ = true;
        for (int row = 0; row < count_; row++)
            list_.SetItem({.index = row, .checked = ticked});
        is_filling_ = false;
        EnableItems({IDOK}, ticked);
    }

    std::vector<int> GetTickedRows() const
    {
        std::vector<int> rows;
        for (int row = 0; row < count_; row++) {
            if (list_.GetItem(row)->checked.value_or(false))
                rows.push_back(row);
        }
        return rows;
    }

    void OnRowChanged(ItemId, RowChange change, int row) override
    {
        if (is_filling_)
            return;
        if (change == RowChange::Ticked) // what the user ticks is what they want to see
            list_.SelectItem(row);
        const std::vector<int> ticked = GetTickedRows();
        // The box for all follows the rows: with 3 of 3 ticked it is on, and taking one tick away
        // clears it.
        all_ = std::ssize(ticked) == count_;
        ShowSetting(All);
        EnableItems({IDOK}, !ticked.empty());
        RequestPreview();
    }

    // One entry for each row; none at all when the user cancels.
    std::vector<ObjectPtr> Read(const std::vector<int>& rows)
    {
        std::vector<ObjectPtr> objects;
        const bool finished = RunWorker({.parent = *this, .can_cancel = true}, [&] {
            // A part that can't be read leaves a null entry rather than none, so objects[i] always
            // belongs to rows[i]. Apply needs this to name the parts that failed.
            for (size_t index = 0; index < rows.size() && !IsCancelled(); index++) {
                ImportedDrawing drawing = format_.read(file_, rows[index]);
                objects.push_back(std::move(drawing.object));
                left_out_ |= drawing.left_out;
            }
        });
        // After a cancel the parts read so far are dropped, so that no caller takes a partial
        // result for a whole one.
        return finished ? std::move(objects) : std::vector<ObjectPtr>();
    }

    void Preview() override
    {
        const int row = list_.GetSelectedIndex();
        // Stops when no row is selected or when the row is the one noted last; otherwise the
        // exchange notes the new row.
        if (row < 0 || std::exchange(shown_row_, row) == row)
            return;
        std::vector<ObjectPtr> read = Read({row});
        picture_.SetObject(read.empty() ? nullptr : read.front().get());
        // The control is given a bare pointer. The old object may therefore go only now, after the
        // control has been pointed at the new one.
        shown_ = std::move(read);
    }

    bool Apply() override
    {
        CancelPreview();
        // Previews have added to the flags too. They start afresh so that the message covers the
        // ticked parts and not those merely looked at.
        left_out_ = {};
        const std::vector<int> rows = GetTickedRows();
        std::vector<ObjectPtr> objects = Read(rows);
        std::wstring missing;
        for (size_t index = 0; index < objects.size(); index++) {
            if (!objects[index])
                missing += (missing.empty() ? L"" : L", ") + NameOf(rows[index]);
        }
        if (!missing.empty())
            ShowErrorMessageById(*this, text::Error, text::NothingCouldBeImportedFromFor, file_.GetFileName(), missing);

        // Must come after the loop above, which needs the null entries to match objects with rows.
        std::erase(objects, nullptr);
        const Point start = workspace_.GetMatUI().GetPlacementPoint();
        for (ObjectPtr& object : objects) {
            // The first object goes to the placement point and each later one beside the one
            // before it. All but the last also suppress the redraw, so three objects cause one
            // redraw. Moving an object out leaves its slot in the vector, so comparing addresses
            // still works.
            const AddFlag place = &object == &objects.front() ? AddFlag::AtPoint : AddFlag::BesideLast;
            workspace_.AddObject(std::move(object), FlagIf(&object != &objects.back(), AddFlag::NoRedraw) | place,
                                 start.x, start.y);
        }
        ShowLeftOut(*this, left_out_);
        return !objects.empty();
    }

    // References are enough, because the dialog runs and ends within the call that was given both.
    const CVX_FilePath& file_;
    const ImportFormat& format_;
    const int count_;
    bool all_ = false, is_filling_ = true;
    int shown_row_ = -1;
    Flags<LeftOut> left_out_; // of what was read
    std::vector<ObjectPtr> shown_;
    CVX_ControlListView list_;
    CVX_VornControlObjectPreview picture_;
};

// A format without a count function has one part. A file that claims 2,000,000 parts is held to
// 10,000 rows.
int CountParts(const CVX_FilePath& file, const ImportFormat& format)
{
    constexpr int most = 10000; // a file may claim any number
    const WaitCursor wait;
    return format.count ? std::min(format.count(file), most) : 1;
}

} // namespace

bool ImportChosenParts(CVX_VornWorkspaceUI& workspace, const CVX_FilePath& file, const ImportFormat& format)
{
    const int count = CountParts(file, format);
    if (count >= 2)
        PartChoiceDialog(workspace, file, format, count).Run();
    // True says that the dialog was shown, even if the user cancelled it or nothing could be read.
    return count >= 2;
}
