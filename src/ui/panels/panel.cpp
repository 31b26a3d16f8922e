/*
 * Holds the sections of the properties panel and decides which of them is in front, either docked
 * in a group or floating in a window of its own. Attach creates the section windows and then
 * starts watching the workspace; from there OnChanges hands changes to the sections and may bring
 * another one forward to follow the user's work. Sections, entries and floating windows are found
 * through the section's id, and an entry's floating flag says which of the two places applies.
 * Layouts are stored as the first section and the height of each group.
 */
#include "ui/panels/panel.h"

#include "foundation/settings/preferences.h"
#include "resources/dialogs/panels.h"
#include "resources/icons.h"
#include "resources/strings/panels.h"
#include "ui/canvas/control_mat.h"

#include <algorithm>

namespace {

struct Description {
    SectionId id;
    DialogId dialog_template;
    IconId icon;
    TextId title;
};
// The order here is that of the entries in the panel, and the first one is in front after Attach.
constexpr Description descriptions[] = {
    {SectionId::Document, dialog::document_section::Template, icon::DocumentSection, text::DOCUMENT},
    {SectionId::PosSize, dialog::position_section::Template, icon::PositionSection, text::POSITIONSIZE},
    {SectionId::Appearance, dialog::appearance_section::Template, icon::AppearanceSection, text::FILLSTROKE},
    {SectionId::Style, dialog::style_section::Template, icon::StyleSection, text::STYLE},
    {SectionId::Text, dialog::text_section::Template, icon::TextSection, text::TEXT},
    {SectionId::Layers, dialog::layers_section::Template, icon::LayersSection, text::LAYERS},
};

} // namespace

// The sections are looked up by IndexOf(id), so their order here has to agree with it. The
// callback given to the layers section marks the next announced selection as coming from the list.
CVX_VornPropertiesUI4::CVX_VornPropertiesUI4(CVX_VornWorkspaceUI& workspace)
    : workspace_(workspace), sections_{MakeDocumentSection(workspace),
                                       MakePosSizeSection(workspace),
                                       MakeAppearanceSection(workspace),
                                       MakeStyleSection(workspace),
                                       MakeTextSection(workspace),
                                       MakeLayersSection(workspace, [this] { selected_in_list_ = true; })}
{
}

// Without their windows the sections hear nothing while the rest is taken apart.
CVX_VornPropertiesUI4::~CVX_VornPropertiesUI4()
{
    for (const auto& section : sections_)
        section->DestroyWindow();
}

void CVX_VornPropertiesUI4::Attach(ItemId split_bar, ItemId view, ItemId side_bar, std::function<void(int)> widen)
{
    std::vector<PanelEntry*> all;
    for (const Description& description : descriptions) {
        PropertySection& section = *sections_[IndexOf(description.id)];
        section.CreateChild(description.dialog_template, nullptr, workspace_, false);
        EntryOf(description.id) = {description.id, description.icon, description.title, &section};
        all.push_back(&EntryOf(description.id));
    }
    split_bar_.Attach(split_bar, workspace_);
    split_bar_.on_drag = std::move(widen);
    view_.Attach(view, workspace_);
    side_bar_.Attach(side_bar, workspace_);

    PanelGroup& group = view_.list.AddGroup(0, all);
    view_.list.FitToHeight();
    group.Activate(all.front());

    constexpr Changes passing = Change::Zoom | Change::Commands | Change::Status | Change::Clipboard;
    // Watching starts last, when the sections have their windows and the entries are filled in.
    // The changes in passing don't reach OnChanges by themselves.
    watch_.emplace(workspace_, ~passing, [this](Changes changes) { OnChanges(changes); });
}

// ---- Following the workspace ----

