// The functions that give the colors of shadings and tints.
#pragma once

#include "formats/pdf/reader/document.h"

#include <cstdint>
#include <span>

namespace vxpdf {

class CVX_PDFParser_Function {
public:
    virtual ~CVX_PDFParser_Function() = default;

    std::vector<double> Evaluate(std::span<const double> inputs) const; // empty when it fails
    std::vector<double> Evaluate(double input) const { return Evaluate({&input, 1}); }

    // First inputs between which the function runs straight, or nearly so; the ends of the domain are among them.
    virtual std::vector<double> GetCorners() const;

    std::vector<double> domain, range; // pairs of limits; of the domain one at least

protected:
    virtual std::vector<double> Compute(std::span<const double> inputs) const = 0; // they lie in the domain
};

std::unique_ptr<CVX_PDFParser_Function> CreatePdfFunction(Value dictionary); // none when it can't be read

// The number at that place among numbers of 1 to 32 bits each, highest bit first. Missing bytes count as 0.
uint32_t GetSample(std::string_view data, uint64_t index, int bits);

} // namespace vxpdf
