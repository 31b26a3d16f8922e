/*
 * Lets the user pick a mat template, adjust it, and see the result on the page while the dialog is
 * still open. An entry or a variant supplies design_ and the first values of record_, and the
 * controls then change record_. ShowOnPage builds a new canvas from the two and puts it in the
 * page's canvas slot. What stood there before the first such change waits in original_: OnCancel
 * puts it back, while Apply keeps what is on the page and marks the document unsaved.
 */
#include "document/objects/canvas.h"
#include "document/project/mats_database.h"
#include "document/project/page.h"
#include "foundation/language.h"
#include "library/package_entries.h"
#include "resources/dialogs/library.h"
#include "resources/strings/general.h"
#include "ui/file_dialogs/checked_dialog.h"
#include "ui/library/browsers.h"
#include "ui/library/entry_view.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/workspace/unreadable_file.h"
#include "ui/workspace/unsaved.h"

#include <algorithm>

namespace {

// The copy can be flipped, resized and given to another parent while the object it came from stays
// as it is.
ObjectPtr CopyOf(const CVX_VornObject& object)
{
    ObjectPtr copy = object.Clone();
    copy->RefreshGeometry(0);
    return copy;
}

// A flip undoes itself, so the same function serves both ways: GetDesignOf takes the record's
// flips off a design with it, and ShowOnPage puts them on.
void Flip(CVX_VornObject& design, const CVX_VornCanvasRecord& record)
{
    if (record.flip_horizontal)
        design.FlipHorizontal(false, 0);
    if (record.flip_vertical)
        design.FlipVertical(false, 0);
}

// As it was before the template's record was applied to it
ObjectPtr GetDesignOf(const CVX_VornObjectCanvas& canvas)
{
    ObjectPtr design = std::make_unique<CVX_VornObjectGroup>();
    for (const ObjectPtr& child : canvas.Children())
        design->AddChild(CopyOf(*child));
    // A single child becomes the design itself; with none or several the group stays. The child is
    // detached before the assignment destroys the group that owned it.
    if (design->Children().size() == 1)
        design = design->DetachChild(design->GetChild(0));
    // ShowOnPage flips by the record again. If the design kept its flips here, the second flip
    // would cancel them and the template would appear unflipped.
    Flip(*design, canvas.GetRecord());
    return design;
}

// The settings leave design_ alone: ShowOnPage works on a fresh copy each time, so flips and sizes
// don't pile up from one change to the next.
class CVX_VornMyCanvasDialog : public CheckedDialog {
public:
    // Needs a current page, which is read right here. mats_ is declared before view_ and so is
    // ready when view_ is given it. was_shown_ has to be taken before the first preview, which
    // switches the canvas on.
    CVX_VornMyCanvasDialog(CVX_VornWorkspaceUI& workspace, CVX_VornFileEntry* selected)
        : CheckedDialog(workspace, dialog::mat_template::Template), mats_(GetContentLibrary()->mats),
          view_(workspace, mats_, EntryView::Purpose::Choose), first_entry_(selected),
          was_shown_(Page().IsCanvasShown())
    {
        // A template already on the page can be adjusted without choosing an entry first. Without
        // one design_ stays null, and ShowRecord keeps the settings and OK disabled until an entry
        // is chosen.
        if (const auto* canvas = dynamic_cast<const CVX_VornObjectCanvas*>(Page().GetCanvas())) {
            record_ = canvas->GetRecord();
            design_ = GetDesignOf(*canvas);
            title_ = canvas->name;
        }
    }

private:
    using enum dialog::mat_template::Item;

