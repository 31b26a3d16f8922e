// What a machine cuts or draws in one go, with one set of tool values.
#pragma once

#include "cutting/catalogue/tool_data.h"
#include "cutting/jobs/cut_object_set.h"
#include "document/objects/object_extras.h"
#include "document/style/pen.h"
#include "platform/system/rect.h"

class CVX_Image;
class CVX_VornCutJobList;
class CVX_VornCutter;

enum class JobFlag : uint32_t {
    Color = 1,          // it is the job of one color
    Material = 2,       // its objects are cut with their own presets
    Continues = 8,      // it is sent together with the next job, when that has the flag too; BuildJobs gives it to none
    BothHolders = 0x10, // its objects are for both holders
};

class CVX_VornCutJob {
public:
    explicit CVX_VornCutJob(HolderKind kind = HolderKind::Blade) : tool_kind(kind) {}
    CVX_VornCutJob(const CVX_VornCutJob&) = delete; // see Clone
    CVX_VornCutJob& operator=(const CVX_VornCutJob&) = delete;

    std::unique_ptr<CVX_VornCutJob> Clone() const; // in no list, without tool data and extra objects
    void CopyFrom(const CVX_VornCutJob& other);    // how it is cut and what it is called; not objects, pen or tile
    void SetPen(const CVX_VornPen* new_pen);

    // What is cut: for the job of a tile, the part of each object that lies in it
    CVX_VornObject* GetCutObject(CVX_VornObject& object, OutputFlags wanted = 0) const;
    void SetCutObject(CVX_VornObject& object, ObjectPtr part); // the object keeps it until any set prepares it again
    void CollectCutObjects(ObjectLinks& out, OutputFlags wanted = 0) const; // not the extra objects
    bool HasCutObjects() const;
    void KeepSelectedOnly();
    bool GetBounds(Bounds& out) const; // of the whole objects, in internal units; false without any
    // Of all that is cut from the job's piece of material, where it is cut. Each tile has a piece of its own. So has
    // each color that is cut by itself, but as long as all is cut where it lies, their pieces must fit onto each other.
    Bounds GetBoundsOnMaterial() const;
    // About whose center it is mirrored. In place that is the whole design, so that what is cut in another run fits.
    Bounds GetMirroredArea() const;

    // Among the jobs of its list. Only those with JobFlag::Color have a color to share.
    bool SharesColorWith(const CVX_VornCutJob& other) const { return color_group == other.color_group; }
    bool ContinuesInNextJob() const;
    int CountJoinedJobs() const;       // that follow it in the same run
    bool IsFollowedOnMaterial() const; // another run cuts or draws on the same piece of material

    // The own preset of its holder for one that an object carries. A pen takes only those to draw with.
    CVX_VornCutMaterialPreset* FindPreset(CVX_VornCutter& cutter, const CVX_VornCutMaterialPreset* preset) const;
    void DrawSwatch(CVX_Image& image) const; // 24 or 32 bits; it keeps its size

    ObjectLinks objects;                  // prepared ones
    std::vector<ObjectPtr> extra_objects; // cut as they are; BuildJobs adds none

    Flags<JobFlag> flags;
    HolderKind tool_kind;                        // with JobFlag::BothHolders that of the first holder
    int32_t holder = 0;                          // BuildJobs leaves it at the first: the tools know their own
    CVX_VornCutterSettingsToolData tool_data[2]; // for the objects of the first and of the second holder
    std::optional<CVX_VornPen> pen;              // that the user is asked for, whichever holder takes it
    std::optional<CVX_VornCutMaterialPreset> material_preset; // BuildJobs sets none: the tools have theirs
    std::wstring name;                                        // of its color, material and tile; else empty

    // With JobFlag::Color
    CVX_VornColor color;
    int32_t color_group = 0; // of the list, by its place: gradients and patterns have no color of their own
    bool swatch_from_stroke = false;

    // The job of one tile; else all 0
    bool tiled = false;
    CVX_Rect tile;    // with its overlaps, in internal units
    Point tile_shift; // from the page to the mat; its parts are moved already

    CVX_VornCutJobList* list = nullptr; // AddJob sets it

private:
    bool LiesOnSheetOf(const CVX_VornCutJob& other) const;

    CutJobKey key_;
};

using CutJobs = std::vector<std::unique_ptr<CVX_VornCutJob>>;

void RemoveEmptyJobs(CutJobs& jobs);

// The cutter's own preset, with its values, for one that an object carries; null when it has none like it.
CVX_VornCutMaterialPreset* FindCutterPreset(CVX_VornCutter& cutter, const CVX_VornCutMaterialPreset* preset);
