#include "formats/pdf/object_builder.h"

#include "document/objects/object_tree.h"
#include "document/pictures/image_object.h"
#include "document/style/gradient.h"
#include "document/style/line_style.h"
#include "formats/import/shape_builder.h"
#include "imaging/image.h"

#include <algorithm>
#include <cmath>
#include <utility>

using namespace vxpdf;

namespace {

constexpr double UnitsPerPoint = InternalUnitsFactor / 72;
constexpr double FarthestPlace = 1e8; // in internal units, some 26 km
constexpr int DeepestGroup = 100;     // everything that walks the tree goes down it by recursion

// Cells and forms can make any number of objects of a few bytes. These are estimates, in bytes.
constexpr size_t MostMemory = 700 << 20;
constexpr size_t MemoryOfObject = 800, MemoryOfContour = 400, MemoryOfPoint = 80;

bool IsInReach(Point point)
{
    return std::abs(point.x) < FarthestPlace && std::abs(point.y) < FarthestPlace;
}

// Cut off, not rounded; but 0.133333 is meant to be 34 of 255.
uint32_t Pack(const RgbColor& color)
{
    const auto byte = [](double component) { return static_cast<uint32_t>(component * 255 + 0.001); };
    return byte(color.red) | byte(color.green) << 8 | byte(color.blue) << 16;
}

int CountDrawn(const CVX_VornObject& group)
{
    return static_cast<int>(GetMembers(group).size());
}

// Clips and masks under which nothing was painted. Until the page is read, painting may go on in them.
void RemoveEmptyGroups(CVX_VornObject& parent)
{
    for (const ObjectPtr& child : parent.Children()) {
        if (child->IsContainer())
            RemoveEmptyGroups(*child);
    }
    parent.RemoveChildren([](const CVX_VornObject& child) {
        return child.GetType() == CVX_VornObjectType::Group && GetMembers(child).empty();
    });
}

} // namespace

PdfObjectBuilder::PdfObjectBuilder(bool with_images)
    : with_images_(with_images), result_(std::make_unique<CVX_VornObjectGroup>())
{
    State().matrix.Scale(UnitsPerPoint, -UnitsPerPoint);
    State().form_matrix = State().matrix;
    State().group = result_.get();
}

ObjectPtr PdfObjectBuilder::Build(const CVX_FilePath& file, int page_index)
{
    const bool is_whole = reader_.RunPage(file, page_index);
    states_.resize(1);
    ClipForm();
    RemoveEmptyGroups(*result_);
    JoinOutlines(*result_);
    return reader_.IsAbandoned() || (!is_whole && result_->IsEmpty()) ? nullptr : std::move(result_);
}

// The tree

void PdfObjectBuilder::Spend(size_t bytes)
{
    if ((memory_ += bytes) > MostMemory)
        reader_.Abandon();
}

// The clip path stays the last child of its group.
void PdfObjectBuilder::Add(ObjectPtr object)
{
    if (!object)
        return;
    Spend(MemoryOfObject);
    State().group->InsertChild(std::move(object), CountDrawn(*State().group));
}

bool PdfObjectBuilder::BeginGroup(const wchar_t* name_format)
{
    if (State().depth >= DeepestGroup)
        return false;
    auto group = std::make_unique<CVX_VornObjectGroup>();
    group->name = Format(name_format, ++clip_counter_);
    CVX_VornObject* begun = group.get();
    Add(std::move(group));
    State().group = begun;
    ++State().depth;
    return true;
}

void PdfObjectBuilder::BeginClip(ObjectPtr path)
{
    if (!path || !BeginGroup(L"<clipped %d>"))
        return;
    Spend(2 * MemoryOfObject);
    path->name = L"clippath";
    path->SetFillType(FillType::Color);
    path->SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
    path->SetStrokeType(StrokeType::None);
    path->ClosePaths();
    State().clip_area = path->GetBounds();
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = L"<ClipPath>";
    folder->AddChild(std::move(path));
    State().group->AddChild(std::move(folder));
    State().group->SetClipMode(ClipMode::Path);
}

