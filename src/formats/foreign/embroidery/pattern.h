// The stitches of an embroidery file, and the readers of the formats.
#pragma once

#include "geometry/point.h"

#include <cstdint>
#include <vector>

class FileCursor;

namespace embroidery {

enum class StitchKind { Move, Trim, Stitch }; // a trim may move too

struct CVX_StitchRecord {
    Point end; // in tenths of a millimeter
    StitchKind kind;
};

struct CVX_StitchBlock {
    uint32_t color = 0; // red in the lowest byte
    std::vector<CVX_StitchRecord> stitches{};
};

class CVX_FileEmbroideryPattern {
public:
    void Add(StitchKind kind, int dx, int dy); // opens a block when none is open
    void EndBlock();                           // the next has the same color
    void ChangeColor();                        // the next has the next one; nothing without an open block

    std::vector<uint32_t> colors; // in the order of use, before the first record; black when they run out
    std::vector<CVX_StitchBlock> blocks;
    bool y_upwards = true;
    bool repeats_last_stitch = true; // of a block that ends with one

private:
    void JoinLongStitch(Point step);

    Point needle_;
    size_t color_index_ = 0;
    bool is_block_open_ = false;
};

// What they can't read leaves the pattern without blocks; of a file that is cut off, the start is read.
using StitchReader = void (*)(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadPes(FileCursor& in, CVX_FileEmbroideryPattern& pattern); // and PEC
void ReadDst(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadExp(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadJef(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadSew(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadXxx(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadHus(FileCursor& in, CVX_FileEmbroideryPattern& pattern);
void ReadVip(FileCursor& in, CVX_FileEmbroideryPattern& pattern);

} // namespace embroidery
