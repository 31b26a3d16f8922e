// Open contours joined where their ends meet.
#include "document/project/page.h"
#include "operations/path_conversion.h"
#include "operations/results.h"

#include <list>
#include <map>
#include <unordered_map>

namespace {

constexpr double JoinDistance = 0.8;

struct Chain {
    Point First() const { return points.front().Position(); }
    Point Last() const { return points.back().Position(); }

    CVX_VornObject* owner;
    CVX_VornSubpath* contour;
    std::list<CVX_VornPathPoint> points; // none once another chain has taken them
    bool grown = false, closed = false;
};

bool Meet(Point a, Point b)
{
    return AreNear(a, b, JoinDistance);
}

// Each chain in turn walks over the others in order, and takes those that meet it. Drawings come with tens of thousands
// of single lines, so the next of those is looked up in a grid of ends.
class Joiner {
public:
    explicit Joiner(const ObjectLinks& objects)
    {
        for (CVX_VornObject* object : objects) {
            contours_left[object] = object->Path().Subpaths().size();
            for (const auto& contour : object->Path().Subpaths()) {
                if (contour->closed || contour->Points().size() < 2)
                    continue;
                Chain& chain = chains.emplace_back(Chain{object, contour.get(), {}});
                for (const CVX_VornPathPoint* point : contour->Points())
                    chain.points.push_back(point->Clone(true));
                NoteEnds(chains.size() - 1);
            }
        }
        objects_left_ = contours_left.size();
    }

    int JoinPass()
    {
        if (objects_left_ < 2)
            return 0;
        int joins = 0;
        for (size_t i = 0; i < chains.size(); ++i) {
            const int before = joins;
            for (size_t next = 0; IsOpen(i) && (next = FindPartner(i, next)) < chains.size(); ++joins)
                Join(chains[i], chains[next]);
            if (joins != before)
                NoteEnds(i);
        }
        return joins;
    }

    std::vector<Chain> chains;
    std::unordered_map<const CVX_VornObject*, size_t> contours_left;

private:
    using Cell = std::pair<double, double>;
    static Cell CellOf(Point point) { return {std::floor(point.x / JoinDistance), std::floor(point.y / JoinDistance)}; }

    bool IsOpen(size_t index) const { return !chains[index].points.empty() && !chains[index].closed; }

    void NoteEnds(size_t index)
    {
        for (const Point end : {chains[index].First(), chains[index].Last()})
            ends_[CellOf(end)].push_back(index);
    }

    // The first from `from` on; the number of chains without one.
    size_t FindPartner(size_t index, size_t from) const
    {
        size_t first = chains.size();
        for (const Point end : {chains[index].First(), chains[index].Last()}) {
            const auto [x, y] = CellOf(end);
            for (int near = 0; near < 9; ++near) {
                const auto cell = ends_.find({x + near % 3 - 1, y + near / 3 - 1});
                for (const size_t other : cell != ends_.end() ? cell->second : std::span<const size_t>()) {
                    if (other >= from && other < first && other != index && IsOpen(other) &&
                        (Meet(end, chains[other].First()) || Meet(end, chains[other].Last())))
                        first = other;
                }
            }
        }
        return first;
    }

    void Join(Chain& chain, Chain& other)
    {
        bool at_end = Meet(chain.Last(), other.First());
        if (!at_end && !Meet(chain.First(), other.Last())) {
            at_end = Meet(chain.Last(), other.Last());
            chain.closed = at_end && Meet(chain.First(), other.First());
            other.points.reverse();
        }
        at_end ? other.points.pop_front() : other.points.pop_back();
        chain.points.splice(at_end ? chain.points.end() : chain.points.begin(), other.points);
        chain.grown = true;
        objects_left_ -= --contours_left[other.owner] == 0;
    }

    std::map<Cell, std::vector<size_t>> ends_; // also where ends once were
    size_t objects_left_ = 0;
};

void WriteBack(const Chain& chain)
{
    CVX_VornObject& owner = *chain.owner;
    if (CVX_VornPage* page = owner.GetPage())
        page->selection.nodes.RemoveObjects({&owner});
    if (chain.points.empty()) {
        owner.Path().Remove(chain.contour);
        return;
    }
    owner.CommitTopLevel(0);
    owner.ApplyIdentity(BakePoints); // the new points are those of the page
    chain.contour->Clear();
    for (const CVX_VornPathPoint& point : chain.points)
        chain.contour->AppendPoint(point);
    if (chain.closed)
        chain.contour->Close();
    chain.contour->RecomputeBounds();
}

void RefreshAfterJoin(CVX_VornObject& object)
{
    object.Path().nestingStale = true;
    object.Path().UpdateBoundsAndNotify();
    ShadowType shadow = ShadowType::Rounded;
    if (object.GetShadowObject() && object.GetShadowType(shadow) == Agreement::Same)
        object.SetShadowType(shadow, true);
    object.RebuildEffects();
    object.MarkModified();
}

} // namespace

int CVX_VornObjectUtilsPath::JoinPaths()
{
    ObjectLinks objects = CollectPaths(0);
    std::erase_if(objects, [](const CVX_VornObject* object) { return object->GetGuidePath(); }); // a text needs it
    Joiner joiner(objects);
    int joins = 0;
    while (const int more = joiner.JoinPass())
        joins += more;

    std::unordered_set<CVX_VornObject*> changed;
    for (const Chain& chain : joiner.chains) {
        if (chain.grown || chain.points.empty()) {
            WriteBack(chain);
            changed.insert(chain.owner);
        }
    }
    for (size_t i = objects.size(); i-- > 0;) {
        CVX_VornObject* object = objects[i];
        const auto& contours = object->Path().Subpaths();
        const bool is_point = contours.size() == 1 && contours.front()->Points().size() < 2;
        if (is_point || (contours.empty() && changed.contains(object)))
            object->DetachFromParent();
        else if (changed.contains(object))
            RefreshAfterJoin(*object);
    }
    Reset();
    return joins;
}
