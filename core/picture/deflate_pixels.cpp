#include "core/picture/deflate_pixels.h"

#include <string.h>

#include <algorithm>
#include <bit>
#include <queue>
#include <span>
#include <utility>

namespace
{

// ---- Repetitions

// What stands for itself, or comes again
struct Token {
    uint32_t value;  // bytes, or how many bytes ago they came
    uint32_t length; // 0: a pixel; 1: a byte; else how many come again
};

// A number as a symbol, which tells its highest bits, and those below
struct Number {
    uint32_t symbol;
    int nbBits;
    uint32_t bits;

    Number(uint32_t value, int shown)
        : nbBits(std::max(int(std::bit_width(value)) - shown, 0)), bits(value & ((1u << nbBits) - 1))
    {
        symbol = (uint32_t(nbBits) << (shown - 1)) + (value >> nbBits);
    }
};

constexpr uint32_t endOfBlock = 256, firstLength = 257;

Number lengthOf(const Token &token)
{
    return {token.length - 3, 3};
}
Number distanceOf(const Token &token)
{
    return {token.value - 1, 2};
}

// How often each symbol comes
struct Counts {
    uint32_t literals[286] = {}, distances[30] = {};
    uint64_t nbBits = 0; // below the symbols

    // Literals of pixels. To count one number again and again takes long: by channel most don't meet.
    uint32_t channels[4][256] = {};

    void add(const Token &token)
    {
        if (token.length == 0) {
            for (int k = 0; k < 4; ++k)
                ++channels[k][token.value >> 8 * k & 255];
        } else if (token.length == 1) {
            ++literals[token.value];
        } else {
            const Number length = lengthOf(token), distance = distanceOf(token);
            ++literals[firstLength + length.symbol];
            ++distances[distance.symbol];
            nbBits += uint64_t(length.nbBits + distance.nbBits);
        }
    }
};

template <class Word>
Word load(const uint8_t *bytes)
{
    Word word;
    memcpy(&word, bytes, sizeof word);
    return word;
}

uint32_t equalBytes(const uint8_t *a, const uint8_t *b, ptrdiff_t most)
{
    ptrdiff_t count = 0;
    while (count + 8 <= most && load<uint64_t>(a + count) == load<uint64_t>(b + count))
        count += 8;
    if (count + 4 <= most && load<uint32_t>(a + count) == load<uint32_t>(b + count))
        count += 4;
    return uint32_t(count);
}

// Where two pixels were seen last, by their hash
class Places
{
  public:
    explicit Places(const uint8_t *start) : start(start) {}

    // Null: nowhere. From now on they are here
    const uint8_t *move(const uint8_t *pixels)
    {
        constexpr int farthest = 1 << 15;
        uint32_t &place = places[load<uint64_t>(pixels) * 0x9E3779B97F4A7C15 >> (64 - bits)];
        const uint8_t *before = start + std::exchange(place, uint32_t(pixels - start));
        const bool isSame =
            before > start && pixels - before <= farthest && load<uint64_t>(before) == load<uint64_t>(pixels);
        return isSame ? before : nullptr;
    }

  private:
    static constexpr int bits = 13;
    const uint8_t *const start;
    uint32_t places[1 << bits] = {};
};

std::vector<Token> tokensOf(const uint8_t *rows, int nbRows, int width, Counts &counts)
{
    constexpr ptrdiff_t longest = 256;
    std::vector<Token> tokens;
    tokens.reserve(size_t(nbRows) * (size_t(width) + 1));
    const auto add = [&](const Token &token) {
        tokens.push_back(token);
        counts.add(token);
    };

    Places places(rows);
    const uint8_t *at = rows;
    for (int row = 0; row < nbRows; ++row) {
        const uint8_t *const end = at + 1 + 4 * ptrdiff_t(width);
        add({*at++, 1});
        while (at < end) {
            const auto pixel = load<uint32_t>(at);
            const bool isRun = at - rows > 4 && load<uint32_t>(at - 4) == pixel;
            const uint8_t *before = isRun ? at - 4 : end - at >= 8 ? places.move(at) : nullptr;
            if (!before) {
                add({pixel, 0});
                at += 4;
                continue;
            }
            const uint32_t length = equalBytes(at, before, std::min(end - at, longest));
            add({uint32_t(at - before), length});
            at += length;
        }
    }
    return tokens;
}

// ---- Codes

struct Code {
    uint16_t bits = 0; // the first one lowest
    uint8_t length = 0;
};

constexpr int longestCode = 14; // four of them and seven bits that wait fit into a word

// Huffman's: the two rarest symbols become one, of which one bit tells them apart, until there is only one.
std::vector<int> lengthsOf(std::span<const uint32_t> counts)
{
    using Group = std::pair<uint64_t, size_t>; // how often it comes, its number
    std::priority_queue<Group, std::vector<Group>, std::greater<>> groups;
    std::vector<size_t> parents(counts.size());
    for (size_t i = 0; i < counts.size(); ++i)
        if (counts[i])
            groups.push({counts[i], i});
    while (groups.size() > 1) {
        const Group rarest = groups.top();
        groups.pop();
        const Group next = groups.top();
        groups.pop();
        parents[rarest.second] = parents[next.second] = parents.size();
        groups.push({rarest.first + next.first, parents.size()});
        parents.push_back(0);
    }

    std::vector<int> lengths(parents.size());
    for (size_t i = parents.size(); i-- > 0;)
        if (parents[i])
            lengths[i] = lengths[parents[i]] + 1;
    lengths.resize(counts.size());
    for (size_t i = 0; i < counts.size(); ++i)
        if (counts[i])
            lengths[i] = std::max(lengths[i], 1); // the only one has a bit, too
    return lengths;
}

// Sets those of all symbols that come, and answers how many bits they take. Where one would be too long, rare symbols count
// as less rare.
uint64_t chooseCodes(std::span<const uint32_t> symbols, Code *codes)
{
    std::vector<uint32_t> counts(symbols.begin(), symbols.end());
    std::vector<int> lengths = lengthsOf(counts);
    while (*std::max_element(lengths.begin(), lengths.end()) > longestCode) {
        for (uint32_t &count : counts)
            count = (count + 1) / 2;
        lengths = lengthsOf(counts);
    }

    uint64_t nbBits = 0;
    unsigned next = 0; // codes of one length follow each other, the shorter ones first
    for (int length = 1; length <= longestCode; ++length, next *= 2)
        for (size_t i = 0; i < lengths.size(); ++i)
            if (lengths[i] == length) {
                codes[i].length = uint8_t(length);
                for (int bit = 0; bit < length; ++bit)
                    codes[i].bits |= uint16_t((next >> bit & 1) << (length - 1 - bit));
                nbBits += uint64_t(length) * symbols[i];
                ++next;
            }
    return nbBits;
}

// ---- Bits

struct Bits {
    uint8_t *to;
    uint64_t waiting;
    int nbWaiting;

