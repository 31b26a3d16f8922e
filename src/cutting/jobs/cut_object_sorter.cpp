#include "cutting/jobs/cut_object_sorter.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job.h"
#include "cutting/jobs/sweep.h"
#include "document/effects/dash.h"
#include "document/objects/object_tree.h"
#include "document/project/project.h"
#include "geometry/box_tree.h"
#include "geometry/nesting.h"

#include <unordered_map>

namespace {

using Entry = CVX_VornCutObjectSorterEntry;
using Entries = std::vector<Entry*>;

CutAction ActionOf(CutDrawType type)
{
    switch (type) {
    case CutDrawType::Draw: return CutAction::Draw;
    case CutDrawType::Score: return CutAction::Score;
    case CutDrawType::FlexCut: return CutAction::FlexCutSumma;
    case CutDrawType::FlexCutGcc: return CutAction::FlexCutGcc;
    case CutDrawType::Creasing: return CutAction::Creasing;
    default: return CutAction::Cut;
    }
}

// Letters of many fonts have points where accents are attached. A blade would prick the material there.
bool IsWorthCutting(const CVX_VornSubpath& contour, const CVX_VornObject& object)
{
    const bool is_point = contour.outlineBounds.Width() == 0 && contour.outlineBounds.Height() == 0;
    const bool may_be_dot = CutDrawTypeOf(object) == CutDrawType::Draw && object.GetType() != CVX_VornObjectType::Glyph;
    return contour.FirstPoint() && (!is_point || contour.pierce || may_be_dot);
}

Point StartOf(const Entry& entry)
{
    return entry.IsCompound() ? StartOf(*entry.children.front()) : entry.start;
}

// Moves entries into those that contain them: contours by their outlines, compounds by their boxes. One after the other
// each sinks into the first that contains it, level by level, and there takes in those that it contains itself.
class Nesting {
public:
    Nesting(const Entries& entries, bool contours_too)
        : entries_(entries), contours_too_(contours_too), parents_(entries.size(), top), around_(entries.size(), top),
          holds_earlier_(entries.size())
    {
    }

    Entries Nest()
    {
        // Whatever lies inside an entry starts in its box, which spares asking each about all others.
        std::vector<BoxTree::Item> boxes, starts;
        for (size_t index = 0; index < entries_.size(); ++index) {
            const Entry& entry = *entries_[index];
            if (entry.IsCompound() || entry.closed)
                boxes.push_back({GetReach(index), index});
            starts.push_back({Bounds::Of(StartOf(entry)), index});
        }
        const BoxTree by_box(boxes), by_start(starts);
        for (size_t index = 0; index < entries_.size(); ++index) {
            Sink(index, starts[index].box, by_box);
            if (holds_earlier_[index])
                TakeIn(index, by_start);
        }

        Entries outermost;
        for (size_t index = 0; index < entries_.size(); ++index) {
            Entry* parent = parents_[index] == top ? nullptr : entries_[parents_[index]];
            (parent ? parent->children : outermost).push_back(entries_[index]);
            entries_[index]->inner = parent && !parent->IsCompound();
        }
        return outermost;
    }

private:
    static constexpr size_t top = SIZE_MAX;

    Bounds GetReach(size_t index) const { return Grown(entries_[index]->bounds, 0.1); } // of what may touch it

    void Sink(size_t index, const Bounds& start, const BoxTree& by_box)
    {
        by_box.FindOverlapping(start, found_);
        for (const size_t other : found_)
            holds_earlier_[other] = holds_earlier_[other] || other > index;
        std::erase_if(found_, [index](size_t other) { return other >= index; });
        if (SinkAtOnce(index))
            return;
        std::ranges::sort(found_, {}, [this](size_t other) { return std::pair(parents_[other], other); });
        for (size_t& parent = parents_[index];;) {
            const auto level =
                std::ranges::equal_range(found_, parent, {}, [this](size_t other) { return parents_[other]; });
            const auto around = std::ranges::find_if(level, [&](size_t other) { return Contains(other, index); });
            if (around == level.end())
                return;
            parent = *around;
        }
    }

