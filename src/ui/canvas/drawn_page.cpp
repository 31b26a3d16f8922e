/*
 * Compares the visible objects of a page with those of the last call, by a number for the look of
 * each, and returns the areas where something came, went, changed or moved in the stacking order.
 * Collect flattens the object tree into entries; TakeChanges matches the new list with the old one
 * and keeps the new one for the next call. Areas reported through NoteDrawn in between are added
 * to the next result. The kept entries also serve to estimate how long drawing will take.
 */
#include "ui/canvas/drawn_page.h"

#include "document/objects/drawing.h"
#include "document/objects/object_tree.h"
#include "document/project/page.h"

#include <algorithm>
#include <unordered_map>
#include <utility>

namespace {

// Many areas become few: all that lie in one part of the page are drawn together.
std::vector<Bounds> Combine(const std::vector<Bounds>& areas)
{
    // Up to six areas stay as they are; more become at most 4 * 4 = 16. An area goes to the part
    // its center lies in, so the results may still overlap.
    constexpr size_t few = 6;
    constexpr int parts = 4; // of each side
    if (areas.size() <= few)
        return areas;
    Bounds whole = areas.front();
    for (const Bounds& area : areas)
        whole.Include(area);
    std::vector<Bounds> combined;
    std::unordered_map<int, size_t> index_of_part;
    const auto part_of = [](double at, double from, double length) {
        // With a length of 400, a center at 390 gives 3.9 and so part 3; one at the far edge gives
        // 4 and is clamped to 3. A length of zero would divide by zero.
        return length > 0 ? std::clamp(static_cast<int>((at - from) / length * parts), 0, parts - 1) : 0;
    };
    for (const Bounds& area : areas) {
        const Point center = area.Center();
        const int part =
            part_of(center.x, whole.left, whole.Width()) * parts + part_of(center.y, whole.top, whole.Height());
        // The size before the push is the index that the new area gets.
        const auto [entry, is_new] = index_of_part.try_emplace(part, combined.size());
        if (is_new)
            combined.push_back(area);
        else
            combined[entry->second].Include(area);
    }
    return combined;
}

// Which of these numbers, each there once, form a longest row that grows.
std::vector<bool> FindLongestGrowingRow(const std::vector<size_t>& numbers)
{
    std::vector<size_t> ends; // of the best rows by length: the place of the last number
    // SIZE_MAX marks a number with none before it, where the walk back ends.
    std::vector<size_t> before(numbers.size(), SIZE_MAX);
    for (size_t i = 0; i < numbers.size(); ++i) {
        // Replaces the first end that isn't smaller, so the ends keep growing and can be searched
        // by halves. For 2, 0, 1 the 0 replaces the 2, the 1 is added after it, and the row is 0,
        // 1.
        const auto longer =
            std::ranges::lower_bound(ends, numbers[i], {}, [&](size_t place) { return numbers[place]; });
        if (longer != ends.begin())
            before[i] = longer[-1];
        if (longer == ends.end())
            ends.push_back(i);
        else
            *longer = i;
    }
    std::vector<bool> is_in_row(numbers.size());
    for (size_t i = ends.empty() ? SIZE_MAX : ends.back(); i != SIZE_MAX; i = before[i])
        is_in_row[i] = true;
    return is_in_row;
}

size_t CountPoints(const CVX_VornObject& object)
{
    size_t count = 0;
    for (const auto& contour : object.GetOutlinePath().Subpaths())
        count += contour->Points().size();
    // Children of the object itself aren't counted here: Collect gives them entries of their own.
    // A generated child has none, so its points and those of its children go to the object.
    if (const CVX_VornObject* generated = object.GetGeneratedChild()) {
        count += CountPoints(*generated);
        for (const ObjectPtr& child : generated->Children())
            count += CountPoints(*child);
    }
    return count;
}

double GetOverlap(const Bounds& a, const Bounds& b) // its area
{
    const double width = std::min(a.right, b.right) - std::max(a.left, b.left);
    const double height = std::min(a.bottom, b.bottom) - std::max(a.top, b.top);
    // Each side is clamped by itself, or two negative ones would multiply to a positive area.
    return std::max(width, 0.0) * std::max(height, 0.0);
}

double GetStrokeWidth(const CVX_VornObject& object)
{
    double width = 0;
    object.GetStrokeWidth(width);
    return object.HasStroke() ? width : 0;
}

} // namespace

