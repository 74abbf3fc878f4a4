#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/mesh/mesh_edit.h"

// Contours for extrusions and revolutions: first straight pieces, then polygons made from them.

struct vn_FaceDisposer {
    void operator()(VN_Face *face) const { VN_faceDispose(&face); }
};
using vn_FacePtr = std::unique_ptr<VN_Face, vn_FaceDisposer>;

// The corners of a contour and its holes, loop after loop
struct vn_Profile {
    struct Loop {
        int first, count;
        bool closed;
    };
    std::vector<VN_Vector> points;
    std::vector<Loop> loops; // the outer contour first, then the holes, which turn the other way

    bool closed() const { return !loops.empty() && loops[0].closed; }
    int edges() const; // number of edges in all loops
};

// Splits each segment of a curved spline into `subdivision` pieces; NURBS curves use their own steps. False: there are
// no points
bool vn_profileOf(const VN_Face &face, int subdivision, vn_Profile *profile);

// Reverses the curves of a closed face if it doesn't turn left, seen from where it moves to. directionAt(position)
// returns the direction in which the face moves there. isClosed can be replaced where the solid closes open profiles,
// such as those between two ends on an axis
void vn_faceTurnLeft(VN_Face *face, const std::function<VN_Vector(const VN_Vector &position)> &directionAt,
                     const std::function<bool(const vn_Profile &profile)> &isClosed = &vn_Profile::closed);

// Calls visit(from, to) for each edge; in a closed loop, the closing edge comes first
template <class Visit>
void vn_eachEdge(const vn_Profile::Loop &loop, Visit visit)
{
    int from = loop.closed ? loop.count - 1 : 0;
    for (int to = loop.closed ? 0 : 1; to < loop.count; from = to++)
        visit(loop.first + from, loop.first + to);
}

// Makes one polygon of the whole profile with its holes. vertexOf(point) returns the vertex of a point. reversed: a
// vn_CapSide; a reversed polygon looks to the other side
enum vn_CapSide : bool { VN_CAP_LIKE_PROFILE, VN_CAP_REVERSED };
template <class VertexOf>
void vn_makeCap(VN_Polygon *polygon, const vn_Profile &profile, bool reversed, VertexOf vertexOf)
{
    const int count = int(profile.points.size() + profile.loops.size()) - 1;
    polygon->nodes = VN_polygonNodeAllocate(count);
    polygon->nbNodes = polygon->nodes ? count : 0;
    VN_Node *node = polygon->nodes;
    for (const vn_Profile::Loop &loop : profile.loops) {
        if (node && node != polygon->nodes)
            ++node; // leaves a separator, since new corners have vertex -1
        for (int i = 0; node && i < loop.count; ++i)
            (node++)->vertex = vertexOf(loop.first + (reversed ? loop.count - 1 - i : i));
    }
}

// The limit for the polygons of a solid. It is VN_nbPolMax for solids that the user makes. Solids that are only updated
// because their curves changed have a much higher limit: a render doesn't know the VN_nbPolMax of their maker
int64_t vn_mostPolygonsOfSolid();
class vn_ScopedHigherPolygonLimit // while an object lives, the higher limit holds on this thread
{
  public:
    vn_ScopedHigherPolygonLimit();
    ~vn_ScopedHigherPolygonLimit();
    vn_ScopedHigherPolygonLimit(const vn_ScopedHigherPolygonLimit &) = delete;
};

// Returns a mesh with this many vertices and polygons, or null; *tooMany: because there are too many polygons
vn_MeshPtr vn_newMesh(int64_t vertices, int64_t polygons, bool *tooMany);

// Joins copies of the profile by quadrilaterals. `vertices` holds the copies one after the other. joinsEnds: also
// joins the last copy to the first. caps: closes the ends of a closed profile. The polygons look outwards if the
// profile turns left, seen from where it moves to, or with `mirrored` if it turns right
enum vn_SectionEnds : bool { VN_OPEN_ENDS, VN_JOINED_ENDS };
enum vn_ProfileSide : bool { VN_PROFILE_TURNS_LEFT, VN_PROFILE_TURNS_RIGHT };
VN_Mesh *vn_meshOfSections(const vn_Profile &profile, const std::vector<VN_Vector> &vertices, bool joinsEnds,
                           bool caps, bool mirrored, bool *tooMany);
