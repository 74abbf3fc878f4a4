/*
 * Decodes the full name, character codes, outlines and advances from the bytes of a font file. The
 * constructor stores just the directory of tables, and read() then loads one table by its tag.
 * readOutlines() keeps the tables that glyphOf() and glyph() work on, while name() and advance()
 * go back to the stream at each call. A glyph made of parts calls glyph() again for each part, and
 * all of them draw on one Limits, which bounds depth and total work. Damaged data is mostly caught
 * in FontTable::number and Cursor, which give 0 beyond the end.
 */
#include "core/geometry/font/font_file.h"

#include <algorithm>

#include "core/system/binary_file.h"

uint32_t FontTable::number(size_t offset, size_t width) const
{
    // Two comparisons instead of the sum offset + width, which could wrap around for a huge offset
    // and pass the test.
    if (offset > bytes.size() || width > bytes.size() - offset)
        return 0;
    uint32_t value = 0;
    for (size_t i = 0; i < width; ++i)
        value = value << 8 | bytes[offset + i];
    return value;
}

// --- tables

FontFile::FontFile(FILE *stream) : file(stream)
{
    if (fseeko(file, 4, SEEK_SET) != 0)
        return;

    // The header has 12 bytes: the seek passes 4, the count takes 2 and 6 are skipped. Each entry
    // has 16: tag, 4 skipped bytes, offset and length. If the seek fails, the directory stays
    // empty and read() finds nothing.
    BinaryReader in{file};
    const int count = in.next<uint16_t>();
    in.skip(6);
    for (int i = 0; i < count && !in.ended; ++i) {
        char tag[4] = {};
        in.read(tag, 4);
        in.skip(4);
        const auto offset = in.next<uint32_t>(), length = in.next<uint32_t>();
        tables.push_back({{tag, 4}, {offset, length}});
    }
}

FontTable FontFile::read(const char *tag) const
{
    const auto entry =
        std::find_if(tables.begin(), tables.end(), [tag](const auto &table) { return table.first == tag; });
    // A missing table comes back empty. All its numbers are then 0, so callers test sizes or
    // numbers, not an error.
    if (entry == tables.end() || fseeko(file, off_t(entry->second.offset), SEEK_SET) != 0)
        return {};

    BinaryReader in{file};
    return {in.array<uint8_t>(entry->second.length)};
}

bool FontFile::readOutlines()
{
    const FontTable head = read("head"), limits = read("maxp");
    // The word at offset 50 takes bytes 50 and 51, so the table needs at least 52.
    if (head.bytes.size() < 52)
        return false;

    longOffsets = head.word(/*offset=*/50) != 0;
    // If this table is missing, maxPoints is 0 and simpleGlyph rejects each outline that has
    // points.
    maxPoints = int(limits.word(/*offset=*/6));
    glyphOffsets = read("loca");
    outlines = read("glyf");
    characters = read("cmap");
    chooseCharacters();
    return subtable != 0 && !glyphOffsets.bytes.empty() && !outlines.bytes.empty();
}

std::string FontFile::name() const
{
    constexpr uint32_t windows = 3, symbol = 0, unicode = 1, american = 1033, fullName = 4;

    const FontTable names = read("name");
    const size_t count = names.word(2), texts = names.word(4);
    for (size_t i = 0; i < count; ++i) {
        // Records of 12 bytes follow a header of 6. The text offset in a record counts from
        // `texts`, not from the start of the table.
        const size_t record = 6 + 12 * i;
        const uint32_t encoding = names.word(record + 2);
        if (names.word(record) != windows || (encoding != symbol && encoding != unicode) ||
            names.word(record + 4) != american || names.word(record + 6) != fullName)
            continue;

        std::string text;
        const size_t length = names.word(record + 8), start = texts + names.word(record + 10);
        // The text has two bytes per character, and the low one is kept. Words beyond the table
        // are 0, so the cut at the first zero also ends a text whose length is too large.
        for (size_t k = 0; k + 1 < length; k += 2)
            text += char(names.word(start + k));
        return text.substr(0, text.find('\0'));
    }
    return "";
}

// --- from characters to glyphs

void FontFile::chooseCharacters()
{
    constexpr uint32_t windows = 3, symbol = 0, unicode = 1;

    const size_t count = characters.word(2);
    for (size_t i = 0; i < count; ++i) {
        const size_t record = 4 + 8 * i;
        const uint32_t encoding = characters.word(record + 2);
        if (characters.word(record) != windows || (encoding != symbol && encoding != unicode))
            continue;

        // A symbol subtable is remembered but the search goes on, so a Unicode one wins wherever
        // it stands in the list.
        subtable = characters.number(record + 4, 4);
        isSymbol = encoding == symbol;
        if (!isSymbol)
            return;
    }
}

