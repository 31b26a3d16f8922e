#include "imaging/pixel_buffer.h"

#include <sys/mman.h>

uint8_t* PixelBuffer::AllocateBytes(uint64_t size)
{
    if (size == 0 || size > MaxPixelBytes)
        return nullptr;
    // A large picture's memory arrives from the system in steps of 4 KiB, which takes longer than decoding a JPEG file
    // into it, unless whole large pages are asked for.
    constexpr size_t large_page = 2 << 20;
    if (size < 2 * large_page)
        return static_cast<uint8_t*>(std::malloc(size));
    const size_t whole_pages = (size + large_page - 1) / large_page * large_page;
    void* bytes = std::aligned_alloc(large_page, whole_pages);
    if (bytes)
        madvise(bytes, whole_pages, MADV_HUGEPAGE);
    return static_cast<uint8_t*>(bytes);
}
