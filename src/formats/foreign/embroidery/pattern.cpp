#include "formats/foreign/embroidery/pattern.h"

namespace embroidery {

void CVX_FileEmbroideryPattern::Add(StitchKind kind, int dx, int dy)
{
    if (!is_block_open_)
        blocks.push_back({color_index_ < colors.size() ? colors[color_index_] : 0});
    is_block_open_ = true;
    const Point step = {double(dx), double(dy)};
    if (kind == StitchKind::Stitch)
        JoinLongStitch(step);
    needle_ += step;
    blocks.back().stitches.push_back({needle_, kind});
}

// A stitch that is too long for one record comes as equal jumps and a stitch.
void CVX_FileEmbroideryPattern::JoinLongStitch(Point step)
{
    constexpr double Rounding = 1.5;
    std::vector<CVX_StitchRecord>& stitches = blocks.back().stitches;
    size_t jump = stitches.size();
    while (jump > 1 && stitches[jump - 1].kind == StitchKind::Move &&
           AreNear(stitches[jump - 1].end - stitches[jump - 2].end, step, Rounding))
        --jump;
    if (jump > 0 && stitches[jump - 1].kind == StitchKind::Stitch)
        stitches.resize(jump);
}

void CVX_FileEmbroideryPattern::EndBlock()
{
    if (is_block_open_)
        Add(StitchKind::Move, 0, 0);
    is_block_open_ = false;
}

void CVX_FileEmbroideryPattern::ChangeColor()
{
    color_index_ += is_block_open_;
    EndBlock();
}

} // namespace embroidery
