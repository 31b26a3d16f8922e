// The selected objects of a page, and what commands, panels and tools do with all of them.
#pragma once

#include "document/effects/effect_settings.h"
#include "document/objects/undo_recorder.h"
#include "document/project/node_selection.h"

#include <functional>
#include <optional>
#include <set>
#include <unordered_set>

class CVX_GraphicsContext;
class CVX_VornFont;
class CVX_VornFontLibrary;
class CVX_VornObjectGroupText;
enum class ArchPlacement : int32_t;
enum class LineAlignment : int32_t;
enum class TextSizing : int32_t;
struct CVX_VornTextJustification;

// Positions, sizes and distances are in user units, angles in degrees. Whoever wants an edit to be undone gives a
// recorder, or records it with the operations of the last groups.
class CVX_VornSelection : public CVX_ObjectObserver {
public:
    explicit CVX_VornSelection(CVX_VornPage* page = nullptr) : page_(page) {}
    CVX_VornSelection(const CVX_VornSelection&) = delete;
    CVX_VornSelection& operator=(const CVX_VornSelection&) = delete;

    // The objects, in the order in which they were selected. None lies in another.
    const ObjectLinks& Objects() const { return objects_; }
    ObjectLinks ObjectsInOrder() const; // back to front
    bool IsEmpty() const { return objects_.empty(); }
    bool Contains(const CVX_VornObject* object) const { return members_.contains(object); }
    CVX_VornPage* GetPage() const { return page_; }

    // Selecting. Locked objects are refused, hidden ones unless they are forced.
    bool AddObject(CVX_VornObject* object, bool toggle = false, bool force = false); // whether the selection changed
    bool RemoveObject(CVX_VornObject* object);
    void RemoveObjectsBelow(const CVX_VornObject& object); // they stay marked, since the object above them is selected
    void RemoveWithAllBelow(CVX_VornObject& object);       // and its nodes; the object leaves the page
    void KeepOnly(const std::function<bool(const CVX_VornObject&)>& keeps);
    void SelectOnly(CVX_VornObject* object); // nothing changes when it is selected already
    void TakeTextsAlong();                   // with their paths, which the node tool selects alone
    void Clear();                            // nodes stay chosen
    void SortByOrder();                      // back to front

    // Questions
    Bounds GetBounds(bool first_only = false) const; // in internal units; all 0 without any
    void GetSize(double& width, double& height) const;
    void GetCenter(double& x, double& y) const;
    bool CanUngroup() const;
    int CountSubpaths() const;

    // Changing all objects
    void SetEditState(EditState state);
    void RebuildEffects();
    void DrawSelected(CVX_GraphicsContext& context, DrawFlags flags) const;

    // Interactive transforms: what moves in steps starts from the saved matrices.
    void CommitTopLevel(TransformFlags flags); // containers hand their matrices down; with BakePoints into the points
    void UpdateTopLevelKinds();                // the same for groups alone: texts keep theirs
    void SaveMatrices();
    void RestoreMatrices();
    void AddTransformUndoItems(CVX_UndoRecorder& undo);

    // Moving, sizing, turning
    bool MoveTo(double x, double y);
    void SetLeft(double x);
    void SetTop(double y);
    void MoveLeft(double distance);
    void MoveRight(double distance);
    void MoveUp(double distance);
    void MoveDown(double distance);
    bool Resize(double width, double height, bool keep_proportions, bool scale_strokes); // about the origin
    void SetPivot(double x, double y);
    void RotateAboutCenter(double angle);
    void Rotate(double angle_x, double angle_y);
    void FlipHorizontal(double x, double y);        // about the vertical line at x
    void FlipVertical(double x, double y);          // about the horizontal line at y
    std::optional<bool> GetKeepAspectRatio() const; // none when the objects differ
    void SetKeepAspectRatio(bool keep);

    // Lining up with a rectangle
    void AlignLeft(const Bounds& rectangle);
    void AlignRight(const Bounds& rectangle);
    void AlignTop(const Bounds& rectangle);
    void AlignBottom(const Bounds& rectangle);
    void AlignHorizontalCenter(const Bounds& rectangle);
    void AlignVerticalCenter(const Bounds& rectangle);

    // Spreading three or more objects over a rectangle, without the first selected one when it is left out
    void DistributeLeft(const Bounds& rectangle, bool leave_out);
    void DistributeRight(const Bounds& rectangle, bool leave_out);
    void DistributeCenterHorizontally(const Bounds& rectangle, bool leave_out);
    void DistributeSpaceHorizontally(const Bounds& rectangle, bool leave_out);
    void DistributeTop(const Bounds& rectangle, bool leave_out);
    void DistributeBottom(const Bounds& rectangle, bool leave_out);
    void DistributeCenterVertically(const Bounds& rectangle, bool leave_out);
    void DistributeSpaceVertically(const Bounds& rectangle, bool leave_out);

    bool SendToPage(CVX_VornPage* target, bool copy, CVX_UndoRecorder* undo);

