#include "core/system/byteorder.h"

#include <stdlib.h>
#include <string.h>
#include <unistd.h>
#ifdef __x86_64__
#include <immintrin.h>
#endif

#include <algorithm>
#include <bit>
#include <memory>

#include "core/system/byteorder_records.h"
#include "core/system/fileheader.h"

namespace
{
constexpr bool hostIsFileOrder = std::endian::native == std::endian::big;

// Large arrays are converted block by block, while each block is in the processor's cache. Each block is one call of
// the file system, which costs much more for writing than for reading.
constexpr size_t readBlock = 256 << 10, writeBlock = 4 << 20;

#ifdef __x86_64__
// Reverses whole vectors, as many as fit, and returns how many bytes that were.
__attribute__((target("avx2"))) size_t reverseVectors(char *to, const char *from, size_t width, size_t bytes)
{
    alignas(32) char sourceIndexes[32];
    // The byte of the source that comes to each place: XOR reverses the bytes within each number.
    for (size_t i = 0; i < 32; ++i)
        sourceIndexes[i] = char((i % 16) ^ (width - 1));
    const __m256i order = _mm256_load_si256(reinterpret_cast<const __m256i *>(sourceIndexes));

    size_t offset = 0;
    for (; offset + 32 <= bytes; offset += 32) {
        const __m256i numbers = _mm256_loadu_si256(reinterpret_cast<const __m256i *>(from + offset));
        _mm256_storeu_si256(reinterpret_cast<__m256i *>(to + offset), _mm256_shuffle_epi8(numbers, order));
    }

    return offset;
}

const bool hasVectors = __builtin_cpu_supports("avx2");
#else
constexpr bool hasVectors = false;
size_t reverseVectors(char *, const char *, size_t, size_t)
{
    return 0;
}
#endif

// Converts numbers of 2 and 4 bytes eight bytes at a time: reverses the whole word, then puts the numbers back in their
// places.
uint64_t reverseWord(uint64_t word, size_t width)
{
    constexpr uint64_t lowBytes = 0x00ff00ff00ff00ff;

    if (width == 2)
        return (word & lowBytes) << 8 | (word >> 8 & lowBytes);
    word = __builtin_bswap64(word);
    return width == 4 ? std::rotl(word, 32) : word;
}

template <size_t width>
void reverseNumbers(char *to, const char *from, size_t bytes)
{
    size_t offset = hasVectors && bytes >= 256 ? reverseVectors(to, from, width, bytes) : 0;
    for (; offset + 8 <= bytes; offset += 8) {
        uint64_t word;
        memcpy(&word, from + offset, 8);
        word = reverseWord(word, width);
        memcpy(to + offset, &word, 8);
    }

    // Less than a word is left: one to three numbers, and perhaps part of a number, which stays as it is.
    for (; offset + width <= bytes; offset += width) {
        char number[width];
        memcpy(number, from + offset, width);
        std::reverse_copy(number, number + width, to + offset);
    }
}

// Converts between file order and host order, in both directions; `to` may be `from`.
void convertNumbers(void *to, const void *from, size_t width, size_t bytes)
{
    char *target = static_cast<char *>(to);
    const char *source = static_cast<const char *>(from);

    if (width == 2)
        reverseNumbers<2>(target, source, bytes);
    else if (width == 4)
        reverseNumbers<4>(target, source, bytes);
    else
        reverseNumbers<8>(target, source, bytes);
}

bool isNumber(size_t width)
{
    return !hostIsFileOrder && (width == 2 || width == 4 || width == 8);
}

} // namespace

size_t vn_readNumbers(void *items, size_t width, size_t size, size_t count, FILE *file)
{
    size_t bytes;
    if (!isNumber(width) || __builtin_mul_overflow(size, count, &bytes) || bytes == 0)
        return fread(items, size, count, file);

    char *numbers = static_cast<char *>(items);
    size_t nbDone = 0;
    while (nbDone < bytes) {
        const size_t wanted = std::min(bytes - nbDone, readBlock);
        const size_t nbRead = fread(numbers + nbDone, 1, wanted, file);
        convertNumbers(numbers + nbDone, numbers + nbDone, width, nbRead);
        nbDone += nbRead;
        if (nbRead < wanted)
            break;
    }

    return nbDone / size;
}

