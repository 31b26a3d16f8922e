#include "cutting/jobs/cut_job.h"

#include "cutting/catalogue/cutter.h"
#include "cutting/jobs/cut_job_list.h"
#include "document/pictures/pattern_fill.h"
#include "imaging/graphics_context.h"
#include "imaging/image.h"

std::unique_ptr<CVX_VornCutJob> CVX_VornCutJob::Clone() const
{
    auto copy = std::make_unique<CVX_VornCutJob>();
    copy->CopyFrom(*this);
    copy->tool_data[0] = copy->tool_data[1] = {};
    copy->objects = objects;
    copy->pen = pen;
    copy->tiled = tiled;
    copy->tile = tile;
    copy->tile_shift = tile_shift;
    if (tiled)
        copy->key_ = key_; // it cuts the same parts
    return copy;
}

void CVX_VornCutJob::CopyFrom(const CVX_VornCutJob& other)
{
    tool_kind = other.tool_kind;
    flags = other.flags;
    holder = other.holder;
    color = other.color;
    color_group = other.color_group;
    swatch_from_stroke = other.swatch_from_stroke;
    material_preset = other.material_preset;
    std::ranges::copy(other.tool_data, tool_data);
    name = other.name;
}

void CVX_VornCutJob::SetPen(const CVX_VornPen* new_pen)
{
    if (!new_pen)
        return pen.reset();
    pen = *new_pen;
    pen->holder = holder;
}

// What is cut

CVX_VornObject* CVX_VornCutJob::GetCutObject(CVX_VornObject& object, OutputFlags wanted) const
{
    return object.GetCutObjectForJob(FlagIf(wanted.Has(OutputFlag::NoPrintCutCut), SkipPrintCutCut) |
                                         FlagIf(wanted.Has(OutputFlag::NoPrintCutPrint), SkipPrintCutPrint),
                                     &key_);
}

void CVX_VornCutJob::SetCutObject(CVX_VornObject& object, ObjectPtr part)
{
    object.SetJobObject(std::move(part), &key_);
}

void CVX_VornCutJob::CollectCutObjects(ObjectLinks& out, OutputFlags wanted) const
{
    const auto give_tool_data = [&](CVX_VornObject& cut, const CVX_VornObject& source) {
        if (!wanted.Has(OutputFlag::WithToolData) || !list)
            return;
        const bool is_key = CutDrawTypeOf(source) == CutDrawType::ColorLayerKeyCut; // cut as the sheet that it lies on
        cut.SetToolData(list->MakeToolDataForObject(cut, is_key ? nullptr : source.PeekCutMaterialPreset(), *this));
    };
    for (CVX_VornObject* object : objects) {
        if (CVX_VornObject* cut = GetCutObject(*object, wanted)) {
            give_tool_data(*cut, *object);
            out.push_back(cut);
        }
    }
    for (const ObjectPtr& extra : extra_objects)
        give_tool_data(*extra, *extra);
}

bool CVX_VornCutJob::HasCutObjects() const
{
    return std::ranges::any_of(objects, [this](CVX_VornObject* object) { return GetCutObject(*object) != nullptr; });
}

void CVX_VornCutJob::KeepSelectedOnly()
{
    std::erase_if(objects, [](const CVX_VornObject* object) { return !object->IsSelected(); });
}

bool CVX_VornCutJob::GetBounds(Bounds& out) const
{
    out = GetCutBounds(objects);
    return out != Bounds();
}

// Whichever tile they are of
bool CVX_VornCutJob::LiesOnSheetOf(const CVX_VornCutJob& other) const
{
    return list->IsCutInPlace() || !flags.Has(JobFlag::Color) ||
           (other.flags.Has(JobFlag::Color) && SharesColorWith(other));
}

Bounds CVX_VornCutJob::GetBoundsOnMaterial() const
{
    std::optional<Bounds> all;
    const auto include = [&](const CVX_VornCutJob& other) {
        if (Bounds bounds; other.GetBounds(bounds)) {
            all = all.value_or(bounds);
            all->Include(bounds);
        }
    };
    include(*this);
    if (list) {
        for (const auto& other : list->jobs) {
            if (LiesOnSheetOf(*other))
                include(*other);
        }
        // The pen's run begins where the blade's does, though they are two cuts on a machine with one holder.
        const Bounds chosen = list->GetChosenBounds();
        if (all && !list->IsCutInPlace() && !(flags & (JobFlag::Color | JobFlag::Material)) && chosen != Bounds())
            all->Include(chosen);
    }
    const Bounds bounds = all.value_or(Bounds());
    if (!tiled)
        return bounds;
    return {std::max<double>(bounds.left, tile.left) + tile_shift.x,
            std::max<double>(bounds.top, tile.top) + tile_shift.y,
            std::min<double>(bounds.right, tile.right) + tile_shift.x,
            std::min<double>(bounds.bottom, tile.bottom) + tile_shift.y};
}

