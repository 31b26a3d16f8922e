// What a tool is: the canvas hands all input to the current one, and lets it draw over the design.
#pragma once

#include "document/project/tool_state.h"
#include "platform/system/rect.h"
#include "platform/system/types.h"

class CVX_GraphicsContext;
class CVX_VornControlMatUI;
class CVX_VornWorkspaceUI;
struct CVX_VornDragSession;

struct Pointer {
    POINT pixel;   // for presses with the cursor's hot offset
    Point at;      // the same in the document, in user units
    UINT keys = 0; // MK_ bits
};

// What two fingers have done since they came down
struct Gesture {
    Pointer center; // between them, now
    double factor = 1;
    double radians = 0; // clockwise
};

struct Modifiers {
    bool shift = false, control = false, alt = false;
};

inline bool IsTextTool(CVX_VornToolType type)
{
    using enum CVX_VornToolType;
    return type == Text || type == TextVert || type == TextPath || type == TextArch;
}

// The canvas calls a tool with input only while there is a page, and no key but Escape while a drag runs.
class CVX_VornToolUI {
public:
    explicit CVX_VornToolUI(CVX_VornControlMatUI& canvas) : canvas_(canvas) {}
    virtual ~CVX_VornToolUI() = default;
    CVX_VornToolUI(const CVX_VornToolUI&) = delete;
    CVX_VornToolUI& operator=(const CVX_VornToolUI&) = delete;

    // ---- Coming and going ----

    virtual void OnSelected() {}
    virtual void OnToolChanged() {} // it is left, or its page is: it finishes what it is at
    virtual void OnOutsideEdit() {} // a command or a panel is about to work on the page
    virtual void OnUndoOrRedo() { OnOutsideEdit(); }
    virtual void OnOptionsChanged() {}      // in the bar of tool options
    virtual void ApplyNodeKind(NodeMode) {} // chosen there
    virtual void OnSuspend() {}             // a temporary tool comes over it; OnToolChanged follows
    virtual void OnResume() {}

    // ---- Mouse ----

    virtual void OnMouseDown(const Pointer&) {}
    virtual void OnMouseMove(const Pointer&) {}
    virtual void OnMouseUp(const Pointer&) {}                    // only to end a drag
    virtual bool OnDoubleClick(const Pointer&) { return false; } // false: the second press is one like any other
    virtual void OnSecondaryTap(const Pointer&) {}               // before the menu opens there

    // ---- Fingers ----

    virtual void OnTap(const Pointer& pointer);
    virtual void OnZoomGestureBegin(const Pointer& center); // they move and zoom the view
    virtual void OnRotateGestureBegin(const Pointer&) {}
    virtual void OnGesture(const Gesture&) {}

    // ---- Keys ----

    virtual void OnModifierKeys(Modifiers) {}
    virtual bool OnChar(wchar_t) { return false; } // false: it may be the letter of a tool
    virtual void OnExecuteKey() {}
    virtual void OnEnterKey() {}
    virtual void Cancel() {} // Escape
    virtual void OnDeleteKey();
    virtual void OnBackspaceKey() { OnDeleteKey(); }
    virtual bool OnTabKey() { return false; }                 // false: it leads out of the canvas
    virtual void OnArrowKey(POINT /*direction*/) {}           // -1, 0 or 1 each way
    virtual bool OnLineKey(bool /*to_end*/) { return false; } // Home and End
    virtual void SelectAll();

    // ---- Drawing, in internal units ----

    // Marks that are kept, in the overlay cache, until the canvas is told that they changed
    virtual bool HasHighlights() const { return false; }
    virtual void DrawHighlights(CVX_GraphicsContext&) {}
    // What follows the pointer. The canvas asks for it wherever it composes the window anew.
    virtual void DrawFeedback(CVX_GraphicsContext&) {}
    virtual bool ShowsSelectionFrame() const { return true; }
    virtual const CVX_VornObject* GetObjectInHand() const { return nullptr; } // of the page; drawn as feedback alone

protected:
    CVX_VornWorkspaceUI& Workspace() const;
    CVX_VornPage* Page() const;
    CVX_VornSelection& Selection() const; // these two need a page
    CVX_VornToolData& ToolData() const;
    CVX_VornDragSession& Drag() const;

    CVX_VornControlMatUI& canvas_;
};
