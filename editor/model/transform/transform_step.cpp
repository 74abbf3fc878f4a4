// What the mouse or the numbers of a dialog ask for in one pass of a transformation

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/database/settings.h"
#include "core/dialog/dialog.h"
#include "core/matter/camera.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model_types.h"
#include "core/model/scaling.h"
#include "core/model/transform.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "dialogs/rotation.h"
#include "dialogs/scaling.h"
#include "dialogs/translation.h"
#include "editor/devices/tablet.h"
#include "editor/model/transform.h"
#include "editor/model/transform/step.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

// State shared by the steps of one transformation: the last pointer position, the scale
// accumulated so far, and the world vectors that one pixel to the right or up stands for.
// VN_initTransform must set it before the first step. After that, pointerMotion advances the
// position and vn_scaleStep the scale, so each step returns only the change since the one before.
VN_TransformState vn_transform = {.lastX = 0, .lastY = 0, .scale = {1, 1, 1}, .stepX = {}, .stepY = {}};

static constexpr float RADIANS = 0.0174532925f;

// ---- Buttons ----

HeldButtons vn_heldButtons()
{
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    return {vn_isPressed(gl::LEFTMOUSE), vn_isPressed(gl::MIDDLEMOUSE), vn_isPressed(gl::RIGHTMOUSE)};
}

// A short click may be over before the buttons are polled. The press being handled then tells
// which button it was; for events outside a view the result stays empty.
HeldButtons vn_dragButtons()
{
    const HeldButtons held = vn_heldButtons();
    const VN_Event &press = *VN_activeEvent;
    if (held.any() || press.type != VN_EVENT_VIEW)
        return held;
    return {press.code == gl::LEFTMOUSE, press.code == gl::MIDDLEMOUSE, press.code == gl::RIGHTMOUSE};
}

// Right wins over middle if both are held, and the left button alone leaves both directions free.
int vn_dragDirections(HeldButtons held)
{
    return held.right ? DRAG_ACROSS : held.middle ? DRAG_UP : DRAG_FREELY;
}

// Both settings are exchanged rather than just set, so the destructor can put back whatever was
// there before. The view may have no gprops or glbVar, in which case only VN_interactive changes.
Dragging::Dragging(__VN_Grafport *view)
    : shared(view->gprops ? view->gprops->glbVar : nullptr), interactive(std::exchange(VN_interactive, 1))
{
    if (shared)
        optimize = std::exchange(shared->do_optimize, 1);
    // Has to precede the block below, which replaces the pointer position recorded here with that
    // of the press.
    VN_initTransform(view);

    // The pointer may have moved between the press and the moment when the program reads it.
    if (const VN_Event &press = *VN_activeEvent;
        press.type == VN_EVENT_VIEW && press.data == view && (press.x || press.y)) {
        vn_transform.lastX = int16_t(press.x);
        vn_transform.lastY = int16_t(press.y);
    }
}

Dragging::~Dragging()
{
    if (shared)
        shared->do_optimize = optimize;
    VN_interactive = interactive;
}

// ---- Pixels in the world ----

static VN_Vector rowOf(const float matrix[4][4], int row)
{
    return {matrix[row][0], matrix[row][1], matrix[row][2]};
}

// Measures a pixel at the distance of the interest: farther away it covers more.
static void measurePixelInPerspective(__VN_Grafport *view)
{
    const VN_Irect &area = view->viewport;
    const int x = (area.xmin + area.xmax) / 2, y = (area.ymin + area.ymax) / 2;
    VN_Vector middle = view->camera->interest, across = middle, up = middle;
    // If one of the three points can't be found, both steps become zero and dragging moves
    // nothing.
    const bool known = VN_screenToWorld(view, x, y, &middle) == 0 &&
                       VN_screenToWorld(view, x + 1, y, &across) == 0 &&
                       VN_screenToWorld(view, x, y + 1, &up) == 0;
    vn_transform.stepX = known ? across - middle : VN_Vector{};
    vn_transform.stepY = known ? up - middle : VN_Vector{};
}

