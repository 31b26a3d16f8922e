// Writes and reads the parts of documents that stand in undo files.
#pragma once

#include "formats/native/vtel_v5.h"

#include <set>

class ObjectFinder;

inline constexpr std::string_view ChildrenMark = "<?children?>"; // no text has it: there it would be escaped

using HeldPictures = std::set<std::shared_ptr<const void>>;

class UndoFormat : public CVX_VornVtelV5 {
public:
    // Pictures are only named; `pictures` keeps their files. For reading, `is_redo` says which side is wanted.
    UndoFormat(CVX_VornProject& edited, HeldPictures& pictures, bool is_redo = false);

    void WriteImage(const CVX_VornObjectImage& image, CVX_XmlWriter& writer) override;
    void WritePatternFill(const CVX_VornObject& object, CVX_XmlWriter& writer) override;
    void WritePathList(const CVX_VornObject& object, CVX_XmlWriter& writer) override; // with a finished shadow
    // A text keeps the frame of its lines. Found anew from its letters, it would move them by rounding.
    void WriteObjectAttributes(const CVX_VornObject& object, CVX_XmlWriter& writer) override;
    bool ReadObjectAttributes(CVX_VornObject& object, const CVX_XmlElement& element) override;
    void Hold(const HeldPictures& pictures) { pictures_.insert(pictures.begin(), pictures.end()); }

    // None when anything in it can't be read
    ObjectPtr ReadNewObject(const CVX_XmlElement& element); // a single letter too
    std::unique_ptr<CVX_VornPage> ReadNewPage(const CVX_XmlElement& element);

    // The child of an item with the state to go to, "attr0" or "attr1", and the one with the state to leave
    CVX_XmlElement GetWantedState(const CVX_XmlElement& item) const;
    CVX_XmlElement GetOtherState(const CVX_XmlElement& item) const;

    CVX_VornProject& project;
    ObjectFinder& finder;
    const bool redo;
    bool writes_children = true; // of groups and the page; else a mark stands in their place

protected:
    void WritePageObjects(const CVX_VornPage& page, CVX_XmlWriter& writer) override;
    void WriteChildren(const CVX_VornObject& container, CVX_XmlWriter& writer) override;
    void ReadSettingsElement(CVX_VornObject& object, const CVX_XmlElement& element) override;

private:
    HeldPictures& pictures_;
};

int32_t ReadId(const CVX_XmlElement& element, const char* name); // -1 when it is missing

// As nine attributes, from the prefix + "a" + the suffix to the same with "i". The identity when they are missing.
void WriteMatrixAttributes(CVX_XmlWriter& writer, const CVX_Matrix3x3& matrix, std::string_view prefix,
                           std::string_view suffix = {});
CVX_Matrix3x3 ReadMatrixAttributes(const CVX_XmlElement& element, std::string_view prefix,
                                   std::string_view suffix = {});

void PutBackObject(CVX_VornObject& parent, ObjectPtr object, int index, ObjectFinder& finder);
