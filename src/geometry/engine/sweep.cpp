// Self-intersections: a sweep from top to bottom cuts edges where they cross and where they pass a point closely, all
// on a grid. What then lies between inside and outside is the result.
#include "geometry/engine/sweep_line.h"
#include "geometry/engine/windings.h"

#include <span>
#include <tuple>
#include <utility>

namespace engine {

namespace {

constexpr double GridSteps = 32; // in a unit
constexpr double LargestCoordinate = 1 << 26;

class Sweep {
public:
    Sweep(const Shape& source, Shape& result) : source_(source), result_(result), edgeOf_(source.edges.size()) {}
    void Run(FillRule rule);

private:
    struct Vertex {
        int y, x; // in steps
        int point;

        auto operator<=>(const Vertex&) const = default;
    };
    struct Contact {
        SweepEdge* edge;
        int point; // of the level
    };
    struct Neighbours {
        SweepEdge *left, *right;
    };
    struct Piece {
        int upper, lower; // points of the result
        int weight;
        int question;
    };
    // Which edge of the result will the next piece of an edge become?
    struct Question {
        int next; // another one about the same piece
        int answer = -1;
    };

    // What the sweep line meets
    void ReachVertex(std::span<const Vertex> vertex);
    SweepEdge& BeginEdge(int sourceEdge, int from, Point upper, Point lower);
    void ExchangeAtCrossing(const CrossingEvent& crossing);
    int AddLevelPoint(Point at);
    static int ToSteps(double value);

    // A level is a row of the grid. When it is complete, the edges that touch it are led through its points.
    void CloseLevel();
    void MergeCoincidentPoints();
    bool IsTouched(const SweepEdge& edge) const { return edge.leftmostPoint >= levelStart_; }
    void Touch(SweepEdge& edge, int point);
    static bool EdgePassesNearPoint(const SweepEdge& edge, Point point);
    bool TouchNearbyPoints(SweepEdge& edge);
    void ExtendEdgesToNearbyPoints();
    void AdvanceSourceEdge(SweepEdge& edge);
    void EmitEdgePiece(SweepEdge& edge, int to);
    void MergeDuplicateEdges();
    void AskForNextPiece(SweepEdge* edge);

    Point InSteps(int resultPoint) const { return result_.points[resultPoint] * GridSteps; }

    const Shape& source_;
    Shape& result_;
    RecordPool<SweepEdge> edges_;
    std::vector<SweepEdge*> edgeOf_; // by the edge of the source, while it is on the line
    SweepTreeList line_;
    SweepEventQueue crossings_;

    // The open level. Its points are numbered as they come, then as points of the result.
    double levelY_ = -INFINITY;
    std::vector<std::pair<double, int>> levelPoints_; // x and number
    std::vector<double> levelX_;                      // of those that differ, from left to right
    std::vector<int> resultPoints_;                   // by number
    std::vector<Contact> contacts_;
    std::vector<Neighbours> neighbours_; // of what changed
    std::vector<SweepEdge*> islands_;    // edges with nothing above them
    std::vector<SweepEdge*> ended_;
    int levelStart_ = 0; // in the result
    std::vector<SweepEdge*> touched_;
    std::vector<Piece> pieces_;

