// Polygons known by their sides become a mesh.

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/geometry/boolean/made_polygons.h"
#include "core/geometry/boolean/outline_sides.h"
#include "core/geometry/flat_polygon.h"
#include "core/system/vector_operators.h"

// ---- Corners

static uint32_t mixColours(const uint32_t (&colours)[3], const double (&weights)[3])
{
    uint32_t mixed = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        // Starting at a half makes the cut to an integer round: 10 and 21 at equal weights give
        // 15.5 + 0.5 = 16. The clamp is needed because outside the triangle weights can be
        // negative or above 1.
        double part = 0.5;
        for (int k = 0; k < 3; ++k)
            part += weights[k] * (colours[k] >> shift & 0xff);
        mixed |= uint32_t(std::clamp(part, 0.0, 255.0)) << shift;
    }
    return mixed;
}

// What a corner of a source's polygon has, or would have at some place between the corners
class CornerValues
{
  public:
    // Keeps a reference, so the shape must outlive this object.
    explicit CornerValues(const vn_CutShape &whose) : shape(whose) {}

    VN_Node at(const vn_CutSide &side)
    {
        const vn_CutSource &source = shape.sources[size_t(side.source)];
        const VN_Polygon &polygon = source.mesh->polygons[side.polygon];
        VN_Node corner = {};
        const VN_Node *first = polygon.nodes, *end = first + polygon.nbNodes;
        // Compares by what the vertices have become, since side.from is such a number. A vertex of
        // -1 separates holes and has no place in standsFor.
        const VN_Node *own = std::find_if(first, end, [&](const VN_Node &node) {
            return node.vertex != -1 && vertexOf(source, node) == side.from;
        });
        if (own != end)
            corner = *own;
        else
            corner = between(source, side);
        corner.vertex = side.from;
        // The source's edge number means nothing in the new mesh; the former edge travels
        // separately, in made.edges.
        corner.edge = 0;
        turnNormal(source, corner.normal);
        return corner;
    }

    // Only the upper 3 x 3 part of the matrix is used, so a shift has no effect, and the length is
    // restored after scaling. The flip comes last and applies without a matrix as well. Corners
    // taken over and corners mixed both pass through here once.
    static void turnNormal(const vn_CutSource &source, VN_Vector &normal)
    {
        if (source.normalMatrix) {
            const float(*m)[4] = source.normalMatrix;
            const VN_Vector n = normal;
            const auto part = [&](int k) { return n.x * m[0][k] + n.y * m[1][k] + n.z * m[2][k]; };
            normal = {part(0), part(1), part(2)};
            VN_vectorNormalize(&normal);
        }
        if (source.inwards)
            normal = -normal;
    }

  private:
    int32_t vertexOf(const vn_CutSource &source, const VN_Node &node) const
    {
        return shape.standsFor[size_t(source.firstVertex + node.vertex)];
    }

    // From the triangle of the polygon that holds the place, or comes nearest to it
    VN_Node between(const vn_CutSource &source, const vn_CutSide &side)
    {
        const VN_Polygon &polygon = source.mesh->polygons[side.polygon];
        // The triangles of the last polygon are kept, as the sides of a face often come from the
        // same one in a row.
        if (cutSource != side.source || cutPolygon != side.polygon) {
            cutter.cut(source.mesh, polygon);
            cutSource = side.source;
            cutPolygon = side.polygon;
        }

        const VN_Dvector place = shape.places[size_t(side.from)];
        // If no triangle has any area, these values stand, and the corner gets what the polygon's
        // first corner has.
        double best = -INFINITY, weights[3] = {1, 0, 0};
        const VN_Node *corners[3] = {polygon.nodes, polygon.nodes, polygon.nodes};
        for (const VN_Itriangle &triangle : cutter.triangles) {
            const VN_Node *const nodes[3] = {&polygon.nodes[triangle.a], &polygon.nodes[triangle.b],
                                             &polygon.nodes[triangle.c]};
            VN_Dvector to[3];
            for (int k = 0; k < 3; ++k)
                to[k] = shape.places[size_t(vertexOf(source, *nodes[k]))] - place;
            const VN_Dvector normal = cross(to[1] - to[0], to[2] - to[0]);
            const double size = dot(normal, normal);
            if (size == 0)
                continue;
            double parts[3];
            // Each weight is the share of the area that lies opposite its corner, and together
            // they make 1. For corners (0, 0), (2, 0), (0, 2) and the place (1, 0) they are 0.5,
            // 0.5 and 0. Outside the triangle at least one is negative, so the triangle with the
            // greatest least weight holds the place or misses it by the smallest share.
            for (int k = 0; k < 3; ++k)
                parts[k] = dot(normal, cross(to[(k + 1) % 3], to[(k + 2) % 3])) / size;
            if (const double least = std::min({parts[0], parts[1], parts[2]}); least > best) {
                best = least;
                std::copy(parts, parts + 3, weights);
                std::copy(nodes, nodes + 3, corners);
            }
        }

        VN_Node mixed = {};
        for (int k = 0; k < 3; ++k) {
            mixed.normal += corners[k]->normal * float(weights[k]);
            mixed.u += corners[k]->u * float(weights[k]);
            mixed.v += corners[k]->v * float(weights[k]);
        }
        VN_vectorNormalize(&mixed.normal);
        mixed.color = mixColours({corners[0]->color, corners[1]->color, corners[2]->color}, weights);
        return mixed;
    }

