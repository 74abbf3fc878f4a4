/*
 * Packs a picture into a PNG with three chunks: header, image data and end. writePng checks the
 * size, lets compress build the whole zlib stream in memory, and only then creates the file.
 * compress cuts the rows into blocks that can be processed in any order, on one core or several,
 * because each is filtered, summed and deflated by itself. Afterwards the parts are joined in
 * picture order, and their sums are combined into the one for the whole stream.
 */
#include "core/picture/png.h"

#include <errno.h>
#include <isa-l.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>
#include <vector>

#include "core/system/new_file.h"
#include "core/system/parallel.h"

using Bytes = std::vector<uint8_t>;

static void putBig(uint8_t *to, uint32_t value)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        *to++ = static_cast<uint8_t>(value >> shift);
}

// Bytes wrap around modulo 256, as PNG filters require: 3 - 5 gives 254. memcpy allows rows at
// addresses that aren't multiples of 16.
static void subtract(uint8_t *to, const uint8_t *row, const uint8_t *above, size_t count)
{
    using Lanes = uint8_t __attribute__((vector_size(16)));
    size_t i = 0;
    for (; i + sizeof(Lanes) <= count; i += sizeof(Lanes)) {
        Lanes own, other;
        memcpy(&own, row + i, sizeof own);
        memcpy(&other, above + i, sizeof other);
        own -= other;
        memcpy(to + i, &own, sizeof own);
    }
    for (; i < count; i++)
        to[i] = static_cast<uint8_t>(row[i] - above[i]);
}

// Rows go from the top down, each as its difference from the row above, which compresses better.
static void filterRow(const uint8_t *bytes, int row, int width, int height, uint8_t *to)
{
    enum : uint8_t { PLAIN, UP = 2 };
    const size_t stride = static_cast<size_t>(width) * 4;
    // The array begins with the bottom row, so the row above in the picture lies one stride
    // further on. For the top row that would be beyond the array, hence the plain copy.
    const uint8_t *own = bytes + stride * (height - 1 - row);
    *to++ = row == 0 ? PLAIN : UP;
    if (row == 0)
        memcpy(to, own, stride);
    else
        subtract(to, own, own + stride, stride);
}

// The Adler-32 sum of two blocks of bytes, from the sums of both
static uint32_t joinSums(uint32_t first, uint32_t second, size_t secondSize)
{
    // The low half is 1 plus all bytes, so one of the two ones must go. The high half grows by the
    // first low half, less 1, for each byte of the second block. "a" (98, 98) and "b" (99, 99)
    // give 98 + 99 - 1 = 196 and 98 + 99 + 97 = 294, the halves for "ab". Adding the prime avoids
    // negative differences.
    constexpr uint64_t prime = 65521;
    const uint64_t low = (first & 0xffff) + (second & 0xffff) + prime - 1,
                   high =
                       (first >> 16) + (second >> 16) + secondSize % prime * ((first & 0xffff) + prime - 1);
    return uint32_t(high % prime << 16 | low % prime);
}

// A part of a deflate stream. It ends at a full byte and doesn't refer to other parts, so that all cores can work.
static Bytes deflate(Bytes &rows, bool isLast)
{
    const auto memory = std::make_unique<uint8_t[]>(ISAL_DEF_LVL1_DEFAULT); // zeroed: results can be repeated
    isal_zstream stream;
    isal_deflate_init(&stream);
    stream.level = 1;
    stream.level_buf = memory.get();
    stream.level_buf_size = ISAL_DEF_LVL1_DEFAULT;
    stream.next_in = rows.data();

    Bytes packed;
    // Consumes the input up to `end`. A full output buffer can mean that more is pending, so the
    // loop grows it and goes on. The output pointer is set again in each pass because resize can
    // move the bytes.
    const auto packUpTo = [&](size_t end) {
        stream.avail_in = static_cast<uint32_t>(end - stream.total_in);
        do {
            if (packed.size() == stream.total_out)
                packed.resize(packed.size() + rows.size() / 2 + 1024);
            stream.next_out = packed.data() + stream.total_out;
            stream.avail_out = static_cast<uint32_t>(packed.size() - stream.total_out);
            isal_deflate(&stream);
        } while (stream.avail_out == 0);
    };

    // The first 16 bytes are compressed separately. If the library starts with more, the result depends on the address
    // of the stream.
    stream.flush = SYNC_FLUSH;
    packUpTo(std::min<size_t>(rows.size(), 16));
    // Only the last part closes the stream. The full flush ends the others at a byte boundary and
    // drops the history, so that the next part can simply be appended.
    stream.end_of_stream = isLast;
    stream.flush = isLast ? NO_FLUSH : FULL_FLUSH;
    packUpTo(rows.size());
    packed.resize(stream.total_out);
    return packed;
}

