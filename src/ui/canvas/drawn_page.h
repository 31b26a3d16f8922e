// Remembers how the objects of a page were drawn, to tell where an edit has changed something.
#pragma once

#include "geometry/point.h"

#include <chrono>
#include <cstdint>
#include <vector>

class CVX_VornObject;
class CVX_VornPage;

class DrawnPage {
public:
    // The areas that differ from the last call, as they were and as they are; in internal units. The object that a tool
    // has in hand counts as none.
    std::vector<Bounds> TakeChanges(const CVX_VornPage& page, const CVX_VornObject* in_hand);
    void NoteDrawn(const Bounds& area); // meanwhile: what came there may be gone by the next call

    bool MayShowImages() const;

    // About how long the objects in these areas take to be drawn
    std::chrono::microseconds EstimateDrawing(const std::vector<Bounds>& areas) const;

private:
    struct Entry {
        uint64_t look;
        Bounds ink;
        size_t points;
        double stroke_width;
        bool is_image;
    };
    static void Collect(const CVX_VornObject& object, const CVX_VornObject* in_hand, std::vector<Entry>& entries);

    std::vector<Entry> entries_; // back to front
    std::vector<Bounds> drawn_since_;
};
