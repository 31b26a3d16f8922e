// What several tools share: the course of a drag, and finding and marking objects.
#pragma once

#include "document/text/text_types.h"
#include "ui/canvas/control_mat.h"

// A tool whose whole work is one drag. Escape ends it as a release does.
class DragTool : public CVX_VornToolUI {
public:
    DragTool(CVX_VornControlMatUI& canvas, DragMode mode) : CVX_VornToolUI(canvas), mode_(mode) {}

    void OnMouseDown(const Pointer& pointer) override;
    void OnMouseMove(const Pointer& pointer) override;
    void OnMouseUp(const Pointer&) override { FinishDrag(); }
    void Cancel() override;
    bool ShowsSelectionFrame() const override { return !IsDragging(); }

protected:
    virtual void StartDrag() {}
    virtual void TrackDrag(Point at) = 0; // in user units
    virtual void FinishDrag() = 0;

    bool IsDragging() const { return Drag().mode == mode_; }

private:
    const DragMode mode_;
};

// Whether the pointer has hardly left the press: a hand that only clicks slips, and must not move what it chooses.
bool IsStillClick(CVX_VornControlMatUI& canvas, Point at);

// The rectangle of the drag
class RubberBand {
public:
    explicit RubberBand(CVX_VornControlMatUI& canvas) : canvas_(canvas) {}

    Bounds GetArea() const; // in user units
    void Stretch(Point to) const;
    void Shift(Point to) const; // as a whole
    void Draw(CVX_GraphicsContext& context) const;
    void SelectObjects(CVX_VornPage& page) const; // inside it; with Shift, all that it touches

private:
    CVX_VornControlMatUI& canvas_;
};

// The object under the pointer, for as long as it lives
class HoveredObject : private CVX_ObjectObserver {
public:
    explicit HoveredObject(CVX_VornControlMatUI& canvas) : canvas_(canvas) {}

    CVX_VornObject* Get() const { return object_; }
    bool Set(CVX_VornObject* object); // whether that is news; the canvas then draws the feedback there anew

private:
    void OnObjectDeleted(const CVX_VornObject& object) override;

    CVX_VornControlMatUI& canvas_;
    CVX_VornObject* object_ = nullptr;
};

// What a press at the point means: a selected object that it is on, else the front one that it is on, else a selected
// one in whose bounds it lies.
enum class Unfilled { OutlineOnly, InsideToo };
CVX_VornObject* FindPressedObject(const CVX_VornControlMatUI& canvas, Point at, Unfilled unfilled);

// Where the mat looks different when the selected objects change, in internal units
Bounds GetSelectionInk(const CVX_VornSelection& selection);

// By the distance that the preferences give, as an undo step of that name
void MoveSelectionByKey(CVX_VornControlMatUI& canvas, POINT direction, TextId undo_name);

// As the selection and an undo step; only where it lies is the page drawn anew. One without any paint gets a stroke, or
// it would be cut though nobody sees it. None when the page refuses it.
CVX_VornObject* AddDrawnObject(CVX_VornControlMatUI& canvas, ObjectPtr object);

CVX_VornToolType GetTextToolFor(TextLayout layout);

// For operations that say themselves whether they did anything. What they prepared in vain is put back.
void CommitIf(bool done, EditScope& edit);
