#include "devices/hpgl/command_builder.h"

#include "cutting/catalogue/cutter_settings.h"
#include "devices/steps.h"
#include "geometry/bezier.h"

// The list

void CVX_VornHpglCommandList::Clear()
{
    commands_.clear();
    has_path_ = false;
}

void CVX_VornHpglCommandList::AddPath(hpgl::CutPoints points, bool closed, bool pierced)
{
    if (closed)
        hpgl::AlignStart(points, hpgl::GetDirection({}, last_edge_));
    if (!pierced)
        hpgl::AddOvercut(points, closed, blade);
    const Point last_edge = points.back().at - points[points.size() - 2].at; // of the tip, which the holder goes around
    if (!pierced && blade.offset > 0)
        points = hpgl::CompensateOffset(points, blade.offset);
    if (blade.offset > 0 && !commands_.empty() && commands_.back().type == CVX_VornHpglCommand::Type::Move)
        TurnBladeTo(points);
    if (blade.turns) {
        last_edge_ = last_edge;
        has_path_ = true;
    }
    Add({CVX_VornHpglCommand::Type::CutPath, std::move(points)});
}

// Between the move to a path and the path
void CVX_VornHpglCommandList::TurnBladeTo(const hpgl::CutPoints& way)
{
    const Point start = way[0].at, next = way[1].at;
    commands_.back().points = {{start}};
    if (!has_path_) {
        Add({CVX_VornHpglCommand::Type::Move, {{start}}});
    } else if (hpgl::MustTurn(hpgl::GetDirection({}, last_edge_), hpgl::GetDirection(start, next), blade.offset)) {
        const Point tip = start + Normalized(start - next) * blade.offset;
        Add({CVX_VornHpglCommand::Type::CutLineStart,
             hpgl::MakeLeadIn(tip + Normalized(last_edge_) * blade.offset, start, tip, blade.offset)});
    }
}

void CVX_VornHpglCommandList::Mirror(bool horizontally, bool vertically, Point center)
{
    // The machine's first axis runs along the material.
    for (CVX_VornHpglCommand& command : commands_) {
        for (hpgl::CutPoint& point : command.points) {
            point.at = {std::trunc(vertically ? 2 * center.x - point.at.x : point.at.x),
                        std::trunc(horizontally ? 2 * center.y - point.at.y : point.at.y)};
        }
    }
}

// The builder

void CVX_VornHpglCommandBuilder::Clear()
{
    list_.Clear();
    path_.clear();
    piercing_ = path_pierced_ = false;
}

bool CVX_VornHpglCommandBuilder::Begin()
{
    Clear();
    ResetBounds();
    return true;
}

void CVX_VornHpglCommandBuilder::MirrorAbout(bool horizontally, bool vertically, Point center)
{
    if (horizontally || vertically)
        list_.Mirror(horizontally, vertically, center);
}

void CVX_VornHpglCommandBuilder::MirrorAboutCentre(bool horizontally, bool vertically)
{
    MirrorAbout(horizontally, vertically, GetBounds().Center());
}

void CVX_VornHpglCommandBuilder::SetToolData(const CVX_VornCutterSettingsToolData* tool)
{
    CVX_VornCommandBuilderBase::SetToolData(tool);
    if (!tool)
        tool = settings->GetCutTool(0);
    list_.blade = {};
    if (!tool)
        return;
    const bool is_pen = tool->GetHolderKind() == HolderKind::Pen;
    list_.blade.turns = !is_pen;
    if (!is_pen && !settings->HasOption(ModelOption::CompensatesBlade))
        list_.blade = {tool->offset, tool->overcut};
    if (!is_pen && settings->HasOption(ModelOption::EndExtensions)) {
        list_.blade.overcut = settings->GetToolOvercutSteps(*tool);
        list_.blade.end_extensions = true;
    }
    list_.Add({.type = Type::CutToolData, .tool = tool});
}

void CVX_VornHpglCommandBuilder::SetMaterialPreset(const CVX_VornCutMaterialPreset* preset)
{
    list_.Add({.type = Type::MaterialPreset, .preset = preset});
}

void CVX_VornHpglCommandBuilder::BeginPierce()
{
    piercing_ = true;
    list_.Add({Type::CutBeginPierce});
}

void CVX_VornHpglCommandBuilder::EndPierce()
{
    piercing_ = false;
    list_.Add({Type::CutEndPierce});
}

bool CVX_VornHpglCommandBuilder::MarkPassStart(int pass)
{
    if (segment_start_ >= path_.size())
        return false;
    path_[segment_start_].pass = pass;
    return true;
}

void CVX_VornHpglCommandBuilder::MoveTo(Point point)
{
    IncludeInBounds(point);
    segment_start_ = path_.size();
    list_.Add({Type::Move, {{point}}});
}

void CVX_VornHpglCommandBuilder::BeginSegment(Point from)
{
    segment_start_ = path_.size();
    if (path_.empty())
        path_.push_back({from});
}

void CVX_VornHpglCommandBuilder::LineTo(Point from, Point to)
{
    IncludeInBounds(to);
    if (piercing_) {
        segment_start_ = path_.size();
        path_.push_back({to});
        path_pierced_ = true;
        return;
    }
    BeginSegment(from);
    hpgl::AddLine(path_, to);
}

void CVX_VornHpglCommandBuilder::CurveTo(Point from, Point control1, Point control2, Point to)
{
    const CVX_BezierSegment curve = {from, control1, control2, to};
    const Bounds bounds = curve.GetBounds();
    IncludeInBounds({bounds.left, bounds.top});
    IncludeInBounds({bounds.right, bounds.bottom});
    BeginSegment(from);
    const CurveResolution resolution = settings->curve_resolution;
    hpgl::AddCurve(path_, curve,
                   resolution == CurveResolution::Low      ? 50
                   : resolution == CurveResolution::Normal ? 40
                                                           : 20,
                   settings->steps_per_inch_x / hpgl_steps_per_inch);
}

void CVX_VornHpglCommandBuilder::EndPath(bool closed)
{
    if (path_.size() >= 2)
        list_.AddPath(path_, closed, path_pierced_);
    path_.clear();
    path_pierced_ = false;
}
