/*
 * Applies a function of space to the points of meshes, patches, splines, NURBS and faces. The
 * entry point at the end picks a function by type, which reads places from the source and writes
 * them to the target; both may be the same object. Points are handled in parallel, so the work on
 * one point may write only what belongs to that point. Mesh normals and patch surfaces follow from
 * the places, so they are computed after the loop over the points has returned.
 */
#include "core/deform/warp.h"

#include <algorithm>
#include <cmath>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/geometry/patch.h"
#include "core/system/parallel.h"
#include "core/system/vector_operators.h"

// Calls `move` once for each index below `count`, from several threads. A call must not rely on
// the result for another index, as there is no fixed order between the ranges.
template <class Move>
static void eachPoint(int64_t count, const Move &move)
{
    VN_parallelFor(count, 2048, [&](int64_t first, int64_t last) {
        for (int64_t i = first; i < last; ++i)
            move(i);
    });
}

// One coordinate that is infinite or NaN is enough to keep the old place: a result of (1, NaN, 3)
// gives back `point` itself. The derivatives aren't checked here; turned() copes with them.
static VN_Vector warped(const vn_Warp &warp, const VN_Vector &point, VN_Vector *derivatives = nullptr)
{
    const VN_Vector position = warp(point, derivatives);
    return std::isfinite(position.x) && std::isfinite(position.y) && std::isfinite(position.z) ? position
                                                                                               : point;
}

// --- meshes

namespace
{
// How the warp turns normals along x, y and z: the transposed inverse of its derivatives, without the division by the
// determinant, which may be 0.
struct NormalTurn {
    VN_Vector x, y, z;
};
} // namespace

static NormalTurn normalTurn(const VN_Vector derivatives[3])
{
    // The cross products give the transposed inverse times the determinant. If x is stretched by
    // 2, the results are (1, 0, 0), (0, 2, 0) and (0, 0, 2), so a normal along (1, 1, 0) turns
    // towards (1, 2, 0), away from the stretched axis.
    const VN_Vector x = cross(derivatives[1], derivatives[2]);
    // The sign of the determinant. It is negative where the warp mirrors space; without this
    // factor, mirroring x would turn the normal (0, 1, 0) into (0, -1, 0).
    const float side = dot(derivatives[0], x) < 0 ? -1.0f : 1.0f;
    return {side * x, side * cross(derivatives[2], derivatives[0]),
            side * cross(derivatives[0], derivatives[1])};
}

// Keeps the length of the normal.
static VN_Vector turned(const VN_Vector &normal, const NormalTurn &turn)
{
    const VN_Vector sum = normal.x * turn.x + normal.y * turn.y + normal.z * turn.z;
    const float size = length(sum);
    // Derivatives that are all parallel give a sum of 0, which has no direction, and the division
    // would yield NaN. In such places the normal stays as it was.
    return size > 0 && std::isfinite(size) ? sum * (length(normal) / size) : normal;
}

static int countCorners(const VN_Polygon &polygon, int vertex)
{
    int count = 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        count += polygon.nodes[i].vertex == vertex;
    return count;
}

