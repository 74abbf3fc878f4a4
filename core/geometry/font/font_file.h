#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include <string>
#include <vector>

// The part of a TrueType file that text needs. Fonts come from anywhere: whatever an offset, a count or a length says,
// nothing is read beyond its table, and a glyph that makes no sense is empty.

struct OutlinePoint {
    float x, y;
    bool onCurve; // else it bends the quadratic curve between its neighbours
};
using Contour = std::vector<OutlinePoint>; // closed

// Contours, or the parts that it is put together from. What is filled lies to the right of a contour
struct Glyph {
    std::vector<Contour> contours;
    std::vector<Glyph> parts;
};

// Big-endian numbers at a place; 0 beyond the end
struct FontTable {
    std::vector<uint8_t> bytes;

    uint32_t number(size_t at, size_t width) const;
    uint32_t word(size_t at) const { return number(at, 2); }
};

class FontFile
{
  public:
    explicit FontFile(FILE *stream);

    std::string name() const; // "" without one
    bool readOutlines();      // before the two below; false: it has none of a kind that is known

    int glyphOf(int character) const; // 0 when there is none: the sign for that
    Glyph glyph(int index) const;
    float advance(int index) const; // from where it begins to the next one; 0: the font doesn't tell

  private:
    struct Place {
        uint32_t offset = 0, length = 0;
    };
    struct Limits {
        int depth, points;
    };

    FontTable read(const char *tag) const;
    void chooseCharacters();
    Glyph glyph(int index, Limits &limits) const;
    Glyph simpleGlyph(size_t at, size_t end, int nbContours, Limits &limits) const;
    Glyph compositeGlyph(size_t at, size_t end, Limits &limits) const;

    FILE *const file;
    std::vector<std::pair<std::string, Place>> tables;
    FontTable characters, places, outlines;
    size_t subtable = 0; // of the characters
    bool isSymbol = false, longPlaces = false;
    int maxPoints = 0;
};