int FontFile::glyphOf(int character) const
{
    enum Format { BYTES = 0, SEGMENTS = 4 };

    const uint32_t format = characters.word(subtable);
    // This format has one byte per character for 256 characters, behind a header of 6 bytes.
    // Higher bits of the character are dropped: 0x141 reads the entry of 0x41.
    if (format == BYTES)
        return int(characters.number(subtable + 6 + (size_t(character) & 0xff), 1));
    if (format != SEGMENTS)
        return 0;

    // The subtable has four arrays with a word for each segment: last character, first character, the number to add,
    // and the offset of a list of glyphs.
    const uint32_t code = uint32_t(character) | (isSymbol ? 0xf000 : 0);
    // `row` is the size of one array in bytes; clearing its lowest bit keeps the steps of 2 on
    // whole words. The extra 2 skips a word between the first two arrays.
    const size_t row = characters.word(subtable + 6) & ~1u, ends = subtable + 14, starts = ends + row + 2;
    for (size_t i = 0; i < row; i += 2) {
        // Segments are sorted by their last character, so the first one that ends at or after the
        // code is the only candidate. If it starts after the code, the character lies in a gap and
        // has no glyph.
        if (characters.word(ends + i) < code)
            continue;

        const uint32_t start = characters.word(starts + i), added = characters.word(starts + row + i);
        const size_t list = starts + 2 * row + i, offset = characters.word(list);
        if (code < start)
            return 0;
        // Without a list, the glyph is the code plus a number modulo 65536, which allows for
        // negative differences: code 65 and 65500 give 65565, so glyph 29.
        if (offset == 0)
            return int((code + added) & 0xffff);
        // The offset counts from the place where it is stored itself, hence `list + offset`. A
        // listed 0 means the missing glyph and must stay 0, so nothing is added to it.
        const uint32_t listed = characters.word(list + offset + 2 * (code - start));
        return listed == 0 ? 0 : int((listed + added) & 0xffff);
    }
    return 0;
}

// The last entry holds for all further glyphs, too.
float FontFile::advance(int index) const
{
    const int count = int(read("hhea").word(/*offset=*/34));
    if (count == 0 || index < 0)
        return 0;
    // Each entry has 4 bytes and starts with the advance. With 3 entries, glyph 7 uses entry 2.
    return float(read("hmtx").word(4 * size_t(std::min(index, count - 1)))) / 64;
}

// --- glyphs

namespace
{

// Reads a part of a table in order. Reading beyond its end gives 0 and sets `ended`.
struct Cursor {
    const FontTable &table;
    size_t offset, end;
    bool ended = false;

    uint32_t next(size_t width)
    {
        // `offset` stays at or below `end`, so the subtraction can't wrap. Once set, `ended` stays
        // set, so callers may read several values and test it once afterwards.
        ended |= width > end - offset;
        if (ended)
            return 0;
        offset += width;
        return table.number(offset - width, width);
    }
    int byte() { return int(next(1)); }
    int word() { return int(next(2)); }
    int signedByte() { return int8_t(next(1)); }
    int signedWord() { return int16_t(next(2)); }
    // Fixed point with 14 bits after the point: 0x4000 is 1 and 0xc000 is -1.
    float fraction() { return float(signedWord()) / 16384; }
    void skip(size_t bytes)
    {
        ended |= bytes > end - offset;
        offset = ended ? end : offset + bytes;
    }
};

enum PointFlag { ON_CURVE = 1, SHORT_X = 2, SHORT_Y = 4, REPEATED = 8, SAME_X = 16, SAME_Y = 32 };

enum PartFlag {
    WORDS = 0x1,
    IS_OFFSET = 0x2,
    ONE_SCALE = 0x8,
    MORE_PARTS = 0x20,
    TWO_SCALES = 0x40,
    MATRIX = 0x80
};

struct GlyphMatrix {
    float xx = 1, xy = 0, yx = 0, yy = 1, x = 0, y = 0; // xy: the part of x that is added to y
};

} // namespace

Glyph FontFile::glyph(int index) const
{
    Limits limits = {/*depth=*/8, /*points=*/1 << 16};
    return glyph(index, limits);
}

Glyph FontFile::glyph(int index, Limits &limits) const
{
    const size_t width = longOffsets ? 4 : 2, unit = longOffsets ? 1 : 2, entry = size_t(index) * width;
    // A glyph ends where the next one starts, so two neighbouring offsets must be in the table.
    // Short offsets are stored halved, which `unit` undoes.
    if (index < 0 || entry + 2 * width > glyphOffsets.bytes.size())
        return {};

    const size_t start = unit * glyphOffsets.number(entry, width),
                 end = unit * glyphOffsets.number(entry + width, width);
    // The outline needs its header of 10 bytes. A glyph without an outline, such as a space, has
    // equal offsets and ends here as well.
    if (start + 10 > end || end > outlines.bytes.size())
        return {};

    const int nbContours = int16_t(outlines.word(start));
    if (nbContours >= 0)
        return simpleGlyph(start + 10, end, nbContours, limits);
    return nbContours == -1 ? compositeGlyph(start + 10, end, limits) : Glyph{};
}

