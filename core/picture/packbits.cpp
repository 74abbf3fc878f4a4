/*
 * Packs bytes into runs and literal stretches, and unpacks them again. Both directions work packet
 * by packet in one pass; the packer looks one byte ahead to decide which kind comes next.
 */
#include "core/picture/packbits.h"

#include <string.h>

#include <algorithm>

#include "core/system/alloc.h"

int64_t vn_packBit(uint8_t **output, const uint8_t *input, int64_t count)
{
    // Nothing is allocated in this case, so *output may still be null.
    if (count <= 0)
        return 0;

    // In the worst case, single bytes alternate with pairs: three bytes need four.
    if (!*output)
        *output = static_cast<uint8_t *>(VN_malloc(count + count / 3 + 2));
    if (!*output)
        return 0;

    // Two equal neighbours always begin a run.
    const auto pairAt = [=](int64_t i) { return i + 1 < count && input[i] == input[i + 1]; };
    uint8_t *to = *output;
    for (int64_t position = 0, length; position < count; position += length) {
        length = 1;
        if (pairAt(position)) {
            // Stops at 128, whose header is -127. "AAAB" becomes FE 41 00 42.
            while (length < 128 && position + length < count && input[position + length] == input[position])
                ++length;
            *to++ = uint8_t(1 - length);
            *to++ = input[position];
        } else {
            while (length < 128 && position + length < count && !pairAt(position + length))
                ++length;
            *to++ = uint8_t(length - 1);
            to = std::copy_n(input + position, length, to);
        }
    }

    return to - *output;
}

int vn_unPackBit(uint8_t *output, int64_t size, const uint8_t *input, int64_t packedLength)
{
    const uint8_t *const end = input + packedLength;
    while (input < end && size > 0) {
        const int header = int8_t(*input++);
        // This header is a filler without data; the packer never writes it.
        if (header == -128)
            continue;

        const bool isRepeated = header < 0;
        // Cut to the room left in the output.
        int64_t n = std::min<int64_t>(isRepeated ? 1 - header : header + 1, size);
        if (isRepeated && input < end) {
            memset(output, *input++, n);
        } else {
            // A run whose byte is missing also gets here: n becomes 0, and the loop ends.
            n = std::min(n, end - input);
            std::copy_n(input, n, output);
            input += n;
        }
        output += n;
        size -= n;
    }

    return 0;
}
