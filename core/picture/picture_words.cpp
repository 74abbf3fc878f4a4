#include "core/picture/picture_words.h"

#include <string.h>

#include <bit>

#include "core/system/alloc.h"

namespace
{

// Reads the rest of a file in large blocks
class ChunkBytes
{
  public:
    static constexpr int maxChunkSize = 3 + 128 * 3; // largest size of a chunk in bytes

    explicit ChunkBytes(FILE *stream) : file(stream) {}

    // The next chunk. At the end of the file it may be incomplete: left() returns the number of bytes.
    const uint8_t *next()
    {
        if (end - position < maxChunkSize)
            fill();
        return bytes + position;
    }
    int left() const { return end - position; }
    void skip(int count) { position += count; }

  private:
    void fill()
    {
        memmove(bytes, bytes + position, end - position);
        end -= position;
        position = 0;
        end += int(fread_unlocked(bytes + end, 1, size - end, file));
    }

    static constexpr int size = 1 << 16;
    FILE *file;
    int position = 0, end = 0;
    uint8_t bytes[size + 1] = {}; // Colours reads one byte beyond a pixel
};

// The bits that a packet adds to the word of a pixel
struct Colours {
    static constexpr int bytes = 3;
    uint32_t alpha; // 255 << 24 for pictures without alpha

    uint32_t operator()(const uint8_t *pixel) const
    {
        uint32_t word; // includes the byte after the pixel, since one access is faster than three
        memcpy(&word, pixel, sizeof word);
        if constexpr (std::endian::native == std::endian::big)
            word = __builtin_bswap32(word);
        return (word & 0xFFFFFF) | alpha;
    }
};

struct Alpha {
    static constexpr int bytes = 1;

    uint32_t operator()(const uint8_t *pixel) const { return uint32_t(*pixel) << 24; }
};

} // namespace

// Writes four words at a time, since most pixels of a picture belong to runs.
static void addRun(uint32_t *words, int count, uint32_t value)
{
    using Four = uint32_t __attribute__((vector_size(16), aligned(4), may_alias));
    for (; count >= 4; count -= 4, words += 4)
        *reinterpret_cast<Four *>(words) |= value;
    for (; count > 0; --count)
        *words++ |= value;
}

// Adds one row of a mixed packet to the words; vn_channelReadMixed describes the encoding. False: the file is damaged
// or ends here.
template <class Packet>
static bool readMixed(ChunkBytes &file, int width, uint32_t *words, const Packet packet)
{
    for (int left = width; left > 0;) {
        const uint8_t *chunk = file.next();
        if (file.left() < 1)
            return false;
        const int code = chunk[0], head = code == 128 ? 3 : 1;
        const int count = code < 128 ? code + 1 : code == 128 ? chunk[1] << 8 | chunk[2] : code - 127;
        const int stored = (code < 128 ? count : 1) * Packet::bytes;
        if (count > left || file.left() < head + stored)
            return false;

        const uint8_t *pixel = chunk + head;
        if (code < 128)
            for (int i = 0; i < count; ++i, pixel += Packet::bytes)
                words[i] |= packet(pixel);
        else
            addRun(words, count, packet(pixel));

        file.skip(head + stored);
        words += count;
        left -= count;
    }

    return true;
}

bool vn_hasUsualPackets(FILE *file, const chanals *list)
{
    const auto isMixed = [](const chanals *packet, int mask) {
        return (packet->mask & VN_PACKET_ALL) == mask && (packet->type & 15) == VN_PACKET_MIXED;
    };

    // Not for standard input: ChunkBytes reads ahead, and other data may follow the picture.
    return file != stdin && isMixed(list, VN_PACKET_COLOURS) &&
           (!list->next || (isMixed(list->next, VN_PACKET_ALPHA) && !list->next->next));
}

uint32_t *vn_readPackedPixels(FILE *file, bool hasAlpha, int width, int height)
{
    const size_t row = size_t(width) * sizeof(uint32_t);
    auto *pixels = static_cast<uint32_t *>(VN_malloc(row * height));
    if (!pixels)
        return nullptr;

    ChunkBytes bytes(file);
    const Colours colours{hasAlpha ? 0 : 0xFF000000u};
    int left = height;
    for (uint32_t *words; left > 0; --left) {
        words = pixels + int64_t(left - 1) * width;
        memset(words, 0, row);
        if (!readMixed(bytes, width, words, colours) ||
            (hasAlpha && !readMixed(bytes, width, words, Alpha{})))
            break;
    }
    memset(pixels, 0, row * left);

    return pixels;
}
