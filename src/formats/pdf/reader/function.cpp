/*
 * Reads function dictionaries and evaluates them. Create picks a class by FunctionType; the
 * template Parse fills domain and range first, since the classes' own Parse methods rely on them.
 * Evaluate holds the inputs to the domain, lets Compute work out the result and holds that to the
 * range. A stitching function owns further functions made by Create, and one Allowance goes by
 * reference through the whole tree, so all of it shares the same limits. A failed reading gives
 * null, a failed evaluation an empty vector.
 */
#include "formats/pdf/reader/function.h"

#include "formats/postscript/calculator.h"
#include "foundation/encodings/bit_reader.h"

#include <algorithm>
#include <cmath>

namespace vxpdf {

namespace {

using FunctionPtr = std::unique_ptr<CVX_PDFParser_Function>;

constexpr int CurveSteps = 32;
constexpr size_t MostValues = 32; // inputs or outputs

// What a function may take with all that it is stitched from, which can name the same ones again and again
struct Allowance {
    // Counted down by each Create that isn't too deep, whether or not it succeeds. Depth alone
    // wouldn't do: ten parts at each of six levels already make a million functions.
    int functions = 4096;
    int64_t bytes = 16 << 20;
};

FunctionPtr Create(Value dictionary, int depth, Allowance& allowance);

// Unlike std::clamp it is defined when low lies above high, and a NaN comes out as low, as it
// fails the comparison.
double Limit(double value, double low, double high)
{
    return value > low ? std::min(value, high) : low;
}

double Rescale(double value, double from_low, double from_high, double to_low, double to_high)
{
    // An empty source interval would divide by 0, so it yields to_low. Else 0.25 taken from 0..1
    // to 10..20 gives 10 + 0.25 * 10 / 1 = 12.5.
    return from_low == from_high ? to_low : to_low + (value - from_low) * (to_high - to_low) / (from_high - from_low);
}

std::optional<std::string> ReadStream(Value dictionary, Allowance& allowance)
{
    std::optional<std::string> bytes = allowance.bytes > 0 ? dictionary.Stream() : std::nullopt;
    // A stream that overdraws the allowance is dropped, and as the balance stays negative, later
    // ones aren't even decoded.
    return bytes && (allowance.bytes -= std::ssize(*bytes)) >= 0 ? bytes : std::nullopt;
}

class CVX_PDFParser_FunctionSampled : public CVX_PDFParser_Function {
public:
    bool Parse(Value dictionary, int, Allowance& allowance)
    {
        sizes_ = dictionary["Size"].Numbers();
        encode_ = dictionary["Encode"].Numbers();
        decode_ = dictionary["Decode"].Numbers();
        bits_ = dictionary["BitsPerSample"].Integer();
        samples_ = ReadStream(dictionary, allowance).value_or("");
        if (decode_.size() != range.size())
            decode_ = range;
        // A product of doubles can't wrap as integers could. A size below 1 turns it into 0, which
        // fails the check below.
        double count = 1;
        for (const double size : sizes_)
            count *= size >= 1 ? size : 0;
        // This asks for one bit per position only: 1000 positions pass with 125 bytes, whatever
        // bits_ is. GetSample reads what is missing as 0.
        return sizes_.size() == domain.size() / 2 && bits_ >= 1 && bits_ <= 32 && count >= 1 &&
               count <= 8.0 * samples_.size();
    }

private:
    // Between two samples along the first input; the nearest ones of the others
    std::vector<double> Compute(std::span<const double> inputs) const override
    {
        // The first input is the fastest digit of the index. With sizes 4 and 3 and places 1.5 and
        // 1.2, index becomes 1 + 4 * 1 = 5 and share 0.5, so positions 5 and 6 are mixed.
        uint64_t index = 0, stride = 1;
        double share = 0;
        for (size_t i = 0; i < inputs.size(); ++i) {
            const bool encodes = encode_.size() == domain.size();
            const double last = std::floor(sizes_[i]) - 1;
            const double place = Limit(Rescale(inputs[i], domain[2 * i], domain[2 * i + 1],
                                               encodes ? encode_[2 * i] : 0, encodes ? encode_[2 * i + 1] : last),
                                       0, last);
            if (i == 0)
                share = place - std::floor(place);
            index += stride * static_cast<uint64_t>(i == 0 ? place : place + 0.5);
            stride *= static_cast<uint64_t>(last) + 1;
        }
        std::vector<double> outputs(range.size() / 2);
        for (size_t i = 0; i < outputs.size(); ++i) {
            const auto sample = [&](uint64_t at) -> double {
                return GetSample(samples_, at * outputs.size() + i, bits_);
            };
            // At the last place share is 0, so sample(index + 1), which lies in the next row or
            // past the data, has no weight. The highest sample, 255 for 8 bits, maps to the upper
            // Decode value.
            outputs[i] = Rescale(std::lerp(sample(index), sample(index + 1), share), 0, std::exp2(bits_) - 1,
                                 decode_[2 * i], decode_[2 * i + 1]);
        }
        return outputs;
    }