    void BindControls() override
    {
        const CVX_Rect place = TakePlace(View);
        // The view is created only after this loop. Otherwise it would be anchored here as a
        // control that just moves, and not as the one that grows with the dialog.
        for (const CVX_Window& item : GetChildren()) {
            const bool is_button = item.GetItemId() == IDOK || item.GetItemId() == IDCANCEL;
            anchors_.Add(item, is_button ? anchor::MoveX | anchor::MoveY : anchor::MoveX);
        }
        view_.Create(*this, place);
        anchors_.Add(view_, anchor::GrowWidth | anchor::GrowHeight);
        view_.GetGrid().on_selection = [this] { OnEntryChosen(); };
        view_.GetGrid().on_activate = [this] { OnCommand(IDOK, Notice::Clicked); };

        variant_list_.Attach(Variant, *this);
        size_list_.Attach(Size, *this);
        Length(X, record_.x).Required();
        Length(Y, record_.y).Required();
        // The boxes write to width_ and height_, and Resize hands the new length to the record's
        // own setter. ShowRecord then reads both sides back, so that a change the setter made to
        // the other side shows too.
        Inches(Width, width_, 0.1, 600).OnChange([this] { Resize(&CVX_VornCanvasRecord::SetWidth, width_); });
        Inches(Height, height_, 0.1, 600).OnChange([this] { Resize(&CVX_VornCanvasRecord::SetHeight, height_); });
        Check(KeepRatio, record_.keep_ratio);
        Value(Rotation, {[this] { return record_.rotation; }, [this](double angle) { record_.SetRotation(angle); }},
              MeasureUnit::None, 1, 1)
            .Arrows({-360, 360, 15})
            .Required();
        Check(FlipHorizontal, record_.flip_horizontal);
        Check(FlipVertical, record_.flip_vertical);
        Check(UseFill, record_.use_fill_color);
        Color(FillColor, record_.fill_color);
    }

    void InitControls() override
    {
        if (!record_.variant_name.IsEmpty())
            variant_list_.AddString(TranslateName(record_.variant_name));
        FillSizes();
        ShowRecord();
        if (first_entry_)
            view_.ShowEntry(*first_entry_);
        else
            view_.ShowDefaultFolder();
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (notice != Notice::Chosen || (id != Variant && id != Size))
            return CheckedDialog::OnCommand(id, notice);
        if (id == Variant)
            OnVariantChosen(variant_list_.GetCurSel());
        else
            SetSize(size_list_.GetCurSel());
        ShowOnPage();
        return true;
    }

    void OnEntryChosen()
    {
        const auto& entry = static_cast<CVX_VornFileEntryVornCanvas&>(*view_.GetGrid().GetSelected().front());
        // BuildVariants yields pointers. The dialog keeps copies, because OnVariantChosen loads
        // designs from them long after this call.
        std::vector<CVX_VornDigiFile_TagContents> variants;
        for (const CVX_VornDigiFile_TagContents* variant : entry.BuildVariants())
            variants.push_back(*variant);
        // The variant in use so far is looked for by name in the new entry. The index also picks
        // from variants_ in TakeDesign, so it has to fit the list built above.
        const int index = entry.FindVariant(record_.variant_name);
        // The design is read before any member changes. If that fails, the former entry, its
        // variants and the page stay as they were.
        ObjectPtr design = entry.CreateItemContent(index);
        if (!design)
            return ShowUnreadableFile(*this, entry.file);

        variants_ = std::move(variants);
        variant_list_.Clear();
        for (const CVX_VornDigiFile_TagContents& variant : variants_)
            variant_list_.AddString(TranslateName(variant.name));
        // TakeDesign comes last: it takes the variant's name from variants_, and FillSizes looks
        // up the sizes by title_.
        record_.id = static_cast<int32_t>(entry.GetFileId());
        title_ = entry.title;
        TakeDesign(std::move(design), index);
        ShowOnPage();
    }

    void OnVariantChosen(int index)
    {
        if (index < 0 || index >= std::ssize(variants_))
            return;
        if (ObjectPtr design = variants_[index].LoadDesign())
            return TakeDesign(std::move(design), index);
        // The list already stands on the variant that couldn't be read; ShowRecord moves it back
        // to variant_, whose design is still in use.
        ShowUnreadableFile(*this, variants_[index].design.file);
        ShowRecord();
    }

    void TakeDesign(ObjectPtr design, int variant)
    {
        design_ = std::move(design);
        variant_ = variant;
        record_.variant_name = variants_[variant].name;
        design_->GetSize(record_.width, record_.height);
        FillSizes();
        SetSize(0);
    }

    void FillSizes()
    {
        sizes_ = LoadMatSizes(mats_.sizes, title_, record_.variant_name).value_or(std::vector<CanvasDesignSize>());
        // Put as a negation, the test drops sizes that are not a number along with zero and
        // negative ones.
        std::erase_if(sizes_, [](const CanvasDesignSize& size) { return !(size.width > 0 && size.height > 0); });
        size_list_.Clear();
        for (const CanvasDesignSize& size : sizes_)
            size_list_.AddString(Format(L"%s (%g\" x %g\")", size.name.ToStdString(), size.width, size.height));
        size_list_.AddStringById(text::Custom);
        // A name that isn't found gives the end of sizes_, which is just the line of "Custom":
        // with three sizes the index is 3.
        size_ =
            static_cast<int>(std::ranges::find(sizes_, record_.size_name, &CanvasDesignSize::name) - sizes_.begin());
    }

