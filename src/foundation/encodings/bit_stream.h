// Builds the bytes of a binary format from bits, numbers and texts.
#pragma once

#include <bit>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

// Bits fill a byte from its highest bit down. A byte stays pending, even when it is full, until something follows it;
// whatever is written in whole bytes first completes it with 0 bits.
class CVX_BitStream {
public:
    CVX_BitStream() = default;

    void WriteBits(uint32_t value, unsigned count); // the lowest `count` bits, the highest of them first

    // Whole bytes. Signed numbers are written through the operation of their width.
    void WriteByte(uint8_t value);
    void WriteUInt16(uint16_t value);
    void WriteUInt32(uint32_t value);
    void WriteFloat(float value);
    void WriteDouble(double value);
    void WriteBytes(std::string_view bytes);

    // UTF-8 behind its length in bytes, one or two of them. What is longer is cut after the last character that fits.
    void WriteString8(std::wstring_view text);
    void WriteString16(std::wstring_view text);

    // Other streams, bit by bit behind the pending ones.
    void AppendStream(const CVX_BitStream& other);
    void AppendBits(const CVX_BitStream& other, size_t count); // its first bits

    size_t ByteCount() const { return bytes_.size(); } // without the pending byte
    const std::string& Finish();                       // everything, the pending byte completed with 0 bits

protected:
    explicit CVX_BitStream(std::endian order) : integer_order_(order), real_order_(order) {}

private:
    template<class Number>
    void WriteNumber(Number value, std::endian order);

    std::string bytes_;
    uint8_t pending_byte_ = 0;
    unsigned pending_bits_ = 0; // 0 to 8
    std::endian integer_order_ = std::endian::little;
    std::endian real_order_ = std::endian::big;
};

// Numbers with their lowest byte first.
class CVX_BitStreamLittleEndian : public CVX_BitStream {
public:
    CVX_BitStreamLittleEndian() : CVX_BitStream(std::endian::little) {}
};

// Numbers with their highest byte first.
class CVX_BitStreamBigEndian : public CVX_BitStream {
public:
    CVX_BitStreamBigEndian() : CVX_BitStream(std::endian::big) {}
};
