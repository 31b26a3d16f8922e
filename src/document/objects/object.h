// What a design consists of: shapes, groups, texts, pictures, the layers of a page, and what they generate.
#pragma once

#include "document/objects/object_types.h"
#include "foundation/color.h"
#include "foundation/wide_buffer.h"
#include "geometry/matrix.h"
#include "geometry/path_list.h"
#include "geometry/units.h"

#include <atomic>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class CVX_BitReader;
class CVX_BitStream;
class CVX_FilePath;
class CVX_GraphicsContext;
class CVX_VornCutMaterialPreset;
class CVX_VornCutterSettingsToolData;
class CVX_VornFontLibrary;
class CVX_VornGradient;
class CVX_VornLineStyle;
class CVX_VornObject;
class CVX_VornObjectDash;
class CVX_VornObjectPath;
class CVX_VornObjectPattern;
class CVX_VornObjectPierce;
class CVX_VornObjectRhinestone;
class CVX_VornPage;
class CVX_VornPatternFill;
class CVX_VornPen;
class CVX_VornSelection;
struct CVX_FontSubstitutes;
struct CVX_LatticeSettings;
struct CVX_LineFillSettings;
struct CVX_Rect;
struct CVX_RhinestoneSettings;
struct CutJobKey;
struct CutStandIns;
struct ObjectEffects;
struct ObjectExtras;
struct SavedPlacement;

using ObjectPtr = std::unique_ptr<CVX_VornObject>;
using ObjectLinks = std::vector<CVX_VornObject*>;

// Most setters add to it when they change something. A command sets it to 0, edits, and commits its undo step when it
// isn't 0 afterwards. Each thread has its own: what a worker builds is no edit of the user's.
inline constinit thread_local uint32_t ObjectChangeCounter = 0;

// What new objects start with; the preferences set them.
inline double DefaultShadowSize = 0.05;
inline bool DefaultKeepAspectRatio = false;

// Whoever remembers objects beyond a call derives from this, so that no link outlives its object. It hears of what is
// deleted on the thread that made it; once a worker has ended, of what is deleted on the main thread.
class CVX_ObjectObserver {
public:
    virtual void OnObjectDeleted(const CVX_VornObject& object) = 0; // only its address is still of use

protected:
    CVX_ObjectObserver();
    virtual ~CVX_ObjectObserver();
    CVX_ObjectObserver(const CVX_ObjectObserver&) : CVX_ObjectObserver() {}
    CVX_ObjectObserver& operator=(const CVX_ObjectObserver&) { return *this; }
};

// The root of the family. Containers (groups, folders, texts, the root of a page) keep no style of their own: getters
// answer for the children, setters reach them all. Positions and sizes that callers give or get are in user units,
// bounds and points in internal units.
class CVX_VornObject : public CVX_VornPathOwner {
public:
    CVX_VornObject(); // a plain object; each class sets its own type
    virtual ~CVX_VornObject();
    CVX_VornObject(const CVX_VornObject&) = delete; // see Clone
    CVX_VornObject& operator=(const CVX_VornObject&) = delete;

    // Kinds
    CVX_VornObjectType GetType() const { return type_; }
    bool IsContainer() const;             // its children make up what is seen of it
    bool IsGroupLike() const;             // containers and the three kinds without a class
    bool HasChildGeometry() const;        // groups and folders, whose own path doesn't count
    int32_t GetId() const { return id_; } // unique in a project
    void SetId(int32_t id);               // a stored one; new objects get higher ones from then on
    void RenewId();

    // The tree. Children are owned, back to front. Insertion takes the child only when it succeeds: not for no object,
    // nor for the receiver itself or something that it lies in. The child is then seen through the receiver's matrix.
    const std::vector<ObjectPtr>& Children() const { return children_; }
    CVX_VornObject* GetParent() const { return parent_; }
    bool AddChild(ObjectPtr&& child);
    virtual bool InsertChild(ObjectPtr&& child, int index);
    bool RemoveChild(const CVX_VornObject* child, int* out_index = nullptr);      // and deletes it
    ObjectPtr DetachChild(const CVX_VornObject* child, int* out_index = nullptr); // it keeps its look on the page
    ObjectPtr DetachFromParent();
    ObjectPtr ReplaceChild(const CVX_VornObject* old_child, ObjectPtr&& new_child); // the old one; none when it fails
    void RemoveAllChildren();
    void RemoveChildren(const std::function<bool(const CVX_VornObject& child)>& which);
    std::vector<ObjectPtr> DetachAllChildren();
    ObjectPtr TakeChild(const CVX_VornObject* child);            // with the matrix that it has, to be put back later
    bool PutBackChild(ObjectPtr&& child, int index = INT32_MAX); // as InsertChild, but it keeps its layer color
    int IndexOfChild(const CVX_VornObject* child) const;         // -1 when it is none
    CVX_VornObject* GetChild(int index) const;
    CVX_VornObject* FindChildById(int32_t wanted, int* out_index = nullptr) const; // direct children only
    bool ContainsObjectBelow(const CVX_VornObject* object) const;
    int GetLayerDepth() const; // 0 for a layer
    int CountObjects() const;  // what a folder stands for