static void measurePixel(__VN_Grafport *view)
{
    VN_Camera *camera = view->camera;
    // At least 1, so that a collapsed viewport doesn't cause a division by zero.
    const float height = float(std::max(view->viewport.ymax - view->viewport.ymin, 1));
    // In these views fov is the visible height in world units. With a fov of 100, a height of 500
    // pixels and an aspectScale of 1.5, a pixel covers 0.2 units upward and 0.3 across.
    const float up = camera->fov / height, across = up * camera->aspectScale;
    const bool turned = view->ctrlCam && std::fabs(view->ctrlCam->angle) > 0.0001f;

    switch (camera->viewType) {
    case VN_VIEW_PERSPECTIVE:
        return measurePixelInPerspective(view);
    case VN_VIEW_FRONT:
    case VN_VIEW_TOP:
    case VN_VIEW_RIGHT:
    case VN_VIEW_ORTHOGRAPHIC:
        if (turned || camera->viewType == VN_VIEW_ORTHOGRAPHIC) {
            // The view is not aligned with the world's axes, so the first two rows of the camera's
            // matrix supply the directions of right and up.
            float axes[4][4];
            VN_camMat(camera, axes);
            vn_transform.stepX = rowOf(axes, 0) * across;
            vn_transform.stepY = rowOf(axes, 1) * up;
            return;
        }
        // Seen from the top, moving the pointer up leads toward -Z; seen from the right, moving it
        // to the right does.
        if (camera->viewType == VN_VIEW_TOP) {
            vn_transform.stepX = {across, 0, 0};
            vn_transform.stepY = {0, 0, -up};
            return;
        }
        if (camera->viewType == VN_VIEW_RIGHT) {
            vn_transform.stepX = {0, 0, -across};
            vn_transform.stepY = {0, up, 0};
            return;
        }
        [[fallthrough]];
    case VN_VIEW_FCURVES:
    case VN_VIEW_SCHEMATIC:
        vn_transform.stepX = {across, 0, 0};
        vn_transform.stepY = {0, up, 0};
        return;
    default: // dope sheets and spreadsheets have no 3D space
        vn_transform.stepX = vn_transform.stepY = {};
    }
}

void VN_initTransform(__VN_Grafport *view)
{
    measurePixel(view);
    vn_transform.lastX = int16_t(gl::getvaluator(VN_coordx));
    vn_transform.lastY = int16_t(gl::getvaluator(VN_coordy));
    vn_transform.scale = {1, 1, 1};
}

// ---- The mouse ----

struct Motion {
    float across, up; // pixels
};

// Consumes the motion: a second call in the same pass would return about zero, so call it once and
// share the result.
static Motion pointerMotion()
{
    const auto since = [](int now, int16_t &last) {
        // The narrowing lets the difference survive a coordinate that overflows 16 bits. If the
        // last position was stored as -32768 and the pointer is now at 32770, the difference of
        // 65538 becomes 2.
        const auto difference = int16_t(now - last);
        last = int16_t(now);
        return float(difference);
    };
    const float across = since(gl::getvaluator(VN_coordx), vn_transform.lastX);
    return {across, since(gl::getvaluator(VN_coordy), vn_transform.lastY)};
}

// Moving right or up increases the value.
static float mouseAmount(float fixedStep)
{
    // Fixed steps and typed input leave the recorded pointer position alone.
    switch (VN_glbManip.inputKind) {
    case VN_INPUT_STEP_UP:
        return fixedStep;
    case VN_INPUT_STEP_DOWN:
        return -fixedStep;
    case VN_INPUT_TYPED:
        return 0;
    default:
        const Motion motion = pointerMotion();
        // Both directions count together: 5 pixels right and 2 down give 3.
        return motion.across + motion.up;
    }
}

