// Makes a new mesh whose vertices are cut off. Each corner at such a vertex gets a vertex of its own. Quadrilaterals
// join these along the former edges, and a polygon closes the gap at each former vertex.

#include <algorithm>
#include <cmath>
#include <stdlib.h>
#include <vector>

#include "core/geometry/mesh/mesh_edit.h"
#include "core/geometry/point_numbers.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

namespace
{
// Maps the plane of a polygon to the XY plane and back
struct Plane {
    float toPlane[4][4], fromPlane[4][4];
    explicit Plane(const VN_Vector &normal)
    {
        VN_matrixZAlign(&normal, toPlane);
        VN_matrixInverse(toPlane, fromPlane);
    }
    VN_Vector project(VN_Vector p) const
    {
        VN_vectorMultiplyMatrix(&p, toPlane, &p, 1);
        return p;
    }
};

// Computes the texture coordinates at a place within a polygon by mean value coordinates. They work for any polygon,
// also with holes, and reproduce linear mappings exactly.
class TextureMapping
{
  public:
    TextureMapping(const VN_Mesh *mesh, const VN_Polygon &polygon, const Plane &plane);
    void apply(const VN_Vector &position, VN_Node &corner) const; // sets the corner's texture coordinates

  private:
    const VN_Polygon &polygon;
    const Plane &plane;
    std::vector<VN_Vector> flat; // the corners in the plane; empty if all have the same texture coordinates
};

class Bevel
{
  public:
    Bevel(VN_Mesh *mesh, float size, bool taggedOnly, bool byDistance);
    ~Bevel();
    Bevel(const Bevel &) = delete;
    VN_Mesh *make(); // null: there would be too many polygons

  private:
    // The new corners at both ends of an edge, for the polygons on both sides
    struct Ends {
        const VN_Node *start1 = nullptr, *start2 = nullptr, *end1 = nullptr, *end2 = nullptr;
        bool isWhole() const { return start1 && start2 && end1 && end2; }
        bool isStartCut() const { return start1->vertex != start2->vertex; }
        bool isEndCut() const { return end1->vertex != end2->vertex; }
    };

    // The new corners at the start and the end of an edge, for the polygon that runs along it in this direction
    const VN_Node *&leaving(int edge)
    {
        return edge > 0 ? ends[size_t(edge)].start1 : ends[size_t(-edge)].end2;
    }
    const VN_Node *&reaching(int edge)
    {
        return edge > 0 ? ends[size_t(edge)].end1 : ends[size_t(-edge)].start2;
    }

    VN_Vector cutCorner(int number, const Plane &plane, int before, int corner, int next) const;
    void shrinkPolygon(int number, VN_Polygon &to);
    void addPolygon(const std::vector<const VN_Node *> &joined);

    VN_Mesh *mesh;
    const float width;
    const bool isDistance;
    std::vector<int32_t> kept; // by vertex: its new number, -1 if it is cut off
    std::vector<Ends> ends;
    std::vector<VN_Vertex> vertices;
    std::vector<VN_Polygon> polygons; // this object owns their corners until the mesh is made
};
} // namespace

Bevel::Bevel(VN_Mesh *mesh, float size, bool taggedOnly, bool byDistance)
    : mesh(mesh), width(size), isDistance(byDistance), kept(size_t(mesh->nbVertices), -1),
      ends(size_t(mesh->nbEdges) + 1)
{
    for (size_t i = 0; i < kept.size(); ++i) {
        const VN_Vertex &vertex = mesh->vertices[i];
        const uint16_t tag = vertex.flags & VN_VERTEX_TAGGED;
        if (taggedOnly && !tag) {
            kept[i] = int32_t(vertices.size());
            vertices.push_back({vertex.position, nullptr, 0, tag});
        }
        if (VN_gblIndex)
            VN_gblIndex[i] = kept[i];
    }
}

Bevel::~Bevel()
{
    for (const VN_Polygon &polygon : polygons)
        free(polygon.nodes);
}

TextureMapping::TextureMapping(const VN_Mesh *mesh, const VN_Polygon &polygon, const Plane &in)
    : polygon(polygon), plane(in)
{
    const bool isSpread =
        std::any_of(polygon.nodes, polygon.nodes + polygon.nbNodes, [&](const VN_Node &corner) {
            return corner.vertex != -1 && (corner.u != polygon.nodes[0].u || corner.v != polygon.nodes[0].v);
        });
    for (int i = 0; isSpread && i < polygon.nbNodes; ++i)
        flat.push_back(polygon.nodes[i].vertex != -1
                           ? plane.project(mesh->vertices[polygon.nodes[i].vertex].position)
                           : VN_Vector{});
}

