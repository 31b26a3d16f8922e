// The jobs of one cut, and the objects and groups that they are formed from. A cut goes through
//
//     Build, the user's choices among the groups, BuildJobs, SplitJobsIntoTiles, RemoveEmptyJobs, Compute
//
// The page must stay as it is from Build until the jobs are cut; Clear and Build are safe whatever became of it.
#pragma once

#include "cutting/catalogue/cut_choices.h"
#include "cutting/jobs/color_groups.h"
#include "cutting/jobs/cut_job.h"
#include "cutting/jobs/material_groups.h"

class CVX_VornProject;
struct CVX_VornTileSettings;

enum class JobSplit : int32_t { Single = 0, Separate = 1 }; // all in one job, or a job for each

struct CVX_VornCutJobOptions {
    JobSplit color_mode = JobSplit::Single;
    JobSplit material_mode = JobSplit::Single;
    bool by_material = false;
};

class CVX_VornCutJobList {
public:
    CVX_VornCutJobList() { Clear(); }
    CVX_VornCutJobList(const CVX_VornCutJobList&) = delete;
    CVX_VornCutJobList& operator=(const CVX_VornCutJobList&) = delete;

    // Prepares the objects of the page and groups them. Jobs of an earlier cut are deleted.
    void Build(CVX_VornPage& page, CVX_VornCutter& for_cutter, const CVX_VornCutPrepareOptions& options);
    // Returns how many jobs there are; 0, with the jobs as they were, when no color is enabled. Objects that are drawn
    // and have no pen may be given one.
    int BuildJobs(const CVX_VornCutJobOptions& options, CVX_VornCutter& for_cutter);
    void KeepSelectedOnly(); // as BuildJobs does when the choices say so
    // No change when no active tile meets a job. A tile that reaches beyond the mat is moved to its left or top edge.
    void SplitJobsIntoTiles(const CVX_VornTileSettings& tiling);
    void RemoveEmptyJobs() { ::RemoveEmptyJobs(jobs); }
    void ClearJobs() { jobs.clear(); }
    void Clear(); // the choices stay

    CVX_VornCutJob& AddJob(std::unique_ptr<CVX_VornCutJob> job);
    CVX_VornCutJob* GetNextJob(const CVX_VornCutJob& job) const; // null at the end
    bool HasCutObjects() const;                                  // selected ones, when only those are cut
    const CVX_VornCutPrepareOptions& GetOptions() const { return options_; }
    bool IsClipped() const { return options_.clip; } // to the mat
    bool LiesOnMat() const;                          // whether each tile does, or what is cut of it
    // Where it lies on the mat; else each piece of material starts at the origin.
    bool IsCutInPlace() const { return choices.place == CutMode::Wysiwyg; }
    // By the tool in that holder. A blade doesn't draw and a pen doesn't cut, unless the user says so. A blade that
    // prompts leaves what is drawn to pens, which have jobs of their own.
    bool IsTakenBy(int32_t holder, const CVX_VornObject& object) const;
    int Compute() const; // how many runs there are; the jobs of one color count as one, but for tiles
    bool GetJobsBounds(Bounds& out) const;
    // Of all that can be cut, also in another run. Empty when the jobs weren't made by Build.
    Bounds GetDesignBounds() const;
    Bounds GetChosenBounds() const; // the same of the colors and objects that the user has chosen

    std::unique_ptr<CVX_VornCutterSettingsToolData> MakeToolDataForObject(const CVX_VornObject& object,
                                                                          const CVX_VornCutMaterialPreset* preset,
                                                                          const CVX_VornCutJob& job) const;

    std::shared_ptr<CVX_VornCutObjectSet> object_set; // groups and jobs point into it; a preview may keep an old one
    CUT_COLOR_GROUPS color_groups;
    CUT_MATERIAL_PRESET_GROUPS material_groups;
    CutJobs jobs;                     // in cutting order
    CVX_VornCutter* cutter = nullptr; // that they are for
    CutChoices choices;               // set before BuildJobs
    struct Copies {                   // in inches
        bool enabled = false;
        int32_t across = 1, down = 1;
        double column_spacing = 0.1, row_spacing = 0.1;
    } copies;

private:
    Bounds mat_; // what can be cut of it, in internal units
    CVX_VornCutPrepareOptions options_;
};

bool ReachesBeyondMat(const CVX_VornPage& page, bool selected_only); // what of it can be cut