    // Into the smallest that contains it: what contains that one needs no question. Only where others contain it as
    // well do the levels decide.
    bool SinkAtOnce(size_t index)
    {
        const auto is_larger = [this](size_t a, size_t b) {
            const Bounds &of_a = entries_[a]->bounds, &of_b = entries_[b]->bounds;
            return of_a.Width() * of_a.Height() > of_b.Width() * of_b.Height();
        };
        std::ranges::make_heap(found_, is_larger);
        auto rest = found_.end();
        for (; rest != found_.begin(); --rest) {
            if (Contains(found_.front(), index))
                break;
            std::ranges::pop_heap(found_.begin(), rest, is_larger);
        }
        if (rest == found_.begin())
            return true;
        const size_t smallest = found_.front();
        for (size_t outer = smallest; outer != top; outer = parents_[outer])
            around_[outer] = index;
        const auto is_another = [&](size_t other) { return around_[other] != index && Contains(other, index); };
        if (std::any_of(found_.begin(), rest, is_another))
            return false;
        parents_[index] = smallest;
        return true;
    }

    void TakeIn(size_t index, const BoxTree& by_start)
    {
        by_start.FindOverlapping(GetReach(index), found_);
        for (const size_t other : found_) {
            if (other < index && parents_[other] == parents_[index] && Contains(index, other))
                parents_[other] = index;
        }
    }

    bool Contains(size_t outer, size_t inner)
    {
        const Entry &a = *entries_[outer], &b = *entries_[inner];
        if (a.IsCompound())
            return (b.IsCompound() || contours_too_) && a.bounds.Contains(b.bounds);
        if (!contours_too_ || !a.subpath || !b.subpath)
            return false;
        NestingCandidate& around = outlines_.try_emplace(outer, *a.subpath).first->second;
        NestingCandidate inside(*b.subpath);
        const auto known = outlines_.find(inner);
        return around.Surrounds(known != outlines_.end() ? known->second : inside);
    }

    const Entries& entries_;
    const bool contours_too_;
    std::vector<size_t> parents_;
    std::vector<size_t> around_;                            // the last entry that each is known to contain
    std::vector<bool> holds_earlier_;                       // an entry before it starts in its box
    std::unordered_map<size_t, NestingCandidate> outlines_; // of those that were asked what they contain
    std::vector<size_t> found_;
};

void Nest(Entries& entries, bool contours_too)
{
    if (entries.size() > 1)
        entries = Nesting(entries, contours_too).Nest();
}

void AppendInCutOrder(const Entries& entries, std::vector<const Entry*>& out)
{
    for (const Entry* entry : entries) {
        AppendInCutOrder(entry->children, out);
        if (!entry->IsCompound())
            out.push_back(entry);
    }
}

void Emit(const Entry& entry, const CVX_VornCutterSettingsToolData* tool, const CVX_VornCutter& cutter,
          const SheetPlacement& sheet, CVX_VornCommandBuilderBase& builder)
{
    switch (entry.action) {
    case CutAction::Engrave: return builder.EngraveImage(*entry.object, cutter);
    case CutAction::Cut: builder.AddCutAction(); break;
    case CutAction::Draw: builder.AddDrawAction(); break;
    case CutAction::FlexCutSumma: builder.AddFlexCutSummaAction(); break;
    case CutAction::FlexCutGcc: builder.AddFlexCutGccAction(); break;
    case CutAction::Score:
    case CutAction::Creasing: break; // these change what the tool data say
    }
    builder.SetToolData(tool);
    builder.SetMaterialPreset(entry.material_preset);
    if (entry.action == CutAction::Score)
        builder.AddScoreAction();
    else if (entry.action == CutAction::Creasing)
        builder.AddCreasingAction();

    // A contour knows only whether it lies inside another one of its own object, and says so itself.
    const bool blackout = entry.inner && entry.subpath->nestingRole != NestingRole::Inner;
    if (blackout)
        builder.BeginBlackout();
    EmitToBuilder(*entry.subpath, cutter, sheet, builder);
    if (blackout)
        builder.EndBlackout();
}

} // namespace

CVX_VornCutObjectSorter::CVX_VornCutObjectSorter(const CVX_VornProject& project, CVX_VornCutter& cutter)
    : project_(project), cutter_(cutter)
{
}