// What reaches beyond its box is clipped by that, and what lies outside is dropped.
void PdfObjectBuilder::ClipForm()
{
    CVX_PdfImportState& state = State();
    if (!state.form_group || state.form_box.Width() == 0 || state.form_box.Height() == 0)
        return;
    state.group = std::exchange(state.form_group, nullptr);
    auto box = std::make_unique<CVX_VornObjectShape>();
    box->Path().AddRectangle(state.form_box);
    box->TransformGeometry(state.form_matrix, StoreMatrix);
    constexpr double slack = 1; // boxes are written in whole points
    const Bounds seen = Grown(box->GetBounds(), slack);
    const auto is_inside = [&](const ObjectPtr& object) { return seen.Contains(object->GetBounds()); };
    const auto drawn = GetMembers(*state.group).subspan(state.form_start);
    if (std::ranges::all_of(drawn, is_inside))
        return;
    std::vector<ObjectPtr> taken; // the uppermost first
    while (CountDrawn(*state.group) > state.form_start)
        taken.push_back(state.group->TakeChild(state.group->GetChild(CountDrawn(*state.group) - 1)));
    const CVX_PdfImportState outer = state;
    for (; !taken.empty(); taken.pop_back()) {
        if (!seen.Overlaps(taken.back()->GetBounds()))
            continue;
        if (is_inside(taken.back()))
            state = outer;
        else if (state.group == outer.group)
            BeginClip(box->Clone());
        Add(std::move(taken.back()));
    }
}

// The mask's content lies in a folder, the last child of the group that it covers.
void PdfObjectBuilder::OnBeginSoftMask(SoftMask kind)
{
    if (BeginGroup(L"<masked %d>"))
        State().masked = State().group;
    covered_.push_back(State());

    CVX_PdfImportState& state = State();
    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = L"<Mask>";
    state.group = folder.get();
    CVX_VornObject& covered = state.masked ? *std::exchange(state.masked, nullptr) : *too_deep_;
    covered.AddChild(std::move(folder));
    covered.SetClipMode(ClipMode::Mask);
    state.fill_alpha = state.stroke_alpha = 1;
    state.blend_mode = state.group_blend_mode = BlendMode::Normal;
    state.mask_color.reset();
    if (kind == SoftMask::ByBrightness)
        return;
    if (kind == SoftMask::ByWhatIsAround && page_area_) {
        auto page = std::make_unique<CVX_VornObjectShape>();
        page->Path().AddRectangle(*page_area_);
        page->SetFillType(FillType::Color);
        page->SetFillColor(CVX_VornColor::FromColorRef(0xFFFFFF));
        page->SetStrokeType(StrokeType::None);
        Add(std::move(page));
    }
    state.mask_color = state.fill_color = state.stroke_color = kind == SoftMask::ByShape ? 0xFFFFFF : 0;
    state.pattern = state.stroke_pattern = nullptr;
}

// A mask of which nothing could be read hides nothing.
void PdfObjectBuilder::OnSoftMaskPainted()
{
    CVX_VornObject* mask = State().group;
    State() = std::move(covered_.back());
    covered_.pop_back();
    if (CVX_VornObject* masked = State().masked; masked && mask->IsEmpty())
        masked->RemoveChild(mask);
}

// The clips that were set under the mask go on without it.
void PdfObjectBuilder::OnEndSoftMask()
{
    CVX_PdfImportState& state = State();
    if (!state.masked)
        return;
    std::vector<ObjectPtr> clips; // from the inside
    while (state.group != state.masked) {
        CVX_VornObject* group = std::exchange(state.group, state.group->GetParent());
        --state.depth;
        clips.push_back(group->Children().back()->GetChild(0)->Clone());
    }
    state.group = std::exchange(state.masked, nullptr)->GetParent();
    --state.depth;
    for (; !clips.empty(); clips.pop_back())
        BeginClip(std::move(clips.back()));
}

// What was painted without the mask meanwhile lies above its group, and what follows above that.
void PdfObjectBuilder::RepeatSoftMask()
{
    const CVX_VornObject* mask = GetClip(*State().masked);
    ObjectPtr copy = mask ? mask->Clone() : nullptr;
    OnEndSoftMask();
    if (!copy || !BeginGroup(L"<masked %d>"))
        return;
    Spend(MemoryOfObject + copy->CountPoints(true) * MemoryOfPoint);
    State().masked = State().group;
    State().group->AddChild(std::move(copy));
    State().group->SetClipMode(ClipMode::Mask);
}

