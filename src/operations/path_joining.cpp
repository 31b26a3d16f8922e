// Open contours joined where their ends meet.
#include "document/objects/object_tree.h"
#include "document/project/page.h"
#include "operations/path_conversion.h"

#include <bit>
#include <list>

namespace {

// Between ends that are joined, and between those that count as one place: a drawing's small details lie closer to each
// other than the ends that its author failed to bring together.
constexpr double JoinDistance = 0.8, SamePlace = 0.05;

struct Chain {
    Point First() const { return points.front().Position(); }
    Point Last() const { return points.back().Position(); }

    size_t owner; // among the lists that are joined
    CVX_VornSubpath* contour;
    std::list<CVX_VornPathPoint> points; // none once another chain has taken them
    bool grown = false, closed = false;
};

// Where the ends of chains are, and once were: a hashed grid, flat in memory since most of the time goes into waiting
// for that.
class EndGrid {
public:
    explicit EndGrid(size_t chains = 0) : last_in_cell_(std::bit_ceil(2 * chains), None) {}

    void Add(Point end, size_t chain)
    {
        size_t& last = last_in_cell_[CellOf(end)];
        entries_.push_back({end, chain, last});
        last = entries_.size() - 1;
    }

    template<class Visit>
    void ForEachNear(Point point, Visit visit) const // some chains come twice
    {
        constexpr double D = JoinDistance;
        for (const Point corner : {Point{-D, -D}, {D, -D}, {-D, D}, {D, D}}) {
            for (size_t at = last_in_cell_[CellOf(point + corner)]; at != None; at = entries_[at].before) {
                if (AreNear(point, entries_[at].end, D))
                    visit(entries_[at].chain);
            }
        }
    }

private:
    static constexpr double CellSize = 2.5 * JoinDistance; // all that meets a point lies in two cells each way
    static constexpr size_t None = SIZE_MAX;
    struct Entry {
        Point end;
        size_t chain, before;
    };

    size_t CellOf(Point point) const
    {
        const auto index = [](double at) {
            return std::abs(at) < 1e15 ? static_cast<size_t>(std::llround(at / CellSize)) : 0;
        };
        return (index(point.x) + (index(point.y) * 0x9E3779B97F4A7C15 >> 32)) & (last_in_cell_.size() - 1);
    }

    std::vector<size_t> last_in_cell_;
    std::vector<Entry> entries_;
};

// Each chain in turn walks over the others in order, and takes those that meet it: first those that end in the same
// place, and what then comes round is left alone. Drawings come with tens of thousands of single lines, so the next of
// those is looked up in a grid of ends.
class Joiner {
public:
    explicit Joiner(const std::vector<CVX_VornPathList*>& lists)
    {
        chains.reserve(lists.size());
        for (const CVX_VornPathList* list : lists) {
            contours_left_.push_back(list->Subpaths().size());
            for (const auto& contour : list->Subpaths()) {
                if (contour->closed || contour->Points().size() < 2)
                    continue;
                Chain& chain = chains.emplace_back(Chain{contours_left_.size() - 1, contour.get(), {}});
                for (const CVX_VornPathPoint* point : contour->Points())
                    chain.points.push_back(point->Clone(true));
            }
        }
        lists_left_ = lists.size();
        ends_ = EndGrid(chains.size());
        for (size_t i = 0; i < chains.size(); ++i) {
            NoteEnds(i);
            CloseRing(chains[i]);
        }
    }

    int JoinAll()
    {
        int joins = 0;
        for (const double distance : {SamePlace, JoinDistance}) {
            distance_ = distance;
            while (const int more = JoinPass())
                joins += more;
        }
        return joins;
    }

    std::vector<Chain> chains;

private:
    int JoinPass()
    {
        if (lists_left_ < 2)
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

    bool Meet(Point a, Point b) const { return AreNear(a, b, distance_); }
    bool IsOpen(size_t index) const { return !chains[index].points.empty() && !chains[index].closed; }

    // There and back on the same line is no ring, nor is the start of one that is made of tiny steps.
    void CloseRing(Chain& chain) const
    {
        if (distance_ == SamePlace && chain.points.size() > 3 && Meet(chain.First(), chain.Last()))
            chain.closed |= std::ranges::any_of(
                chain.points, [&](const CVX_VornPathPoint& point) { return !Meet(chain.First(), point.Position()); });
    }

    void NoteEnds(size_t index)
    {
        for (const Point end : {chains[index].First(), chains[index].Last()})
            ends_.Add(end, index);
    }

    // The first from `from` on; the number of chains without one.
    size_t FindPartner(size_t index, size_t from) const
    {
        size_t first = chains.size();
        for (const Point end : {chains[index].First(), chains[index].Last()}) {
            ends_.ForEachNear(end, [&](size_t other) {
                if (other >= from && other < first && other != index && IsOpen(other) &&
                    (Meet(end, chains[other].First()) || Meet(end, chains[other].Last())))
                    first = other;
            });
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
        CloseRing(chain);
        lists_left_ -= --contours_left_[other.owner] == 0;
    }

    double distance_ = SamePlace; // between ends that meet
    EndGrid ends_;
    std::vector<size_t> contours_left_; // of each list
    size_t lists_left_ = 0;
};

bool HasChanged(const Chain& chain)
{
    return chain.grown || chain.points.empty();
}

void WriteBack(const Chain& chain, CVX_VornPathList& list)
{
    if (chain.points.empty()) {
        list.Remove(chain.contour);
        return;
    }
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
    if (HasShadowStyle(object))
        object.RebuildShadow();
    object.RebuildEffects();
    object.MarkModified();
}

} // namespace

int JoinPathLists(const std::vector<CVX_VornPathList*>& lists)
{
    Joiner joiner(lists);
    const int joins = joiner.JoinAll();
    for (const Chain& chain : joiner.chains) {
        if (HasChanged(chain))
            WriteBack(chain, *lists[chain.owner]);
    }
    return joins;
}

int CVX_VornObjectUtilsPath::JoinPaths()
{
    ObjectLinks objects = CollectPaths(0);
    std::erase_if(objects, [](const CVX_VornObject* object) { // texts and groups need those
        return object->GetGuidePath() || IsClip(*object);
    });
    std::vector<CVX_VornPathList*> lists;
    std::ranges::transform(objects, std::back_inserter(lists), [](CVX_VornObject* object) { return &object->Path(); });
    Joiner joiner(lists);
    const int joins = joiner.JoinAll();

    std::vector<bool> changed(objects.size());
    for (const Chain& chain : joiner.chains) {
        if (!HasChanged(chain))
            continue;
        CVX_VornObject& owner = *objects[chain.owner];
        if (CVX_VornPage* page = owner.GetPage())
            page->selection.nodes.RemoveObjects({&owner});
        if (!chain.points.empty()) {
            owner.CommitTopLevel(0);
            owner.ApplyIdentity(BakePoints); // the new points are those of the page
        }
        WriteBack(chain, owner.Path());
        changed[chain.owner] = true;
    }
    for (size_t i = objects.size(); i-- > 0;) {
        CVX_VornObject* object = objects[i];
        const auto& contours = object->Path().Subpaths();
        const bool is_point = contours.size() == 1 && contours.front()->Points().size() < 2;
        if (is_point || (contours.empty() && changed[i]))
            object->DetachFromParent();
        else if (changed[i])
            RefreshAfterJoin(*object);
    }
    Reset();
    return joins;
}
