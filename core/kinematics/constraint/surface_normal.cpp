// The normal of a mesh at a model: that of the polygon above or below which the model is.

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cmath>
#include <memory>
#include <utility>
#include <vector>

#include "core/geometry/mesh.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/polygon_boxes.h"
#include "core/kinematics/constraint/surroundings.h"
#include "core/model/instance.h"
#include "core/model/scaling.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/vector_operators.h"

static constexpr float AS_NEAR = 0.0001f; // distances that differ by less are equal
static constexpr float BEHIND = 0.01f; // farther behind the surface, the normal is reversed; see allowedDip

// The mean normal of the polygons at a vertex
static VN_Vector normalAtVertex(const VN_Mesh *mesh, int vertex)
{
    VN_Vector sum = VN_origin;
    int count = 0;
    for (int i = 0; i < mesh->nbPolygons; ++i) {
        const VN_Polygon &polygon = mesh->polygons[i];
        for (int k = 0; k < polygon.nbNodes; ++k)
            if (polygon.nodes[k].vertex == vertex) {
                sum += polygon.normal;
                ++count;
                break;
            }
    }
    return count > 1 ? sum * (1.0f / count) : sum;
}

// Calls visit(from, to) for each side of the polygon and its holes, projected along an axis to two coordinates
template <class Visit>
static void eachSide(const VN_Mesh *mesh, const VN_Polygon &polygon, int across, int up, Visit visit)
{
    auto positionOf = [&](int node) { return mesh->vertices[polygon.nodes[node].vertex].position; };
    for (int first = 0, i = 0; i < polygon.nbNodes; ++i) {
        if (polygon.nodes[i].vertex < 0) {
            first = i + 1;
            continue;
        }
        const bool last = i + 1 == polygon.nbNodes || polygon.nodes[i + 1].vertex < 0;
        const VN_Vector from = positionOf(i), to = positionOf(last ? first : i + 1);
        visit(vn_componentOf(from, across), vn_componentOf(from, up), vn_componentOf(to, across),
              vn_componentOf(to, up));
    }
}

static float heightAbove(const VN_Mesh *mesh, const VN_Polygon &polygon, VN_Vector point)
{
    return dot(polygon.normal, point - mesh->vertices[polygon.nodes[0].vertex].position);
}

// Whether the point is above or below the polygon: a ray in its plane then crosses an odd number of sides. A point on a
// common side belongs to only one of the two polygons.
static bool coversPoint(const VN_Mesh *mesh, const VN_Polygon &polygon, VN_Vector point)
{
    point -= polygon.normal * heightAbove(mesh, polygon, point);
    const float n[] = {std::fabs(polygon.normal.x), std::fabs(polygon.normal.y), std::fabs(polygon.normal.z)};
    const int dropped = n[0] > n[1] ? (n[0] > n[2] ? 0 : 2) : (n[1] > n[2] ? 1 : 2);
    const int across = (dropped + 1) % 3, up = (dropped + 2) % 3;

    const float x = vn_componentOf(point, across), y = vn_componentOf(point, up);
    bool inside = false;
    eachSide(mesh, polygon, across, up, [&](float x1, float y1, float x2, float y2) {
        if ((y1 > y) != (y2 > y) && x < x1 + double(y - y1) * (x2 - x1) / (y2 - y1))
            inside = !inside;
    });
    return inside;
}

static float meanDistance(const VN_Mesh *mesh, const VN_Polygon &polygon, VN_Vector point)
{
    float sum = 0.0f;
    int count = 0;
    for (int i = 0; i < polygon.nbNodes; ++i)
        if (polygon.nodes[i].vertex >= 0) {
            sum += length(mesh->vertices[polygon.nodes[i].vertex].position - point);
            ++count;
        }
    return sum / count;
}

namespace
{
// Collects the nearest polygons above or below which the point is.
class Search
{
  public:
    Search(const VN_Mesh *searched, VN_Vector position, float farthest)
        : mesh(searched), point(position), nearest(farthest)
    {
    }

    float reach() const { return nearest + AS_NEAR; }

    void look(int index)
    {
        const VN_Polygon &polygon = mesh->polygons[index];
        const VN_Vector &n = polygon.normal;
        if (polygon.nbNodes < 3 || (n.x == 0.0f && n.y == 0.0f && n.z == 0.0f))
            return;
        const float height = heightAbove(mesh, polygon, point);
        if (std::fabs(height) > reach() || !coversPoint(mesh, polygon, point))
            return;
        nearest = std::min(nearest, std::fabs(height));
        polygons.push_back({index, height});
    }

