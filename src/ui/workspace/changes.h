// How bars, panels and other windows hear that what they show has changed.
#pragma once

#include "foundation/flags.h"

#include <functional>

class CVX_VornWorkspaceUI;

enum class Change : uint32_t {
    Projects = 1 << 0,  // which are open, their names and their order
    Project = 1 << 1,   // another one is current, or none; comes with all that a project holds
    Pages = 1 << 2,     // of the current project: which there are, their names and their order
    Page = 1 << 3,      // another one is current; comes with Objects and Selection
    Objects = 1 << 4,   // on the current page: any may have come, gone or changed
    Selection = 1 << 5, // what is selected, or its values
    Dragged = 1 << 6,   // place or size of the selection, at each step of a drag
    History = 1 << 7,   // what can be undone and redone
    Tool = 1 << 8,
    Zoom = 1 << 9,
    Mat = 1 << 10, // its size, material, orientation or template
    Units = 1 << 11,
    Cutter = 1 << 12,          // the user's cutters, or the current one
    Switches = 1 << 13,        // one that a menu ticks: grid, outlines, snapping, what to align to
    Preferences = 1 << 14,     // any of them, also the lists of mat sizes and layouts
    GlyphAttributes = 1 << 15, // CurrentGlyphAttributes
    Fonts = 1 << 16,           // all that can be chosen: earlier entries of that list are gone
    FontLists = 1 << 17,       // favorites, packages, or the fonts of the project
    Clipboard = 1 << 18,
    RecentProjects = 1 << 19,
    Commands = 1 << 20, // which of them are enabled
    Status = 1 << 21,
    SelectionAnnounced = 1 << 22, // the user has chosen objects or none: panels that follow the selection come forward
};
using Changes = Flags<Change>;

// Calls its handler for as long as it lives. Changes are gathered and told together once the current message is done,
// before any further input or drawing: a handler runs once for a whole command, and never inside an edit of its own.
//
//     ChangeWatch watch_{workspace, Change::Selection | Change::Units, [this](Changes) { DataToControls(); }};
class ChangeWatch {
public:
    ChangeWatch(CVX_VornWorkspaceUI& workspace, Changes wanted, std::function<void(Changes)> handler);
    ~ChangeWatch();
    ChangeWatch(const ChangeWatch&) = delete;
    ChangeWatch& operator=(const ChangeWatch&) = delete;

private:
    friend class CVX_VornWorkspaceUI;

    CVX_VornWorkspaceUI& workspace_;
    const Changes wanted_;
    const std::function<void(Changes)> handler_;
};
