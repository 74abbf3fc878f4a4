// Combines two solids by trees only where they meet. Space is halved until a cell holds faces of only one solid, or so
// few faces that trees are cheap. Faces in cells of only one solid are kept or dropped like their neighbours.

#include <algorithm>
#include <cmath>
#include <memory>
#include <vector>

#include "core/geometry/boolean/boxes.h"
#include "core/geometry/boolean/tree.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

// Tests whether a point lies inside a solid, by counting how often a ray crosses the surface.
class SolidTest
{
  public:
    explicit SolidTest(std::vector<const csg_face *> all) : faces(std::move(all)), boxes(boxesOf(faces))
    {
        double volume = 0;
        for (const csg_face *face : faces) {
            volume -= face->plane[3] * vn_areaOf(face);
            vn_eachNode(face, [&](const edge_list *node) { isOpen |= node->edge->isBorder; });
        }
        isInverted = volume < 0;
    }

    bool contains(const double (&point)[3]) const
    {
        return isOpen ? isBehindNearest(point) : crossings(point, /*axis=*/0) > 0;
    }

    // Whether the face lies between the inside and the outside. If the surface crosses itself, parts of it don't
    bool separates(int32_t number) const
    {
        const csg_face *face = faces[size_t(number)];
        int axis = 0;
        for (int k : {1, 2})
            if (std::fabs(face->plane[k]) > std::fabs(face->plane[axis]))
                axis = k;
        double point[3];
        vn_findPointInside(face, point);
        return vn_areaOf(face) > 0 && crossings(point, axis, number) == (face->plane[axis] > 0 ? 0 : 1);
    }

  private:
    // How often a ray along an axis leaves the solid, minus how often it enters it. `from`: number of the face where it
    // starts, or -1
    int crossings(const double (&point)[3], int axis, int32_t from = -1) const
    {
        const int x = axis, y = (axis + 1) % 3, z = (axis + 2) % 3;
        int count = isInverted ? 1 : 0;
        vn_BoolBox ray = {{point[0], point[1], point[2]}, {point[0], point[1], point[2]}};
        (&ray.high.x)[x] = INFINITY;
        boxes.eachMeeting(ray, [&](int32_t number) {
            const csg_face *face = faces[size_t(number)];
            const double ahead = -vn_distance(face->plane, point) * face->plane[x];
            // Faces that coincide lie in the order of their numbers.
            const bool isLevel = from >= 0 && std::fabs(ahead) < 1e-9;
            if (number == from || (face->bbMin[x] <= point[x] && !(isLevel ? number > from : ahead > 0)))
                return;
            // Counts by the direction of edges, so that the faces on both sides get the same result. The ray may run in
            // the plane of a face, whose normal then doesn't tell in which direction the ray crosses it
            for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
                vn_eachNode(contour->edges, [&](const edge_list *node) {
                    const double(&a)[3] = node->edge->vertex[0]->position,
                          (&b)[3] = node->edge->vertex[1]->position;
                    if ((a[y] > point[y]) != (b[y] > point[y]) &&
                        point[z] < a[z] + (point[y] - a[y]) / (b[y] - a[y]) * (b[z] - a[z]))
                        count += vn_startOf(node)->position[y] > point[y] ? 1 : -1;
                });
        });
        return count;
    }

    // The inside of an open surface is the space behind it.
    bool isBehindNearest(const double (&point)[3]) const
    {
        double least = INFINITY, distance = 0;
        for (const csg_face *face : faces) {
            double squaredDistance = 0;
            for (int k = 0; k < 3; ++k) {
                const double beside = std::max({face->bbMin[k] - point[k], point[k] - face->bbMax[k], 0.0});
                squaredDistance += beside * beside;
            }
            const double planeDistance = vn_distance(face->plane, point);
            if (squaredDistance < least ||
                (squaredDistance == least && std::fabs(planeDistance) > std::fabs(distance))) {
                least = squaredDistance;
                distance = planeDistance;
            }
        }
        return distance < 0;
    }

    static std::vector<vn_BoolBox> boxesOf(const std::vector<const csg_face *> &faces)
    {
        std::vector<vn_BoolBox> boxes;
        for (const csg_face *face : faces)
            boxes.push_back(vn_boxOf(face));
        return boxes;
    }
    std::vector<const csg_face *> faces;
    vn_BoolBoxes boxes;
    bool isInverted, isOpen = false;
};

// Within this distance, a point counts as on a plane
static constexpr double onPlane = 5e-5;

