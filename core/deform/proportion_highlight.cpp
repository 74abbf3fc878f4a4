// Highlights the parts of a model that follow a dragged point, if the user has switched that on.

#include <algorithm>
#include <vector>

#include "core/deform/proportion.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/point_flag.h"
#include "core/geometry/spline.h"
#include "core/model/model_types.h"

static bool follows(const VN_Proportion &record)
{
    return record.flags & VN_PROPORTION_FOLLOWS;
}

static void unmarkKeys(VN_Spline *spline)
{
    for (int i = 0; i < spline->nbKey; ++i)
        spline->keys[i].flags &= decltype(spline->keys[i].flags)(~VN_POINT_MODIFIED);
}

static void markKeys(VN_Spline *spline, const VN_Proportion *records)
{
    // A segment is marked at its last key. In b-spline and cardinal curves, each key bends four segments
    const bool hasOuterKeys = spline->type == VN_SPLINETYPE_BSPLINE || spline->type == VN_SPLINETYPE_CARDINAL;
    // Marks of an earlier drag must go first, because the loop below only adds marks.
    unmarkKeys(spline);
    // The index wraps around at the end of the curve. In a b-spline with 6 keys, a following key 4
    // marks keys 4, 5, 0 and 1. Keys marked by several neighbours are no problem, since the flag
    // is just set again.
    for (int i = 0; i < spline->nbKey; ++i)
        for (int j = 0; follows(records[i]) && j < (hasOuterKeys ? 4 : 1); ++j)
            spline->keys[(i + j) % spline->nbKey].flags |= VN_POINT_MODIFIED;
}

static void markEdges(VN_Mesh *mesh, const VN_Proportion *records)
{
    mesh->flags |= VN_MESH_HAS_MODIFIED;
    // Edges are numbered from 1. One following end is enough to mark an edge; an edge with a
    // negative vertex number is never marked, and the test for it must come before the records are
    // indexed.
    for (int i = 1; mesh->edges && i <= mesh->nbEdges; ++i) {
        VN_Edge &edge = vn_meshEdge(mesh, i);
        const bool isMoved = edge.vertex1 >= 0 && edge.vertex2 >= 0 &&
                             (follows(records[edge.vertex1]) || follows(records[edge.vertex2]));
        // Also clears the flag, since vn_endHighlight resets only the flag of the mesh and leaves
        // old marks on the edges.
        edge.flags = uint16_t(isMoved ? edge.flags | VN_EDGE_MODIFIED : edge.flags & ~VN_EDGE_MODIFIED);
    }
}

// The patch code can compute only the lines that depend on tagged points, and marks them. So the points are tagged for
// it.
static void markLines(VN_Patch *patch, const VN_Proportion *records)
{
    if (!patch->pointFlags)
        return;
    const int count = patch->uNbPoints * patch->vNbPoints;
    // The loop below overwrites whole flag words, not just one bit, so all of them are saved here
    // and put back once the surface is computed.
    const std::vector<uint16_t> former(patch->pointFlags, patch->pointFlags + count);
    for (int i = 0; i < count; ++i)
        patch->pointFlags[i] = follows(records[i]);
    VN_patchComputeSurface(patch, VN_PATCH_TAGGED_POINTS);
    std::copy(former.begin(), former.end(), patch->pointFlags);
}

template <class Visit>
static void eachNurbsPoint(VN_Face *face, Visit visit)
{
    // Does nothing for a face made of splines. Here nbHoles counts all curves, whereas a spline
    // face has its outer contour in addition to nbHoles holes.
    for (int i = 0; !face->isSpline && i < face->nbHoles; ++i)
        std::for_each_n(face->nurbsCurves[i].points, face->nurbsCurves[i].dir.noPoints, visit);
}

void vn_highlightFollowing(const VN_Proportion *records, VN_ModelType type, void *geometry)
{
    if (type == VN_MODELTYPE_MESH) {
        markEdges(static_cast<VN_Mesh *>(geometry), records);
    } else if (type == VN_MODELTYPE_PATCH) {
        markLines(static_cast<VN_Patch *>(geometry), records);
    } else if (type == VN_MODELTYPE_SPLINE) {
        markKeys(static_cast<VN_Spline *>(geometry), records);
    } else if (type == VN_MODELTYPE_FACE) {
        auto *face = static_cast<VN_Face *>(geometry);
        // Index -1 is the outer contour. The records of all contours lie one after another, so the
        // pointer advances by the keys of each.
        for (int i = -1; face->isSpline && i < face->nbHoles; ++i) {
            VN_Spline *contour = vn_faceSpline(face, i);
            markKeys(contour, records);
            records += contour->nbKey;
        }
        // The lambda captures the pointer by reference, so it keeps advancing from curve to curve
        // although the visitor is passed by value.
        eachNurbsPoint(face, [&](VN_NurbsPoint &point) {
            point.flags =
                follows(*records++) ? point.flags | VN_NURBSPT_MODIFIED : point.flags & ~VN_NURBSPT_MODIFIED;
        });
    }
}

void vn_endHighlight(VN_ModelType type, void *geometry)
{
    if (type == VN_MODELTYPE_MESH) {
        auto *mesh = static_cast<VN_Mesh *>(geometry);
        mesh->flags &= decltype(mesh->flags)(~VN_MESH_HAS_MODIFIED);
    } else if (type == VN_MODELTYPE_PATCH) {
        // markLines has already restored the point flags, so only the state of the partial update
        // has to be reset.
        static_cast<VN_Patch *>(geometry)->partialUpdate = 0;
    } else if (type == VN_MODELTYPE_SPLINE) {
        unmarkKeys(static_cast<VN_Spline *>(geometry));
    } else if (type == VN_MODELTYPE_FACE) {
        auto *face = static_cast<VN_Face *>(geometry);
        for (int i = -1; face->isSpline && i < face->nbHoles; ++i)
            unmarkKeys(vn_faceSpline(face, i));
        eachNurbsPoint(face, [](VN_NurbsPoint &point) { point.flags &= ~VN_NURBSPT_MODIFIED; });
    }
}
