#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

// Line files (.lin) hold wireframe and hidden-line renders, a file for each frame. These functions write and read them,
// convert them into pictures and vector pictures, play and print them.
//
// FIXED, big-endian: VN_FileChunk, VN_LineChunk, VN_FbndChunk; then a record for each polyline, a uint8_t n and n + 1
// points of two floats; n = 0 ends the file. A sequence is NAME.1.lin, NAME.2.lin and so on.

constexpr uint32_t VN_LINE_ID = 0x4C494E45; // "LINE"

struct VN_LineChunk {
    uint32_t tag; // VN_LINE_ID
    uint8_t bits; // = 32, size of a coordinate
    uint8_t type; // = 0x20; high nibble 0 unsigned, 1 signed, 2 float; low nibble 0 monochrome
    uint8_t reserved[2];
};
static_assert(offsetof(VN_LineChunk, bits) == 4 && offsetof(VN_LineChunk, type) == 5);
static_assert(sizeof(VN_LineChunk) == 8);

// The bounds of the drawing
struct VN_FbndChunk {
    float xmin, xmax, ymin, ymax;
};
static_assert(offsetof(VN_FbndChunk, xmax) == 4 && offsetof(VN_FbndChunk, ymin) == 8);
static_assert(offsetof(VN_FbndChunk, ymax) == 12 && sizeof(VN_FbndChunk) == 16);

// The bounds in files with integer coordinates. They are never written, and the functions below refuse them
struct VN_IbndChunk {
    int32_t xmin, xmax, ymin, ymax;
};
static_assert(offsetof(VN_IbndChunk, xmax) == 4 && offsetof(VN_IbndChunk, ymin) == 8);
static_assert(offsetof(VN_IbndChunk, ymax) == 12 && sizeof(VN_IbndChunk) == 16);

// These work like the functions of system/byteorder.h
size_t VN_LineChunk_fread(VN_LineChunk *items, size_t size, size_t count, FILE *file);
size_t VN_LineChunk_fwrite(const VN_LineChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FbndChunk_fread(VN_FbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FbndChunk_fwrite(const VN_FbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_IbndChunk_fread(VN_IbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_IbndChunk_fwrite(const VN_IbndChunk *items, size_t size, size_t count, FILE *file);
void vn_fix_LineChunk(VN_LineChunk *chunk);

// ---- Writing: vn_linInit, pen moves, vn_linClose; one file at a time. The functions can be passed to vn_softginit

// Opens a file for a drawing from -x to x and -y to y. ".lin" is added, "-" is standard output. 0 with a message: it
// can't be written
int vn_linInit(const char *name, const VN_Vector *halfExtents);
void vn_linMove(float x, float y); // moves without drawing
void vn_linDraw(float x, float y); // draws a line
int vn_linClose(); // replaces an older file; 0 with a message: the new one is incomplete, the older one stays

// ---- Reading

struct vn_LineDrawing {
    VN_FbndChunk bounds;
    float version;
    char comment[81];
    std::vector<VN_Fcoor2D> points; // the points of all polylines, one after the other
    std::vector<uint8_t> segments;  // for each polyline; it has one more point

    int64_t nbSegments() const;

    // Calls apply(first point, number of points) for each polyline
    template <class Apply>
    void eachPolyline(Apply apply) const
    {
        const VN_Fcoor2D *polyline = points.data();
        for (const int count : segments) {
            apply(polyline, count + 1);
            polyline += count + 1;
        }
    }
};

// Reads NAME.lin, or NAME if that doesn't exist; "-" is standard input. A truncated file ends with its last complete
// polyline. False with a message: there is no such file, or it isn't a line file
bool vn_linRead(const char *name, vn_LineDrawing *drawing);

// ---- Pictures

// Converts line files into pictures. The arguments are those of a program, with its name first; without any others it
// prints the usage. Returns 0 if done, -1 if refused or failed. White lines on a transparent background, 640 pixels
// wide:
//   lin2pic shot.12 shot.12.pic 640 -b 0 0 0 0 -f 1 1 1 1
int lintopic(int count, const char *const *arguments);

// Writes a vector picture (PICT) of that width in pixels. headerSize 128: with a MacBinary header, 0: without.
// For effects: no program of this project calls it
int VN_linWritePict(const char *lines, const char *picture, int width, int headerSize);
