// What all effects on outlines have in common.
//
// A dialog makes an effect and prepares it. For each preview it sets `settings`, calls Apply and shows
// CreateResultGroup; to finish it calls Apply, FitResultCurves and CommitToDocument. Until then the document stays as
// it is. Settings are in user units and degrees.
#pragma once

#include "document/effects/refitting.h"
#include "operations/effects/translate_curve.h"

class CVX_VornFx {
public:
    virtual ~CVX_VornFx() = default;

    // Captures all contours of the selected objects, from back to front. Pictures have none, and stay.
    virtual bool Prepare(const CVX_VornSelection& selection);
    const Bounds& GetBounds() const { return box_; } // of the selection, in internal units

    bool MovesNothing();  // with the present settings
    virtual bool Apply(); // false, and no results, for settings that can't be
    void FitResultCurves();
    void FinishResults();                        // the part of CommitToDocument that may take long
    virtual ObjectPtr CreateResultGroup() const; // in the default style, with the effect's guide lines

    // Each result takes the place and the look of its source; texts become groups. False without results.
    virtual bool CommitToDocument();

protected:
    virtual PointMapping MakeMapping() { return {}; } // for the present settings; none refuses them
    virtual ShapePtr MakeGuide() const { return nullptr; }
    virtual void FinishResultShape(CVX_VornObject&) const {}

    // All results in one new layer, in the middle of where the selection was
    bool CommitAsGroup(const wchar_t* name, ObjectPtr addition = nullptr);
    ObjectPtr Centered(ObjectPtr group,
                       const CVX_VornObject* by = nullptr) const; // by its bounds, or by those of a part

    struct Capture {
        CVX_VornObject* source;
        ShapePtr outline, result;
        bool is_finished = false;
    };
    void CaptureObject(CVX_VornObject& object);
    std::vector<Capture> captures_;
    Bounds box_;

private:
    PointMapping applied_;

    bool HasResults() const { return !captures_.empty() && captures_.front().result; }
    void Finish(Capture& capture) const;
    ShapePtr TakeResult(Capture& capture) const;
};

double NormalizeEffectAngle(double degrees); // whole turns are taken off what lies beyond -360 to 360
