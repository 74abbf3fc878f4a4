// DEPTH views: the distances between which their lines fade

#include <algorithm>
#include <cmath>
#include <vector>

#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/vector_operators.h"
#include "editor/view/depth_cue.h"

// ---- The part of a box that is in the picture

namespace
{
struct Point {
    float across, up, depth; // in camera space
};
using Polygon = std::vector<Point>;

// What a camera sees: the space between the near plane and the four edges of the picture.
enum { NEAR_PLANE, RIGHT_EDGE, LEFT_EDGE, TOP_EDGE, BOTTOM_EDGE, NB_SIDES };

struct Picture {
    float axes[4][4], wide, high; // half the picture's size; in perspective at distance 1
    const VN_Camera &camera;

    explicit Picture(const VN_Camera &camera) : camera(camera)
    {
        VN_Camera copy = camera;
        VN_camMat(&copy, axes);
        high = isParallel() ? camera.fov / 2 : std::tan(camera.fov / 2);
        wide = high * camera.aspect;
    }
    bool isParallel() const { return camera.mode == VN_CAMERA_ORTHOGRAPHIC; }
    Point toCameraSpace(const VN_Vector &point) const
    {
        const VN_Vector from = point - camera.position;
        const auto along = [&](int axis) {
            return dot(from, VN_Vector{axes[axis][0], axes[axis][1], axes[axis][2]});
        };
        return {along(0), along(1), -along(2)};
    }
    // Positive on the inner side
    float distanceInside(const Point &point, int side) const
    {
        const float growth = isParallel() ? 1 : point.depth;
        switch (side) {
        case NEAR_PLANE:
            return point.depth - camera.nearPlane;
        case RIGHT_EDGE:
            return wide * growth - point.across;
        case LEFT_EDGE:
            return wide * growth + point.across;
        case TOP_EDGE:
            return high * growth - point.up;
        default:
            return high * growth + point.up;
        }
    }
    // Returns the part of the polygon on the inner side
    Polygon cut(const Polygon &polygon, int side) const
    {
        Polygon inner;
        for (size_t i = 0; i < polygon.size(); ++i) {
            const Point &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
            const float insideA = distanceInside(a, side), insideB = distanceInside(b, side);
            if (insideA >= 0)
                inner.push_back(a);
            if ((insideA >= 0) == (insideB >= 0))
                continue;
            const float share = insideA / (insideA - insideB);
            inner.push_back({a.across + share * (b.across - a.across), a.up + share * (b.up - a.up),
                             a.depth + share * (b.depth - a.depth)});
        }
        return inner;
    }
};
} // namespace

static constexpr int boxSides[6][4] = {{0, 1, 3, 2}, {4, 5, 7, 6}, {0, 1, 5, 4},
                                       {2, 3, 7, 6}, {0, 2, 6, 4}, {1, 3, 7, 5}};

// Returns infinity if the box is outside the picture.
static float nearestInPicture(const Picture &picture, const VN_Vector corners[8])
{
    float nearest = INFINITY;
    for (const auto &boxSide : boxSides) {
        Polygon polygon;
        for (const int corner : boxSide)
            polygon.push_back(picture.toCameraSpace(corners[corner]));
        for (int side = 0; side < NB_SIDES; ++side)
            polygon = picture.cut(polygon, side);
        for (const Point &point : polygon)
            nearest = std::min(nearest, point.depth);
    }
    return nearest;
}

// ---- Ranges

// Returns the distances of the nearest and the farthest model. A floor that reaches behind the camera counts from where
// it comes into the picture.
static VN_DepthRange rangeOfModels(const VN_Camera &camera, bool onlySelected)
{
    const VN_Vector sight = camera.interest - camera.position;
    const float length = std::sqrt(dot(sight, sight));
    VN_GrafList *list = vn_currentGrafList();
    VN_DepthRange range = {INFINITY, -INFINITY};
    if (!list || !(length > 0))
        return range;
    const Picture picture(camera);
    float nearest = INFINITY;

    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        if (!model || node->display == VN_SHOW_HIDDEN || (onlySelected && !node->selected))
            continue;
        VN_Vector low = {1e10f, 1e10f, 1e10f}, high = {-1e10f, -1e10f, -1e10f};
        if (VN_modelComputeBoundingEL(model, &low, &high, VN_identite) != 0)
            continue;
        const VN_Bound box = {low.x, high.x, low.y, high.y, low.z, high.z};
        VN_Vector corners[8];
        for (int corner = 0; corner < 8; ++corner) {
            corners[corner] = vn_cornerOf(box, corner);
            const float distance = dot(corners[corner] - camera.position, sight) / length;
            range = {std::min(range.near, distance), std::max(range.far, distance)};
        }
        nearest = std::min(nearest, nearestInPicture(picture, corners));
    }
    if (nearest < range.far)
        range.near = nearest;
    return {std::max(range.near, camera.nearPlane), std::min(range.far, camera.farPlane)};
}

VN_DepthRange vn_depthRange(const VN_Camera &camera, int reference)
{
    return reference == VN_DEPTH_CAMERA ? VN_DepthRange{camera.nearPlane, camera.farPlane}
                                        : rangeOfModels(camera, reference == VN_DEPTH_SELECTED);
}

int vn_validDepthReference(const VN_Camera &camera, int reference)
{
    reference = std::clamp<int>(reference, VN_DEPTH_SELECTED, VN_DEPTH_CAMERA);
    while (reference < VN_DEPTH_CAMERA && !vn_depthRange(camera, reference).valid())
        ++reference;
    return reference;
}

void VN_depthcueValidateNearFar(__VN_Grafport *view)
{
    const VN_Camera &camera = *view->camera;
    VN_DepthCue &cue = view->depthCue;
    const bool isNew = cue.dcNear == -1 && cue.dcFar == -1;
    if (!isNew && cue.dcClipNear == camera.nearPlane && cue.dcClipFar == camera.farPlane)
        return;

    // When the clipping planes move, the distances are kept and their depths are computed anew.
    VN_DepthRange range;
    if (isNew) {
        range = vn_depthRange(camera, vn_validDepthReference(camera, cue.dcReference));
        // In perspective, depths crowd at the far end: if the range began right at the camera, nearly all lines would
        // be as dark as the background.
        if (camera.mode != VN_CAMERA_ORTHOGRAPHIC)
            range.near = std::max(range.near, range.far / 5);
    } else {
        VN_Camera former = camera;
        former.nearPlane = cue.dcClipNear;
        former.farPlane = cue.dcClipFar;
        range = {VN_DepthScale(former).distanceOf(cue.dcNear), VN_DepthScale(former).distanceOf(cue.dcFar)};
    }
    cue.dcNear = VN_DepthScale(camera).depthAt(range.near);
    cue.dcFar = VN_DepthScale(camera).depthAt(range.far);
    cue.dcClipNear = camera.nearPlane;
    cue.dcClipFar = camera.farPlane;
}
