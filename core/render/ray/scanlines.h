#pragma once

#include <math.h>
#include <stdint.h>

#include <vector>

struct slice;
struct tn;

// Triangles by the scanlines that they cover, in VN_database.bins, so that samples look only at what is near them. Where
// samples lie on scanlines the slices follow a triangle's sides, for adaptive ones they are its box. New ones come before
// those that are there.

void vn_fileByScanline(const tn *triangles, int64_t count);

// What was filed
struct vn_Seen {
    float extent[4] = {INFINITY, -INFINITY, INFINITY, -INFINITY}; // columns, rows
    int64_t triangles = 0, slices = 0;

    void add(float left, float right, float low, float high);
    void report() const; // to VN_database and VN_stats
};

int vn_slicesPerTriangle(); // at most

// For many triangles: each thread fills chains of its own, which then are joined one after the other
class vn_ScanlineChains
{
  public:
    void begin(slice *memory); // room for all slices
    void add(const tn &triangle);
    // For some scanlines, which other threads leave alone
    void putBeforeOthers(int64_t firstScanline, int64_t end) const;
    const vn_Seen &filed() const { return seen; }

  private:
    slice *room = nullptr;
    std::vector<slice *> first, last;
    vn_Seen seen;
};
