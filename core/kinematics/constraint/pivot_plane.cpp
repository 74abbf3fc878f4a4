// Rolls a model on a plane: the contact point is held until another point of the model is lower. Each frame continues
// from the state of the last one.

#include <algorithm>
#include <cmath>

#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/kinematics/constraint.h"
#include "core/kinematics/constraint/plane.h"
#include "core/kinematics/dynamics.h"
#include "core/model/transform.h"
#include "core/system/alloc.h"

static constexpr float FULL_FRICTION = 0.9999f;
// Below this distance along the plane, movePivot leaves the step as it is, since dividing by it
// would give a huge or infinite factor.
static constexpr float NO_DISTANCE = 0.0001f;

// The height of the plane's top face, on which the pivot lies.
static float topOf(const __VN_Model *plane)
{
    // vn_PlaneAxes leaves out the scaling, so it has to be applied here: bmax.y 0.5 and scal.y 4
    // give a height of 2.
    return plane->bmax.y * plane->scal.y;
}

// --- start

static bool actsAt(const VN_UpdElem &input, float time)
{
    return input.chapter == chapters::models && input.object && input.active &&
           input.group == VN_RELGR_TRANSFO &&
           (!input.activation ||
            VN_fcurveIntegerValue(input.activation, time, VN_READ_ANY_TIME, VN_AS_SWITCH) > 0);
}

// Starts the state afresh, though the allocated block is kept from call to call. If several planes
// act at the current frame, the last one with a point of the model above its rectangle wins,
// because each overwrites the state of the one before. Without such a plane contactModel stays
// null and the update does nothing.
void vn_animPivotConstrInit(VN_UpdNode *node)
{
    __VN_Model *model = vn_modelOf(node);
    if (!node->pivotData)
        node->pivotData = static_cast<VN_AnimPivotData *>(VN_calloc(1, sizeof(VN_AnimPivotData)));
    VN_AnimPivotData *state = node->pivotData;
    if (!model || !state)
        return;

    *state = {};
    // Zero could be the number of a real point, so "no point" needs its own value.
    state->prevContactIndex = state->contactIndex = -1;
    const float time = float(VN_frameCurrent) / VN_frameRate;
    for (int i = 0; i < node->nbInputs; ++i) {
        if (!actsAt(node->inputs[i], time))
            continue;

        __VN_Model *plane = vn_modelOf(node->inputs[i]);
        // Has to come before the search and topOf, which both read the plane's bounding box.
        VN_modelComputeBounding(plane);
        const vn_Contact contact = vn_planeLowestPoint(model, plane, VN_NO_CEILING);
        if (!contact.model)
            continue;
        state->contactModel = contact.model;
        state->contactIndex = contact.index;
        // The pivot takes its height from the plane and not from the contact, so the first update
        // also brings a floating or sunken model onto the top face.
        state->pivot = {contact.position.x, topOf(plane), contact.position.z};
        state->plane = state->prevPlane = plane;
    }
}

void VN_sceneConstraintInit(VN_UpdList *list)
{
    for (int i = 0; i < list->count; ++i)
        if (list->nodes[i].relation == VN_REL_PIVOT_PLANE)
            vn_animPivotConstrInit(&list->nodes[i]);
}

// --- rolling

// 1: the contact point is held, 0: it slides. If both models have matter, the mean counts; without matter nothing
// slides.
static float frictionBetween(const __VN_Model *a, const __VN_Model *b)
{
    // For example, 0.4 and 0.8 give 0.6.
    if (a->phyProps && b->phyProps)
        return 0.5f * (a->phyProps->mu_s + b->phyProps->mu_s);
    const __VN_DynaMatterInfo *matter = a->phyProps ? a->phyProps : b->phyProps;
    return matter ? matter->mu_s : 1.0f;
}

// The offset is a difference between two positions in the plane's axes, so it is only turned into
// the world and the plane's own position is not added.
static void moveInPlane(__VN_Model *model, const vn_PlaneAxes &axes, VN_Vector offset)
{
    const VN_Vector position = model->gtrs + axes.turned(offset);
    VN_modelSetGlobalTranslation(model, &position, VN_WHOLE_BRANCH, VN_POINTS_FOLLOW);
}

// Expresses both pivots in the axes of the new plane without moving them in the world. The former
// axes must be taken before state->plane is overwritten. As prevPlane then differs from plane,
// movePivot takes its second branch.
static void changePlane(VN_AnimPivotData *state, __VN_Model *plane)
{
    const vn_PlaneAxes former = {state->plane}, axes = {plane};
    state->prevPivot = axes.fromWorld(former.toWorld(state->prevPivot));
    state->pivot = axes.fromWorld(former.toWorld(state->pivot));
    state->prevPlane = state->plane;
    state->plane = plane;
}

// The angle above the plane in degrees, seen from the pivot
static float elevation(VN_Vector from, VN_Vector point)
{
    // VN_vectorAngle measures from the Y axis, hence the subtraction from 90: an arm of (1, 1, 0)
    // gives 45, a level one 0, and one pointing below the plane a negative angle. An arm without
    // length has no direction and counts as level.
    const VN_Vector arm = point - from;
    return length(arm) > 0.0f ? float(90.0 - 57.29577951308232 * VN_vectorAngle(&VN_yAxis, &arm)) : 0.0f;
}

