// The objects of a page as they are cut, printed or exported: welded, clipped to the mat, dashed.
#pragma once

#include "document/objects/object.h"
#include "foundation/flags.h"

struct CVX_VornCutPrepareOptions {
    Bounds area = {0, 0, 12, 12};    // that is clipped to, in inches
    double simplify_threshold = 0.2; // nothing reads it
    bool simplify = false;           // welded outlines
    bool weld = true, clip = true;
    bool dash = true;    // else objects are drawn, with their dashes and their fill
    bool images = false; // a job list takes them too

    // What is cut or printed by itself: it isn't welded to the rest.
    bool selection_only = false;
    bool each_color = false, by_stroke = false;
    bool each_material = false, each_pen = false;
    int32_t holders = 1; // that the machine has

    friend bool operator==(const CVX_VornCutPrepareOptions&, const CVX_VornCutPrepareOptions&) = default;
};

// Which objects are collected from a set or a job
enum class OutputFlag : uint32_t {
    NoImages = 1,
    NoPrintCutCut = 2,
    NoPrintCutPrint = 4,
    SelectedOnly = 8,
    WithToolData = 0x20, // jobs: each object is given the values that it is cut with
};
using OutputFlags = Flags<OutputFlag>;

// Owns what it makes in the place of a source. The sources look as they did before and keep no link to it, so the set
// may be cleared or deleted after them.
class CVX_VornCutObjectSet {
public:
    // Sources go in front of those that are there.
    void AddObjects(const ObjectLinks& objects);
    void AddDocumentObjects(CVX_VornPage& page); // what can be cut
    void AddDocumentObjectsWithImages(CVX_VornPage& page);
    void Clear();

    // Deletes what was prepared before, and the parts of the sources that any list's jobs of tiles have.
    void Prepare(const CVX_VornCutPrepareOptions& options);

    const ObjectLinks& Sources() const { return sources_; }
    const ObjectLinks& Prepared() const { return prepared_; } // in the order of the sources; some yield nothing
    void CollectVisibleObjects(ObjectLinks& out, OutputFlags flags) const; // a group that clips is taken in any case
    void CollectVisibleWithImages(ObjectLinks& out) const;

private:
    void Weld(const CVX_VornCutPrepareOptions& options);
    void KeepUnwelded(CVX_VornObject& source);
    void ClipToMat(const Bounds& area);
    void ApplyDashes();
    void TakeStandIns(bool dashes);

    ObjectLinks sources_, prepared_, images_;
    std::vector<ObjectPtr> shown_copies_;
    ObjectLinks shown_; // the sources, but for groups that clip what is seen of them
    std::vector<ObjectPtr> weld_results_, clip_results_, dash_objects_;
    ObjectLinks to_weld_again_; // their weld flag is off while Prepare runs
};

// How an object is cut; of a container, how its first child is
CutDrawType CutDrawTypeOf(const CVX_VornObject& object);
int32_t HolderOf(const CVX_VornObject& object); // that it is meant for; the machine may have only one
// What is cut of a prepared object: itself, or the frames of the photographs in a group, which may be larger than those
ObjectLinks GetCutLines(CVX_VornObject& prepared);
Bounds GetCutBounds(const ObjectLinks& prepared); // around these lines
bool IsForBlade(const CVX_VornObject& object);
