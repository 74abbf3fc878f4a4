#include "core/picture/png.h"

#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <string>
#include <vector>

namespace
{

using Bytes = std::vector<uint8_t>;

void putBig(Bytes &out, uint32_t value)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        out.push_back(static_cast<uint8_t>(value >> shift));
}

uint32_t crc(const uint8_t *data, size_t size)
{
    static const std::array<uint32_t, 256> table = [] {
        std::array<uint32_t, 256> t{};
        for (uint32_t n = 0; n < 256; n++) {
            t[n] = n;
            for (int bit = 0; bit < 8; bit++)
                t[n] = t[n] & 1 ? 0xedb88320u ^ (t[n] >> 1) : t[n] >> 1;
        }
        return t;
    }();

    uint32_t sum = 0xffffffffu;
    for (size_t i = 0; i < size; i++)
        sum = table[(sum ^ data[i]) & 0xff] ^ (sum >> 8);
    return ~sum;
}

uint32_t adler(const Bytes &data)
{
    uint32_t a = 1, b = 0;
    for (uint8_t byte : data) {
        a += byte;
        a = a >= 65521 ? a - 65521 : a;
        b = (b + a) % 65521;
    }
    return b << 16 | a;
}

// Deflate with the fixed codes and one remembered place for each three bytes: rendered pictures are mostly
// flat, so more effort would gain little.
class Deflater
{
  public:
    explicit Deflater(Bytes &target) : out(target) {}

    void compress(const Bytes &data)
    {
        putBits(1 | 1 << 1, 3); // the last block, with fixed codes

        std::vector<size_t> seen(1 << 15, SIZE_MAX);
        size_t at = 0;
        while (at < data.size()) {
            const size_t length = match(data, at, seen);
            if (length < 3) {
                putSymbol(data[at++]);
                continue;
            }
            putLength(static_cast<unsigned>(length));
            putDistance(static_cast<unsigned>(at - found));
            at += length;
        }
        putSymbol(256);
        if (used)
            putBits(0, 8 - used);
    }

  private:
    size_t match(const Bytes &data, size_t at, std::vector<size_t> &seen)
    {
        if (at + 3 > data.size())
            return 0;

        const uint32_t three = data[at] | data[at + 1] << 8 | data[at + 2] << 16;
        size_t &place = seen[three * 0x9e3779b1u >> 17];
        found = place;
        place = at;
        if (found == SIZE_MAX || at - found > 32768)
            return 0;

        const size_t limit = std::min<size_t>(258, data.size() - at);
        size_t length = 0;
        while (length < limit && data[found + length] == data[at + length])
            length++;
        return length;
    }

    void putBits(uint32_t value, int count)
    {
        pending |= value << used;
        for (used += count; used >= 8; used -= 8, pending >>= 8)
            out.push_back(static_cast<uint8_t>(pending));
    }

    // Codes go out with their highest bit first, all other numbers with their lowest.
    void putCode(uint32_t code, int count)
    {
        for (int bit = count - 1; bit >= 0; bit--)
            putBits(code >> bit & 1, 1);
    }

    void putSymbol(unsigned symbol)
    {
        if (symbol < 144)
            putCode(0x30 + symbol, 8);
        else if (symbol < 256)
            putCode(0x190 + symbol - 144, 9);
        else if (symbol < 280)
            putCode(symbol - 256, 7);
        else
            putCode(0xc0 + symbol - 280, 8);
    }

    // Lengths 3..10 and distances 1..4 have a symbol each; beyond, each doubling is split into 4 or 2.
    void putLength(unsigned length)
    {
        if (length == 258)
            return putSymbol(285);
        const unsigned rest = length - 3;
        int extra = 0;
        while (rest >> extra >= 8)
            extra++;
        putSymbol(257 + 4 * extra + (rest >> extra));
        putBits(rest & ((1u << extra) - 1), extra);
    }

    void putDistance(unsigned distance)
    {
        const unsigned rest = distance - 1;
        int extra = 0;
        while (rest >> extra >= 4)
            extra++;
        putCode(2 * extra + (rest >> extra), 5);
        putBits(rest & ((1u << extra) - 1), extra);
    }

    Bytes &out;
    size_t found = 0;
    uint32_t pending = 0;
    int used = 0;
};

void putChunk(Bytes &file, const char *type, const Bytes &content)
{
    putBig(file, static_cast<uint32_t>(content.size()));
    const size_t start = file.size();
    file.insert(file.end(), type, type + 4);
    file.insert(file.end(), content.begin(), content.end());
    putBig(file, crc(file.data() + start, file.size() - start));
}

bool replaceFile(const char *path, const Bytes &content)
{
    const std::string fresh = std::string(path) + "." + std::to_string(getpid()) + ".new";
    FILE *file = std::fopen(fresh.c_str(), "wb");
    if (!file)
        return false;

    bool whole = std::fwrite(content.data(), 1, content.size(), file) == content.size();
    whole = std::fclose(file) == 0 && whole;
    if (whole && std::rename(fresh.c_str(), path) == 0)
        return true;

    std::remove(fresh.c_str());
    return false;
}

} // namespace

bool writePng(const char *path, int width, int height, const uint32_t *pixels)
{
    if (!path || !pixels || width < 1 || height < 1 || static_cast<int64_t>(width) * height > 1 << 28)
        return false;

    // Top row first, each with a filter: the difference from the row above makes even shades flat.
    const size_t stride = static_cast<size_t>(width) * 4;
    Bytes rows;
    rows.reserve((stride + 1) * height);
    for (int y = height - 1; y >= 0; y--) {
        const uint32_t *row = pixels + static_cast<size_t>(y) * width;
        const bool first = y == height - 1;
        rows.push_back(first ? 0 : 2);
        for (int x = 0; x < width; x++)
            for (int shift = 0; shift < 32; shift += 8)
                rows.push_back(
                    static_cast<uint8_t>((row[x] >> shift) - (first ? 0 : row[x + width] >> shift)));
    }

    Bytes header;
    putBig(header, static_cast<uint32_t>(width));
    putBig(header, static_cast<uint32_t>(height));
    header.insert(header.end(), {8, 6, 0, 0, 0}); // 8 bits, colour with alpha

    Bytes data = {0x78, 0x01};
    Deflater(data).compress(rows);
    putBig(data, adler(rows));

    Bytes file = {0x89, 'P', 'N', 'G', '\r', '\n', 0x1a, '\n'};
    putChunk(file, "IHDR", header);
    putChunk(file, "IDAT", data);
    putChunk(file, "IEND", {});
    return replaceFile(path, file);
}
