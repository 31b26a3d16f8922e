#include "cutting/jobs/cut_job_list.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/jobs/tiling.h"
#include "document/effects/pierce.h"
#include "document/objects/object_tree.h"
#include "document/project/project.h"
#include "foundation/language.h"
#include "operations/crop.h"
#include "operations/seen_paths.h"
#include "platform/system/cancel.h"

namespace {

Bounds ToBounds(const CVX_Rect& area)
{
    return {double(area.left), double(area.top), double(area.right), double(area.bottom)};
}

bool Meets(const Bounds& bounds, const CVX_Rect& area)
{
    return ToBounds(area).Overlaps(
        {std::trunc(bounds.left), std::trunc(bounds.top), std::trunc(bounds.right), std::trunc(bounds.bottom)});
}

struct Tile {
    CVX_Rect area;
    Point shift; // onto the mat
    size_t number;
    CutJobs jobs;
};

std::unique_ptr<CVX_VornCutJob> MakeTileJob(const CVX_VornCutJob& whole, const Tile& tile)
{
    auto job = std::make_unique<CVX_VornCutJob>();
    job->CopyFrom(whole);
    job->pen = whole.pen;
    job->list = whole.list;
    job->name += L" " + Format(TranslateName(L"Tile %d"), tile.number);
    job->tiled = true;
    job->tile = tile.area;
    job->tile_shift = tile.shift;
    return job;
}

// To those of the jobs whose tiles it reaches
void GiveParts(CVX_VornObject& object, const std::vector<CVX_VornCutJob*>& jobs)
{
    std::vector<CVX_VornCutJob*> reached;
    std::vector<Bounds> areas;
    for (CVX_VornCutJob* job : jobs) {
        if (Meets(object.IsContainer() ? GetCutBounds({&object}) : object.GetEffectivePath().outlineBounds,
                  job->tile)) {
            reached.push_back(job);
            areas.push_back(ToBounds(job->tile));
        }
    }
    std::vector<ObjectPtr> parts;
    if (IsPerforation(object.GetEffectivePath())) // dots, which would come out of an intersection as a line to cut
        std::ranges::transform(areas, std::back_inserter(parts),
                               [&](const Bounds& area) { return CropToRect(object, area, CropMode::Outline); });
    else
        parts = CropToEach(object, areas);
    for (size_t index = 0; index < parts.size(); ++index) {
        ObjectPtr& part = parts[index];
        if (!part->CanBeCut())
            continue;
        const Point shift = reached[index]->tile_shift / InternalUnitsFactor;
        if (shift != Point())
            part->Translate(shift.x, shift.y, StoreMatrix);
        if (object.IsContainer()) // the dashes of any other object are its contours by now
            part->BuildDash();
        reached[index]->objects.push_back(&object);
        reached[index]->SetCutObject(object, std::move(part));
    }
}

} // namespace

void CVX_VornCutJobList::Build(CVX_VornPage& page, CVX_VornCutter& for_cutter, const CVX_VornCutPrepareOptions& options)
{
    page.NumberObjects();
    mat_ = Scaled(options.area, InternalUnitsFactor);
    options_ = options;
    cutter = &for_cutter;

    ClearJobs();
    object_set = std::make_shared<CVX_VornCutObjectSet>();
    ObjectLinks objects;
    if (options.images) {
        object_set->AddDocumentObjectsWithImages(page);
        object_set->Prepare(options);
        object_set->CollectVisibleWithImages(objects);
    } else {
        object_set->AddDocumentObjects(page);
        object_set->Prepare(options);
        object_set->CollectVisibleObjects(objects, OutputFlag::NoImages | OutputFlag::NoPrintCutPrint);
    }
    color_groups.Build(objects);
    material_groups.Build(objects, for_cutter);
}

void CVX_VornCutJobList::Clear()
{
    ClearJobs();
    color_groups.Clear();
    material_groups.Clear();
    object_set = std::make_shared<CVX_VornCutObjectSet>();
}

void CVX_VornCutJobList::KeepSelectedOnly()
{
    for (const auto& job : jobs)
        job->KeepSelectedOnly();
}

void CVX_VornCutJobList::SplitJobsIntoTiles(const CVX_VornTileSettings& tiling)
{
    Bounds design;
    GetJobsBounds(design);
    std::vector<Tile> active;
    for (size_t index = 0; index < tiling.tiles.size(); ++index) {
        const CVX_Rect area = GetTileArea(tiling, tiling.tiles[index]);
        if (tiling.tiles[index].active)
            active.push_back({area, IsClipped() ? Point() : GetShiftOntoMat(design, area, mat_), index + 1, {}});
    }
    for (const auto& job : jobs) {
        Bounds bounds;
        std::vector<CVX_VornCutJob*> parts;
        const bool has_bounds = job->GetBounds(bounds);
        for (Tile& tile : active) {
            if (has_bounds && Meets(bounds, tile.area))
                parts.push_back(tile.jobs.emplace_back(MakeTileJob(*job, tile)).get());
        }
        for (CVX_VornObject* object : job->objects) {
            GiveParts(*object, parts);
            if (IsCancelled())
                return;
        }
    }
    CutJobs tile_jobs;
    for (Tile& tile : active)
        std::ranges::move(tile.jobs, std::back_inserter(tile_jobs));
    if (!tile_jobs.empty())
        jobs = std::move(tile_jobs);
}