    // Stacking order
    using ChildPlace = std::pair<const CVX_VornObject*, int>;
    void PlaceChildren(std::vector<ChildPlace> places); // at these indices; the others keep their order

    // Page and layer
    CVX_VornPage* GetPage() const { return page_; }
    void SetPage(CVX_VornPage* page); // everything below too
    const CVX_VornColor& GetLayerColor() const;
    void SetLayerColor(const CVX_VornColor& color); // stops below folders
    int32_t order = 0;                              // of drawing; CVX_VornPage::NumberObjects sets it

    // Changes
    void MarkModified();
    uint64_t GetLook() const; // no other object's, and another one after each change of how this one is drawn
    void Reset();             // path, effects, presets, matrix
    void ClearPath();

    // Copies
    ObjectPtr Clone(CloneFlags flags = CloneGeometry, CopyFlags copy_flags = CopyEverything) const;
    virtual ObjectPtr NewSameKind() const;
    void CopyProperties(CVX_VornObject& target, CopyFlags flags) const;
    virtual ObjectPtr CopyAsShape(bool as_canvas) const;
    void CopyStyleTo(CVX_VornObject& target) const;
    void CopyToolSettingsTo(CVX_VornObject& target) const;

    // Names and files
    CVX_WideBuffer name;
    const CVX_WideBuffer& GetLibrary() const; // where the object came from
    void SetLibrary(const wchar_t* library);
    const CVX_FilePath& GetSourceFile() const;
    void SetSourceFile(const CVX_FilePath& file);

    // Fill
    Agreement GetFillType(FillType& out) const;
    void SetFillType(FillType type);
    Agreement GetFillColor(CVX_VornColor& out) const;
    void SetFillColor(const CVX_VornColor& color);
    Agreement GetFillOpacity(double& out) const;
    bool SetFillOpacity(double opacity);
    Agreement GetGradient(const CVX_VornGradient*& out) const;
    bool SetGradient(const CVX_VornGradient* gradient, const Bounds* fit_to = nullptr);
    void SetGradientGeometry(double x0, double y0, double x1, double y1);
    CVX_VornGradient* EditGradient(); // the object's own, or none
    Agreement GetPatternFill(const CVX_VornPatternFill*& out) const;
    bool SetPatternFill(const CVX_VornPatternFill* fill); // false when its picture can't be found
    CVX_VornObjectPattern* GetPatternObject() const;
    Agreement GetFillRule(FillRule& out) const;
    void SetFillRule(FillRule rule);
    Agreement GetBlendMode(BlendMode& out) const;
    void SetBlendMode(BlendMode mode);

    // Stroke
    Agreement GetStrokeType(StrokeType& out) const;
    void SetStrokeType(StrokeType type);
    Agreement GetStrokeColor(CVX_VornColor& out) const;
    void SetStrokeColor(const CVX_VornColor& color);
    Agreement GetStrokeOpacity(double& out) const;
    bool SetStrokeOpacity(double opacity);
    Agreement GetPen(const CVX_VornPen*& out) const;
    void SetPen(const CVX_VornPen* pen);
    Agreement GetStrokeWidth(double& out) const;
    bool SetStrokeWidth(double width);
    void ScaleStrokeWidth(double factor);
    Agreement GetStrokeCap(StrokeCap& out) const;
    void SetStrokeCap(StrokeCap cap);
    Agreement GetStrokeJoin(StrokeJoin& out) const;
    void SetStrokeJoin(StrokeJoin join);
    Agreement GetMiterLimit(double& out) const;
    bool SetMiterLimit(double limit);
    CVX_VornLineStyle* GetDashStyle() const; // belongs to the list of line styles
    void SetDashStyle(CVX_VornLineStyle* style, bool build);

