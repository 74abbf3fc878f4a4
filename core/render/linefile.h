#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

// Line files (.lin): what wireframe and hidden-line renders draw, one file a frame. Here they are written, read, turned
// into pictures, played back, printed, and handed on as vector pictures.
//
// FIXED, big-endian: VN_FileChunk, VN_LineChunk, VN_FbndChunk; then a record for each polyline, a uint8_t n and n + 1
// points of two floats; n = 0 ends the file. A sequence is NAME.1.lin, NAME.2.lin and so on.

constexpr uint32_t VN_LINE_ID = 0x4C494E45; // "LINE"

struct VN_LineChunk {
    uint32_t tag; // VN_LINE_ID
    uint8_t bits; // = 32, of a coordinate
    uint8_t type; // = 0x20; high nibble 0 unsigned, 1 signed, 2 float; low nibble 0 monochrome
    uint8_t reserved[2];
};
static_assert(offsetof(VN_LineChunk, bits) == 4 && offsetof(VN_LineChunk, type) == 5);
static_assert(sizeof(VN_LineChunk) == 8);

// The rectangle that the drawing fills
struct VN_FbndChunk {
    float xmin, xmax, ymin, ymax;
};
static_assert(offsetof(VN_FbndChunk, xmax) == 4 && offsetof(VN_FbndChunk, ymin) == 8);
static_assert(offsetof(VN_FbndChunk, ymax) == 12 && sizeof(VN_FbndChunk) == 16);

// The same in files of whole numbers, which nobody writes and the functions below refuse
struct VN_IbndChunk {
    int32_t xmin, xmax, ymin, ymax;
};
static_assert(offsetof(VN_IbndChunk, xmax) == 4 && offsetof(VN_IbndChunk, ymin) == 8);
static_assert(offsetof(VN_IbndChunk, ymax) == 12 && sizeof(VN_IbndChunk) == 16);

// As those of system/byteorder.h
size_t VN_LineChunk_fread(VN_LineChunk *items, size_t size, size_t count, FILE *file);
size_t VN_LineChunk_fwrite(const VN_LineChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FbndChunk_fread(VN_FbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_FbndChunk_fwrite(const VN_FbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_IbndChunk_fread(VN_IbndChunk *items, size_t size, size_t count, FILE *file);
size_t VN_IbndChunk_fwrite(const VN_IbndChunk *items, size_t size, size_t count, FILE *file);
void vn_fix_LineChunk(VN_LineChunk *chunk);

// ---- Writing: vn_linInit, pen moves, vn_linClose; one file at a time. The functions fit vn_softginit

// The drawing fills -x to x and -y to y. ".lin" is added, "-" is standard output; 0 and a message: can't be written
int vn_linInit(const char *name, const VN_Vector *halfExtents);
void vn_linMove(float x, float y); // pen up
void vn_linDraw(float x, float y); // pen down
int vn_linClose(); // an older file is replaced now; 0 and a message: it isn't whole, the older one stays

// ---- Reading

struct vn_LineDrawing {
    VN_FbndChunk bounds;
    float version;
    char comment[81];
    std::vector<VN_Fcoor2D> points; // of one polyline after the other
    std::vector<uint8_t> segments;  // of each polyline: it has a point more

    int64_t nbSegments() const;

    // Calls apply(first point, number of points) for each polyline
    template <class Apply>
    void eachPolyline(Apply apply) const
    {
        const VN_Fcoor2D *at = points.data();
        for (const int count : segments) {
            apply(at, count + 1);
            at += count + 1;
        }
    }
};

// NAME.lin, or NAME when there is none; "-" is standard input. A file that was cut short ends with its last whole
// polyline. 0 and a message: no such file, or not one of lines
int vn_linRead(const char *name, vn_LineDrawing *drawing);

// ---- Pictures

// Converts files as its arguments say, the first of which is a program's name; without any it tells them. White lines on
// nothing, 640 pixels wide: lin2pic shot.12 shot.12.pic 640 -b 0 0 0 0 -f 1 1 1 1. 0 done, -1 refused or failed
int lintopic(int count, const char *const *arguments);

// A vector picture (PICT) so many pixels wide. headerSize 128: it begins with a MacBinary header, 0: it doesn't
int VN_linWritePict(const char *lines, const char *picture, int width,
                    int headerSize); // for effects: no program here calls it