size_t vn_writeNumbers(const void *items, size_t width, size_t size, size_t count, FILE *file)
{
    size_t bytes;
    if (!isNumber(width) || __builtin_mul_overflow(size, count, &bytes) || bytes == 0)
        return fwrite(items, size, count, file);

    // If there is no memory for a large block, this small one will do.
    char small[1024];
    std::unique_ptr<char, void (*)(void *)> large(nullptr, free);
    if (bytes > sizeof small)
        large.reset(static_cast<char *>(malloc(std::min(bytes, writeBlock))));
    char *const block = large ? large.get() : small;
    const size_t blockSize = large ? writeBlock : sizeof small;

    const char *numbers = static_cast<const char *>(items);
    size_t nbDone = 0;
    while (nbDone < bytes) {
        const size_t wanted = std::min(bytes - nbDone, blockSize);
        convertNumbers(block, numbers + nbDone, width, wanted);
        const size_t nbWritten = fwrite(block, 1, wanted, file);
        nbDone += nbWritten;
        if (nbWritten < wanted)
            break;
    }

    return nbDone / size;
}

namespace
{
ssize_t readDescriptor(int descriptor, void *items, size_t width, size_t size, size_t count)
{
    size_t bytes;
    if (__builtin_mul_overflow(size, count, &bytes))
        return -1;

    const ssize_t nbRead = read(descriptor, items, bytes);
    if (nbRead > 0 && isNumber(width))
        convertNumbers(items, items, width, nbRead);

    return nbRead;
}
} // namespace

size_t VN_byteswap_fread(void *items, size_t size, size_t count, FILE *file)
{
    return vn_readNumbers(items, size, size, count, file);
}

size_t VN_byteswap_fwrite(const void *items, size_t size, size_t count, FILE *file)
{
    return vn_writeNumbers(items, size, size, count, file);
}

// The typed readers and writers differ only in the numbers that their items consist of.
#define READS(name, Item, width)                                                                             \
    size_t name(Item *items, size_t size, size_t count, FILE *file)                                          \
    {                                                                                                        \
        return vn_readNumbers(items, width, size, count, file);                                              \
    }
#define WRITES(name, Item, width)                                                                            \
    size_t name(const Item *items, size_t size, size_t count, FILE *file)                                    \
    {                                                                                                        \
        return vn_writeNumbers(items, width, size, count, file);                                             \
    }

using Matrix = float[4][4];

READS(VN_float_fread, float, 4)
READS(VN_double_fread, double, 8)
READS(VN_Vector_fread, VN_Vector, 4)
READS(VN_3doubles_fread, VN_Dvector, 8)
READS(VN_Hvector_fread, VN_Hvector, 4)
READS(VN_RGB_fread, VN_RGB, 4)
READS(VN_RGBA_fread, VN_RGBA, 4)
READS(VN_Matrix_fread, Matrix, 4)
READS(VN_Fcoor2D_fread, VN_Fcoor2D, 4)

WRITES(VN_Vector_fwrite, VN_Vector, 4)
WRITES(VN_3doubles_fwrite, VN_Dvector, 8)
WRITES(VN_Hvector_fwrite, VN_Hvector, 4)
WRITES(VN_RGB_fwrite, VN_RGB, 4)
WRITES(VN_RGBA_fwrite, VN_RGBA, 4)
WRITES(VN_Matrix_fwrite, Matrix, 4)
WRITES(VN_Fcoor2D_fwrite, VN_Fcoor2D, 4)

DEFINE_RECORD_IO(VN_FileChunk, VN_fix_VN_FileChunk)

ssize_t VN_byteswap_read(int descriptor, void *items, size_t size, size_t count)
{
    return readDescriptor(descriptor, items, size, size, count);
}

ssize_t VN_float_read(int descriptor, float *items, size_t size, size_t count)
{
    return readDescriptor(descriptor, items, 4, size, count);
}

ssize_t VN_double_read(int descriptor, double *items, size_t size, size_t count)
{
    return readDescriptor(descriptor, items, 8, size, count);
}

void VN_fix_VN_FileChunk(VN_FileChunk *chunk)
{
    vn_convertByteOrder(chunk->magic);
    vn_convertByteOrder(chunk->version);
}

void VN_swap2byte(void *value)
{
    reverseNumbers<2>(static_cast<char *>(value), static_cast<char *>(value), 2);
}

void VN_swap4byte(void *value)
{
    reverseNumbers<4>(static_cast<char *>(value), static_cast<char *>(value), 4);
}

void VN_swap8byte(void *value)
{
    reverseNumbers<8>(static_cast<char *>(value), static_cast<char *>(value), 8);
}
