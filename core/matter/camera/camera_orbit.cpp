/*
 * Moves a perspective camera by changing its position, its interest or its field of view. Each
 * move first asks movable for the camera and does nothing if there is none. Most moves work on the
 * sight, the vector from position to interest: shifting both ends alike keeps the direction, while
 * moving one end turns the view or changes the distance. VN_camFit instead collects a box from
 * models and places the camera anew along its present backward axis.
 */
#include <algorithm>
#include <cmath>

#include "core/database/elemdict.h"
#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/matter/sight.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/system/vector_operators.h"

// The moves of a viewer, in small steps that follow the mouse.

static constexpr float NEAR_ENOUGH = 0.0001f;

// The camera to move, or null. Orthographic cameras don't move, since their picture depends on the view.
static VN_Camera *movable(VN_ElemDict *dict, const __VN_Elem *elem)
{
    if (!elem)
        elem = VN_camGetActive(dict);
    VN_Camera *camera = vn_cameraOf(elem);
    return camera && camera->mode != VN_CAMERA_ORTHOGRAPHIC ? camera : nullptr;
}

void VN_camOrbit(VN_ElemDict *dict, __VN_Elem *elem, float azimuth, float elevation)
{
    if (VN_Camera *camera = movable(dict, elem))
        vn_orbitSight(&camera->position, camera->interest, azimuth, elevation);
}

void VN_camIntOrbit(VN_ElemDict *dict, __VN_Elem *elem, float azimuth, float elevation)
{
    // The ends change roles: the position is the fixed centre and the interest moves, so the
    // elevation changes its sign.
    if (VN_Camera *camera = movable(dict, elem))
        vn_orbitSight(&camera->interest, camera->position, azimuth, -elevation);
}

void VN_camWalk(VN_ElemDict *dict, __VN_Elem *elem, float distance)
{
    VN_Camera *camera = movable(dict, elem);
    if (!camera)
        return;
    const VN_Vector sight = camera->interest - camera->position;
    const float across = std::hypot(sight.x, sight.z);
    // A camera that looks straight up or down has no forward direction on the ground, and the
    // division below would fail.
    if (across < NEAR_ENOUGH)
        return;
    // Only the level part of the sight counts: with a sight of (3, -5, 4) and distance 10, across
    // is 5 and the step (6, 0, 8).
    const VN_Vector step = (distance / across) * VN_Vector{sight.x, 0, sight.z};
    camera->position += step;
    camera->interest += step;
}

void VN_camElevator(VN_ElemDict *dict, __VN_Elem *elem, float height)
{
    if (VN_Camera *camera = movable(dict, elem)) {
        camera->position.y += height;
        camera->interest.y += height;
    }
}

void VN_camResetTilt(VN_ElemDict *dict, __VN_Elem *elem)
{
    VN_Camera *camera = movable(dict, elem);
    if (!camera)
        return;
    const VN_Vector sight = camera->interest - camera->position;
    const float across = std::hypot(sight.x, sight.z);
    // Scaling by the full length keeps the distance to the interest: a sight of (3, 12, 4) has
    // length 13 and becomes (7.8, 0, 10.4), also 13 long.
    if (across >= NEAR_ENOUGH)
        camera->interest = camera->position + (length(sight) / across) * VN_Vector{sight.x, 0, sight.z};
}

void VN_camPan(VN_ElemDict *dict, __VN_Elem *elem, float dx, float dy)
{
    VN_Camera *camera = movable(dict, elem);
    if (!camera)
        return;
    const VN_Vector sight = camera->interest - camera->position;
    const float distance = length(sight), across = std::hypot(sight.x, sight.z);
    // The right axis is built from the level part of the sight, so a vertical view can't be
    // panned.
    if (distance < NEAR_ENOUGH || across < NEAR_ENOUGH)
        return;

    // The scene follows the mouse, so the camera moves the other way.
    const float height = 2 * distance * std::tan(camera->fov / 2);
    const VN_Vector right = {-sight.z / across, 0, sight.x / across};
    // The sight is perpendicular to right, so the product is as long as the sight, and dividing by
    // the distance gives a unit vector.
    const VN_Vector down = (1 / distance) * cross(sight, right);
    // Measured at the depth of the interest, so what lies there keeps pace with the mouse. At
    // distance 10 and a field of view of pi/4 the height is about 8.28; with aspect 1, dx = 0.5
    // moves the camera 4.14 to the left.
    const VN_Vector move = (-height * camera->aspect * dx) * right + (height * dy) * down;
    camera->position += move;
    camera->interest += move;
}