// Turns the normals of all corners at a vertex. A polygon that contains the vertex twice is also listed twice, but must
// be turned only once, since `source` and `target` may be the same mesh.
static void turnCorners(const VN_Mesh &source, VN_Mesh &target, int vertex, const NormalTurn &turn)
{
    const VN_Vertex &centre = source.vertices[vertex];
    const auto polygonAt = [&](int neighbor) { return centre.neighbors[neighbor].polygon; };
    VN_Vector before = {}, after = {}; // the last result, since most corners share one normal
    for (int i = 0; i < centre.nbNeighbors; ++i) {
        const int number = polygonAt(i);
        // The caller's limit only covers vertices, so the polygon number is checked against both
        // meshes here.
        if (number < 0 || number >= source.nbPolygons || number >= target.nbPolygons)
            continue;

        const VN_Polygon &from = source.polygons[number], &to = target.polygons[number];
        bool isTurned = false;
        // Earlier neighbors are searched only where the vertex has several corners in the polygon,
        // which saves time for all others. The first listing turns all these corners in the loop
        // below, and later listings skip it.
        if (countCorners(from, vertex) > 1)
            for (int k = 0; k < i; ++k)
                isTurned |= polygonAt(k) == number;
        for (int corner = std::min(from.nbNodes, to.nbNodes) - 1; corner >= 0 && !isTurned; --corner)
            if (from.nodes[corner].vertex == vertex) {
                const VN_Vector normal = from.nodes[corner].normal;
                // Both vectors start as 0, so a normal of 0 is written back as 0, which is also
                // what turned() would return.
                if (normal.x != before.x || normal.y != before.y || normal.z != before.z) {
                    before = normal;
                    after = turned(normal, turn);
                }
                to.nodes[corner].normal = after;
            }
    }
}

static void warpMesh(const VN_Mesh &source, VN_Mesh &target, const vn_Warp &warp)
{
    // Comes before the threads start, since turnCorners walks the neighbors of the source's
    // vertices.
    vn_meshNeedLinks(&source);
    const bool keepsNormals = source.flags & VN_MESH_KEEPS_NORMALS;
    eachPoint(std::min(source.nbVertices, target.nbVertices), [&](int64_t i) {
        VN_Vector derivatives[3];
        target.vertices[i].position =
            warped(warp, source.vertices[i].position, keepsNormals ? derivatives : nullptr);
        // Each corner refers to one vertex, so no two threads write the same normal, and a mesh
        // that is warped in place never has a normal read after another vertex has changed it.
        if (keepsNormals)
            turnCorners(source, target, int(i), normalTurn(derivatives));
    });

    // Polygon normals depend on several vertices, so they must wait for the whole loop. Computing
    // the vertex normals as well would overwrite those that turnCorners has just written, hence
    // the condition.
    VN_meshComputesPolygonNormal(&target, VN_MESH_ALL);
    if (!keepsNormals)
        VN_meshComputesVertexNormal(&target, VN_MESH_ALL);
}

// --- other types of geometry

static void warpPatch(const VN_Patch &source, VN_Patch &target, const vn_Warp &warp)
{
    // Widened before multiplying, since 50000 by 50000 points wouldn't fit into 32 bits. Points
    // are matched by their index in the flat array.
    const int64_t count =
        std::min(int64_t(source.uNbPoints) * source.vNbPoints, int64_t(target.uNbPoints) * target.vNbPoints);
    eachPoint(count, [&](int64_t i) {
        const VN_Hvector &point = source.points[i];
        // The coordinates are used as they stand, without a division by w, and the target keeps
        // its own w.
        const VN_Vector position = warped(warp, {point.x, point.y, point.z});
        target.points[i] = {position.x, position.y, position.z, target.points[i].w};
    });
    VN_patchComputeSurface(&target);
}

static void warpSpline(const VN_Spline &source, VN_Spline &target, const vn_Warp &warp)
{
    eachPoint(std::min(source.nbKey, target.nbKey), [&](int64_t i) {
        const VN_SplineKey &from = source.keys[i];
        VN_SplineKey &to = target.keys[i];
        to.position = warped(warp, from.position);
        if (source.type == VN_SPLINETYPE_BEZIER) {
            // Handles are places in space, not offsets from the key, so each goes through the warp
            // by itself. For other types of spline, the target's handles aren't touched.
            to.inHandle = warped(warp, from.inHandle);
            to.outHandle = warped(warp, from.outHandle);
        }
    });
}

