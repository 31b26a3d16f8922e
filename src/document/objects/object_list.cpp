#include "document/objects/object_list.h"

#include "document/objects/object_tree.h"
#include "document/project/page.h"

namespace {

constexpr double PasteStep = 0.25;

// More copies than anybody can tell apart would only stop the program.
constexpr double MaximumCopies = 100000;

ObjectLinks LinksTo(const std::vector<ObjectPtr>& objects)
{
    ObjectLinks links;
    for (const ObjectPtr& object : objects)
        links.push_back(object.get());
    return links;
}

std::set<uint64_t> GetLooks(const CVX_VornSelection& selection)
{
    std::set<uint64_t> looks;
    for (const CVX_VornObject* object : selection.Objects())
        looks.insert(object->GetLook());
    return looks;
}

} // namespace

bool CVX_VornObjectList::CopySelection(const CVX_VornSelection* selection)
{
    paste_x_ = paste_y_ = 0;
    if (!selection)
        return false;
    DeleteAll();
    ObjectLinks selected = selection->Objects();
    if (CVX_VornPage* page = selection->GetPage(); page && selected.size() > 1) {
        page->NumberObjects();
        std::ranges::stable_sort(selected, {}, &CVX_VornObject::order); // copies lie over each other as these do
    }
    for (const CVX_VornObject* object : selected) {
        objects.push_back(object->Clone());
        objects.back()->TransformGeometry(object->GetAncestorMatrix(), StoreMatrix);
    }
    selection->GetSize(width, height);
    sources_ = GetLooks(*selection);
    paste_count_ = 1;
    return true;
}

bool CVX_VornObjectList::IsCopyOf(const CVX_VornSelection& selection) const
{
    return sources_ == GetLooks(selection);
}

bool CVX_VornObjectList::PasteToPage(CVX_VornPage* page, bool offset, CVX_UndoRecorder* undo,
                                     CVX_VornFontLibrary* fonts)
{
    if (!page)
        return false;
    if (offset) {
        paste_x_ += PasteStep;
        paste_y_ += PasteStep;
    }
    if (objects.empty())
        return true;
    page->selection.Clear();
    for (const ObjectPtr& object : objects) {
        ObjectPtr copy = object->Clone();
        CVX_VornObject& pasted = *copy;
        if (offset)
            pasted.Translate(paste_x_, paste_y_, StoreMatrix);
        pasted.RebuildEffects();
        pasted.name.Append(Format(L" (%d)", paste_count_).c_str());
        if (!page->AddObject(std::move(copy), false, undo))
            continue;
        if (fonts)
            pasted.CollectFonts(*fonts, true);
        page->selection.AddObject(&pasted);
    }
    ++paste_count_;
    return true;
}

bool CVX_VornObjectList::FillArea(CVX_VornPage& page, const CVX_FillArea& area)
{
    const double cell_width = area.width + area.horizontal_spacing;
    const double cell_height = area.height + area.vertical_spacing;
    const auto count = [](double room, double cell) { return cell > 0 ? std::max(std::trunc(room / cell), 0.0) : 0; };
    const double columns = count(area.right - area.left - area.horizontal_spacing, cell_width);
    const double rows = count(area.bottom - area.top - area.vertical_spacing, cell_height);
    if (!(columns * rows * static_cast<double>(objects.size()) <= MaximumCopies))
        return false;

    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = L"<Fill>";
    Bounds contents;
    GetObjectsBounds(LinksTo(objects), contents);
    for (const ObjectPtr& object : objects) {
        const double x = area.left + area.horizontal_spacing + object->GetLeft() - contents.left;
        const double y = area.top + area.vertical_spacing + object->GetTop() - contents.top;
        for (int row = 0; row < rows; ++row) {
            for (int column = 0; column < columns; ++column) {
                ObjectPtr copy = object->Clone();
                copy->SetPosition(x + column * cell_width, y + row * cell_height);
                copy->RebuildEffects();
                folder->AddChild(std::move(copy));
            }
        }
    }
    return page.AddObject(std::move(folder), false, nullptr);
}