// Paths

Point PdfObjectBuilder::Place(Point point)
{
    Spend(MemoryOfPoint);
    const Point placed = State().matrix.Map(point);
    if (IsInReach(placed))
        return placed;
    out_of_reach_ = true;
    return {};
}

// After a contour was closed, a path may go on from its first point without a move.
CVX_VornPathList* PdfObjectBuilder::ContinuePath()
{
    if (!shape_)
        return nullptr;
    CVX_VornPathList& path = shape_->Path();
    if (!path.Current() && !path.Subpaths().empty()) {
        Spend(MemoryOfContour);
        path.MoveTo(path.Subpaths().back()->FirstPoint()->Position());
    }
    return &path;
}

// A move that nothing follows draws nothing.
void PdfObjectBuilder::EndContour(Ending ending)
{
    CVX_VornPathList& path = shape_->Path();
    if (path.Current() && path.Current()->FirstPoint() == path.Current()->LastPoint())
        path.DetachSubpath();
    else if (path.Current())
        path.EndSubpath(ending);
}

void PdfObjectBuilder::OnMoveTo(Point to)
{
    if (!shape_)
        shape_ = std::make_unique<CVX_VornObjectShape>();
    EndContour(Ending::DetectClosed);
    Spend(MemoryOfContour);
    shape_->Path().MoveTo(Place(to));
}

void PdfObjectBuilder::OnLineTo(Point to)
{
    if (CVX_VornPathList* path = ContinuePath())
        path->LineTo(Place(to));
}

void PdfObjectBuilder::OnCurveTo(Point control1, Point control2, Point to)
{
    if (CVX_VornPathList* path = ContinuePath())
        path->CurveTo(Place(control1), Place(control2), Place(to));
}

void PdfObjectBuilder::OnRectangle(Point corner, double width, double height)
{
    OnMoveTo(corner);
    for (const Point offset : {Point{width, 0}, Point{width, height}, Point{0, height}})
        OnLineTo(corner + offset);
    OnClosePath();
}

void PdfObjectBuilder::OnClosePath()
{
    if (!shape_)
        return;
    const CVX_VornSubpath* contour = shape_->Path().Current();
    if (contour && contour->FirstPoint() == contour->LastPoint() && State().line_cap != 0)
        shape_->Path().LineTo(contour->LastPoint()->Position()); // a dot
    EndContour(Ending::Close);
}

void PdfObjectBuilder::OnClip(bool even_odd)
{
    clip_rule_ = even_odd ? FillRule::EvenOdd : FillRule::Winding;
}

// The shape to be painted, if it has contours; and a copy when it clips what follows.
ObjectPtr PdfObjectBuilder::EndPath(ObjectPtr& clip_path)
{
    const std::optional<FillRule> clip_rule = std::exchange(clip_rule_, std::nullopt); // may be set before the path
    if (!shape_)
        return nullptr;
    EndContour(Ending::DetectClosed);
    ObjectPtr shape = std::move(shape_);
    if (std::exchange(out_of_reach_, false) || shape->Path().Subpaths().empty())
        return nullptr;
    if (clip_rule) {
        clip_path = shape->Clone();
        clip_path->SetFillRule(*clip_rule);
    }
    return shape;
}

// Painting

// A path that neither paints nor clips may be meant for the blade. It stays as an outline, which hides nothing.
void PdfObjectBuilder::OnEndPath()
{
    ObjectPtr clip_path;
    ObjectPtr shape = EndPath(clip_path);
    if (clip_path) {
        BeginClip(std::move(clip_path));
    } else if (shape) {
        shape->SetFillType(FillType::None);
        Add(std::move(shape));
    }
}

void PdfObjectBuilder::OnStroke()
{
    ObjectPtr clip_path;
    if (ObjectPtr shape = EndPath(clip_path)) {
        shape->SetFillType(FillType::None);
        AddStroked(std::move(shape));
    }
    BeginClip(std::move(clip_path));
}

