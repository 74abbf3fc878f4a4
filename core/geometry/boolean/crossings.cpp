// Makes a solid whose surface crosses itself a proper one: a pipe in a narrow bend, or a vault whose curves were joined
// a little past their common point.

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/boolean/boxes.h"
#include "core/geometry/boolean/tree.h"
#include "core/system/long_work.h"
#include "core/system/vector_operators.h"

// More faces than this would be split into too many pieces.
static constexpr size_t mostFaces = 300;

static constexpr double onPlane = 5e-5;

namespace
{
struct Interval {
    double from = INFINITY, to = -INFINITY;
};
} // namespace

// The stretch of the line in which `plane` cuts the face, or an empty one
static Interval intervalOn(const VN_Dvector &line, const csg_face *face, const double (&plane)[4])
{
    Interval interval;
    double lowest = 0, highest = 0;
    vn_eachNode(face->contours->edges, [&](const edge_list *node) {
        const double a = vn_distance(plane, vn_startOf(node)->position),
                     b = vn_distance(plane, vn_endOf(node)->position);
        lowest = std::min(lowest, a);
        highest = std::max(highest, a);
        if ((a > 0) == (b > 0))
            return;
        const VN_Dvector from = vn_vertexPosition(vn_startOf(node)), to = vn_vertexPosition(vn_endOf(node));
        const double crossing = dot(line, from + (to - from) * (a / (a - b)));
        interval = {std::min(interval.from, crossing), std::max(interval.to, crossing)};
    });
    return lowest < -onPlane && highest > onPlane ? interval : Interval{};
}

static bool areCrossing(const csg_face *a, const csg_face *b)
{
    const VN_Dvector line = cross(VN_Dvector{a->plane[0], a->plane[1], a->plane[2]},
                                  VN_Dvector{b->plane[0], b->plane[1], b->plane[2]});
    const Interval first = intervalOn(line, a, b->plane), second = intervalOn(line, b, a->plane);
    return std::min(first.to, second.to) - std::max(first.from, second.from) > vn_cutDistance * length(line);
}

// Returns the faces that cross others, and their neighbours
static std::vector<csg_face *> findCrossing(csg_face *faces)
{
    std::vector<csg_face *> all, result;
    std::vector<vn_BoolBox> extents;
    for (csg_face *face = faces; face; face = face->next) {
        face->status = VN_UNCLASSIFIED; // becomes VN_KEPT when the face is in the result
        all.push_back(face);
        extents.push_back(vn_boxOf(face));
    }
    const auto add = [&](csg_face *face) {
        if (face && face->status == VN_UNCLASSIFIED) {
            face->status = VN_KEPT;
            result.push_back(face);
        }
    };
    const vn_BoolBoxes boxes(extents);
    for (size_t i = 0; i < all.size(); ++i) {
        vn_throwIfStopped();
        boxes.eachMeeting(extents[i], [&](int32_t number) {
            csg_face *other = all[size_t(number)];
            if (size_t(number) > i && areCrossing(all[i], other)) {
                add(all[i]);
                add(other);
            }
        });
    }
    for (size_t i = 0, count = result.size(); i < count; ++i)
        vn_eachNode(result[i], [&](const edge_list *node) { add(node->edge->face[1 - node->side]); });
    return result;
}

bool vn_uncross(csg_face *&faces)
{
    vn_closeSeams(faces);
    const std::vector<csg_face *> crossing = findCrossing(faces);
    if (crossing.empty() || crossing.size() > mostFaces)
        return false;
    VN_FaceGroup group = {};
    for (csg_face *face : crossing) {
        vn_unlinkFace(faces, face);
        vn_pushFace(group.faces, face);
    }
    csg_face *pieces, *last;
    vn_getResultingFaces(vn_buildBsp(nullptr, &group, VN_UNCLASSIFIED), &pieces, &last);
    faces = vn_outerFaces(vn_joinLists(pieces, faces));
    return true;
}
