#include "undo/page_snapshot.h"

#include "document/project/project.h"
#include "document/text/text.h"
#include "formats/native/elements.h"
#include "foundation/xml/reader.h"
#include "platform/system/parallel.h"
#include "undo/object_finder.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>
#include <unordered_set>

namespace {

constexpr size_t None = SIZE_MAX;
constexpr int DeepestGroup = 100; // all that lies in one as deep is a single text

// What stands before the objects in a document. No text has these marks: there they would be escaped.
constexpr std::string_view KeptMark = "<?kept ";   // the object is the same on both sides
constexpr std::string_view IntoMark = "<?into ";   // the group itself is; those in it follow
constexpr std::string_view MovedMark = "<?moved "; // the object is the same, but lies in another group
constexpr std::string_view NewMark = "<?new ";     // its text follows
constexpr std::string_view GroupMark = "<?group "; // the text of a group by itself follows, then those in it
constexpr std::string_view EndMark = "<?end ";     // no more in this group, or on the page

void WriteMark(CVX_XmlWriter& out, std::string_view mark, int32_t id = 0)
{
    out.AppendRaw(mark).AppendInt(id).AppendRaw("?>");
}

// What lies in a group without a matrix is the same wherever it is read.
bool IsReadInParts(const CVX_VornObject& object)
{
    return (object.GetType() == CVX_VornObjectType::Group || object.GetType() == CVX_VornObjectType::Folder) &&
           IsIdentityMatrix(object.GetMatrix());
}

using TwoParts = std::pair<std::string_view, std::string_view>;

TwoParts SplitAtChildren(std::string_view text)
{
    const size_t mark = std::min(text.find(ChildrenMark), text.size());
    return {text.substr(0, mark), text.substr(std::min(mark + ChildrenMark.size(), text.size()))};
}

TwoParts LeaveOutSelection(std::string_view head)
{
    const size_t from = std::min(head.find("<selection>"), head.size());
    return {head.substr(0, from), head.substr(std::min(head.find("</selection>", from), head.size()))};
}

void MakeDueShadows(const CVX_VornObject& object)
{
    object.GetShadowObject();
    for (const ObjectPtr& child : object.Children())
        MakeDueShadows(*child);
}

} // namespace

// Taking it

PageSnapshot::PageSnapshot(const CVX_VornPage& page, HeldPictures& pictures)
{
    CVX_XmlWriterMemory writer;
    writer.Open({.header = true, .exact = true});
    UndoFormat format(page.GetProject(), pictures);
    format.writes_children = false;
    format.WritePage(page, writer);
    writer.Close();
    std::tie(head_, tail_) = SplitAtChildren(writer.GetDocument());
    std::vector<const CVX_VornObject*> objects;
    AddUnits(page.Root(), None, 0, objects);
    WriteUnits(objects, page.GetProject(), pictures);
}

void PageSnapshot::AddUnits(const CVX_VornObject& container, size_t unit_of_container, int depth,
                            std::vector<const CVX_VornObject*>& objects)
{
    for (const ObjectPtr& child : container.Children()) {
        const size_t unit = units_.size();
        const bool is_group = depth < DeepestGroup && IsReadInParts(*child);
        units_.push_back({child->GetId(), is_group, 0, unit_of_container, {}});
        objects.push_back(child.get());
        if (is_group)
            AddUnits(*child, unit, depth + 1, objects);
        else
            MakeDueShadows(*child); // which changes what it lies in
        units_[unit].end = units_.size();
    }
}

void PageSnapshot::WriteUnits(const std::vector<const CVX_VornObject*>& objects, CVX_VornProject& project,
                              HeldPictures& pictures)
{
    constexpr size_t step = 25; // some have a great many points
    texts_.resize((units_.size() + step - 1) / step);
    std::vector<HeldPictures> held(texts_.size());
    ForEachInParallel(texts_.size(), [&](size_t part) {
        const size_t first = part * step, end = std::min(first + step, units_.size());
        std::string& text = texts_[part];
        UndoFormat format(project, held[part]);
        CVX_XmlWriterMemory writer;
        std::vector<size_t> starts;
        writer.Open({.exact = true});
        for (size_t unit = first; unit < end; ++unit) {
            starts.push_back(writer.GetDocument().size());
            format.writes_children = !units_[unit].is_group;
            format.WriteObjectElement(*objects[unit], writer);
        }
        text = writer.GetDocument();
        starts.push_back(text.size());
        for (size_t unit = first; unit < end; ++unit) {
            const size_t start = starts[unit - first];
            units_[unit].text = std::string_view(text).substr(start, starts[unit - first + 1] - start);
        }
    });
    for (const HeldPictures& some : held)
        pictures.insert(some.begin(), some.end());
}

// Comparing it

