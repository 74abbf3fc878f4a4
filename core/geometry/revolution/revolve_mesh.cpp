/*
 * Revolves a profile into a polygon mesh. vn_revolveToMesh first finds the points on the axis,
 * because these decide how many vertices and polygons to allocate. placeRings then creates the
 * vertices and records their numbers in Rings, through which the polygons are built step by step.
 * The counting and the building must follow the same rules, since the polygons are written through
 * a pointer that just moves on.
 */
#include "core/geometry/revolution/revolve.h"
#include "core/system/long_work.h"

#include <algorithm>
#include <cmath>

namespace
{
// The vertex of each point of the profile, in each ring
struct Rings {
    // One ring after another, each with an entry for every point, poles included. With 4 points,
    // point 1 of ring 2 is entry 9.
    std::vector<int> vertices;
    int points;

    int operator()(int ring, int point) const { return vertices[size_t(ring) * points + point]; }
};
} // namespace

static Rings placeRings(const vn_Profile &profile, const std::vector<bool> &poles, int count, float step,
                        const vn_RevolutionAxis &axis, VN_Mesh *mesh)
{
    const int points = int(profile.points.size());
    Rings rings = {std::vector<int>(size_t(points) * count), points};
    int next = 0;
    for (int ring = 0; ring < count; ++ring) {
        float turn[4][4];
        axis.rotation(step * float(ring), turn);
        for (int i = 0; i < points; ++i) {
            int &vertex = rings.vertices[size_t(ring) * points + i];
            // Ring 0 has already given the pole its vertex, so later rings only refer to it and
            // next doesn't advance.
            if (ring > 0 && poles[i]) {
                vertex = rings(0, i);
                continue;
            }
            vertex = next++;
            VN_Vector &position = mesh->vertices[vertex].position;
            if (ring > 0)
                VN_vectorMultiplyMatrix(&profile.points[i], turn, &position, 1);
            else
                position = profile.points[i];
        }
    }
    return rings;
}

// Finds points where the contour touches the axis and leaves it again, as in an hourglass. The two cones that meet
// there need a vertex each, since the polygons around a vertex must form a single ring.
static std::vector<int> axisTouches(const vn_Profile &profile, const std::vector<bool> &poles)
{
    std::vector<int> waists;
    std::vector<bool> isReached(poles.size()), isLeft(poles.size());
    for (const vn_Profile::Loop &loop : profile.loops)
        vn_eachEdge(loop, [&](int from, int to) {
            // An edge that ends at the pole reaches it and one that starts there leaves it. Edges
            // along the axis count as neither.
            if (poles[from] != poles[to])
                (poles[to] ? isReached[to] : isLeft[from]) = true;
        });
    for (int i = 0; i < int(poles.size()); ++i)
        if (isReached[i] && isLeft[i])
            waists.push_back(i);
    return waists;
}

VN_Mesh *vn_revolveToMesh(const vn_Profile &profile, int steps, float angle, const vn_RevolutionAxis &axis,
                          bool caps, bool *tooMany)
{
    const bool isFull = vn_isFullTurn(angle);
    if (steps < (isFull ? 3 : 1))
        return nullptr;
    // Reduces anything beyond a full turn to exactly one, in the same direction: 7 becomes 6.2832.
    if (isFull)
        angle = std::copysign(float(2 * M_PI), angle);

    std::vector<bool> poles;
    for (const VN_Vector &point : profile.points)
        poles.push_back(axis.meets(point));
    const vn_Profile::Loop &outer = profile.loops[0];
    // poles is indexed by profile point, so this relies on the outer loop having the first
    // outer.count points.
    caps =
        caps && !isFull && outer.count > 2 && (outer.closed || (poles[0] && poles[size_t(outer.count) - 1]));

    int64_t strip = 0; // number of polygons in a step; an edge on the axis has none
    for (const vn_Profile::Loop &loop : profile.loops)
        vn_eachEdge(loop, [&](int from, int to) { strip += !poles[from] || !poles[to]; });
    if (strip == 0)
        return nullptr;
    // In a full turn the last step leads back to ring 0. Otherwise the end needs a ring of its
    // own: 8 steps have 9 rings.
    const int64_t count = isFull ? steps : int64_t(steps) + 1;
    const int64_t onAxis = std::count(poles.begin(), poles.end(), true);
    const std::vector<int> waists = isFull ? axisTouches(profile, poles) : std::vector<int>();
    // Poles count once and other points once per ring: 4 points, 2 of them on the axis, in 3 rings
    // make 2 * 3 + 2 = 8.
    const int64_t nbVertices = (int64_t(poles.size()) - onAxis) * count + onAxis;
    vn_MeshPtr mesh =
        vn_newMesh(nbVertices + int64_t(waists.size()), strip * steps + (caps ? 2 : 0), tooMany);
    if (!mesh)
        return nullptr;

    const Rings vertexOf = placeRings(profile, poles, int(count), angle / float(steps), axis, mesh.get());
    std::vector<int> tips(poles.size()); // by point: the vertex for edges that start at a pole
    for (size_t i = 0; i < poles.size(); ++i)
        tips[i] = vertexOf(0, int(i));
    for (size_t i = 0; i < waists.size(); ++i) {
        int &tip = tips[size_t(waists[i])];
        // The copies go behind the regular vertices. Edges arriving at the pole keep the original
        // vertex, while those leaving it use the copy through tips.
        mesh->vertices[nbVertices + int64_t(i)].position = mesh->vertices[tip].position;
        tip = int(nbVertices) + int(i);
    }
    VN_Polygon *polygon = mesh->polygons;
    for (int ring = 0; ring < steps; ++ring) {
        vn_throwIfStopped();
        // With 8 steps, ring 7 is followed by 0 in a full turn, where count is 8, but by 8 in a
        // partial one, where count is 9.
        const int next = int((ring + 1) % count);
        for (const vn_Profile::Loop &loop : profile.loops)
            vn_eachEdge(loop, [&](int from, int to) {
                // The same edges that strip left out; making polygons for them would run past the
                // end of the array.
                if (poles[from] && poles[to])
                    return;
                // The triangles are the quadrilateral below with two corners merged at the pole,
                // in the same order, so neighbouring polygons face the same way.
                if (poles[from])
                    VN_polygonInitialize(polygon++, /*nbNodes=*/3, vertexOf(ring, to), tips[size_t(from)],
                                         vertexOf(next, to));
                else if (poles[to])
                    VN_polygonInitialize(polygon++, /*nbNodes=*/3, vertexOf(ring, to), vertexOf(ring, from),
                                         vertexOf(next, from));
                else
                    VN_polygonInitialize(polygon++, /*nbNodes=*/4, vertexOf(ring, to), vertexOf(ring, from),
                                         vertexOf(next, from), vertexOf(next, to));
            });
    }
    if (caps) {
        // Caps exist only for a partial turn, so ring number steps is there and is the last one.
        // The two ends look in opposite directions, hence the reversed cap.
        vn_makeCap(polygon++, profile, VN_CAP_REVERSED, [&](int point) { return vertexOf(steps, point); });
        vn_makeCap(polygon++, profile, VN_CAP_LIKE_PROFILE, [&](int point) { return vertexOf(0, point); });
    }
    VN_meshUpdate(mesh.get());
    VN_meshInitVertexColors(mesh.get());
    return mesh.release();
}
