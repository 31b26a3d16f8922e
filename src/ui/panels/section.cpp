#include "ui/panels/section.h"

#include "cutting/catalogue/cutter.h"
#include "document/project/project.h"
#include "platform/windows/pictures.h"

#include <algorithm>

PropertySection::CVX_VornPropertiesSectionUI4(CVX_VornWorkspaceUI& workspace) : workspace_(workspace)
{
    SetBackgroundColor(theme::PanelGround);
}

void PropertySection::OnInitDialog()
{
    tooltips_.CreateTooltipWindow(*this);
    BindControls();
    InitControls();
}

void PropertySection::Bind(CVX_Control& control, ItemId item, TextId tip)
{
    control.Attach(item, *this);
    if (tip)
        AddTip(item, tip);
}

void PropertySection::AddTip(ItemId item, TextId tip)
{
    tooltips_.AddTooltipById(Item(item), tip);
}

void PropertySection::ShowItem(ItemId item, bool shown)
{
    Item(item).Show(shown);
}

void PropertySection::EnableItem(ItemId item, bool enabled)
{
    Item(item).Enable(enabled);
}

void PropertySection::BindButton(const IconButton& button)
{
    CVX_ControlButtonSticky& control = *buttons_.emplace_back(std::make_unique<CVX_ControlButtonSticky>());
    Bind(control, button.item, button.tip);
    control.SetIcon(button.icon);
}

void PropertySection::SetChecked(ItemId item, bool checked)
{
    Item(item).SetChecked(checked);
}

bool PropertySection::IsChecked(ItemId item) const
{
    return Item(item).IsChecked();
}

CVX_VornSelection* PropertySection::GetCountedSelection() const
{
    CVX_VornSelection* selection = workspace_.GetSelection();
    const auto counts = [](const CVX_VornObject* object) {
        return !object->IsContainer() || object->CountObjects() > 0;
    };
    return selection && std::ranges::any_of(selection->Objects(), counts) ? selection : nullptr;
}

// ---- Drop lists ----

void ChoiceList::Fill(std::initializer_list<TextId> string_ids)
{
    std::vector<std::wstring> texts;
    for (const TextId id : string_ids)
        texts.push_back(ProgramText(id));
    Fill(texts);
}

void ChoiceList::Fill(const std::vector<std::wstring>& texts)
{
    Clear();
    for (const std::wstring& text : texts)
        AddString(text);
    regular_rows_ = GetCount();
    SetCurSel(0);
}

void ChoiceList::Present(int row, bool mixed)
{
    if (mixed && GetCount() == regular_rows_)
        AddString(mixed_text);
    if (!mixed && GetCount() > regular_rows_)
        DeleteLast();
    SetCurSel(mixed ? regular_rows_ : row);
}

std::optional<int> ChoiceList::GetChoice() const
{
    const int row = GetCurSel();
    return row >= 0 && row < regular_rows_ ? std::optional(row) : std::nullopt;
}

// ---- Icons ----

IconSet::~IconSet()
{
    for (const auto& [id, icon] : icons_)
        DestroyIcon(icon);
}

void IconSet::Draw(HDC dc, IconId id, const CVX_Rect& area, COLORREF ground, bool enabled)
{
    auto found = std::ranges::find(icons_, id, &std::pair<IconId, HICON>::first);
    if (found == icons_.end())
        found = icons_.emplace(found, id, LoadIconW(GetProgramModule(), id));
    if (found->second)
        theme::DrawIcon(dc, area, found->second, {.enabled = enabled, .ground = ground});
}

bool HoldsPen(int32_t holder)
{
    const CVX_VornCutter* cutter = GetCurrentCutter();
    const CVX_VornCutterSettingsToolData* tool = cutter ? cutter->GetSettings().GetActiveTool(holder) : nullptr;
    return tool && tool->GetHolderKind() == HolderKind::Pen;
}
