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

void MoveIntoParents(Entries& entries, const std::vector<Entry*>& parents)
{
    const Entries all = std::exchange(entries, {});
    for (size_t i = 0; i < all.size(); ++i)
        (parents[i] ? parents[i]->children : entries).push_back(all[i]);
}

// Moves each contour into the smallest one around it.
void NestContours(Entries& entries)
{
    static const CVX_VornSubpath none; // of a picture
    std::vector<const CVX_VornSubpath*> contours;
    for (const Entry* entry : entries)
        contours.push_back(entry->subpath ? entry->subpath : &none);
    const std::vector<std::optional<size_t>> around = FindContoursAround(contours);
    std::vector<Entry*> parents(entries.size());
    for (size_t i = 0; i < entries.size(); ++i) {
        parents[i] = around[i] ? entries[*around[i]] : nullptr;
        entries[i]->inner = parents[i] != nullptr;
    }
    MoveIntoParents(entries, parents);
}

// Moves each compound into the first whose box holds its own, there into the first again, and so on. Of equal boxes the
// first holds the others.
void NestCompounds(Entries& entries)
{
    std::vector<BoxTree::Item> boxes;
    for (size_t i = 0; i < entries.size(); ++i) {
        if (entries[i]->IsCompound())
            boxes.push_back({entries[i]->bounds, i});
    }
    const BoxTree by_place(boxes);
    std::ranges::stable_sort(boxes, std::greater(),
                             [](const BoxTree::Item& item) { return item.box.Width() + item.box.Height(); });
    std::vector<Entry*> parents(entries.size());
    std::vector<size_t> around;
    for (const auto& [box, index] : boxes) {
        by_place.FindOverlapping(Bounds::Of({box.left, box.top}), around);
        std::erase_if(around, [&](size_t other) {
            const Bounds& outer = entries[other]->bounds;
            return !outer.Contains(box) || (outer == box && other >= index);
        });
        std::ranges::sort(around);
        const auto is_next = [&](size_t other) { return parents[other] == parents[index]; };
        for (auto next = around.begin(); next != around.end();) {
            next = std::ranges::find_if(around, is_next);
            if (next != around.end())
                parents[index] = entries[*next];
        }
    }
    MoveIntoParents(entries, parents);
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
        const bool from_bottom = cutter_.GetOriginCorner() & OriginCorner::Bottom;
        const bool forwards = from_bottom == farthest;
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
        if (flags_.Has(SortFlag::KeepCompound))
            NestCompounds(list);
        else if (flags_.Has(SortFlag::InnerFirst))
            NestContours(list);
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
    like.holder = HolderOf(object);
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
        target.push_back(&entries_.emplace_back(like));
    }
    if (compound && flags_.Has(SortFlag::InnerFirst))
        NestContours(target);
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
        const bool origin_on_right = cutter_.GetOriginCorner() & OriginCorner::Right;
        sweep.reversed = origin_on_right != flags_.Has(SortFlag::FromFarthest);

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
