/*
 * Checks counts and real numbers against what can be and keeps a lasting mark of damage, so that
 * callers can read on and test once.
 */
#include "formats/foreign/file_cursor.h"

#include <cmath>

bool FileCursor::Open(const CVX_FilePath& file)
{
    return reader_.OpenPath(file, CVX_BitReader::Loading::Whole);
}

void FileCursor::Skip(uint64_t bytes)
{
    if (CanHold(bytes, 1))
        reader_.Seek(Position() + bytes);
}

bool FileCursor::CanHold(uint64_t count, size_t bytes_each)
{
    // Division avoids an overflow: 2^61 things of 8 bytes would multiply to 0.
    if (count <= Left() / bytes_each)
        return true;
    damaged_ = true;
    reader_.Seek(Size());
    return false;
}

uint32_t FileCursor::Count(size_t bytes_each)
{
    const uint32_t count = U32();
    return CanHold(count, bytes_each) ? count : 0;
}

double FileCursor::Checked(double real)
{
    constexpr double Largest = 1e9; // of lengths and angles, in any unit
    // NaN fails this comparison too.
    if (std::abs(real) <= Largest)
        return real;
    damaged_ = true;
    return 0;
}
