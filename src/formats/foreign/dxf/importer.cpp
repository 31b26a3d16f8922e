#include "formats/foreign/dxf/importer.h"

#include "document/objects/group.h"
#include "formats/foreign/curves.h"
#include "formats/foreign/dxf/reader.h"
#include "foundation/user_folders.h"
#include "operations/path_conversion.h"
#include "platform/system/cancel.h"
#include "platform/system/system.h"

using namespace dxf;

namespace {

// A drawing without a unit counts in millimeters.
double GetMillimeters(int units_code)
{
    constexpr std::pair<int, double> units[] = {{1, 25.4},
                                                {2, 304.8},
                                                {3, 1'609'344},
                                                {5, 10},
                                                {6, 1000},
                                                {7, 1e6},
                                                {8, 25.4e-6},
                                                {9, 0.0254},
                                                {10, 914.4},
                                                {11, 1e-7},
                                                {12, 1e-6},
                                                {13, 1e-3},
                                                {14, 100},
                                                {15, 1e4},
                                                {16, 1e5},
                                                {17, 1e12},
                                                {18, 1.495978707e14},
                                                {19, 9.4607304725808e18},
                                                {20, 3.0856775814913673e19},
                                                {21, 1'200'000 / 3937.0}};
    const auto found = std::ranges::find(units, units_code, &std::pair<int, double>::first);
    return found != std::end(units) ? found->second : 1;
}

// ---- The contour of one entity ----

class Pen {
public:
    Pen(CVX_VornPathList& path, const CVX_Matrix3x3& to_page) : path_(path), to_page_(to_page) {}

    void Draw(const Entity& entity)
    {
        switch (entity.kind) {
        case EntityKind::Line:
            LineTo(entity.point);
            LineTo(entity.second_point);
            break;
        case EntityKind::Circle:
            DrawArc(entity, std::numbers::pi, FullTurn, QuarterTurn);
            path_.EndSubpath(Ending::Close);
            break;
        case EntityKind::Arc:
            DrawArc(entity, entity.start_angle / 360 * FullTurn, SweepOf(entity, 360) / 360 * FullTurn,
                    QuarterTurn / 8);
            break;
        case EntityKind::Ellipse: DrawEllipse(entity); break;
        case EntityKind::Spline: DrawSpline(entity); break;
        default: DrawPolyline(entity);
        }
        const bool has_points = !entity.vertices.empty() || !entity.passed.empty();
        path_.EndSubpath(entity.IsClosed() && has_points ? Ending::Close : Ending::AsItIs);
    }

private:
    static double SweepOf(const Entity& arc, double full_turn)
    {
        const double sweep = std::fmod(arc.end_angle - arc.start_angle, full_turn);
        const bool is_whole = sweep == 0 && (arc.end_angle != arc.start_angle || arc.end_angle == 0);
        return sweep < 0 || is_whole ? sweep + full_turn : sweep;
    }

    void LineTo(Point to) { path_.LineTo(to_page_.Map(to)); }

    void AddCurves(const std::vector<CVX_BezierSegment>& curves) { AddCurves(curves, to_page_); }
    void AddCurves(const std::vector<CVX_BezierSegment>& curves, const CVX_Matrix3x3& to_page)
    {
        if (!curves.empty() && !path_.Current())
            path_.LineTo(to_page.Map(curves.front().start));
        for (const CVX_BezierSegment& curve : curves)
            path_.CurveTo(to_page.Map(curve.control1), to_page.Map(curve.control2), to_page.Map(curve.end));
    }

    void DrawArc(const Entity& entity, double start, double sweep, double piece)
    {
        AddCurves(Arc{entity.point, {entity.radius, entity.radius}, start, sweep}.ToCurves(piece));
    }