static vn_BoolBox vn_boxOf(const VN_BoolEdge *edge)
{
    vn_BoolBox box = {vn_vertexPosition(edge->vertex[0]), vn_vertexPosition(edge->vertex[0])};
    box.add({vn_vertexPosition(edge->vertex[1]), vn_vertexPosition(edge->vertex[1])});
    box.widen(vn_cutDistance);
    return box;
}

class SolidCombiner
{
  public:
    csg_face *combine(csg_face *first, csg_face *second)
    {
        cells.push_back({first, second});
        for (int i : {0, 1})
            for (csg_face *face = cells[0].faces[i]; face; face = face->next) {
                face->operand = int8_t(i);
                face->status = VN_UNCLASSIFIED;
            }
        while (!cells.empty()) {
            vn_throwIfStopped();
            const Cell cell = cells.back();
            cells.pop_back();
            if (!cell.faces[0] || !cell.faces[1] || !divide(cell))
                finishCell(cell);
        }
        spreadStatus();
        for (csg_face *list : alone)
            for (csg_face *face = list, *next; face; face = next) {
                vn_throwIfStopped();
                next = face->next;
                if (face->status == VN_UNCLASSIFIED) {
                    face->status = computeStatus(face);
                    open.push_back(face);
                    spreadStatus();
                }
            }
        for (csg_face *&list : alone)
            while (csg_face *face = list) {
                vn_unlinkFace(list, face);
                if (face->status == VN_KEPT)
                    kept.push_back(face);
                else
                    vn_dropFace(face);
            }
        for (csg_face *face = vn_bool.dropped; face; face = face->next) {
            vn_throwIfStopped();
            vn_discardFace(face);
        }
        vn_bool.dropped = nullptr;

        // In the order of the source polygons
        std::stable_sort(kept.begin(), kept.end(),
                         [](const csg_face *a, const csg_face *b) { return a->id < b->id; });
        csg_face *faces = nullptr;
        while (!kept.empty()) {
            vn_pushFace(faces, kept.back());
            kept.pop_back();
        }
        vn_closeSeams(faces);
        return faces;
    }

  private:
    struct Cell {
        csg_face *faces[2];
    };

    // An axis-aligned plane that might divide a cell, and how much work it would leave. A half with faces of only one
    // solid needs none
    struct Plane {
        int axis;
        double offset;         // the plane's coordinate on this axis
        int counts[2][2] = {}; // number of faces of each solid, behind and in front
        int touching = 0;      // number of faces that end very near to the plane, which should be avoided
        bool hasFace = false;  // a face lies in the plane, so it would be on neither side

        void add(int operand, const csg_face *face)
        {
            const double low = face->bbMin[axis], high = face->bbMax[axis];
            constexpr double nearPlane = 2e-3;
            const auto isNear = [](double distance) {
                return std::fabs(distance) > onPlane && std::fabs(distance) < nearPlane;
            };
            hasFace |= low >= offset - onPlane && high <= offset + onPlane;
            counts[operand][0] += low < offset - onPlane;
            counts[operand][1] += high > offset + onPlane;
            touching += isNear(low - offset) || isNear(high - offset);
        }
        double work() const // grows with the square of the number of faces in a half
        {
            double sum = 0;
            for (int half : {0, 1})
                if (counts[0][half] && counts[1][half])
                    sum += std::pow(counts[0][half] + counts[1][half], 2);
            return sum * (1 + 0.1 * std::min(touching, 5));
        }
    };

    // Tries planes through the middle of the space that both solids share, and along its border
    bool findPlane(const Cell &cell, const vn_BoolBox &common, int count, double (&plane)[4])
    {
        planes.clear();
        double middles[3] = {};
        for (const csg_face *list : cell.faces)
            for (const csg_face *face = list; face; face = face->next)
                for (int k = 0; k < 3; ++k)
                    middles[k] += (face->bbMin[k] + face->bbMax[k]) / (2 * count);
        const double low[3] = {common.low.x, common.low.y, common.low.z},
                     high[3] = {common.high.x, common.high.y, common.high.z};
        for (int axis = 0; axis < 3; ++axis) {
            const double size = high[axis] - low[axis];
            for (const double fraction : {0.5131, 0.4713}) // models often have faces exactly in the middle
                if (size > 0.1)
                    planes.push_back({axis, low[axis] + fraction * size});
            planes.push_back({axis, middles[axis]}); // separates faces that meet in one vertex
            planes.push_back({axis, low[axis] - 0.01});
            planes.push_back({axis, high[axis] + 0.01});
        }
        for (int i : {0, 1})
            for (const csg_face *face = cell.faces[i]; face; face = face->next) {
                vn_throwIfStopped();
                for (Plane &candidate : planes)
                    candidate.add(i, face);
            }
        std::erase_if(planes, [](const Plane &candidate) { return candidate.hasFace; });
        const auto best = std::min_element(
            planes.begin(), planes.end(), [](const Plane &a, const Plane &b) { return a.work() < b.work(); });
        if (best == planes.end() || best->work() > 0.8 * count * count)
            return false;
        std::fill(plane, plane + 3, 0.0);
        plane[best->axis] = 1;
        plane[3] = -best->offset;
        return true;
    }

