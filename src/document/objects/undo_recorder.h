// What the edits of a document tell the undo history, which implements this. Edits that nobody shall undo get none.
#pragma once

#include <cstdint>
#include <memory>

class CVX_VornObject;
class CVX_VornPage;

class CVX_UndoRecorder {
public:
    virtual ~CVX_UndoRecorder() = default;

    // Objects
    virtual void ObjectAdded(CVX_VornObject& object) = 0;       // it has its place
    virtual void DeleteObject(CVX_VornObject& object) = 0;      // takes it from its parent and keeps it
    virtual void ObjectTransformed(CVX_VornObject& object) = 0; // since its matrix was saved
    virtual void AppearanceChanges(CVX_VornObject& object) = 0; // soon; with everything below it
    // The history's files have these numbers.
    enum class Property { Fill = 1, Stroke = 2, Weld = 4, CutDrawType = 5, Tool = 6, MaterialPreset = 7 };
    virtual void PropertyChanges(CVX_VornObject& object, Property property) = 0; // soon; of this object alone

    // Texts
    virtual void GlyphAdded(CVX_VornObject& glyph) = 0;
    virtual void DeleteGlyph(CVX_VornObject& glyph) = 0;    // takes it from its text and keeps it
    virtual void TextChanges(CVX_VornObject& text) = 0;     // soon
    virtual void ArchTextChanges(CVX_VornObject& text) = 0; // soon; radius, angle or placement

    // Pages
    virtual void PageAdded(CVX_VornPage& page) = 0;
    virtual void PageDeleted(std::unique_ptr<CVX_VornPage> page, int index) = 0;

    // Whether the page is saved as a whole, before and after the edit, so that single records aren't needed.
    virtual bool SavesWholePage() const = 0;
};
