// Polygons known by their sides become a mesh.

#include <algorithm>
#include <cmath>
#include <numeric>
#include <stdlib.h>
#include <utility>

#include "core/geometry/boolean/outline_sides.h"
#include "core/geometry/flat_polygon.h"
#include "core/system/vector_operators.h"

// ---- Corners

static uint32_t mixColours(const uint32_t (&colours)[3], const double (&weights)[3])
{
    uint32_t mixed = 0;
    for (int shift = 0; shift < 32; shift += 8) {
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
    explicit CornerValues(const vn_CutShape &whose) : shape(whose) {}

    VN_Node at(const vn_CutSide &side)
    {
        const vn_CutSource &source = shape.sources[size_t(side.source)];
        const VN_Polygon &polygon = source.mesh->polygons[side.polygon];
        VN_Node corner = {};
        const VN_Node *first = polygon.nodes, *end = first + polygon.nbNodes;
        const VN_Node *own = std::find_if(first, end, [&](const VN_Node &node) {
            return node.vertex != -1 && vertexOf(source, node) == side.from;
        });
        if (own != end)
            corner = *own;
        else
            corner = between(source, side);
        corner.vertex = side.from;
        corner.edge = 0;
        turnNormal(source, corner.normal);
        return corner;
    }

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
        if (cutSource != side.source || cutPolygon != side.polygon) {
            cutter.cut(source.mesh, polygon);
            cutSource = side.source;
            cutPolygon = side.polygon;
        }

        const VN_Dvector place = shape.places[size_t(side.from)];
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

// ---- Polygons

// Before they have their place in the mesh
struct MadePolygons {
    std::vector<VN_Polygon> polygons;
    std::vector<int32_t> sources;
    std::vector<int32_t> edges; // the source's, of each corner

    ~MadePolygons()
    {
        for (VN_Polygon &polygon : polygons)
            free(polygon.nodes);
    }

    VN_Node *add(const vn_CutFace &face, const vn_CutSource &source, int nbNodes, int materialLimit)
    {
        const VN_Polygon &from = source.mesh->polygons[face.polygon];
        VN_Polygon made = {};
        made.nodes = VN_polygonNodeAllocate(nbNodes);
        if (!made.nodes)
            throw std::bad_alloc();
        made.nbNodes = nbNodes;
        const int material = from.material + source.materialOffset;
        made.material = int16_t(material > materialLimit ? 0 : material);
        made.flags = from.flags & 0x3;
        polygons.push_back(made);
        sources.push_back(face.source);
        return made.nodes;
    }
};

// ---- Bodies that touch

// An edge joins two polygons, and the polygons at a vertex go round it once. So where bodies touch in a vertex or along an
// edge, each gets its own vertices. Where the surface is in one piece all around both ends of the edge, one pair of
// polygons gets a vertex in the middle.
class EdgeParter
{
  public:
    EdgeParter(MadePolygons &which, vn_CutShape &whose) : made(which), polygons(which.polygons), shape(whose)
    {
    }

    // At the vertices where bodies may touch
    void part(std::vector<bool> where)
    {
        isShared = std::move(where);

        // Corners at these vertices are numbered in their edge fields, which nobody needs yet.
        for (VN_Polygon &polygon : polygons)
            for (int i = 0; i < polygon.nbNodes; ++i)
                if (VN_Node &node = polygon.nodes[i]; node.vertex != -1 && isShared[size_t(node.vertex)]) {
                    node.edge = int32_t(group.size());
                    group.push_back(node.edge);
                    corners.push_back(&node);
                }
        gather([&](int32_t a, int32_t b) { return isShared[size_t(a)] || isShared[size_t(b)]; });
        eachEdge([&](size_t first, size_t last) {
            eachPair(first, last, [&](const Side &a, const Side &b) {
                join(a.from, b.to);
                join(a.to, b.from);
            });
        });
        giveVertices();

        gather([&](int32_t a, int32_t b) { return isShared[size_t(a)] && isShared[size_t(b)]; });
        std::vector<Insertion> middles;
        eachEdge([&](size_t first, size_t last) {
            int pairs = 0;
            if (last - first > 2)
                eachPair(first, last, [&](const Side &a, const Side &b) {
                    if (pairs++ == 0)
                        return;
                    const int32_t middle =
                        shape.addVertex((shape.places[size_t(a.low)] + shape.places[size_t(a.high)]) * 0.5);
                    for (const Side *side : {&a, &b})
                        middles.push_back(
                            {side->polygon, int32_t(side->from - polygons[size_t(side->polygon)].nodes),
                             int32_t(side->to - polygons[size_t(side->polygon)].nodes), middle});
                });
        });
        insert(std::move(middles));
    }

  private:
    struct Side {
        int32_t low, high;
        bool forward; // from low to high
        int32_t polygon;
        VN_Node *from, *to;
        double angle = 0;
        bool done = false; // has its partner
    };
    struct Insertion {
        int32_t polygon, from, to; // corners
        int32_t vertex;
    };

    template <class Wanted>
    void gather(Wanted wanted)
    {
        sides.clear();
        for (size_t i = 0; i < polygons.size(); ++i)
            vn_eachLoop(polygons[i], [&](int first, int last) {
                for (int k = first; k <= last; ++k) {
                    VN_Node *from = &polygons[i].nodes[k], *to = &polygons[i].nodes[k < last ? k + 1 : first];
                    if (wanted(from->vertex, to->vertex))
                        sides.push_back({std::min(from->vertex, to->vertex),
                                         std::max(from->vertex, to->vertex), from->vertex < to->vertex,
                                         int32_t(i), from, to});
                }
                return true;
            });
        std::stable_sort(sides.begin(), sides.end(), [](const Side &a, const Side &b) {
            return std::make_pair(a.low, a.high) < std::make_pair(b.low, b.high);
        });
    }

    template <class Visit>
    void eachEdge(Visit visit)
    {
        for (size_t first = 0, last; first < sides.size(); first = last) {
            for (last = first; last < sides.size() && sides[last].low == sides[first].low &&
                               sides[last].high == sides[first].high;)
                ++last;
            visit(first, last);
        }
    }

    int32_t leader(int32_t corner)
    {
        while (group[size_t(corner)] != corner)
            corner = group[size_t(corner)] = group[size_t(group[size_t(corner)])];
        return corner;
    }
    void join(const VN_Node *a, const VN_Node *b)
    {
        if (!isShared[size_t(a->vertex)])
            return;
        const int32_t one = leader(a->edge), two = leader(b->edge);
        group[size_t(std::max(one, two))] = std::min(one, two);
    }

    // Around the edge, a polygon that runs it forward follows the one that closes the same body.
    template <class Use>
    void eachPair(size_t first, size_t last, Use use)
    {
        if (last - first == 2) {
            if (sides[first].forward != sides[first + 1].forward)
                use(sides[first], sides[first + 1]);
            return;
        }

        const VN_Dvector along =
            shape.places[size_t(sides[first].high)] - shape.places[size_t(sides[first].low)];
        VN_Dvector start = {0, 0, 0};
        for (size_t i = first; i < last; ++i) {
            const VN_Dvector into = cross(normalOf(sides[i].polygon), sides[i].forward ? along : -along);
            if (i == first)
                start = into;
            sides[i].angle = std::atan2(dot(along, cross(start, into)) / std::max(length(along), 1e-300),
                                        dot(start, into));
        }
        std::sort(sides.begin() + first, sides.begin() + last,
                  [](const Side &a, const Side &b) { return a.angle < b.angle; });

        std::vector<Side *> open; // once round for those that close what was opened at the end
        for (int round = 0; round < 2; ++round)
            for (size_t i = first; i < last; ++i) {
                Side &side = sides[i];
                if (!side.forward && round == 0) {
                    open.push_back(&side);
                } else if (side.forward && !side.done && !open.empty()) {
                    use(side, *open.back());
                    open.pop_back();
                    side.done = true;
                }
            }
    }

    VN_Dvector normalOf(int32_t polygon) const
    {
        VN_Dvector sum = {0, 0, 0};
        vn_eachLoop(polygons[size_t(polygon)], [&](int first, int last) {
            const VN_Node *nodes = polygons[size_t(polygon)].nodes;
            const VN_Dvector start = shape.places[size_t(nodes[first].vertex)];
            for (int i = first + 1; i < last; ++i)
                sum += cross(shape.places[size_t(nodes[i].vertex)] - start,
                             shape.places[size_t(nodes[i + 1].vertex)] - start);
            return true;
        });
        return sum * (1 / std::max(length(sum), 1e-300));
    }

    // The first group of corners at a vertex keeps it.
    void giveVertices()
    {
        std::vector<int32_t> vertexOf(group.size(), -1);
        std::vector<bool> taken(isShared.size());
        for (size_t i = 0; i < corners.size(); ++i) {
            int32_t &own = vertexOf[size_t(leader(int32_t(i)))];
            if (own < 0) {
                own = corners[i]->vertex;
                if (taken[size_t(own)])
                    own = shape.addVertex(shape.places[size_t(own)]);
                else
                    taken[size_t(own)] = true;
            }
            corners[i]->vertex = own;
        }
        for (VN_Node *corner : corners)
            corner->edge = 0;
        isShared.resize(shape.places.size(), true);
    }

    void insert(std::vector<Insertion> insertions)
    {
        if (insertions.empty())
            return;
        // From the back: the numbers of corners before stay.
        std::sort(insertions.begin(), insertions.end(), [](const Insertion &a, const Insertion &b) {
            return std::make_pair(a.polygon, a.from) > std::make_pair(b.polygon, b.from);
        });
        std::vector<size_t> firstEdge;
        size_t count = 0;
        for (const VN_Polygon &polygon : polygons) {
            firstEdge.push_back(count);
            count += size_t(polygon.nbNodes);
        }
        for (const Insertion &insertion : insertions) {
            VN_Polygon &polygon = polygons[size_t(insertion.polygon)];
            VN_Node *nodes = VN_polygonNodeAllocate(polygon.nbNodes + 1);
            if (!nodes)
                throw std::bad_alloc();
            const VN_Node &from = polygon.nodes[insertion.from], &to = polygon.nodes[insertion.to];
            VN_Node middle = from;
            middle.vertex = insertion.vertex;
            middle.normal += to.normal;
            VN_vectorNormalize(&middle.normal);
            middle.u = (from.u + to.u) / 2;
            middle.v = (from.v + to.v) / 2;
            VN_Node *place = std::copy_n(polygon.nodes, insertion.from + 1, nodes);
            *place++ = middle;
            std::copy(polygon.nodes + insertion.from + 1, polygon.nodes + polygon.nbNodes, place);
            free(polygon.nodes);
            polygon.nodes = nodes;
            ++polygon.nbNodes;
            const auto edge =
                made.edges.begin() + ptrdiff_t(firstEdge[size_t(insertion.polygon)]) + insertion.from;
            made.edges.insert(edge, int32_t(*edge));
        }
    }

    MadePolygons &made;
    std::vector<VN_Polygon> &polygons;
    vn_CutShape &shape;
    std::vector<bool> isShared;
    std::vector<Side> sides;
    std::vector<int32_t> group;
    std::vector<VN_Node *> corners;
};

// ---- The mesh

static void addWhole(const vn_CutShape &shape, const vn_CutFace &face, int materialLimit, MadePolygons &made)
{
    const vn_CutSource &source = shape.sources[size_t(face.source)];
    const VN_Polygon &polygon = source.mesh->polygons[face.polygon];
    VN_Node *nodes = made.add(face, source, polygon.nbNodes, materialLimit);
    const size_t firstEdge = made.edges.size();
    made.edges.resize(firstEdge + size_t(polygon.nbNodes));
    vn_eachLoop(polygon, [&](int first, int last) {
        for (int i = first; i <= last; ++i) {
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
                      int materialLimit, MadePolygons &made)
{
    const std::vector<vn_CutLoop> loops = vn_findLoops(face.sides, shape.places, shape.faceNormal(face));
    for (size_t i = 0; i < loops.size(); ++i) {
        if (loops[i].outer >= 0)
            continue;
        std::vector<const vn_CutLoop *> parts = {&loops[i]};
        size_t count = loops[i].sides.size();
        for (const vn_CutLoop &hole : loops)
            if (hole.outer == int(i)) {
                parts.push_back(&hole);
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
static void markEdges(VN_Mesh *mesh, const vn_CutShape &shape, const MadePolygons &made)
{
    constexpr uint16_t discontinuity = 0x8, border = 0x20;
    size_t corner = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Mesh *source = shape.sources[size_t(made.sources[size_t(i)])].mesh;
        for (int k = 0; k < mesh->polygons[i].nbNodes; ++k, ++corner) {
            const int number = mesh->polygons[i].nodes[k].edge;
            if (!number)
                continue;
            VN_Edge &edge = vn_meshEdge(mesh, number);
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
    MadePolygons made;
    CornerValues values(*this);
    std::vector<bool> isCut(places.size());
    for (vn_CutFace &face : faces) {
        bool changed = !face.whole, degenerate = false;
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
    for (size_t i = 0; i < standsFor.size(); ++i)
        if (standsFor[i] != int32_t(i))
            isCut[size_t(standsFor[i])] = true;
    EdgeParter(made, *this).part(isCut);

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
        VN_meshDispose(&mesh);
        throw std::bad_alloc();
    }
    mesh->nbVertices = int(used.size());
    for (size_t i = 0; i < used.size(); ++i)
        mesh->vertices[i].position = toFloat(places[size_t(used[i])]);
    mesh->nbPolygons = int(made.polygons.size());
    for (size_t i = 0; i < made.polygons.size(); ++i)
        mesh->polygons[i] = std::exchange(made.polygons[i], {});

    const VN_Mesh *first = sources[0].mesh;
    mesh->creaseAngle = first->creaseAngle;
    mesh->creaseCos = first->creaseCos;
    mesh->flags = first->flags & 0xff; // its own normals wait for nobody
    VN_meshUpdateNodes(mesh, 0);
    markEdges(mesh, *this, made);
    return mesh;
}
