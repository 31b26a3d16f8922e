// Texts, effects and dashes turned into plain shapes; open paths joined where their ends meet.
#pragma once

#include "document/effects/object_utils.h"
#include "document/effects/refitting.h"

enum class GlyphContainer { Group, Folder }; // what a text becomes

class CVX_VornObjectUtilsPath : public CVX_VornObjectUtilsBase {
public:
    // In their places. Pictures stay, and groups around what they hold.
    ObjectLinks ConvertToPaths(); // what stands for the sources afterwards
    CVX_VornObject* ConvertObject(CVX_VornObject& object, GlyphContainer container = GlyphContainer::Group); // likewise

    // Results that lie nowhere
    static ShapePtr ConvertShape(CVX_VornObject& shape);
    static ObjectPtr ConvertText(const CVX_VornObject& text, GlyphContainer container = GlyphContainer::Group);

    // Ends meet within 0.8 internal units; those in the same place are joined first. Needs two objects at least. Those
    // that lose all their contours are deleted, and those that are a single point. Says how many joins were made.
    int JoinPaths();
};

// The same for contours that no objects have yet. Lists that lose all stay, and are empty.
int JoinPathLists(const std::vector<CVX_VornPathList*>& lists);

// Plain shapes for all below the sources, which stay as they are
struct CVX_ShapeCopyOptions {
    bool folders = false;    // for each container; else all copies lie side by side
    bool keep_group = false; // also around a single copy
};

class CVX_VornObjectUtilsShapeCopy : public CVX_VornObjectUtilsBase {
public:
    ObjectPtr CopyShapes(const CVX_ShapeCopyOptions& options = {}) const; // none without any
};
