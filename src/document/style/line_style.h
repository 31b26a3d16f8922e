// Dash patterns. Objects link to those of one list, which keeps them until the program ends.
#pragma once

#include "foundation/file_path.h"
#include "platform/drawing/drawing.h"

#include <array>
#include <memory>
#include <vector>

struct CVX_VornLineStyle {
    void Normalize();                                  // counts the lengths, and repeats the last one when they are odd
    bool Equals(const CVX_VornLineStyle& other) const; // in what is used
    std::vector<double> GetPattern() const;            // dashes and gaps in turn; none for a solid line
    void DrawPreview(HDC dc, const CVX_Rect& area) const; // with its pen; the lengths are pixels

    std::array<double, 10> lengths{}; // a dash, a gap and so on, up to the first 0
    int32_t stroke_sz = 0;            // how many there are; none is a solid line
    bool stroke_custom = false;       // the user made it
};

// Importers use it on their threads.
class CVX_VornLineStyleList {
public:
    std::vector<CVX_VornLineStyle*> GetStyles() const;
    void AddBuiltInStyles();
    CVX_VornLineStyle* Add(std::unique_ptr<CVX_VornLineStyle> style);
    CVX_VornLineStyle* FindEqual(const CVX_VornLineStyle& style) const;
    // For readers of documents: the style that equals a stored one. One of the user's own is added when it's missing.
    CVX_VornLineStyle* FindStored(CVX_VornLineStyle stored);
    CVX_VornLineStyle* GetScoreStyle() const; // of what old documents score, which is cut as a dashed line now

    // The user's styles, in a file of the folder
    bool Load(); // adds those that aren't there yet
    bool Save() const;

    CVX_FilePath folder;

private:
    std::vector<std::unique_ptr<CVX_VornLineStyle>> styles_;
};

CVX_VornLineStyleList& GetLineStyleList();