    // Returns false if the cell can't be divided further
    bool divide(const Cell &cell)
    {
        constexpr int fewFaces = 40;
        vn_BoolBox boxes[2];
        int count = 0;
        for (int i : {0, 1}) {
            boxes[i] = vn_boxOf(cell.faces[i]);
            for (const csg_face *face = cell.faces[i]; face; face = face->next, ++count)
                boxes[i].add(vn_boxOf(face));
        }
        boxes[0].widen(1e-3);
        if (!boxes[0].meets(boxes[1])) {
            finishCell({cell.faces[0], nullptr});
            finishCell({nullptr, cell.faces[1]});
            return true;
        }
        if (count < fewFaces)
            return false;
        const auto &[a, b] = boxes;
        const vn_BoolBox common = {
            {std::max(a.low.x, b.low.x), std::max(a.low.y, b.low.y), std::max(a.low.z, b.low.z)},
            {std::min(a.high.x, b.high.x), std::min(a.high.y, b.high.y), std::min(a.high.z, b.high.z)}};
        auto *node = vn_newRecord<bsp_tree>();
        if (!findPlane(cell, common, count, node->plane))
            return false;

        Cell halves[2] = {};
        for (int i : {0, 1})
            for (csg_face *face = cell.faces[i], *next; face; face = next) {
                next = face->next;
                const int side = vn_whichSide(face, node);
                if (side != VN_SPANNING) {
                    vn_pushFace(halves[side == VN_IN_FRONT].faces[i], face);
                    continue;
                }
                vn_eachPiece(node, face, [&](csg_face *piece, bool isInFront) {
                    vn_pushFace(halves[isInFront].faces[i], piece);
                });
            }
        markMeetings(halves, node->plane);
        cells.push_back(halves[0]);
        cells.push_back(halves[1]);
        return true;
    }

    // Where both surfaces meet along a line in the dividing plane, each may enter the other solid there. Later planes
    // may separate the faces on both sides of the line, so that no cell holds faces of both solids to show it. So these
    // edges are marked.
    void markMeetings(const Cell (&halves)[2], const double (&plane)[4])
    {
        const int axis = plane[0] != 0 ? 0 : plane[1] != 0 ? 1 : 2;
        const double offset = -plane[3];
        const auto isInPlane = [=](double position) { return std::fabs(position - offset) <= onPlane; };
        std::vector<VN_BoolEdge *> edges[2];
        for (const Cell &half : halves)
            for (int i : {0, 1})
                for (const csg_face *face = half.faces[i]; face; face = face->next)
                    if (isInPlane(face->bbMin[axis]) || isInPlane(face->bbMax[axis]))
                        vn_eachNode(face, [&](const edge_list *node) {
                            if (isInPlane(vn_startOf(node)->position[axis]) &&
                                isInPlane(vn_endOf(node)->position[axis]))
                                edges[i].push_back(node->edge);
                        });
        if (edges[0].empty() || edges[1].empty())
            return;

        std::vector<vn_BoolBox> extents;
        for (const VN_BoolEdge *edge : edges[0])
            extents.push_back(vn_boxOf(edge));
        const vn_BoolBoxes boxes(std::move(extents));
        for (VN_BoolEdge *edge : edges[1])
            boxes.eachMeeting(vn_boxOf(edge), [&](int32_t number) {
                VN_BoolEdge *other = edges[0][size_t(number)];
                if (runAlong(edge, other))
                    edge->isMet = other->isMet = true;
            });
    }

    // Whether part of one edge lies on the other
    static bool runAlong(const VN_BoolEdge *a, const VN_BoolEdge *b)
    {
        const auto directionOf = [](const VN_BoolEdge *edge) {
            return vn_vertexPosition(edge->vertex[1]) - vn_vertexPosition(edge->vertex[0]);
        };
        if (length(directionOf(a)) < length(directionOf(b)))
            std::swap(a, b);
        const VN_Dvector from = vn_vertexPosition(a->vertex[0]), offset = directionOf(a);
        const double size = length(offset);
        double positions[2];
        for (int end : {0, 1}) {
            const VN_Dvector to = vn_vertexPosition(b->vertex[end]) - from;
            positions[end] = dot(to, offset) / size;
            if (!(length(to - offset * (positions[end] / size)) < vn_cutDistance))
                return false;
        }
        return std::max(positions[0], positions[1]) > vn_cutDistance &&
               std::min(positions[0], positions[1]) < size - vn_cutDistance;
    }