// The jobs

CVX_VornCutJob& CVX_VornCutJobList::AddJob(std::unique_ptr<CVX_VornCutJob> job)
{
    job->list = this;
    return *jobs.emplace_back(std::move(job));
}

CVX_VornCutJob* CVX_VornCutJobList::GetNextJob(const CVX_VornCutJob& job) const
{
    auto place = std::ranges::find(jobs, &job, &std::unique_ptr<CVX_VornCutJob>::get);
    return place == jobs.end() || ++place == jobs.end() ? nullptr : place->get();
}

bool CVX_VornCutJobList::HasCutObjects() const
{
    ObjectLinks objects;
    for (const auto& job : jobs)
        job->CollectCutObjects(objects);
    return choices.selection_only ? std::ranges::any_of(objects, &CVX_VornObject::IsSelected) : !objects.empty();
}

Bounds CVX_VornCutJobList::GetDesignBounds() const
{
    return GetCutBounds(object_set->Prepared());
}

Bounds CVX_VornCutJobList::GetChosenBounds() const
{
    ObjectLinks chosen;
    color_groups.CollectEnabledPaths(chosen);
    if (choices.selection_only)
        std::erase_if(chosen, [](const CVX_VornObject* object) { return !object->IsSelected(); });
    return GetCutBounds(chosen);
}

static Bounds GetBoundsOfCut(CVX_VornObject& object)
{
    if (!IsPicture(object))
        return object.GetBounds();
    ObjectLinks parts; // with its frame, which may be larger than the picture
    std::vector<ObjectPtr> made;
    AppendSeenParts(object, parts, made);
    return GetCutBounds(parts);
}

bool ReachesBeyondMat(const CVX_VornPage& page, bool selected_only)
{
    constexpr double slack = 0.01;
    const Bounds mat = Scaled(Grown(page.GetProject().GetDisplayedCutArea(), slack), InternalUnitsFactor);
    ObjectLinks objects;
    page.Root().CollectCuttable(objects);
    return std::ranges::any_of(objects, [&](CVX_VornObject* object) {
        return (!selected_only || object->IsSelected()) && !mat.Contains(GetBoundsOfCut(*object));
    });
}

bool CVX_VornCutJobList::LiesOnMat() const
{
    const Bounds room = Grown(mat_, TileTolerance);
    return IsClipped() || std::ranges::all_of(jobs, [&](const auto& job) {
               Bounds tile = ToBounds(job->tile);
               tile.Move(job->tile_shift);
               return room.Contains(tile) || room.Contains(job->GetBoundsOnMaterial()); // which looks at all jobs
           });
}

bool CVX_VornCutJobList::IsTakenBy(int32_t holder, const CVX_VornObject& object) const
{
    const CVX_VornCutterSettingsToolData* tool = cutter->GetSettings().GetActiveTool(holder);
    if (!tool || choices.all_lines[holder == 1])
        return true;
    if (tool->GetHolderKind() == HolderKind::Pen)
        return !IsForBlade(object);
    return tool->prompt || CutDrawTypeOf(object) != CutDrawType::Draw;
}

int CVX_VornCutJobList::Compute() const
{
    int runs = 0;
    const CVX_VornCutJob* last_colored = nullptr;
    bool joining = false;
    for (const auto& job : jobs) {
        if (job->flags.Has(JobFlag::Color)) {
            runs += !last_colored || !last_colored->SharesColorWith(*job) || job->tiled;
            last_colored = job.get();
            joining = false;
        } else {
            const bool continues = job->flags.Has(JobFlag::Continues);
            runs += !(continues && joining);
            joining = continues;
        }
    }
    return runs;
}

bool CVX_VornCutJobList::GetJobsBounds(Bounds& out) const
{
    out = {};
    bool any = false;
    for (const auto& job : jobs) {
        Bounds bounds;
        if (!job->GetBounds(bounds))
            continue;
        if (std::exchange(any, true))
            bounds.Include(out);
        out = bounds;
    }
    return any;
}

std::unique_ptr<CVX_VornCutterSettingsToolData>
CVX_VornCutJobList::MakeToolDataForObject(const CVX_VornObject& object, const CVX_VornCutMaterialPreset* preset,
                                          const CVX_VornCutJob& job) const
{
    const bool second_holder = cutter && cutter->GetSettings().GetToolCount() > 1 && HolderOf(object) == 1;
    std::unique_ptr<CVX_VornCutterSettingsToolData> tool = job.tool_data[second_holder].Clone();
    if (!cutter)
        return tool;
    if (!tool->settings)
        tool->settings = &cutter->GetSettings();
    const CVX_VornCutMaterialPreset* own = job.flags.Has(JobFlag::Material) ? job.FindPreset(*cutter, preset) : nullptr;
    if (own && (own->type == PresetType::Draw) == (tool->GetHolderKind() == HolderKind::Pen))
        tool->ApplyMaterialPreset(own);
    return tool;
}
