#include "document/style/default_style.h"
#include "document/style/pen.h"
#include "foundation/language.h"
#include "imaging/graphics_context.h"
#include "platform/system/text.h"
#include "resources/dialogs/objects_and_pages.h"
#include "resources/icons.h"
#include "resources/menus.h"
#include "resources/strings/design.h"
#include "ui/command_ids.h"
#include "ui/design_dialogs/design_dialog.h"
#include "ui/design_dialogs/styles/name_prompt.h"
#include "ui/design_dialogs/styles/style_dialogs.h"
#include "ui/design_dialogs/styles/swatch_list.h"
#include "ui/toolkit/controls/color_button.h"
#include "ui/toolkit/controls/drop_list.h"
#include "ui/toolkit/menu.h"
#include "ui/toolkit/message_box.h"

#include <algorithm>

namespace {

class CVX_VornControlPenColors : public SwatchList {
public:
    CVX_VornControlPenColors() : SwatchList(L"WNDCLASS_CONTROLVORNPENS", 24) {}

    CVX_VornPen* GetPen() const { return set && GetSelected() >= 0 ? set->pens[GetSelected()].get() : nullptr; }

    CVX_VornPenSet* set = nullptr;

private:
    int GetCount() const override { return set ? static_cast<int>(set->pens.size()) : 0; }
    std::wstring GetName(int row) const override { return TranslateName(set->pens[row]->name.ToStdString()); }
    void DrawSwatch(int row, CVX_GraphicsContext& swatch) const override
    {
        swatch.FillAll(set->pens[row]->color.ToColorRef());
    }
};

// Sets and pens are changed and stored at once; only the choice of a pen waits for OK.
class CVX_VornPenColorDialog : public DesignDialog {
public:
    explicit CVX_VornPenColorDialog(CVX_VornWorkspaceUI& workspace)
        : DesignDialog(workspace, dialog::choose_pen_color::Template)
    {
        const CVX_VornPen* pen = nullptr;
        Selection().GetCommonPen(pen);
        if (pen)
            first_pen_ = *pen;
    }

private:
    using enum dialog::choose_pen_color::Item;
    using enum command::pens::Command;

    void BindControls() override
    {
        sets_.Attach(Sets, *this);
        pens_.Bind(*this, Pens, PensBar);
        pens_.double_click_event.AddHandler([this](int) { OnCommand(IDOK, Notice::Clicked); });
        menu_.Load(menu::Pens);
        menu_button_.Attach(MenuButton, *this);
        menu_button_.SetMenu(menu_, true);
        menu_button_.SetIcon(icon::Options);
        menu_button_.opening_event.AddHandler([this](auto*) { OnMenuOpening(); });
        menu_button_.command_event.AddHandler(
            [this](unsigned long id) { OnCommand(ItemId(static_cast<int>(id)), Notice::Clicked); });

        FillSets(first_pen_ ? first_pen_->set_number : 0);
        for (int row = 0; first_pen_ && pens_.set && row < std::ssize(pens_.set->pens); row++) {
            if (pens_.set->pens[row]->identifier == first_pen_->identifier)
                pens_.ShowRows(row);
        }
    }

    void FillSets(int shown_number)
    {
        int shown = 0;
        sets_.Clear();
        for (const auto& set : library_.sets) {
            const int index = sets_.AddString(set->name.ToStdString());
            if (set->number == shown_number)
                shown = index;
        }
        sets_.SetCurSel(shown);
        ShowSet();
    }

    void ShowSet()
    {
        const int index = sets_.GetCurSel();
        CVX_VornPenSet* set = index >= 0 ? library_.sets[index].get() : nullptr;
        if (std::exchange(pens_.set, set) != set)
            pens_.ShowRows(-1);
    }

    bool IsAvailable(int id) const
    {
        const bool can_change = pens_.set && !pens_.set->locked;
        return id == AddPenSet || (can_change && (id < RenameColor || pens_.GetPen()));
    }

    void OnMenuOpening()
    {
        for (int id = AddPenSet; id <= RemoveColor; id++)
            EnableMenuItem(menu_.GetHandle(), id, false, IsAvailable(id));
    }

    bool OnCommand(ItemId id, Notice notice) override
    {
        if (id == Sets && notice == Notice::Chosen)
            ShowSet();
        if (id < AddPenSet || id > RemoveColor || !IsAvailable(id))
            return DesignDialog::OnCommand(id, notice);
        switch (id) {
        case AddPenSet: OnAddPenSet(); break;
        case RenamePenSet: OnRenamePenSet(); break;
        case RemovePenSet: OnRemovePenSet(); break;
        case AddColor: OnAddColor(); break;
        case RenameColor: OnRenameColor(); break;
        default: OnRemoveColor();
        }
        return true;
    }