    std::vector<double> sizes_, encode_, decode_;
    int bits_ = 8;
    std::string samples_;
};

class CVX_PDFParser_FunctionExponential : public CVX_PDFParser_Function {
public:
    bool Parse(Value dictionary, int, Allowance&)
    {
        c0_ = dictionary["C0"].Numbers();
        c1_ = dictionary["C1"].Numbers();
        // The longer array sets the number of outputs, from 1 to 32. Missing C0 values become 0,
        // missing C1 values 1.
        c0_.resize(std::clamp<size_t>(std::max(c0_.size(), c1_.size()), 1, MostValues), 0);
        c1_.resize(c0_.size(), 1);
        exponent_ = dictionary["N"].Number().value_or(1);
        return true;
    }

    std::vector<double> GetCorners() const override
    {
        return exponent_ == 1 ? std::vector{domain[0], domain[1]} : CVX_PDFParser_Function::GetCorners();
    }

private:
    std::vector<double> Compute(std::span<const double> inputs) const override
    {
        std::vector<double> outputs = c0_;
        for (size_t i = 0; i < outputs.size(); ++i)
            outputs[i] += std::pow(inputs[0], exponent_) * (c1_[i] - c0_[i]);
        return outputs;
    }

    std::vector<double> c0_, c1_;
    double exponent_ = 1;
};

class CVX_PDFParser_FunctionStitching : public CVX_PDFParser_Function {
public:
    bool Parse(Value dictionary, int depth, Allowance& allowance)
    {
        // Evaluate limits nothing here; the parts already keep to their own ranges.
        range.clear();
        const Value parts = dictionary["Functions"];
        bounds_ = dictionary["Bounds"].Numbers();
        encode_ = dictionary["Encode"].Numbers();
        // So k parts need k - 1 bounds and k pairs in Encode. An empty list fails as well.
        if (bounds_.size() + 1 != parts.Size() || encode_.size() != 2 * parts.Size())
            return false;
        // With both ends added, part i runs from bounds_[i] to bounds_[i + 1]: domain 0 1 and
        // bound 0.3 give 0 0.3 1.
        bounds_.insert(bounds_.begin(), domain[0]);
        bounds_.push_back(domain[1]);
        for (size_t i = 0; i < parts.Size(); ++i) {
            if (!parts_.emplace_back(Create(parts.At(i), depth + 1, allowance)))
                return false;
        }
        return true;
    }

    std::vector<double> GetCorners() const override
    {
        std::vector<double> corners = bounds_;
        for (size_t i = 0; i < parts_.size(); ++i) {
            for (const double inner : parts_[i]->GetCorners()) {
                // Takes a part's corner back from its Encode pair to the input: for a part from
                // 0.3 to 1 with Encode 0 1, corner 0.5 becomes 0.65. The ends are left out, as
                // bounds_ holds them. The list isn't sorted.
                const double share = Rescale(inner, encode_[2 * i], encode_[2 * i + 1], 0, 1);
                if (share > 0 && share < 1)
                    corners.push_back(std::lerp(bounds_[i], bounds_[i + 1], share));
            }
        }
        return corners;
    }

private:
    std::vector<double> Compute(std::span<const double> inputs) const override
    {
        // An input on a bound goes to the part that starts there; the last part also takes the end
        // of the domain.
        size_t i = 0;
        while (i + 1 < parts_.size() && inputs[0] >= bounds_[i + 1])
            ++i;
        return parts_[i]->Evaluate(Rescale(inputs[0], bounds_[i], bounds_[i + 1], encode_[2 * i], encode_[2 * i + 1]));
    }