// In the order of VN_glbIncrem
enum : int { SCALING, ROTATION, TRANSLATION };
// Second index of VN_glbIncrem. NORMAL applies where the buttons select axes, the other three
// where they select the speed.
enum : int { NORMAL, SLOW, MEDIUM, FAST };

// Speeds add up, so left and right together give SLOW plus FAST; no button gives 0.
static float bySpeed(HeldButtons held, const float increments[4])
{
    return (held.left ? increments[SLOW] : 0) + (held.middle ? increments[MEDIUM] : 0) +
           (held.right ? increments[FAST] : 0);
}

// The buttons select the axes or, if the group is a single axis, the speed. While the key of a transformation is held,
// the button has selected the single axis already, and all axes have the same speed.
static VN_Vector byButtons(int group, HeldButtons held, const float increments[4])
{
    const bool isKeyHeld = VN_supraMode >= VN_KEYMODE_SCALE && VN_supraMode <= VN_KEYMODE_TRANSLATION;
    const float normal = increments[NORMAL], speed = isKeyHeld ? normal : bySpeed(held, increments);
    switch (group) {
    case VN_ALL_AXES:
        return {held.left ? normal : 0, held.middle ? normal : 0, held.right ? normal : 0};
    case VN_ONLY_X:
        return {speed, 0, 0};
    case VN_ONLY_Y:
        return {0, speed, 0};
    case VN_ONLY_Z:
        return {0, 0, speed};
    default:
        return {};
    }
}

// ---- Numbers of a dialog ----

static bool askNumbers(int number, VN_Vector *values, int *absolute)
{
    using enum dialogs::translation::Item; // the other two dialogs have the same items
    *absolute = 0;
    __VN_Dialog *dialog = VN_dialogOpen(number);
    if (!dialog)
        return false;

    VN_dialogDraw(dialog);
    int item = 0;
    // Other items, such as the number fields, keep the dialog open. On cancel the values stay as
    // the caller set them, and absolute is already 0.
    while (item != RELATIVE && item != ABSOLUTE && item != CANCEL)
        item = VN_dialogGetEvent(dialog);
    VN_dialogClose(dialog);
    if (item == CANCEL)
        return false;

    *values = {VN_getTexedFloat(dialog, X), VN_getTexedFloat(dialog, Y), VN_getTexedFloat(dialog, Z)};
    *absolute = item == ABSOLUTE;
    return true;
}

// ---- Scaling ----

// Scales the other axes so that the volume stays the same.
static void keepVolume(bool x, bool y, bool z, const VN_Vector &former, VN_Vector *scale)
{
    // With no axis or all three chosen, there is nothing to compensate or nothing left to
    // compensate with.
    const int chosen = int(x) + int(y) + int(z);
    if (chosen == 0 || chosen == 3)
        return;
    const float growth =
        (x ? scale->x / former.x : 1) * (y ? scale->y / former.y : 1) * (z ? scale->z / former.z : 1);
    // The compensation is shared by the remaining axes. If x alone grows from 1 to 4, y and z are
    // each multiplied by 1 / sqrt(4) = 0.5; if x and y both double, z is multiplied by 1/4. The
    // absolute value keeps a mirrored axis from mirroring the others.
    const float factor = chosen == 2 ? 1 / std::fabs(growth) : 1 / std::sqrt(std::fabs(growth));
    // A growth of 0 has no finite counterpart, so the other axes are left as they are.
    if (!std::isfinite(factor))
        return;
    scale->x *= x ? 1 : factor;
    scale->y *= y ? 1 : factor;
    scale->z *= z ? 1 : factor;
}

// The accumulated scale is the divisor of the next step, so no axis may reach zero.
static VN_Vector awayFrom0(const VN_Vector &scale)
{
    return {vn_keepFromZero(scale.x, 0.0001f), vn_keepFromZero(scale.y, 0.0001f),
            vn_keepFromZero(scale.z, 0.0001f)};
}

