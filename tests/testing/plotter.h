// A simulated plotter. It reads HPGL, DM/PL and GP-GL in any mix, and drags a trailing blade along.
#pragma once

#include "foundation/file_path.h"
#include "geometry/bezier.h"
#include "geometry/plane.h"
#include "imaging/codecs/image_png.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

using Polylines = std::vector<std::vector<Point>>;

// How far the point of `lines` that is farthest from all `others` lies from them. Lines are tried every few steps.
inline double GetFarthestDistance(const Polylines& lines, const Polylines& others, double every = 8)
{
    double farthest = 0;
    const auto measure = [&](Point point) {
        double nearest = 1e9;
        for (const auto& other : others) {
            for (size_t i = 0; i < other.size() && nearest > farthest; ++i)
                nearest = std::min(nearest, DistancePointToSegment(point, other[i ? i - 1 : 0], other[i]));
        }
        farthest = std::max(farthest, nearest);
    };
    for (const auto& line : lines) {
        for (size_t i = 0; i < line.size(); ++i) {
            const Point from = line[i ? i - 1 : 0];
            const int pieces = static_cast<int>(std::min(Distance(from, line[i]) / every, 1000.0)) + 1;
            for (int piece = 1; piece <= pieces; ++piece)
                measure(from + (line[i] - from) * (1.0 * piece / pieces));
        }
    }
    return farthest;
}

class SimulatedPlotter {
public:
    explicit SimulatedPlotter(double blade_offset_in_steps = 0) : blade_offset(blade_offset_in_steps) {}

    // Whole commands. What it doesn't know it passes over.
    SimulatedPlotter& Read(std::string_view bytes)
    {
        while (!bytes.empty()) {
            if (SkipControlSequence(bytes))
                continue;
            const auto letters =
                std::ranges::find_if(bytes, [](char c) { return !std::isalpha(c & 0x7F); }) - bytes.begin();
            const std::string_view name = bytes.substr(0, std::max<size_t>(letters, 1));
            bytes.remove_prefix(name.size());
            Run(name, letters ? ReadNumbers(bytes) : std::vector<double>());
        }
        return *this;
    }

    // For decoders of other languages
    void MoveTo(Point point)
    {
        blade_down = false;
        position = axes(point);
    }
    void CutTo(Point point)
    {
        const Point from = std::exchange(position, axes(point));
        if (cuts.empty() && from != position)
            heading = Normalized(position - from); // nobody knows how the blade stood before the job
        Point tip = from - heading * blade_offset;
        if (!blade_down)
            cuts.push_back({tip});
        blade_down = true;
        // Step by step while the blade still swings round
        const Point direction = Normalized(position - from);
        for (double done = 1; blade_offset > 0 && done < Distance(from, position) + 1; ++done) {
            const Point holder = done < Distance(from, position) ? from + direction * done : position;
            heading = Normalized(holder - tip);
            tip = holder - heading * blade_offset;
            if (Distance(tip, cuts.back().back()) > 2)
                cuts.back().push_back(tip);
            if (Dot(heading, direction) > 0.99999)
                break;
        }
        cuts.back().push_back(position - heading * blade_offset);
    }

    Bounds GetCutBounds() const
    {
        Bounds bounds = cuts.empty() ? Bounds() : Bounds::Of(cuts[0][0]);
        for (const auto& cut : cuts) {
            for (const Point& point : cut)
                bounds.Include(point);
        }
        return bounds;
    }

    // What was cut, with the machine's x to the right and its y upwards
    bool SavePicture(std::wstring_view path, int size = 1000) const
    {
        const Bounds bounds = GetCutBounds();
        const double scale = (size - 20) / std::max({bounds.Width(), bounds.Height(), 1.0});
        CVX_Image image;
        image.Allocate(size, size, 24);
        for (int y = 0; y < size; ++y)
            std::fill_n(image.Row(y), size * 3, 255);
        for (const auto& cut : cuts) {
            for (size_t i = 1; i < cut.size(); ++i) {
                const int dots = static_cast<int>(Distance(cut[i - 1], cut[i]) * scale) + 1;
                for (int dot = 0; dot <= dots; ++dot) {
                    const Point at =
                        (cut[i - 1] + (cut[i] - cut[i - 1]) * (1.0 * dot / dots) - Point{bounds.left, bounds.top}) *
                        scale;
                    std::fill_n(image.Row(size - 10 - static_cast<int>(at.y)) + (10 + static_cast<int>(at.x)) * 3, 3,
                                0);
                }
            }
        }
        return WritePngFile(image, CVX_FilePath(path));
    }

    double blade_offset;
    std::function<Point(Point)> axes = [](Point numbers) { return numbers; }; // for machines that take y first, say
    Point heading = {0, 1};                                                   // of the blade

    Polylines cuts; // where the tip went
    Point position; // of the holder
    bool blade_down = false;
    int page_ends = 0;
    int broken_commands = 0; // moves with half a point

private:
    static bool SkipControlSequence(std::string_view& bytes)
    {
        const std::pair<std::string_view, std::string_view> sequences[] = {{"\x1B;@:", "END."},
                                                                           {"\x1B.", ":"},
                                                                           {"\x1B%", "X"},
                                                                           {"\x1B"
                                                                            "E",
                                                                            "E"},
                                                                           {"@PJL", "\n"}};
        for (const auto& [start, end] : sequences) {
            if (bytes.starts_with(start)) {
                bytes.remove_prefix(std::min(bytes.find(end), bytes.size() - end.size()) + end.size());
                return true;
            }
        }
        return false;
    }

    static std::vector<double> ReadNumbers(std::string_view& bytes)
    {
        std::vector<double> numbers;
        while (true) {
            bytes.remove_prefix(std::min(bytes.find_first_not_of(" ,"), bytes.size()));
            if (bytes.empty() || !(std::isdigit(bytes[0] & 0x7F) || bytes[0] == '-'))
                return numbers;
            const char* end =
                std::from_chars(bytes.begin(), bytes.end(), numbers.emplace_back(), std::chars_format::fixed).ptr;
            bytes.remove_prefix(std::max<size_t>(end - bytes.begin(), 1));
        }
    }

    // Whether it continues a curve, its four points, and a 0
    void CutCurve(const std::vector<double>& numbers)
    {
        if (numbers.size() != 10) {
            ++broken_commands;
            return;
        }
        const auto point = [&](size_t i) { return Point{numbers[1 + 2 * i], numbers[2 + 2 * i]}; };
        const CVX_BezierSegment curve = {point(0), point(1), point(2), point(3)};
        for (int i = 0; i <= 32; ++i)
            CutTo(curve.PointAt(i / 32.0));
    }

    void Run(std::string_view name, const std::vector<double>& numbers)
    {
        const bool up = name == "PU" || name == "U" || name == "UP" || name == "M", down = name == "PD" || name == "D";
        page_ends += name == "PG" || name == "@";
        if (name == "H") // home
            MoveTo({});
        if (name == "BZ")
            CutCurve(numbers);
        if (!up && !down)
            return;
        blade_down = blade_down && down;
        broken_commands += static_cast<int>(numbers.size() % 2);
        for (size_t i = 0; i + 1 < numbers.size(); i += 2) {
            if (up)
                MoveTo({numbers[i], numbers[i + 1]});
            else
                CutTo({numbers[i], numbers[i + 1]});
        }
    }
};