    // Cutting: what a job does with the object, and with which settings
    Agreement GetCutDrawType(CutDrawType& out) const;
    void SetCutDrawType(CutDrawType type);
    void SetCutIfDraw();
    void SetDrawIfNotDraw();
    Agreement GetTool(int32_t& out) const;
    void SetTool(int32_t holder);
    Agreement IsWeld(bool& out) const;
    void SetWeld(bool weld);
    Agreement GetCutMaterialPreset(CVX_VornCutMaterialPreset& out) const; // an empty name without one
    const CVX_VornCutMaterialPreset* PeekCutMaterialPreset() const;
    bool SetCutMaterialPreset(const CVX_VornCutMaterialPreset* preset);
    void UpdateCutMaterialPreset(const CVX_VornCutMaterialPreset& old_preset, const CVX_VornCutMaterialPreset& preset);
    CVX_VornCutterSettingsToolData* GetToolData() const;
    void SetToolData(std::unique_ptr<CVX_VornCutterSettingsToolData> data);
    void ClearToolData();

    // States
    bool IsSelected() const;
    void SetSelected(bool selected, bool recurse);
    bool IsVisible() const { return visible_; }
    void SetVisible(bool visible);
    void ToggleVisible();
    bool IsLocked() const { return locked_; }
    void SetLocked(bool locked);
    void ToggleLocked();
    ClipMode GetClipMode() const { return clip_mode_; } // of the container itself
    void SetClipMode(ClipMode mode);
    void SetEditStateRecursive(EditState state);
    bool expanded = false;        // its row in the layers panel is open
    bool permanent_group = false; // joins a text on a path and its guide
    LookPart look_part = LookPart::None;
    int32_t tag = 0;          // free for importers
    int32_t header_value = 0; // copied along; nothing reads it

    // Bounds, in internal units. Those of containers are computed when they are read.
    const Bounds& GetBounds() const;     // of the outline
    const Bounds& GetHullBounds() const; // of all points; all 0 for an object without any
    bool IsEmpty() const;
    void OnPathChanged() override;
    void RefreshTextOnPath() override;
    void UpdateBoundsFromPath();
    void RefreshBounds(); // what the object lies in will look again

    // Placement, in user units
    void GetPosition(double& x, double& y) const;
    bool SetPosition(double x, double y);
    double GetLeft() const;
    double GetTop() const;
    double GetWidth() const;
    double GetHeight() const;
    void GetSize(double& width, double& height) const;
    bool SetSize(double width, double height); // scales about the origin; negative sizes mirror
    bool GetKeepAspectRatio() const { return keep_aspect_ratio_; }
    void SetKeepAspectRatio(bool keep) { keep_aspect_ratio_ = keep; }
    RotateType GetRotateType() const { return rotate_type_; }
    void SetRotateType(RotateType type) { rotate_type_ = type; }
    virtual void SetPivot(double x, double y);
    void GetPivot(double& x, double& y) const;
    bool RotateAboutCenter(double angle);
    bool RotateAboutCenterXY(double angle_x, double angle_y);

    // Transforms. The shown points are always the original ones mapped through the object's matrix and those of what it
    // lies in, the nearest first. Distances are in user units, angles in degrees; the flags stand in object_types.h.
    const CVX_Matrix3x3& GetMatrix() const { return matrix_; }
    void Translate(double dx, double dy, TransformFlags flags);
    void Scale(double sx, double sy, TransformFlags flags); // about the origin
    virtual void RotateAboutPivot(double angle_x, double angle_y, TransformFlags flags);
    void TransformGeometry(const CVX_Matrix3x3& matrix, TransformFlags flags);
    void RefreshGeometry(TransformFlags flags);
    void TransformPath(const CVX_Matrix3x3& perspective, TransformFlags flags);
    void ApplyMatrix(const CVX_Matrix3x3& matrix, TransformFlags flags);
    void ApplyIdentity(TransformFlags flags);
    virtual void SetMatrix(const CVX_Matrix3x3& matrix, TransformFlags flags);
    void FlipHorizontal(bool about_line, double x);
    void FlipVertical(bool about_line, double y);

    // Baking, so that matrices become the identity and everything stays where it is seen
    void CommitTopLevel(TransformFlags flags); // ApplyIdentity of the outermost object that this one lies in
    CVX_VornObjectType PushMatrixToChildren(); // groups and folders do, and return Plain

    CVX_Matrix3x3 GetAncestorMatrix() const;
    CVX_Matrix3x3 GetWorldMatrix() const;

