// A mesh may hold several closed bodies. Where bodies overlap or contain each other, parts of their surfaces lie inside
// the united solid and would be taken for its border. So the bodies are united first.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/boolean/boxes.h"
#include "core/geometry/boolean/tree.h"
#include "core/system/groups.h"
#include "core/system/long_work.h"

// Larger groups of overlapping bodies are debris. Uniting them would take too long.
static constexpr size_t mostBodies = 300;

struct SolidBody {
    csg_face *faces = nullptr;
    vn_BoolBox box;
    double volume = 0;
    bool isClosed = true;
};

// Finds the sets of faces that are connected by common edges
static std::vector<SolidBody> findBodies(csg_face *faces)
{
    for (csg_face *face = faces; face; face = face->next)
        face->status = VN_UNCLASSIFIED; // becomes VN_KEPT when the face is reached
    std::vector<SolidBody> bodies;
    std::vector<csg_face *> open, order;
    std::vector<int32_t> numbers;
    for (csg_face *first = faces; first; first = first->next) {
        if (first->status != VN_UNCLASSIFIED)
            continue;
        SolidBody body = {nullptr, vn_boxOf(first)};
        first->status = VN_KEPT;
        open.push_back(first);
        while (!open.empty()) {
            vn_throwIfStopped();
            csg_face *face = open.back();
            open.pop_back();
            order.push_back(face);
            numbers.push_back(int32_t(bodies.size()));
            body.box.add(vn_boxOf(face));
            body.volume -= face->plane[3] * vn_areaOf(face) / 3;
            vn_eachNode(face, [&](const edge_list *node) {
                bool hasNeighbour = false;
                const VN_BoolEdge *edge = node->edge;
                do {
                    for (csg_face *other : edge->face) {
                        hasNeighbour |= other && other != face;
                        if (other && other->status == VN_UNCLASSIFIED) {
                            other->status = VN_KEPT;
                            open.push_back(other);
                        }
                    }
                    edge = edge->sibling;
                } while (edge != node->edge);
                body.isClosed &= hasNeighbour;
            });
        }
        bodies.push_back(body);
    }
    if (bodies.size() > 1)
        for (size_t i = order.size(); i-- > 0;)
            vn_pushFace(bodies[size_t(numbers[i])].faces, order[i]);
    return bodies;
}

// Groups bodies whose boxes overlap, directly or through other bodies
static std::vector<std::vector<SolidBody>> findOverlapping(const std::vector<SolidBody> &bodies)
{
    vn_Groups groups(bodies.size());
    std::vector<vn_BoolBox> bodyBoxes;
    for (const SolidBody &body : bodies)
        bodyBoxes.push_back(body.box);
    const vn_BoolBoxes boxes(std::move(bodyBoxes));
    for (size_t i = 0; i < bodies.size(); ++i)
        boxes.eachMeeting(bodies[i].box, [&](int32_t other) { groups.join(int32_t(i), other); });

    std::vector<std::vector<SolidBody>> bodyGroups(bodies.size());
    for (size_t i = 0; i < bodies.size(); ++i)
        bodyGroups[size_t(groups.leader(int32_t(i)))].push_back(bodies[i]);
    return bodyGroups;
}

// Goes from the largest body to the smallest: a body with a positive volume is added, a hollow is subtracted, and a
// hollow may contain another body.
static csg_face *uniteGroup(std::vector<SolidBody> &group)
{
    std::stable_sort(group.begin(), group.end(), [](const SolidBody &a, const SolidBody &b) {
        return std::fabs(a.volume) > std::fabs(b.volume);
    });
    csg_face *united = group[0].faces;
    for (size_t i = 1; i < group.size(); ++i)
        united = vn_combineSolids(united, group[i].faces, group[i].volume > 0);
    return united;
}

csg_face *vn_uniteBodies(csg_face *faces)
{
    std::vector<SolidBody> bodies = findBodies(faces);
    if (bodies.size() < 2)
        return faces;
    csg_face *united = nullptr;
    for (std::vector<SolidBody> &group : findOverlapping(bodies)) {
        const bool areClosed =
            std::all_of(group.begin(), group.end(), [](const SolidBody &body) { return body.isClosed; });
        if (group.size() > 1 && group.size() <= mostBodies && areClosed)
            united = vn_joinLists(united, uniteGroup(group));
        else
            for (const SolidBody &body : group)
                united = vn_joinLists(united, body.faces);
    }
    return united;
}
