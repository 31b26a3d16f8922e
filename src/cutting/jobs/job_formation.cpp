// From the groups of a job list to its jobs: by color and material, then by holder and pen.
#include "cutting/catalogue/cutter_brand.h"
#include "cutting/jobs/cut_job_list.h"
#include "foundation/language.h"

#include <map>
#include <unordered_set>

namespace {

using Job = CVX_VornCutJob;
using Tool = CVX_VornCutterSettingsToolData;

bool IsDrawn(const CVX_VornObject* object)
{
    return CutDrawTypeOf(*object) == CutDrawType::Draw;
}

template<class Condition>
ObjectLinks TakeObjects(Job& job, Condition condition)
{
    const auto taken = std::ranges::stable_partition(job.objects, std::not_fn(condition));
    ObjectLinks objects(taken.begin(), taken.end());
    job.objects.erase(taken.begin(), taken.end());
    return objects;
}

template<class Items>
void MoveToEnd(Items& from, Items& to)
{
    std::ranges::move(from, std::back_inserter(to));
    from.clear();
}

std::wstring NameOf(const CVX_VornCutMaterialGroup& material)
{
    return TranslateName(material.preset.name.empty() ? L"< Default >" : material.preset.name);
}

std::wstring NameOf(const CVX_VornCutColorGroup& color)
{
    using enum CVX_VornCutColorGroup::Kind;
    const uint32_t packed = color.color.ToColorRef();
    switch (color.kind) {
    case Pattern: return TranslateName(L"Pattern");
    case Gradient: return TranslateName(L"Gradient");
    case Images: return TranslateName(L"Images");
    default:
        return Format(TranslateName(L"Color #%02X%02X%02X"), packed & 0xFF, packed >> 8 & 0xFF, packed >> 16 & 0xFF);
    }
}

// Pens

int DistanceOf(const CVX_VornColor& a, const CVX_VornColor& b)
{
    int distance = 0;
    for (const int shift : {0, 8, 16})
        distance += std::abs(int(a.ToColorRef() >> shift & 0xFF) - int(b.ToColorRef() >> shift & 0xFF));
    return distance;
}

// Among the pens that are in no set; only without any among those of the sets.
const CVX_VornPen* FindNearestPen(const CVX_VornColor& color)
{
    const CVX_VornPen* nearest = nullptr;
    const auto search = [&](const CVX_VornPenSet& set) {
        for (const auto& pen : set.pens) {
            if (!nearest || DistanceOf(pen->color, color) < DistanceOf(nearest->color, color))
                nearest = pen.get();
        }
    };
    const CVX_VornPenLibrary& library = GetDefaultPenLibrary();
    search(library.other);
    if (nearest)
        return nearest;
    for (const auto& set : library.sets)
        search(*set);
    return nearest;
}

const CVX_VornPen* NeedPen(CVX_VornObject& object)
{
    const CVX_VornPen* pen = nullptr;
    StrokeType stroke = StrokeType::None;
    object.GetPen(pen);
    object.GetStrokeType(stroke);
    if (pen && stroke != StrokeType::Color)
        return pen;
    CVX_VornColor color;
    object.GetStrokeColor(color);
    const CVX_VornPen* nearest = FindNearestPen(color);
    if (!pen) // else it is the one that the object had before it got a color
        object.SetPen(nearest);
    return nearest;
}

class JobFormation {
public:
    JobFormation(const CVX_VornCutJobList& list, const CVX_VornCutJobOptions& options, CVX_VornCutter& cutter)
        : list_(list), options_(options), cutter_(cutter), settings_(cutter.GetSettings()),
          holder_count_(std::max(settings_.GetToolCount(), 1))
    {
    }

    CutJobs Form();

private:
    void BuildSingleJobs();
    void BuildColorJobs(const CVX_VornCutColorGroup& color);
    void BuildMaterialJobs();
    void BuildColorMaterialJobs(const CVX_VornCutColorGroup& color);

    void SeparateToolKinds(CutJobs& jobs) const;
    bool NeedsPenJobs(int32_t holder) const;
    void MergeCutObjectsIntoFirstJob(CutJobs& jobs);
    void SeparatePenJobs(CutJobs& jobs);
    void BuildPenJobs(const ObjectLinks& objects, const Job& from, CutJobs& out);
    void MergeToolHolderJobs();

