// The tracers' way to potrace: a bitmap goes in, contours come out as a shape or as SVG text.
#pragma once

#include "document/objects/group.h"
#include "operations/tracing/trace_params.h"

#include <potracelib.h>

// A set bit is foreground.
class TraceBits {
public:
    TraceBits(int width, int height); // all background
    bool IsValid() const { return words_ != nullptr; }

    // Adds to the foreground what the function says of each x of the row.
    template<class IsForeground>
    void AddRow(int y, IsForeground is_foreground)
    {
        uint8_t* flags = flags_.data();
        for (int x = 0, width = bitmap_.w; x < width; ++x)
            flags[x] = is_foreground(x);
        PackRow(y);
    }
    void Clear();

    const potrace_bitmap_t& Get() const { return bitmap_; }

private:
    void PackRow(int y);

    potrace_bitmap_t bitmap_;
    std::unique_ptr<potrace_word[]> words_;
    std::vector<uint8_t> flags_; // 0 or 1 for each pixel of a row, up to the end of its last word
};

class TracedContours {
public:
    TracedContours(const TraceBits& bits, const CVX_TraceParams& params);
    bool IsValid() const { return is_valid_; }

    std::unique_ptr<CVX_VornObjectShape> BuildShape() const;

    enum class Rows { TopFirst, BottomFirst };                // as they were put into the bitmap
    bool WriteSvg(const CVX_FilePath& file, Rows rows) const; // one path element, in a document of the bitmap's size

private:
    std::unique_ptr<potrace_state_t, void (*)(potrace_state_t*)> state_;
    bool is_valid_ = true;
    double scale_;
    int width_, height_;
};