    // Around an interactive transform
    void SaveMatrix();
    void RestoreMatrix();
    void RestoreStrokeWidth();
    const CVX_Matrix3x3& GetSavedMatrix() const; // the identity when none is saved
    double GetSavedStrokeWidth() const;          // the present one then
    void SetSavedMatrix(const CVX_Matrix3x3& matrix);

    // Paths: the own one; the one that is seen as the outline (the shadow's, when it stands for the object); the one
    // that stands for the object with its effects.
    CVX_VornPathList& Path() { return path_; }
    const CVX_VornPathList& Path() const { return path_; }
    CVX_VornPathList& GetOutlinePath();
    const CVX_VornPathList& GetOutlinePath() const;
    CVX_VornPathList& GetEffectivePath();
    const CVX_VornPathList& GetEffectivePath() const;
    CVX_VornPathList& GetEffectPathList(EffectPathFlags flags);
    double em_width = 1, em_height = 1; // of letters: a unit of their font, in user units

    void ClosePaths();
    void ReversePaths();
    void RemoveInnerSubpaths();
    void ClearPointMarks();
    virtual void ApplyPageOffset(double dx, double dy, double height, bool flip_y); // flipped, y becomes height - y

    // Counts and questions
    int CountSubpaths(bool recurse) const;
    int CountPoints(bool recurse) const;
    int CountNodes(bool recurse) const;
    int CountOwnPoints() const;
    bool HasSingleSubpath() const;
    bool CanBreakApart() const;
    virtual bool CanBeCut() const;
    virtual bool IsPrintable() const;
    virtual bool HasStroke() const;
    virtual bool HasFill() const;
    virtual bool HasEditableNodes() const;

    // Collectors: what below the object, or the object itself, answers yes
    void CollectCuttable(ObjectLinks& out);
    void CollectPrintable(ObjectLinks& out);
    void CollectImages(ObjectLinks& out);
    void CollectLeaves(ObjectLinks& out, CollectFlags flags);

    // Picking. Points are in user units, tolerances in internal units.
    bool HitTest(double x, double y, double tolerance_x, double tolerance_y) const; // the bounds
    bool IsPointOnPath(double x, double y, ContourFlags flags);
    bool BoundsContain(const CVX_VornObject* other) const;
    bool IsInRect(double x, double y, double width, double height, bool overlap_only) const;
    bool IsCrossedByLine(double x0, double y0, double x1, double y1) const; // the bounds
    bool OverlapsPath(CVX_VornSubpath& lasso, bool inside_only);

    // Selecting below the object. The counts hold every match, also those that the selection refuses.
    int SelectCrossingLine(double x0, double y0, double x1, double y1, CVX_VornSelection* selection);
    int SelectInRect(double x, double y, double width, double height, CVX_VornSelection* selection, SelectFlags flags);
    int SelectInRectForNodes(double x, double y, double width, double height, CVX_VornSelection* selection,
                             SelectFlags flags);
    int SelectInsidePath(CVX_VornSubpath& lasso, CVX_VornSelection* selection, SelectFlags flags);
    CVX_VornObject* PickChild(double x, double y, CVX_VornSelection* selection, double tolerance_x, double tolerance_y,
                              PickFlags flags);

    // The shadow around the object, drawn and cut in its place
    Agreement GetStyle(ObjectStyle& out) const;
    void SetStyle(ObjectStyle style, bool rebuild);
    Agreement GetShadowType(ShadowType& out) const;
    void SetShadowType(ShadowType type, bool rebuild);
    Agreement GetShadowSize(double& out) const;
    bool SetShadowSize(double size);
    double GetShadowSizeInternal() const;
    Agreement GetShadowParam(double& out) const; // the miter limit of pointed shadows
    bool SetShadowParam(double miter);
    CVX_VornObject* GetShadowObject() const;
    void SetShadowObject(ObjectPtr shadow); // a finished one
    void RebuildShadow();                   // after the outline changed
    void BuildShadowObject();               // when there is none; it is made as soon as somebody looks
    void UpdateShadow(bool build);          // else the object's contours learn which lie inside others
    void ApplyShadowToPath();               // the shadow's contours become the object's own

    // Dashes along the outline
    bool HasDash() const;
    bool BuildDash(std::vector<ObjectPtr>* out = nullptr); // which gets dashes of its own
    CVX_VornObjectDash* GetDashChild() const;
    std::unique_ptr<CVX_VornObjectDash> DetachDashChild();

