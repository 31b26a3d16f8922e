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

// A long stitch comes as equal jumps and a stitch, which may be what is left of the way. Each is rounded by itself.
void CVX_FileEmbroideryPattern::JoinLongStitch(Point step)
{
    constexpr double Rounding = 1.5, ShortestDivided = 80;
    std::vector<CVX_StitchRecord>& stitches = blocks.back().stitches;
    if (stitches.size() < 2 || stitches.back().kind != StitchKind::Move)
        return;
    const Point piece = stitches.back().end - stitches[stitches.size() - 2].end;
    size_t jump = stitches.size();
    while (jump > 1 && stitches[jump - 1].kind == StitchKind::Move &&
           AreNear(stitches[jump - 1].end - stitches[jump - 2].end, piece, Rounding))
        --jump;
    const double slack = Rounding + 0.5 * static_cast<double>(stitches.size() - jump); // the jumps' rounding adds up
    const bool is_rest = Distance(stitches[jump - 1].end, needle_ + step) > ShortestDivided && Dot(piece, step) > 0 &&
                         Length(step) > 2 * Rounding && // a shorter one has no certain direction
                         Length(step) < Length(piece) + slack && std::abs(Cross(piece, step)) < slack * Length(piece);
    if (stitches[jump - 1].kind == StitchKind::Stitch && (is_rest || AreNear(piece, step, Rounding)))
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
