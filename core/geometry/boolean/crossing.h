#pragma once

#include <stdint.h>
#include <vector>

#include "core/geometry/boolean/solid.h"

// Where an edge of one solid goes through a triangle of the other
struct vn_Pierce {
    int32_t from, to; // the edge's vertices, from < to
    int32_t triangle;
    int32_t turn;   // how often it enters, below 0 leaves, on the way to `to`
    double at;      // 0 at `from`, 1 at `to`
    int32_t vertex; // number of the new vertex
};

// A piece of the line in which two triangles meet, from vertex to vertex. What lies outside the second solid is to
// its left on the first solid's triangle
struct vn_CutLine {
    int32_t polygon[2]; // of each solid
    int32_t from, to;
};

// How two solids meet. All answers follow from yes or no to a few questions about two things: is this vertex before
// that one, above that edge, above that triangle? Whatever is answered where rounding has the last word, the lines that
// follow are closed, since neighbours ask the same questions. Things that touch are treated as if the first solid had
// grown or shrunk by less than any number.
class vn_Crossing
{
  public:
    vn_Crossing(const vn_BoolSolid &first, const vn_BoolSolid &second, bool firstGrows, double tolerance);

    std::vector<vn_Pierce> pierces[2]; // edges of the first, of the second solid; by edge, then along it
    std::vector<vn_CutLine> lines;

    // Finds both. New vertices get numbers from this one on
    void find(int32_t firstNewVertex);

    // How often the other solid is around a vertex
    int depth(int side, int32_t vertex) const;

  private:
    struct Edge {
        int32_t from, to;
    };
    bool isBefore(int side, int32_t vertex, int32_t other) const;
    int span(int side, int32_t vertex, Edge edge) const;
    bool isHigher(int side, int32_t vertex, Edge edge) const;
    int covers(int side, int32_t vertex, const vn_BoolTriangle &triangle) const;
    bool isUnder(int side, int32_t vertex, int32_t triangle) const;
    int crosses(int side, Edge edge, Edge other) const;
    bool isSecondAbove(Edge first, Edge second) const;
    double crossingPlace(int side, Edge edge, Edge other) const;
    bool pierce(int side, Edge edge, int32_t triangle, vn_Pierce &found) const;
    void findPierces(int side, const std::vector<int64_t> &pairs);
    void findLines(const std::vector<int64_t> &pairs);

    const vn_BoolSolid *solids[2];
    double growth; // 1 or -1
    double tolerance;
};
