#pragma once

#include <stdint.h>
#include <vector>

#include "core/system/vector.h"

struct VN_NurbsSrf;

// Where a line meets a surface. The line goes on without end on both sides of its origin
struct vn_SurfaceHit {
    double u, v;
    double t; // point = origin + t x direction
    VN_DblPnt point;
    int side; // 1: dS/du x dS/dv points along the line, -1: against it
};

// A NURBS surface, without its trims, made ready for ray casting: its Bezier patches in a bounding volume hierarchy.
// All is in the surface's own space, so it holds until knots or control points change, wherever the surface goes.
class vn_BezierTree
{
  public:
    explicit vn_BezierTree(const VN_NurbsSrf &srf);

    uint64_t madeFrom() const { return digest; } // vn_Digest

    // By rising t. False, and nothing to rely on, where the line lies in the surface or grazes it
    bool cast(VN_DblPnt origin, VN_Dvector direction, std::vector<vn_SurfaceHit> *hits) const;

    double size() const { return reach; } // the surface's diagonal

  private:
    struct Weighted {
        double x, y, z, w;
    };
    struct Span {
        double start, end;       // of the patches
        double firstHit, endHit; // what counts
    };
    struct Line {
        VN_DblPnt origin;
        VN_Dvector direction, across1, across2; // square to each other
    };
    struct Found {
        std::vector<vn_SurfaceHit> hits, besideSurface,
            inOverlap; // in its patch, beyond the border, in the next patch
    };
    struct Node {
        VN_DblPnt centre, half; // a box
        int after;              // the node that follows when the line misses this one
        int patch;              // -1: the nodes up to `after` lie inside
    };

    void addNodes(int firstRow, int rows, int firstColumn, int columns);
    VN_DblPnt value(int patch, double s, double t, VN_Dvector *ds, VN_Dvector *dt) const;
    bool polish(int patch, const Line &line, double s, double t, Found *found) const;

    int uOrder, vOrder;
    double uStart, uEnd, vStart, vEnd;
    std::vector<Span> uSpans, vSpans;
    std::vector<Weighted> points; // patch after patch, line after line of constant v
    std::vector<Node> nodes;
    double reach = 0.0;
    uint64_t digest;
};

// The surface's own, made when it has none or has changed since; null for a surface that cannot be evaluated, or has
// an order beyond 8
const vn_BezierTree *vn_nurbsSrfBezierTree(VN_NurbsSrf *srf);
void vn_bezierTreeDispose(vn_BezierTree **tree);
