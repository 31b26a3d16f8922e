// One sheet of a project: the tree of its objects, what is selected, its guide lines, tiles and registration marks.
#pragma once

#include "document/objects/group.h"
#include "document/project/guideline.h"
#include "document/project/selection.h"
#include "document/project/snap_edges.h"
#include "document/project/tile_settings.h"

class CVX_UndoRecorder;
class CVX_VornFontLibrary;
class CVX_VornObjectGroupPath;
class CVX_VornProject;

enum class RegMarkMode : int32_t { None = 0, Margins = 1, Corners = 2 };

// Flags of DeleteEmptyContainers
enum class EmptyContainerFlag : uint32_t {
    EmptyGroups = 1,
    EmptyFolders = 2,
    EmptyTexts = 4,
};
using enum EmptyContainerFlag;
using EmptyContainerFlags = Flags<EmptyContainerFlag>;

// Where an object lay when it was printed, from the corner of the registration marks, in inches. The middle of its
// outline tells whether it was mirrored in its place.
struct PrintedObject {
    int32_t id;
    Point corner, middle;
    friend bool operator==(const PrintedObject&, const PrintedObject&) = default;
};

inline bool DefaultGuidelinesShown = false; // the preferences set it

// Points and sizes are in user units, tolerances in internal units. Edits without a recorder can't be undone.
class CVX_VornPage {
public:
    explicit CVX_VornPage(CVX_VornProject& project); // takes the next id, name and color, but no place in the project
    ~CVX_VornPage();
    CVX_VornPage(const CVX_VornPage&) = delete;
    CVX_VornPage& operator=(const CVX_VornPage&) = delete;

    CVX_VornProject& GetProject() const { return project_; }
    int32_t GetId() const { return id_; }
    void SetId(int32_t id) { id_ = id; }
    const CVX_WideBuffer& GetName() const { return name_; }
    void SetName(const CVX_WideBuffer& name);
    const CVX_VornColor& GetColor() const { return color_; }
    void SetColor(const CVX_VornColor& color);

    // The objects. The children of the root are the layers.
    CVX_VornObjectRoot& Root() const { return *root_; }
    void ResetRoot(); // without objects, under a default name
    void NumberObjects();
    bool CopyLayersFrom(const CVX_VornPage& other);

    // Adding. An object becomes the layer in front of all others, a glyph goes into the text that is being edited.
    // Takes the object only when it succeeds.
    bool AddObject(ObjectPtr&& object, bool with_next_color, CVX_UndoRecorder* undo);
    bool DuplicateObject(CVX_VornObject* object, CVX_UndoRecorder* undo); // without one, what is selected
    bool GroupSelection();

    // Deleting. Containers that are left without children go too, and a path together with its text.
    bool DeleteObject(CVX_VornObject* object, CVX_VornFontLibrary* fonts, CVX_UndoRecorder* undo);
    void DeleteSelected(CVX_VornFontLibrary* fonts, CVX_UndoRecorder* undo);
    int DeleteEmptyContainers(CVX_VornObject& object, EmptyContainerFlags flags, CVX_UndoRecorder* undo);

    // Moving what is selected into a container, behind the anchor in its list of children, or first
    bool MoveObjects(CVX_VornObject* target, const CVX_VornObject* anchor);

    // The eraser's stroke cuts what it touches, or joins it. Both return how many objects changed.
    int EraseWithOutline(CVX_VornObject& outline, bool keep_closed, CVX_UndoRecorder* undo);
    int UniteWithOutline(ObjectPtr&& outline); // takes the outline only when it was united

    // Finding and selecting. Hidden and locked objects don't count.
    CVX_VornObject* HitTest(double x, double y, double tolerance_x, double tolerance_y) const;
    void SelectAll(bool select);
    int SelectAlongLine(double x0, double y0, double x1, double y1); // drops what the line misses, if any is selected
    int SelectObjectsInRect(double x, double y, double width, double height);
    CVX_VornObject* SelectNextObject(int direction); // backwards below 1; none, and no change, at the end

    // Under the design, never selected, cut or printed
    enum Background { Canvas = 0, ScannedSheet = 2 };                      // 1 is free
    CVX_VornObject* GetCanvas() const { return background[Canvas].get(); } // the mat template
    void SetCanvas(ObjectPtr canvas);
    void ShowCanvas(bool show);
    bool IsCanvasShown() const { return canvas_shown_; }
    ObjectPtr background[3]; // by Background; drawn from the last to the first

    CVX_VornSelection selection{this};
    CVX_VornGuidelineList guidelines;
    CVX_VornSnapEdges snap_edges{guidelines};
    bool guidelines_shown = DefaultGuidelinesShown;
    bool caret_active = false; // the canvas sets it while the caret of a text blinks

    CVX_VornTileSettings tiling;
    RegMarkMode regmark_mode = RegMarkMode::None;
    Bounds regmark_margins;      // four distances, in inches
    int32_t regmark_drawing = 0; // the id of the drawing that brought them, while the project is open
    struct {
        Point top_left, top_right, bottom_left, bottom_right; // in inches
    } regmark_corners;
    std::optional<Bounds> printed_marks;        // whose corners they took when they were printed last, in inches
    std::vector<PrintedObject> printed_objects; // together with them

private:
    bool AddGlyph(ObjectPtr&& glyph, bool with_next_color, CVX_UndoRecorder* undo);
    void TakeNextColor(CVX_VornObject& object);
    void ReplaceByPath(CVX_VornObjectGroupPath& group, CVX_UndoRecorder* undo);

    CVX_VornProject& project_;
    int32_t id_;
    CVX_WideBuffer name_;
    CVX_VornColor color_;
    std::unique_ptr<CVX_VornObjectRoot> root_;
    bool canvas_shown_ = true;
    size_t layer_color_index_ = 0;
};
