#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct VN_NurbsSrf;

// An intersection of a line with a surface. The line extends infinitely on both sides of its origin
struct vn_SurfaceHit {
    double u, v;
    double t; // point = origin + t x direction
    VN_DblPnt point;
    int side; // 1: dS/du x dS/dv points in the direction of the line, -1: in the opposite one
};

// A NURBS surface, without its trims, prepared for ray casting: its bezier patches in a bounding volume hierarchy.
// Everything is in the surface's own space, so it stays valid until knots or control points change, even if the surface
// is moved.
class vn_BezierTree
{
  public:
    explicit vn_BezierTree(const VN_NurbsSrf &srf);

    uint64_t madeFrom() const { return digest; } // vn_Digest of the surface

    // Gives the hits in ascending order of t. Returns false if the line lies in the surface or grazes it; the hits are
    // then not reliable
    bool intersect(VN_DblPnt origin, VN_Dvector direction, std::vector<vn_SurfaceHit> *hits) const;

    double size() const { return reach; } // length of the bounding box's diagonal

  private:
    struct WeightedPoint {
        double x, y, z, w;
    };
    struct Span {
        double start, end;       // range of the bezier patches
        double firstHit, endHit; // range in which hits count
    };
    struct Line {
        VN_DblPnt origin;
        VN_Dvector direction, across1, across2; // perpendicular to each other
    };
    struct SurfaceHits {
        // inOverlap: hits in the part of a patch that overlaps the next patch
        std::vector<vn_SurfaceHit> hits, besideSurface, inOverlap;
    };
    struct Node {
        VN_DblPnt centre, half; // the bounding box, with half its size
        int after;              // the node to go on with if the line misses this one
        int patch;              // -1: the nodes up to `after` are descendants
    };

    void addNodes(int firstRow, int rows, int firstColumn, int columns);
    VN_DblPnt value(int patch, double s, double t, VN_Dvector *ds, VN_Dvector *dt) const;
    bool refineHit(int patch, const Line &line, double s, double t, SurfaceHits *refined) const;

    int uOrder, vOrder;
    double uStart, uEnd, vStart, vEnd;
    std::vector<Span> uSpans, vSpans;
    std::vector<WeightedPoint> points; // by patch, then by lines of constant v
    std::vector<Node> nodes;
    double reach = 0.0;
    uint64_t digest;
};

// Returns the tree that the surface owns, and makes it if there is none or the surface has changed. Null: the surface
// can't be evaluated, or its order is higher than 8
const vn_BezierTree *vn_nurbsSrfBezierTree(VN_NurbsSrf *srf);
void vn_bezierTreeDispose(vn_BezierTree **tree);