Bounds CVX_VornCutJob::GetMirroredArea() const
{
    const Bounds design = list && list->cutter && list->IsCutInPlace() && !tiled ? list->GetDesignBounds() : Bounds();
    return design.Width() > 0 || design.Height() > 0 ? design : GetBoundsOnMaterial();
}

void RemoveEmptyJobs(CutJobs& jobs)
{
    std::erase_if(jobs, [](const auto& job) { return !job || !job->HasCutObjects(); });
}

// Among the jobs of its list

bool CVX_VornCutJob::ContinuesInNextJob() const
{
    const CVX_VornCutJob* next = list ? list->GetNextJob(*this) : nullptr;
    if (!next || next->tool_kind != tool_kind)
        return false;
    const Flags<JobFlag> common = flags & next->flags;
    if (common.Has(JobFlag::Color) && !SharesColorWith(*next))
        return false;
    return common.Has(JobFlag::Continues);
}

int CVX_VornCutJob::CountJoinedJobs() const
{
    int count = 0;
    for (const CVX_VornCutJob* job = this; job->ContinuesInNextJob(); job = list->GetNextJob(*job))
        ++count;
    return count;
}

bool CVX_VornCutJob::IsFollowedOnMaterial() const
{
    const CVX_VornCutJob* last = this;
    while (last->ContinuesInNextJob())
        last = list->GetNextJob(*last);
    const CVX_VornCutJob* next = list ? list->GetNextJob(*last) : nullptr;
    return next && LiesOnSheetOf(*next) && tile == next->tile;
}

CVX_VornCutMaterialPreset* CVX_VornCutJob::FindPreset(CVX_VornCutter& cutter,
                                                      const CVX_VornCutMaterialPreset* preset) const
{
    if (!preset || (pen && !flags.Has(JobFlag::BothHolders) && preset->type != PresetType::Draw))
        return nullptr;
    CVX_VornCutMaterialPresetManager& presets = cutter.GetSettings().GetMaterialPresets(holder);
    return presets.GetAt(presets.FindStored(*preset));
}

CVX_VornCutMaterialPreset* FindCutterPreset(CVX_VornCutter& cutter, const CVX_VornCutMaterialPreset* preset)
{
    return preset ? cutter.GetMaterialPresetAt(cutter.FindMaterialPresetIndex(preset)) : nullptr;
}

namespace {

void DrawNoColor(CVX_GraphicsContext& context)
{
    constexpr uint32_t red = 0x0000FF;
    context.SetSourceRgb(red);
    cairo_set_line_width(context.Cairo(), 1);
    context.MoveTo({0, 0});
    context.LineTo({static_cast<double>(context.Width()), static_cast<double>(context.Height())});
    context.Stroke();
}

void DrawStrokeSwatch(const CVX_VornObject& object, CVX_GraphicsContext& context)
{
    StrokeType type = StrokeType::None;
    CVX_VornColor color;
    object.GetStrokeType(type);
    object.GetStrokeColor(color);
    if (type == StrokeType::None)
        DrawNoColor(context);
    else
        context.FillAll(color.ToColorRef());
}

void DrawFillSwatch(const CVX_VornObject& object, CVX_GraphicsContext& context)
{
    FillType type = FillType::None;
    CVX_VornColor color;
    const CVX_VornPatternFill* pattern = nullptr;
    object.GetFillType(type);
    object.GetFillColor(color);
    object.GetPatternFill(pattern);
    if (type == FillType::None) {
        DrawStrokeSwatch(object, context); // it goes by its line then, also among the color groups
    } else if (type == FillType::Color) {
        context.FillAll(color.ToColorRef());
    } else if (CVX_Image picture; type == FillType::Pattern && pattern && pattern->LoadSwatch(picture)) {
        picture.Resize(context.Width(), context.Height(), false);
        context.DrawImage(picture, 0, 0);
    }
}

} // namespace

void CVX_VornCutJob::DrawSwatch(CVX_Image& image) const
{
    CVX_GraphicsContext context;
    if (objects.empty() || image.IsEmpty() || image.bitsPerPixel < 24 ||
        !context.Create(image.width, image.height, SurfaceKind::Picture))
        return;
    const auto has_own_color = [](const CVX_VornObject* object) {
        return CutDrawTypeOf(*object) != CutDrawType::ColorLayerKeyCut;
    };
    const auto found = std::ranges::find_if(objects, has_own_color);
    const CVX_VornObject& object = found != objects.end() ? **found : *objects.back();

    constexpr uint32_t white = 0xFFFFFF;
    context.FillAll(white);
    if (swatch_from_stroke)
        DrawStrokeSwatch(object, context);
    else
        DrawFillSwatch(object, context);
    if (const std::unique_ptr<CVX_Image> drawn = context.CreateImage())
        CopyPixels(drawn->Row(0), 32, image.Row(0), image.bitsPerPixel, size_t(image.width) * image.height);
}