void CVX_VornCutObjectSorter::AddJob(const CVX_VornCutJob& job)
{
    job_ = &job;
    job.CollectCutObjects(objects, OutputFlag::WithToolData);
    std::ranges::transform(job.extra_objects, std::back_inserter(objects), &ObjectPtr::get);
}

void CVX_VornCutObjectSorter::ComputeSortMode(const CVX_VornCutOrderSettings& options, SortMode& mode, SortFlags& flags)
{
    if (options.order == CutOrder::BackToFront) {
        mode = SortMode::BackToFront;
    } else if (options.order == CutOrder::FrontToBack) {
        mode = SortMode::FrontToBack;
    } else {
        const bool farthest = options.order == CutOrder::FarthestFromOrigin;
        const bool forwards = (cutter_.GetOriginCorner() < 2) != farthest;
        if (project_.mat_orientation == MatOrientation::Vertical)
            mode = forwards ? SortMode::Down : SortMode::Up;
        else
            mode = forwards ? SortMode::Right : SortMode::Left;
        flags |= FlagIf(farthest, SortFlag::FromFarthest);
    }
    flags |= FlagIf(cutter_.GetSettings().GetToolCount() > 1, SortFlag::SeparateDraw) |
             FlagIf(options.inner_paths_first, SortFlag::InnerFirst) |
             FlagIf(options.keep_compound_paths, SortFlag::KeepCompound) |
             FlagIf(options.minimize_roller_movement, SortFlag::Bands);
    if (options.roller_threshold >= 0)
        roller_threshold = options.roller_threshold;
}

void CVX_VornCutObjectSorter::Sort(const CVX_VornCutOrderSettings& options, SortFlags flags)
{
    SortMode mode = SortMode::Down;
    ComputeSortMode(options, mode, flags);
    use_material_presets = options.use_material_presets;
    Sort(mode, flags);
}

void CVX_VornCutObjectSorter::Sort(SortMode mode, SortFlags flags)
{
    mode_ = mode;
    flags_ = flags;
    lists_ = {};
    entries_.clear();
    for (CVX_VornObject* object : objects) {
        if (object)
            AddObject(*object, nullptr);
    }
    for (Entries& list : lists_) {
        if (flags_.Has(SortFlag::InnerFirst | SortFlag::KeepCompound))
            Nest(list, flags_.Has(SortFlag::InnerFirst));
        OrderList(list);
    }
}

// A job gives tool data to a group as a whole.
void CVX_VornCutObjectSorter::AddObject(CVX_VornObject& object, const CVX_VornCutterSettingsToolData* tool_data)
{
    if (!tool_data)
        tool_data = object.GetToolData();
    if (!object.Children().empty()) {
        for (const ObjectPtr& child : object.Children()) {
            if (child->IsVisible())
                AddObject(*child, tool_data);
        }
        return;
    }

    Entry like;
    like.object = &object;
    like.order = object.order;
    if (object.GetType() == CVX_VornObjectType::Image && flags_.Has(SortFlag::EngraveImages)) {
        const auto& outline = object.Path().Subpaths();
        like.action = CutAction::Engrave;
        like.subpath = outline.empty() ? nullptr : outline.front().get();
        like.bounds = object.GetBounds();
        like.closed = like.subpath && like.subpath->closed;
        const CVX_VornPathPoint* first = like.subpath ? like.subpath->FirstPoint() : nullptr;
        like.start = first ? first->Position() : Point{like.bounds.left, like.bounds.top};
        return lists_[MainList].push_back(&entries_.emplace_back(like));
    }

    // Dashes are still with an object only when it was prepared as a part of a group.
    CVX_VornPathListReference contours;
    CollectCutPaths(object.GetDashChild() && object.CanBeCut() ? *object.GetDashChild() : object, contours);
    std::erase_if(contours.subpaths, [&](const CVX_VornSubpath* contour) { return !IsWorthCutting(*contour, object); });
    if (contours.subpaths.empty())
        return;

    const bool compound = flags_.Has(SortFlag::KeepCompound);
    like.action = ActionOf(CutDrawTypeOf(object));
    like.tool = ToolOf(object);
    like.tool_data = tool_data;
    like.bounds = contours.outlineBounds;
    if (use_material_presets || compound)
        like.material_preset = job_ ? job_->FindPreset(cutter_, object.PeekCutMaterialPreset())
                                    : FindCutterPreset(cutter_, object.PeekCutMaterialPreset());

    Entries& list = lists_[GetList(like.action)];
    Entries& target = compound ? list.emplace_back(&entries_.emplace_back(like))->children : list;
    for (const CVX_VornSubpath* contour : contours.subpaths) {
        like.subpath = contour;
        like.bounds = contour->outlineBounds;
        like.start = contour->FirstPoint()->Position();
        like.closed = contour->closed;
        target.push_back(&entries_.emplace_back(like));
    }
    if (compound && flags_.Has(SortFlag::InnerFirst))
        Nest(target, true);
}

