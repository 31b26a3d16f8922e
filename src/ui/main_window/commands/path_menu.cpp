// With Break Apart and Merge of the Object menu, and the kinds of nodes of the objects' pop-up menu.
#include "document/effects/object_utils.h"
#include "document/objects/object_tree.h"
#include "foundation/settings/preferences.h"
#include "operations/boolean.h"
#include "operations/break_apart.h"
#include "operations/merge.h"
#include "operations/path_conversion.h"
#include "operations/stencil.h"
#include "resources/strings/main_window.h"
#include "ui/design_dialogs/effect_dialogs.h"
#include "ui/design_dialogs/objects/object_dialogs.h"
#include "ui/main_window/main_window.h"
#include "ui/toolkit/message_box.h"
#include "ui/workspace/edit_scope.h"

namespace {

// One undo step in which an operation works on the objects that were selected. What comes of them is selected then, for
// the next step of the hand.
template<class Operation>
struct PathEdit {
    PathEdit(MainWindow& window, TextId name_id) : edit((window.NotifyTools(), window), name_id, Record::Page)
    {
        edit.Page().NumberObjects();
        operation.AddObjects(window.TakeSelection());
    }

    void Cancel(MainWindow& window) // before anything was changed
    {
        edit.Discard();
        for (CVX_VornObject* source : operation.Sources())
            window.GetSelection()->AddObject(source);
        window.Notify(Change::Objects | Change::Selection);
    }

