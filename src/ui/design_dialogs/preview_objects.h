// What a dialog shows on the canvas before it is part of the document.
#pragma once

#include "ui/canvas/control_mat.h"

// Objects leave the canvas before they are deleted, at the latest with this holder.
class PreviewObjects {
public:
    explicit PreviewObjects(CVX_VornControlMatUI& canvas) : canvas_(canvas) {}
    ~PreviewObjects() { Clear(); }
    PreviewObjects(const PreviewObjects&) = delete;
    PreviewObjects& operator=(const PreviewObjects&) = delete;

    void Show(ObjectPtr object, TemporaryList list); // in place of all others; none shows nothing
    void Add(ObjectPtr object, TemporaryList list);
    void AddLink(CVX_VornObject* object, TemporaryList list); // stays its owner's
    void Clear();

private:
    CVX_VornControlMatUI& canvas_;
    std::vector<ObjectPtr> owned_;
    bool is_shown_ = false;
};
