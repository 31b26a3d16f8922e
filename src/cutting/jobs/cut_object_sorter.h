// The order in which the contours of a job reach the machine. Start points and directions stay as they are.
#pragma once

#include "document/objects/object.h"
#include "foundation/flags.h"

#include <array>
#include <deque>

class CVX_VornCommandBuilderBase;
class CVX_VornCutJob;
class CVX_VornCutter;
class CVX_VornProject;
struct CVX_VornCutOrderSettings;
struct SheetPlacement;

// The first four sweep over the mat as it is shown, from each start point to the nearest one.
enum class SortMode : int32_t { Down = 0, Up = 1, Right = 2, Left = 3, BackToFront = 4, FrontToBack = 5 };

enum class SortFlag : uint32_t {
    InnerFirst = 1,
    KeepCompound = 2,     // the contours of an object stay together
    SeparateScore = 8,    // scored and creased contours come before the cut ones
    EngraveImages = 0x10, // else pictures are left out
    SeparateDraw = 0x20,  // drawn contours come first of all
    Bands = 0x40,         // the sweep finishes one band across the mat before it goes on
    FromFarthest = 0x80,
};
using SortFlags = Flags<SortFlag>;

enum class CutAction : int32_t { Cut, Draw, Score, Engrave, FlexCutSumma, FlexCutGcc, Creasing };

// A contour, a picture to engrave, or a compound, which only holds others.
struct CVX_VornCutObjectSorterEntry {
    bool IsCompound() const { return !subpath && action != CutAction::Engrave; }

    CVX_VornObject* object = nullptr;
    const CVX_VornSubpath* subpath = nullptr;
    std::vector<CVX_VornCutObjectSorterEntry*> children; // what lies inside; it is cut first
    CutAction action = CutAction::Cut;
    const CVX_VornCutterSettingsToolData* tool_data = nullptr;
    const CVX_VornCutMaterialPreset* material_preset = nullptr; // the cutter's
    int32_t holder = 0;
    int32_t order = 0; // of the object on its page
    Bounds bounds;
    Point start;        // of the contour
    bool inner = false; // it lies inside another contour
};

// For one job. Its objects come first, by AddJob or by hand; Sort then puts their contours in order. Entries refer to
// both, which must stay as they are.
class CVX_VornCutObjectSorter {
public:
    using Entry = CVX_VornCutObjectSorterEntry;

    CVX_VornCutObjectSorter(const CVX_VornProject& project, CVX_VornCutter& cutter);
    CVX_VornCutObjectSorter(const CVX_VornCutObjectSorter&) = delete;
    CVX_VornCutObjectSorter& operator=(const CVX_VornCutObjectSorter&) = delete;

    void AddJob(const CVX_VornCutJob& job); // its cut objects with their tool data, and its extra objects

    // Adds flags, and takes the options' roller threshold
    void ComputeSortMode(const CVX_VornCutOrderSettings& options, SortMode& mode, SortFlags& flags);
    void Sort(SortMode mode, SortFlags flags);                               // anew each time
    void Sort(const CVX_VornCutOrderSettings& options, SortFlags flags = 0); // both, with the options' presets

    std::vector<const Entry*> GetCutOrder() const; // contours and pictures, as they are emitted
    void EmitCommands(const SheetPlacement& sheet, CVX_VornCommandBuilderBase& builder) const;

    ObjectLinks objects;
    double roller_threshold = 3; // the width of a band, in inches; 0 for none
    bool use_material_presets = false;

private:
    enum List { DrawList, ScoreList, CreaseList, MainList, FlexCutList, ListCount }; // in cutting order
    using Entries = std::vector<Entry*>;

    void AddObject(CVX_VornObject& object, const CVX_VornCutterSettingsToolData* tool_data);
    List GetList(CutAction action) const;
    void OrderList(Entries& list) const;

    const CVX_VornProject& project_;
    CVX_VornCutter& cutter_;
    const CVX_VornCutJob* job_ = nullptr; // whose objects they are
    SortMode mode_ = SortMode::Down;
    SortFlags flags_;
    std::deque<Entry> entries_;
    std::array<Entries, ListCount> lists_;
};

// All that a driver does for one job: sorts it by the project's options and emits it.
void EmitJob(const CVX_VornCutJob& job, const CVX_VornProject& project, CVX_VornCutter& cutter,
             const SheetPlacement& sheet, CVX_VornCommandBuilderBase& builder, SortFlags flags = 0);
