// The records that an object makes when it gets what most objects don't have.
#pragma once

#include "document/effects/effect_settings.h"
#include "document/objects/object.h"
#include "foundation/file_path.h"

#include <atomic>
#include <map>
#include <optional>

// A cut job, as far as objects know it.
struct CutJobKey {
    const CutJobKey* source = nullptr; // objects prepared for that job serve too
    uint64_t number = ++last_number;   // unlike its address, never that of a job that is gone

    inline static std::atomic<uint64_t> last_number = 0;
};

// What is cut in the object's place; GetCutObjectForJob chooses. Whoever prepares the cut owns what the links lead to.
// A source has a weld result and a clipped copy only while CVX_VornCutObjectSet prepares it; jobs find the others.
struct CutStandIns {
    CVX_VornObject* weld_result = nullptr;     // the first object of a cluster that was welded has it
    CVX_VornObject* weld_substitute = nullptr; // the object itself, when it has nothing to be welded with
    CVX_VornObject* clipped_copy = nullptr;    // what lies within the cut area
    std::map<uint64_t, ObjectPtr> tile_parts;  // by the number of the job
};

struct ObjectExtras {
    ObjectExtras();
    ~ObjectExtras();

    CVX_WideBuffer library;
    CVX_FilePath source_file;
    double miter_limit = DefaultMiterLimit;
    std::unique_ptr<CVX_VornPen> pen;
    std::unique_ptr<CVX_VornGradient> gradient;
    std::unique_ptr<CVX_VornObjectPattern> pattern;
    CVX_VornLineStyle* dash_style = nullptr;
    std::unique_ptr<CVX_VornCutMaterialPreset> cut_preset;
    std::unique_ptr<CVX_VornCutterSettingsToolData> tool_data;
    std::unique_ptr<CVX_GraphicsContext> thumbnail;
    std::unique_ptr<CVX_VornObjectPath> guide_path; // of a shape that a text runs along
    CVX_VornObjectPath* text_guide = nullptr;       // of that text
    CVX_VornObject* source_object = nullptr;        // what a generated object was made from
    CutStandIns stand_ins;
};

// How an object was before an interactive transform
struct SavedPlacement {
    CVX_Matrix3x3 matrix;
    double stroke_width = 1;
};

struct ObjectEffects {
    ObjectEffects();
    ~ObjectEffects();
    ObjectEffects& operator=(ObjectEffects&&);

    ObjectStyle style = ObjectStyle::Normal;
    ShadowType shadow_type = ShadowType::Rounded;
    double shadow_miter = 1;
    std::optional<CVX_RhinestoneSettings> rhinestone_settings;
    std::optional<CVX_LatticeSettings> lattice_settings;
    std::optional<CVX_LineFillSettings> line_fill_settings;
    std::optional<double> pierce_spacing;

    ObjectPtr shadow;
    bool shadow_due = false; // the style asks for one, which is made when somebody looks
    std::unique_ptr<CVX_VornObjectDash> dash;
    std::unique_ptr<CVX_VornObjectRhinestone> rhinestones;
    ObjectPtr lattice;
    CVX_Matrix3x3 lattice_matrix; // how and where the object was shown when the lattice was made
    Point lattice_corner;
    ObjectPtr line_fill;
    std::unique_ptr<CVX_VornObjectPierce> pierce;
};