// A group that clips or masks counts by itself too: what it does to its children changes with it.
void DrawnPage::Collect(const CVX_VornObject& object, const CVX_VornObject* in_hand, std::vector<Entry>& entries)
{
    if (!object.IsVisible() || &object == in_hand)
        return;
    // Children come before their group, and an object in hand or hidden takes its whole subtree
    // out of the list.
    if (object.IsContainer()) {
        for (const ObjectPtr& child : object.Children())
            Collect(*child, in_hand, entries);
    }
    if (!object.IsContainer() || GetClip(object))
        entries.push_back({object.GetLook(), GetInkBounds(object), CountPoints(object), GetStrokeWidth(object),
                           object.GetType() == CVX_VornObjectType::Image});
}

std::vector<Bounds> DrawnPage::TakeChanges(const CVX_VornPage& page, const CVX_VornObject* in_hand)
{
    std::vector<Entry> now;
    now.reserve(entries_.size());
    Collect(page.Root(), in_hand, now);
    // The first call finds no old entries, so it reports every entry.
    const std::vector<Entry> before = std::exchange(entries_, now);

    const auto is_same = [](const Entry& a, const Entry& b) { return a.look == b.look; };
    const auto [first_old, first_new] = std::ranges::mismatch(before, now, is_same);
    size_t same_end = 0;
    // Stops where the equal beginning ends, so that no entry counts for both ends. From A B to A B
    // B the beginning takes both old entries, and the last B is left over as new.
    while (before.end() - same_end != first_old && now.end() - same_end != first_new &&
           is_same(before.end()[-1 - same_end], now.end()[-1 - same_end]))
        ++same_end;

    std::unordered_map<uint64_t, size_t> old_places;
    for (auto entry = first_old; entry != before.end() - same_end; ++entry)
        old_places.emplace(entry->look, entry - before.begin());
    std::vector<Bounds> changed = std::exchange(drawn_since_, {});
    std::vector<const Entry*> kept;
    std::vector<size_t> kept_places;
    for (auto entry = first_new; entry != now.end() - same_end; ++entry) {
        // Taking the place out lets an old entry match only once; what remains in the map is gone.
        if (const auto old = old_places.extract(entry->look)) {
            kept.push_back(&*entry);
            kept_places.push_back(old.mapped());
        } else {
            changed.push_back(entry->ink);
        }
    }
    for (const auto& [look, place] : old_places) // gone, or not the same any more
        changed.push_back(before[place].ink);
    // Entries in a longest growing row kept their order, so only the others need drawing. From A B
    // C to C A B the old places are 2, 0, 1: A and B stay, C is reported.
    const std::vector<bool> stays = FindLongestGrowingRow(kept_places);
    for (size_t i = 0; i < kept.size(); ++i) {
        if (!stays[i]) // now above or below others
            changed.push_back(kept[i]->ink);
    }
    return Combine(changed);
}

void DrawnPage::NoteDrawn(const Bounds& area)
{
    drawn_since_.push_back(area);
    // Combining at each call keeps this list at 16 areas or fewer, however many are noted.
    drawn_since_ = Combine(drawn_since_);
}

bool DrawnPage::MayShowImages() const
{
    // Nothing is known about what was drawn in a noted area, so it counts as a possible image.
    return !drawn_since_.empty() || std::ranges::any_of(entries_, &Entry::is_image);
}

std::chrono::microseconds DrawnPage::EstimateDrawing(const std::vector<Bounds>& areas) const
{
    // In microseconds. An object of 100 points with a stroke 32 pixels wide costs 15 + 100 * (1 +
    // 32 / 16) = 315, once, however many of the areas it touches.
    constexpr double of_object = 15, of_point = 1, of_pixel = 0.003;
    constexpr double thin = 16, widest = 500; // pixels
    double sum = 0;
    for (const Entry& entry : entries_) {
        const double width = std::min(entry.stroke_width * CurrentZoom, widest);
        if (std::ranges::any_of(areas, [&](const Bounds& area) { return area.Overlaps(entry.ink); }))
            sum += of_object + of_point * entry.points * (1 + width / thin);
        if (!entry.is_image)
            continue;
        // The zoom squared turns the overlap into pixels: 100 by 50 at a zoom of 2 is 20,000
        // pixels, or 60 microseconds.
        for (const Bounds& area : areas)
            sum += of_pixel * GetOverlap(area, entry.ink) * CurrentZoom * CurrentZoom;
    }
    return std::chrono::microseconds(static_cast<int64_t>(sum));
}
