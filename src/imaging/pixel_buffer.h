// The bytes of a picture's pixels.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <utility>

// No picture of the program is larger: every offset into one fits an int.
constexpr uint64_t MaxPixelBytes = INT32_MAX;
// JPEG and GIF files pack fewer pixels into a byte. One that claims more would only fill the memory with nothing.
constexpr uint64_t MaxPixelsPerFileByte = 4096;

// New bytes are not cleared, since whoever asks for them writes them all.
class PixelBuffer {
public:
    PixelBuffer() = default;
    // Empty when there are more than MaxPixelBytes, or no memory for them.
    explicit PixelBuffer(uint64_t size) : bytes_(AllocateBytes(size)), size_(bytes_ ? size : 0) {}
    PixelBuffer(const PixelBuffer& other) : PixelBuffer(other.size_)
    {
        if (size_ > 0)
            std::memcpy(data(), other.data(), size_);
    }
    PixelBuffer(PixelBuffer&& other) noexcept
        : bytes_(std::move(other.bytes_)), size_(std::exchange(other.size_, size_t(0)))
    {
    }
    PixelBuffer& operator=(PixelBuffer other) noexcept
    {
        std::swap(bytes_, other.bytes_);
        std::swap(size_, other.size_);
        return *this;
    }

    uint8_t* data() { return bytes_.get(); }
    const uint8_t* data() const { return bytes_.get(); }
    size_t size() const { return size_; }
    bool empty() const { return size_ == 0; }
    uint8_t& operator[](size_t index) { return bytes_[index]; }
    uint8_t operator[](size_t index) const { return bytes_[index]; }
    uint8_t* begin() { return data(); }
    uint8_t* end() { return data() + size_; }
    const uint8_t* begin() const { return data(); }
    const uint8_t* end() const { return data() + size_; }

private:
    struct Free {
        void operator()(uint8_t* bytes) const { std::free(bytes); }
    };
    static uint8_t* AllocateBytes(uint64_t size);

    std::unique_ptr<uint8_t[], Free> bytes_;
    size_t size_ = 0;
};