void TextureMapping::apply(const VN_Vector &position, VN_Node &corner) const
{
    const VN_Vector place = plane.project(position);
    double sum = 0, u = 0, v = 0;
    const auto add = [&](int i, double weight) {
        sum += weight;
        u += weight * polygon.nodes[i].u;
        v += weight * polygon.nodes[i].v;
    };
    const auto addSide = [&](int i, int next) {
        const VN_Dvector a = toDouble(flat[size_t(i)] - place), b = toDouble(flat[size_t(next)] - place);
        const double toA = std::hypot(a.x, a.y), toB = std::hypot(b.x, b.y),
                     ahead = toA * toB + a.x * b.x + a.y * b.y;
        if (ahead <= 1e-10 * toA * toB) { // the place lies on this side or at one of its ends
            sum = u = v = 0;
            add(i, toA + toB > 0 ? toB : 1);
            add(next, toA);
            return false;
        }
        const double bend = (a.x * b.y - a.y * b.x) / ahead; // the tangent of half the angle
        add(i, bend / toA);
        add(next, bend / toB);
        return true;
    };
    if (!flat.empty())
        vn_eachLoop(polygon, [&](int first, int last) {
            for (int i = first; i <= last; ++i)
                if (!addSide(i, i < last ? i + 1 : first))
                    return false;
            return true;
        });
    if (sum != 0) {
        corner.u = float(u / sum);
        corner.v = float(v / sum);
    }
}

// Returns the point in the corner that is `width` away from both of its edges, at the height of the corner
static VN_Vector offsetCorner(const Plane &plane, const VN_Vector &before, const VN_Vector &corner,
                              const VN_Vector &next, float width)
{
    const VN_Vector p = plane.project(corner), a = plane.project(before) - p, b = plane.project(next) - p;
    const auto unit = [](const VN_Vector &v) {
        const float size = std::hypot(v.x, v.y);
        return size > 0.0001f ? v * (1 / size) : v;
    };
    const VN_Vector d1 = unit(a), d2 = unit(b);
    const VN_Vector q1 = {p.x + width * d1.y, p.y - width * d1.x, 0};
    const VN_Vector q2 = {p.x - width * d2.y, p.y + width * d2.x, 0};

    VN_Vector result = q2;
    if (const float bend = a.x * b.y - a.y * b.x; std::fabs(d1.x * d2.y - d1.y * d2.x) > 0.0001f)
        result += b * ((a.y * (q2.x - q1.x) - a.x * (q2.y - q1.y)) / bend);
    result.z = p.z;
    VN_vectorMultiplyMatrix(&result, plane.fromPlane, &result, 1);
    return result;
}

// `before`, `corner` and `next` are corners of the polygon
VN_Vector Bevel::cutCorner(int number, const Plane &plane, int before, int corner, int next) const
{
    const VN_Polygon &polygon = mesh->polygons[number];
    const auto positionOf = [&](int i) -> const VN_Vector & {
        return mesh->vertices[polygon.nodes[i].vertex].position;
    };
    if (isDistance)
        return offsetCorner(plane, positionOf(before), positionOf(corner), positionOf(next), width);

    // The corner moves towards the middle of the polygon, but a corner on the border of the mesh stays on the border
    const auto isBorder = [&](int i) {
        return vn_meshEdge(mesh, polygon.nodes[i].edge).flags & VN_EDGE_BORDER;
    };
    const bool comesIn = isBorder(before), goesOut = isBorder(corner);
    if (comesIn && goesOut)
        return positionOf(corner);
    if (comesIn || goesOut)
        return positionOf(corner) +
               (0.5f - 0.5f * width) * (positionOf(comesIn ? before : next) - positionOf(corner));
    VN_Vector middle;
    VN_meshPolygonCentroid(mesh, number, &middle);
    return middle + width * (positionOf(corner) - middle);
}

void Bevel::shrinkPolygon(int number, VN_Polygon &to)
{
    const VN_Polygon &polygon = mesh->polygons[number];
    to = {
        {0, 0, 0}, VN_polygonNodeAllocate(polygon.nbNodes), polygon.nbNodes, polygon.material, polygon.flags};
    if (!to.nodes)
        to.nbNodes = 0;
    const Plane plane(polygon.normal);
    const TextureMapping texture(mesh, polygon, plane);
    vn_eachLoop(to.nodes ? polygon : to, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
            const VN_Node &corner = polygon.nodes[i];
            const int before = i > first ? i - 1 : last;
            if (!corner.edge || !polygon.nodes[before].edge)
                continue; // the corner isn't linked
            VN_Node &made = to.nodes[i];
            made.vertex = kept[size_t(corner.vertex)];
            made.u = corner.u;
            made.v = corner.v;
            made.color = corner.color;
            if (made.vertex < 0) {
                const VN_Vector position = cutCorner(number, plane, before, i, i < last ? i + 1 : first);
                made.vertex = int32_t(vertices.size());
                texture.apply(position, made);
                vertices.push_back(
                    {position, nullptr, 0, uint16_t(mesh->vertices[corner.vertex].flags & VN_VERTEX_TAGGED)});
            }
            leaving(corner.edge) = reaching(polygon.nodes[before].edge) = &made;
        }
        return true;
    });
}

