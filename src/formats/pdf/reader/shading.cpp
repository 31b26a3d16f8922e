/*
 * Reduces each kind of shading to a gradient with stops or to a single color. Parse reads the type
 * and hands functions of the place to a search for an axial or radial form, and meshes to an
 * averaging of their corner colors. What is axial or radial from the start gets its stops from the
 * corners of its functions. The steps share `type` and `stops`: a search that succeeds changes the
 * type and fills the stops, by which Parse knows that there are no coordinates to read.
 */
#include "formats/pdf/reader/shading.h"

#include "foundation/encodings/bit_reader.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

namespace vxpdf {

namespace {

using Stop = CVX_PDFParser_Gradient::Stop;

constexpr size_t MostCorners = 512;
constexpr size_t MostFunctions = 32;
constexpr double EdgeWidth = 1e-5; // between the two stops of a sudden change

// Compares the three lower bytes one by one and ignores the highest. 0x102030 and 0x122030 are
// alike, 0x102030 and 0x132030 are not.
bool LookAlike(uint32_t a, uint32_t b)
{
    return std::ranges::all_of(std::array{0, 8, 16},
                               [&](int shift) { return std::abs(int(a >> shift & 255) - int(b >> shift & 255)) <= 2; });
}

// There is one function for the color, or one for each of its components.
class ColorFunction {
public:
    // Keeps a reference to the space, which must outlive this object. A single function counts as
    // a list of one.
    ColorFunction(Value definition, const CVX_PdfColorSpace& space) : space_(space)
    {
        for (size_t i = 0; i < std::clamp<size_t>(definition.Size(), 1, MostFunctions); ++i) {
            if (!parts.emplace_back(CreatePdfFunction(definition.IsArray() ? definition.At(i) : definition))) {
                parts.clear();
                return;
            }
        }
    }
    uint32_t GetColor(std::span<const double> inputs) const
    {
        // The results are joined in the order of the functions, so one function with three results
        // and three with one each give the same components.
        std::vector<double> color;
        for (const auto& function : parts)
            std::ranges::copy(function->Evaluate(inputs), std::back_inserter(color));
        return ToPacked(space_.ToRgbWithoutProfile(color));
    }