// Compresses blocks of rows that fit into the processor's cache
static Bytes compress(int width, int height, const uint32_t *pixels, bool onAllCores)
{
    static_assert(std::endian::native == std::endian::little, "red is the first byte of a pixel");
    const auto *bytes = reinterpret_cast<const uint8_t *>(pixels);
    const size_t stride = static_cast<size_t>(width) * 4 + 1;
    // A width of 1920 has a stride of 7681 bytes, which gives 68 rows per block; 1080 rows then
    // need 16 blocks, the last with 60 rows. Very wide pictures still get one row per block.
    const int rowsPerBlock = std::max(static_cast<int>((1 << 19) / stride), 1);

    struct Block {
        Bytes packed;
        uint32_t sum = 0;
        size_t size = 0;
    };
    std::vector<Block> blocks(static_cast<size_t>((height - 1) / rowsPerBlock + 1));
    // `first` selects the block, so each call must start at a multiple of rowsPerBlock and cover
    // exactly that block. Calls share only the pixels, which they just read, and therefore need no
    // lock.
    const auto pack = [&](int64_t first, int64_t last) {
        const auto count = static_cast<int>(last - first);
        Block &block = blocks[static_cast<size_t>(first / rowsPerBlock)];
        block.size = stride * static_cast<size_t>(count);
        Bytes rows(block.size);
        for (int i = 0; i < count; i++)
            filterRow(bytes, static_cast<int>(first) + i, width, height, &rows[stride * i]);
        block.sum = isal_adler32(1, rows.data(), rows.size());
        block.packed = deflate(rows, last == height);
    };
    if (onAllCores)
        VN_parallelFor(height, rowsPerBlock, pack);
    for (int first = 0; first < height && !onAllCores; first += rowsPerBlock)
        pack(first, std::min(first + rowsPerBlock, height));

    Bytes packed = {0x78, 1}; // header of a zlib stream: deflate, fastest compression
    uint32_t sum = 1;
    for (const Block &block : blocks) {
        packed.insert(packed.end(), block.packed.begin(), block.packed.end());
        sum = joinSums(sum, block.sum, block.size);
    }
    packed.resize(packed.size() + 4);
    putBig(&packed.back() - 3, sum);
    return packed;
}

// The checksum covers the type and the content, but not the length.
static bool writeChunk(FILE *file, const char *type, const Bytes &content)
{
    uint8_t head[8], sum[4];
    putBig(head, static_cast<uint32_t>(content.size()));
    memcpy(head + 4, type, 4);
    putBig(sum, crc32_gzip_refl(crc32_gzip_refl(0, head + 4, 4), content.data(), content.size()));

    return fwrite(head, 1, 8, file) == 8 &&
           (content.empty() || fwrite(content.data(), 1, content.size(), file) == content.size()) &&
           fwrite(sum, 1, 4, file) == 4;
}

bool writePng(const char *path, int width, int height, const uint32_t *pixels, bool onAllCores)
{
    // The 2^30 bytes of 2^28 pixels, plus one filter byte per row, stay below 2^31, so that a
    // single chunk can hold the data.
    if (!path || !pixels || width < 1 || height < 1 || static_cast<int64_t>(width) * height > 1 << 28) {
        errno = path && pixels && width > 0 && height > 0 ? EFBIG : EINVAL;
        return false;
    }

    Bytes header = {0, 0, 0, 0, 0, 0, 0, 0, 8, 6, 0, 0, 0}; // 8 bits per channel, colour with alpha
    putBig(header.data(), static_cast<uint32_t>(width));
    putBig(header.data() + 4, static_cast<uint32_t>(height));
    const Bytes data = compress(width, height, pixels, onAllCores);

    NewFile target(path);
    return target.file() && fwrite("\x89PNG\r\n\x1a\n", 1, 8, target.file()) == 8 &&
           writeChunk(target.file(), "IHDR", header) && writeChunk(target.file(), "IDAT", data) &&
           writeChunk(target.file(), "IEND", {}) && target.keep();
}
