#pragma once

#include <math.h>
#include <stdint.h>

#include <vector>

struct tn;

// Triangles by the scanlines that they cover, so that samples look only at what is near them. Where samples lie on
// scanlines the spans follow a triangle's sides, for adaptive ones they are its box.

// Columns and rows, all ends included
struct vn_SampleWindow {
    int32_t left, right, low, high;
};

// Which samples a triangle may cover
struct vn_SampleSpan {
    struct Sides {
        float left, right;         // columns on the highest scanline; right is x + 1
        float leftStep, rightStep; // per scanline DOWN
    };
    union {
        Sides sides;
        vn_SampleWindow pixels; // with adaptive sampling: those that it touches
    };
    int32_t first, last; // highest and lowest scanline
    tn *triangle;
};
vn_SampleWindow vn_touchedPixels(float left, float right, float low, float high); // by a box

// Those that begin on one scanline, side by side: what was filed last comes first
struct vn_SpanRun {
    const vn_SampleSpan *spans;
    int32_t count, scanline;
};

// What was filed together: its runs from the highest scanline down
struct vn_SpanPiece {
    const vn_SpanRun *runs;
    int32_t nbRuns;
    const vn_SpanPiece *before; // filed before it
};

// All spans of a frame; VN_database.spans. It lies in the frame's memory
struct vn_FiledSpans {
    const vn_SpanPiece *last;
    vn_SampleSpan *waiting; // filed one by one, and in no piece yet
    int32_t nbWaiting;
};
vn_FiledSpans *vn_newFiledSpans();

void vn_fileByScanline(const tn *triangles, int64_t count);
void vn_fileSpan(const vn_SampleSpan &span);
const vn_SpanPiece *vn_allSpans(); // the piece that was filed last; null: nothing is seen

// What was filed
struct vn_Seen {
    float extent[4] = {INFINITY, -INFINITY, INFINITY, -INFINITY}; // columns, rows
    int64_t triangles = 0, spans = 0;

    void add(float left, float right, float low, float high);
    void report() const; // to VN_database and VN_stats
};

// For many triangles: each thread gathers a piece, and all are filed in their order when they are there
class vn_SpanGatherer
{
  public:
    void add(const tn &triangle, vn_Seen *seen);
    vn_SpanPiece *finish(); // null when nothing is seen; the next piece begins

  private:
    std::vector<vn_SampleSpan> spans;
};
void vn_fileSpanPiece(vn_SpanPiece *piece); // null: nothing
