// A page of a printed PDF file as poppler sees it.
#pragma once

#include "geometry/point.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>
#include <sstream>

// Places are in inches from the paper's top left corner.
class PrintedSheet {
public:
    explicit PrintedSheet(const std::wstring& pdf_path, int dots_per_inch = 254, int page = 1) : dots_(dots_per_inch)
    {
        const std::string path = "'" + ToUtf8(pdf_path) + "'";
        const std::string command = "pdftoppm -gray -singlefile -f " + std::to_string(page) + " -r " +
                                    std::to_string(dots_) + " " + path + " " + path;
        EXPECT_EQ(std::system(command.c_str()), 0);
        pixels_ = ReadWholeFile(pdf_path + L".pgm").value_or("");
        std::string kind;
        std::istringstream(pixels_.substr(0, 32)) >> kind >> width_ >> height_;
        pixels_.erase(0, pixels_.size() - size_t(width_) * height_);
        has_pictures = ReadWholeFile(pdf_path).value_or("").find("/Subtype /Image") != std::string::npos;
    }

    Bounds GetPaper() const { return {0, 0, width_ / double(dots_), height_ / double(dots_)}; }

    // Around all that is nearly black in an area
    std::optional<Bounds> FindInk(const Bounds& area) const
    {
        const auto dot = [this](double inches, int most) { return std::clamp(int(inches * dots_), 0, most); };
        int left = width_, top = height_, right = 0, bottom = 0;
        const int first = dot(area.left, width_), last = dot(area.right, width_);
        for (int y = dot(area.top, height_); y < dot(area.bottom, height_); y++) {
            const char* row = pixels_.data() + size_t(y) * width_;
            for (int x = first; x < last; x++) {
                if (static_cast<unsigned char>(row[x]) >= 100)
                    continue;
                left = std::min(left, x);
                top = std::min(top, y);
                right = std::max(right, x + 1);
                bottom = y + 1;
            }
        }
        const double dots = dots_;
        return right ? std::optional(Bounds{left / dots, top / dots, right / dots, bottom / dots}) : std::nullopt;
    }
    std::optional<Bounds> FindInk() const { return FindInk(GetPaper()); }

    // Whether there are both ink and paper that near
    bool HasEdgeAt(Point at, double reach) const
    {
        const auto dot = [this](double inches, int size) { return std::clamp(int(inches * dots_), 0, size - 1); };
        bool ink = false, paper = false;
        for (int y = dot(at.y - reach, height_); y <= dot(at.y + reach, height_); y++) {
            for (int x = dot(at.x - reach, width_); x <= dot(at.x + reach, width_); x++) {
                if (Distance(Point{x + 0.5, y + 0.5} / dots_, at) <= reach)
                    (static_cast<unsigned char>(pixels_[size_t(y) * width_ + x]) < 100 ? ink : paper) = true;
            }
        }
        return ink && paper;
    }

    bool has_pictures = false;

private:
    int dots_, width_ = 0, height_ = 0;
    std::string pixels_;
};

inline void ExpectInk(const std::optional<Bounds>& ink, const Bounds& expected, double millimeters = 0.15)
{
    ASSERT_TRUE(ink);
    EXPECT_NEAR(ink->left, expected.left, millimeters / 25.4);
    EXPECT_NEAR(ink->top, expected.top, millimeters / 25.4);
    EXPECT_NEAR(ink->right, expected.right, millimeters / 25.4);
    EXPECT_NEAR(ink->bottom, expected.bottom, millimeters / 25.4);
}
