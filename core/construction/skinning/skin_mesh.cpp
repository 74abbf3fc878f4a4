// Polygon meshes over sections: each section is a ring of vertices, and strips of quadrilaterals lie between them.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/construction/skinning/skin.h"
#include "core/construction/surface_of_curves.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/nurbs/nurbs_span.h"
#include "core/model/model.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

using Ring = std::vector<VN_Vector>;

// A face counts as closed, whatever its contour says.
static bool isClosed(const __VN_Model *section)
{
    if (section->type == VN_MODELTYPE_FACE)
        return true;
    const VN_Spline *spline = vn_modelSpline(section);
    const __VN_NurbsCrv *curve = vn_modelNurbsCrv(section);
    return spline ? spline->closed : curve && curve->dir.closed;
}

// The sampled points of a curve in its own coordinates. An invalid curve gives an empty ring, and
// vn_skin2Mesh then returns null because a ring needs at least two points.
static Ring ringOf(const __VN_NurbsCrv *curve, int subdivision)
{
    Ring ring;
    if (!curve || !vn_nurbsDirValid(&curve->dir))
        return ring;
    std::vector<double> params = vn_nurbsSampleParams(curve->dir, subdivision);
    // The strips lead from the last vertex of a closed ring back to its first, so the ring must
    // not hold that point twice.
    if (curve->dir.closed && !params.empty())
        params.pop_back();
    for (const double u : params)
        ring.push_back(toFloat(VN_nurbsCrvValue(curve, u)));
    return ring;
}

static Ring ringOf(const __VN_Model *section, int subdivision)
{
    Ring ring;
    if (const VN_Spline *spline = vn_modelSpline(section)) {
        // The closed flag is changed below, so this works on a copy and the model keeps its own
        // flag.
        const vn_SplinePtr copy(VN_splineCopy(const_cast<VN_Spline *>(spline)));
        if (copy)
            copy->closed = isClosed(section);
        const vn_SplinePtr line(copy ? VN_splineConvertToLinear(copy.get(), VN_LINEAR_BY_STEPS, subdivision)
                                     : nullptr);
        // Sampled first and then moved into world coordinates. The NURBS branch gets a curve that
        // is already in world coordinates.
        if (line)
            VN_splineTransform(line.get(), section->latdep->gmat);
        for (int i = 0; line && i < line->nbKey; ++i)
            ring.push_back(line->keys[i].position);
    } else {
        ring = ringOf(vn_worldNurbsCrv(section).get(), subdivision);
    }
    return ring;
}

// NURBS curves with different numbers of points get common knots, and so the same number of spans.
static std::vector<Ring> ringsOf(__VN_Model *const *sections, int count, int subdivision)
{
    std::vector<Ring> rings;
    const auto pointsOf = [](const __VN_Model *section) {
        const __VN_NurbsCrv *curve = vn_modelNurbsCrv(section);
        return curve ? curve->dir.noPoints : 0;
    };
    // Splines count as 0 points here, so sections that are all splines skip this branch, while a
    // mix of splines and NURBS curves enters it.
    if (std::any_of(sections, sections + count,
                    [&](const __VN_Model *each) { return pointsOf(each) != pointsOf(sections[0]); })) {
        // If the sections don't fit each other, this list is empty, and so is the result.
        for (const vn_NurbsCrvPtr &curve : vn_alikeSections(sections, count))
            rings.push_back(ringOf(curve.get(), subdivision));
        return rings;
    }
    for (int i = 0; i < count; ++i) {
        vn_throwIfStopped();
        rings.push_back(ringOf(sections[i], subdivision));
    }
    return rings;
}

// Uses the vertices first, first + 1, ..., or the same in reverse.
enum CapOrder : bool { FORWARDS, REVERSED };
// With first 8, count 4 and reversed, the nodes are 11, 10, 9, 8. If the allocation fails, the
// polygon has no nodes.
static void makeCap(VN_Polygon &polygon, int first, int count, bool reversed)
{
    polygon.nodes = VN_polygonNodeAllocate(count);
    polygon.nbNodes = polygon.nodes ? count : 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        polygon.nodes[i].vertex = first + (reversed ? count - 1 - i : i);
}

