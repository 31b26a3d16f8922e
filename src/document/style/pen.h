// Named colors that a plotter with pens draws with, and the sets that they are kept in.
#pragma once

#include "foundation/color.h"
#include "foundation/file_path.h"
#include "foundation/wide_buffer.h"

#include <atomic>
#include <memory>
#include <vector>

// Objects hold copies: a pen that is renamed leaves them as they were.
struct CVX_VornPen {
    void CopyFrom(const CVX_VornPen& other); // all but the holder

    int32_t holder = 0; // of the machine, while a job is cut
    CVX_VornColor color;
    CVX_WideBuffer name, set_name;
    int32_t identifier = ++last_identifier;
    int32_t set_number = 0;

    inline static std::atomic<int32_t> last_identifier = 0;
};

class CVX_VornPenSet {
public:
    void AddPen(std::unique_ptr<CVX_VornPen> pen);
    const CVX_VornPen* FindPen(const CVX_VornPen& pen) const; // of the same name and color, as files keep them
    const CVX_VornPen* FindNearest(const CVX_VornColor& color, double& distance) const; // `distance` is squared

    // The file becomes the set's own; without one that is written.
    bool Load(const CVX_FilePath& from);
    bool Save(const CVX_FilePath* to = nullptr);

    CVX_WideBuffer name;
    bool locked = false; // the user may not change it
    std::vector<std::unique_ptr<CVX_VornPen>> pens;
    CVX_FilePath file;
    int32_t number = ++last_number;

    inline static std::atomic<int32_t> last_number = 0;
};

class CVX_VornPenLibrary {
public:
    CVX_VornPenLibrary();

    const CVX_VornPen* FindNearestPen(const CVX_VornColor& color) const;
    // A set takes the place of one of its name from another folder. In one folder several may share a name.
    void LoadFolder(const CVX_FilePath& from);

    std::vector<std::unique_ptr<CVX_VornPenSet>> sets;
    CVX_VornPenSet* default_set = nullptr; // only tests ask for it
    CVX_VornPenSet other;                  // pens of no set, which aren't saved
    CVX_FilePath folder;
};

CVX_VornPenLibrary& GetDefaultPenLibrary(); // workers read it, so it changes only while none runs