    // Effects: an object carries one at most. Without settings they are removed. The copies that the setters take are
    // made first, so an object may be given its own settings.
    const CVX_RhinestoneSettings* GetRhinestoneSettings() const;
    bool SetRhinestoneSettings(const CVX_RhinestoneSettings* settings, bool build);
    const CVX_LatticeSettings* GetLatticeSettings() const;
    bool SetLatticeSettings(const CVX_LatticeSettings* settings, bool build);
    const CVX_LineFillSettings* GetLineFillSettings() const;
    bool SetLineFillSettings(const CVX_LineFillSettings* settings, bool build);
    const double* GetPierceSettings() const; // the spacing
    bool SetPierceSettings(const double* spacing, bool build);
    void BuildRhinestones();
    void BuildLattice();
    void BuildLineFill();
    void BuildPierce();
    void RebuildEffects();
    void RemoveEffects(RemoveEffectFlags flags);
    bool HasEffects() const;
    CVX_VornObject* GetGeneratedChild() const;                  // the first that exists and stands for the object
    CVX_VornObject* GetEffectChild(EffectPathFlag which) const; // by its flag for GetEffectPathList
    CVX_VornObject* GetSourceObject() const;                    // of a generated object: what it was made from
    void SetSourceObject(CVX_VornObject* source);

    // Guides of texts. A guide is neither cut, printed, stroked nor filled.
    CVX_VornObjectPath* GetGuidePath() const; // of a shape that a text runs along
    bool MakeGuidePath(bool rebuild);
    void DeleteGuidePath();
    CVX_VornObjectPath* GetTextGuide() const;     // of that text
    void SetTextGuide(CVX_VornObjectPath* guide); // called by CVX_VornObjectPath::SetText
    virtual void RelayoutOnPath() {}              // texts on paths follow their guide

    // What a cut job gets
    void MarkIfOutsideRect(double left, double right, double top, double bottom, ObjectLinks& out);
    // The object, or what stands in its place (see CutStandIns); none when it isn't cut
    CVX_VornObject* GetCutObjectForJob(CutObjectFlags flags, const CutJobKey* key);
    void SetJobObject(ObjectPtr object, const CutJobKey* key); // without a key all are dropped
    CutStandIns& GetStandIns();
    void ClearStandIns();
    bool IsOutsideArea() const { return outside_area_; }

    // Drawing
    void Draw(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill = nullptr,
              const CVX_VornColor* stroke = nullptr);
    void DrawPreview(CVX_GraphicsContext& context, const CVX_Rect& area, const CVX_VornColor* color, DrawFlags flags);
    void DrawSelectionFrame(CVX_GraphicsContext& context, const CVX_Rect& area, DrawFlags flags,
                            const CVX_VornColor* fill = nullptr, const CVX_VornColor* stroke = nullptr);
    void DrawHandles(const CVX_VornPathPoint& point, CVX_GraphicsContext& context, const CVX_VornColor& color,
                     DrawFlags option) const;
    void DrawNodeHandles(CVX_GraphicsContext& context, CVX_VornPathPoint& point) const;
    CVX_GraphicsContext& GetThumbnail(); // a square of ThumbnailSize, for the layers panel

    // Compact records of content packages
    void WriteBinary(CVX_BitStream& stream, uint32_t parameter) const;
    // Of this object alone; the records of as many children follow, each behind its type.
    bool ReadBinaryStyle(CVX_BitReader& reader, uint32_t parameter, uint32_t* child_count = nullptr);
    bool ReadBinary(CVX_BitReader& reader, uint32_t parameter); // the older record

    // Fonts
    virtual void RelinkFonts(const CVX_FontSubstitutes& substitutes);
    virtual void CollectFonts(CVX_VornFontLibrary& fonts, bool recurse);

protected:
    explicit CVX_VornObject(CVX_VornObjectType type);

    // For classes that keep more than the base does
    virtual void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags); // while the copy has no children
    virtual void OnCloned(const CVX_VornObject& source);                        // when it has them
    virtual void MapPaths(const CVX_Matrix3x3& matrix); // every transform of the own points goes through here
    virtual bool CommitPaths(); // the shown points become the original ones; false when the object keeps its matrix
    // The object's matrix became the identity. What was baked went into the points, or into the children's matrices.
    virtual void OnMatrixReset(const CVX_Matrix3x3& baked, bool committed) { (void)baked, (void)committed; }
    virtual void DrawContent(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* fill,
                             const CVX_VornColor* stroke); // of an object without children

    CVX_VornColor GetPathColor() const override;
    bool IsPathFilled() const override;

    CVX_VornPathList path_;
    CVX_Matrix3x3 matrix_;