    void DrawEllipse(const Entity& entity)
    {
        constexpr double Rounding = 1e-4; // files give a full turn in six digits
        const Point axis = entity.second_point;
        const Point other = Point{-axis.y, axis.x} * (entity.seen_from_below ? -entity.radius : entity.radius);
        const double sweep = SweepOf(entity, FullTurn);
        const bool is_whole = std::abs(std::remainder(sweep, FullTurn)) < Rounding;
        const Arc arc = {{}, {1, 1}, entity.start_angle, is_whole ? FullTurn : sweep};
        AddCurves(arc.ToCurves(is_whole ? QuarterTurn : QuarterTurn / 8),
                  CVX_Matrix3x3::Product({axis.x, axis.y, 0, other.x, other.y, 0, entity.point.x, entity.point.y, 1},
                                         to_page_));
        if (is_whole)
            path_.EndSubpath(Ending::Close);
    }

    void DrawPolyline(const Entity& entity)
    {
        const std::vector<Vertex>& vertices = entity.vertices;
        if (vertices.size() < 2)
            return;
        LineTo(vertices.front().at);
        for (size_t i = 1; i < vertices.size() + entity.IsClosed(); ++i) {
            const Vertex& from = vertices[i - 1];
            const Point to = vertices[i % vertices.size()].at;
            if (const std::optional<Arc> arc = BulgeToArc(from.bulge, from.at, to))
                AddCurves(arc->ToEqualCurves());
            else if (i < vertices.size()) // closing draws the last line
                LineTo(to);
        }
    }

    void DrawSpline(const Entity& entity)
    {
        if (entity.vertices.empty())
            return AddCurves(CurvesThrough(entity.passed, entity.IsClosed()));
        CVX_BSplineCurve spline{.knots = entity.knots, .degree = entity.degree};
        for (const Vertex& vertex : entity.vertices)
            spline.controls.push_back(vertex.at);
        if (entity.weights.size() == spline.controls.size())
            spline.weights = entity.weights;
        for (const Point point : spline.Sample(30))
            LineTo(point);
    }

    CVX_VornPathList& path_;
    const CVX_Matrix3x3& to_page_;
};

// ---- The drawing ----

// Most lines vanish when they are joined, and an object takes many times the memory of a line. So shapes are made
// afterwards.
struct Node {
    std::unique_ptr<CVX_VornPathList> path{}; // none for an insert
    uint32_t color = 0;
    const Layer* layer = nullptr;
    std::vector<Node> children{};
};

// Only a contour that counts as closed gets its overcut, and has an inside.
void CloseLoops(CVX_VornPathList& path)
{
    constexpr double Gap = 0.8; // as between the lines that were joined
    for (const auto& contour : path.Subpaths()) {
        const auto& points = contour->Points();
        const auto is_at_start = [&](const CVX_VornPathPoint* point) {
            return AreNear(point->Position(), points.front()->Position(), Gap);
        };
        if (!contour->closed && points.size() > 3 && is_at_start(points.back()) &&
            !std::ranges::all_of(points, is_at_start)) {
            contour->Close();
            path.nestingStale = true;
        }
    }
}

void Assemble(std::vector<Node>& nodes, CVX_VornObject& parent)
{
    for (Node& node : nodes) {
        ObjectPtr object;
        if (!node.path) {
            object = std::make_unique<CVX_VornObjectGroup>();
            Assemble(node.children, *object);
        } else if (!node.path->Subpaths().empty()) {
            object = std::make_unique<CVX_VornObjectShape>();
            if (node.layer && node.layer->name != L"0")
                object->name = node.layer->name;
            object->SetFillType(FillType::None);
            object->SetStrokeColor(CVX_VornColor::FromColorRef(node.color));
            CloseLoops(*node.path);
            object->Path().TakeSubpaths(*node.path);
            object->UpdateBoundsFromPath();
            node.path.reset();
        }
        if (object && (!object->Children().empty() || !object->Path().Subpaths().empty()))
            parent.AddChild(std::move(object));
    }
}

class DrawingBuilder {
public:
    explicit DrawingBuilder(Drawing drawing) : drawing_(std::move(drawing)) {}

