// Whether a body is stable on what it touches: its weight must be above the ground that supports it.

#include <algorithm>
#include <numeric>
#include <vector>

#include "core/kinematics/dynamics.h"
#include "core/kinematics/dynamics/contact.h"
#include "core/kinematics/dynamics/contact_axes.h"
#include "core/kinematics/dynamics/polygon.h"

// ---- Corners of a box on a plane

// Clips a segment to the polygon of the contact points, which is convex, by the Cyrus-Beck algorithm. 0: no part is
// inside
static int vn_dynaClipToContactPolygon(VN_Vector start, VN_Vector direction, VN_SurfOfContact *record,
                                       int *startInside, int *endInside, VN_Vector *entryPoint,
                                       VN_Vector *exitPoint)
{
    const int count = record->nbPoints;
    const VN_Vector *points = record->points;
    float first = 0, last = 1;
    *startInside = *endInside = 0;
    for (int i = 0; i < count; ++i) {
        VN_Vector &inward = record->edgeNormals[i];
        inward = cross(record->normal, points[(i + 1) % count] - points[i]);
        if (dot(inward, points[(i + 2) % count] - points[i]) < 0)
            inward = -inward;

        const float denominator = dot(direction, inward), numerator = dot(start - points[i], inward);
        if (denominator > 0)
            first = fmaxf(first, -numerator / denominator);
        else if (denominator < 0)
            last = fminf(last, -numerator / denominator);
        else if (numerator < 0)
            return 0;
    }
    if (last < first)
        return 0;

    *startInside = first <= 0;
    *endInside = last >= 1;
    *entryPoint = start + direction * first;
    *exitPoint = start + direction * last;
    return 1;
}

int vn_dynaEvaluateContactStability(__VN_Model *body, VN_SurfOfContact *record, VN_Vector force,
                                    VN_Vector *exitPoint)
{
    const VN_Vector centre = vn_centreOfMass(body), push = vn_chainToBody(body, force);
    const float height = dot(record->points[0] - centre, record->normal), along = dot(push, record->normal);
    if (along == 0)
        return 1; // no force presses or tilts the body

    const VN_Vector below = centre + record->normal * height, met = centre + push * (height / along);
    int startInside, endInside;
    VN_Vector entry;
    return vn_dynaClipToContactPolygon(below, met - below, record, &startInside, &endInside, &entry,
                                       exitPoint) &&
           endInside;
}

// ---- Other contacts

namespace
{
// The contact of a body with one obstacle, in the world
struct Ground {
    VN_Vector normal;
    std::vector<VN_Vector> points; // empty: the body doesn't lie flat
};
} // namespace

// The polygon in which the faces of two boxes overlap, since their contact has only one point. In the axes of the
// obstacle
static std::vector<VN_Vector> sharedFace(const __VN_Model *chain, const __VN_Model *body,
                                         const __VN_DynaConstrInfo &entry)
{
    const float *normal = entry.surfContact->frame[1];
    int up = -1;
    for (int axis = 0; axis < 3; ++axis)
        if (fabsf(normal[axis]) > 0.9999f)
            up = axis;
    if (up < 0)
        return {}; // the contact is on an edge or a corner

    const vn_ScaledBox box(entry.model);
    const float height = fmaxf(normal[up] * (&box.min.x)[up], normal[up] * (&box.max.x)[up]);
    const __VN_Model *part = entry.surfContact->pointModels[0];
    const __VN_Model *shape = part->type == VN_MODELTYPE_JOINT ? nullptr : part;
    // Less for small bodies, or they rest at an angle
    const float near = 0.01f * fminf(1, vn_scaledRadius(part));
    std::vector<VN_Vector> polygon;
    for (const auto &[x, y, z] : vn_boxCorners) {
        const VN_Vector corner = vn_boxCorner(chain, shape, body, x, y, z);
        const VN_Vector position = vn_pointToModel(entry.model, vn_bodyToWorld(chain, body, corner));
        if (normal[up] * (&position.x)[up] <= height + near)
            polygon.push_back(position);
    }
    if (polygon.size() != 4)
        return {};
    for (const int axis : {(up + 1) % 3, (up + 2) % 3}) {
        polygon = vn_clipped(polygon, axis, (&box.min.x)[axis], /*side=*/1);
        polygon = vn_clipped(polygon, axis, (&box.max.x)[axis], /*side=*/-1);
    }
    return polygon;
}