static VN_Vector scaleIncrease(int group, HeldButtons held)
{
    const float *increments = VN_glbIncrem[SCALING];
    // In uniform mode one button, or all three, scales every axis at the speed of the buttons.
    // Exactly two buttons scale only the two axes that they stand for.
    if (group == VN_ALL_AXES && VN_glbManip.scaleMode == VN_MANIP_UNI &&
        int(held.left) + int(held.middle) + int(held.right) != 2) {
        const float speed = bySpeed(held, increments);
        return {speed, speed, speed};
    }
    return byButtons(group, held, increments);
}

// Returns nonzero if the factors are absolute sizes, otherwise 0 for factors relative to the
// previous pass. isAccepted is written only for typed input, so the caller must initialize it.
int vn_scaleStep(int group, HeldButtons held, VN_Vector *factors, int *isAccepted)
{
    const VN_Vector former = vn_transform.scale;
    VN_Vector scale = former;
    if (VN_glbManip.inputKind == VN_INPUT_TYPED) {
        int absolute;
        *factors = {1, 1, 1};
        *isAccepted = askNumbers(dialogs::scaling::DIALOG, factors, &absolute);
        // Absolute sizes and a cancelled dialog leave the accumulated scale untouched.
        if (absolute || !*isAccepted)
            return absolute;
        scale = {former.x * factors->x, former.y * factors->y, former.z * factors->z};
    } else {
        // The increase is added to the total, so equal motions add equal amounts. If two passes
        // each add 0.1, the total goes from 1 to 1.1 to 1.2, and the factors returned are 1.1 and
        // about 1.091.
        scale += scaleIncrease(group, held) * mouseAmount(/*fixedStep=*/0.1f);
    }

    scale = awayFrom0(scale);
    if (VN_glbManip.scaleMode == VN_MANIP_VOL && VN_glbManip.inputKind != VN_INPUT_TYPED) {
        const bool all = group == VN_ALL_AXES;
        keepVolume(all ? held.left : group == VN_ONLY_X, all ? held.middle : group == VN_ONLY_Y,
                   all ? held.right : group == VN_ONLY_Z, former, &scale);
        // Needed again because the compensation may have shrunk an axis that was not chosen.
        scale = awayFrom0(scale);
    }
    *factors = {scale.x / former.x, scale.y / former.y, scale.z / former.z};
    vn_transform.scale = scale;
    return 0;
}

// ---- Rotation and translation ----

int vn_rotationStep(int group, HeldButtons held, VN_Vector *angles, int *isAccepted)
{
    *angles = {};
    // The dialog takes degrees, while callers receive radians whether the angles are absolute or
    // relative. A cancelled dialog leaves them all zero.
    if (VN_glbManip.inputKind == VN_INPUT_TYPED) {
        int absolute;
        *isAccepted = askNumbers(dialogs::rotation::DIALOG, angles, &absolute);
        *angles *= RADIANS;
        return absolute;
    }
    *angles = byButtons(group, held, VN_glbIncrem[ROTATION]) * mouseAmount(/*fixedStep=*/0.05f);
    return 0;
}

// The pointer's motion in a blocked direction is consumed too, so it doesn't catch up later.
VN_Vector vn_dragStep(int directions)
{
    const Motion motion = pointerMotion();
    return vn_transform.stepX * (directions & DRAG_ACROSS ? motion.across : 0) +
           vn_transform.stepY * (directions & DRAG_UP ? motion.up : 0);
}

int vn_translationStep(int group, HeldButtons held, int directions, VN_Vector *delta, int *isAccepted)
{
    *delta = {};
    switch (VN_glbManip.inputKind) {
    case VN_INPUT_TYPED: {
        int absolute;
        *isAccepted = askNumbers(dialogs::translation::DIALOG, delta, &absolute);
        return absolute;
    }
    // A single axis takes its share of the free motion and ignores the directions. In an unturned
    // top view, dragging up with VN_ONLY_Z gives a negative z; in an unturned front view the same
    // drag gives 0.
    case VN_INPUT_DRAG:
        *delta = vn_dragStep(group == VN_ALL_AXES ? directions : DRAG_FREELY);
        if (group != VN_ALL_AXES)
            *delta = {group == VN_ONLY_X ? delta->x : 0, group == VN_ONLY_Y ? delta->y : 0,
                      group == VN_ONLY_Z ? delta->z : 0};
        return 0;
    default:
        *delta = byButtons(group, held, VN_glbIncrem[TRANSLATION]) * mouseAmount(/*fixedStep=*/0.1f);
        return 0;
    }
}