// Moves the pivot to the new contact point, by the distance between the old and the new point, measured along the
// plane.
static void movePivot(VN_AnimPivotData *state, const vn_Contact &contact, VN_Vector oldPosition)
{
    const VN_Vector offset = contact.position - oldPosition;
    state->prevPivot = state->pivot;
    if (state->prevPlane == state->plane) {
        const float flat = float(std::hypot(offset.x, offset.z));
        // Stretches the step along the plane to the full distance between the points, as an edge
        // that tips over covers its whole length. With an offset of (3, -4, 0), flat is 3 and the
        // length 5, so the pivot advances by 5 in X.
        const float longer = flat > NO_DISTANCE ? length(offset) / flat : 1.0f;
        state->pivot += {offset.x * longer, 0, offset.z * longer};
    } else {
        state->pivot += offset;
        // The offset may contain a height, which must not lift the pivot off the new plane.
        state->pivot.y = topOf(state->plane);
    }

    // The old contact is saved before it is overwritten; vn_animPivotCheckTransition and
    // vn_animPivotTime compare the two.
    state->prevContactModel = state->contactModel;
    state->prevContactIndex = state->contactIndex;
    state->prevAngle = state->contactAngle;
    state->contactModel = contact.model;
    state->contactIndex = contact.index;
    state->contactAngle = elevation(state->pivot, oldPosition);
}

// Needs the state from vn_animPivotConstrInit. The old contact is first dealt with on the old
// plane, then the state changes to the new plane, and only then is the lowest point sought and
// brought to the pivot.
int vn_animModelPivotPlaneUpdate(__VN_Model *model, __VN_Model *plane, int, VN_UpdNode *node)
{
    VN_AnimPivotData *state = node->pivotData;
    VN_Vector touching;
    if (!state || !state->contactModel ||
        !vn_modelPointInWorld(state->contactModel, state->contactIndex, &touching))
        return 0;

    const float friction = frictionBetween(plane, state->contactModel);
    if (friction > FULL_FRICTION) {
        const vn_PlaneAxes former = {state->plane};
        // Puts the held point back on the pivot, so that whatever moved the model since the last
        // frame only turns it about this point. This must precede the search below, which depends
        // on where the model stands. The point is then read again, because it has moved along.
        moveInPlane(model, former, state->pivot - former.fromWorld(touching));
        vn_modelPointInWorld(state->contactModel, state->contactIndex, &touching);
    }
    if (plane != state->plane)
        changePlane(state, plane);

    const vn_PlaneAxes axes = {plane};
    const vn_Contact contact = vn_planeLowestPoint(model, plane, VN_NO_CEILING);
    if (!contact.model)
        return 0;
    // Both points are given in the axes of the new plane, to which changePlane has already
    // converted the pivot.
    if (contact.model != state->contactModel || contact.index != state->contactIndex)
        movePivot(state, contact, axes.fromWorld(touching));

    if (friction < 1.0f) {
        // Draws the pivot towards the place where the contact is now. With friction 0.25, a
        // contact at X 2 and a pivot at X 6, the pivot goes to 3; with friction 0 it meets the
        // contact and the model is moved in height only.
        state->pivot.x = contact.position.x + (state->pivot.x - contact.position.x) * friction;
        state->pivot.z = contact.position.z + (state->pivot.z - contact.position.z) * friction;
        state->pivot.y = topOf(plane);
    }
    moveInPlane(model, axes, state->pivot - contact.position);
    return 1;
}

// --- time of the change of contact points

int vn_animPivotCheckTransition(const VN_UpdNode *node)
{
    // prevContactModel is null after the start, and until movePivot has replaced a contact for the
    // first time there is no transition.
    const VN_AnimPivotData *state = node->pivotData;
    return state && state->prevContactModel &&
           (state->prevContactModel != state->contactModel || state->prevContactIndex != state->contactIndex);
}

// Estimates when within the frame step the contact changed, by dividing the step in the ratio of
// two angles. With 10 degrees before and 30 after the change, it lies a quarter of the step after
// `time`. Without a transition the end of the step is returned.
float vn_animPivotTime(VN_UpdNode *node, float time)
{
    const float step = float(VN_frameStep) / VN_frameRate;
    VN_Vector touching;
    if (!vn_animPivotCheckTransition(node) || node->nbInputs < 1 || !node->inputs[0].object ||
        !vn_modelPointInWorld(node->pivotData->contactModel, node->pivotData->contactIndex, &touching))
        return time + step;

    VN_AnimPivotData *state = node->pivotData;
    const vn_PlaneAxes axes = {vn_modelOf(node->inputs[0])};
    // Replaces the angle noted by movePivot with that of the present contact point, seen from the
    // previous pivot. Only the sizes of the angles matter for the ratio, so their signs are
    // dropped.
    state->prevAngle = std::fabs(elevation(state->prevPivot, axes.fromWorld(touching)));
    state->contactAngle = std::fabs(state->contactAngle);
    const float bothAngles = state->prevAngle + state->contactAngle;
    // If both angles are zero there is no ratio, and the middle of the step is taken.
    return time + step * (bothAngles > 0.0f ? state->prevAngle / bothAngles : 0.5f);
}