void CVX_VornPropertiesUI4::OnChanges(Changes changes)
{
    EnableSections(!workspace_.GetMatUI().IsInPreview());
    for (const auto& section : sections_)
        section->OnChanges(changes);
    RefreshEntries();
    // The flag is used up only by an announced selection, thanks to the short circuit. A selection
    // made in the layers list thus doesn't count as one to follow, and the list stays in front.
    const bool is_selected = changes.Has(Change::SelectionAnnounced) && !std::exchange(selected_in_list_, false);
    if (GetPreferences().auto_prop_tabs && (is_selected || changes.Has(Change::Tool)))
        FollowWork(is_selected);
}

void CVX_VornPropertiesUI4::RefreshAll()
{
    for (const auto& section : sections_)
        section->DataToControls();
}

// Whoever writes has the text section in front, and afterwards what was there.
void CVX_VornPropertiesUI4::FollowWork(bool is_selected)
{
    const CVX_VornSelection* selection = workspace_.GetSelection();
    if (!selection)
        return;
    const PanelEntry& text = EntryOf(SectionId::Text);
    const bool is_text_selected = selection->IsAllText();
    if (IsTextTool(workspace_.GetToolType()) || (is_selected && is_text_selected)) {
        // What was in front is remembered only when the text section really replaces it; otherwise
        // a second call would overwrite it with the text section itself.
        if (PanelEntry* shown = GroupOf(text.id).GetActive(); shown != &text && !text.floating) {
            before_text_ = shown;
            ShowSection(text.id);
        }
    } else if (!is_text_selected) {
        // Reached once the text tool is put away and the selection isn't all text. While a text
        // stays selected neither branch runs and the text section remains.
        const PanelEntry* before = std::exchange(before_text_, nullptr);
        // If the user has meanwhile brought another section to the front, that choice stands and
        // nothing is restored.
        const bool returns = before && !before->floating && GroupOf(text.id).GetActive() == &text;
        if (returns)
            ShowSection(before->id);
        if (is_selected)
            FollowSelection(!returns);
    }
}

// Never at the cost of the layers, and no floating window takes the keys from the canvas.
void CVX_VornPropertiesUI4::FollowSelection(bool from_any_section)
{
    using enum SectionId;
    const auto gives_way = [this](SectionId shown, SectionId to) { return GroupOf(to).GetActive() == &EntryOf(shown); };
    const bool is_apart = &GroupOf(Document) != &GroupOf(Layers);
    const SectionId wanted = workspace_.GetSelection()->IsEmpty() ? Document : PosSize;
    // With nothing selected, Document replaces PosSize, or whatever is in front if Layers has a
    // group of its own. If Style is in front of a single group, it stays. PosSize in turn replaces
    // Document alone. Right after a return from the text section, from_any_section is false, so
    // the restored section isn't pushed aside again.
    const bool comes = wanted == Document ? gives_way(PosSize, Document) || (is_apart && from_any_section)
                                          : gives_way(Document, PosSize);
    if (comes && !EntryOf(wanted).floating)
        ShowSection(wanted);
}

void CVX_VornPropertiesUI4::RefreshEntries()
{
    const CVX_VornProject* project = workspace_.GetCurrentProject();
    const IconId icon = project && project->info.HasNotes() ? icon::DocumentWithDetails : icon::DocumentSection;
    // This runs on each change that is watched, so the side bar is repainted only if the icon
    // differs.
    if (std::exchange(EntryOf(SectionId::Document).icon, icon) != icon)
        side_bar_.Invalidate();
}

void CVX_VornPropertiesUI4::EnableSections(bool enabled)
{
    if (side_bar_.IsEnabled() == enabled)
        return;
    for (const auto& section : sections_)
        section->Enable(enabled);
    side_bar_.Enable(enabled);
    view_.Enable(enabled);
    view_.list.on_change();
    // On leaving the preview the controls are filled again from the current data.
    if (enabled)
        RefreshAll();
}

// ---- Where a section is seen ----

bool CVX_VornPropertiesUI4::IsInFront(const PanelEntry& entry) const
{
    if (!entry.floating)
        return view_.list.GroupOf(entry)->GetActive() == &entry;
    const CVX_VornPropertiesSectionWindow4& window = *windows_[IndexOf(entry.id)];
    return window.IsVisible() && !IsCovered(window);
}

