// For templates that hold the rows of all machines, of which each machine shows some.
#pragma once

#include "ui/toolkit/window.h"

#include <vector>

class CVX_Dialog;

// Moves what is shown up into the place of rows that are hidden, and left into the place of hidden items at the
// beginning of a row. Frames shrink along.
class ClosingRows {
public:
    // Once, while the items stand as in the template: all of the dialog's, or those in one frame, which keeps its size.
    void Take(const CVX_Dialog& dialog, ItemId frame_id = {});
    int Close(); // whenever items were shown or hidden; how many pixels that has saved

private:
    struct Item {
        CVX_Window window;
        CVX_Rect area;
    };
    struct Row {
        int top, bottom;
        std::vector<Item> items; // from the left
    };

    std::vector<Row> rows_; // from the top
    std::vector<Item> frames_;
};