CVX_VornCutObjectSorter::List CVX_VornCutObjectSorter::GetList(CutAction action) const
{
    switch (action) {
    case CutAction::Draw: return flags_.Has(SortFlag::SeparateDraw) ? DrawList : MainList;
    case CutAction::Score: return flags_.Has(SortFlag::SeparateScore) ? ScoreList : MainList;
    case CutAction::Creasing: return flags_.Has(SortFlag::SeparateScore) ? CreaseList : MainList;
    case CutAction::FlexCutSumma:
    case CutAction::FlexCutGcc: return FlexCutList;
    default: return MainList;
    }
}

void CVX_VornCutObjectSorter::OrderList(Entries& list) const
{
    const bool by_layer = mode_ == SortMode::BackToFront || mode_ == SortMode::FrontToBack;
    if (by_layer || flags_.Has(SortFlag::InnerFirst)) {
        for (Entry* entry : list)
            OrderList(entry->children);
    }
    if (list.size() < 2)
        return;

    if (by_layer) {
        const int sign = mode_ == SortMode::BackToFront ? 1 : -1;
        std::ranges::stable_sort(list, {}, [sign](const Entry* entry) { return sign * entry->order; });
    } else {
        Sweep sweep = {.mode = mode_, .mat = {}};
        project_.GetDisplayedMatSize(sweep.mat.right, sweep.mat.bottom);
        sweep.mat.right *= InternalUnitsFactor;
        sweep.mat.bottom *= InternalUnitsFactor;
        sweep.band = flags_.Has(SortFlag::Bands) ? roller_threshold * InternalUnitsFactor : 0;
        sweep.reversed = (cutter_.GetOriginCorner() % 2 == 1) != flags_.Has(SortFlag::FromFarthest);

        std::vector<Point> starts;
        for (const Entry* entry : list)
            starts.push_back(StartOf(*entry));
        const Entries unordered = std::exchange(list, {});
        for (const size_t index : OrderBySweep(starts, sweep))
            list.push_back(unordered[index]);
    }
    if (flags_.Has(SortFlag::KeepCompound))
        std::ranges::stable_partition(list, &Entry::IsCompound);
}

std::vector<const Entry*> CVX_VornCutObjectSorter::GetCutOrder() const
{
    std::vector<const Entry*> order;
    for (const Entries& list : lists_)
        AppendInCutOrder(list, order);
    return order;
}

void CVX_VornCutObjectSorter::EmitCommands(const SheetPlacement& sheet, CVX_VornCommandBuilderBase& builder) const
{
    // The commands may outlive the objects, which own the tool data.
    const CVX_VornCutterSettingsToolData *original = nullptr, *copy = nullptr;
    for (const Entry* entry : GetCutOrder()) {
        if (entry->tool_data != original) {
            original = entry->tool_data;
            copy = builder.KeepCopyOf(original);
        }
        Emit(*entry, copy, cutter_, sheet, builder);
    }
}

void EmitJob(const CVX_VornCutJob& job, const CVX_VornProject& project, CVX_VornCutter& cutter,
             const SheetPlacement& sheet, CVX_VornCommandBuilderBase& builder, SortFlags flags)
{
    CVX_VornCutObjectSorter sorter(project, cutter);
    sorter.AddJob(job);
    sorter.Sort(project.cut_order, flags);
    sorter.EmitCommands(sheet, builder);
}