    // If several planes are equally near, chooses the polygon with the nearest corners. False: none was found
    bool choose(VN_Vector *normal, float *above) const
    {
        float least = INFINITY;
        int chosen = -1;
        for (const auto &[index, height] : polygons) {
            if (std::fabs(height) > reach())
                continue;
            const VN_Polygon &polygon = mesh->polygons[index];
            const float mean = meanDistance(mesh, polygon, point);
            if (mean < least || (mean == least && index < chosen)) {
                least = mean;
                chosen = index;
                *normal = polygon.normal;
                *above = height;
            }
        }
        return chosen >= 0;
    }

  private:
    const VN_Mesh *mesh;
    VN_Vector point;
    float nearest;
    std::vector<std::pair<int, float>> polygons; // with the height of the point above them
};

// Finds the nearest side of a polygon. Above a ridge, where polygons bend away from each other, a point is above none
// of them. The direction from the ridge to the point turns evenly from one normal to the next.
class RidgeSearch
{
  public:
    RidgeSearch(const VN_Mesh *searched, VN_Vector position) : mesh(searched), point(position) {}

    float reach() const { return nearest + AS_NEAR; }

    void look(int index)
    {
        const VN_Polygon &polygon = mesh->polygons[index];
        for (int i = 0; i < polygon.nbNodes; ++i) {
            if (!polygon.nodes[i].edge)
                continue;
            const VN_Edge &edge = vn_meshEdge(mesh, polygon.nodes[i].edge);
            const VN_Vector fromEdge = directionFrom(edge);
            const float distance = length(fromEdge);
            if (distance > nearest)
                continue;

            if (distance < nearest) {
                nearest = distance;
                offset = facing = VN_origin;
                isRidge = true;
            }
            // At a corner, several sides are equally near.
            offset += fromEdge;
            facing += polygon.normal;
            isRidge = isRidge && goesOn(edge) && !coversPoint(mesh, polygon, point);
        }
    }

    float distance() const { return isRidge ? nearest : INFINITY; }

    bool choose(VN_Vector *normal, float *above) const
    {
        const bool isBelow = dot(offset, facing) < 0.0f;
        const float size = length(offset);
        *above = isBelow ? -nearest : nearest;
        *normal = size < AS_NEAR ? facing : offset * ((isBelow ? -1.0f : 1.0f) / size);
        return isRidge;
    }

  private:
    VN_Vector directionFrom(const VN_Edge &edge) const
    {
        const VN_Vector start = mesh->vertices[edge.vertex1].position;
        const VN_Vector end = mesh->vertices[edge.vertex2].position, along = end - start;
        const float fraction = dot(point - start, along) / dot(along, along);
        if (fraction >= 1.0f)
            return point - end;
        return fraction > 0.0f ? point - start - along * fraction : point - start;
    }

    // How far the polygon reaches away from the edge
    float widthAt(const VN_Edge &edge, int polygon) const
    {
        const VN_Vector start = mesh->vertices[edge.vertex1].position,
                        along = mesh->vertices[edge.vertex2].position - start;
        float width = 0.0f;
        const VN_Polygon &reaching = mesh->polygons[polygon];
        for (int i = 0; i < reaching.nbNodes; ++i)
            if (const int vertex = reaching.nodes[i].vertex; vertex >= 0)
                width = std::max(width, length(cross(mesh->vertices[vertex].position - start, along)));
        return width / length(along);
    }

    // The ground ends at its border, where it bends by a right angle, and at bevelled edges: narrow strips beside wider
    // polygons. On a ball with few polygons it bends as sharply as there, but these are alike.
    bool goesOn(const VN_Edge &edge) const
    {
        if (edge.polygon1 < 0 || edge.polygon2 < 0)
            return false;
        const float bend = dot(mesh->polygons[edge.polygon1].normal, mesh->polygons[edge.polygon2].normal);
        if (bend > 0.75f || bend < 0.01f)
            return bend > 0.75f;
        const auto [less, more] = std::minmax({widthAt(edge, edge.polygon1), widthAt(edge, edge.polygon2)});
        return more < 2 * less;
    }

    const VN_Mesh *mesh;
    VN_Vector point;
    float nearest = INFINITY;
    VN_Vector offset = VN_origin; // sum of the offsets of the point from the nearest sides
    VN_Vector facing = VN_origin; // sum of the normals there
    bool isRidge = false;
};

// A mesh for which normals are often computed gets a hierarchy of boxes, until its shape changes.
struct MeshBoxes {
    const VN_Mesh *mesh = nullptr;
    uint64_t shape = 0;
    int nbSearches = 0;
    std::unique_ptr<vn_PolygonBoxes> boxes;
};
} // namespace

static constexpr int FEW_POLYGONS = 100;
static constexpr int OFTEN = 6; // so many searches without boxes take as long as building the boxes

