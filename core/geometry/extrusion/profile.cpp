/*
 * Reduces the curves of a face to loops of straight edges and builds meshes from copies of such
 * loops. vn_profileOf appends loops to a profile; vn_meshOfSections takes that profile with
 * vertices stored copy after copy, and gets its mesh from vn_newMesh, which applies the polygon
 * limit. The limit depends on a counter per thread, so a vn_ScopedHigherPolygonLimit must be alive
 * on the thread that builds the mesh.
 */
#include "core/geometry/extrusion/profile.h"

#include <algorithm>

#include "core/geometry/nurbs/nurbs_span.h"
#include "core/system/alloc.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

// ---- Straight pieces

int vn_Profile::edges() const
{
    int count = 0;
    for (const Loop &loop : loops)
        count += loop.closed ? loop.count : loop.count - 1;
    return count;
}

// With only two points a loop is never closed, since it would have the same edge twice. In a closed contour holes are
// closed, too.
static void addLoop(vn_Profile *profile, const std::vector<VN_Vector> &points, bool closed)
{
    if (points.empty())
        return;
    const int count = int(points.size());
    // The loop is recorded before its points are appended, so that points.size() is still the
    // index of its first point. For the outer contour closed() is false here, as there are no
    // loops yet.
    profile->loops.push_back(
        {int(profile->points.size()), count, count > 2 && (closed || profile->closed())});
    profile->points.insert(profile->points.end(), points.begin(), points.end());
}

bool vn_profileOf(const VN_Face &face, int subdivision, vn_Profile *profile)
{
    // The lower bound matters because -1 would select each spline's own step.
    const int pieces = std::clamp(subdivision, 1, INT16_MAX);
    const vn_FacePtr line(VN_faceConvertToLinear(const_cast<VN_Face *>(&face), pieces, /*cleanup=*/1));
    if (!line)
        return false;

    std::vector<VN_Vector> points;
    for (int curve = line->isSpline ? -1 : 0; curve < line->nbHoles; ++curve) {
        points.clear();
        if (line->isSpline) {
            const VN_Spline *spline = vn_faceSpline(line.get(), curve);
            for (int i = 0; i < spline->nbKey; ++i)
                points.push_back(spline->keys[i].position);
            addLoop(profile, points, spline->closed);
        } else {
            const __VN_NurbsCrv &nurbs = line->nurbsCurves[curve];
            for (int i = 0; i < nurbs.dir.noPoints; ++i)
                points.push_back(toFloat(vn_cartesian(nurbs.points[i])));
            addLoop(profile, points, nurbs.dir.closed);
        }
        // Tested after each curve, so that a hole can't become loops[0] when the contour has no
        // points. Later empty holes are just skipped.
        if (profile->loops.empty())
            return false;
    }
    return true;
}

void vn_faceTurnLeft(VN_Face *face, const std::function<VN_Vector(const VN_Vector &position)> &directionAt,
                     const std::function<bool(const vn_Profile &profile)> &isClosed)
{
    constexpr int pieces = 5;
    vn_Profile profile;
    if (!vn_profileOf(*face, pieces, &profile) || !isClosed(profile))
        return;

    // Computes the signed volume that the contour sweeps over. If it is nearly 0, there is no solid, and the curves
    // stay as drawn.
    const std::vector<VN_Vector> &points = profile.points;
    // Splits the contour into a fan of triangles around point 0. For a unit square that turns left
    // in XY and moves by (0, 0, 1), both cross products are (0, 0, 1), so volume and most are 2;
    // turning right gives -2.
    double volume = 0, most = 0;
    for (int i = 2; i < profile.loops[0].count; ++i) {
        const VN_Vector &a = points[0], &b = points[size_t(i) - 1], &c = points[size_t(i)];
        const VN_Vector area = cross(b - a, c - a), step = directionAt((a + b + c) * (1.0f / 3));
        volume += dot(area, step);
        most += length(area) * length(step);
    }
    // Relative to `most`, the limit doesn't depend on the size of the face. Holes are reversed too
    // and keep turning against the contour.
    if (volume < -1e-5 * most)
        VN_faceInverse(face);
}

// ---- Polygons

static thread_local int nbRaisedLimits;

vn_ScopedHigherPolygonLimit::vn_ScopedHigherPolygonLimit()
{
    // A counter lets these objects nest: when an inner one ends, the outer one still holds the
    // limit.
    ++nbRaisedLimits;
}
vn_ScopedHigherPolygonLimit::~vn_ScopedHigherPolygonLimit()
{
    --nbRaisedLimits;
}

int64_t vn_mostPolygonsOfSolid()
{
    constexpr int32_t raisedLimit = 1 << 24;
    return nbRaisedLimits ? std::max(VN_nbPolMax, raisedLimit) : VN_nbPolMax;
}

vn_MeshPtr vn_newMesh(int64_t vertices, int64_t polygons, bool *tooMany)
{
    constexpr int64_t mostVertices = INT32_MAX / 4;
    *tooMany = polygons > vn_mostPolygonsOfSolid();
    // The counts are compared in 64 bits, before they are narrowed to int.
    if (*tooMany || vertices < 1 || vertices > mostVertices || polygons < 1)
        return nullptr;

    vn_MeshPtr mesh(VN_meshAllocate());
    if (!mesh)
        return nullptr;
    mesh->vertices = VN_vertexAllocate(int(vertices));
    mesh->polygons = VN_polygonAllocate(int(polygons));
    if (!mesh->vertices || !mesh->polygons)
        return nullptr;
    mesh->nbVertices = int(vertices);
    mesh->nbPolygons = int(polygons);
    return mesh;
}

VN_Mesh *vn_meshOfSections(const vn_Profile &profile, const std::vector<VN_Vector> &vertices, bool joinsEnds,
                           bool caps, bool mirrored, bool *tooMany)
{
    // The profile must have points, and `vertices` must hold whole copies of it.
    const int count = int(profile.points.size()), sections = int(vertices.size()) / count;
    const int strips = joinsEnds ? sections : sections - 1;
    caps = caps && !joinsEnds && profile.closed();
    vn_MeshPtr mesh =
        vn_newMesh(int64_t(vertices.size()), int64_t(strips) * profile.edges() + (caps ? 2 : 0), tooMany);
    if (!mesh)
        return nullptr;
    for (size_t i = 0; i < vertices.size(); ++i)
        mesh->vertices[i].position = vertices[i];

    VN_Polygon *polygon = mesh->polygons;
    for (int strip = 0; strip < strips; ++strip) {
        vn_throwIfStopped();
        // The remainder takes effect in the last strip of joined ends: with 3 sections of 4
        // points, strip 2 joins vertices from 8 on to those from 0 on.
        const int here = strip * count, next = (strip + 1) % sections * count;
        for (const vn_Profile::Loop &loop : profile.loops)
            vn_eachEdge(loop, [&](int from, int to) {
                if (mirrored)
                    std::swap(from, to);
                VN_polygonInitialize(polygon++, 4, here + from, here + to, next + to, next + from);
            });
    }
    if (caps) {
        const int top = (sections - 1) * count;
        // The caps share the vertices of the first and last sections and look in opposite
        // directions.
        vn_makeCap(polygon++, profile, !mirrored, [](int point) { return point; });
        vn_makeCap(polygon++, profile, mirrored, [=](int point) { return top + point; });
    }
    VN_meshUpdate(mesh.get());
    VN_meshInitVertexColors(mesh.get());
    return mesh.release();
}