// Here buttons holds the directions of the drag, not the mouse buttons, which are read anew.
int VN_getTransDelta(int group, VN_Vector *delta, int buttons, int *isAccepted)
{
    return vn_translationStep(group, vn_heldButtons(), buttons, delta, isAccepted);
}

// ---- One number, typed into the panel ----

static float combined(float value, float typed, char op)
{
    switch (op) {
    case '+':
        return value + typed;
    case '-':
        return value - typed;
    case '*':
        return value * typed;
    case '/':
        return typed != 0 ? value / typed : value;
    default:
        return typed;
    }
}

// Changes one axis at most: for VN_ALL_AXES the value comes back as it was.
VN_Vector vn_movedByTyped(int group, VN_Vector value, const VN_Vector &typed, char op)
{
    if (group == VN_ONLY_X)
        value.x = combined(value.x, typed.x, op);
    else if (group == VN_ONLY_Y)
        value.y = combined(value.y, typed.y, op);
    else if (group == VN_ONLY_Z)
        value.z = combined(value.z, typed.z, op);
    return value;
}

// In volume mode the other two axes compensate: typing 4 for x turns 1, 1, 1 into 4, 0.5, 0.5.
VN_Vector vn_scaledByTyped(int group, VN_Vector value, const VN_Vector &typed, char op)
{
    const VN_Vector former = value;
    value = vn_movedByTyped(group, value, typed, op);
    if (VN_glbManip.scaleMode == VN_MANIP_VOL && value.x != 0 && value.y != 0 && value.z != 0)
        keepVolume(group == VN_ONLY_X, group == VN_ONLY_Y, group == VN_ONLY_Z, former, &value);
    return value;
}

VN_Vector vn_turnedByTyped(int group, VN_Vector value, const VN_Vector &typed, char op)
{
    // The value is in radians. A number to add or subtract is in degrees, so + with 90 adds about
    // 1.571, but a factor or divisor has no unit. Without an op, VN_directSrtHandle has converted
    // the number already.
    const bool addsDegrees = op == '+' || op == '-';
    return vn_movedByTyped(group, value, addsDegrees ? typed * RADIANS : typed, op);
}

// ---- The grid ----

GridSnap::GridSnap(const __VN_Grafport *view, int inputKind)
{
    // Only drags snap. A negative step becomes 0, which turns snapping off for that axis.
    for (int axis = 0; axis < 3; ++axis)
        if (view->grid && view->grid->snap[axis] && inputKind == VN_INPUT_DRAG)
            step[axis] = std::max(view->grid->snapStep[axis], 0.0f);
}

// Keeps state between calls, so one object must serve the whole drag. The part of the motion that
// was not carried out waits in rest; without it, a slow drag would never reach the next grid step.
VN_Vector GridSnap::operator()(VN_Vector delta)
{
    float *const values[] = {&delta.x, &delta.y, &delta.z};
    for (int axis = 0; axis < 3; ++axis) {
        if (step[axis] <= 0)
            continue;
        const float wanted = *values[axis] + rest[axis];
        float beyond = VN_myfmod(wanted, step[axis]);
        // Rounds to the nearest step. With a step of 10 and two motions of 4, the first moves
        // nothing and leaves a rest of 4. The second wants 8, which is beyond half a step, so it
        // moves 10 and leaves a rest of -2.
        if (beyond > step[axis] / 2)
            beyond -= step[axis];
        rest[axis] = beyond;
        *values[axis] = wanted - beyond;
    }
    return delta;
}
