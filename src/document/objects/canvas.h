// The background artwork that a page can lie on.
#pragma once

#include "document/objects/group.h"

enum class CanvasSizeType : int32_t { L = 0, F = 1 }; // only kept for documents

// Which design of the canvas library, and how it is placed. Lengths are in user units. The setters keep the sides in
// proportion when they shall, and count changes.
struct CVX_VornCanvasRecord {
    CVX_VornCanvasRecord();

    void SetWidth(double new_width);
    void SetHeight(double new_height);
    double SetRotation(double angle);                 // kept from 0 to 360; the old one
    void CopyFrom(const CVX_VornCanvasRecord& other); // which is a change

    CVX_WideBuffer variant_name, size_name;
    double x = 0, y = 0;
    double width = 1, height = 1;
    double rotation = 0;
    int32_t id = 0;
    CanvasSizeType size_type = CanvasSizeType::L;
    bool keep_ratio = true;
    bool flip_horizontal = false, flip_vertical = false;
    bool use_fill_color = true;
    CVX_VornColor fill_color;
    int32_t change_count = 0; // only tests ask for it
};

class CVX_VornObjectCanvas : public CVX_VornObjectGroup {
public:
    CVX_VornObjectCanvas() : CVX_VornObjectGroup(CVX_VornObjectType::Canvas) {}
    ObjectPtr NewSameKind() const override { return std::make_unique<CVX_VornObjectCanvas>(); }

    void ApplyCanvasRecord(const CVX_VornCanvasRecord& new_record);
    const CVX_VornCanvasRecord& GetRecord() const { return record_; }

protected:
    void CopyOwnFields(const CVX_VornObject& source, CloneFlags flags) override;

private:
    CVX_VornCanvasRecord record_;
    double applied_angle_ = 0; // how far the record has turned the group
};