    EditScope edit;
    Operation operation;
};

void OnBreakApart(MainWindow& window)
{
    PathEdit<CVX_VornObjectUtilsBreakApart> path(window, text::BreakApart);
    const ObjectLinks folders = path.operation.BreakAll();
    if (path.operation.cancelled) {
        path.edit.MarkChanged(); // what was selected comes back, too
        return path.edit.Revert();
    }
    for (const CVX_VornObject* folder : folders) {
        for (const ObjectPtr& piece : folder->Children())
            path.edit.Selection().AddObject(piece.get());
    }
}

void OnMerge(MainWindow& window)
{
    PathEdit<CVX_VornObjectUtilsMerge> path(window, text::Merge);
    if (CVX_VornObject* merged = path.operation.MergeInPlace())
        path.edit.Selection().AddObject(merged);
}

template<ObjectPtr (CVX_VornObjectUtilsBoolOp::*combine)(BoolOpFlags), TextId name_id>
void Combine(MainWindow& window)
{
    PathEdit<CVX_VornObjectUtilsBoolOp> path(window, name_id);
    ObjectPtr result;
    const auto compute = [&] {
        result = (path.operation.*combine)(FilledAreAreas | FlagIf(GetPreferences().auto_simplify, RefitCurves));
    };
    if (!window.WorkOnDocuments(compute, window))
        return path.Cancel(window);
    if (CVX_VornObject* placed = path.operation.PutInPlace(std::move(result)))
        path.edit.Selection().AddObject(placed);
    else
        path.edit.Discard();
}

constexpr auto OnPathUnion = Combine<&CVX_VornObjectUtilsBoolOp::Union, text::Union>;
constexpr auto OnPathIntersection = Combine<&CVX_VornObjectUtilsBoolOp::Intersect, text::Intersection>;
constexpr auto OnPathExclude = Combine<&CVX_VornObjectUtilsBoolOp::Exclude, text::Exclude>;
constexpr auto OnPathFrontMinusBack = Combine<&CVX_VornObjectUtilsBoolOp::SubtractBack, text::FrontMinusBack>;
constexpr auto OnPathBackMinusFront = Combine<&CVX_VornObjectUtilsBoolOp::SubtractFront, text::BackMinusFront>;

// All of the selected objects are split, or none.
void OnSplitPath(MainWindow& window)
{
    if (!HasOutlines(window))
        return;
    window.NotifyTools();
    std::vector<CVX_SplitResult> splits;
    for (const CVX_VornObject* object : window.GetSelection()->Objects()) {
        if (const SplitError error = SplitObject(splits.emplace_back(), *object); error != SplitError::None)
            return ShowErrorMessageById(window, text::Error,
                                        error == SplitError::TooFewNodes ? text::ThePathCannotBeSplit
                                                                         : text::OnlySelect2PointsOnThe);
    }
    if (splits.empty())
        return;
    EditScope edit{window, text::SplitPath, Record::Page};
    edit.Page().DeleteSelected(&window.GetFontLibrary(), nullptr);
    for (CVX_SplitResult& split : splits) {
        window.AddObject(std::move(split.outside), AddFlag::NoUndo);
        window.AddObject(std::move(split.between), AddFlag::NoUndo);
    }
}

template<void (CVX_VornObject::*change)(), TextId name_id>
void ChangeEach(MainWindow& window)
{
    if (!HasOutlines(window))
        return;
    window.NotifyTools();
    EditScope edit{window, name_id, Record::Page};
    edit.Selection().nodes.Clear();
    for (CVX_VornObject* object : edit.Selection().Objects())
        (object->*change)();
    if (edit.HasChanges())
        edit.Selection().RebuildEffects();
}

constexpr auto OnReversePath = ChangeEach<&CVX_VornObject::ReversePaths, text::ReversePath>;
constexpr auto OnClosePath = ChangeEach<&CVX_VornObject::ClosePaths, text::ClosePath>;

void OnObjectToPath(MainWindow& window)
{
    if (!HasOutlines(window))
        return;
    PathEdit<CVX_VornObjectUtilsPath> path(window, text::ObjectToPath);
    for (CVX_VornObject* converted : path.operation.ConvertToPaths())
        path.edit.Selection().AddObject(converted);
    window.UpdateTextObjects();
}

void OnJoinPaths(MainWindow& window)
{
    if (!HasOutlines(window))
        return;
    PathEdit<CVX_VornObjectUtilsPath> path(window, text::JoinPaths);
    std::vector<int32_t> ids; // some go into others
    for (const CVX_VornObject* source : path.operation.Sources())
        ids.push_back(source->GetId());
    path.operation.JoinPaths();
    for (const int32_t id : ids)
        path.edit.Selection().AddObject(FindObjectById(path.edit.Page().Root(), id));
}

void OnStrokeToPath(MainWindow& window)
{
    if (!HasOutlines(window))
        return;
    PathEdit<CVX_VornObjectUtilsBase> path(window, text::ClosePath);
    StrokeAreas areas;
    if (!window.WorkOnDocuments([&] { areas = FindStrokeAreas(path.operation.Sources()); }, window))
        return path.Cancel(window);
    for (CVX_VornObject* source : path.operation.Sources()) {
        const CVX_VornObject* parent = source->GetParent();
        const int index = parent->IndexOfChild(source);
        ConvertStrokeToPath(*source, areas);
        CVX_VornObject* converted = parent->GetChild(index);
        if (converted == source) {
            path.edit.Selection().AddObject(source);
            continue;
        }
        for (const ObjectPtr& part : converted->Children()) // the fill, if there is one, and the stroke
            path.edit.Selection().AddObject(part.get());
    }
}

template<NodeMode mode, TextId name_id>
void ConvertNodes(MainWindow& window)
{
    window.NotifyTools();
    if (window.GetSelection()->nodes.IsEmpty())
        return;
    EditScope edit{window, name_id, Record::Page};
    const ObjectLinks objects = edit.Selection().nodes.PrepareEdit(); // they needn't be selected themselves
    if (edit.Selection().nodes.ConvertSelectedNodes(mode) == 0) {
        edit.MarkChanged(); // matrices went into points, which earlier steps don't know of
        return edit.Revert();
    }
    edit.MarkChanged();
    edit.ComputeChange([&] {
        for (CVX_VornObject* object : objects)
            object->RebuildEffects();
    });
}

bool IsPair(const CommandState& state)
{
    return state.objects == 2;
}

constexpr Command commands[] = {
    {command::BreakApart, OnBreakApart, when::Selected},
    {command::Merge, OnMerge, [](const CommandState& state) { return state.mergeable; }},

    {command::Union, OnPathUnion, when::Unitable},
    {command::Intersection, OnPathIntersection, IsPair},
    {command::Exclude, OnPathExclude, IsPair},
    {command::FrontMinusBack, OnPathFrontMinusBack, IsPair},
    {command::BackMinusFront, OnPathBackMinusFront, IsPair},

    {command::SplitPath, OnSplitPath, when::Selected},
    {command::ReversePath, OnReversePath, when::Selected},
    {command::ClosePath, OnClosePath, when::Selected},
    {command::JoinPaths, OnJoinPaths, when::Selected},
    {command::ObjectToPath, OnObjectToPath, when::Selected},
    {command::ContextObjectToPath, OnObjectToPath, when::Selected},
    {command::StrokeToPath, OnStrokeToPath, when::Selected},

    {command::ConvertNodeToCorner, ConvertNodes<NodeMode::Corner, text::ConvertNodeToCorner>},
    {command::ConvertNodeToCusp, ConvertNodes<NodeMode::Cusp, text::ConvertNodeToCusp>},
    {command::ConvertNodeToSmooth, ConvertNodes<NodeMode::Smooth, text::ConvertNodeToSmooth>},
    {command::ConvertNodeToSymmetric, ConvertNodes<NodeMode::Symmetric, text::ConvertNodeToSymmetric>},

    {command::Simplify, Open<OnSimplify>, when::Selected},
    {command::OffsetPath, Open<OnOffsetPath>, when::Selected},
    {command::PathDetails, Open<OnPathDetails>},
};

} // namespace

CommandTable PathCommands()
{
    return commands;
}
