// Finds objects by their ids, without a walk over the page for those that the history has met.
#pragma once

#include "document/objects/object.h"

#include <unordered_map>

class ObjectFinder : public CVX_ObjectObserver {
public:
    void Remember(CVX_VornObject& object);
    void RememberAll(CVX_VornObject& object); // and what lies below it

    CVX_VornObject* Recall(int32_t id) const; // wherever it is now; none once it is deleted
    CVX_VornObject* RecallOn(const CVX_VornPage& page, int32_t id) const;

    // The root too. Each page is searched once at most until BeginReplay is called again.
    CVX_VornObject* Find(const CVX_VornPage& page, int32_t id);
    void BeginReplay() { searched_pages_.clear(); }

    void OnObjectDeleted(const CVX_VornObject& object) override;

private:
    std::unordered_map<int32_t, CVX_VornObject*> objects_;
    std::unordered_map<const CVX_VornObject*, int32_t> ids_;
    std::vector<const CVX_VornPage*> searched_pages_;
};
