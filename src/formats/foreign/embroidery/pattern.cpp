#include "formats/foreign/embroidery/pattern.h"

namespace embroidery {

void CVX_FileEmbroideryPattern::Add(StitchKind kind, int dx, int dy)
{
    if (!is_block_open_)
        blocks.push_back({color_index_ < colors.size() ? colors[color_index_] : 0});
    is_block_open_ = true;
    Pass(dx, dy);
    blocks.back().stitches.push_back({needle_, kind});
}

void CVX_FileEmbroideryPattern::Pass(int dx, int dy)
{
    needle_ += {double(dx), double(dy)};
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