void VN_camZoom(VN_ElemDict *dict, __VN_Elem *elem, int in)
{
    static constexpr float STEP = 1.05f, NARROWEST = 0.05f, WIDEST = 3.1f;

    VN_Camera *camera = movable(dict, elem);
    if (!camera)
        return;
    // The limits keep the angle above 0 and below pi, so the tangent below stays positive and
    // finite.
    camera->fov = in ? std::max(camera->fov / STEP, NARROWEST) : std::min(camera->fov * STEP, WIDEST);
    // The projection plane keeps its height and its distance follows the angle: a height of 41.4
    // at pi/4 lies at 50, and one step in moves it to about 52.8.
    camera->projPlaneDistance = camera->projPlaneHeight / 2 / std::tan(camera->fov / 2);
}

void VN_camDolly(VN_ElemDict *dict, __VN_Elem *elem, float distance)
{
    VN_Camera *camera = movable(dict, elem);
    if (!camera)
        return;
    const VN_Vector sight = camera->interest - camera->position;
    const float toInterest = length(sight);
    // A step that would reach the interest is dropped whole, not shortened, since the sight would
    // vanish or turn round. From 10 away, -4 leaves 6 but -10 does nothing.
    if (toInterest < NEAR_ENOUGH || -distance >= toInterest) // never past the interest
        return;
    camera->position -= (distance / toInterest) * sight;
}

// ---- Fit

static bool isFramed(const __VN_Elem *elem, bool selectedOnly)
{
    // Also applied to an element that the caller names, so a hidden one leaves the camera where it
    // is.
    const __VN_GrafNode *node = elem->grafNode;
    return elem->deleteState == VN_ELEM_LIVE && elem->data && node && vn_graftypeIsModel(node->type) &&
           node->display != VN_SHOW_HIDDEN && (!selectedOnly || node->selected);
}

namespace
{
// Starts empty and stays so if no model adds to it, which VN_camFit takes as nothing to show.
struct Box {
    VN_Bound bound = vn_emptyBound;

    void add(__VN_Model *model)
    {
        static constexpr float identity[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
        VN_Vector low, high;
        const bool hasSurface = model->type == VN_MODELTYPE_MESH || model->type == VN_MODELTYPE_PATCH ||
                                model->type == VN_MODELTYPE_FACE || model->type == VN_MODELTYPE_META_SYSTEM ||
                                model->type == VN_MODELTYPE_NURBS_SURFACE;
        // Other types, and models whose bounds can't be computed, add nothing.
        if (!hasSurface || VN_modelComputeBoundingEL(model, &low, &high, identity) != 0)
            return;
        vn_include(&bound, low);
        vn_include(&bound, high);
    }
};
} // namespace

void VN_camFit(VN_ElemDict *dict, __VN_Elem *elem, __VN_Elem *framed, int chapter, int selectedOnly)
{
    static constexpr float MARGIN = 1.1f;

    VN_Camera *camera = movable(dict, elem);
    if (!camera)
        return;
    Box box;
    const auto add = [&](const __VN_Elem *candidate) {
        if (isFramed(candidate, selectedOnly))
            box.add(vn_modelOf(candidate));
    };
    if (framed)
        add(framed);
    else
        for (const __VN_Elem *candidate : vn_liveElements(dict->chapters[chapter]))
            add(candidate);
    if (vn_isEmpty(box.bound))
        return;

    // The smallest distance at which all corners are visible, without turning the camera
    float axes[4][4];
    // The axes include the roll, so width and height are measured along the sides of the picture.
    VN_camMat(camera, axes);
    const VN_Vector right = {axes[0][0], axes[0][1], axes[0][2]}, up = {axes[1][0], axes[1][1], axes[1][2]},
                    backward = {axes[2][0], axes[2][1], axes[2][2]};
    const VN_Vector centre = vn_middleOf(box.bound);
    // Half the visible height and width at distance 1.
    const float height = std::tan(camera->fov / 2), width = height * camera->aspect;
    float distance = 0;
    for (int i = 0; i < 8; ++i) {
        const VN_Vector d = vn_cornerOf(box.bound, i) - centre;
        // A corner needs its offset towards the camera plus the distance at which its sideways
        // offset fits. With both half sizes 1, a corner at 1 right, 1 up and 1 backward needs 1 +
        // 1 = 2, which the margin makes 2.2.
        const float aside = std::max(std::abs(dot(d, right)) / width, std::abs(dot(d, up)) / height);
        distance = std::max(distance, dot(d, backward) + aside);
    }
    camera->interest = centre;
    // The near plane is the least distance, so a box without size doesn't put the camera on its
    // own interest.
    camera->position = centre + (MARGIN * std::max(distance, camera->nearPlane)) * backward;
    // The distance holds for a picture without pan and zoom, so both are reset.
    camera->pictureFit = 0;
    camera->pan[0] = camera->pan[1] = 0;
    camera->zoom = 1;
}