bool PageSnapshot::IsSame(size_t unit, const PageSnapshot& other, size_t match) const
{
    const size_t count = units_[unit].end - unit;
    const auto is_same = [&](const Unit& a, const Unit& b) {
        return a.id == b.id && a.end - unit == b.end - match && a.text == b.text;
    };
    return other.units_[match].end - match == count &&
           std::equal(&units_[unit], &units_[unit] + count, &other.units_[match], is_same);
}

bool PageSnapshot::HasSameContent(const PageSnapshot& other) const
{
    if (units_.size() != other.units_.size() || tail_ != other.tail_ ||
        LeaveOutSelection(head_) != LeaveOutSelection(other.head_))
        return false;
    for (size_t unit = 0; unit < units_.size(); unit = units_[unit].end) {
        if (!IsSame(unit, other, unit))
            return false;
    }
    return true;
}

size_t PageSnapshot::Find(int32_t id, size_t expected) const
{
    if (expected < units_.size() && units_[expected].id == id)
        return expected;
    for (size_t unit = places_.empty() ? 0 : units_.size(); unit < units_.size(); ++unit)
        places_.emplace(units_[unit].id, unit);
    const auto found = places_.find(id);
    return found != places_.end() ? found->second : units_.size();
}

void PageSnapshot::WriteChanges(CVX_XmlWriter& out, size_t from, size_t to, const PageSnapshot& other,
                                size_t container) const
{
    size_t expected = container == None ? 0 : container + 1;
    for (size_t unit = from; unit < to; unit = units_[unit].end) {
        const Unit& mine = units_[unit];
        const size_t match = other.Find(mine.id, expected);
        const Unit* theirs = match < other.units_.size() ? &other.units_[match] : nullptr;
        const bool stays = theirs && theirs->container == container;
        if (stays)
            expected = theirs->end;
        if (theirs && IsSame(unit, other, match)) {
            WriteMark(out, stays ? KeptMark : MovedMark, mine.id);
        } else if (!mine.is_group) {
            WriteMark(out, NewMark, mine.id);
            out.AppendRaw(mine.text);
        } else {
            const bool is_same = stays && theirs->is_group && mine.text == theirs->text;
            WriteMark(out, is_same ? IntoMark : GroupMark, mine.id);
            if (!is_same) {
                const auto [before, after] = SplitAtChildren(mine.text);
                out.AppendRaw(before).AppendRaw(after);
            }
            WriteChanges(out, unit + 1, mine.end, other, is_same ? match : other.units_.size());
            WriteMark(out, EndMark);
        }
    }
}

void PageSnapshot::WriteDocument(CVX_XmlWriter& out, const PageSnapshot& other) const
{
    out.AppendRaw(head_);
    WriteChanges(out, 0, units_.size(), other, None);
    WriteMark(out, EndMark);
    out.AppendRaw(tail_);
}

// Restoring it

namespace {

struct Place {
    int32_t id;
    std::string_view mark;
    std::vector<Place> below;
};

class PageParts {
public:
    explicit PageParts(std::string_view document) : rest_(document)
    {
        TakeText();
        places = ReadPlaces();
        TakeText();
    }

    std::vector<Place> places;
    std::string new_objects; // on a page
    std::unordered_set<int32_t> moved;

private:
    void TakeText() // up to the next mark
    {
        const size_t end = std::min(rest_.find("<?"), rest_.size());
        new_objects += rest_.substr(0, end);
        rest_.remove_prefix(end);
    }

    std::vector<Place> ReadPlaces()
    {
        std::vector<Place> list;
        while (!rest_.empty()) {
            const std::string_view mark = rest_.substr(0, rest_.find(' ') + 1);
            int32_t id = 0;
            std::from_chars(rest_.data() + mark.size(), rest_.data() + rest_.size(), id);
            rest_.remove_prefix(std::min(rest_.find('>'), rest_.size() - 1) + 1);
            if (mark == EndMark)
                break;
            Place& place = list.emplace_back(id, mark);
            if (mark == NewMark || mark == GroupMark)
                TakeText();
            if (mark == IntoMark || mark == GroupMark)
                place.below = ReadPlaces();
            if (mark == MovedMark)
                moved.insert(id);
        }
        return list;
    }