// A negative volume means that the polygons face inwards, and reversing the nodes of each one
// turns it over. The sign only has a meaning for a mesh that encloses a space, which the caller
// checks.
static void faceOutwards(VN_Mesh *mesh)
{
    float volume, surface;
    VN_meshComputesVolumeSurface(mesh, &volume, &surface);
    for (int i = 0; volume < 0 && i < mesh->nbPolygons; ++i)
        std::reverse(mesh->polygons[i].nodes, mesh->polygons[i].nodes + mesh->polygons[i].nbNodes);
}

VN_Mesh *vn_skin2Mesh(__VN_Model *const *sections, int count, const vn_SkinMeshShape &shape)
{
    constexpr int64_t mostPieces = INT16_MAX, mostVertices = INT32_MAX / 4;
    // Widened to 64 bits first, because the absolute value of the smallest int doesn't fit an int.
    // 0 becomes 1, and -5 becomes 5.
    const int pieces = int(std::clamp<int64_t>(std::abs(int64_t(shape.subdivision)), 1, mostPieces));
    const std::vector<Ring> rings = ringsOf(sections, count, pieces);
    // Vertex i of one ring is joined to vertex i of the next, so all rings need the same size. The
    // product is taken in 64 bits, and its limit keeps the int products below in range.
    if (rings.size() < 2 || rings[0].size() < 2 || int64_t(rings[0].size()) * count > mostVertices ||
        std::any_of(rings.begin(), rings.end(),
                    [&](const Ring &ring) { return ring.size() != rings[0].size(); }))
        return nullptr;

    // The number of quadrilaterals in a strip: a ring of 8 vertices has 8 if it is closed, and 7
    // if it is open.
    const int size = int(rings[0].size()), across = isClosed(sections[0]) ? size : size - 1;
    const int strips = shape.close ? count : count - 1;
    const int caps = shape.cap && !shape.close && across == size ? 2 : 0;
    vn_MeshPtr mesh(VN_meshAllocate());
    if (!mesh)
        return nullptr;
    mesh->vertices = VN_vertexAllocate(size * count);
    // Three closed rings of 8 vertices with caps need 2 + 2 * 8 = 18 polygons.
    mesh->polygons = VN_polygonAllocate(caps + strips * across);
    if (!mesh->vertices || !mesh->polygons)
        return nullptr;

    // Ring r gets the vertices from r * size on. The caps and strips below count on this.
    for (const Ring &ring : rings)
        for (const VN_Vector &point : ring)
            mesh->vertices[mesh->nbVertices++].position = point;

    if (caps) {
        // Neighbouring polygons must run along their common edge in opposite directions. The
        // strips follow the first ring forwards and the last one backwards, so the caps do the
        // reverse.
        makeCap(mesh->polygons[0], /*first=*/0, size, REVERSED);
        makeCap(mesh->polygons[1], (count - 1) * size, size, FORWARDS);
    }
    mesh->nbPolygons = caps;
    for (int strip = 0; strip < strips; ++strip) {
        vn_throwIfStopped();
        // The remainder leads the last strip of a closed skin back to the first ring: with 3 rings
        // of 8, strip 2 goes from vertex 16 to vertex 0.
        const int from = strip * size, to = (strip + 1) % count * size;
        for (int i = 0; i < across; ++i) {
            const int next = (i + 1) % size;
            // With rings of 4, the last quadrilateral of the first strip is 3, 0, 4, 7.
            VN_polygonInitialize(&mesh->polygons[mesh->nbPolygons++], /*nbNodes=*/4, from + i, from + next,
                                 to + next, to + i);
        }
    }
    if (shape.outwards && (caps || (shape.close && across == size)))
        faceOutwards(mesh.get());
    VN_meshUpdate(mesh.get());
    VN_meshInitVertexColors(mesh.get());
    return mesh.release();
}