    void SetSize(int index) // behind the sizes stands "Custom"
    {
        size_ = std::max(index, 0);
        // "Custom" leaves the name empty and the width and height as they are; a named size
        // overwrites all three.
        record_.size_name = {};
        if (size_ < std::ssize(sizes_)) {
            record_.size_name = sizes_[size_].name;
            record_.width = sizes_[size_].width;
            record_.height = sizes_[size_].height;
        }
        ShowRecord();
    }

    // A length typed by hand ends the use of a named size. With three sizes this calls SetSize(3),
    // which selects "Custom" and keeps the lengths the setter has just stored.
    void Resize(void (CVX_VornCanvasRecord::*set)(double), double length)
    {
        (record_.*set)(length);
        SetSize(static_cast<int>(sizes_.size()));
    }

    void ShowRecord()
    {
        width_ = record_.width;
        height_ = record_.height;
        ShowSetting(Width);
        ShowSetting(Height);
        variant_list_.SetCurSel(variant_);
        size_list_.SetCurSel(size_);
        EnableItems({Size, X, Y, Width, Height, KeepRatio, Rotation, FlipHorizontal, FlipVertical, UseFill, IDOK},
                    design_ != nullptr);
        // With fewer than two variants there is nothing to choose.
        EnableItems({Variant}, variants_.size() > 1);
        EnableItems({FillColor}, design_ && record_.use_fill_color);
    }

    void OnSettingChanged(ItemId) override
    {
        EnableItems({FillColor}, design_ && record_.use_fill_color);
        ShowOnPage();
    }

    void ShowOnPage()
    {
        if (!design_)
            return;
        ObjectPtr copy = CopyOf(*design_);
        Flip(*copy, record_);
        copy->SetKeepAspectRatio(false); // a named size needn't have the proportions of the design
        copy->SetSize(record_.width, record_.height);
        auto canvas = std::make_unique<CVX_VornObjectCanvas>();
        canvas->name = title_;
        canvas->AddChild(std::move(copy));
        canvas->ApplyCanvasRecord(record_);
        // Done only before the first preview; later the slot holds a canvas of this dialog's own.
        // An original_ that holds a null pointer means the page had no template, which differs
        // from an empty original_, where nothing has been replaced yet.
        if (!original_)
            original_ = std::move(Page().background[CVX_VornPage::Canvas]);
        Show(std::move(canvas), true);
    }

    void Show(ObjectPtr canvas, bool shown)
    {
        Page().SetCanvas(std::move(canvas));
        Page().ShowCanvas(shown);
        workspace_.RedrawMat(RedrawFlag::Mat);
        workspace_.Notify(Change::Mat);
    }

    bool Apply() override
    {
        if (!design_)
            return false;
        // OK without any change to a template that was already shown leaves the document unmarked.
        // A hidden one counts as changed, since OK shows it.
        if (original_ || !was_shown_) {
            Show(std::move(Page().background[CVX_VornPage::Canvas]), true);
            MarkUnsaved(workspace_);
        }
        return true;
    }

    void OnCancel() override
    {
        // original_ may hold a null pointer, and then the page is left without a template again.
        // If nothing was previewed, there is nothing to put back.
        if (original_)
            Show(std::move(*original_), was_shown_);
    }

    CVX_VornMyLibraryManager_Canvas& mats_;
    EntryView view_;
    CVX_VornFileEntry* const first_entry_;
    const bool was_shown_;
    std::optional<ObjectPtr> original_; // the page's template, or none, once another stands in its place

    CVX_VornCanvasRecord record_;
    ObjectPtr design_;
    std::wstring title_;
    std::vector<CVX_VornDigiFile_TagContents> variants_;
    std::vector<CanvasDesignSize> sizes_;
    // size_ equal to sizes_.size() stands for "Custom".
    int variant_ = 0, size_ = 0;
    double width_ = 1, height_ = 1;
    CVX_ControlDropList variant_list_, size_list_;
};

} // namespace

void ChooseMatTemplate(CVX_VornWorkspaceUI& workspace, CVX_VornFileEntry* selected)
{
    if (workspace.GetCurrentPage())
        CVX_VornMyCanvasDialog(workspace, selected).Run();
}
