// All that a driver needs for a job, without a window: the user's cutter, a page, its jobs, and a recording machine.
#pragma once

#include "cutting/catalogue/cutter_list.h"
#include "cutting/commands/command_builder.h"
#include "cutting/jobs/cut_job_list.h"
#include "devices/device_factories.h"
#include "document/objects/group.h"
#include "document/project/project.h"
#include "testing/recording_machine.h"

// Keeps the texts in their order and adds up the steps, so that a test can compare the position
// with the range at the end. Nothing resets it between jobs.
struct RecordingProgress : CVX_VornProgress {
    void SetTextById(TextId text_id) override { texts.push_back(text_id); }
    void SetRange(int32_t, int32_t high) override { range = high; }
    void StepPosition(int32_t delta) override { position += delta; }

    std::vector<TextId> texts;
    int32_t range = 0, position = 0;
};

inline const CutterBrand& FindBrand(std::wstring_view key)
{
    // The key has to be in the catalogue, since the result of the search is used unchecked.
    return *std::ranges::find(GetCutterBrands(), key, &CutterBrand::key);
}

// The clock stands while it lives. The mat is 12 by 12 inches; the job is cut where it lies, and the head then rewinds.
class CutterRig {
public:
    explicit CutterRig(std::wstring_view brand_key, int32_t model_row = 0) : cutter(FindBrand(brand_key))
    {
        // The member below was set before this body runs, so it holds the state from before the
        // rig. A rig made while the clock stands leaves it standing when it goes.
        if (!clock_was_stopped_)
            StopClock();
        RegisterDeviceFactories();
        TextList models;
        cutter.FillModelList(models);
        cutter.SetCurrentModel(model_row);
        // A row beyond the list isn't selected by name; then the row number alone has been set.
        if (model_row < std::ssize(models))
            cutter.SelectModelByName(models[model_row]);
        // There is no such path, so no presets from the computer's disk get into a test.
        cutter.LoadPresets(CVX_FilePath(L"/nonexistent"), false);
        // The list gets a pointer to a member of the rig, which is why the destructor has to take
        // it out again.
        GetUsersCutters().Add(&cutter);
        GetUsersCutters().SetCurrent(&cutter);
        settings().laser_offset_x = settings().laser_offset_y = 0;
        project.SetCurrentPage(&project.AddPage(std::make_unique<CVX_VornPage>(project)));
        project.SetMatSize(12, 12);
        // Comes after the page and the mat size because the sheet is placed from the project as it
        // stands. A test that changes the mat later has to call this again: MakeRecord doesn't
        // renew the sheet.
        SetOrientation(MatOrientation::Vertical);
        device = cutter.CreateDevice();
        // There may be no driver for the cutter. The rig still serves for shapes and coordinates
        // then, but driver() and Cut() need a device.
        if (device)
            machine.Attach(*device);
    }
    ~CutterRig()
    {
        // The device goes first, while its cutter is still in the list and the clock still stands.
        device.reset();
        GetUsersCutters().Remove(&cutter);
        if (!clock_was_stopped_)
            StartClock();
    }

    CVX_VornCutterSettings& settings() { return cutter.GetSettings(); }
    CVX_VornCutterSettingsToolData& tool() { return *settings().GetCutTool(0); }
    CVX_VornRegMarks& marks() { return *cutter.GetRegMarks(); }
    CVX_VornPage& page() { return *project.GetCurrentPage(); }
    template<class Driver>
    Driver& driver()
    {
        // Throws std::bad_cast if the cutter got another kind of driver.
        return dynamic_cast<Driver&>(*device);
    }

    void SetOrientation(MatOrientation orientation) // as the cut controller does it
    {
        project.mat_orientation = orientation;
        record.sheet = PlaceSheet(project, cutter);
    }

    // The design, in inches
    CVX_VornObjectShape& AddShape()
    {
        auto shape = std::make_unique<CVX_VornObjectShape>();
        // Taken before the pointer is moved away; the shape itself stays where it is on the heap,
        // now owned by the page.
        CVX_VornObjectShape& added = *shape;
        page().Root().AddChild(std::move(shape));
        return added;
    }
    CVX_VornObjectShape& AddLines(const std::vector<Point>& inches, bool closed = false)
    {
        CVX_VornObjectShape& shape = AddShape();
        // At least one point is required. Inches become units of 96 to the inch here, and the
        // bounds are updated once the path is complete.
        shape.Path().MoveTo(inches[0] * 96);
        for (size_t i = 1; i < inches.size(); ++i)
            shape.Path().LineTo(inches[i] * 96);
        shape.Path().EndSubpath(closed ? Ending::Close : Ending::AsItIs);
        shape.UpdateBoundsFromPath();
        return shape;
    }
    CVX_VornObjectShape& AddCircle(Point center, double radius)
    {
        CVX_VornObjectShape& shape = AddShape();
        shape.Path().AddCircle(
            {(center.x - radius) * 96, (center.y - radius) * 96, (center.x + radius) * 96, (center.y + radius) * 96});
        shape.UpdateBoundsFromPath();
        return shape;
    }
    Point ToSteps(Point inches) const { return MapToMachine(inches * 96, cutter, record.sheet); }
    // The inverse of ToSteps, found by solving for the two axes, so a turned or mirrored machine
    // works too. With zero at (100, 0), an inch along x as (0, 1000) and along y as (1000, 0), the
    // steps (600, 250) give 0.25 and 0.5 inches.
    Point FromSteps(Point steps) const
    {
        const Point zero = ToSteps({}), along_x = ToSteps({1, 0}) - zero, along_y = ToSteps({0, 1}) - zero;
        return Point{Cross(steps - zero, along_y), Cross(along_x, steps - zero)} / Cross(along_x, along_y);
    }
    CVX_VornObjectShape& AddLinesInSteps(std::vector<Point> points, bool closed = false)
    {
        // Without the quarter step, 10 could come back as 9.9999 after the way to inches and back,
        // and be cut off to 9.
        for (Point& point : points)
            point = FromSteps(point + Point{0.25, 0.25}); // rounded or cut off, it is the same step
        return AddLines(points, closed);
    }

    // The page's first job
    JobRecord MakeRecord()
    {
        // Build collects from the page what is to be cut, and BuildJobs then makes jobs of it, so
        // shapes have to be added before. The record points into the rig and its job list, and
        // must not be used after either is gone or built anew. An empty page gives a null job.
        jobs.Build(page(), cutter, {.clip = false});
        jobs.BuildJobs(job_options, cutter);
        record.project = &project;
        record.job = jobs.jobs.empty() ? nullptr : jobs.jobs[0].get();
        record.list = &jobs;
        return record;
    }
    // Builds the jobs anew each time, so shapes added since the last cut are included.
    bool Cut() { return device->StartJob(MakeRecord(), &progress); }

    CVX_VornCutter cutter;
    CVX_VornProject project;
    CVX_VornCutJobList jobs;
    CVX_VornCutJobOptions job_options;
    JobRecord record; // what all jobs have in common
    RecordingMachine machine;
    RecordingProgress progress;
    std::unique_ptr<CVX_VornDevice> device;

private:
    static CVX_VornCutterList& GetUsersCutters()
    {
        CVX_VornCutterList::Create(CVX_VornCutterList::user_list);
        return *FindCutterList(CVX_VornCutterList::user_list);
    }

    const bool clock_was_stopped_ = IsClockStopped();
};