    // What the objects have in common. Without objects nothing is given out, else the first one's value, or the code
    // for "leave it as it is" when they differ.
    Agreement GetCommonFillType(FillType& out) const;
    Agreement GetCommonStrokeType(StrokeType& out) const;
    Agreement GetCommonFillColor(CVX_VornColor& out) const;
    Agreement GetCommonStrokeColor(CVX_VornColor& out) const; // of the pen, when a pen strokes
    Agreement GetCommonFillOpacity(double& out) const;
    Agreement GetCommonStrokeOpacity(double& out) const;
    Agreement GetCommonPen(const CVX_VornPen*& out) const;
    Agreement GetCommonGradient(const CVX_VornGradient*& out) const;
    Agreement GetCommonPatternFill(const CVX_VornPatternFill*& out) const;
    Agreement GetCommonStyle(ObjectStyle& out) const;
    Agreement GetCommonShadowType(ShadowType& out) const;
    Agreement GetCommonShadowSize(double& out) const;
    Agreement GetCommonShadowParam(double& out) const;
    Agreement GetCommonCutDrawType(CutDrawType& out) const;
    Agreement GetCommonTool(int32_t& out) const;
    Agreement GetCommonCutMaterialPreset(CVX_VornCutMaterialPreset& out) const;
    Agreement GetCommonClipMode(ClipMode& out) const; // Empty unless all are groups
    CVX_VornLineStyle* GetCommonDashStyle() const;    // none when they differ
    Agreement GetCommonLatticeSettings(CVX_LatticeSettings& out) const;
    Agreement GetCommonLineFillSettings(CVX_LineFillSettings& out) const;

    // Setting it on all of them
    void SetFillType(FillType type);
    void SetStrokeType(StrokeType type);
    void SetPatternFill(const CVX_VornPatternFill* fill);
    void SetPen(const CVX_VornPen* pen);
    void SetGradient(const CVX_VornGradient* gradient); // runs through the whole selection
    void SetStyle(ObjectStyle style, bool rebuild);
    void SetShadowType(ShadowType type);
    void SetShadowSize(double size);
    void SetCutDrawType(CutDrawType type);
    void SetCutMaterialPreset(const CVX_VornCutMaterialPreset* preset);
    void SetLatticeSettings(const CVX_LatticeSettings* settings);
    void SetLineFillSettings(const CVX_LineFillSettings* settings);
    void SetPierceSettings(const double* spacing);
    bool ApplyRhinestoneSettings(const CVX_RhinestoneSettings* settings, int* out_count = nullptr); // of all stones

    // Recording how the objects look, before a change
    void AddAppearanceUndoItems(CVX_UndoRecorder& undo);
    void AddSimpleAppearanceUndoItems(CVX_UndoRecorder& undo, CVX_UndoRecorder::Property property);

    // Texts. A group of a text and its path stands for the text.
    bool IsAllText() const;
    bool IsAllPathTextGroups() const;
    CVX_VornObjectGroupText* GetSingleText() const; // of the only selected object
    void EndTextEditing();
    bool DeleteEmptyTexts(CVX_VornPage& page, CVX_UndoRecorder* undo);
    double GetTextPathOffset() const;
    bool SetTextPathOffset(double offset, CVX_UndoRecorder* undo);
    bool SetArchTextRadius(double radius, CVX_UndoRecorder* undo);
    bool SetArchTextAngle(int32_t angle, CVX_UndoRecorder* undo);
    bool SetArchTextPosition(ArchPlacement position, CVX_UndoRecorder* undo);
    Agreement GetCommonJustification(CVX_VornTextJustification& out) const;
    void SetJustification(const CVX_VornTextJustification& settings);
    int SetTextAlignment(LineAlignment alignment);

    // Attributes of whole texts, or of the letters chosen in them. Each says how many texts changed.
    int SetTextFont(const CVX_VornFont& font, CVX_VornFontLibrary* fonts, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextSizing(TextSizing sizing, double size, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextSize(double size, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextCharWidth(double width, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextLeading(double leading, CVX_UndoRecorder* undo);
    int SetTextTracking(double tracking, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextVerticalOffset(double offset, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextRotateType(RotateType type, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextRotateAngle(double angle, bool whole_text, CVX_UndoRecorder* undo);
    int SetTextSkewAngle(double angle, bool whole_text, CVX_UndoRecorder* undo);

    // Nodes of the selected objects
    CVX_VornNodeSelection nodes;
    void SelectAllNodes();
    void SelectNodesInRect(double x, double y, double width, double height);
    void ReselectFlaggedNodes(const std::set<CVX_VornSubpath*>& contours);

    void OnObjectDeleted(const CVX_VornObject& object) override;

    // From SaveMatrices to AddTransformUndoItems; who gives up in between clears it. Moving and sizing don't commit the
    // top-level objects then.
    bool transform_in_progress = false;
    bool no_marking = false;  // for lists that aren't the user's selection: objects don't learn of it
    bool text_cursor = false; // kept by undo, but nothing sets it: texts know themselves whether they are edited

private:
    void PrepareTransform();
    void MoveBy(double dx, double dy);
    void TurnAboutCenter(double angle_x, double angle_y);
    template<class Placing>
    void Arrange(Placing placing);

    CVX_VornPage* page_;
    ObjectLinks objects_;
    std::unordered_set<const CVX_VornObject*> members_; // the same objects
};
