#pragma once

#include <math.h>
#include <stdint.h>

#include <vector>

struct tn;

// Triangles sorted by the scanlines that they cover, so that samples are tested only against triangles near them. If
// samples lie on scanlines, a span follows the sides of its triangle; with adaptive sampling it is the bounding box.

// Columns and rows; all limits are included
struct vn_SampleWindow {
    int32_t left, right, low, high;
};

// The samples that a triangle may cover
struct vn_SampleSpan {
    struct Sides {
        float left, right;         // columns on the highest scanline; right is x + 1
        float leftStep, rightStep; // per scanline DOWN
    };
    union {
        Sides sides;
        vn_SampleWindow pixels; // with adaptive sampling: the pixels that the triangle touches
    };
    int32_t first, last; // highest and lowest scanline
    tn *triangle;
};

// The pixels that a box touches
vn_SampleWindow vn_touchedPixels(float left, float right, float low, float high);

// The spans that begin on one scanline; the one binned last comes first
struct vn_SpanRun {
    const vn_SampleSpan *spans;
    int32_t count, scanline;
};

// Spans that were binned together, as runs from the highest scanline down
struct vn_SpanPiece {
    const vn_SpanRun *runs;
    int32_t nbRuns;
    const vn_SpanPiece *before; // the piece that was binned before
};

// All spans of a frame (VN_database.spans), in the frame's memory
struct vn_BinnedSpans {
    const vn_SpanPiece *last;
    vn_SampleSpan *waiting; // spans that were binned one by one and aren't in a piece yet
    int32_t nbWaiting;
};
vn_BinnedSpans *vn_newBinnedSpans();

void vn_binByScanline(const tn *triangles, int64_t count);
void vn_binSpan(const vn_SampleSpan &span);
const vn_SpanPiece *vn_binWaitingSpans(); // the piece that was binned last; null: no triangle is visible

// Numbers and extent of the binned triangles
struct vn_BinnedTriangles {
    float extent[4] = {INFINITY, -INFINITY, INFINITY, -INFINITY}; // columns, rows
    int64_t triangles = 0, spans = 0;

    void add(float left, float right, float low, float high);
    void report() const; // adds them to VN_database and VN_stats
};

// Bins many triangles: each thread gathers a piece, and all pieces are binned in order when they are complete
class vn_SpanGatherer
{
  public:
    void add(const tn &triangle, vn_BinnedTriangles *seen);
    vn_SpanPiece *finish(); // ends the piece and begins the next one; null if no triangle is visible

  private:
    std::vector<vn_SampleSpan> spans;
};
void vn_binSpanPiece(vn_SpanPiece *piece); // null is ignored