bool CVX_VornPropertiesUI4::IsCovered(const CVX_VornPropertiesSectionWindow4& window) const
{
    // A slot stays null until its section floats for the first time.
    return std::ranges::any_of(windows_, [&](const auto& other) { return other && other->Covers(window); });
}

void CVX_VornPropertiesUI4::ShowSection(SectionId id)
{
    if (EntryOf(id).floating)
        windows_[IndexOf(id)]->BringForward();
    else
        GroupOf(id).Activate(&EntryOf(id));
}

void CVX_VornPropertiesUI4::SetFloating(SectionId id, bool floating)
{
    PanelEntry& entry = EntryOf(id);
    if (std::exchange(entry.floating, floating) == floating)
        return;
    std::unique_ptr<CVX_VornPropertiesSectionWindow4>& window = windows_[IndexOf(id)];
    PanelGroup& group = GroupOf(id);
    if (!floating) {
        // The window gives the section back but is kept, so that floating it again reuses the same
        // window and skips the placing below.
        window->ReleaseSection();
        group.Activate(&entry);
        return;
    }
    if (group.GetActive() == &entry)
        group.Activate(group.entries.front());
    if (!window) {
        window = std::make_unique<CVX_VornPropertiesSectionWindow4>(*this, entry, workspace_);
        const CVX_Rect room = workspace_.GetScreenRect(), place = window->GetScreenRect();
        // A new window that is covered moves to the left edge of the screen and on in steps of 20
        // until it is free. With a screen from 0 to 1000 and a width of 300 the last place tried
        // is 700; there it stays even if covered.
        for (int left = room.left; IsCovered(*window) && left + place.Width() <= room.right; left += 20)
            window->SetPosition(left, place.top);
    }
    window->ShowSection();
}

bool CVX_VornPropertiesUI4::HoldsFocus() const
{
    return std::ranges::any_of(sections_, [](const auto& section) { return section->HoldsFocus(); });
}

// ---- Layouts ----

void CVX_VornPropertiesUI4::RelayoutGroups()
{
    view_.list.JoinAll();
}

void CVX_VornPropertiesUI4::SplitOffLayers()
{
    // Joining first makes the result the same whatever the groups were before: one split, with the
    // layers at the start of the second group.
    view_.list.JoinAll();
    view_.list.SplitAt(EntryOf(SectionId::Layers));
    PanelGroup& first = *view_.list.Groups().front();
    first.wanted_height = first.GetPreferredHeight();
    view_.list.FitToHeight();
}

void CVX_VornPropertiesUI4::LoadLayout(const CVX_VornWorkspaceLayout& layout)
{
    view_.list.JoinAll();
    for (const CVX_VornWorkspaceLayout::PanelSection& saved : layout.panel_sections) {
        // The saved number may match no section; such an entry is skipped and makes no group.
        const auto entry = std::ranges::find(entries_, static_cast<SectionId>(saved.section), &PanelEntry::id);
        if (entry != entries_.end())
            view_.list.SplitAt(*entry);
    }
    const auto& groups = view_.list.Groups();
    // Heights are matched to groups by position. As skipped entries can leave fewer groups than
    // were saved, the shorter of the two sets the limit.
    for (size_t i = 0; i < std::min(groups.size(), layout.panel_sections.size()); i++)
        groups[i]->wanted_height = layout.panel_sections[i].height;
    view_.list.FitToHeight();
}

void CVX_VornPropertiesUI4::SaveLayout(CVX_VornWorkspaceLayout& layout) const
{
    layout.panel_sections.clear();
    // The first section of a group is enough, since LoadLayout splits the joined list again at
    // these sections.
    for (const auto& group : view_.list.Groups())
        layout.panel_sections.push_back({static_cast<int32_t>(group->entries.front()->id), group->height});
}
