/*
 * Serves numbers and texts from one growing buffer. Opening fills it from memory or with the first
 * chunk of a file; a read asks whether enough bytes lie behind the position and loads further
 * chunks until they do or the file ends. Loaded bytes are kept, so the position can also move
 * back.
 */
#include "foundation/encodings/bit_reader.h"

#include "foundation/file_path.h"
#include "platform/system/files.h"
#include "platform/system/text.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

namespace {

constexpr size_t chunk_size = 10240;

}

void CVX_BitReader::OpenMemory(std::string data)
{
    CloseFile();
    data_ = std::move(data);
    position_ = 0;
}

bool CVX_BitReader::OpenPath(const CVX_FilePath& path, Loading loading)
{
    if (path.IsEmpty() || path.IsFolder())
        return false;
    if (loading == Loading::Whole) {
        std::optional<std::string> data = ReadWholeFile(path.GetPath());
        if (data)
            OpenMemory(std::move(*data));
        return data.has_value();
    }
    std::FILE* file = std::fopen(NativePath(path.GetPath()).c_str(), "rbe");
    bool good = OpenFile(file, SIZE_MAX, loading);
    callers_file_ = false;
    return good;
}

bool CVX_BitReader::OpenFile(std::FILE* file, size_t size, Loading loading)
{
    if (!file)
        return false;
    // Has to come before the file is set: OpenMemory closes what is open and would drop the new
    // file again.
    OpenMemory({});
    file_ = file;
    file_rest_ = size;
    callers_file_ = true;
    // The condition loads a chunk even in Chunks mode, and the loop ends there.
    while (ReadChunk() && loading == Loading::Whole) {
    }
    return true;
}

void CVX_BitReader::CloseFile()
{
    if (file_ && !callers_file_)
        std::fclose(file_);
    file_ = nullptr;
}

bool CVX_BitReader::ReadChunk()
{
    if (!file_)
        return false;
    size_t loaded = data_.size();
    // With a size of 10,300 the chunks are 10,240 and 60 bytes; the next call asks for 0 bytes,
    // gets none and closes the file.
    data_.resize(loaded + std::min(chunk_size, file_rest_));
    size_t count = std::fread(data_.data() + loaded, 1, data_.size() - loaded, file_);
    data_.resize(loaded + count);
    file_rest_ -= count;
    if (count == 0)
        CloseFile();
    return count > 0;
}

bool CVX_BitReader::HasBytes(size_t count)
{
    // The subtraction can't wrap, as the position stays at or below the loaded size.
    while (data_.size() - position_ < count && ReadChunk()) {
    }
    return data_.size() - position_ >= count;
}

uint8_t CVX_BitReader::PeekByte()
{
    return HasBytes(1) ? static_cast<uint8_t>(data_[position_]) : 0;
}

template<class Number>
Number CVX_BitReader::ReadNumber()
{
    static_assert(std::endian::native == std::endian::little);
    Number value = 0;
    if (!HasBytes(sizeof value))
        return 0;
    // Copied, since the position needn't be aligned for the number.
    std::memcpy(&value, data_.data() + position_, sizeof value);
    position_ += sizeof value;
    return value;
}

uint8_t CVX_BitReader::ReadByte()
{
    return ReadNumber<uint8_t>();
}

uint16_t CVX_BitReader::ReadUInt16()
{
    return ReadNumber<uint16_t>();
}

uint32_t CVX_BitReader::ReadUInt32()
{
    return ReadNumber<uint32_t>();
}

float CVX_BitReader::ReadFloat()
{
    return ReadNumber<float>();
}

double CVX_BitReader::ReadDouble()
{
    return ReadNumber<double>();
}

std::string CVX_BitReader::ReadBytes(size_t count)
{
    // The answer doesn't matter here: substr takes what is there.
    HasBytes(count);
    std::string bytes = data_.substr(position_, count);
    position_ += bytes.size();
    return bytes;
}

std::wstring CVX_BitReader::ReadString8()
{
    return FromUtf8OrAnsi(ReadBytes(ReadByte()));
}

std::wstring CVX_BitReader::ReadString16()
{
    return FromUtf8OrAnsi(ReadBytes(ReadUInt16()));
}

bool CVX_BitReader::Seek(size_t position)
{
    while (data_.size() < position && ReadChunk()) {
    }
    position_ = std::min(position, data_.size());
    return position_ == position;
}