// A checksum of all vertices and normals. *touched: the first vertex at the point, or -1
static uint64_t shapeOf(const VN_Mesh *mesh, VN_Vector point, int *touched)
{
    *touched = -1;
    uint64_t sum = uint64_t(mesh->nbVertices) << 32 | uint32_t(mesh->nbPolygons), weight = 1;
    auto add = [&](const VN_Vector &v) {
        const auto [x, y, z] = std::bit_cast<std::array<uint32_t, 3>>(v);
        sum += (x + (uint64_t(y) << 16) + (uint64_t(z) << 32)) * weight;
        weight += 0x9e3779b97f4a7c16;
    };
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vector &position = mesh->vertices[i].position, away = position - point;
        if (*touched < 0 && dot(away, away) < AS_NEAR * AS_NEAR)
            *touched = i;
        add(position);
    }
    for (int i = 0; i < mesh->nbPolygons; ++i)
        add(mesh->polygons[i].normal);
    return sum;
}

// Null: the mesh is small, or was rarely used
static const vn_PolygonBoxes *boxesOf(const VN_Mesh *mesh, uint64_t shape)
{
    if (mesh->nbPolygons < FEW_POLYGONS)
        return nullptr;

    static thread_local std::array<MeshBoxes, 8> known;
    static thread_local size_t oldest = 0;
    auto *entry = std::ranges::find(known, mesh, &MeshBoxes::mesh);
    if (entry == known.end())
        entry = &known[oldest++ % known.size()];
    if (entry->mesh != mesh || entry->shape != shape)
        *entry = {mesh, shape, 0, nullptr};
    if (++entry->nbSearches == OFTEN)
        entry->boxes = std::make_unique<vn_PolygonBoxes>(mesh);
    return entry->boxes.get();
}

static bool normalUnder(const VN_Mesh *mesh, VN_Vector point, VN_Vector *normal, float *above)
{
    int touched;
    const uint64_t shape = shapeOf(mesh, point, &touched);
    if (touched >= 0) {
        *normal = normalAtVertex(mesh, touched);
        return true;
    }

    const vn_PolygonBoxes *boxes = boxesOf(mesh, shape);
    const auto lookWith = [&](auto &search) {
        if (boxes)
            boxes->eachNear(
                point, [&] { return search.reach(); }, [&](int polygon) { search.look(polygon); });
        else
            for (int i = 0; i < mesh->nbPolygons; ++i)
                search.look(i);
    };

    RidgeSearch ridge(mesh, point);
    vn_meshNeedLinks(mesh);
    if (mesh->edges)
        lookWith(ridge);
    Search search(mesh, point, ridge.distance());
    lookWith(search);
    return search.choose(normal, above) || ridge.choose(normal, above);
}

// How far a model may sink into the surface before the normal is reversed: on curved ground, it sinks a little between
// keys. Only the sizes of its parts count: their places may still be those of the frame that was shown before.
static float allowedDip(__VN_Model *model)
{
    __VN_Model *master = VN_modelMasterFromInstance(model), *shape = master ? master : model;
    float squares = 0.0f;
    for (__VN_Model *part = shape; part; part = VN_modelNextSon(shape, part)) {
        const bool isJoint = part->type == VN_MODELTYPE_JOINT; // a bone is as long as its joint's translation
        const VN_Vector size = !isJoint ? vn_sizeUnscaled(part) : part != shape ? part->trans : VN_origin;
        squares += std::pow(length(vn_scaleTimes(size, part->gscl)), 2.0f);
    }
    const float scale = length(shape->gscl); // 0 for a model that grows from nothing
    return scale > 0.0f ? 0.05f * std::sqrt(squares) * length(model->gscl) / scale : 0.0f;
}

int vn_norConstrComputeNormalVec(__VN_Model *model, __VN_Model *surface, VN_Vector *normal)
{
    // Said once, not in each evaluation
    static std::atomic<const __VN_Model *> refused;
    if (surface->type == VN_MODELTYPE_PATCH && refused.exchange(surface) != surface)
        VN_statusDisplayMessage("Surface is a patch, not done yet!", VN_SEVERITY_WARNING);
    const auto *mesh =
        surface->type == VN_MODELTYPE_MESH ? static_cast<const VN_Mesh *>(surface->definition) : nullptr;

    float inverse[4][4];
    VN_Vector point, localNormal = VN_origin;
    float above = 0.0f;
    if (!mesh || !vn_positionInSpaceOf(surface, model, inverse, &point) ||
        !normalUnder(mesh, point, &localNormal, &above))
        return 0;

    // Normals are transformed by the transposed inverse matrix.
    float carry[4][4];
    VN_matrixTranspose(inverse, carry);
    const VN_Vector turned = vn_transformDirection(localNormal, carry);
    const float size = length(turned);
    *normal = size > 0.0f ? turned * (length(localNormal) / size) : VN_origin;
    if (above < -BEHIND && above < -size * allowedDip(model))
        *normal = -*normal;
    return 1;
}
