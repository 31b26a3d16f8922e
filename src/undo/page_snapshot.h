// A whole page before or after an edit, object by object: what an edit has left alone is neither stored nor read again.
#pragma once

#include "undo/undo_format.h"

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class PageSnapshot {
public:
    PageSnapshot(const CVX_VornPage& page, HeldPictures& pictures);
    PageSnapshot(const PageSnapshot&) = delete;
    PageSnapshot& operator=(const PageSnapshot&) = delete;

    bool HasSameContent(const PageSnapshot& other) const; // whatever is selected

    // The document of this side of an edit, with all that the other side doesn't have.
    void WriteDocument(CVX_XmlWriter& out, const PageSnapshot& other) const;

private:
    // An object; or a group by itself, whose text has a mark in the place of those that lie in it. They follow it.
    struct Unit {
        int32_t id;
        bool is_group;
        size_t end;       // the next one beside it, if there is any
        size_t container; // the group that it lies in; none for a layer
        std::string_view text;
    };

    void AddUnits(const CVX_VornObject& container, size_t unit_of_container, int depth,
                  std::vector<const CVX_VornObject*>& objects);
    void WriteUnits(const std::vector<const CVX_VornObject*>& objects, CVX_VornProject& project,
                    HeldPictures& pictures);
    bool IsSame(size_t unit, const PageSnapshot& other, size_t match) const;
    size_t Find(int32_t id, size_t expected) const; // the number of all units when it is none
    // Those that lie in the same container, from one on up to another, compared with a container of the other side
    void WriteChanges(CVX_XmlWriter& out, size_t from, size_t to, const PageSnapshot& other, size_t container) const;

    std::string head_, tail_; // what of the page's element stands around its objects
    std::vector<Unit> units_; // back to front
    std::vector<std::string> texts_;
    mutable std::unordered_map<int32_t, size_t> places_; // of all units, once one isn't where it is expected
};

// Leads the page to the side of an edit that the document describes. When it can't be read, nothing changes.
bool RestorePage(CVX_VornPage& page, std::string_view document, HeldPictures& pictures);

void RestoreSelection(CVX_VornPage& page, const CVX_XmlElement& element, ObjectFinder& finder);
