/*
 * Collects output in a string, with one pending byte behind it for single bits. Whatever writes
 * whole bytes goes through WriteBytes, which calls Finish first, so numbers and texts start at a
 * byte boundary. Appending another stream joins its bits without such padding.
 */
#include "foundation/encodings/bit_stream.h"

#include "platform/system/text.h"

#include <algorithm>
#include <array>

const std::string& CVX_BitStream::Finish()
{
    if (pending_bits_ > 0)
        bytes_ += static_cast<char>(pending_byte_);
    pending_byte_ = 0;
    pending_bits_ = 0;
    return bytes_;
}

void CVX_BitStream::WriteBits(uint32_t value, unsigned count)
{
    while (count-- > 0) {
        // A full byte moves out only when another bit comes. Example: 3 bits of the value 5 in an
        // empty byte make 0xA0.
        if (pending_bits_ == 8)
            Finish();
        pending_byte_ |= (value >> count & 1) << (7 - pending_bits_);
        pending_bits_++;
    }
}

void CVX_BitStream::WriteBytes(std::string_view bytes)
{
    Finish();
    bytes_ += bytes;
}

template<class Number>
void CVX_BitStream::WriteNumber(Number value, std::endian order)
{
    auto bytes = std::bit_cast<std::array<char, sizeof value>>(value);
    // A default stream writes the 32-bit integer 1 as 01 00 00 00, but the float 1 as 3F 80 00 00.
    if (order != std::endian::native)
        std::reverse(bytes.begin(), bytes.end());
    WriteBytes({bytes.data(), bytes.size()});
}

void CVX_BitStream::WriteByte(uint8_t value)
{
    WriteNumber(value, integer_order_);
}

void CVX_BitStream::WriteUInt16(uint16_t value)
{
    WriteNumber(value, integer_order_);
}

void CVX_BitStream::WriteUInt32(uint32_t value)
{
    WriteNumber(value, integer_order_);
}

void CVX_BitStream::WriteFloat(float value)
{
    WriteNumber(value, real_order_);
}

void CVX_BitStream::WriteDouble(double value)
{
    WriteNumber(value, real_order_);
}

namespace {

// At most `limit` bytes of UTF-8, whole characters.
std::string ShortUtf8(std::wstring_view text, size_t limit)
{
    std::string bytes = ToUtf8(text.substr(0, limit));
    if (bytes.size() <= limit)
        return bytes;
    // The first byte that doesn't fit. If 254 bytes precede a two-byte character and the limit is
    // 255, this steps back to 254 and drops the character whole.
    size_t end = limit;
    while ((bytes[end] & 0xC0) == 0x80) // the middle of a character
        end--;
    bytes.resize(end);
    return bytes;
}

} // namespace

void CVX_BitStream::WriteString8(std::wstring_view text)
{
    std::string bytes = ShortUtf8(text, UINT8_MAX);
    WriteByte(static_cast<uint8_t>(bytes.size()));
    WriteBytes(bytes);
}

void CVX_BitStream::WriteString16(std::wstring_view text)
{
    std::string bytes = ShortUtf8(text, UINT16_MAX);
    WriteUInt16(static_cast<uint16_t>(bytes.size()));
    WriteBytes(bytes);
}

void CVX_BitStream::AppendStream(const CVX_BitStream& other)
{
    AppendBits(other, SIZE_MAX);
}

void CVX_BitStream::AppendBits(const CVX_BitStream& other, size_t count)
{
    count = std::min(count, other.bytes_.size() * 8 + other.pending_bits_);
    auto byte_at = [&other](size_t index) {
        return index < other.bytes_.size() ? static_cast<uint8_t>(other.bytes_[index]) : other.pending_byte_;
    };
    // A full pending byte counts as whole as well, and WriteByte moves it out.
    bool at_whole_byte = pending_bits_ % 8 == 0;
    for (size_t i = 0; i < count / 8; i++) {
        if (at_whole_byte)
            WriteByte(byte_at(i));
        else
            WriteBits(byte_at(i), 8);
    }
    unsigned rest = count % 8;
    // Of 11 bits, 8 went above; the last 3 are the highest of the next byte, so they move down by
    // 5.
    if (rest > 0)
        WriteBits(byte_at(count / 8) >> (8 - rest), rest);
}