    std::vector<SweepEdge*> beginning_, ending_; // at the vertex that was reached
    std::vector<EdgeWinding> windings_;          // of the edges of the result
    std::vector<Question> questions_;            // in pairs: the edge of an island, and the edge to its left
};

// Snapped twice: the results for negative coordinates are defined so.
int Sweep::ToSteps(double value)
{
    return static_cast<int>(SnapToGrid(SnapToGrid(value)) * GridSteps);
}

void Sweep::Run(FillRule rule)
{
    std::vector<Vertex> vertices;
    vertices.reserve(source_.points.size());
    windings_.reserve(source_.edges.size());
    for (const ShapePoint& point : source_.points)
        vertices.push_back({ToSteps(point.y), ToSteps(point.x), static_cast<int>(vertices.size())});
    std::sort(vertices.begin(), vertices.end());

    for (auto vertex = vertices.begin(); vertex != vertices.end();) {
        const auto isElsewhere = [&](const Vertex& other) { return other.x != vertex->x || other.y != vertex->y; };
        const auto next = std::find_if(vertex, vertices.end(), isElsewhere);
        const Point at(vertex->x, vertex->y);
        while (const std::optional<CrossingEvent> crossing = crossings_.TakeUpTo(at))
            ExchangeAtCrossing(*crossing);
        ReachVertex({vertex, next});
        vertex = next;
    }
    CloseLevel();

    result_.SortEdgesAroundPoints();
    std::vector<EdgeNeighbour> neighbours;
    for (size_t i = 0; i + 1 < questions_.size(); i += 2)
        neighbours.push_back({questions_[i].answer, questions_[i + 1].answer});
    ComputeWindings(result_, neighbours, windings_);
    KeepOutline(result_, windings_, rule);
    result_.kind = Shape::Polygon;
}

SweepEdge& Sweep::BeginEdge(int sourceEdge, int from, Point upper, Point lower)
{
    SweepEdge& edge = edges_.Take();
    edge.upper = upper;
    edge.down = lower - upper;
    edge.runsDown = source_.edges[sourceEdge].start == from;
    return *(edgeOf_[sourceEdge] = &edge);
}

void Sweep::ReachVertex(std::span<const Vertex> vertex)
{
    const Point at(vertex[0].x, vertex[0].y);
    beginning_.clear();
    ending_.clear();
    for (const Vertex& part : vertex) {
        for (int i = source_.points[part.point].firstEdge; i >= 0; i = source_.edges[i].NextAt(part.point)) {
            const Point far = source_.points[source_.edges[i].OtherEnd(part.point)];
            const Point other(ToSteps(far.x), ToSteps(far.y));
            if (ComesBefore(at, other))
                beginning_.push_back(&BeginEdge(i, part.point, at, other));
            else if (ComesBefore(other, at))
                ending_.push_back(edgeOf_[i]);
        }
    }
    if (beginning_.empty() && ending_.empty())
        return;
    std::sort(beginning_.begin(), beginning_.end(),
              [](const SweepEdge* a, const SweepEdge* b) { return Cross(a->down, b->down) < 0; });

    const int point = AddLevelPoint(at);
    SweepEdge* place = nullptr; // an edge that ends here, whose place on the line goes on
    bool comesFromAbove = false;
    for (SweepEdge* edge : ending_) {
        contacts_.push_back({edge, point});
        ended_.push_back(edge);
        comesFromAbove |= edge->down.y > 0;
        if (!place && !beginning_.empty()) {
            place = edge;
            continue;
        }
        SweepEdge *left = line_.LeftOf(*edge), *right = line_.RightOf(*edge);
        if (left)
            left->crossing = 0;
        edge->crossing = 0;
        line_.Remove(*edge);
        neighbours_.push_back({left, right});
        crossings_.TestNeighbourCrossing(left, right);
    }
    if (beginning_.empty())
        return;

    SweepEdge &first = *beginning_.front(), &last = *beginning_.back();
    if (place) {
        place->crossing = 0;
        line_.Replace(*place, first);
    } else {
        line_.Insert(first);
    }
    for (size_t i = 1; i < beginning_.size(); ++i)
        line_.InsertAfter(*beginning_[i - 1], *beginning_[i]);
    for (SweepEdge* edge : beginning_)
        contacts_.push_back({edge, point});
    SweepEdge *left = line_.LeftOf(first), *right = line_.RightOf(last);
    if (left)
        left->crossing = 0;
    neighbours_.push_back({left, right});
    crossings_.TestNeighbourCrossing(left, &first);
    crossings_.TestNeighbourCrossing(&last, right);
    if (!comesFromAbove && first.down.y > 0)
        islands_.push_back(&first);
}

void Sweep::ExchangeAtCrossing(const CrossingEvent& crossing)
{
    const int point = AddLevelPoint(crossing.at);
    SweepEdge &left = *crossing.left, &right = *crossing.right;
    SweepEdge *beyondLeft = line_.LeftOf(left), *beyondRight = line_.RightOf(right);
    if (beyondLeft)
        beyondLeft->crossing = 0;
    left.crossing = right.crossing = 0;
    contacts_.push_back({&left, point});
    contacts_.push_back({&right, point});
    neighbours_.push_back({beyondLeft, beyondRight});
    line_.Exchange(left, right);
    crossings_.TestNeighbourCrossing(beyondLeft, &right);
    crossings_.TestNeighbourCrossing(&left, beyondRight);
}

int Sweep::AddLevelPoint(Point at)
{
    const double y = std::floor(at.y + 0.5);
    if (y > levelY_) {
        CloseLevel();
        levelY_ = y;
    }
    levelPoints_.emplace_back(std::floor(at.x + 0.5), static_cast<int>(levelPoints_.size()));
    return static_cast<int>(levelPoints_.size()) - 1;
}

void Sweep::CloseLevel()
{
    levelStart_ = static_cast<int>(result_.points.size());
    MergeCoincidentPoints();
    for (const Contact& contact : contacts_)
        Touch(*contact.edge, resultPoints_[contact.point]);
    ExtendEdgesToNearbyPoints();
    for (SweepEdge* edge : touched_)
        AdvanceSourceEdge(*edge);
    MergeDuplicateEdges();
    for (SweepEdge* edge : islands_) {
        AskForNextPiece(edge);
        AskForNextPiece(line_.LeftOf(*edge));
    }
    for (SweepEdge* edge : ended_)
        edges_.Release(*edge);
    ended_.clear();
    levelPoints_.clear();
    contacts_.clear();
    neighbours_.clear();
    islands_.clear();
    touched_.clear();
}

void Sweep::MergeCoincidentPoints()
{
    std::sort(levelPoints_.begin(), levelPoints_.end());
    resultPoints_.resize(levelPoints_.size());
    levelX_.clear();
    for (const auto& [x, number] : levelPoints_) {
        if (levelX_.empty() || x > levelX_.back()) {
            levelX_.push_back(x);
            result_.AddPoint(Point{x, levelY_} / GridSteps);
        }
        resultPoints_[number] = static_cast<int>(result_.points.size()) - 1;
    }
}

void Sweep::Touch(SweepEdge& edge, int point)
{
    if (IsTouched(edge)) {
        edge.leftmostPoint = std::min(edge.leftmostPoint, point);
        edge.rightmostPoint = std::max(edge.rightmostPoint, point);
    } else {
        edge.leftmostPoint = edge.rightmostPoint = point;
        touched_.push_back(&edge);
    }
}

// Whether the edge goes through the square of one step around the point. Of its border only the upper and the left side
// belong to the square, so that an edge through a corner takes one of the squares that meet there.
bool Sweep::EdgePassesNearPoint(const SweepEdge& edge, Point point)
{
    const Point way = point - edge.upper;
    const double side = Cross(edge.down, way), along = Dot(way, edge.down);
    const double reach = 0.5 * (std::abs(edge.down.x) + edge.down.y);
    const bool near = std::abs(side) < reach || (side == -reach && edge.down.x < 0);
    return near && along > 0 && along < Dot(edge.down, edge.down);
}

// Whether there are any in the open level
bool Sweep::TouchNearbyPoints(SweepEdge& edge)
{
    // Those that the edge leaves far to the left or to the right are passed over.
    const double reach = 0.5 * (std::abs(edge.down.x) + edge.down.y);
    const auto sideOf = [&](double x) { return Cross(edge.down, Point{x, levelY_} - edge.upper); };
    auto x = std::partition_point(levelX_.begin(), levelX_.end(), [&](double other) { return sideOf(other) > reach; });
    bool any = false;
    for (; x != levelX_.end() && sideOf(*x) >= -reach; ++x) {
        if (EdgePassesNearPoint(edge, {*x, levelY_})) {
            Touch(edge, levelStart_ + static_cast<int>(x - levelX_.begin()));
            any = true;
        }
    }
    return any;
}

void Sweep::ExtendEdgesToNearbyPoints()
{
    for (size_t i = 0, count = touched_.size(); i < count && levelX_.size() > 1; ++i) {
        if (touched_[i]->down.y > 0) // level edges go from end to end
            TouchNearbyPoints(*touched_[i]);
    }
    for (const Neighbours& around : neighbours_) {
        for (SweepEdge* edge = around.left; edge && !IsTouched(*edge) && TouchNearbyPoints(*edge);)
            edge = line_.LeftOf(*edge);
        for (SweepEdge* edge = around.right; edge && !IsTouched(*edge) && TouchNearbyPoints(*edge);)
            edge = line_.RightOf(*edge);
    }
}

void Sweep::AdvanceSourceEdge(SweepEdge& edge)
{
    const bool toTheRight = edge.down.x >= 0;
    const int step = toTheRight ? 1 : -1;
    const int first = toTheRight ? edge.leftmostPoint : edge.rightmostPoint;
    const int last = toTheRight ? edge.rightmostPoint : edge.leftmostPoint;
    // A diagonal step goes round the corner when there is a point at it.
    const int corner = first - step;
    if (edge.currentPoint >= 0 && corner >= levelStart_ && corner < static_cast<int>(result_.points.size())) {
        const Point from = InSteps(edge.currentPoint);
        if (from.y == levelY_ - 1 && InSteps(first).x == from.x + step && InSteps(corner).x == from.x)
            EmitEdgePiece(edge, corner);
    }
    for (int point = first; point != last + step; point += step)
        EmitEdgePiece(edge, point);
}

void Sweep::EmitEdgePiece(SweepEdge& edge, int to)
{
    const int from = std::exchange(edge.currentPoint, to);
    if (from < 0 || from == to)
        return;
    const int weight = (from < to) == edge.runsDown ? 1 : -1;
    pieces_.push_back({std::min(from, to), std::max(from, to), weight, std::exchange(edge.question, -1)});
}

void Sweep::MergeDuplicateEdges()
{
    std::sort(pieces_.begin(), pieces_.end(),
              [](const Piece& a, const Piece& b) { return std::tie(a.upper, a.lower) < std::tie(b.upper, b.lower); });
    for (size_t i = 0; i < pieces_.size();) {
        const Piece& first = pieces_[i];
        const int edge = static_cast<int>(result_.edges.size());
        int weight = 0;
        for (; i < pieces_.size() && pieces_[i].upper == first.upper && pieces_[i].lower == first.lower; ++i) {
            weight += pieces_[i].weight;
            for (int question = pieces_[i].question; question >= 0; question = questions_[question].next)
                questions_[question].answer = edge;
        }
        const int start = weight >= 0 ? first.upper : first.lower, end = weight >= 0 ? first.lower : first.upper;
        result_.AddEdge(start, end);
        windings_.push_back({std::abs(weight)});
    }
    pieces_.clear();
}

void Sweep::AskForNextPiece(SweepEdge* edge)
{
    questions_.push_back({edge ? edge->question : -1});
    if (edge)
        edge->question = static_cast<int>(questions_.size()) - 1;
}

} // namespace

int Shape::ResolveCrossings(const Shape& source, FillRule rule)
{
    if (&source == this)
        return ResolveCrossings(Shape(source), rule);
    Reset(source.points.size(), source.edges.size());
    if (source.points.size() < 2 || source.edges.size() < 2)
        return Done;
    const auto isUsable = [](const ShapePoint& point) {
        return std::abs(point.x) < LargestCoordinate && std::abs(point.y) < LargestCoordinate;
    };
    if (!source.IsBalanced() || !std::all_of(source.points.begin(), source.points.end(), isUsable))
        return UnusableInput;
    Sweep(source, *this).Run(rule);
    return Done;
}

} // namespace engine