    std::string_view rest_;
};

using ObjectsById = std::unordered_map<int32_t, ObjectPtr>;

bool HasAllNew(const std::vector<Place>& places, const ObjectsById& objects)
{
    return std::ranges::all_of(places, [&](const Place& place) {
        const bool is_new = place.mark == NewMark || place.mark == GroupMark;
        return (!is_new || objects.contains(place.id)) && HasAllNew(place.below, objects);
    });
}

using Ids = std::unordered_set<int32_t>;

size_t CountBelow(const CVX_VornObject& container, const Ids& ids)
{
    size_t count = 0;
    for (const ObjectPtr& child : container.Children())
        count += ids.contains(child->GetId()) ? 1 : CountBelow(*child, ids);
    return count;
}

void TakeFromBelow(CVX_VornObject& container, const Ids& ids, ObjectsById& objects, ObjectFinder& finder)
{
    const auto is_wanted = [&](const CVX_VornObject& child) { return ids.contains(child.GetId()); };
    for (const ObjectPtr& child : container.Children()) {
        if (!is_wanted(*child))
            TakeFromBelow(*child, ids, objects, finder);
    }
    if (std::ranges::none_of(container.Children(), [&](const ObjectPtr& child) { return is_wanted(*child); }))
        return;
    for (ObjectPtr& child : container.DetachAllChildren()) { // one by one takes much longer for many
        if (is_wanted(*child))
            objects.emplace(child->GetId(), std::move(child));
        else
            PutBackObject(container, std::move(child), INT32_MAX, finder);
    }
}

// Takes from `objects` what doesn't lie there.
void RestoreChildren(CVX_VornObject& container, const std::vector<Place>& places, ObjectsById& objects,
                     ObjectFinder& finder)
{
    std::unordered_map<int32_t, int> staying; // with their indices
    for (int index = 0; index < std::ssize(places); ++index) {
        if (places[index].mark == KeptMark || places[index].mark == IntoMark)
            staying.emplace(places[index].id, index);
    }
    const auto goes = [&](const CVX_VornObject& child) { return !staying.contains(child.GetId()); };
    if (std::ranges::any_of(container.Children(), [&](const ObjectPtr& child) { return goes(*child); }))
        container.RemoveChildren(goes);

    std::vector<CVX_VornObject::ChildPlace> order;
    for (const ObjectPtr& child : container.Children()) {
        const int index = staying[child->GetId()];
        order.emplace_back(child.get(), index);
        if (places[index].mark == IntoMark)
            RestoreChildren(*child, places[index].below, objects, finder);
    }
    if (std::ranges::is_sorted(order, {}, &CVX_VornObject::ChildPlace::second))
        order.clear(); // they stay in their order
    for (int index = 0; index < std::ssize(places); ++index) {
        const Place& place = places[index];
        if (place.mark == KeptMark || place.mark == IntoMark)
            continue;
        ObjectPtr object = std::move(objects[place.id]);
        CVX_VornObject& added = *object;
        order.emplace_back(&added, index);
        PutBackObject(container, std::move(object), INT32_MAX, finder);
        if (place.mark == GroupMark)
            RestoreChildren(added, place.below, objects, finder);
    }
    if (!order.empty())
        container.PlaceChildren(std::move(order));
}

} // namespace

// The page itself stays, since windows know it; and what no step changes: its guidelines, tiles and mat template.
bool RestorePage(CVX_VornPage& page, std::string_view document, HeldPictures& pictures)
{
    PageParts parts(document);
    CVX_XmlReader reader;
    const CVX_XmlElement element =
        reader.OpenOwn(std::move(parts.new_objects)) ? FindChild(reader.GetRoot(), "page") : CVX_XmlElement();
    UndoFormat format(page.GetProject(), pictures);
    const std::unique_ptr<CVX_VornPage> read = element ? format.ReadNewPage(element) : nullptr;
    if (!read)
        return false;
    read->selection.Clear();
    ObjectsById objects;
    for (ObjectPtr& object : read->Root().DetachAllChildren())
        objects.emplace(object->GetId(), std::move(object));
    if (!HasAllNew(parts.places, objects) ||
        (!parts.moved.empty() && CountBelow(page.Root(), parts.moved) != parts.moved.size()))
        return false;

    page.selection.Clear();
    page.selection.nodes.Clear();
    page.selection.text_cursor = false;
    page.GetProject().tool_state.ForgetObject(page.Root());
    if (!parts.moved.empty())
        TakeFromBelow(page.Root(), parts.moved, objects, format.finder);
    RestoreChildren(page.Root(), parts.places, objects, format.finder);
    page.SetName(read->GetName());
    page.SetColor(read->GetColor());
    page.regmark_mode = read->regmark_mode;
    if (read->regmark_mode == RegMarkMode::Margins)
        page.regmark_margins = read->regmark_margins;
    if (read->regmark_mode == RegMarkMode::Corners)
        page.regmark_corners = read->regmark_corners;
    format.finder.BeginReplay();
    RestoreSelection(page, FindChild(element, "selection"), format.finder);
    return true;
}

void RestoreSelection(CVX_VornPage& page, const CVX_XmlElement& element, ObjectFinder& finder)
{
    for (const CVX_XmlElement& child : CVX_XmlNodeList(element)) {
        if (child.IsNamed("select"))
            page.selection.AddObject(finder.Find(page, ReadId(child, "id")), false, true); // a hidden one too
    }
    CVX_VornObjectGroupText* text = page.selection.GetSingleText();
    page.selection.text_cursor = text && ReadFlag(element, "txt_cursor").value_or(false);
    if (page.selection.text_cursor)
        text->editing = true;
}
