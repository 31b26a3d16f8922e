#include "document/project/snap_edges.h"

#include "document/project/guideline.h"
#include "document/project/page.h"
#include "imaging/graphics_context.h"

namespace {

constexpr double K = InternalUnitsFactor;

bool IsInReach(double position, double coordinate)
{
    // Coordinates went through user units and back: without a distance they still are the same.
    return std::abs(position - coordinate) <= SnapOptions.distance + 1e-6;
}

} // namespace

// The index

void CVX_VornSnapEdges::Clear()
{
    vertical.clear();
    horizontal.clear();
}

void CVX_VornSnapEdges::BuildFromPage(const CVX_VornPage& page)
{
    std::unordered_set<const CVX_VornObject*> above_selected; // these move along
    for (const CVX_VornObject* object : page.selection.Objects()) {
        for (const CVX_VornObject* above = object->GetParent(); above; above = above->GetParent())
            above_selected.insert(above);
    }
    const auto add_children = [&](const auto& self, const CVX_VornObject& container) -> void {
        for (const ObjectPtr& child : container.Children()) {
            if (!child->IsVisible() || page.selection.Contains(child.get()))
                continue;
            const bool is_folder = child->GetType() == CVX_VornObjectType::Folder;
            if (is_folder || SnapOptions.to_sub_layers)
                self(self, *child);
            if (!is_folder && !child->IsEmpty() && !above_selected.contains(child.get()))
                AddEdges(child->GetBounds());
        }
    };
    Clear();
    add_children(add_children, page.Root());
    std::ranges::sort(vertical, {}, &CVX_VornSnapLine::position);
    std::ranges::sort(horizontal, {}, &CVX_VornSnapLine::position);
}

void CVX_VornSnapEdges::AddEdges(const Bounds& bounds)
{
    const auto& [left, top, right, bottom] = bounds;
    vertical.insert(vertical.end(), {{left, top, bottom}, {right, top, bottom}});
    horizontal.insert(horizontal.end(), {{top, left, right}, {bottom, left, right}});
    if (SnapOptions.to_object_centers) {
        vertical.push_back({bounds.Center().x, top, bottom});
        horizontal.push_back({bounds.Center().y, left, right});
    }
}

// Finding

const CVX_VornSnapLine* CVX_VornSnapEdges::FindNearest(const std::vector<CVX_VornSnapLine>& lines,
                                                       double coordinate) const
{
    const auto after = std::ranges::lower_bound(lines, coordinate, {}, &CVX_VornSnapLine::position);
    const CVX_VornSnapLine* nearest = after != lines.end() ? &*after : nullptr;
    if (after != lines.begin()) {
        const CVX_VornSnapLine& before = *std::prev(after);
        if (!nearest || coordinate - before.position <= nearest->position - coordinate)
            nearest = &before;
    }
    return nearest && IsInReach(nearest->position, coordinate) ? nearest : nullptr;
}

namespace {

// One direction of a search: two edges, and where the line that is found goes.
struct Pair {
    std::optional<double> near_edge, far_edge; // when they are looked for
    const CVX_VornSnapLine*& near_line;
    const CVX_VornSnapLine*& far_line;
    CVX_VornSnapLine& scratch;

    // The first edge for which there is a position wins.
    template<class FindPosition>
    int Snap(FindPosition find_position)
    {
        for (const bool is_near : {true, false}) {
            const std::optional<double>& edge = is_near ? near_edge : far_edge;
            const std::optional<double> position = edge ? find_position(*edge) : std::nullopt;
            if (!position)
                continue;
            scratch.position = *position;
            (is_near ? near_line : far_line) = &scratch;
            return 1;
        }
        return 0;
    }
};

std::optional<double> FindGridLine(double edge)
{
    const double step = SnapOptions.grid_step * K;
    if (!(step > 0) || !(std::abs(edge) < 1e9))
        return std::nullopt;
    const double line = std::round(edge / step) * step;
    return IsInReach(line, edge) ? std::optional(line) : std::nullopt;
}

auto AmongGuidelines(const CVX_VornGuidelineList::Guidelines& guidelines)
{
    return [&guidelines](double edge) -> std::optional<double> {
        for (const auto& guideline : guidelines) {
            if (IsInReach(guideline->GetPosition() * K, edge))
                return guideline->GetPosition() * K;
        }
        return std::nullopt;
    };
}

} // namespace

int CVX_VornSnapEdges::SnapRect(const Bounds& rectangle, Flags<Edge> edges, CVX_VornSnapResult& out)
{
    out = {};
    const auto wanted = [&](Edge edge, double at) { return edges & edge ? std::optional(at) : std::nullopt; };
    scratch_vertical_ = {0, rectangle.top, rectangle.bottom};
    scratch_horizontal_ = {0, rectangle.left, rectangle.right};
    Pair x = {wanted(Left, rectangle.left), wanted(Right, rectangle.right), out.left, out.right, scratch_vertical_};
    Pair y = {wanted(Top, rectangle.top), wanted(Bottom, rectangle.bottom), out.top, out.bottom, scratch_horizontal_};

    if (SnapOptions.to_grid) {
        if (const int found = x.Snap(FindGridLine) + y.Snap(FindGridLine))
            return found;
    }
    if (SnapOptions.to_guidelines) {
        if (const int found =
                x.Snap(AmongGuidelines(guidelines_.Vertical())) + y.Snap(AmongGuidelines(guidelines_.Horizontal())))
            return found;
    }

    const auto nearest = [&](const std::vector<CVX_VornSnapLine>& lines, const std::optional<double>& at) {
        return at ? FindNearest(lines, *at) : nullptr;
    };
    out.left = nearest(vertical, x.near_edge);
    out.right = nearest(vertical, x.far_edge);
    out.top = nearest(horizontal, y.near_edge);
    out.bottom = nearest(horizontal, y.far_edge);
    if (SnapOptions.to_object_centers) {
        out.center_x = FindNearest(vertical, rectangle.Center().x);
        out.center_y = FindNearest(horizontal, rectangle.Center().y);
    }
    return static_cast<int>(
        std::ranges::count_if(std::initializer_list<const CVX_VornSnapLine*>{out.left, out.center_x, out.right, out.top,
                                                                             out.center_y, out.bottom},
                              [](const CVX_VornSnapLine* line) { return line != nullptr; }));
}

// Showing

int CVX_VornSnapEdges::DrawSnapLines(const Bounds& selection, const CVX_VornSnapResult& result,
                                     CVX_GraphicsContext& context, Bounds& out_extent) const
{
    int count = 0;
    out_extent = {};
    context.Save();
    context.SetSourceRgb(0xFF0000); // blue
    cairo_set_line_width(context.Cairo(), 1);
    const auto add = [&](Point from, Point to) {
        cairo_move_to(context.Cairo(), from.x, from.y);
        cairo_line_to(context.Cairo(), to.x, to.y);
        if (count++ == 0)
            out_extent = Bounds::Of(from);
        out_extent.Include(from);
        out_extent.Include(to);
    };
    for (const CVX_VornSnapLine* line : {result.left, result.center_x, result.right}) {
        if (line)
            add({line->position, std::min(line->start, selection.top)},
                {line->position, std::max(line->end, selection.bottom)});
    }
    for (const CVX_VornSnapLine* line : {result.top, result.center_y, result.bottom}) {
        if (line)
            add({std::min(line->start, selection.left), line->position},
                {std::max(line->end, selection.right), line->position});
    }
    cairo_stroke(context.Cairo());
    context.Restore();
    return count;
}