static Ground groundOf(const __VN_Model *chain, const __VN_Model *body, const __VN_DynaConstrInfo &entry)
{
    const VN_SurfOfContact &record = *entry.surfContact;
    if (record.nbPoints == 0)
        return {};

    const float *normal = record.frame[1];
    Ground ground = {vn_directionToWorld(entry.model, {normal[0], normal[1], normal[2]}), {}};
    if (record.obstacleKind == VN_OBSTACLE_BOX &&
        vn_contactKindOf(vn_matterOf(record.pointModels[0], body), chain) != VN_CONTACTKIND_GEOMETRY)
        for (const VN_Vector &point : sharedFace(chain, body, entry))
            ground.points.push_back(vn_pointToWorld(entry.model, point));
    else
        for (int i = 0; i < record.nbPoints; ++i)
            ground.points.push_back(vn_bodyToWorld(chain, body, record.points[i]));
    return ground;
}

// Whether only an edge of the body has sunk in, such as the rim of a tilted skittle. The contact is then a narrow
// strip, on which the body would stay balanced. How narrow it may be depends on the height of the centre of mass: the
// belly of a skittle that lies touches with a strip, too.
static bool standsOnEdge(const Ground &ground, float depth, float height)
{
    const VN_Vector first = ground.points[0];
    VN_Vector longest = {};
    for (const VN_Vector &point : ground.points)
        if (length(point - first) > length(longest))
            longest = point - first;
    const VN_Vector across = cross(ground.normal, longest);
    float aside = 0; // distance to both sides, since the longest line may connect two opposite corners
    for (const VN_Vector &point : ground.points)
        aside = fmaxf(aside, fabsf(dot(point - first, across)));
    aside /= fmaxf(length(across), 1e-30f); // a single point has no width
    return aside <= 3 * depth || aside * aside <= 0.2f * depth * height;
}

// Whether points surround the place from which they are seen, along the normal. directions: from that place to the
// points
static bool areAllRound(const std::vector<VN_Vector> &directions, VN_Vector normal)
{
    if (directions.empty())
        return false;
    const VN_Vector along = cross(normal, fabsf(normal.x) < 0.7f ? VN_xAxis : VN_yAxis),
                    across = cross(normal, along);
    std::vector<float> angles;
    for (const VN_Vector &direction : directions)
        angles.push_back(atan2f(dot(direction, across), dot(direction, along)));
    std::sort(angles.begin(), angles.end());
    float gap = angles.front() + 2 * float(M_PI) - angles.back();
    for (size_t i = 1; i < angles.size(); ++i)
        gap = fmaxf(gap, angles[i] - angles[i - 1]);
    return gap < float(M_PI) + 0.05f;
}

bool vn_dynaStandsOnSeveral(__VN_Model *chain, __VN_Model *body, const __VN_DynaConstrInfo *entry,
                            VN_Vector force)
{
    const Ground ground = groundOf(chain, body, *entry);
    const VN_Vector push = vn_directionToWorld(vn_axesOfChain(chain), force);
    const float press = -dot(push, ground.normal);
    if (ground.points.empty() || !(press > 0.01f * length(push)))
        return false;
    const VN_Vector centre = vn_bodyToWorld(chain, body, vn_centreOfMass(body));
    const float height = dot(centre - ground.points[0], ground.normal);
    if (standsOnEdge(ground, entry->surfContact->depth, height))
        return false;

    // The body is stable if there is support in all directions around the point where the line of its weight meets the
    // ground.
    const VN_Vector met = centre + push * (height / press);
    std::vector<VN_Vector> directions;
    vn_eachObstacle(body, [&](const __VN_DynaConstrInfo &each) {
        if (each.contactState == VN_CONTACT_NONE)
            return;
        const Ground beside = &each == entry ? ground : groundOf(chain, body, each);
        if (dot(beside.normal, ground.normal) > 0.99f)
            for (const VN_Vector &point : beside.points)
                directions.push_back(point - met);
    });
    return areAllRound(directions, ground.normal);
}

VN_Vector vn_dynaImpactPoint(const __VN_Model *body, const VN_SurfOfContact &record, VN_Vector normal)
{
    const VN_Vector *first = record.points, *end = first + record.nbPoints;
    const VN_Vector mean = std::accumulate(first, end, VN_Vector{}) * float(1.0 / record.nbPoints),
                    centre = vn_centreOfMass(body), below = centre + normal * dot(mean - centre, normal);
    std::vector<VN_Vector> directions;
    for (const VN_Vector *point = first; point != end; ++point)
        directions.push_back(*point - below);
    return areAllRound(directions, normal) ? below : mean;
}