    bool Build(CVX_VornObject& folder) // false when it is too large
    {
        const double scale = GetMillimeters(drawing_.units) * UnitsPerMillimeter;
        std::vector<Node> nodes;
        has_model_ = std::ranges::any_of(drawing_.entities,
                                         [](const Entity& entity) { return entity.IsRead() && !entity.is_on_paper; });
        if (!AddEntities(drawing_.entities, {scale, 0, 0, 0, -scale, 0, 0, 0, 1}, {}, nodes))
            return false;
        const std::map<std::string, Layer> layers = std::move(drawing_.layers); // the nodes have their names from them
        drawing_ = {};
        for (const auto& [color, paths] : paths_)
            JoinPathLists(paths);
        Assemble(nodes, folder);
        return true;
    }

    Flags<LeftOut> left_out;

private:
    // What a block gets from where it is inserted
    struct Surroundings {
        const Layer* layer = nullptr;
        uint32_t color = 0;
    };

    // Blocks that insert blocks can make a few lines into billions. An object takes the memory of some 16 points.
    static constexpr size_t MostInsertedPoints = 5'000'000, PointsOfObject = 16, DeepestInsert = 64;

    static CVX_Matrix3x3 WithOwnAxes(const Entity& entity, const CVX_Matrix3x3& to_page)
    {
        constexpr int InSpace = 8 | 16 | 64; // such polylines count in the drawing's axes, as lines and splines do
        const bool has_own = entity.kind != EntityKind::Line && entity.kind != EntityKind::Ellipse &&
                             entity.kind != EntityKind::Spline && !(entity.flags & InSpace);
        return has_own && entity.seen_from_below ? CVX_Matrix3x3::Product({.m00 = -1}, to_page) : to_page;
    }

    bool Spend(size_t points)
    {
        inserted_points_ += open_blocks_.empty() ? 0 : PointsOfObject + points;
        return inserted_points_ <= MostInsertedPoints && !IsCancelled();
    }

    bool AddEntities(const std::vector<Entity>& entities, const CVX_Matrix3x3& to_page, const Surroundings& around,
                     std::vector<Node>& nodes)
    {
        return std::ranges::all_of(entities, [&](const Entity& entity) {
            const Surroundings own = Resolve(entity, around);
            if (IsHidden(entity, own.layer))
                return true;
            if (!entity.IsRead()) {
                left_out |= GetLeftOut(entity.kind);
                return true;
            }
            const CVX_Matrix3x3 matrix = WithOwnAxes(entity, to_page);
            return Spend(entity.vertices.size() + entity.knots.size() + entity.passed.size()) &&
                   (entity.kind == EntityKind::Insert ? AddInsert(entity, matrix, own, nodes)
                                                      : AddShape(entity, matrix, own, nodes));
        });
    }

    // In a block, the layer "0" stands for that of the insert.
    Surroundings Resolve(const Entity& entity, const Surroundings& around) const
    {
        const auto plain = drawing_.layers.find("0");
        const bool is_plain = !entity.layer || (plain != drawing_.layers.end() && entity.layer == &plain->second);
        const Layer* layer = is_plain && around.layer ? around.layer : entity.layer;
        switch (entity.color_source) {
        case ColorSource::Own: return {layer, entity.color};
        case ColorSource::Block: return {layer, around.color};
        default: return {layer, layer ? layer->color : 0};
        }
    }

    bool IsHidden(const Entity& entity, const Layer* layer) const
    {
        return entity.is_hidden || (entity.is_on_paper && has_model_) ||
               (layer && (layer->is_frozen || (layer->is_off && entity.kind != EntityKind::Insert)));
    }

    static LeftOut GetLeftOut(EntityKind kind)
    {
        switch (kind) {
        case EntityKind::Text: return LeftOut::Texts;
        case EntityKind::Hatch: return LeftOut::Patterns;
        case EntityKind::Dimension: return LeftOut::Dimensions;
        case EntityKind::Picture: return LeftOut::Pictures;
        case EntityKind::Body: return LeftOut::Bodies;
        default: return LeftOut::Others;
        }
    }

