// The single changes that an action consists of. Most are made by the action itself, when an edit tells it of them.
//
// An item that records is made from what is edited, and writes both sides of the change when the action is committed.
// For a replay an empty one reads its element, and is applied once. Items name objects by their ids, and do nothing
// when those are gone.
#pragma once

#include "document/objects/object.h"
#include "document/objects/undo_recorder.h"
#include "foundation/xml/element.h"

#include <map>
#include <optional>
#include <set>

class CVX_XmlWriter;
class UndoFormat;

enum class UndoItemType : int32_t {
    AddPage = 1,
    DeletePage = 2,
    EditPage = 3,
    AddLayer = 4,
    EditLayer = 5,
    DeleteLayer = 6,
    EditObject = 7,
    EditObjectTransform = 8,
    EditObjectAppearance = 9,
    EditObjectAppearanceSimple = 10,
    AddGlyph = 11,
    DeleteGlyph = 12,
    EditText = 13,
    EditObjectLayerAttributes = 14,
    EditTextArchProperties = 15,
    DrawBezierPath = 16,
    DrawBezierPathEdit = 17,
    EditPageMarks = 18,
    Restack = 19,
};

class CVX_UndoActionItem_Vorn {
public:
    virtual ~CVX_UndoActionItem_Vorn() = default;

    virtual bool Write(CVX_XmlWriter& writer, UndoFormat& format) const = 0;  // whether the two sides differ
    virtual bool Read(const CVX_XmlElement& element, UndoFormat& format) = 0; // changes nothing in the project
    virtual void Undo(UndoFormat& format) = 0;
    virtual void Redo(UndoFormat& format) = 0;

    UndoItemType type;
    int32_t page_id = -1;

protected:
    explicit CVX_UndoActionItem_Vorn(UndoItemType item_type) : type(item_type) {}
    CVX_UndoActionItem_Vorn(UndoItemType item_type, CVX_VornObject& object);

    void StartElement(CVX_XmlWriter& writer, std::optional<int32_t> edit = {}) const; // leaves the tag open
    CVX_VornObject* FindObject(UndoFormat& format, int32_t id) const;                 // on the item's page

    int32_t object_id_ = -1;
};

std::unique_ptr<CVX_UndoActionItem_Vorn> NewUndoItem(UndoItemType type); // none for an unknown one

// Objects that come and go

class CVX_UndoActionItem_Vorn_AddLayer : public CVX_UndoActionItem_Vorn {
public:
    CVX_UndoActionItem_Vorn_AddLayer() : CVX_UndoActionItem_Vorn(UndoItemType::AddLayer) {}
    explicit CVX_UndoActionItem_Vorn_AddLayer(CVX_VornObject& object); // once it has its place

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override;
    void Redo(UndoFormat& format) override;

protected:
    virtual bool PutsBack(const UndoFormat& format) const;

    ObjectPtr held_;
    int32_t parent_id_ = -1, index_ = -1;
    Point text_origin_;
};

class CVX_UndoActionItem_Vorn_DeleteLayer : public CVX_UndoActionItem_Vorn_AddLayer {
public:
    CVX_UndoActionItem_Vorn_DeleteLayer() { type = UndoItemType::DeleteLayer; }
    explicit CVX_UndoActionItem_Vorn_DeleteLayer(CVX_VornObject& object); // takes it from its parent

    void Undo(UndoFormat& format) override { CVX_UndoActionItem_Vorn_AddLayer::Redo(format); }
    void Redo(UndoFormat& format) override { CVX_UndoActionItem_Vorn_AddLayer::Undo(format); }

private:
    bool PutsBack(const UndoFormat& format) const override;
};

// Objects that change their places among their siblings
class RestackItem : public CVX_UndoActionItem_Vorn {
public:
    RestackItem() : CVX_UndoActionItem_Vorn(UndoItemType::Restack) {}
    RestackItem(CVX_VornObject& parent, const ObjectLinks& moved); // before the change

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override;
    void Redo(UndoFormat& format) override { Undo(format); } // Read has chosen the side

private:
    std::map<int32_t, int> places_; // by the ids of the objects
};

// Matrices: made after the change, from the saved and the present ones of the object and all below it

class CVX_UndoActionItem_Vorn_EditObjectTransform : public CVX_UndoActionItem_Vorn {
public:
    CVX_UndoActionItem_Vorn_EditObjectTransform() : CVX_UndoActionItem_Vorn(UndoItemType::EditObjectTransform) {}
    explicit CVX_UndoActionItem_Vorn_EditObjectTransform(CVX_VornObject& object)
        : CVX_UndoActionItem_Vorn(UndoItemType::EditObjectTransform, object)
    {
    }

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override { Apply(format); }
    void Redo(UndoFormat& format) override { Apply(format); }

private:
    void Apply(UndoFormat& format) const;

