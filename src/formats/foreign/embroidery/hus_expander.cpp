/*
 * Unpacks a stream of blocks, each with a count of symbols and its own tables of codes, which
 * ReadTables builds from lengths alone. Expand then decodes symbol after symbol: one below 256 is
 * a byte, 510 the end, and the others copy 3 to 256 bytes from the output so far. Bits gives zeros
 * behind the end, so the steps in between needn't check for it; Expand stops by IsExhausted and
 * the limit.
 */
#include "formats/foreign/embroidery/hus_expander.h"

#include <array>
#include <cstdint>
#include <vector>

namespace embroidery {
namespace {

// 256 bytes, 254 lengths of copies and the end make 511 symbols. The 19 length codes are three for
// zeros and 16 for the lengths 1 to 16.
constexpr size_t Symbols = 511, LengthCodes = 19, PositionCodes = 15;
constexpr unsigned LongestCode = 16;

// The highest bit of a byte first; zeros behind the end
class Bits {
public:
    explicit Bits(std::string_view input) : input_(input) {}

    unsigned Read(unsigned count)
    {
        unsigned value = 0;
        for (; count > 0; --count, ++position_) {
            const size_t byte = position_ / 8;
            value = value << 1 | (byte < input_.size() ? input_[byte] >> (7 - position_ % 8) & 1 : 0);
        }
        return value;
    }
    // The slack of 16 bits lets a last code run over the end; beyond it, zeros could otherwise
    // decode on and on.
    bool IsExhausted() const { return position_ > 8 * input_.size() + 16; }

private:
    std::string_view input_;
    size_t position_ = 0;
};

// A canonical Huffman code: shorter codes come first, and those of one length are in the order of their symbols.
class Code {
public:
    bool MakeSingle(unsigned symbol, size_t symbol_count) // which takes no bits
    {
        // One code of length 0 makes Decode stop before it reads a bit.
        counts_ = {1};
        symbols_ = {symbol};
        return symbol < symbol_count;
    }

    bool MakeTable(const std::vector<unsigned>& lengths) // false unless every row of bits begins with exactly one code
    {
        counts_ = {};
        symbols_.clear();
        unsigned filled = 0;
        for (unsigned length = 1; length <= LongestCode; ++length) {
            for (unsigned symbol = 0; symbol < lengths.size(); ++symbol) {
                if (lengths[symbol] != length)
                    continue;
                symbols_.push_back(symbol);
                ++counts_[length];
                // A code covers all rows of 16 bits that begin with it: lengths 1, 2 and 2 cover
                // 32768 + 16384 + 16384 = 65536, the whole. Decode relies on this, or it could run
                // past counts_.
                filled += 1u << (LongestCode - length);
            }
        }
        return filled == 1u << LongestCode;
    }

    unsigned Decode(Bits& bits) const
    {
        unsigned shorter = 0, index = 0; // among the codes of this length
        // With lengths 1, 2 and 2 the codes are 0, 10 and 11. For the bits 11, index is 1 at
        // length 1, where one code exists, then 1 again at length 2 with shorter at 1, so it takes
        // symbols_[2].
        for (unsigned length = 0; index >= counts_[length]; ++length) {
            index = (index - counts_[length]) << 1 | bits.Read(1);
            shorter += counts_[length];
        }
        return symbols_[shorter + index];
    }

private:
    std::array<unsigned, LongestCode + 1> counts_{}; // by length
    std::vector<unsigned> symbols_;
};

class CVX_HusExpander {
public:
    explicit CVX_HusExpander(std::string_view input) : bits_(input) {}

    std::string Expand(size_t limit)
    {
        constexpr unsigned EndOfStream = 510, Window = 1024;
        std::string output;
        // It starts at 0, so the first pass reads tables. A count of 0 wraps around after one
        // symbol and so stands for 65536.
        for (uint16_t left_in_block = 0; output.size() < limit && !bits_.IsExhausted(); --left_in_block) {
            if (left_in_block == 0) {
                left_in_block = static_cast<uint16_t>(bits_.Read(16));
                if (!ReadTables())
                    return output + '\0';
            }
            const unsigned symbol = symbols_.Decode(bits_);
            if (symbol == EndOfStream)
                break;
            if (symbol < 256) {
                output += static_cast<char>(symbol);
                continue;
            }
            const size_t distance = DecodePosition() % Window + 1;
            // Byte by byte, since a copy may reach into what it writes: distance 1 repeats the
            // last byte.
            for (unsigned left = symbol - 253; left > 0 && output.size() < limit; --left)
                output += distance <= output.size() ? output[output.size() - distance] : '\0';
        }
        return output;
    }

private:
    bool ReadTables()
    {
        Code length_codes;
        return ReadPositionLengths(length_codes, LengthCodes, 3) && ReadCodeLengths(length_codes) &&
               ReadPositionLengths(positions_, PositionCodes, 0);
    }

    // After that many lengths comes a number of zeros.
    bool ReadPositionLengths(Code& code, size_t symbol_count, size_t zeros_after)
    {
        const size_t count = bits_.Read(5);
        if (count == 0)
            return code.MakeSingle(bits_.Read(5), symbol_count);
        std::vector<unsigned> lengths;
        while (lengths.size() < count) {
            unsigned length = bits_.Read(3);
            // Each 1 behind a 7 adds one, and the 0 that ends them is taken too: 111110 is 9.
            while (length >= 7 && length <= LongestCode && bits_.Read(1))
                ++length;
            if (length > LongestCode)
                return false;
            lengths.push_back(length);
            if (lengths.size() == zeros_after)
                lengths.resize(lengths.size() + bits_.Read(2));
        }
        return lengths.size() <= symbol_count && code.MakeTable(lengths);
    }

    bool ReadCodeLengths(const Code& length_codes)
    {
        const size_t count = bits_.Read(9);
        if (count == 0)
            return symbols_.MakeSingle(bits_.Read(9), Symbols);
        std::vector<unsigned> lengths;
        while (lengths.size() < count) {
            switch (const unsigned code = length_codes.Decode(bits_)) {
            case 0: lengths.push_back(0); break;
            case 1: lengths.resize(lengths.size() + bits_.Read(4) + 3); break;
            case 2: lengths.resize(lengths.size() + bits_.Read(9) + 20); break;
            default: lengths.push_back(code - 2);
            }
        }
        return lengths.size() <= Symbols && symbols_.MakeTable(lengths);
    }

    size_t DecodePosition()
    {
        const unsigned code = positions_.Decode(bits_);
        // Code 4 reads three more bits and gives 8 to 15.
        return code == 0 ? 0 : (1u << (code - 1)) + bits_.Read(code - 1);
    }

    Bits bits_;
    Code symbols_, positions_;
};

} // namespace

std::string ExpandHusStream(std::string_view input, size_t limit)
{
    return CVX_HusExpander(input).Expand(limit);
}

} // namespace embroidery