    Tool CopyTool(const Tool* tool) const;
    CVX_VornCutMaterialPreset* GetPenPreset(int32_t holder, const CVX_VornObject& object) const;
    Tool GetPenTool(int32_t holder, CVX_VornCutMaterialPreset* preset) const;
    std::unique_ptr<Job> MakeHolderJob(int32_t holder, const ObjectLinks& objects) const;
    std::unique_ptr<Job> MakeMaterialJob(const CVX_VornCutMaterialGroup& material, int32_t holder) const;
    void GiveColor(Job& job, const CVX_VornCutColorGroup& color);
    void Add(int32_t holder, std::unique_ptr<Job> job) { jobs_of_holder_[holder == 1].push_back(std::move(job)); }

    // What is meant for a holder that the machine lacks goes to the first one.
    int32_t UsedHolder(int32_t holder) const { return holder < holder_count_ ? holder : 0; }
    int32_t UsedHolderOf(const CVX_VornObject* object) const { return UsedHolder(HolderOf(*object)); }
    bool SeparatesColors() const { return options_.color_mode == JobSplit::Separate; }

    const CVX_VornCutJobList& list_;
    const CVX_VornCutJobOptions& options_;
    CVX_VornCutter& cutter_;
    CVX_VornCutterSettings& settings_;
    const int32_t holder_count_;
    CutJobs jobs_of_holder_[2];
    std::map<const Job*, const CVX_VornCutColorGroup*> color_of_; // null: of all colors
};

CutJobs JobFormation::Form()
{
    if (!SeparatesColors())
        options_.by_material ? BuildMaterialJobs() : BuildSingleJobs();
    for (const auto& color : list_.color_groups.GetGroups()) {
        if (SeparatesColors() && color->enabled)
            options_.by_material ? BuildColorMaterialJobs(*color) : BuildColorJobs(*color);
    }

    for (const int32_t holder : {0, 1}) {
        CutJobs& jobs = jobs_of_holder_[holder];
        if (list_.choices.selection_only)
            std::ranges::for_each(jobs, &Job::KeepSelectedOnly);
        SeparateToolKinds(jobs);
        if (options_.material_mode != JobSplit::Separate && settings_.HasOption(ModelOption::MergeCutObjects))
            MergeCutObjectsIntoFirstJob(jobs);
        if (NeedsPenJobs(holder))
            SeparatePenJobs(jobs);
    }
    MergeToolHolderJobs();

    CutJobs jobs = std::move(jobs_of_holder_[0]);
    MoveToEnd(jobs_of_holder_[1], jobs);
    RemoveEmptyJobs(jobs);
    for (const auto& job : jobs) {
        std::unordered_set<const CVX_VornObject*> found; // color keys came with every group
        std::erase_if(job->objects, [&](const CVX_VornObject* object) { return !found.insert(object).second; });
        std::ranges::stable_sort(job->objects, {}, &CVX_VornObject::order);
    }
    if (holder_count_ > 1) // a card is drawn with all its pens before it is cut out
        std::ranges::stable_partition(jobs, [](const auto& job) {
            return job->tool_kind == HolderKind::Pen && !job->flags.Has(JobFlag::BothHolders);
        });
    if (SeparatesColors())
        std::ranges::stable_sort(jobs, {}, [](const auto& job) { return job->color_group; });
    return jobs;
}

// By color and material

Tool JobFormation::CopyTool(const Tool* tool) const
{
    Tool copy = tool ? *tool : Tool(&settings_, HolderKind::Blade, 0);
    if (!options_.by_material)
        copy.SetMaterialPreset(nullptr);
    return copy;
}

std::unique_ptr<Job> JobFormation::MakeHolderJob(int32_t holder, const ObjectLinks& objects) const
{
    const Tool tool = CopyTool(settings_.GetActiveTool(holder));
    auto job = std::make_unique<Job>(tool.GetHolderKind());
    std::ranges::fill(job->tool_data, tool);
    std::ranges::copy_if(objects, std::back_inserter(job->objects),
                         [&](const CVX_VornObject* object) { return UsedHolderOf(object) == holder; });
    return job;
}

std::unique_ptr<Job> JobFormation::MakeMaterialJob(const CVX_VornCutMaterialGroup& material, int32_t holder) const
{
    const bool drawn = material.preset.type == PresetType::Draw;
    auto job = std::make_unique<Job>(drawn ? HolderKind::Pen : HolderKind::Blade);
    Tool tool = CopyTool(drawn ? settings_.GetDrawTool(holder) : settings_.GetCutTool(holder));
    CVX_VornCutMaterialPreset* preset = FindCutterPreset(cutter_, &material.preset);
    if (!preset || !preset->custom || !tool.GetMaterialPreset()) // else the objects have none, and the tool's counts
        tool.SetMaterialPreset(preset);
    std::ranges::fill(job->tool_data, tool);
    job->flags = JobFlag::Material;
    job->name = NameOf(material);
    return job;
}

void JobFormation::GiveColor(Job& job, const CVX_VornCutColorGroup& color)
{
    color_of_[&job] = &color;
    job.flags |= JobFlag::Color;
    job.color = color.color;
    const auto& groups = list_.color_groups.GetGroups();
    job.color_group = static_cast<int32_t>(
        std::ranges::find(groups, &color, &std::unique_ptr<CVX_VornCutColorGroup>::get) - groups.begin());
    job.swatch_from_stroke = list_.color_groups.UsesStrokeColor();
    job.name = L" " + NameOf(color);
}

void JobFormation::BuildSingleJobs()
{
    ObjectLinks objects;
    list_.color_groups.CollectEnabledPaths(objects);
    for (int32_t holder = 0; holder < holder_count_; ++holder)
        Add(holder, MakeHolderJob(holder, objects));
}

void JobFormation::BuildColorJobs(const CVX_VornCutColorGroup& color)
{
    for (int32_t holder = 0; holder < holder_count_; ++holder) {
        std::unique_ptr<Job> job = MakeHolderJob(holder, color.objects);
        GiveColor(*job, color);
        Add(holder, std::move(job));
    }
}

void JobFormation::BuildMaterialJobs()
{
    for (const auto& material : list_.material_groups.GetGroups()) {
        if (!material->enabled)
            continue;
        std::unique_ptr<Job> job = MakeMaterialJob(*material, UsedHolder(material->holder));
        for (const auto& leaf : material->children) {
            if (leaf->enabled)
                job->objects.push_back(leaf->object);
        }
        Add(UsedHolder(material->holder), std::move(job));
    }
}

void JobFormation::BuildColorMaterialJobs(const CVX_VornCutColorGroup& color)
{
    const std::unordered_set<const CVX_VornObject*> of_color(color.objects.begin(), color.objects.end());
    for (const auto& material : list_.material_groups.GetGroups()) {
        for (int32_t holder = 0; material->enabled && holder < holder_count_; ++holder) {
            std::unique_ptr<Job> job = MakeMaterialJob(*material, holder);
            GiveColor(*job, color);
            job->name += L"_" + NameOf(*material);
            for (const auto& leaf : material->children) {
                if (leaf->enabled && of_color.contains(leaf->object) && UsedHolderOf(leaf->object) == holder)
                    job->objects.push_back(leaf->object);
            }
            Add(holder, std::move(job));
        }
    }
}

// By holder and pen

void JobFormation::SeparateToolKinds(CutJobs& jobs) const
{
    for (const auto& job : jobs) {
        if (!job->flags.Has(JobFlag::Material))
            std::erase_if(job->objects, [&](auto* object) { return !list_.IsTakenBy(UsedHolderOf(object), *object); });
    }
    RemoveEmptyJobs(jobs);
}

// A blade that cuts what is to be drawn needs no pens.
bool JobFormation::NeedsPenJobs(int32_t holder) const
{
    const Tool* tool = settings_.GetActiveTool(holder);
    if (!tool || tool->GetHolderKind() != HolderKind::Blade)
        return list_.choices.each_pen;
    return tool->prompt || (list_.choices.each_pen && !list_.choices.all_lines[holder]);
}

void JobFormation::MergeCutObjectsIntoFirstJob(CutJobs& jobs)
{
    std::map<const CVX_VornCutColorGroup*, Job*> first_of_color;
    for (const auto& job : jobs) {
        Job*& first = first_of_color[color_of_[job.get()]];
        ObjectLinks objects = TakeObjects(*job, [](const CVX_VornObject* object) { return IsForBlade(*object); });
        if (!first && !objects.empty())
            first = job.get();
        if (first)
            MoveToEnd(objects, first->objects);
    }
    RemoveEmptyJobs(jobs);
}

void JobFormation::SeparatePenJobs(CutJobs& jobs)
{
    // The second holder of the RX II-CR takes no pens, and its jobs stay paired with those of the first.
    const bool first_holder_only = cutter_.brand.id == Brand::Gcc && cutter_.GetCurrentModel() == model_of::gcc::RXIICR;
    if (first_holder_only && &jobs != &jobs_of_holder_[0])
        return;

    CutJobs pen_jobs;
    for (const auto& job : jobs) {
        const auto is_for_pen = [&](auto* object) {
            return IsDrawn(object) && (!first_holder_only || HolderOf(*object) == 0);
        };
        BuildPenJobs(TakeObjects(*job, is_for_pen), *job, pen_jobs);
    }
    MoveToEnd(jobs, pen_jobs);
    jobs = std::move(pen_jobs);
    if (!first_holder_only)
        RemoveEmptyJobs(jobs);
}

// One for each pen and draw preset; objects for which there is no pen share their jobs.
void JobFormation::BuildPenJobs(const ObjectLinks& objects, const Job& from, CutJobs& out)
{
    const int32_t holder = from.tool_data[0].holder;
    const bool has_values = from.flags.Has(JobFlag::Material) && from.tool_kind == HolderKind::Pen;
    std::map<std::pair<int32_t, int>, std::unique_ptr<Job>> by_pen;
    for (CVX_VornObject* object : objects) {
        const CVX_VornPen* pen = NeedPen(*object);
        CVX_VornCutMaterialPreset* preset = has_values ? nullptr : GetPenPreset(holder, *object);
        const int32_t pen_key = pen && list_.choices.each_pen ? pen->identifier : 0;
        std::unique_ptr<Job>& job = by_pen[{pen_key, preset ? cutter_.FindMaterialPresetIndex(preset) : -1}];
        if (!job) {
            job = std::make_unique<Job>();
            job->CopyFrom(from);
            job->tool_kind = HolderKind::Pen;
            if (!has_values)
                std::ranges::fill(job->tool_data, GetPenTool(holder, preset));
            job->SetPen(pen);
            color_of_[job.get()] = color_of_[&from];
        }
        job->objects.push_back(object);
    }
    for (auto& [key, job] : by_pen)
        out.push_back(std::move(job));
}

// The object's own preset, else the first one, unless the user has chosen another for the pen in the holder.
CVX_VornCutMaterialPreset* JobFormation::GetPenPreset(int32_t holder, const CVX_VornObject& object) const
{
    CVX_VornCutMaterialPreset* usual = settings_.GetMaterialPresets(holder).FindFirstDraw();
    const Tool* pen = settings_.GetDrawTool(holder);
    CVX_VornCutMaterialPreset* chosen = pen ? pen->GetMaterialPreset() : nullptr;
    if (chosen && chosen != usual && settings_.GetActiveTool(holder) == pen)
        return chosen;
    CVX_VornCutMaterialPreset* own = FindCutterPreset(cutter_, object.PeekCutMaterialPreset());
    return own && own->type == PresetType::Draw ? own : usual;
}

Tool JobFormation::GetPenTool(int32_t holder, CVX_VornCutMaterialPreset* preset) const
{
    const Tool* pen = settings_.GetDrawTool(holder);
    Tool tool = pen ? *pen : Tool(&settings_, HolderKind::Pen, holder);
    if (tool.GetMaterialPreset() != preset || settings_.GetActiveTool(holder) != pen)
        tool.SetMaterialPreset(preset);
    return tool;
}

// A machine with two holders does a job of each in one go; of several pens only the last one works beside a blade.
void JobFormation::MergeToolHolderJobs()
{
    const auto from_last_pen = [this](CutJobs& jobs) {
        size_t first = 0;
        while (!SeparatesColors() && first + 1 < jobs.size() && jobs[first + 1]->pen)
            ++first;
        return std::span(jobs).subspan(first);
    };
    const std::span firsts = from_last_pen(jobs_of_holder_[0]), others = from_last_pen(jobs_of_holder_[1]);
    const size_t count = std::min(firsts.size(), others.size());
    const std::span seconds = others.first(count);
    for (size_t index = 0; index < count; ++index) {
        Job& first = *firsts[index];
        const auto has_its_color = [&](const auto& job) { return job && color_of_[job.get()] == color_of_[&first]; };
        const auto place = SeparatesColors() ? std::ranges::find_if(seconds, has_its_color) : seconds.begin() + index;
        if (place == seconds.end() || (first.pen && (*place)->pen)) // one window asks for one pen
            continue;

        const std::unique_ptr<Job> second = std::move(*place);
        MoveToEnd(second->objects, first.objects);
        MoveToEnd(second->extra_objects, first.extra_objects);
        first.tool_data[1] = second->tool_data[1];
        first.flags |= second->flags | JobFlag::BothHolders;
        if (second->pen)
            first.SetPen(&*second->pen);
    }
}

} // namespace

int CVX_VornCutJobList::BuildJobs(const CVX_VornCutJobOptions& options, CVX_VornCutter& for_cutter)
{
    cutter = &for_cutter;
    if (!color_groups.HasEnabledGroup())
        return 0;
    ClearJobs();
    for (std::unique_ptr<CVX_VornCutJob>& job : JobFormation(*this, options, for_cutter).Form())
        AddJob(std::move(job));
    return static_cast<int>(jobs.size());
}