    const vn_CutShape &shape;
    VN_PolygonCutter cutter;
    int32_t cutSource = -1, cutPolygon = -1;
};

// ---- The mesh

static void addWhole(const vn_CutShape &shape, const vn_CutFace &face, int materialLimit,
                     vn_MadePolygons &made)
{
    const vn_CutSource &source = shape.sources[size_t(face.source)];
    const VN_Polygon &polygon = source.mesh->polygons[face.polygon];
    VN_Node *nodes = made.add(face, source, polygon.nbNodes, materialLimit);
    const size_t firstEdge = made.edges.size();
    // One entry for each node, separators included, because markEdges walks nodes and entries in
    // step.
    made.edges.resize(firstEdge + size_t(polygon.nbNodes));
    vn_eachLoop(polygon, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            // Mirrors the corners within their own loop: in a loop from 0 to 3, corner 1 goes to
            // 2. For corners A, B, C, D turned to D, C, B, A, the corner C now leads to B along
            // the edge that was stored at B; A, the first, leads to D along the edge stored at D.
            const int to = source.turned ? first + last - i : i;
            nodes[to] = polygon.nodes[i];
            nodes[to].vertex = shape.standsFor[size_t(source.firstVertex + polygon.nodes[i].vertex)];
            nodes[to].edge = 0;
            CornerValues::turnNormal(source, nodes[to].normal);
            // Turned round, a corner leads to the one that came before.
            made.edges[firstEdge + size_t(to)] =
                polygon.nodes[source.turned ? (i > first ? i - 1 : last) : i].edge;
        }
        return true;
    });
}

static void addTraced(const vn_CutShape &shape, const vn_CutFace &face, CornerValues &values,
                      int materialLimit, vn_MadePolygons &made)
{
    const std::vector<vn_CutLoop> loops = vn_findLoops(face.sides, shape.places, shape.faceNormal(face));
    for (size_t i = 0; i < loops.size(); ++i) {
        // Each contour makes a polygon of its own, so a face that was cut apart gives several.
        // Holes are written along with their contour.
        if (loops[i].outer >= 0)
            continue;
        std::vector<const vn_CutLoop *> parts = {&loops[i]};
        size_t count = loops[i].sides.size();
        for (const vn_CutLoop &hole : loops)
            if (hole.outer == int(i)) {
                parts.push_back(&hole);
                // One more for the separator before the hole: a square with a triangular hole
                // needs 4 + 1 + 3 = 8 nodes.
                count += 1 + hole.sides.size();
            }

        VN_Node *node = made.add(face, shape.sources[size_t(face.source)], int(count), materialLimit);
        for (const vn_CutLoop *part : parts) {
            if (part != parts[0]) {
                *node++ = {-1, 0, {0, 0, 0}, 0, 0, 0x00B2B2B2};
                made.edges.push_back(0);
            }
            for (const int32_t number : part->sides) {
                const vn_CutSide &side = face.sides[size_t(number)];
                *node++ = values.at(side);
                made.edges.push_back(side.edge);
            }
        }
    }
}

