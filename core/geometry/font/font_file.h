#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

#include <string>
#include <vector>

// Reads those parts of a TrueType file that text needs. The file may be damaged: wrong offsets, counts or lengths never
// lead to reads beyond a table, and an invalid glyph is empty. Coordinates and distances are those of the file, divided
// by 64.

struct OutlinePoint {
    float x, y;
    bool onCurve; // false: the control point of a quadratic curve between its neighbours
};
using Contour = std::vector<OutlinePoint>; // a closed loop

// A glyph has either contours or parts. The filled area is to the right of a contour
struct Glyph {
    std::vector<Contour> contours;
    std::vector<Glyph> parts;
};

// A table of the file, with big-endian numbers. Beyond its end, numbers are 0
struct FontTable {
    std::vector<uint8_t> bytes;

    uint32_t number(size_t offset, size_t width) const;
    uint32_t word(size_t offset) const { return number(offset, 2); }
};

class FontFile
{
  public:
    explicit FontFile(FILE *stream);

    std::string name() const; // the full name, or ""
    bool readOutlines();      // call it before the functions below; false: no outlines or character table

    int glyphOf(int character) const; // 0: the glyph for missing characters
    Glyph glyph(int index) const;
    float advance(int index) const; // distance from the start of this glyph to that of the next; 0: unknown

  private:
    struct ByteRange {
        uint32_t offset = 0, length = 0;
    };
    struct Limits {
        int depth, points; // how many levels of parts and how many points a glyph may still have
    };

    FontTable read(const char *tag) const;
    void chooseCharacters();
    Glyph glyph(int index, Limits &limits) const;
    Glyph simpleGlyph(size_t start, size_t end, int nbContours, Limits &limits) const;
    Glyph compositeGlyph(size_t start, size_t end, Limits &limits) const;

    FILE *const file;
    std::vector<std::pair<std::string, ByteRange>> tables;
    FontTable characters, glyphOffsets, outlines;
    size_t subtable = 0; // offset in `characters`
    bool isSymbol = false, longOffsets = false;
    int maxPoints = 0;
};
