/*
 * Feeds settings and point data into one running 64-bit hash, word by word. Each word is mixed
 * with the sum so far, so the order of the calls counts; only the digests of edges are combined
 * without regard to order. Mostly single fields are added, which keeps pointers and unrelated
 * members out of the value.
 */
#include "core/geometry/digest.h"

#include <algorithm>

#include "core/geometry/face.h"
#include "core/geometry/mesh.h"
#include "core/geometry/nurbs.h"
#include "core/geometry/patch.h"
#include "core/geometry/spline.h"
#include "core/geometry/trim/composite.h"

void vn_Digest::add(const void *bytes, size_t count)
{
    const auto *from = static_cast<const uint8_t *>(bytes);
    // Copying with memcpy works for any alignment. The word starts at 0, so that a short rest
    // leaves no random bytes: 12 bytes give one full word and one with 4 bytes of data.
    const auto addNext = [&](size_t size) {
        uint64_t word = 0;
        memcpy(&word, from, size);
        addWord(word);
        from += size;
    };
    for (; count >= sizeof(uint64_t); count -= sizeof(uint64_t))
        addNext(sizeof(uint64_t));
    if (count > 0)
        addNext(count);
}

void vn_Digest::addSpline(const VN_Spline &spline)
{
    add(int32_t(spline.type));
    add(int32_t(spline.closed));
    add(spline.tension);
    add(spline.step);
    add(spline.nbKey);
    // The length is an offset from the start of the key, so it fits only while inHandle is its
    // first member.
    for (int i = 0; i < spline.nbKey; ++i)
        add(&spline.keys[i].inHandle, offsetof(VN_SplineKey, flags)); // up to `segment`, before `flags`
}

void vn_Digest::addDirection(const VN_NurbsDir &dir)
{
    for (const int setting : {dir.order, int(dir.closed), dir.noPoints})
        add(setting);
    if (dir.knots)
        add(dir.knots, size_t(dir.noKnots) * sizeof(double));
}

void vn_Digest::addNurbs(const __VN_NurbsCrv &curve)
{
    for (const int setting : {curve.uniformity, curve.rational, curve.noStep})
        add(setting);
    addDirection(curve.dir);
    // Reads four doubles in a row, starting at x.
    for (int i = 0; i < curve.dir.noPoints; ++i)
        add(&curve.points[i].x, 4 * sizeof(double));
}

void vn_Digest::addSurface(const VN_NurbsSrf &srf)
{
    for (const int setting : {srf.uniformity, srf.rational, srf.uNoStep, srf.vNoStep})
        add(setting);
    addDirection(srf.uDir);
    addDirection(srf.vDir);
    for (int i = 0; i < srf.noPoints; ++i)
        add(&srf.points[i].x, 4 * sizeof(double));
}

void vn_Digest::addTrimmed(const VN_NurbsSrf &srf)
{
    addSurface(srf);
    for (const int setting : {srf.uStartCap, srf.uEndCap, srf.vStartCap, srf.vEndCap, srf.approxMethod,
                              srf.approxMinSubdiv, srf.approxMaxSubdiv, srf.approxUseSubdiv})
        add(setting);
    for (const float setting :
         {srf.approxSpatialLength, srf.approxCurvatureDistance, srf.approxCurvatureAngle})
        add(setting);
    for (int i = 0; i < srf.noTrims; ++i) {
        // Added before the curves of its trim, so a changed boundary shows even if all curves stay
        // the same.
        add(int(srf.trims[i]->boundary));
        for (int k = 0; k < srf.trims[i]->count; ++k)
            addNurbs(*srf.trims[i]->curves[k]);
    }
}

void vn_Digest::addPatch(const VN_Patch &patch)
{
    // The casts give the list a single type, which a loop over braces needs.
    for (const int setting :
         {int(patch.uType), int(patch.vType), patch.uNbPoints, patch.vNbPoints, int(patch.uClosed),
          int(patch.vClosed), patch.uStep, patch.vStep, int(patch.capUStart), int(patch.capUEnd),
          int(patch.capVStart), int(patch.capVEnd), int(patch.approxMin), int(patch.approxMax),
          int(patch.approxMinMax), int(patch.approxMethod)})
        add(setting);
    for (const float setting :
         {patch.uTension, patch.vTension, patch.approxLength, patch.approxDistance, patch.approxAngle})
        add(setting);
    add(patch.uBasis, sizeof patch.uBasis);
    add(patch.vBasisT, sizeof patch.vBasisT);
    add(patch.points, size_t(patch.uNbPoints) * size_t(patch.vNbPoints) * sizeof(VN_Hvector));
}

void vn_Digest::addFace(const VN_Face &face)
{
    add(int(face.isSpline));
    add(face.nbHoles);
    addSpline(face.contour);
    for (int i = 0; i < face.nbHoles; ++i)
        if (face.isSpline)
            addSpline(face.holes[i]);
        else
            addNurbs(face.nurbsCurves[i]);
}

uint64_t vn_edgesDigest(const VN_Mesh &mesh, int first, int last)
{
    // Each edge gets a digest of its own, and the sum of these doesn't depend on the order of the
    // edges. Edges without user flags add nothing, so a mesh without an edge array gives 0, like
    // one where no edge is set.
    uint64_t sum = 0;
    for (int i = first; mesh.edges && i < last; ++i)
        if (const VN_Edge &edge = vn_meshEdge(&mesh, i + 1); edge.flags & VN_EDGE_SET_BY_USER) {
            // The direction of an edge doesn't count: 7 to 3 and 3 to 7 both give 3 in the upper
            // half and 7 in the lower.
            const auto [low, high] = std::minmax(edge.vertex1, edge.vertex2);
            vn_Digest one;
            one.add(uint64_t(uint32_t(low)) << 32 | uint32_t(high));
            one.add(edge.flags & VN_EDGE_SET_BY_USER);
            sum += one.value();
        }
    return sum;
}

void vn_Digest::addMesh(const VN_Mesh &mesh)
{
    // Other flags are masked out, so a change in them doesn't alter the digest.
    constexpr int shading = VN_MESH_FACETED | VN_MESH_KEEPS_NORMALS | VN_MESH_CREASED;
    for (const int setting : {mesh.nbVertices, mesh.nbPolygons, mesh.flags & shading})
        add(setting);
    add(mesh.creaseAngle);
    for (int i = 0; i < mesh.nbVertices; ++i)
        add(&mesh.vertices[i].position, sizeof(VN_Vector));
    for (int i = 0; i < mesh.nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh.polygons[i];
        // The unsigned casts keep a negative material out of the upper half: -1 becomes 0xffff,
        // where sign extension would overwrite the count.
        add(uint64_t(uint32_t(polygon.nbNodes)) << 32 | uint16_t(polygon.material));
        for (int k = 0; k < polygon.nbNodes; ++k) {
            const VN_Node &node = polygon.nodes[k];
            add(uint64_t(uint32_t(node.vertex)) << 32 | node.color);
            add(&node.u, 2 * sizeof(float));
        }
    }

    add(vn_edgesDigest(mesh, /*first=*/0, mesh.nbEdges));
}

bool vn_isSameMesh(const VN_Mesh &a, const VN_Mesh &b)
{
    vn_Digest one, other;
    one.addMesh(a);
    other.addMesh(b);
    // Digests work on bits, so 0 and -0 in a coordinate count as different.
    return one.value() == other.value();
}