    void finishCell(const Cell &cell)
    {
        for (int i : {0, 1})
            if (!cell.faces[1 - i]) {
                for (csg_face *face = cell.faces[i], *next; face; face = next) {
                    next = face->next;
                    vn_pushFace(alone[i], face);
                }
                return;
            }

        VN_FaceGroup groups[2] = {{{}, {}, cell.faces[0]}, {{}, {}, cell.faces[1]}};
        bsp_tree *trees[2];
        for (int i : {0, 1})
            trees[i] = vn_buildBsp(nullptr, &groups[i], VN_UNCLASSIFIED);
        csg_face *first, *last;
        vn_getResultingFaces(trees[1], &groups[1].faces, &last);
        vn_computeFaceGroupSize(&groups[1]);
        vn_bool.classifying = true;
        bsp_tree *merged = vn_mergeFaces(trees[0], &groups[1]);
        vn_bool.classifying = false;
        vn_getResultingFaces(vn_resolveFaces(merged, trees[1]), &first, &last);
        for (csg_face *face = first; face; face = face->next) {
            face->status = VN_KEPT;
            kept.push_back(face);
            open.push_back(face);
        }
    }

    // Gives faces the status of their neighbours: faces with a common edge lie on the same side of the other solid.
    // If the cut between both sides has gaps, one side would take over the other.
    void spreadStatus()
    {
        if (vn_bool.cutHasGaps)
            return;
        for (; seen != vn_bool.dropped; seen = vn_bool.dropped)
            for (csg_face *face = vn_bool.dropped; face != seen; face = face->next)
                open.push_back(face);
        while (!open.empty()) {
            vn_throwIfStopped();
            const csg_face *face = open.back();
            open.pop_back();
            for (const VN_BoolContour *contour = face->contours; contour; contour = contour->next)
                vn_eachNode(contour->edges, [&](const edge_list *node) {
                    const VN_BoolEdge *edge = node->edge;
                    do {
                        for (csg_face *other : edge->face)
                            if (!edge->isMet && other && other->status == VN_UNCLASSIFIED &&
                                other->operand == face->operand) {
                                other->status = face->status;
                                open.push_back(other);
                            }
                        edge = edge->sibling;
                    } while (edge != node->edge);
                });
        }
    }

    int8_t computeStatus(const csg_face *face)
    {
        std::unique_ptr<SolidTest> &test = tests[1 - face->operand];
        if (!test) {
            std::vector<const csg_face *> solid;
            const auto add = [&](const csg_face *list) {
                for (; list; list = list->next)
                    if (list->operand != face->operand && list->contours)
                        solid.push_back(list);
            };
            add(vn_bool.dropped);
            add(alone[1 - face->operand]);
            for (const csg_face *other : kept)
                if (other->operand != face->operand)
                    solid.push_back(other);
            test = std::make_unique<SolidTest>(std::move(solid));
        }
        double point[3];
        vn_findPointInside(face, point);
        return test->contains(point) != vn_bool.keepsOutside ? VN_KEPT : VN_DISCARDED;
    }

    std::vector<Cell> cells;
    std::vector<Plane> planes;
    csg_face *alone[2] = {};      // by operand: the faces in cells of only one solid
    std::vector<csg_face *> kept; // the faces of the result
    std::vector<csg_face *> open; // faces whose status wasn't passed on to their neighbours yet
    csg_face *seen = nullptr;     // the last dropped face that spreadStatus() has handled
    std::unique_ptr<SolidTest> tests[2];
};

csg_face *vn_outerFaces(csg_face *faces)
{
    std::vector<const csg_face *> all;
    std::vector<csg_face *> inner;
    for (const csg_face *face = faces; face; face = face->next)
        all.push_back(face);
    const SolidTest test(all);
    int32_t number = 0;
    for (csg_face *face = faces, *next; face; face = next) {
        vn_throwIfStopped();
        next = face->next;
        if (!test.separates(number++)) {
            vn_unlinkFace(faces, face);
            inner.push_back(face);
        }
    }
    for (csg_face *face : inner)
        vn_discardFace(face);
    vn_closeSeams(faces);
    return faces;
}

csg_face *vn_combineSolids(csg_face *first, csg_face *second, bool keepsOutside)
{
    vn_bool.keepsOutside = keepsOutside;
    return SolidCombiner().combine(first, second);
}