static void warpNurbsPoints(const VN_NurbsPoint *source, VN_NurbsPoint *target, int64_t count,
                            const vn_Warp &warp, bool keepsWeights)
{
    eachPoint(count, [&](int64_t i) {
        // Computed before the weight changes, since `target[i]` may be the same object as
        // `source[i]`.
        const VN_Dvector position = toDouble(warped(warp, toFloat(vn_cartesian(source[i]))));
        VN_NurbsPoint &point = target[i];
        if (!keepsWeights)
            point.w = 1.0;

        // Coordinates are stored multiplied by the weight: with weight 2, the place (3, 0, 0) is
        // stored as (6, 0, 0). A weight near 0 would wipe out the place, so the coordinates are
        // then stored unmultiplied, and w keeps its value.
        const double factor = std::fabs(point.w) > 1e-6 ? point.w : 1.0;
        point.x = position.x * factor;
        point.y = position.y * factor;
        point.z = position.z * factor;
        point.flags |= VN_NURBS_CHANGED;
    });
}

static void warpNurbsCurve(const __VN_NurbsCrv &source, __VN_NurbsCrv &target, const vn_Warp &warp,
                           bool keepsWeights)
{
    warpNurbsPoints(source.points, target.points, std::min(source.dir.noPoints, target.dir.noPoints), warp,
                    keepsWeights);
    // Marks the curve as a whole, in addition to the flag that each warped point has received.
    target.flags |= VN_NURBS_CHANGED;
}

static void warpNurbsSurface(const VN_NurbsSrf &source, VN_NurbsSrf &target, const vn_Warp &warp,
                             bool keepsWeights)
{
    warpNurbsPoints(source.points, target.points, std::min(source.noPoints, target.noPoints), warp,
                    keepsWeights);
    VN_nurbsSrfDisposeLines(&target);
    target.flags |= VN_NURBS_CHANGED;
    VN_nurbsCapping(&target);
}

static void warpFace(const VN_Face &source, VN_Face &target, const vn_Warp &warp, bool keepsWeights)
{
    // The source alone decides which arrays are used in both faces, so the target must be of the
    // same kind.
    if (source.isSpline)
        warpSpline(source.contour, target.contour, warp);
    for (int i = 0; i < std::min(source.nbHoles, target.nbHoles); ++i) {
        if (source.isSpline)
            warpSpline(source.holes[i], target.holes[i], warp);
        else
            warpNurbsCurve(source.nurbsCurves[i], target.nurbsCurves[i], warp, keepsWeights);
    }
}

// The type for the casts is deduced from the signature of `function`, so the two can't disagree.
// Whether the pointers really lead to such geometry depends on the `type` given to
// vn_warpGeometry.
template <class Geometry, class... Arguments>
static void warpAs(void (*function)(const Geometry &, Geometry &, const vn_Warp &, Arguments...),
                   void *source, void *target, const vn_Warp &warp, Arguments... arguments)
{
    function(*static_cast<Geometry *>(source), *static_cast<Geometry *>(target), warp, arguments...);
}

void vn_warpGeometry(VN_ModelType type, void *source, void *target, const vn_Warp &warp,
                     vn_WarpedWeights weights)
{
    if (!source || !target)
        return;

    // True for Kept and OneInFaces, and used for curves and surfaces. Faces keep their weights
    // only with Kept, so OneInFaces sets weights to 1 in faces but leaves them in separate curves
    // and surfaces.
    const bool keepsWeights = weights != vn_WarpedWeights::One;
    switch (type) {
    case VN_MODELTYPE_MESH:
        return warpAs(warpMesh, source, target, warp);
    case VN_MODELTYPE_PATCH:
        return warpAs(warpPatch, source, target, warp);
    case VN_MODELTYPE_FACE:
        return warpAs(warpFace, source, target, warp, weights == vn_WarpedWeights::Kept);
    case VN_MODELTYPE_SPLINE:
        return warpAs(warpSpline, source, target, warp);
    case VN_MODELTYPE_NURBS_CURVE:
        return warpAs(warpNurbsCurve, source, target, warp, keepsWeights);
    case VN_MODELTYPE_NURBS_SURFACE:
        return warpAs(warpNurbsSurface, source, target, warp, keepsWeights);
    default:
        return;
    }
}
