// A page, a machine, and a builder that keeps what it is told.
#pragma once

#include "cutting/catalogue/cutter_list.h"
#include "cutting/catalogue/sheet_placement.h"
#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job_list.h"
#include "cutting/jobs/cut_object_sorter.h"
#include "document/design_page.h"
#include "testing/cutters.h"

// In inches, for a machine that takes points as they lie on the mat
struct Recorder : CVX_VornCommandBuilderBase {
    struct Stroke {
        Point start;
        Bounds bounds;
        double length = 0;
        int pressure = 0;
        char action = 0;
    };

    void AddCutAction() override { Act('C'); }
    void AddDrawAction() override { Act('D'); }
    void AddScoreAction() override { Act('S'); }
    void AddCreasingAction() override { Act('R'); }
    void AddFlexCutSummaAction() override { Act('F'); }
    void AddFlexCutGccAction() override { Act('G'); }
    void EngraveImage(CVX_VornObject&, const CVX_VornCutter&) override { calls += 'E'; }
    void BeginBlackout() override { calls += '('; }
    void EndBlackout() override { calls += ')'; }
    void SetMaterialPreset(const CVX_VornCutMaterialPreset* preset) override { calls += preset ? 'P' : 'p'; }
    void MoveTo(Point to) override
    {
        calls += 'm';
        to = to / steps_per_inch;
        strokes.push_back({to, Bounds::Of(to), 0, GetToolData() ? GetToolData()->pressure : -1, action});
    }
    void LineTo(Point from, Point to) override
    {
        strokes.back().bounds.Include(to / steps_per_inch);
        strokes.back().length += Distance(from, to) / steps_per_inch;
    }
    void CurveTo(Point from, Point control1, Point control2, Point to) override
    {
        Point last = from;
        for (int step = 1; step <= 32; ++step) {
            const double t = step / 32.0, u = 1 - t;
            const Point next = u * u * u * from + 3 * u * u * t * control1 + 3 * u * t * t * control2 + t * t * t * to;
            LineTo(std::exchange(last, next), next);
        }
    }
    void Act(char letter) { calls += action = letter; }

    double Length() const
    {
        double sum = 0;
        for (const Stroke& stroke : strokes)
            sum += stroke.length;
        return sum;
    }

    double steps_per_inch = 1;
    std::string calls;
    std::vector<Stroke> strokes;
    char action = 0;
};

struct CutPage : DesignPage {
    CutPage() { Use(L"silhouette_cameo"); }
    ~CutPage() override { DestroyAllCutterLists(); }

    void Use(std::wstring_view brand_key)
    {
        DestroyAllCutterLists();
        cutter = StartCutter(brand_key);
        CVX_VornCutterList* own = CVX_VornCutterList::Create(CVX_VornCutterList::user_list);
        own->Add(cutter.get());
        own->SetCurrent(cutter.get());
    }
    CVX_VornCutterSettingsToolData& Tool(int32_t holder = 0) { return *cutter->GetSettings().GetCutTool(holder); }

    // Each at a place of its own
    CVX_VornObject& Square(const wchar_t* name, uint32_t color = 0, CutDrawType type = CutDrawType::Cut,
                           int32_t tool = 0)
    {
        CVX_VornObject& square = Add(root, MakeRectangle(0.5 + root.Children().size(), 1, 0.5, 0.5));
        square.name = name;
        square.SetFillColor(CVX_VornColor::FromColorRef(color));
        square.SetStrokeColor(CVX_VornColor::FromColorRef(color));
        square.SetCutDrawType(type);
        square.SetTool(tool);
        return square;
    }

    Recorder Emit(SortFlags flags = 0)
    {
        Recorder recorder;
        recorder.steps_per_inch = cutter->GetSettings().steps_per_inch_x;
        for (const auto& job : list.jobs)
            EmitJob(*job, project, *cutter, sheet, recorder, flags);
        return recorder;
    }

    Recorder Cut(const CVX_VornCutPrepareOptions& options = {}, SortFlags flags = 0)
    {
        list.Build(page, *cutter, options);
        list.BuildJobs({}, *cutter);
        return Emit(flags);
    }

    std::unique_ptr<CVX_VornCutter> cutter;
    CVX_VornCutJobList list;
    const SheetPlacement sheet = {.turned = true, .mat_width = 12, .mat_height = 12};
};

inline std::string NamesOf(const ObjectLinks& objects)
{
    std::string names;
    for (const CVX_VornObject* object : objects)
        names += object->name.ToUtf8();
    return names;
}