    CVX_XmlElement record_;
};

// The pen's contour

class CVX_UndoActionItem_Vorn_DrawBezierPath : public CVX_UndoActionItem_Vorn {
public:
    CVX_UndoActionItem_Vorn_DrawBezierPath() : CVX_UndoActionItem_Vorn(UndoItemType::DrawBezierPath) {}

    // Before the change. Without a contour, the one that the pen is on, or else the first. A replay leaves an open
    // contour as the current one of the project's pen path, with its last node active and no floating segment.
    explicit CVX_UndoActionItem_Vorn_DrawBezierPath(CVX_VornObject& object, const CVX_VornSubpath* contour = nullptr);

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override { Apply(format); }
    void Redo(UndoFormat& format) override { Apply(format); }

private:
    void Apply(UndoFormat& format);

    int32_t contour_index_ = 0;
    std::string before_;
    std::unique_ptr<CVX_VornSubpath> wanted_;
};

class CVX_UndoActionItem_Vorn_DrawBezierPathEdit : public CVX_UndoActionItem_Vorn_DrawBezierPath {
public:
    CVX_UndoActionItem_Vorn_DrawBezierPathEdit() { type = UndoItemType::DrawBezierPathEdit; }
    explicit CVX_UndoActionItem_Vorn_DrawBezierPathEdit(CVX_VornObject& object,
                                                        const CVX_VornSubpath* contour = nullptr)
        : CVX_UndoActionItem_Vorn_DrawBezierPath(object, contour)
    {
        type = UndoItemType::DrawBezierPathEdit;
    }
};

// Properties of an object that stays. These items are made before the change; their elements hold the two states.

class ObjectStateItem : public CVX_UndoActionItem_Vorn {
public:
    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const final;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) final;
    void Redo(UndoFormat& format) final { Undo(format); } // Read has chosen the side

protected:
    using CVX_UndoActionItem_Vorn::CVX_UndoActionItem_Vorn;

    void RecordBefore(const CVX_VornObject& object);
    // The attributes of the state's element, the end of its tag, and its children
    virtual void WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer, UndoFormat& format) const = 0;
    virtual void ApplyState(CVX_VornObject& target, UndoFormat& format) = 0;

    std::optional<int32_t> edit_; // what of the object is edited
    CVX_XmlElement wanted_, other_;

private:
    std::string before_;
    std::set<std::shared_ptr<const void>> pictures_; // that it names
};

// All that isn't geometry, with all that lies below the object
class CVX_UndoActionItem_Vorn_EditObject : public ObjectStateItem {
public:
    CVX_UndoActionItem_Vorn_EditObject() : ObjectStateItem(UndoItemType::EditObject) {}

    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;

protected:
    using ObjectStateItem::ObjectStateItem;

private:
    void WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer, UndoFormat& format) const override;
    void ApplyState(CVX_VornObject& target, UndoFormat& format) override;

    ObjectPtr state_;
};

class CVX_UndoActionItem_Vorn_EditObjectAppearance : public CVX_UndoActionItem_Vorn_EditObject {
public:
    CVX_UndoActionItem_Vorn_EditObjectAppearance() { type = UndoItemType::EditObjectAppearance; }
    explicit CVX_UndoActionItem_Vorn_EditObjectAppearance(CVX_VornObject& object);
};

// One property of one object
class CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple : public ObjectStateItem {
public:
    CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple() : ObjectStateItem(UndoItemType::EditObjectAppearanceSimple) {}
    CVX_UndoActionItem_Vorn_EditObjectAppearanceSimple(CVX_VornObject& object, CVX_UndoRecorder::Property property);

private:
    void WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer, UndoFormat& format) const override;
    void ApplyState(CVX_VornObject& target, UndoFormat& format) override;
};

// Name, library, visibility, lock and color
enum class LayerAttributes : int32_t { All = 0xFFFF, AllButName = 0xFFFE };

class CVX_UndoActionItem_Vorn_EditObjectLayerAttributes : public ObjectStateItem {
public:
    CVX_UndoActionItem_Vorn_EditObjectLayerAttributes() : ObjectStateItem(UndoItemType::EditObjectLayerAttributes) {}
    CVX_UndoActionItem_Vorn_EditObjectLayerAttributes(CVX_VornObject& object, LayerAttributes attributes);

private:
    void WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer, UndoFormat& format) const override;
    void ApplyState(CVX_VornObject& target, UndoFormat& format) override;
};

class CVX_UndoActionItem_Vorn_EditLayer : public CVX_UndoActionItem_Vorn_EditObjectLayerAttributes {
public:
    CVX_UndoActionItem_Vorn_EditLayer() { type = UndoItemType::EditLayer; }
};