void PdfObjectBuilder::OnCloseFillStroke(bool even_odd)
{
    OnClosePath();
    Fill(even_odd, true);
}

void PdfObjectBuilder::Fill(bool even_odd, bool strokes)
{
    ObjectPtr clip_path;
    ObjectPtr shape = EndPath(clip_path);
    if (!shape)
        return;
    shape->SetFillRule(even_odd ? FillRule::EvenOdd : FillRule::Winding);
    const bool has_cells = State().pattern && !State().pattern->shading;
    if (has_cells) {
        FillWithCells(*shape);
        shape->SetFillType(FillType::None);
    } else {
        SetFill(*shape);
    }
    if (strokes) {
        AddStroked(std::move(shape));
    } else if (!has_cells) {
        shape->SetStrokeType(StrokeType::None);
        CloseArea(*shape);
        Add(std::move(shape));
    }
    BeginClip(std::move(clip_path));
}

// The cells arrive as paths of their own, painted with the fill color unless they set another.
void PdfObjectBuilder::FillWithCells(const CVX_VornObject& shape)
{
    const CVX_PdfPattern& pattern = *State().pattern;
    const CVX_Matrix3x3 to_page = CVX_Matrix3x3::Product(pattern.matrix, State().form_matrix);
    const std::optional<CVX_Matrix3x3> to_cells = InverseOf(to_page), to_content = InverseOf(State().matrix);
    if (!to_cells || !to_content)
        return;
    OnSaveState();
    State().pattern = nullptr;
    BeginClip(shape.Clone());
    reader_.Tile(pattern, MapBounds(*to_cells, shape.GetBounds()), CVX_Matrix3x3::Product(to_page, *to_content));
    OnRestoreState();
}

void PdfObjectBuilder::SetFill(CVX_VornObject& shape)
{
    const CVX_PdfImportState& state = State();
    if (state.pattern)
        return SetGradient(shape, *state.pattern->shading,
                           CVX_Matrix3x3::Product(state.pattern->matrix, state.form_matrix));
    shape.SetFillType(FillType::Color);
    shape.SetFillColor(CVX_VornColor::FromColorRef(state.fill_color));
    shape.SetFillOpacity(state.fill_alpha);
    shape.SetBlendMode(state.blend_mode);
}

void PdfObjectBuilder::SetGradient(CVX_VornObject& shape, const CVX_PDFParser_Gradient& shading,
                                   const CVX_Matrix3x3& matrix)
{
    shape.SetFillOpacity(State().fill_alpha);
    shape.SetBlendMode(State().blend_mode);
    if (shading.stops.size() == 1) {
        shape.SetFillType(FillType::Color);
        return shape.SetFillColor(CVX_VornColor::FromColorRef(shading.stops[0].color));
    }
    const bool is_radial = shading.type == CVX_PDFParser_Gradient::Radial;
    const Point start = matrix.Map(shading.start);
    const Point end = is_radial ? matrix.Map(shading.end) : MapAxisEnd(shading.start, shading.end, matrix);
    const Point radii = Point{shading.start_radius, shading.end_radius} * GetLargestScale(matrix);

    CVX_VornGradient gradient;
    gradient.kind = is_radial ? GradientKind::Radial : GradientKind::Linear;
    if (shading.stops.empty() || !IsInReach(start) || !IsInReach(end) || !IsInReach(radii))
        gradient.FitToRect(shape.GetBounds());
    else if (is_radial)
        gradient.SetMappedCircles({shading.start, shading.end, shading.start + Point{shading.start_radius, 0},
                                   shading.end + Point{shading.end_radius, 0}},
                                  matrix);
    else
        gradient.SetCircles(start.x, start.y, 0, end.x, end.y, 0);
    std::vector<GradientStop> stops;
    for (const CVX_PDFParser_Gradient::Stop& stop : shading.stops)
        stops.push_back({float(stop.offset), CVX_VornColor::FromColorRef(stop.color), 1});
    gradient.SetStops(stops);
    Spend(MemoryOfObject + stops.size() * sizeof(GradientStop));

    shape.SetGradient(&gradient);
    shape.SetFillType(FillType::Gradient);
}