// Former edges keep their marks. Where two bodies meet, the surface has an edge whatever the angle.
static void markEdges(VN_Mesh *mesh, const vn_CutShape &shape, const vn_MadePolygons &made)
{
    constexpr uint16_t discontinuity = 0x8, border = 0x20;
    // Runs on over all polygons, so the mesh must have its polygons and nodes in the same order as
    // made.
    size_t corner = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Mesh *source = shape.sources[size_t(made.sources[size_t(i)])].mesh;
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k, ++corner) {
            const int number = mesh->polygons[i].nodes[k].edge;
            if (!number)
                continue;
            VN_Edge &edge = vn_meshEdge(mesh, number);
            // The sign tells which of the edge's two polygons this one is; the other lies beside
            // it, or -1 if there is none.
            const int beside = number > 0 ? edge.polygon2 : edge.polygon1;
            const int former = made.edges[corner];
            if (beside != -1 && made.sources[size_t(beside)] != made.sources[size_t(i)])
                edge.flags = discontinuity;
            else if (former && source->edges)
                edge.flags = uint16_t((vn_meshEdge(source, former).flags & ~border) | (edge.flags & border));
        }
    }
}

VN_Mesh *vn_CutShape::makeMesh(int materialLimit)
{
    vn_MadePolygons made;
    CornerValues values(*this);
    std::vector<bool> isCut(places.size());
    for (vn_CutFace &face : faces) {
        bool changed = !face.whole, degenerate = false;
        // Joined vertices can make a whole polygon's side shrink to nothing. Such a polygon can no
        // longer be copied corner by corner and is opened and traced like a cut one.
        eachSide(face, [&](const vn_CutSide &side) { degenerate |= side.from == side.to; });
        if (degenerate) {
            openSides(face);
            vn_cancelSides(face.sides);
            changed = true;
        }
        if (changed) {
            for (const vn_CutSide &side : face.sides)
                isCut[size_t(side.from)] = true;
            addTraced(*this, face, values, materialLimit, made);
        } else if (sources[size_t(face.source)].mesh->polygons[face.polygon].nbNodes > 2) {
            addWhole(*this, face, materialLimit, made);
        }
    }
    if (made.polygons.empty())
        return nullptr;
    // Where vertices were joined, surfaces that were apart may now meet, so these places have to
    // be looked at for touching bodies too, even if no cut face names them.
    for (size_t i = 0; i < standsFor.size(); ++i)
        if (standsFor[i] != int32_t(i))
            isCut[size_t(standsFor[i])] = true;
    // This can add vertices to the shape, so it must come before the table below is sized by
    // places.
    vn_partBodies(made, *this, std::move(isCut));

    // Vertices are numbered in order of first use, and those that no polygon names are left out:
    // corners at 7, 2, 7 become 0, 1, 0.
    std::vector<int32_t> number(places.size(), -1);
    std::vector<int32_t> used;
    for (const VN_Polygon &polygon : made.polygons)
        for (int i = 0; i < polygon.nbNodes; ++i)
            if (int32_t &vertex = polygon.nodes[i].vertex; vertex != -1) {
                if (number[size_t(vertex)] < 0) {
                    number[size_t(vertex)] = int32_t(used.size());
                    used.push_back(vertex);
                }
                vertex = number[size_t(vertex)];
            }

    VN_Mesh *mesh = VN_meshAllocate();
    if (!mesh)
        throw std::bad_alloc();
    mesh->vertices = VN_vertexAllocate(int(used.size()));
    mesh->polygons = VN_polygonAllocate(int(made.polygons.size()));
    if (!mesh->vertices || !mesh->polygons) {
        // The nodes still belong to made at this point, and its destructor frees them.
        VN_meshDispose(&mesh);
        throw std::bad_alloc();
    }
    mesh->nbVertices = int(used.size());
    for (size_t i = 0; i < used.size(); ++i)
        mesh->vertices[i].position = toFloat(places[size_t(used[i])]);
    mesh->nbPolygons = int(made.polygons.size());
    // Hands the nodes over to the mesh. The null left behind keeps the destructor of made from
    // freeing them, and the list keeps its length.
    for (size_t i = 0; i < made.polygons.size(); ++i)
        mesh->polygons[i] = std::exchange(made.polygons[i], {});

    const VN_Mesh *first = sources[0].mesh;
    mesh->creaseAngle = first->creaseAngle;
    mesh->creaseCos = first->creaseCos;
    mesh->flags = first->flags & 0xff; // its own normals wait for nobody
    // The corners came with edge 0. markEdges needs the numbers of the new edges and so has to
    // follow this call.
    VN_meshUpdateNodes(mesh, 0);
    markEdges(mesh, *this, made);
    return mesh;
}
