/*
 * Stores raster fonts for the whole screen and draws text from them at a position kept in each
 * window. The cmov calls transform a point to a pixel and set that position; charstr draws from
 * there and moves it on, so that successive strings join. Nothing is drawn until a cmov has
 * succeeded. Measuring and drawing decode text with the same function, so they agree on the
 * letters.
 */
#include <algorithm>
#include <cmath>

#include "platform/gl/call.h"
#include "platform/gl/extent.h"
#include "platform/gl/raster.h"
#include "platform/gl/text_position.h"

// Raster fonts and text.
namespace gl
{

void defrasterfont(int number, int height, int count, const Fontchar *glyphs, int words, const short *raster)
{
    logCall(__func__, number, height, count, words);
    const auto lock = lockScreen();
    if (number < 0 || count < 0 || words < 0 || (count && !glyphs) || (words && !raster))
        return wrongUse("a font that is not understood");

    Font font;
    font.height = height;
    font.glyphs.assign(glyphs, glyphs + count);
    font.raster.assign(raster, raster + words);
    for (Fontchar &glyph : font.glyphs) {
        // Each row starts at a new word: a glyph 17 pixels wide takes two words a row.
        const int across = (glyph.width + 15) / 16;
        if (glyph.offset < 0 || glyph.width < 0 || glyph.height < 0 ||
            glyph.offset + across * glyph.height > words) {
            // Only this glyph is emptied, the font isn't refused. Its advance stays, so text keeps
            // its spacing, and drawGlyph finds no pixels to read.
            wrongUse("a glyph lies outside its font's raster");
            glyph.width = glyph.height = glyph.offset = 0;
        }
        // yOffset is negative below the baseline: -3 gives a descender of at least 3.
        font.descender = std::max(font.descender, -int{glyph.yOffset});
    }
    screen().fonts[number] = std::move(font);
}

void font(int number)
{
    if (recorded<font>(__func__, number))
        return;
    const LockedWindow window;
    if (!window)
        return;
    // This is checked when the call runs, not when it is recorded, so an object may name a font
    // that is defined later.
    if (!screen().fonts.count(number))
        return wrongUse("a font that is not defined");
    window->font = number;
}

int getfont()
{
    logCall(__func__);
    const LockedWindow window;
    return window ? window->font : 0;
}

// Callers may ask for text widths before any window is open; then the interface font counts.
static const Font &fontOf(const LockedWindow &window)
{
    return screen().fonts[window ? window->font : INTERFACE_FONT];
}

// Texts are Latin-1, but paths and arguments from the shell are UTF-8. A valid UTF-8 sequence counts as the letter that
// it encodes.
static size_t nextCode(const char *&text)
{
    // At the last letter, second is the closing zero, which fails the test below, so reading stops
    // within the text. The text must not be at its end already.
    const unsigned char first = static_cast<unsigned char>(*text++),
                        second = static_cast<unsigned char>(*text);
    if ((first != 0xc2 && first != 0xc3) || second < 0x80 || second > 0xbf)
        return first;
    text++;
    // For 0xc3 0xa9 this is 3 << 6 | 0x29, which is 233.
    return static_cast<size_t>((first & 3) << 6 | (second & 0x3f));
}

int strwidth(const char *text)
{
    logCall(__func__, text);
    const LockedWindow window;
    const Font &font = fontOf(window);
    int width = 0;
    for (const char *c = text; c && *c;) {
        const size_t code = nextCode(c);
        // A code without a glyph counts as 0 wide, just as charstr skips it.
        width += code < font.glyphs.size() ? font.glyphs[code].advance : 0;
    }
    return width;
}

int getheight()
{
    logCall(__func__);
    const LockedWindow window;
    return fontOf(window).height;
}

int getdescender()
{
    logCall(__func__);
    const LockedWindow window;
    return fontOf(window).descender;
}

// ---- The text position ----

static void setPosition(float x, float y, float z)
{
    const LockedWindow window;
    if (!window)
        return;
    Spot spot;
    // If this fails, the old coordinates stay, but textPlaced keeps charstr and textPosition from
    // using them.
    window->textPlaced = place(*window, transformVertex(*window, x, y, z).at, spot);
    if (!window->textPlaced)
        return;
    window->textX = spot.column();
    window->textY = spot.row();
    window->textZ = static_cast<int>(spot.z);
}

bool textPosition(int *x, int *y)
{
    logCall(__func__);
    const LockedWindow window;
    if (!window || !window->textPlaced)
        return false;
    *x = window->textX;
    *y = window->textY;
    return true;
}

void cmov(float x, float y, float z)
{
    if (!recorded<cmov>(__func__, x, y, z))
        setPosition(x, y, z);
}
void cmovi(int x, int y, int z)
{
    if (!recorded<cmovi>(__func__, x, y, z))
        setPosition(static_cast<float>(x), static_cast<float>(y), static_cast<float>(z));
}
void cmov2(float x, float y)
{
    if (!recorded<cmov2>(__func__, x, y))
        setPosition(x, y, 0);
}
void cmov2i(int x, int y)
{
    if (!recorded<cmov2i>(__func__, x, y))
        setPosition(static_cast<float>(x), static_cast<float>(y), 0);
}
void cmov2s(short x, short y)
{
    if (!recorded<cmov2s>(__func__, x, y))
        setPosition(x, y, 0);
}

// ---- Drawing ----

static void drawGlyph(const Target &to, const Font &font, const Fontchar &glyph, int left, int bottom,
                      uint32_t colour, int32_t z)
{
    const int across = (glyph.width + 15) / 16;
    const uint16_t *rows = font.raster.data() + glyph.offset;
    // The leftmost pixel is the highest bit: x = 17 is bit 14 of the row's second word.
    const auto set = [rows, across](int x, int y) { return rows[y * across + x / 16] >> (15 - x % 16) & 1; };

    for (int y = std::max(0, to.box.bottom - bottom); y < glyph.height && bottom + y <= to.box.top; y++) {
        // box.right still belongs to the box, hence the 1; end itself is not drawn.
        const int end = std::min(int{glyph.width}, to.box.right - left + 1);
        for (int x = std::max(0, to.box.left - left); x < end;) {
            int length = 0;
            while (x + length < end && set(x + length, y))
                length++;
            if (length)
                span(to, left + x, bottom + y, length, &colour, /*step=*/0, &z, /*zStep=*/0);
            // Pixel x + length is unset or beyond the end, so it is skipped too. This also moves
            // on when length is 0.
            x += length + 1;
        }
    }
}

void charstr(const char *text)
{
    if (recorded<charstr>(__func__, Text{text ? text : ""}))
        return;
    const FlushedWindow window(TELLS_CHANGES);
    if (!window || !text || !window->textPlaced)
        return;

    const Font &font = fontOf(window);
    MeasuredDrawing *const extent = thread().extent;
    const Target to = target(*window, TEXT);
    const uint32_t colour = window->colour();
    for (const char *c = text; *c;) {
        const size_t code = nextCode(c);
        if (code >= font.glyphs.size())
            continue;
        const Fontchar &glyph = font.glyphs[code];
        const int left = window->textX + glyph.xOffset, low = window->textY + glyph.yOffset;
        // Measured even if the clip box is empty and nothing is drawn.
        if (extent)
            extent->add({left, left + glyph.width - 1, low, low + glyph.height - 1});
        if (!to.box.empty())
            drawGlyph(to, font, glyph, left, low, colour, window->textZ);
        noteChangedRows(*window, low, low + glyph.height - 1);
        window->textX += glyph.advance;
    }
}

} // namespace gl