// Lengths count in the coordinates in which the path is painted, not in those in which they were set.
void PdfObjectBuilder::SetStroke(CVX_VornObject& shape)
{
    const CVX_PdfImportState& state = State();
    shape.SetStrokeType(StrokeType::Color);
    shape.SetStrokeColor(CVX_VornColor::FromColorRef(state.stroke_color));
    shape.SetStrokeWidth(state.line_width ? std::min(*state.line_width * GetMeanScale(state.matrix), FarthestPlace)
                                          : 1);
    shape.SetStrokeOpacity(state.stroke_alpha);
    shape.SetStrokeCap(StrokeCap(state.line_cap));
    shape.SetStrokeJoin(StrokeJoin(state.line_join));
    shape.SetMiterLimit(state.miter_limit);
    shape.SetBlendMode(state.blend_mode);
}

void PdfObjectBuilder::AddStroked(ObjectPtr shape)
{
    SetStroke(*shape);
    DrawDots(*shape);
    SetDashes(*shape);
    ObjectPtr line;
    if (const CVX_PdfPattern* pattern = State().stroke_pattern; pattern && !State().mask_color) {
        line = MakeMaskedLine(*shape, shape->GetBounds(), 1);
        SetGradient(*line->GetChild(0), *pattern->shading,
                    CVX_Matrix3x3::Product(pattern->matrix, State().form_matrix));
        line->GetChild(0)->SetFillOpacity(State().stroke_alpha);
        Spend(4 * MemoryOfObject);
    }
    Add(GroupTogether(std::move(shape), std::move(line)));
}

void PdfObjectBuilder::SetDashes(CVX_VornObject& shape)
{
    std::vector<double> lengths = State().dashes;
    for (double& length : lengths)
        length *= GetMeanScale(State().matrix);
    ::SetDashes(shape, lengths);
}

// A rectangle over the clip's area, or over the page. The clips around it become masks, which their white paths are fit
// for.
void PdfObjectBuilder::OnShading(const CVX_PDFParser_Gradient& shading)
{
    if (!State().clip_area)
        return;
    auto shape = std::make_unique<CVX_VornObjectShape>();
    shape->Path().AddRectangle(*State().clip_area);
    SetGradient(*shape, shading, State().matrix);
    shape->SetStrokeType(StrokeType::None);
    for (CVX_VornObject* group = State().group; group->GetClipMode() != ClipMode::None; group = group->GetParent())
        group->SetClipMode(ClipMode::Mask);
    Add(std::move(shape));
}

// Our own files begin with white paper when something blends with it.
bool PdfObjectBuilder::IsPaper(const CVX_Image& picture) const
{
    const Bounds area = Grown(MapBounds(states_.back().matrix, {0, 0, 1, 1}), 1);
    return states_.back().group == result_.get() && result_->Children().empty() && picture.width == 1 &&
           picture.height == 1 && std::ranges::count(picture.pixels, 255) == std::ssize(picture.pixels) && page_area_ &&
           area.Contains(*page_area_);
}

void PdfObjectBuilder::OnImage(const CVX_Image& picture, const void* identity)
{
    if (IsPaper(picture))
        return;
    auto image = std::make_unique<CVX_VornObjectImage>();
    const std::optional<uint32_t> mask_color = State().mask_color;
    const bool shape_counts = mask_color && picture.bitsPerPixel == 32; // else all of the picture does
    CVX_Image shape = shape_counts ? picture : CVX_Image();
    for (size_t i = 0; i < shape.pixels.size(); ++i)
        shape.pixels[i] = i % 4 == 3 ? shape.pixels[i] : *mask_color & 255;
    if (!image->SetPicture(shape_counts ? shape : picture, WriteSideFiles))
        return;
    image->name = L"img";
    image->TransformGeometry({1.0 / picture.width, 0, 0, 0, -1.0 / picture.height, 0, 0, 1, 1}, StoreMatrix);
    AddImage(image->Clone());
    if (!shape_counts)
        images_.insert_or_assign(identity, std::move(image));
}