    void put(uint64_t bits, int count)
    {
        waiting |= bits << nbWaiting;
        nbWaiting += count;
    }
    void put(const Code &code) { put(code.bits, code.length); }
    void put(const Code &code, const Number &number)
    {
        put(code);
        put(number.bits, number.nbBits);
    }

    // Leaves less than a byte
    void write()
    {
        static_assert(std::endian::native == std::endian::little);
        memcpy(to, &waiting, sizeof waiting);
        to += nbWaiting / 8;
        waiting >>= nbWaiting & ~7;
        nbWaiting &= 7;
    }
};

// The lengths of the codes, each as a code of four bits: those have lengths, too.
void putCodes(Bits &bits, std::span<const Code> literals, std::span<const Code> distances)
{
    bits.put(literals.size() - 257, 5);
    bits.put(distances.size() - 1, 5);
    bits.put(19 - 4, 4);
    for (int i = 0; i < 19; ++i, bits.write())
        bits.put(i < 3 ? 0 : 4, 3); // the first three stand for repeated lengths
    for (const auto codes : {literals, distances})
        for (const Code &code : codes) {
            for (int bit = 3; bit >= 0; --bit)
                bits.put(code.length >> bit & 1, 1);
            bits.write();
        }
}

// Less than a byte waits for the next block.
void leave(Bits &bits, std::vector<uint8_t> &packed, uint64_t &waiting, int &nbWaiting)
{
    bits.write();
    waiting = bits.waiting;
    nbWaiting = bits.nbWaiting;
    packed.resize(size_t(bits.to - packed.data()));
}

} // namespace

void vn_PixelDeflater::add(const uint8_t *rows, int nbRows, int width, bool isLast)
{
    Counts counts;
    const std::vector<Token> tokens = tokensOf(rows, nbRows, width, counts);
    for (const auto &channel : counts.channels)
        for (int i = 0; i < 256; ++i)
            counts.literals[i] += channel[i];
    counts.literals[endOfBlock] = 1;
    if (std::ranges::count(counts.distances, 0u) == std::ssize(counts.distances))
        counts.distances[0] = 1; // there has to be one

    Code literals[std::size(counts.literals)], distances[std::size(counts.distances)];
    const uint64_t nbBits =
        counts.nbBits + chooseCodes(counts.literals, literals) + chooseCodes(counts.distances, distances);

    constexpr size_t codesAndLastWord = 200;
    const size_t before = packed.size();
    packed.resize(before + nbBits / 8 + codesAndLastWord);
    Bits bits = {packed.data() + before, waiting, nbWaiting};
    bits.put(isLast, 1);
    bits.put(2, 2); // with codes of its own
    putCodes(bits, literals, distances);
    for (const Token &token : tokens) {
        if (token.length == 0) {
            for (int shift = 0; shift < 32; shift += 8)
                bits.put(literals[token.value >> shift & 255]);
        } else if (token.length == 1) {
            bits.put(literals[token.value]);
        } else {
            const Number length = lengthOf(token), distance = distanceOf(token);
            bits.put(literals[firstLength + length.symbol], length);
            bits.put(distances[distance.symbol], distance);
        }
        bits.write();
    }
    bits.put(literals[endOfBlock]);
    leave(bits, packed, waiting, nbWaiting);
}

void vn_PixelDeflater::append(const vn_PixelDeflater &next)
{
    const std::vector<uint8_t> &bytes = next.packed;
    const size_t before = packed.size();
    packed.resize(before + bytes.size() + 2 * sizeof(uint64_t));
    Bits bits = {packed.data() + before, waiting, nbWaiting};
    size_t i = 0;
    for (; i + 4 <= bytes.size(); i += 4, bits.write())
        bits.put(load<uint32_t>(&bytes[i]), 32);
    for (; i < bytes.size(); ++i, bits.write())
        bits.put(bytes[i], 8);
    bits.put(next.waiting, next.nbWaiting);
    leave(bits, packed, waiting, nbWaiting);
}

void vn_PixelDeflater::finish()
{
    if (nbWaiting > 0)
        packed.push_back(uint8_t(waiting));
    waiting = 0;
    nbWaiting = 0;
}
