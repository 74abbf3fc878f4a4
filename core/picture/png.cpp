#include "core/picture/png.h"

#include <errno.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <utility>
#include <vector>

#include "core/system/new_file.h"

namespace
{

using Bytes = std::vector<uint8_t>;

void putBig(Bytes &out, uint32_t value)
{
    for (int shift = 24; shift >= 0; shift -= 8)
        out.push_back(static_cast<uint8_t>(value >> shift));
}

// Eight bytes at a time: table k holds what a byte does to the sum k bytes later.
uint32_t crc(const uint8_t *data, size_t size)
{
    static const auto tables = [] {
        std::array<std::array<uint32_t, 256>, 8> t;
        for (uint32_t n = 0; n < 256; n++) {
            t[0][n] = n;
            for (int bit = 0; bit < 8; bit++)
                t[0][n] = t[0][n] & 1 ? 0xedb88320u ^ (t[0][n] >> 1) : t[0][n] >> 1;
        }
        for (int k = 1; k < 8; k++)
            for (int n = 0; n < 256; n++)
                t[k][n] = t[0][t[k - 1][n] & 0xff] ^ (t[k - 1][n] >> 8);
        return t;
    }();

    uint32_t sum = 0xffffffffu;
    for (; size >= 8; size -= 8, data += 8) {
        sum ^= data[0] | data[1] << 8 | data[2] << 16 | uint32_t{data[3]} << 24;
        sum = tables[7][sum & 0xff] ^ tables[6][sum >> 8 & 0xff] ^ tables[5][sum >> 16 & 0xff] ^
              tables[4][sum >> 24] ^ tables[3][data[4]] ^ tables[2][data[5]] ^ tables[1][data[6]] ^
              tables[0][data[7]];
    }
    for (; size > 0; size--)
        sum = tables[0][(sum ^ *data++) & 0xff] ^ (sum >> 8);
    return ~sum;
}

uint32_t adler(const Bytes &data)
{
    constexpr size_t most = 5552; // bytes after which the sums may overflow
    uint32_t a = 1, b = 0;
    for (size_t at = 0; at < data.size();) {
        for (const size_t end = std::min(data.size(), at + most); at < end; at++) {
            a += data[at];
            b += a;
        }
        a %= 65521;
        b %= 65521;
    }
    return b << 16 | a;
}

// Deflate with the fixed codes and one remembered place for each four bytes: rendered pictures are mostly flat, so
// more effort would gain little.
class Deflater
{
  public:
    explicit Deflater(Bytes &target) : out(target), used(target.size()) {}

    void compress(const Bytes &data)
    {
        out.resize(used + data.size() / 8 * 9 + 64); // no code has more than 9 bits a byte
        put({1 | 1 << 1, 3});                        // the last block, with fixed codes

        std::vector<uint32_t> seen(1 << 15, UINT32_MAX);
        const size_t size = data.size();
        for (size_t at = 0; at < size;) {
            const uint32_t four = at + 4 <= size ? word<uint32_t>(&data[at]) : 0;
            uint32_t &place = seen[four * 0x9e3779b1u >> 17];
            const size_t found = std::exchange(place, static_cast<uint32_t>(at));

            if (at + 4 > size || found == UINT32_MAX || at - found > 32768 ||
                word<uint32_t>(&data[found]) != four) {
                put(codes.literal[data[at++]]);
                continue;
            }
            const size_t length = common(&data[found], &data[at], std::min<size_t>(258, size - at));
            put(codes.length[length]);
            putDistance(static_cast<uint32_t>(at - found));
            at += length;
        }

        put(codes.literal[256]);
        while (count > 0)
            flush(1);
        out.resize(used);
    }

  private:
    struct Code {
        uint16_t bits; // the first one lowest
        uint8_t count;
    };

    // Codes go out with their highest bit first, all other numbers with their lowest.
    struct Codes {
        std::array<Code, 288> literal;
        std::array<Code, 259> length; // with the bits that follow the symbol
        std::array<uint8_t, 30> distance;