bool PdfObjectBuilder::OnImageAgain(const void* identity)
{
    const auto known = images_.find(identity);
    if (known == images_.end() || State().mask_color)
        return false;
    AddImage(known->second->Clone());
    return true;
}

void PdfObjectBuilder::AddImage(ObjectPtr image)
{
    const CVX_Matrix3x3& matrix = State().matrix;
    const auto is_in_reach = [&](Point corner) { return IsInReach(matrix.Map(corner)); };
    if (!std::ranges::all_of(std::array<Point, 3>{{{0, 0}, {1, 0}, {0, 1}}}, is_in_reach))
        return;
    image->TransformGeometry(matrix, StoreMatrix);
    image->SetFillOpacity(State().fill_alpha);
    image->SetBlendMode(State().blend_mode);
    Add(std::move(image));
}

// The state

void PdfObjectBuilder::OnPageBox(const Bounds& box)
{
    const Point corner = State().matrix.Map({box.left, box.top}), other = State().matrix.Map({box.right, box.bottom});
    if (corner == other || !IsInReach(corner) || !IsInReach(other))
        return;
    page_area_ = State().clip_area = Bounds::Of(corner, other);
    State().form_group = result_.get();
    State().form_box = box;
    State().form_matrix = State().matrix;
}

void PdfObjectBuilder::OnConcatMatrix(const CVX_Matrix3x3& matrix)
{
    State().matrix = CVX_Matrix3x3::Product(matrix, State().matrix);
}

void PdfObjectBuilder::OnSaveState()
{
    states_.push_back(State());
    State().faded = State().form_group = nullptr;
}

void PdfObjectBuilder::OnRestoreState()
{
    ClipForm();
    if (CVX_VornObject* group = State().faded)
        FadeGroup(*group, State().faded_alpha);
    states_.pop_back();
    if (const CVX_VornObject* masked = State().masked;
        masked && GetMembers(*masked->GetParent()).back().get() != masked)
        RepeatSoftMask();
}

void PdfObjectBuilder::OnBeginForm(const Bounds& clip, bool is_transparency_group)
{
    CVX_PdfImportState& state = State();
    if (is_transparency_group && (state.fill_alpha == 1 || BeginGroup(L"<faded %d>"))) {
        state.faded = state.fill_alpha < 1 ? state.group : nullptr;
        state.faded_alpha = state.fill_alpha;
        state.fill_alpha = state.stroke_alpha = 1;
    }
    if (is_transparency_group)
        state.group_blend_mode = state.blend_mode;
    state.form_group = state.group;
    state.form_start = CountDrawn(*state.group);
    state.form_box = clip;
    state.form_matrix = state.matrix;
    state.form_fill_alpha = state.fill_alpha;
    state.form_stroke_alpha = state.stroke_alpha;
    state.masked = nullptr; // the form can't end what covers it
}

void PdfObjectBuilder::OnStrokeRgb(const RgbColor& color)
{
    State().stroke_color = State().mask_color.value_or(Pack(color));
    State().stroke_pattern = nullptr;
}

void PdfObjectBuilder::OnFillRgb(const RgbColor& color)
{
    State().fill_color = State().mask_color.value_or(Pack(color));
    State().pattern = nullptr;
}

void PdfObjectBuilder::OnFillPattern(const CVX_PdfPattern& pattern)
{
    if (!State().mask_color || !pattern.shading)
        State().pattern = &pattern;
}

void PdfObjectBuilder::OnStrokeAlpha(double alpha)
{
    State().stroke_alpha = State().form_stroke_alpha * std::clamp(alpha, 0.0, 1.0);
}

void PdfObjectBuilder::OnFillAlpha(double alpha)
{
    State().fill_alpha = State().form_fill_alpha * std::clamp(alpha, 0.0, 1.0);
}

// Groups have none here: their members take it.
void PdfObjectBuilder::OnBlendMode(int mode)
{
    State().blend_mode = mode == 0 ? State().group_blend_mode : BlendMode(mode);
}

void PdfObjectBuilder::OnDash(std::span<const double> lengths)
{
    lengths = lengths.first(std::min(lengths.size(), CVX_VornLineStyle().lengths.size()));
    State().dashes.assign(lengths.begin(), lengths.end());
}
