#include "formats/pdf/reader/shading.h"

#include <algorithm>
#include <cmath>
#include <set>

namespace vxpdf {

namespace {

using Stop = CVX_PDFParser_Gradient::Stop;

constexpr size_t MostCorners = 512;
constexpr size_t MostFunctions = 32;
constexpr double EdgeWidth = 1e-5; // between the two stops of a sudden change

bool LookAlike(uint32_t a, uint32_t b)
{
    return std::ranges::all_of(std::array{0, 8, 16},
                               [&](int shift) { return std::abs(int(a >> shift & 255) - int(b >> shift & 255)) <= 2; });
}

// There is one function for the color, or one for each of its components.
std::vector<Stop> MakeStops(Value definition, double low, double high, const CVX_PdfColorSpace& space)
{
    std::vector<std::unique_ptr<CVX_PDFParser_Function>> functions;
    std::set<double> offsets = {0, 1};
    for (size_t i = 0; i < std::clamp<size_t>(definition.Size(), 1, MostFunctions); ++i) {
        if (!functions.emplace_back(CreatePdfFunction(definition.IsArray() ? definition.At(i) : definition)))
            return {};
        for (const double corner : functions.back()->GetCorners()) {
            if (const double offset = (corner - low) / (high - low); offset > 0 && offset < 1)
                offsets.insert(offset);
        }
    }
    if (offsets.size() > MostCorners) {
        offsets.clear();
        for (size_t i = 0; i <= MostCorners; ++i)
            offsets.insert(double(i) / MostCorners);
    }

    const auto color_at = [&](double offset) {
        std::vector<double> color;
        for (const auto& function : functions)
            std::ranges::copy(function->Evaluate(std::lerp(low, high, offset)), std::back_inserter(color));
        return ToPacked(space.ToRgbWithoutProfile(color));
    };
    std::vector<Stop> stops;
    for (const double offset : offsets) {
        const uint32_t color = color_at(offset + 1e-9); // rounding must not put it before its corner
        if (!stops.empty() && offset - EdgeWidth > stops.back().offset) {
            if (const uint32_t before = color_at(offset - EdgeWidth); !LookAlike(before, color))
                stops.push_back({offset - EdgeWidth, before});
        }
        stops.push_back({offset, color});
    }
    return stops;
}

} // namespace

bool CVX_PDFParser_Gradient::Parse(Value dictionary, const CVX_PdfColorSpace& space)
{
    if (space.components == 0 || !dictionary["ShadingType"])
        return false;
    type = dictionary["ShadingType"].Integer();
    if (type != Axial && type != Radial)
        return true;

    const std::vector<double> coords = dictionary["Coords"].Numbers();
    if (coords.size() != (type == Axial ? 4 : 6) || !dictionary["Function"])
        return false;
    start = {coords[0], coords[1]};
    end = {coords[coords.size() / 2], coords[coords.size() / 2 + 1]};
    if (type == Radial) {
        start_radius = coords[2];
        end_radius = coords[5];
    }
    std::vector<double> domain = dictionary["Domain"].Numbers();
    if (domain.size() != 2 || domain[0] == domain[1])
        domain = {0, 1};
    stops = MakeStops(dictionary["Function"], domain[0], domain[1], space);
    return true;
}

} // namespace vxpdf
