#pragma once

#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include <algorithm>
#include <bit>
#include <type_traits>
#include <vector>

#include "core/system/alloc.h"
#include "core/system/byteorder.h"
#include "core/system/finite.h"

// The reader and the writer of all binary element and scene files. They hold no buffer and own nothing: make one
// wherever a function gets a stream.
//
//     BinaryReader in{file, version};
//     while (const uint16_t code = in.next<uint16_t>())
//         if (code == 1)
//             in.read(&light->position);
//
//     BinaryWriter out{file, version};
//     out.write<uint16_t>(1);
//     out.write<VN_Vector>(light->position);
//
// Numbers that are infinite or NaN are read as 0 (finite.h).
//
// Texts: VN_stringBinaryRead and VN_stringBinaryWrite (tokens.h). A file that replaces an older one: new_file.h.

// The type and width of the numbers in T. A record with numbers of several widths has to be read and written field by
// field.
template <class T>
struct BinaryWidth {
    static_assert((std::is_arithmetic_v<T> && !std::is_same_v<T, bool>) || std::is_enum_v<T>,
                  "a number, a vector, a colour, or an array of them");
    static constexpr size_t value = sizeof(T);
    using Number = T;
};
template <class T, size_t N>
struct BinaryWidth<T[N]> : BinaryWidth<T> {
};
template <>
struct BinaryWidth<VN_Vector> : BinaryWidth<float> {
};
template <>
struct BinaryWidth<VN_Hvector> : BinaryWidth<float> {
};
template <>
struct BinaryWidth<VN_Dvector> : BinaryWidth<double> {
};
template <>
struct BinaryWidth<VN_RGB> : BinaryWidth<float> {
};
template <>
struct BinaryWidth<VN_RGBA> : BinaryWidth<float> {
};
template <>
struct BinaryWidth<VN_Fcoor2D> : BinaryWidth<float> {
};

struct BinaryReader {
    FILE *file;
    float version = 0;  // of the file, for fields that differ between versions
    bool ended = false; // the file ended before all that was asked for

    // The next number. At the end of the file it is 0. So in a file that was cut short, the closing code of a record, a
    // count and a flag all read as "no more".
    template <class T>
    T next();

    // Reads a variable, which keeps its value if the file ends before. For value types and matrices.
    template <class T>
    bool read(T *value);

    // Reads into an array with room for `count` items. Returns how many whole items were read.
    template <class T>
    size_t read(T *items, size_t count);

    // Reads a vector of `count` items, a number that comes from the file. Memory grows with the data that is really
    // there, so a damaged count can't use more than the file holds. A negative count is 0.
    template <class T>
    std::vector<T> array(int64_t count);

    // The same as a block that its owner releases with `free`; null if there are no items. *nbRead: how many.
    template <class T>
    T *block(int64_t count, int64_t *nbRead);

    void skip(uint64_t bytes); // by reading them, since the stream may be a pipe
};

struct BinaryWriter {
    FILE *file;
    float version = 0; // of the file that is written

    // Always name the type, as in `write<uint16_t>(count)`: it decides how many bytes the number has in the file.
    template <class T>
    void write(const std::type_identity_t<T> &value);
    template <class T>
    void write(const T *items, size_t count);

    // Call this last. False if anything was lost on the way, as on a full disk.
    bool isComplete() { return fflush(file) == 0 && !ferror(file); }
};

template <class T>
T BinaryReader::next()
{
    static_assert(std::is_arithmetic_v<T> && !std::is_same_v<T, bool>);
    using Bits = std::conditional_t<sizeof(T) == 8, uint64_t, uint32_t>;

    // Character by character, which takes a few instructions for a short number, while fread costs a call.
    Bits bits = 0;
    for (size_t i = 0; i < sizeof(T); ++i) {
        const int byte = getc_unlocked(file);
        if (byte == EOF) {
            ended = true;
            return 0;
        }
        bits = Bits(bits << 8 | Bits(byte));
    }

    if constexpr (std::is_floating_point_v<T>)
        return vn_finite(std::bit_cast<T>(bits));
    else
        return T(bits);
}

template <class T>
void vn_makeFinite(T *items, size_t count)
{
    using Number = typename BinaryWidth<T>::Number;

    if constexpr (std::is_floating_point_v<Number>)
        for (size_t i = 0; i < count * (sizeof(T) / sizeof(Number)); ++i)
            reinterpret_cast<Number *>(items)[i] = vn_finite(reinterpret_cast<Number *>(items)[i]);
}

template <class T>
bool BinaryReader::read(T *value)
{
    constexpr size_t width = BinaryWidth<T>::value, numbers = sizeof(T) / width;

    T copy;
    if (VN_byteswap_fread(&copy, width, numbers, file) != numbers) {
        ended = true;
        return false;
    }
    vn_makeFinite(&copy, 1);
    memcpy(value, &copy, sizeof(T));

    return true;
}

template <class T>
size_t BinaryReader::read(T *items, size_t count)
{
    constexpr size_t width = BinaryWidth<T>::value, numbers = sizeof(T) / width;

    const size_t nbRead = count > 0 ? VN_byteswap_fread(items, width, numbers * count, file) / numbers : 0;
    ended |= nbRead < count;
    vn_makeFinite(items, nbRead);

    return nbRead;
}

template <class T>
std::vector<T> BinaryReader::array(int64_t count)
{
    constexpr int64_t step = 1 << 16;

    std::vector<T> items;
    for (int64_t nbItems = 0; nbItems < count && !ended;) {
        const int64_t wanted = std::min(count - nbItems, std::max(nbItems, step));
        items.resize(nbItems + wanted);
        nbItems += read(items.data() + nbItems, wanted);
        items.resize(nbItems);
    }

    return items;
}

template <class T>
T *BinaryReader::block(int64_t count, int64_t *nbRead)
{
    constexpr int64_t step = 1 << 16;

    T *items = nullptr;
    int64_t nbItems = 0;
    while (nbItems < count && !ended) {
        const int64_t wanted = std::min(count - nbItems, std::max(nbItems, step));
        T *grown = static_cast<T *>(VN_realloc(items, (nbItems + wanted) * sizeof(T)));
        if (!grown)
            break;
        items = grown;
        nbItems += read(items + nbItems, wanted);
    }
    *nbRead = nbItems;
    if (nbItems == 0) {
        free(items);
        return nullptr;
    }

    return items;
}

inline void BinaryReader::skip(uint64_t bytes)
{
    char dropped[4096];
    while (bytes > 0 && !ended) {
        const size_t wanted = std::min<uint64_t>(bytes, sizeof dropped);
        ended = fread(dropped, 1, wanted, file) != wanted;
        bytes -= wanted;
    }
}

template <class T>
void BinaryWriter::write(const std::type_identity_t<T> &value)
{
    constexpr size_t width = BinaryWidth<T>::value;

    if constexpr (sizeof(T) == width) {
        using Bits = std::conditional_t<width == 8, uint64_t, uint32_t>;
        Bits bits;
        if constexpr (std::is_floating_point_v<T>)
            bits = std::bit_cast<Bits>(value);
        else
            bits = Bits(value);
        for (size_t i = width; i-- > 0;)
            putc_unlocked(int(bits >> 8 * i & 0xff), file);
    } else {
        VN_byteswap_fwrite(&value, width, sizeof(T) / width, file);
    }
}

template <class T>
void BinaryWriter::write(const T *items, size_t count)
{
    constexpr size_t width = BinaryWidth<T>::value;
    if (count > 0) // an empty array may have a null address
        VN_byteswap_fwrite(items, width, sizeof(T) / width * count, file);
}