    bool AddShape(const Entity& entity, const CVX_Matrix3x3& to_page, const Surroundings& own, std::vector<Node>& nodes)
    {
        constexpr double Farthest = 1e15;
        auto path = std::make_unique<CVX_VornPathList>();
        Pen(*path, to_page).Draw(entity);
        if (path->Subpaths().empty()) {
            left_out |= LeftOut::Others;
            return true;
        }
        const Bounds& box = path->pointBounds;
        if (!(std::abs(box.left) + std::abs(box.top) + box.Width() + box.Height() < Farthest))
            return false;
        inserted_points_ += open_blocks_.empty() ? 0 : path->CountPoints();
        paths_[own.color].push_back(path.get());
        nodes.push_back({std::move(path), own.color, own.layer});
        return true;
    }

    bool AddInsert(const Entity& insert, const CVX_Matrix3x3& to_page, const Surroundings& own,
                   std::vector<Node>& nodes)
    {
        const auto found = drawing_.blocks.find(insert.block);
        if (found == drawing_.blocks.end() || std::ranges::count(open_blocks_, &found->second) > 0)
            return true;
        if (open_blocks_.size() >= DeepestInsert)
            return false;
        const Block& block = found->second;
        open_blocks_.push_back(&block);
        for (int row = 0; row < std::max(insert.rows, 1); ++row) {
            for (int column = 0; column < std::max(insert.columns, 1); ++column) {
                CVX_Matrix3x3 matrix = Translation(-block.base);
                matrix.Scale(insert.scale.x, insert.scale.y);
                matrix.Translate(column * insert.spacing.x, row * insert.spacing.y);
                matrix.Rotate(-insert.start_angle);
                matrix.Translate(insert.point.x, insert.point.y);
                matrix.Concat(to_page);
                if (!Spend(0) || !AddEntities(block.entities, matrix, own, nodes.emplace_back().children))
                    return false;
            }
        }
        open_blocks_.pop_back();
        return true;
    }

    Drawing drawing_; // until everything in it has a path
    bool has_model_ = false;
    std::map<uint32_t, std::vector<CVX_VornPathList*>> paths_; // by color, which may say how a line is cut
    std::vector<const Block*> open_blocks_;                    // a block that inserts itself does so in vain
    size_t inserted_points_ = 0;
};

} // namespace

ObjectPtr CVX_VornObjectImporterDxf::Import(const CVX_FilePath& file, ImportFlags)
{
    std::optional<std::string> data = file.ReadAll();
    if (!data)
        return Fail(ForeignError::CannotOpen);
    if (file.HasExtension({L"dwg"})) {
        if (!dwg_reader.Exists())
            return Fail(ForeignError::NoDwgReader);
        // Some damaged drawings keep it busy for ever.
        const auto milliseconds = static_cast<uint32_t>(20'000 + std::min<size_t>(data->size() / 100, 600'000));
        ProgramResult result = RunProgram({dwg_reader.GetPath()}, *data, milliseconds, IsCancelled);
        data = result.exit_code == 0 ? std::move(result.output) : "";
    }
    Drawing drawing = ReadDxfFile(*data);
    data.reset();

    auto folder = std::make_unique<CVX_VornObjectGroupFolder>();
    folder->name = file.GetFileName();
    DrawingBuilder builder(std::move(drawing));
    const bool is_built = builder.Build(*folder);
    left_out = builder.left_out;
    if (!is_built)
        return Fail(ForeignError::TooLarge);
    return Finish(OnlyChildOrAll(std::move(folder)), file);
}

CVX_FilePath CVX_VornObjectImporterDxf::GetDwgReader()
{
    return GetAppFolderFile(L"dwg/dwg_to_dxf");
}

ImportedDrawing ImportDwg(const CVX_FilePath& file, int32_t)
{
    CVX_VornObjectImporterDxf importer;
    ImportedDrawing drawing{.object = importer.Import(file)};
    drawing.left_out = importer.left_out;
    if (importer.GetError() == ForeignError::NoDwgReader)
        drawing.failure = ImportFailure::NoDwgReader;
    else if (importer.GetError() == ForeignError::NothingRecognized)
        drawing.failure = ImportFailure::UnreadableDwg;
    return drawing;
}
