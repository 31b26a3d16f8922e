// Walks through the binary file of another program.
#pragma once

#include "foundation/encodings/bit_reader.h"

// Numbers have their lowest byte first. What isn't there reads as 0 and makes the file a damaged one; so do counts and
// reals that can't be.
class FileCursor {
public:
    bool Open(const CVX_FilePath& file);
    void OpenMemory(std::string bytes) { reader_.OpenMemory(std::move(bytes)); }

    size_t Position() const { return reader_.Position(); }
    size_t Size() const { return reader_.LoadedSize(); }
    size_t Left() const { return Size() - Position(); }
    bool IsDamaged() const { return damaged_; }

    void Seek(size_t position) { damaged_ |= !reader_.Seek(position); }
    void Skip(uint64_t bytes);
    void SkipWords(uint64_t count) { Skip(count * 4); }

    uint8_t U8() { return CanHold(1, 1) ? reader_.ReadByte() : 0; }
    uint16_t U16() { return CanHold(1, 2) ? reader_.ReadUInt16() : 0; }
    uint32_t U32() { return CanHold(1, 4) ? reader_.ReadUInt32() : 0; }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    double F32() { return CanHold(1, 4) ? Checked(reader_.ReadFloat()) : 0; }
    double F64() { return CanHold(1, 8) ? Checked(reader_.ReadDouble()) : 0; }
    std::string Bytes(size_t count) { return CanHold(count, 1) ? reader_.ReadBytes(count) : std::string(); }

    // Whether that many things, each at least that long, fit into the rest. If not, nothing is left to read.
    bool CanHold(uint64_t count, size_t bytes_each);
    uint32_t Count(size_t bytes_each); // 32 bits; 0 when the rest can't hold that many

private:
    double Checked(double real);

    CVX_BitReader reader_;
    bool damaged_ = false;
};
