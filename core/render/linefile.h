#pragma once

#include <stddef.h>
#include <stdint.h>
#include <stdio.h>

struct VN_FbndChunk;
struct VN_IbndChunk;
struct VN_LineChunk;
struct VN_Parameters;
struct VN_Pixel32;
struct line_options;
struct vn_LineWriter;

// Line file, FIXED, big-endian: VN_FileChunk, VN_LineChunk, bound chunk; from byte 112 records of
// uint8_t n and n + 1 points of two floats, ended by n = 0.
// 8 bytes
struct VN_LineChunk {
    uint32_t tag; // = 0x4C494E45
    uint8_t bits; // = 32
    uint8_t type; // = 0x20; high nibble 0 unsigned, 1 signed, 2 float; low nibble 0 monochrome
    uint8_t reserved[2];
};
static_assert(offsetof(VN_LineChunk, bits) == 4 && offsetof(VN_LineChunk, type) == 5);
static_assert(sizeof(VN_LineChunk) == 8);

// 16 bytes
struct VN_FbndChunk {
    float xmin, xmax, ymin, ymax;
};
static_assert(offsetof(VN_FbndChunk, xmax) == 4 && offsetof(VN_FbndChunk, ymin) == 8);
static_assert(offsetof(VN_FbndChunk, ymax) == 12 && sizeof(VN_FbndChunk) == 16);

// 16 bytes
struct VN_IbndChunk {
    int32_t xmin, xmax, ymin, ymax;
};
static_assert(offsetof(VN_IbndChunk, xmax) == 4 && offsetof(VN_IbndChunk, ymin) == 8);
static_assert(offsetof(VN_IbndChunk, ymax) == 12 && sizeof(VN_IbndChunk) == 16);

// one file at a time
struct vn_LineWriter {
    FILE *stream;
    float points[256][2];
    int32_t nbSegments; // = 0 to 255
};

// frames of a sequence in memory; with all buffers owned by VN_linShow
struct VN_Parameters {
    FILE *stream; // null before each frame
    const char *fileName;
    uint8_t *data;       // points grow upward, count bytes downward from the end
    int64_t *frameStart; // offset of each frame's first point
    int64_t *frameCount; // index of its first count byte; the next lie below it, up to the 0
    int64_t dataOffset, dataSize, countIndex; // dataSize = sum of (file size - 112)
    int32_t frameIndex;                       // frames loaded
};

// playback options, passed by value
struct line_options {
    char *picName;                                         // frames are saved under it; freed by VN_linShow
    float background[3], line[3];                          // = 1
    float alpha;                                           // = -1; negative: no alpha plane
    float fps;                                             // = 30
    int32_t start, end, step;                              // start = end = 0: one unnumbered file
    int32_t width, x, y;                                   // = 1022, 0, 0
    int32_t placement;                                     // = 2; 0 size only, 1 at x, y, 2 centred
    int32_t antialias, loop, timed, noBorder, windowTitle; // = 0, 1, 1, 1, 0
};

struct VN_Pixel32 {
    uint8_t red, green, blue, alpha;
};

void vn_linMove(float x, float y); // pen up
void vn_linDraw(float x, float y); // pen down
void vn_linClose();                // ends and closes the file

int lintopic(int argc, const char *const *argv); // line files to pictures; 0 done, -1 error
int vn_dialogLinShow(int sequence);              // playback; 0 cancelled
int vn_dialogLinInfo();                          // 1 shown
void vn_dialogLaserWriter();                     // printing
