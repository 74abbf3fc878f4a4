/*
 * Builds the program's bitmap fonts in memory from drawings written as hexadecimal strings.
 * makeFont goes through a table, and add appends the rows of a glyph to the font's one raster and
 * notes where they begin. Then addLatin composes the accented letters by copying base letters out
 * of that raster and puts boxes in the gaps that are left, so the table has to be read before it
 * runs. The logo font is made from the finished interface font, and the small font gets a few
 * extra marks after its Latin-1 codes are filled. builtInFonts controls this order and returns the
 * fonts by number.
 */
#include "platform/gl/glyphs.h"

#include <algorithm>
#include <iterator>

// The built-in fonts.
namespace gl
{

// Each row is two hexadecimal digits, with the highest bit on the left. The bottom row comes first.
struct GlyphRows {
    // makeFont reads just the first byte, as a Latin-1 code.
    const char *character;
    // Turned into a negative yOffset: ',' has 4 rows in the first table, and 2 of them hang below
    // the line.
    int below; // rows under the base line
    // The number of digits must be even, as they are read in pairs. Blank rows at the bottom have
    // to be written out, those at the top can be left out: '-' is four rows of 00, then fe.
    const char *rows;
};

// Drawn 7 pixels wide, with capitals of 10 rows. addMarked relies on the shape of 'i': its top
// three rows are a blank one and a dot of two.
static const GlyphRows INTERFACE[] = {
    {"!", 0, "10100010101010101010"},
    {"\"", 0, "00000000000000282828"},
    {"#", 0, "242424fe2424fe242424"},
    {"$", 0, "107c92121c7090927c10"},
    {"%", 0, "8c92524c101064949262"},
    {"&", 0, "6698888c926030484830"},
    {"'", 0, "00000000000000101010"},
    {"(", 1, "0810202040404020201008"},
    {")", 1, "2010080804040408081020"},
    {"*", 0, "000010925438549210"},
    {"+", 0, "00101010fe101010"},
    {",", 2, "20103030"},
    {"-", 0, "00000000fe"},
    {".", 0, "3030"},
    {"/", 0, "80402020100808040402"},
    {"0", 0, "384482c2a28a86824438"},
    {"1", 0, "7c101010101010503010"},
    {"2", 0, "fe80402018040202827c"},
    {"3", 0, "7c820202023c0202827c"},
    {"4", 0, "040404fe844424140c04"},
    {"5", 0, "7c8202020202fc8080fe"},
    {"6", 0, "7c82828282fc8080403c"},
    {"7", 0, "101010100808040402fe"},
    {"8", 0, "7c828282827c8282827c"},
    {"9", 0, "780402027e828282827c"},
    {":", 0, "30300000003030"},
    {";", 2, "201030300000003030"},
    {"<", 0, "040810204020100804"},
    {"=", 0, "0000fe0000fe"},
    {">", 0, "402010080408102040"},
    {"?", 0, "1010001010080402827c"},
    {"@", 0, "3c42809caaaaaa9a423c"},
    {"A", 0, "828282fe824444282810"},
    {"B", 0, "fc82828282fc828282fc"},
    {"C", 0, "3c42808080808080423c"},
    {"D", 0, "f88482828282828284f8"},
    {"E", 0, "fe80808080f8808080fe"},
    {"F", 0, "8080808080f8808080fe"},
    {"G", 0, "3c4282829e808080423c"},
    {"H", 0, "8282828282fe82828282"},
    {"I", 0, "7c10101010101010107c"},
    {"J", 0, "7884840404040404041e"},
    {"K", 0, "82848890e0a090888482"},
    {"L", 0, "fe808080808080808080"},
    {"M", 0, "8282829292aaaac6c682"},
    {"N", 0, "8286868a9292a2c2c282"},
    {"O", 0, "38448282828282824438"},
    {"P", 0, "80808080fc82828282fc"},
    {"Q", 0, "3a448a92828282824438"},
    {"R", 0, "8282848890fc828282fc"},
    {"S", 0, "7c82020204788080827c"},
    {"T", 0, "101010101010101010fe"},
    {"U", 0, "7c828282828282828282"},
    {"V", 0, "10102828444444828282"},
    {"W", 0, "82c6aaaa929282828282"},
    {"X", 0, "82824428101028448282"},
    {"Y", 0, "10101010102844448282"},
    {"Z", 0, "fe8040201010080402fe"},
    {"[", 1, "7840404040404040404078"},
    {"\\", 0, "02040408081020204080"},
    {"]", 1, "3c0404040404040404043c"},
    {"^", 0, "00000000000082442810"},
    {"_", 1, "fe"},
    {"`", 0, "00000000000000081020"},
    {"a", 0, "7a8682827e027c"},
    {"b", 0, "bcc2828282c2bc808080"},
    {"c", 0, "7c82808080827c"},
    {"d", 0, "7a86828282867a020202"},
    {"e", 0, "7c8280fe82827c"},
    {"f", 0, "2020202020f82020221c"},
    {"g", 2, "7c02027a868282867a"},
    {"h", 0, "8282828282c2bc808080"},
    {"i", 0, "7c101010101030001010"},
    {"j", 2, "708808080808080818000808"},
    {"k", 0, "848890e0908884808080"},
    {"l", 0, "7c101010101010101030"},
    {"m", 0, "929292929292ec"},
    {"n", 0, "8282828282c2bc"},
    {"o", 0, "7c82828282827c"},
    {"p", 2, "8080bcc2828282c2bc"},
    {"q", 2, "02027a86828282867a"},
    {"r", 0, "8080808080c2bc"},
    {"s", 0, "7c82027c80827c"},
    {"t", 0, "1c2220202020f8202020"},
    {"u", 0, "7a868282828282"},
    {"v", 0, "10282844448282"},
    {"w", 0, "44aa9292928282"},
    {"x", 0, "82442810284482"},
    {"y", 2, "7c02027a8682828282"},
    {"z", 0, "fe4020100804fe"},
    {"{", 1, "0c1010101020101010100c"},
    {"|", 1, "1010101010101010101010"},
    {"}", 1, "6010101010081010101060"},
    {"~", 0, "000000008c9262"},
    {"\xa1", 0, "10101010101010001010"},
    {"\xa3", 0, "fc42202020f82020221c"},
    {"\xab", 0, "12244890482412"},
    {"\xb0", 0, "00000000000038444438"},
    {"\xb1", 0, "fe001010fe1010"},
    {"\xb5", 2, "8080bac68282828282"},
    {"\xb7", 0, "0000003030"},
    {"\xbb", 0, "90482412244890"},
    {"\xbf", 0, "7c828040201010001010"},
    {"\xc6", 0, "8e88888888fc8888483e"},
    {"\xd0", 0, "f884828282f2828284f8"},
    {"\xd7", 0, "82442810284482"},
    {"\xd8", 0, "b8c4a2a292928a8a463a"},
    {"\xde", 0, "808080fc828282fc8080"},
    {"\xdf", 0, "9c82828488b088848478"},
    {"\xe6", 0, "6c92907e12126c"},
    {"\xf0", 0, "7c828282827c08502050"},
    {"\xf7", 0, "101000fe001010"},
    {"\xf8", 0, "fcc2a2928a867e"},
    {"\xfe", 2, "8080bcc2828282c2bc808080"},
};

// Drawn 5 pixels wide, with capitals of 8 rows. The dot of 'i' is a single row here, so addMarked
// cuts off two rows instead of three.
static const GlyphRows SMALL[] = {
    {"!", 0, "2000202020202020"},
    {"\"", 0, "0000000000505050"},
    {"#", 0, "5050f85050f85050"},
    {"$", 0, "20f02870a0a07820"},
    {"%", 0, "989840202010c8c8"},
    {"&", 0, "689090a860909060"},
    {"'", 0, "0000000000202020"},
    {"(", 0, "1020404040402010"},
    {")", 0, "4020101010102040"},
    {"*", 0, "000020a870a82000"},
    {"+", 0, "00002020f8202000"},
    {",", 2, "402020"},
    {"-", 0, "000000f800"},
    {".", 0, "6060"},
    {"/", 0, "8080402020100808"},
    {"0", 0, "7088c8a8a8988870"},
    {"1", 0, "7020202020206020"},
    {"2", 0, "f880402010088870"},
    {"3", 0, "7088080830088870"},
    {"4", 0, "1010f89090503010"},
    {"5", 0, "70880808f08080f8"},
    {"6", 0, "70888888f0808870"},
    {"7", 0, "20202020100808f8"},
    {"8", 0, "7088888870888870"},
    {"9", 0, "7088087888888870"},
    {":", 0, "606000006060"},
    {";", 2, "40202000002020"},
    {"<", 0, "10204080402010"},
    {"=", 0, "0000f80000f8"},
    {">", 0, "40201008102040"},
    {"?", 0, "2000202010088870"},
    {"@", 0, "7880b0a8a8b88870"},
    {"A", 0, "888888f888885020"},
    {"B", 0, "f0888888f08888f0"},
    {"C", 0, "7088808080808870"},
    {"D", 0, "f0888888888888f0"},
    {"E", 0, "f8808080f08080f8"},
    {"F", 0, "80808080f08080f8"},
    {"G", 0, "708888b880808870"},
    {"H", 0, "88888888f8888888"},
    {"I", 0, "7020202020202070"},
    {"J", 0, "6090101010101038"},
    {"K", 0, "8890a0c0c0a09088"},
    {"L", 0, "f880808080808080"},
    {"M", 0, "88888888a8a8d888"},
    {"N", 0, "889898a8a8c8c888"},
    {"O", 0, "7088888888888870"},
    {"P", 0, "808080f0888888f0"},
    {"Q", 0, "6890a88888888870"},
    {"R", 0, "8890a0f0888888f0"},
    {"S", 0, "7088083060808870"},
    {"T", 0, "20202020202020f8"},
    {"U", 0, "7088888888888888"},
    {"V", 0, "2050505088888888"},
    {"W", 0, "88d8a8a888888888"},
    {"X", 0, "8888502020508888"},
    {"Y", 0, "2020202050508888"},
    {"Z", 0, "f8804020201008f8"},
    {"[", 0, "7040404040404070"},
    {"\\", 0, "0808102020408080"},
    {"]", 0, "7010101010101070"},
    {"^", 0, "0000000000885020"},
    {"_", 1, "f8"},
    {"`", 0, "0000000000002040"},
    {"a", 0, "689888780870"},
    {"b", 0, "f0888888c8b08080"},
    {"c", 0, "708880808870"},
    {"d", 0, "7888888898680808"},
    {"e", 0, "708880f88870"},
    {"f", 0, "40404040e0404830"},
    {"g", 2, "7008087888888878"},
    {"h", 0, "88888888c8b08080"},
    {"i", 0, "7020202020600020"},
    {"j", 2, "60901010101010300010"},
    {"k", 0, "8890a0c0a0908080"},
    {"l", 0, "7020202020202060"},
    {"m", 0, "88a8a8a8a8d0"},
    {"n", 0, "88888888c8b0"},
    {"o", 0, "708888888870"},
    {"p", 2, "8080f088888888f0"},
    {"q", 2, "0808788888888878"},
    {"r", 0, "80808080c8b0"},
    {"s", 0, "f00830608078"},
    {"t", 0, "3048404040e04040"},
    {"u", 0, "689888888888"},
    {"v", 0, "205050888888"},
    {"w", 0, "50a8a8a88888"},
    {"x", 0, "885020205088"},
    {"y", 2, "7008689888888888"},
    {"z", 0, "f880402010f8"},
    {"{", 0, "1020202040202010"},
    {"|", 0, "2020202020202020"},
    {"}", 0, "4020202010202040"},
    {"~", 0, "000000b048"},
    {"\xa1", 0, "2020202020200020"},
    {"\xa3", 0, "f8404040e0404830"},
    {"\xab", 0, "002850a05028"},
    {"\xb0", 0, "0000000060909060"},
    {"\xb1", 0, "f8002020f82020"},
    {"\xb5", 2, "8080e89888888888"},
    {"\xb7", 0, "00006060"},
    {"\xbb", 0, "00a0502850a0"},
    {"\xbf", 0, "7088804020200020"},
    {"\xc6", 0, "b8a0a0a0f8a0a078"},
    {"\xd0", 0, "f08888e8888888f0"},
    {"\xd7", 0, "008850205088"},
    {"\xd8", 0, "f0c8c8a8a8989878"},
    {"\xde", 0, "8080f08888f08080"},
    {"\xdf", 0, "b0888890a0909060"},
    {"\xe6", 0, "50a8a0782850"},
    {"\xf0", 0, "7088888870106050"},
    {"\xf7", 0, "002000f80020"},
    {"\xf8", 0, "f0c8a8a89878"},
    {"\xfe", 2, "8080f088888888f08080"},
};

// The accented letters of Latin-1, from \xc0 and from \xe0 on: the base letter and its mark. A blank: the character is
// drawn in a table above, or is no letter
static constexpr char LETTERS[] = "AAAAAA CEEEEIIII NOOOOO  UUUUY  ";
// Runs in step with LETTERS: position 9 pairs 'E' with '\'', which gives \xc9 and \xe9. A letter
// must not face a blank here, because addMarked expects to find its mark.
static constexpr char MARKS[] = "`'^~:o ,`'^:`'^: ~`'^~:  `'^:'  ";

// Three rows, the lowest first; the rows of ',' go below the letter
struct Mark {
    char name;
    // The blank lowest row of a mark like '^' keeps it off the letter. The ring 'o' needs all
    // three rows.
    uint8_t wide[3], narrow[3]; // for letters that are 7 and 5 pixels wide
};
static constexpr Mark MARK_ROWS[] = {
    {'`', {0, 0x10, 0x20}, {0, 0x20, 0x40}},       {'\'', {0, 0x10, 0x08}, {0, 0x20, 0x10}},
    {'^', {0, 0x28, 0x10}, {0, 0x50, 0x20}},       {'~', {0, 0x4c, 0x32}, {0, 0xb0, 0x68}},
    {':', {0, 0x28, 0x28}, {0, 0x50, 0}},          {'o', {0x10, 0x28, 0x10}, {0x20, 0x50, 0x20}},
    {',', {0x30, 0x08, 0x10}, {0x60, 0x10, 0x20}},
};

// Takes '0' to '9' and 'a' to 'f'. Capital digits would give wrong values, so the tables have to
// use small ones.
static int digit(char c)
{
    return c <= '9' ? c - '0' : c - 'a' + 10;
}

// Stores a glyph under a code and replaces what was there. The offset and height that the caller
// passes are overwritten. The glyph is passed by value, so it may come from font.glyphs itself,
// which the resize can move.
static void add(Font &font, int code, Fontchar glyph, const std::vector<uint16_t> &rows)
{
    if (font.glyphs.size() <= static_cast<size_t>(code))
        font.glyphs.resize(static_cast<size_t>(code) + 1);
    // Taken before the rows are appended, since the old end of the raster is where they start.
    // Being a short, it allows at most 32767 rows ahead of a glyph.
    glyph.offset = static_cast<short>(font.raster.size());
    glyph.height = static_cast<short>(rows.size());
    font.glyphs[static_cast<size_t>(code)] = glyph;
    font.raster.insert(font.raster.end(), rows.begin(), rows.end());
}

// Makes a glyph from a letter's rows and the three rows of a mark, with the letter's width and
// advance. The letter must be in the font already.
static void addMarked(Font &font, int code, char letter, char markName)
{
    const Fontchar &from = font.glyphs[static_cast<size_t>(letter)];
    const auto first = font.raster.begin() + from.offset;
    // A copy, because add inserts into the same raster, which may move its memory.
    std::vector<uint16_t> rows(first, first + from.height);
    Fontchar glyph = from;
    const Mark *mark = std::find_if(std::begin(MARK_ROWS), std::end(MARK_ROWS),
                                    [=](const Mark &candidate) { return candidate.name == markName; });
    // The letter's width tells the two fonts apart: 7 takes the wide rows, 5 the narrow ones.
    const uint8_t *drawn = from.width > 5 ? mark->wide : mark->narrow;
    // The wide 'i' shrinks from 10 rows to 7 and has 10 again with its mark. The narrow one goes
    // from 8 to 6, then to 9.
    if (letter == 'i') // without its dot
        rows.resize(rows.size() - (from.width > 5 ? 3 : 2));
    // Rows run upwards, so the beginning is below the letter and the end above it.
    const auto next = markName == ',' ? rows.begin() : rows.end();
    // The insertion may invalidate the old iterator, so the rows are filled in through the one
    // that insert returns.
    const auto added = rows.insert(next, 3, 0);
    // Pixels start at the highest of 16 bits: 0x28 becomes 0x2800.
    std::transform(drawn, drawn + 3, added, [](uint8_t row) { return static_cast<uint16_t>(row << 8); });
    // The three new rows lie below the letter. Lowering the start by three keeps the letter on the
    // base line: 'C' goes from 0 to -3.
    if (markName == ',')
        glyph.yOffset = static_cast<short>(glyph.yOffset - 3);
    add(font, code, glyph, rows);
}

// Characters without a drawing are shown as a box.
static void addLatin(Font &font)
{
    // Room for all of Latin-1 at once. From here on add doesn't have to resize the list, so the
    // reference to 'o' below stays valid while boxes are added.
    font.glyphs.resize(256);
    for (int i = 0; i < 32; i++) {
        if (LETTERS[i] == ' ')
            continue;
        addMarked(font, 0xc0 + i, LETTERS[i], MARKS[i]);
        // In Latin-1 as in ASCII, small letters come 32 codes after their capitals, so one entry
        // serves both.
        addMarked(font, 0xe0 + i, static_cast<char>(LETTERS[i] + 'a' - 'A'), MARKS[i]);
    }
    // Outside the loop because the code 32 below it, \xdf, isn't a capital Y with this mark but a
    // letter with its own drawing.
    addMarked(font, 0xff, 'y', ':');

    const Fontchar &letter = font.glyphs['o'];
    // For a width of 7 this is 0xfe00, seven pixels from the left, and sides is 0x8200, the first
    // and the seventh.
    const uint16_t full = static_cast<uint16_t>(0xffff << (16 - letter.width));
    const uint16_t sides = static_cast<uint16_t>(0x8000 | 1 << (16 - letter.width));
    std::vector<uint16_t> box(static_cast<size_t>(letter.height), sides);
    box.front() = box.back() = full;
    // Has to come last: an advance of 0 shows that a code has no glyph yet. Codes from 0x80 to
    // 0x9f get no box.
    for (int code = 0xa0; code < 256; code++)
        if (!font.glyphs[static_cast<size_t>(code)].advance)
            add(font, code, letter, box);
}

// Glyphs start one pixel to the right, and an advance of width + 2 leaves one more pixel after
// them. The heights hold a marked capital and the descender: 10 + 3 + 2 = 15 and 8 + 3 + 2 = 13.
template <size_t N>
static Font makeFont(const GlyphRows (&table)[N], int width, int advance, int height)
{
    Font font;
    font.height = height;
    font.descender = 2;
    // A space is nothing but an advance, so it needs no drawing in the tables.
    add(font, ' ', {0, 0, 0, 0, 0, static_cast<short>(advance)}, {});
    for (const GlyphRows &drawn : table) {
        std::vector<uint16_t> rows;
        // "fe" gives 15 << 4 | 14 = 0xfe, which is stored as 0xfe00.
        for (const char *c = drawn.rows; *c; c += 2)
            rows.push_back(static_cast<uint16_t>((digit(c[0]) << 4 | digit(c[1])) << 8));
        const Fontchar glyph = {0, static_cast<short>(width),        0,
                                1, static_cast<short>(-drawn.below), static_cast<short>(advance)};
        // Where char is signed, '\xa1' is negative and would become a huge index without this
        // cast.
        add(font, static_cast<unsigned char>(drawn.character[0]), glyph, rows);
    }
    addLatin(font);
    return font;
}

// The program's name in letters of double size, and four rays that fade to the right.
static Font makeLogoFont(const Font &letters)
{
    Font font;
    font.height = 22;
    // Codes are positions in the logo, not characters: the letters get 1 to 8 and the rays 9 to
    // 12. That is why 'A' is stored twice.
    int code = 1;
    for (char letter : {'L', 'U', 'M', 'A', 'C', 'A', 'S', 'T'}) {
        const Fontchar &from = letters.glyphs[static_cast<size_t>(letter)];
        std::vector<uint16_t> rows;
        // Rows y = 0 and 1 both come from row 0, so 10 rows become 20.
        for (int y = 0; y < 2 * from.height; y++) {
            const uint16_t thin = letters.raster[static_cast<size_t>(from.offset + y / 2)];
            uint16_t wide = 0;
            // Pixel n becomes pixels 2n and 2n + 1: 0x8200, with pixels 0 and 6, turns into
            // 0xc00c. Eight pixels fill the 16 bits, so wider letters wouldn't fit.
            for (int bit = 0; bit < 8; bit++)
                wide |= thin >> (15 - bit) & 1 ? 0xc000 >> 2 * bit : 0;
            rows.push_back(wide);
        }
        add(font, code++, {0, 14, 0, 1, 0, 16}, rows);
    }
    for (int width = 8; width > 0; width -= 2) {
        const uint16_t ray = static_cast<uint16_t>(0xffff << (16 - width));
        std::vector<uint16_t> rows(20);
        // Two rows filled, two blank, from the bottom up: five bars over the height of the
        // letters.
        for (size_t y = 0; y < rows.size(); y++)
            rows[y] = y % 4 < 2 ? ray : 0;
        add(font, code++, {0, static_cast<short>(width), 0, 1, 0, static_cast<short>(width + 2)}, rows);
    }
    return font;
}

std::map<int, Font> builtInFonts()
{
    std::map<int, Font> fonts;
    // The same font goes under two numbers. It must be there before the logo font, which reads its
    // capitals.
    fonts[0] = fonts[INTERFACE_FONT] = makeFont(INTERFACE, 7, 9, 15);
    fonts[LOGO_FONT] = makeLogoFont(fonts[INTERFACE_FONT]);

    // The small font also has the marks of pull-down menus and of the layout gadget.
    Font &small = fonts[SMALL_FONT] = makeFont(SMALL, 5, 7, 13);
    // Rows of 1, 3 and 5 pixels from the bottom up make a triangle that points down, raised by two
    // rows.
    add(small, 5, {0, 5, 0, 1, 2, 7}, {0x2000, 0x7000, 0xf800});
    // The same triangle above a bar, with a blank row between them.
    add(small, 6, {0, 5, 0, 1, 0, 7}, {0xf800, 0, 0x2000, 0x7000, 0xf800});
    // Lines at pixels 0, 6 and 12 and at rows 0, 4 and 8: a frame with four panes.
    add(small, 7, {0, 13, 0, 1, 0, 16},
        {0xfff8, 0x8208, 0x8208, 0x8208, 0xfff8, 0x8208, 0x8208, 0x8208, 0xfff8});
    return fonts;
}

} // namespace gl