    std::vector<FunctionPtr> parts_;
    std::vector<double> bounds_; // with the ends of the domain
    std::vector<double> encode_;
};

class CVX_PDFParser_FunctionPostscript : public CVX_PDFParser_Function {
public:
    bool Parse(Value dictionary, int, Allowance& allowance)
    {
        program_ = ReadStream(dictionary, allowance).value_or("");
        return !program_.empty();
    }

private:
    // A program that fails may have run to its limit of steps, and isn't given the time again.
    std::vector<double> Compute(std::span<const double> inputs) const override
    {
        const auto results = has_failed_ ? std::nullopt : RunCalculatorFunction(program_, inputs);
        has_failed_ = !results;
        return results.value_or(std::vector<double>());
    }

    std::string program_;
    mutable bool has_failed_ = false;
};

template<class Function>
FunctionPtr Parse(Value dictionary, int depth, Allowance& allowance)
{
    auto function = std::make_unique<Function>();
    function->domain = dictionary["Domain"].Numbers();
    function->range = dictionary["Range"].Numbers();
    // The classes read domain[0] and domain[1] without a check.
    if (function->domain.size() < 2)
        function->domain = {0, 1};
    if (function->domain.size() > 2 * MostValues || function->range.size() > 2 * MostValues)
        return nullptr;
    return function->Parse(dictionary, depth, allowance) ? std::move(function) : nullptr;
}

FunctionPtr Create(Value dictionary, int depth, Allowance& allowance)
{
    if (depth > DeepestNesting || --allowance.functions < 0)
        return nullptr;
    switch (dictionary["FunctionType"].Integer(-1)) {
    case 0: return Parse<CVX_PDFParser_FunctionSampled>(dictionary, depth, allowance);
    case 2: return Parse<CVX_PDFParser_FunctionExponential>(dictionary, depth, allowance);
    case 3: return Parse<CVX_PDFParser_FunctionStitching>(dictionary, depth, allowance);
    case 4: return Parse<CVX_PDFParser_FunctionPostscript>(dictionary, depth, allowance);
    default: return nullptr;
    }
}

} // namespace

std::vector<double> CVX_PDFParser_Function::Evaluate(std::span<const double> inputs) const
{
    // Missing inputs count as 0 before they are limited, surplus ones are ignored.
    std::vector<double> limited(domain.size() / 2);
    for (size_t i = 0; i < limited.size(); ++i)
        limited[i] = Limit(i < inputs.size() ? inputs[i] : 0, domain[2 * i], domain[2 * i + 1]);
    std::vector<double> outputs = Compute(limited);
    // Outputs without a pair in range stay as they are.
    for (size_t i = 0; i < std::min(outputs.size(), range.size() / 2); ++i)
        outputs[i] = Limit(outputs[i], range[2 * i], range[2 * i + 1]);
    return outputs;
}

std::vector<double> CVX_PDFParser_Function::GetCorners() const
{
    std::vector<double> corners;
    for (int i = 0; i <= CurveSteps; ++i)
        corners.push_back(std::lerp(domain[0], domain[1], double(i) / CurveSteps));
    return corners;
}

std::unique_ptr<CVX_PDFParser_Function> CreatePdfFunction(Value dictionary)
{
    Allowance allowance;
    return Create(dictionary, 0, allowance);
}

uint32_t GetSample(std::string_view data, uint64_t index, int bits)
{
    return BitsAt(data, index * bits, bits);
}

} // namespace vxpdf
