// Reads numbers and texts of binary formats.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>
#include <string_view>

class CVX_FilePath;

// Reads from memory, from a whole file, or from a file that is loaded in chunks as the reading advances. Numbers have
// their lowest byte first. Behind the end everything reads as 0, and the position never passes it.
class CVX_BitReader {
public:
    enum class Loading { Chunks, Whole };

    CVX_BitReader() = default;
    ~CVX_BitReader() { CloseFile(); }
    CVX_BitReader(const CVX_BitReader&) = delete;
    CVX_BitReader& operator=(const CVX_BitReader&) = delete;

    // Opening drops what was open before.
    void OpenMemory(std::string data);
    bool OpenPath(const CVX_FilePath& path, Loading loading);
    bool OpenFile(std::FILE* file, size_t size, Loading loading); // the caller's, who also closes it
    void CloseFile();                                             // what is loaded stays readable

    // A number that isn't there completely is 0 and leaves the position where it was.
    uint8_t ReadByte();
    uint8_t PeekByte();
    uint16_t ReadUInt16();
    uint32_t ReadUInt32();
    float ReadFloat();
    double ReadDouble();
    std::string ReadBytes(size_t count); // fewer at the end

    // Texts behind their length in bytes, one or two of them: UTF-8, or code page 1252 as older files have it.
    std::wstring ReadString8();
    std::wstring ReadString16();

    // The position. Seek answers false when the place lies outside the data; the reader then stands at the end.
    size_t Position() const { return position_; }
    bool Seek(size_t position);

    size_t LoadedSize() const { return data_.size(); }

private:
    template<class Number>
    Number ReadNumber();
    bool ReadChunk();            // false when the file has no more
    bool HasBytes(size_t count); // from the position on, after loading more when needed

    std::string data_;
    size_t position_ = 0;
    std::FILE* file_ = nullptr; // while there is more to load
    size_t file_rest_ = 0;      // bytes of the file that may still be loaded
    bool callers_file_ = false;
};

using CVX_BitReaderLittleEndian = CVX_BitReader;

// Up to 32 bits from any place, the highest of a byte first. Behind the data they are 0.
inline uint32_t BitsAt(std::string_view data, uint64_t first, int count)
{
    const uint64_t end = first + count;
    uint64_t window = 0;
    for (uint64_t at = first / 8; at < (end + 7) / 8; ++at)
        window = window << 8 | (at < data.size() ? static_cast<uint8_t>(data[at]) : 0);
    return static_cast<uint32_t>(window >> (-end & 7) & ((uint64_t(1) << count) - 1));
}
