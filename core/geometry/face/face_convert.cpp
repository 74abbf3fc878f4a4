/*
 * Makes straight-edged copies of faces, sets the directions of their curves and turns them into
 * meshes of one polygon. VN_faceConvertToMesh starts from VN_faceConvertToLinear, which fills a
 * new face curve by curve and then runs VN_faceOrdinatePoints on it, so that holes turn against
 * the contour in both results. VN_faceOrdinatePoints and VN_isFaceVisible share findWrongCurves:
 * one reverses the curves it reports, the other just notes that there were some.
 */
#include <stdlib.h>

#include "core/geometry/area_normal.h"
#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/point_numbers.h"
#include "core/system/alloc.h"

static constexpr float nearZero = 0.0001f;

// ---- Orientation of the curves

static std::vector<VN_Vector> pointsOf(VN_Face *face, int curve, bool withHandles)
{
    std::vector<VN_Vector> points;
    if (!face->isSpline) {
        const __VN_NurbsCrv &nurbs = face->nurbsCurves[curve];
        for (int i = 0; i < nurbs.dir.noPoints; ++i) {
            const VN_NurbsPoint &point = nurbs.points[i];
            // The points are stored multiplied by their weight: (2, 4, 0) with weight 2 lies at
            // (1, 2, 0).
            points.push_back({float(point.x / point.w), float(point.y / point.w), float(point.z / point.w)});
        }
        return points;
    }

    const VN_Spline *spline = vn_faceSpline(face, curve);
    for (int i = 0; i < spline->nbKey; ++i) {
        const VN_SplineKey &key = spline->keys[i];
        if (withHandles)
            points.insert(points.end(), {key.inHandle, key.position, key.outHandle});
        else
            points.push_back(key.position);
    }
    return points;
}

static VN_Vector unitNormal(VN_Face *face, int curve)
{
    // Handles are included for Bezier splines, since positions alone can miss the area: two keys
    // enclose none, but with their handles they give six points that can.
    const bool isBezier = face->isSpline && vn_faceSpline(face, curve)->type == VN_SPLINETYPE_BEZIER;
    const VN_Vector normal = vn_areaNormal(pointsOf(face, curve, isBezier));
    const float size = length(normal);
    // A curve without area keeps its zero normal. Its dot product with the contour's normal is
    // then 0, so it isn't reported as a wrong hole.
    return size > 0 ? normal * (1 / size) : normal;
}

// Calls wrong(curve) for the outer contour if its normal should point towards +Z and doesn't, then for each hole that
// turns like the contour.
template <class Wrong>
static void findWrongCurves(VN_Face *face, bool towardsZ, Wrong wrong)
{
    const int outer = face->isSpline ? -1 : 0;
    // With nbHoles at 0, this ends for a NURBS face, which has no contour then, but not for a
    // spline face.
    if (outer >= face->nbHoles)
        return;

    VN_Vector contour = unitNormal(face, outer);
    if (towardsZ && contour.z < 0) {
        wrong(outer);
        // The holes are compared with the direction that the contour should have, whether or not
        // wrong() reverses it. If the contour's normal is (0, 0, -1) and a hole's is (0, 0, 1),
        // both are reported: after the change of sign, the dot product is 1.
        contour = -contour;
    }
    for (int hole = outer + 1; hole < face->nbHoles; ++hole)
        if (dot(contour, unitNormal(face, hole)) > nearZero)
            wrong(hole);
}

void VN_faceOrdinatePoints(VN_Face *face, int towardsZ)
{
    findWrongCurves(face, towardsZ, [&](int curve) {
        if (face->isSpline)
            VN_splineInverse(vn_faceSpline(face, curve));
        else
            VN_nurbsCrvInverse(&face->nurbsCurves[curve]);
    });
}

int VN_isFaceVisible(VN_Face *face, int towardsZ)
{
    int visible = 1;
    if (face->isSpline)
        findWrongCurves(face, towardsZ, [&](int) { visible = 0; });
    return visible;
}

// ---- Conversion to straight edges

static bool copyStraightened(VN_Spline *from, VN_Spline *to, int steps, bool cleanup)
{
    VN_Spline *line = VN_splineConvertToLinear(from, VN_LINEAR_BY_STEPS, steps);
    if (!line)
        return false;

    // A spline that was linear from the start keeps all its keys, even those on straight lines.
    if (cleanup && from->type != VN_SPLINETYPE_LINEAR)
        VN_splineCleanup(line);
    VN_splineTransfer(line, to);
    VN_splineDispose(&line);
    return true;
}

static bool straightenSplines(VN_Face *from, VN_Face *to, int steps, bool cleanup)
{
    if (!copyStraightened(&from->contour, &to->contour, steps, cleanup))
        return false;
    if (from->nbHoles <= 0)
        return true;

    to->holes = static_cast<VN_Spline *>(VN_calloc(from->nbHoles, sizeof(VN_Spline)));
    if (!to->holes)
        return false;

    // Holes without keys are dropped, since they couldn't be cut out or joined to the contour.
    for (int i = 0; i < from->nbHoles; ++i) {
        // nbHoles is also the next free record, so a dropped hole's record is used again. Holes
        // with 4, 0 and 3 keys become holes 0 and 1, which means that hole numbers can differ from
        // those of the source.
        VN_Spline *hole = &to->holes[to->nbHoles];
        VN_splineInit(hole);
        if (copyStraightened(&from->holes[i], hole, steps, cleanup) && hole->nbKey > 0)
            ++to->nbHoles;
    }
    return true;
}