// Reads the coordinates of one axis, which are stored as differences from point to point
static void readAxis(Cursor &in, const std::vector<uint8_t> &flags, int isShort, int isSame,
                     float OutlinePoint::*axis, std::vector<OutlinePoint> &points)
{
    int64_t value = 0;
    for (size_t i = 0; i < flags.size(); ++i) {
        // For a short difference the second flag is the sign: a byte 10 means +10 if it is set,
        // else -10. For a long one it means that the coordinate repeats and nothing is stored.
        if (flags[i] & isShort)
            value += flags[i] & isSame ? in.byte() : -in.byte();
        else if (!(flags[i] & isSame))
            value += in.signedWord();
        points[i].*axis = float(value) / 64;
    }
}

Glyph FontFile::simpleGlyph(size_t start, size_t end, int nbContours, Limits &limits) const
{
    Cursor in{outlines, start, end};
    std::vector<int> ends; // index after the last point of each contour
    for (int i = 0; i < nbContours; ++i) {
        ends.push_back(in.word() + 1);
        // Ends must grow from contour to contour, otherwise the ranges cut from `points` below
        // would be empty or run backwards.
        if (in.ended || (i > 0 && ends[i] <= ends[i - 1]))
            return {};
    }
    const int count = ends.empty() ? 0 : ends.back();
    limits.points -= count;
    // Tested before memory is taken for the points, so a damaged count can't ask for more than the
    // font declares.
    if (count > maxPoints || limits.points < 0)
        return {};

    in.skip(size_t(in.word())); // instructions
    std::vector<uint8_t> flags;
    while (int(flags.size()) < count && !in.ended) {
        // A repeated flag is followed by the number of further points that share it: a 3 there
        // makes 4 points.
        const int flag = in.byte(), times = flag & REPEATED ? 1 + in.byte() : 1;
        flags.insert(flags.end(), size_t(times), uint8_t(flag));
    }
    // The last repetition may run past the number of points; the surplus is dropped. All x values
    // follow, then all y values, so the order of the two calls matters.
    flags.resize(size_t(count));

    std::vector<OutlinePoint> points(flags.size());
    readAxis(in, flags, SHORT_X, SAME_X, &OutlinePoint::x, points);
    readAxis(in, flags, SHORT_Y, SAME_Y, &OutlinePoint::y, points);
    if (in.ended)
        return {};
    for (size_t i = 0; i < flags.size(); ++i)
        points[i].onCurve = flags[i] & ON_CURVE;

    Glyph glyph;
    int first = 0;
    for (const int last : ends) {
        glyph.contours.emplace_back(points.begin() + first, points.begin() + last);
        first = last;
    }
    return glyph;
}

static void transform(Glyph &glyph, const GlyphMatrix &to)
{
    // A negative determinant flips the shape and with it the direction of its contours. Reversing
    // them keeps the filled area on the right.
    const bool mirrors = to.xx * to.yy - to.xy * to.yx < 0;
    for (Contour &contour : glyph.contours) {
        for (OutlinePoint &p : contour)
            p = {to.xx * p.x + to.yx * p.y + to.x, to.xy * p.x + to.yy * p.y + to.y, p.onCurve};
        if (mirrors)
            std::reverse(contour.begin(), contour.end());
    }
    for (Glyph &part : glyph.parts)
        transform(part, to);
}

Glyph FontFile::compositeGlyph(size_t start, size_t end, Limits &limits) const
{
    constexpr int costOfPart = 64; // in points; limits the work if a damaged glyph repeats a part

    Glyph glyph;
    Cursor in{outlines, start, end};
    // Set so that the loop is entered; from then on each part tells whether another follows.
    int flags = MORE_PARTS;
    while (flags & MORE_PARTS) {
        flags = in.word();
        const int index = in.word();
        const int x = flags & WORDS ? in.signedWord() : in.signedByte();
        const int y = flags & WORDS ? in.signedWord() : in.signedByte();

        GlyphMatrix to;
        if (flags & IS_OFFSET) { // else x and y are numbers of points to be matched, which fonts hardly use
            to.x = float(x) / 64;
            to.y = float(y) / 64;
        }
        // A single scale serves both axes. With two scales, yy is overwritten below; a matrix is
        // stored in the order xx, xy, yx, yy.
        if (flags & (ONE_SCALE | TWO_SCALES | MATRIX))
            to.xx = to.yy = in.fraction();
        if (flags & MATRIX) {
            to.xy = in.fraction();
            to.yx = in.fraction();
        }
        if (flags & (TWO_SCALES | MATRIX))
            to.yy = in.fraction();

        // At 64 points each, the 65536 points allow at most 1024 parts over all levels. What is
        // spent isn't given back.
        limits.points -= costOfPart;
        if (in.ended || limits.depth <= 0 || limits.points < 0)
            return {};
        // Depth is restored after the part, so neighbours may nest equally deep. A glyph that
        // contains itself ends after 8 levels with an empty part.
        --limits.depth;
        glyph.parts.push_back(this->glyph(index, limits));
        ++limits.depth;
        transform(glyph.parts.back(), to);
    }
    return glyph;
}
