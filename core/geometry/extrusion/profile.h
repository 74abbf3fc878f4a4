#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"

// What extrusions and revolutions make of a contour: straight pieces, and from them polygons.

struct vn_FaceDisposer {
    void operator()(VN_Face *face) const { VN_faceDispose(&face); }
};
using vn_FacePtr = std::unique_ptr<VN_Face, vn_FaceDisposer>;

// The corners of some loops, one loop after the other
struct vn_Profile {
    struct Loop {
        int first, count;
        bool closed;
    };
    std::vector<VN_Vector> points;
    std::vector<Loop> loops; // the outer contour first, then the holes, which run against it

    bool closed() const { return !loops.empty() && loops[0].closed; }
    int edges() const; // from each point to the next one of its loop
};

// `subdivision` pieces a segment of a curved spline; NURBS curves take their own steps. False: no points
bool vn_profileOf(const VN_Face &face, int subdivision, vn_Profile *profile);

// A closed face turns left, seen from where its places go: `way` is a place's. Else all its curves are turned round. What
// the solid closes of an open one, as between two ends on an axis, is no matter: `isClosed`
void vn_faceTurnLeft(VN_Face *face, const std::function<VN_Vector(const VN_Vector &place)> &way,
                     const std::function<bool(const vn_Profile &profile)> &isClosed = &vn_Profile::closed);

// Calls visit(from, to) for each edge, in a closed loop first for the one that closes it
template <class Visit>
void vn_eachEdge(const vn_Profile::Loop &loop, Visit visit)
{
    int from = loop.closed ? loop.count - 1 : 0;
    for (int to = loop.closed ? 0 : 1; to < loop.count; from = to++)
        visit(loop.first + from, loop.first + to);
}

// One polygon over the whole profile, holes included; vertexOf: of a point of the profile. Reversed: seen from the other
// side
template <class VertexOf>
void vn_makeCap(VN_Polygon *polygon, const vn_Profile &profile, bool reversed, VertexOf vertexOf)
{
    const int count = int(profile.points.size() + profile.loops.size()) - 1;
    polygon->nodes = VN_polygonNodeAllocate(count);
    polygon->nbNodes = polygon->nodes ? count : 0;
    VN_Node *node = polygon->nodes;
    for (const vn_Profile::Loop &loop : profile.loops) {
        if (node && node != polygon->nodes)
            ++node; // a separator, which it is already
        for (int i = 0; node && i < loop.count; ++i)
            (node++)->vertex = vertexOf(loop.first + (reversed ? loop.count - 1 - i : i));
    }
}

// What the user makes is held back by VN_nbPolMax. What follows its curves only where its settings must be damaged: renders
// know nothing of the limit that it was made with
int64_t vn_mostPolygonsOfSolid();
class vn_SolidFollows // for as long as one lives on this thread
{
  public:
    vn_SolidFollows();
    ~vn_SolidFollows();
    vn_SolidFollows(const vn_SolidFollows &) = delete;
};

// Room for so many, or null; *tooMany: because of this
vn_MeshPtr vn_newMesh(int64_t vertices, int64_t polygons, bool *tooMany);

// Joins copies of the profile, one after the other in `vertices`, by quadrilaterals. round: the last one to the first.
// Caps close the ends where the profile is closed. The polygons look outwards when the profile turns left seen from where
// it goes, or with `mirrored` when it turns right
VN_Mesh *vn_meshOfSections(const vn_Profile &profile, const std::vector<VN_Vector> &vertices, bool round,
                           bool caps, bool mirrored, bool *tooMany);
