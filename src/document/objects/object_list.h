// Objects outside of any page: the clipboard, and lists of scratch copies.
#pragma once

#include "document/objects/object.h"

class CVX_UndoRecorder;

// An area to fill with copies, and the size of what is copied. All in user units.
struct CVX_FillArea {
    double width = 0, height = 0;
    double left = 0, right = 0, top = 0, bottom = 0;
    double horizontal_spacing = 0, vertical_spacing = 0;
};

class CVX_VornObjectList {
public:
    bool CopySelection(const CVX_VornSelection* selection);
    bool IsCopyOf(const CVX_VornSelection& selection) const; // outline by outline, in the same place
    // With an offset each paste lies further right and down.
    bool PasteToPage(CVX_VornPage* page, bool offset, CVX_UndoRecorder* undo, CVX_VornFontLibrary* fonts);
    bool FillArea(CVX_VornPage& page, const CVX_FillArea& area); // false when that is more than anybody can use
    void DeleteAll() { objects.clear(); }

    std::vector<ObjectPtr> objects;
    double width = 0, height = 0; // of the copied selection, in user units

private:
    double paste_x_ = 0, paste_y_ = 0;
    uint32_t paste_count_ = 0;
};