    std::vector<std::unique_ptr<CVX_PDFParser_Function>> parts; // none if one is faulty

private:
    const CVX_PdfColorSpace& space_;
};

std::vector<Stop> MakeStops(Value definition, double low, double high, const CVX_PdfColorSpace& space)
{
    const ColorFunction function(definition, space);
    if (function.parts.empty())
        return {};
    // The ends are always stops. A corner is scaled from the domain to 0 to 1: with a domain of 0
    // to 2, the corner 0.5 becomes the offset 0.25.
    std::set<double> offsets = {0, 1};
    for (const auto& part : function.parts) {
        for (const double corner : part->GetCorners()) {
            if (const double offset = (corner - low) / (high - low); offset > 0 && offset < 1)
                offsets.insert(offset);
        }
    }
    // Too many corners are replaced by 513 even offsets, which bounds the work and the number of
    // stops.
    if (offsets.size() > MostCorners) {
        offsets.clear();
        for (size_t i = 0; i <= MostCorners; ++i)
            offsets.insert(double(i) / MostCorners);
    }

    const auto color_at = [&](double offset) { return function.GetColor({{std::lerp(low, high, offset)}}); };
    std::vector<Stop> stops;
    for (const double offset : offsets) {
        const uint32_t color = color_at(offset + 1e-9); // rounding must not put it before its corner
        // Where the color jumps, a second stop just before the corner keeps the old color, so that
        // the change isn't spread over the whole stretch since the last stop. The condition keeps
        // the offsets ascending.
        if (!stops.empty() && offset - EdgeWidth > stops.back().offset) {
            if (const uint32_t before = color_at(offset - EdgeWidth); !LookAlike(before, color))
                stops.push_back({offset - EdgeWidth, before});
        }
        stops.push_back({offset, color});
    }
    return stops;
}

} // namespace

// Some programs write gradients as functions of the place: along x or y, or around the middle.
void CVX_PDFParser_Gradient::FindFormOfFunction(Value dictionary, const CVX_PdfColorSpace& space)
{
    std::vector<double> domain = dictionary["Domain"].Numbers();
    if (domain.size() != 4)
        domain = {0, 1, 0, 1};
    const ColorFunction function(dictionary["Function"], space);
    if (function.parts.empty() || dictionary["Matrix"])
        return;
    const Point low = {domain[0], domain[2]}, high = {domain[1], domain[3]};
    // Reaches from the origin to the farthest corner of the domain: for -1 to 1 in both directions
    // it is about 1.414.
    const double radius = std::hypot(std::max(-low.x, high.x), std::max(-low.y, high.y));

    // `share` leads along the gradient, `other` across it.
    using Place = std::function<Point(double share, double other)>;
    const auto along_x = [&](double share, double other) {
        return Point{std::lerp(low.x, high.x, share), std::lerp(low.y, high.y, other)};
    };
    const auto along_y = [&](double share, double other) { return along_x(other, share); };
    // The middle is the origin of the coordinates, not the center of the domain. `other` times 7
    // is an angle in radians, a little more than a full turn at 1.
    const auto around_middle = [&](double share, double other) {
        return Point{std::cos(other * 7), std::sin(other * 7)} * (radius * share);
    };
    const auto list_places = [&](const Place& place, double share) { // for which the function is made
        std::vector<Point> places;
        for (double other = 0.05; other < 1; other += 0.1) {
            const Point at = place(share, other);
            if (at.x >= low.x && at.x <= high.x && at.y >= low.y && at.y <= high.y)
                places.push_back(at);
        }
        return places;
    };
    const auto color_at = [&](Point at) { return function.GetColor({{at.x, at.y}}); };
    // Tries 15 shares between the ends. At each, the colors across the gradient must look like the
    // first one; a share without places in the domain passes, and places[0] isn't touched then.
    const auto is_form = [&](const Place& place) {
        constexpr int tries = 16;
        for (int i = 1; i < tries; ++i) {
            const std::vector<Point> places = list_places(place, double(i) / tries);
            const auto looks_alike = [&](Point at) { return LookAlike(color_at(at), color_at(places[0])); };
            if (!std::ranges::all_of(places, looks_alike))
                return false;
        }
        return true;
    };
    const auto take = [&](Type form, const Place& place, Point to, double to_radius) {
        type = form;
        start = form == Axial ? low : Point();
        end = to;
        end_radius = to_radius;
        constexpr int steps = 255;
        for (int i = 0; i <= steps; ++i) {
            const double offset = double(i) / steps;
            // Circles near the full radius may have no sampled place within the domain, and get no
            // stop.
            if (const std::vector<Point> places = list_places(place, offset); !places.empty())
                stops.push_back({offset, color_at(places[0])});
        }
    };
    // A function of one even color passes the first test already. If no form fits, the type stays
    // ByFunction and the color at the center of the domain stands for the whole.
    if (is_form(along_x))
        take(Axial, along_x, {high.x, low.y}, 0);
    else if (is_form(along_y))
        take(Axial, along_y, {low.x, high.y}, 0);
    else if (is_form(around_middle))
        take(Radial, around_middle, {}, radius);
    else
        stops = {{0, color_at(along_x(0.5, 0.5))}};
}

// Of the corners of its triangles or patches, behind whose flags and places the colors stand
void CVX_PDFParser_Gradient::FindMeanColor(Value mesh, const CVX_PdfColorSpace& space)
{
    constexpr int most = 100'000;
    const std::string data = mesh.Stream().value_or("");
    const ColorFunction function(mesh["Function"], space);
    const auto bits = [&](const char* key) { return std::clamp(mesh[key].Integer(), 1, 32); };
    const int flag_bits = type == Lattice ? 0 : bits("BitsPerFlag");
    const int place_bits = 2 * bits("BitsPerCoordinate"), color_bits = bits("BitsPerComponent");
    const bool has_patches = type == CoonsPatches || type == TensorPatches;
    // Sums up the components, or the single input of the function where there is one.
    std::vector<double> mean(function.parts.empty() ? space.components : 1);
    double corners = 0;
    uint64_t at = 0;
    for (int part = 0; part < most; ++part) {
        // A patch that continues another one shares an edge with it, so it brings 4 places and 2
        // colors less: a Coons patch has 8 and 2 instead of 12 and 4.
        const bool continues = has_patches && (BitsAt(data, at, flag_bits) & 3) != 0; // from an edge of the last patch
        const int places = !has_patches ? 1 : (type == CoonsPatches ? 12 : 16) - 4 * continues;
        const int colors = !has_patches ? 1 : continues ? 2 : 4;
        at += flag_bits + places * place_bits;
        // A part that is cut off doesn't count, and the mean of those before it stands.
        if (at + colors * mean.size() * color_bits > 8 * data.size())
            break;
        for (size_t i = 0; i < colors * mean.size(); ++i, at += color_bits)
            mean[i % mean.size()] += BitsAt(data, at, color_bits);
        corners += colors;
        // The next part begins at a full byte.
        at = (at + 7) / 8 * 8;
    }
    if (corners == 0)
        return;
    std::vector<double> ranges = mesh["Decode"].Numbers(); // of the places first
    // Four numbers for x and y come first, then a pair for each component. With 8 bits and the
    // range 0 to 1, a sum of 510 over 4 corners gives 127.5 / 255 = 0.5. Missing ranges become 0.
    ranges.resize(4 + 2 * mean.size());
    for (size_t i = 0; i < mean.size(); ++i)
        mean[i] = std::lerp(ranges[4 + 2 * i], ranges[5 + 2 * i], mean[i] / corners / (std::exp2(color_bits) - 1));
    stops = {{0, function.parts.empty() ? ToPacked(space.ToRgbWithoutProfile(mean)) : function.GetColor(mean)}};
}

// Expects a fresh gradient, since stops that are there already would end it early. True doesn't
// promise stops: a faulty function or a mesh without complete corners leaves them empty.
bool CVX_PDFParser_Gradient::Parse(Value dictionary, const CVX_PdfColorSpace& space)
{
    if (space.components == 0 || !dictionary["ShadingType"])
        return false;
    type = dictionary["ShadingType"].Integer();
    if (type == ByFunction)
        FindFormOfFunction(dictionary, space);
    else if (type >= Triangles && type <= TensorPatches)
        FindMeanColor(dictionary, space);
    if ((type != Axial && type != Radial) || !stops.empty())
        return true;

    const std::vector<double> coords = dictionary["Coords"].Numbers();
    if (coords.size() != (type == Axial ? 4 : 6) || !dictionary["Function"])
        return false;
    start = {coords[0], coords[1]};
    // The second point begins at half of the list: at 2 of x0 y0 x1 y1, at 3 of x0 y0 r0 x1 y1 r1.
    end = {coords[coords.size() / 2], coords[coords.size() / 2 + 1]};
    if (type == Radial) {
        start_radius = coords[2];
        end_radius = coords[5];
    }
    std::vector<double> domain = dictionary["Domain"].Numbers();
    // MakeStops divides by the length of the domain, so an empty one can't be used.
    if (domain.size() != 2 || domain[0] == domain[1])
        domain = {0, 1};
    stops = MakeStops(dictionary["Function"], domain[0], domain[1], space);
    return true;
}

} // namespace vxpdf