    bool Confirm(TextId caption_id, TextId text_id, const CVX_WideBuffer& name) const
    {
        const CVX_MessageBox box = {*this, MB_YESNOCANCEL | MB_ICONWARNING};
        return ShowMessageBoxById(box, caption_id, text_id, name.ToStdString()) == IDYES;
    }

    void Save(CVX_VornPenSet& set) const
    {
        if (!set.Save())
            ShowErrorMessageById(*this, text::Error, text::TheFileCouldNotBeWritten, set.file.GetPath());
    }

    // ---- Sets ----

    bool AskForSetName(CVX_WideBuffer& name) const
    {
        CVX_VornRenameRequest request{text::PenSetName, text::PenSetName, name.ToStdString(), [](auto& typed) {
                                          return typed.empty() ? text::PleaseEnterAValidName : TextId{};
                                      }};
        if (!AskForName(request, *this))
            return false;
        name = request.name;
        return true;
    }

    void OnAddPenSet()
    {
        auto added = std::make_unique<CVX_VornPenSet>();
        if (!AskForSetName(added->name))
            return;
        added->file = FindFreeFile(library_.folder, added->name.ToStdString(), L"pens");
        CVX_VornPenSet& set = *library_.sets.emplace_back(std::move(added));
        FillSets(set.number);
        Save(set);
    }

    void OnRenamePenSet()
    {
        CVX_VornPenSet& set = *pens_.set;
        if (!AskForSetName(set.name))
            return;
        for (const auto& pen : set.pens)
            pen->set_name = set.name;
        FillSets(set.number);
        Save(set);
    }

    void OnRemovePenSet()
    {
        if (!Confirm(text::RemovePenSet, text::AreYouSureYouWantToRemoveThe, pens_.set->name))
            return;
        std::exchange(pens_.set, nullptr)->file.Delete();
        pens_.ShowRows(-1);
        library_.sets.erase(library_.sets.begin() + sets_.GetCurSel());
        library_.default_set = library_.sets.empty() ? nullptr : library_.sets.front().get();
        FillSets(0);
    }

    // ---- Pens ----

    TextId ValidatePenName(const std::wstring& name) const
    {
        const auto has_it = [&](const auto& pen) { return EqualsIgnoreCase(pen->name.ToStdString(), name); };
        return name.empty()                                   ? text::PleaseEnterAValidName
               : std::ranges::any_of(pens_.set->pens, has_it) ? text::ThereIsAlreadyAPenWith
                                                              : TextId{};
    }

    bool AskForPenName(CVX_WideBuffer& name) const
    {
        CVX_VornRenameRequest request{text::PenName, text::PenName, name.ToStdString(),
                                      [this](auto& typed) { return ValidatePenName(typed); }};
        if (!AskForName(request, *this))
            return false;
        name = request.name;
        return true;
    }

    void SavePens(int selected)
    {
        pens_.ShowRows(selected);
        Save(*pens_.set);
    }

    void OnAddColor()
    {
        auto pen = std::make_unique<CVX_VornPen>();
        if (!PickColor(*this, pen->color) || !AskForPenName(pen->name))
            return;
        pens_.set->AddPen(std::move(pen));
        SavePens(pens_.GetSelected());
    }

    void OnRenameColor()
    {
        if (AskForPenName(pens_.GetPen()->name))
            SavePens(pens_.GetSelected());
    }

    void OnRemoveColor()
    {
        if (!Confirm(text::RemoveColor, text::AreYouSureYouWantToRemove, pens_.GetPen()->name))
            return;
        pens_.set->pens.erase(pens_.set->pens.begin() + pens_.GetSelected());
        SavePens(-1);
    }

    bool Apply() override
    {
        const CVX_VornPen* pen = pens_.GetPen();
        if (!pen)
            return false;
        Selection().AddSimpleAppearanceUndoItems(*Edit(text::StrokePen, Record::Items).Undo(),
                                                 CVX_UndoRecorder::Property::Stroke);
        Selection().SetPen(pen);
        GetDefaultStyle().SetPen(pen);
        return true;
    }

    CVX_VornPenLibrary& library_ = GetDefaultPenLibrary();
    std::optional<CVX_VornPen> first_pen_;
    CVX_ControlDropList sets_;
    CVX_VornControlPenColors pens_;
    CVX_Menu menu_;
    CVX_ControlButtonMenu menu_button_;
};

} // namespace

void ChoosePen(CVX_VornWorkspaceUI& workspace)
{
    if (workspace.GetCurrentPage())
        CVX_VornPenColorDialog(workspace).Run();
}
