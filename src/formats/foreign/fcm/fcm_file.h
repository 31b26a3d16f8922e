// FCM, the file of Brother's ScanNCut machines: pieces, each with paths that count in hundredths of a millimeter from
// its center, y downwards.
#pragma once

#include "foundation/flags.h"
#include "geometry/point.h"

#include <string>
#include <vector>

class FileCursor;

enum class FcmFlag : uint32_t { Open = 1, Cut = 2, Draw = 4, Circle = 0x10 };
using FcmFlags = Flags<FcmFlag>;

struct FcmPoint {
    int32_t x = 0, y = 0;
};

struct CVX_FcmSegmentList {
    enum class Kind : uint32_t { Lines = 0, Curves = 1 };

    Kind kind = Kind::Lines;
    std::vector<FcmPoint> points{}; // three for each curve
};

struct CVX_FcmPath {
    void AddPoint(CVX_FcmSegmentList::Kind kind, FcmPoint point); // to the last list, if that is of the kind

    FcmFlags flags{};
    FcmPoint start{}; // the center of a circle
    int32_t radius = 0;
    std::vector<CVX_FcmSegmentList> lists{};
};

struct CVX_FcmPiece {
    FcmPoint FromCenter(Point millimeters) const;

    Bounds box{}; // in millimeters. Of a piece that was read only the center is known.
    std::vector<CVX_FcmPath> paths{};
};

struct CVX_FcmFile {
    static constexpr int ThumbnailWidth = 92, ThumbnailHeight = 100;

    std::string Write() const;
    bool Read(FileCursor& in); // the pieces; false when they aren't all there, and those before the fault stay

    std::wstring name{};
    std::string thumbnail{}; // a BMP file with one bit for each pixel
    std::vector<CVX_FcmPiece> pieces{};
};