static bool straightenNurbs(VN_Face *from, VN_Face *to)
{
    // VN_faceAllocate makes a spline face. The kind has to change before VN_faceOrdinatePoints
    // chooses an array by it.
    to->isSpline = 0;
    to->nurbsCurves = static_cast<__VN_NurbsCrv *>(VN_calloc(from->nbHoles, sizeof(__VN_NurbsCrv)));
    if (!to->nurbsCurves)
        return false;

    for (int i = 0; i < from->nbHoles; ++i) {
        __VN_NurbsCrv *line = VN_nurbsCrvConvertToLinear(&from->nurbsCurves[i]);
        if (line && line->dir.noPoints > 0)
            VN_nurbsCrvInit(&to->nurbsCurves[to->nbHoles++], line);
        VN_nurbsCrvDispose(&line);
        // Checked within the loop, because otherwise the first hole would move to record 0 and be
        // taken for the contour.
        if (to->nbHoles == 0)
            return false; // without a contour there is no face
    }
    return true;
}

VN_Face *VN_faceConvertToLinear(VN_Face *face, int steps, int cleanup)
{
    VN_Face *straight = VN_faceAllocate();
    if (!straight)
        return nullptr;

    const vn_IgnoreIndexTables ignoreTables;
    // `steps` and `cleanup` apply to splines alone.
    const bool isDone = face->isSpline ? straightenSplines(face, straight, steps, cleanup)
                                       : face->nbHoles > 0 && straightenNurbs(face, straight);
    if (isDone)
        VN_faceOrdinatePoints(straight);
    else
        VN_faceDispose(&straight);
    return straight;
}

// ---- Conversion to a mesh

// Adds a loop to the polygon, after a separator if there are loops already.
static void addLoop(VN_Face *straight, int curve, VN_Mesh *mesh)
{
    VN_Polygon &polygon = mesh->polygons[0];
    // The skipped node is the separator. A contour of 4 points and a hole of 3 use nodes 0 to 3
    // and 5 to 7, so nbNodes ends at 8.
    if (polygon.nbNodes > 0)
        ++polygon.nbNodes;

    for (const VN_Vector &position : pointsOf(straight, curve, /*withHandles=*/false)) {
        mesh->vertices[mesh->nbVertices].position = position;
        polygon.nodes[polygon.nbNodes++].vertex = mesh->nbVertices++;
    }
}

VN_Mesh *VN_faceConvertToMesh(VN_Face *face, int cleanup)
{
    VN_Face *straight = VN_faceConvertToLinear(face, /*steps=*/-1, cleanup);
    if (!straight)
        return nullptr;

    const int points = VN_faceGetIndexes(straight, /*pairs=*/nullptr, VN_ONLY_COUNT_INDEXES);
    // One fewer than the number of loops; the contour of a spline face isn't counted in nbHoles.
    const int separators = straight->isSpline ? straight->nbHoles : straight->nbHoles - 1;

    VN_Mesh *mesh = VN_meshAllocate();
    if (mesh) {
        mesh->vertices = VN_vertexAllocate(points);
        mesh->polygons = VN_polygonAllocate(1);
        if (mesh->polygons)
            mesh->polygons[0].nodes = VN_polygonNodeAllocate(points + separators);
        // nbVertices stays 0 here, since addLoop uses it as the number of the next vertex.
        mesh->nbPolygons = mesh->polygons ? 1 : 0;
    }
    if (!mesh || !mesh->vertices || !mesh->polygons || !mesh->polygons[0].nodes) {
        VN_meshDispose(&mesh);
        VN_faceDispose(&straight);
        return nullptr;
    }

    for (int curve = straight->isSpline ? -1 : 0; curve < straight->nbHoles; ++curve)
        addLoop(straight, curve, mesh);
    VN_faceDispose(&straight);

    VN_meshUpdate(mesh);
    VN_meshInitVertexColors(mesh);
    return mesh;
}

int VN_faceNbTriangles(VN_Face *face)
{
    int vertices = 0;
    for (int curve = face->isSpline ? -1 : 0; curve < face->nbHoles; ++curve) {
        if (!face->isSpline) {
            vertices += face->nurbsCurves[curve].dir.noPoints * face->nurbsCurves[curve].noStep;
            continue;
        }
        const VN_Spline *spline = vn_faceSpline(face, curve);
        vertices += spline->type == VN_SPLINETYPE_LINEAR ? spline->nbKey : spline->nbKey * spline->step;
    }

    const int holes = face->isSpline ? face->nbHoles : face->nbHoles - 1;
    // A polygon with V corners and H holes splits into V + 2H - 2 triangles: a square with a
    // square hole gives 8 + 2 - 2 = 8.
    return vertices + 2 * holes - 2;
}