        Codes()
        {
            for (int i = 0; i < 288; i++)
                literal[i] = i < 144   ? Code{reversed(0x30 + i, 8), 8}
                             : i < 256 ? Code{reversed(0x190 + i - 144, 9), 9}
                             : i < 280 ? Code{reversed(i - 256, 7), 7}
                                       : Code{reversed(0xc0 + i - 280, 8), 8};
            for (int i = 0; i < 30; i++)
                distance[i] = static_cast<uint8_t>(reversed(i, 5));

            // Lengths 3 to 10 have a symbol each; beyond, each doubling is split into 4.
            for (int rest = 0; rest < 255; rest++) {
                const int extra = std::max<int>(std::bit_width(static_cast<unsigned>(rest)) - 3, 0);
                const Code symbol = literal[257 + 4 * extra + (rest >> extra)];
                const int bits = (rest & ((1 << extra) - 1)) << symbol.count | symbol.bits;
                length[rest + 3] = {static_cast<uint16_t>(bits), static_cast<uint8_t>(symbol.count + extra)};
            }
            length[258] = literal[285];
        }

        static uint16_t reversed(int code, int count)
        {
            int bits = 0;
            for (int i = 0; i < count; i++)
                bits |= (code >> i & 1) << (count - 1 - i);
            return static_cast<uint16_t>(bits);
        }
    };

    template <typename Word>
    static Word word(const uint8_t *bytes)
    {
        Word value;
        memcpy(&value, bytes, sizeof value);
        return value;
    }

    static size_t common(const uint8_t *a, const uint8_t *b, size_t limit)
    {
        size_t length = 4;
        while (length + 8 <= limit && word<uint64_t>(a + length) == word<uint64_t>(b + length))
            length += 8;
        while (length < limit && a[length] == b[length])
            length++;
        return length;
    }

    // Distances 1 to 4 have a symbol each; beyond, each doubling is split into 2.
    void putDistance(uint32_t distance)
    {
        const uint32_t rest = distance - 1;
        const int extra = std::max<int>(std::bit_width(rest) - 2, 0);
        put({codes.distance[2 * extra + (rest >> extra)], 5});
        put({static_cast<uint16_t>(rest & ((1u << extra) - 1)), static_cast<uint8_t>(extra)});
    }

    void put(Code code)
    {
        pending |= uint64_t{code.bits} << count;
        count += code.count;
        if (count >= 32)
            flush(4);
    }

    void flush(int bytes)
    {
        for (int i = 0; i < bytes; i++, pending >>= 8)
            out[used++] = static_cast<uint8_t>(pending);
        count -= 8 * bytes;
    }

    const Codes codes;
    Bytes &out;
    size_t used;
    uint64_t pending = 0;
    int count = 0; // of pending bits; below 1 when all are out
};

void putChunk(Bytes &file, const char *type, const Bytes &content)
{
    putBig(file, static_cast<uint32_t>(content.size()));
    const size_t start = file.size();
    file.insert(file.end(), type, type + 4);
    file.insert(file.end(), content.begin(), content.end());
    putBig(file, crc(file.data() + start, file.size() - start));
}

void putPixel(uint8_t *bytes, uint32_t pixel)
{
    for (int k = 0; k < 4; k++)
        bytes[k] = static_cast<uint8_t>(pixel >> 8 * k);
}

// Byte by byte: the highest bits are kept from lending to the next one.
uint32_t difference(uint32_t a, uint32_t b)
{
    constexpr uint32_t high = 0x80808080u;
    return ((a | high) - (b & ~high)) ^ ((a ^ ~b) & high);
}

} // namespace

bool writePng(const char *path, int width, int height, const uint32_t *pixels)
{
    if (!path || !pixels || width < 1 || height < 1 || static_cast<int64_t>(width) * height > 1 << 28) {
        errno = path && pixels && width > 0 && height > 0 ? EFBIG : EINVAL;
        return false;
    }

    // Top row first, each with a filter: the difference from the row above makes even shades flat.
    const size_t stride = static_cast<size_t>(width) * 4;
    Bytes rows((stride + 1) * height);
    uint8_t *to = rows.data();
    for (int y = height - 1; y >= 0; y--) {
        const uint32_t *row = pixels + static_cast<size_t>(y) * width;
        const bool first = y == height - 1;
        *to++ = first ? 0 : 2;
        for (int x = 0; x < width; x++, to += 4)
            putPixel(to, first ? row[x] : difference(row[x], row[x + width]));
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

    NewFile target(path);
    return target.file() && fwrite(file.data(), 1, file.size(), target.file()) == file.size() &&
           target.keep();
}