// Texts

class CVX_UndoActionItem_Vorn_EditText : public ObjectStateItem {
public:
    CVX_UndoActionItem_Vorn_EditText() : ObjectStateItem(UndoItemType::EditText) {}
    explicit CVX_UndoActionItem_Vorn_EditText(CVX_VornObject& text);

    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;

private:
    void WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer, UndoFormat& format) const override;
    void ApplyState(CVX_VornObject& target, UndoFormat& format) override;
};

class CVX_UndoActionItem_Vorn_EditTextArchProperties : public ObjectStateItem {
public:
    CVX_UndoActionItem_Vorn_EditTextArchProperties() : ObjectStateItem(UndoItemType::EditTextArchProperties) {}
    explicit CVX_UndoActionItem_Vorn_EditTextArchProperties(CVX_VornObject& text);

private:
    void WriteState(const CVX_VornObject& object, CVX_XmlWriter& writer, UndoFormat& format) const override;
    void ApplyState(CVX_VornObject& target, UndoFormat& format) override;
};

class CVX_UndoActionItem_Vorn_AddGlyph : public CVX_UndoActionItem_Vorn {
public:
    CVX_UndoActionItem_Vorn_AddGlyph() : CVX_UndoActionItem_Vorn(UndoItemType::AddGlyph) {}
    explicit CVX_UndoActionItem_Vorn_AddGlyph(CVX_VornObject& glyph); // once it is in its text

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override;
    void Redo(UndoFormat& format) override;

protected:
    ObjectPtr held_;
    int32_t text_id_ = -1, index_ = 0;
};

class CVX_UndoActionItem_Vorn_DeleteGlyph : public CVX_UndoActionItem_Vorn_AddGlyph {
public:
    CVX_UndoActionItem_Vorn_DeleteGlyph() { type = UndoItemType::DeleteGlyph; }
    explicit CVX_UndoActionItem_Vorn_DeleteGlyph(CVX_VornObject& glyph); // takes it from its text

    void Undo(UndoFormat& format) override { CVX_UndoActionItem_Vorn_AddGlyph::Redo(format); }
    void Redo(UndoFormat& format) override { CVX_UndoActionItem_Vorn_AddGlyph::Undo(format); }
};

// Pages

class CVX_UndoActionItem_Vorn_AddPage : public CVX_UndoActionItem_Vorn {
public:
    CVX_UndoActionItem_Vorn_AddPage();
    explicit CVX_UndoActionItem_Vorn_AddPage(CVX_VornPage& page); // once it is in the project
    ~CVX_UndoActionItem_Vorn_AddPage() override;

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override { RemovePage(format); }
    void Redo(UndoFormat& format) override { RestorePage(format); }

protected:
    void RemovePage(UndoFormat& format) const;
    void RestorePage(UndoFormat& format);

    std::unique_ptr<CVX_VornPage> held_;
    int32_t index_ = -1;
};

class CVX_UndoActionItem_Vorn_DeletePage : public CVX_UndoActionItem_Vorn_AddPage {
public:
    CVX_UndoActionItem_Vorn_DeletePage() { type = UndoItemType::DeletePage; }
    CVX_UndoActionItem_Vorn_DeletePage(std::unique_ptr<CVX_VornPage> page, int index);

    void Undo(UndoFormat& format) override { RestorePage(format); }
    void Redo(UndoFormat& format) override { RemovePage(format); }
};

// Name and color
class CVX_UndoActionItem_Vorn_EditPage : public CVX_UndoActionItem_Vorn {
public:
    CVX_UndoActionItem_Vorn_EditPage() : CVX_UndoActionItem_Vorn(UndoItemType::EditPage) {}
    explicit CVX_UndoActionItem_Vorn_EditPage(const CVX_VornPage& page); // before the change

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override;
    void Redo(UndoFormat& format) override { Undo(format); } // Read has chosen the side

private:
    std::wstring name_;
    CVX_VornColor color_;
};

// Whether the registration marks keep margins around the design, and which
class PageMarksItem : public CVX_UndoActionItem_Vorn {
public:
    PageMarksItem() : CVX_UndoActionItem_Vorn(UndoItemType::EditPageMarks) {}
    explicit PageMarksItem(const CVX_VornPage& page); // before the change

    bool Write(CVX_XmlWriter& writer, UndoFormat& format) const override;
    bool Read(const CVX_XmlElement& element, UndoFormat& format) override;
    void Undo(UndoFormat& format) override;
    void Redo(UndoFormat& format) override { Undo(format); }

private:
    int32_t mode_ = 0;
    Bounds margins_;
};