private:
    // The tree
    ObjectPtr Unlink(const CVX_VornObject* child, int* out_index);
    void TakeLayerColor(const std::shared_ptr<const CVX_VornColor>& color);
    ObjectExtras& NeedExtras();
    ObjectEffects& NeedEffects();

    // Bounds and transforms
    bool HasNoMatrix() const; // folders and the root
    void MarkBoundsStale();
    void ComputeBounds() const;
    void ShowThrough(const CVX_Matrix3x3& outer);
    void ShowOnly(const CVX_Matrix3x3& matrix);
    void ApplyStored(const CVX_Matrix3x3& matrix);
    void MarkUnsettled();
    void MarkAllUnsettled();
    void HandDown(const CVX_Matrix3x3& from_above, const CVX_Matrix3x3& saved_above, const CVX_Matrix3x3& outer,
                  TransformFlags flags);

    // Questions
    template<class Count>
    int SumBelow(bool recurse, Count count) const;
    bool AnyChild(bool (CVX_VornObject::*question)() const) const;
    void Collect(ObjectLinks& out, bool (CVX_VornObject::*question)() const);
    bool IsWelded() const;

    void ShowOrHide(bool visible); // the object itself

    // Effects
    template<class Settings>
    bool ReplaceEffect(const Settings* settings, RemoveEffectFlags flag, std::optional<Settings> ObjectEffects::*held,
                       void (CVX_VornObject::*build)());
    void DrawWhatWasFilled();
    void DeleteShadow();
    void MakeShadow();
    void CopyShadowTo(CVX_VornObject& target) const;
    std::unique_ptr<CVX_VornObjectDash> MakeDash();

    // Drawing
    void AddOutlineTo(CVX_GraphicsContext& context, DrawFlags flags) const;
    void FillOutline(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* color);
    void StrokeOutline(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* color) const;
    void DrawMarks(CVX_GraphicsContext& context, DrawFlags flags, const CVX_VornColor* color);

    inline static std::atomic<uint64_t> last_look_ = 0;
    uint64_t look_ = ++last_look_;

    std::vector<ObjectPtr> children_;
    CVX_VornObject* parent_ = nullptr;
    CVX_VornPage* page_ = nullptr;
    std::unique_ptr<ObjectExtras> extras_;   // what most objects don't have
    std::unique_ptr<ObjectEffects> effects_; // likewise
    std::unique_ptr<SavedPlacement> saved_;
    std::shared_ptr<const CVX_VornColor> fill_color_, stroke_color_, layer_color_; // most objects share few colors
    mutable Bounds bounds_, hull_bounds_;                                          // of a container
    Point pivot_;
    double fill_alpha_ = 1, stroke_alpha_ = 1, stroke_width_ = 1;
    double shadow_size_ = DefaultShadowSize;
    int32_t id_;
    CVX_VornObjectType type_;
    int32_t holder_ = 0;
    FillType fill_type_ = FillType::Color;
    StrokeType stroke_type_ = StrokeType::Color;
    CutDrawType cutdraw_type_ = CutDrawType::Cut;
    StrokeCap stroke_cap_ = StrokeCap::Butt;
    StrokeJoin stroke_join_ = StrokeJoin::Miter;
    BlendMode blend_mode_ = BlendMode::Normal;
    FillRule fill_rule_ = FillRule::EvenOdd;
    ClipMode clip_mode_ = ClipMode::None;
    RotateType rotate_type_ = RotateType::Angle;
    EditState edit_state_ = EditState::Unchanged;
    bool selected_ = false;
    bool visible_ = true;
    bool locked_ = false;
    bool weld_ = false;
    bool outside_area_ = false; // while a cut is prepared
    bool keep_aspect_ratio_ = DefaultKeepAspectRatio;
    bool thumbnail_dirty_ = true;
    mutable bool bounds_stale_ = false; // of a container
    bool unsettled_ = false;            // see MarkUnsettled
    bool puts_back_ = false;            // see PutBackChild
};

bool HasShadowStyle(const CVX_VornObject& object);

// What a getter gives out, whether or not the children agree.
template<class Value>
Value ValueOf(const CVX_VornObject& object, Agreement (CVX_VornObject::*getter)(Value&) const)
{
    Value value{};
    (object.*getter)(value);
    return value;
}
