// An open document: its pages, the mat that they lie on, and what belongs to the work on them.
#pragma once

#include "document/project/page.h"
#include "document/project/project_info.h"
#include "document/project/tool_state.h"
#include "foundation/hook.h"
#include "foundation/settings/mat_sizes.h"

class CVX_VornCutter;
class CVX_VornDataList;
class CVX_VornProject;
class CVX_VornRegMarks;

enum class CutOrder : int32_t { ClosestToOrigin = 0, FarthestFromOrigin = 1, BackToFront = 2, FrontToBack = 3 };

struct CVX_VornCutOrderSettings {
    CutOrder order = CutOrder::ClosestToOrigin;
    double roller_threshold = 3; // in inches
    bool keep_compound_paths = false;
    bool inner_paths_first = true;
    bool minimize_roller_movement = true;
    bool use_material_presets = false;
};

// What is ticked in the cut window, which asks no other project to be cut alike
struct CutTicks {
    bool selection_only = false; // counts while something is selected
    bool mirror_horizontally = false, mirror_vertically = false;
    bool tiles = false;
};

// The undo history of a project. The undo layer makes it.
class CVX_ProjectHistory {
public:
    virtual ~CVX_ProjectHistory() = default;

    virtual const CVX_FilePath& GetUndoFolder() const = 0;
    virtual void SetMaximumDepth(int actions) = 0;
};
inline Hook<std::unique_ptr<CVX_ProjectHistory>(CVX_VornProject& project)> MakeProjectHistory{"MakeProjectHistory"};

// In thousandths of an inch. Editions lower the largest mat at the start.
inline constexpr int32_t NewMatSide = 12'000, MinimumMatSide = 1'000;
inline int32_t MaximumMatWidth = 1'200'000, MaximumMatHeight = 1'200'000;

// Mat and material are measured in thousandths of an inch, in the frame of the mat as it lies in the machine. With the
// vertical orientation it is shown turned: mat_hu is its width then.
class CVX_VornProject {
public:
    CVX_VornProject(); // without pages
    ~CVX_VornProject();
    CVX_VornProject(const CVX_VornProject&) = delete;
    CVX_VornProject& operator=(const CVX_VornProject&) = delete;

    uint32_t GetId() const { return id_; } // unique among the projects of this run

    // Starting over
    void ResetToNew();
    void ResetForLoad(); // keeps the mat

    // The document
    const CVX_FilePath& GetPath() const { return path_; }
    bool SetPath(const CVX_FilePath& file, const FileStamp& stamp);    // and the title, to its name
    bool IsIn(const CVX_FilePath& file, const FileStamp& stamp) const; // by this or another of its names
    bool WasFileChanged(const FileStamp& now) const;                   // by somebody else, since SetPath
    void SetUntitled();
    CVX_WideBuffer title;
    CVX_VornProjectInfo info;
    CVX_WideBuffer application;        // that sends it to be printed or cut; nothing sets it
    CVX_WideBuffer import_page_suffix; // readers add it to the names of imported pages
    void SetAutosaveName(const CVX_FilePath& folder);
    CVX_ProjectHistory* GetUndoManager() const { return history_.get(); } // none without an undo layer

    // Pages
    const std::vector<std::unique_ptr<CVX_VornPage>>& Pages() const { return pages_; }
    CVX_VornPage* GetCurrentPage() const { return current_page_; }
    void SetCurrentPage(CVX_VornPage* page) { current_page_ = page; }
    int GetCurrentPageIndex() const; // 0 without one
    CVX_VornPage* FindPageById(int32_t id) const;
    CVX_VornPage& AddPage(std::unique_ptr<CVX_VornPage> page);
    CVX_VornPage& InsertPage(std::unique_ptr<CVX_VornPage> page, int index);
    bool ReplacePage(std::unique_ptr<CVX_VornPage>&& page, int32_t id); // takes it only when there is such a page
    std::unique_ptr<CVX_VornPage> DetachPage(int index);                // the page before it becomes the current one
    bool DeletePageAt(int index);
    bool DeletePage(CVX_VornPage* page,
                    CVX_UndoRecorder* undo); // with a recorder, a new one takes the last one's place
    void DeletePages();
    bool MovePage(int from, int to); // in front of the page at `to`
    CVX_WideBuffer GetDefaultPageName() const;

    // The mat. Sizes in inches become thousandths; too small and too large ones are refused.
    bool SetMatSize(double width, double height);
    bool SetMatSizeRaw(int32_t width, int32_t height);
    void SetMatOrientation(MatOrientation orientation, bool turn_content);
    void UpdateCutArea();                                            // when the cutter changed
    void GetDisplayedMatSize(double& width, double& height) const;   // in inches
    void GetMaterialSizeInches(double& width, double& height) const; // as it is shown
    Bounds GetDisplayedCutArea() const;
    double GetMatWidth() const { return mat_wu / 1000.0; } // in inches, as it lies in the machine
    double GetMatHeight() const { return mat_hu / 1000.0; }

    // Everything on the pages
    void CollectFonts(CVX_VornFontLibrary& fonts);
    void RelinkFonts(const CVX_FontSubstitutes& substitutes);
    void ApplyMaterialPresetChange(const CVX_VornCutMaterialPreset& old_preset,
                                   const CVX_VornCutMaterialPreset& preset);

    int32_t mat_wu = NewMatSide, mat_hu = NewMatSide;
    int32_t material_xu = 0, material_yu = 0;
    int32_t material_wu = NewMatSide, material_hu = NewMatSide;
    MatOrientation mat_orientation = MatOrientation::Vertical;
    MatUnits mat_units = MatUnits::Inches;
    int32_t legacy_mat_size = 1; // of old documents: 12 x 6, 12 x 12 or 24 x 12 inches
    Bounds cut_area;             // what the cutter reaches, in inches, in the frame of the mat

    CVX_VornCutOrderSettings cut_order;
    CutTicks cut_ticks; // as long as it is open

    // The canvas
    CVX_VornToolData tool_state;
    double mat_zoom = 1;
    Point view_point;           // where it is scrolled to
    Point text_insertion_point; // where the next text starts, and the caret
    Point text_origin;          // where a text tool was clicked last
    uint32_t input_flags = 0;   // of the last touch; nothing reads them

    // What new pages take
    int32_t next_page_id = 1;
    int32_t page_name_number = 1;
    int32_t page_color_index = 0;

private:
    int IndexOfPage(const CVX_VornPage* page) const; // -1 when it is none
    void ForgetPages();
    void DeleteAutosaveFile();

    const uint32_t id_;
    std::vector<std::unique_ptr<CVX_VornPage>> pages_;
    CVX_VornPage* current_page_ = nullptr;
    CVX_FilePath path_, autosave_path_;
    FileStamp stamp_; // of path_
    std::unique_ptr<CVX_ProjectHistory> history_;
};

// The machine that is being designed for: the current one of the user's cutters. None when there are no cutters, and no
// marks when the model has none.
CVX_VornCutter* GetCurrentCutter();
CVX_VornRegMarks* GetCurrentRegMarks();