// Adds a polygon that takes over texture coordinates and colours from the corners that it joins
void Bevel::addPolygon(const std::vector<const VN_Node *> &joined)
{
    if (joined.size() < 3)
        return;
    VN_Polygon polygon = {};
    polygon.nodes = VN_polygonNodeAllocate(int(joined.size()));
    polygon.nbNodes = polygon.nodes ? int(joined.size()) : 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        polygon.nodes[i] = {joined[size_t(i)]->vertex, 0, {}, joined[size_t(i)]->u, joined[size_t(i)]->v,
                            joined[size_t(i)]->color};
    polygons.push_back(polygon);
}

VN_Mesh *Bevel::make()
{
    polygons.resize(size_t(mesh->nbPolygons));
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        vn_throwIfStopped();
        shrinkPolygon(i, polygons[size_t(i)]);
    }

    for (const Ends &edge : ends) {
        vn_throwIfStopped();
        if (!edge.isWhole())
            continue;
        std::vector<const VN_Node *> strip = {edge.start2, edge.end2};
        if (edge.isEndCut())
            strip.push_back(edge.end1);
        if (edge.isStartCut())
            strip.push_back(edge.start1);
        addPolygon(strip);
    }
    for (int i = 0; i < mesh->nbVertices; ++i) {
        vn_throwIfStopped();
        const VN_Vertex &vertex = mesh->vertices[i];
        std::vector<const VN_Node *> gap;
        for (int k = 0; kept[size_t(i)] < 0 && k < vertex.nbNeighbors; ++k)
            if (vertex.neighbors[k].polygon != -1 && vertex.neighbors[k].edge)
                if (const VN_Node *corner = leaving(vertex.neighbors[k].edge))
                    gap.push_back(corner);
        addPolygon(gap);
    }

    VN_Mesh *made = int64_t(polygons.size()) <= VN_nbPolMax ? VN_meshAllocate() : nullptr;
    if (!made || vn_meshAppendVertices(made, int(vertices.size())) < 0 ||
        vn_meshAppendPolygons(made, int(polygons.size())) < 0) {
        VN_meshDispose(&made);
        return nullptr;
    }
    std::copy(vertices.begin(), vertices.end(), made->vertices);
    std::copy(polygons.begin(), polygons.end(), made->polygons);
    polygons.clear();
    made->flags = mesh->flags;
    made->creaseAngle = mesh->creaseAngle;
    made->creaseCos = mesh->creaseCos;
    VN_meshUpdate(made);
    return made;
}

VN_Mesh *VN_bevelMesh(VN_Mesh *mesh, const float[4][4], float width, int taggedOnly, int offset)
{
    return Bevel(mesh, width, taggedOnly != 0, offset != 0).make();
}

double vn_bevelLimit(const VN_Mesh *mesh, bool taggedOnly)
{
    double most = HUGE_VAL;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        const auto positionOf = [&](int k) {
            return toDouble(mesh->vertices[polygon.nodes[k].vertex].position);
        };
        vn_eachLoop(polygon, [&](int first, int last) {
            // For a bevel with width 1: by how much the corner shortens both of its sides. This is the cotangent of
            // half its angle
            const auto shorteningAt = [&](int k) {
                if (taggedOnly && !(mesh->vertices[polygon.nodes[k].vertex].flags & VN_VERTEX_TAGGED))
                    return 0.0;
                const VN_Dvector a = positionOf(k > first ? k - 1 : last) - positionOf(k),
                                 b = positionOf(k < last ? k + 1 : first) - positionOf(k);
                const double sides = length(a) * length(b),
                             across = dot(cross(b, a), toDouble(polygon.normal));
                return sides > 0 ? across / std::max(sides - dot(a, b), 1e-12 * sides) : 0;
            };
            for (int k = first; k <= last; ++k) {
                const int next = k < last ? k + 1 : first;
                if (const double shortening = shorteningAt(k) + shorteningAt(next); shortening > 0)
                    most = std::min(most, length(positionOf(next) - positionOf(k)) / shortening);
            }
            return true;
        });
    }
    return most;
}
