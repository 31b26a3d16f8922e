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

// Undo makes objects anew: only where their points lie tells.
bool LieAlike(const CVX_VornObject& a, const CVX_VornObject& b)
{
    constexpr double slack = 0.02; // files keep six digits
    const auto are_near = [](const auto* p, const auto* q) { return AreNear(p->Position(), q->Position(), slack); };
    const auto are_same = [&](const auto& c, const auto& d) {
        return std::ranges::equal(c->Points(), d->Points(), are_near);
    };
    const Bounds &box = a.GetBounds(), &other = b.GetBounds();
    return AreNear({box.left, box.top}, {other.left, other.top}, slack) &&
           AreNear({box.right, box.bottom}, {other.right, other.bottom}, slack) &&
           std::ranges::equal(a.GetOutlinePath().Subpaths(), b.GetOutlinePath().Subpaths(), are_same) &&
           std::ranges::equal(a.Children(), b.Children(),
                              [](const auto& c, const auto& d) { return LieAlike(*c, *d); });
}

} // namespace

bool CVX_VornObjectList::CopySelection(const CVX_VornSelection* selection)
{
    paste_x_ = paste_y_ = 0;
    if (!selection)
        return false;
    DeleteAll();
    for (const CVX_VornObject* object : selection->ObjectsInOrder()) { // copies lie over each other as these do
        objects.push_back(object->Clone());
        objects.back()->TransformGeometry(object->GetAncestorMatrix(), StoreMatrix);
    }
    selection->GetSize(width, height);
    paste_count_ = 1;
    return true;
}

bool CVX_VornObjectList::IsCopyOf(const CVX_VornSelection& selection) const
{
    return std::ranges::equal(objects, selection.ObjectsInOrder(),
                              [](const ObjectPtr& copy, const auto* object) { return LieAlike(*copy, *object); });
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
