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

// A long stitch comes as equal jumps and a stitch, which takes what their rounding has left. Behind jumps of full
// length it may be any rest of the way.
void CVX_FileEmbroideryPattern::JoinLongStitch(Point step)
{
    constexpr double Rounding = 1.5, FullLength = 79;
    std::vector<CVX_StitchRecord>& stitches = blocks.back().stitches;
    if (stitches.size() < 2 || stitches.back().kind != StitchKind::Move)
        return;
    const Point piece = stitches.back().end - stitches[stitches.size() - 2].end;
    size_t jump = stitches.size();
    while (jump > 1 && stitches[jump - 1].kind == StitchKind::Move &&
           AreNear(stitches[jump - 1].end - stitches[jump - 2].end, piece, Rounding))
        --jump;
    const auto jumps = static_cast<double>(stitches.size() - jump);
    const bool is_rest = std::max(std::abs(piece.x), std::abs(piece.y)) >= FullLength && Dot(piece, step) > 0 &&
                         Length(step) > 2 * Rounding && // a shorter one has no certain direction
                         Length(step) < Length(piece) &&
                         std::abs(Cross(piece, step)) < (Rounding + 0.5 * jumps) * Length(piece);
    if (stitches[jump - 1].kind == StitchKind::Stitch && (is_rest || AreNear(piece, step, 0.5 + jumps)))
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
