// The camera of a view follows the mouse: around its interest, along and across its line of sight, and around its own
// axis.

#include "editor/model/transform/camera_drag.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/anim/fcurve.h"
#include "core/anim/path/path_item.h"
#include "core/anim/updlist.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/settings.h"
#include "core/kinematics/constraint.h"
#include "core/matter/camera.h"
#include "core/matter/sight.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/vector.h"
#include "core/system/vector_operators.h"
#include "editor/model/transform/step.h"
#include "editor/ui/canvas.h"
#include "editor/ui/event.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

// Null if there is no current list or the camera isn't in it. CameraDrag then treats the camera as
// one that moves no others and redraws its own view.
static __VN_GrafNode *nodeOf(VN_Camera *camera)
{
    VN_GrafList *list = vn_currentGrafList();
    return list ? VN_findGlData(list, camera, VN_GRAF_CAMERA) : nullptr;
}

// Returns whether constraints make other elements follow the camera, which VN_getConstraintUpdateList has selected. The
// camera's own keys are in the update list, too.
static bool movesOthers()
{
    // Has to run before the list is read, as the code below relies on it to fill `localUpdList`.
    if (!VN_getConstraintUpdateList(VN_RELGR_TRANSFO, /*camera=*/1))
        return false;
    VN_ElemDict *dict = vn_currentDict();
    const VN_UpdList &list = dict->localUpdList;
    // An element that isn't selected must be something other than the camera. Entries without an
    // element are passed over.
    return std::any_of(list.nodes, list.nodes + list.count, [dict](const VN_UpdNode &node) {
        const __VN_Elem *elem = vn_elementAt(dict, node);
        return elem && !elem->selected;
    });
}

// Returns why the camera goes back to its place at the next update. Null: it stays.
static const char *whyGoesBack(VN_Camera *camera)
{
    // Both the slot and the path in it can be null. The path is tested first, so a camera with a
    // path and a constraint gets the message about the path.
    __VN_Model *const *path = vn_pathSlot(camera, VN_GRAF_CAMERA);
    if (path && *path)
        return "The camera follows a path, and goes back to it.";
    return VN_edIsItemConstrained(vn_currentDict(), camera, chapters::cameras, VN_REL_CAMERA_CONSTRAINT,
                                  /*atTime=*/1, VN_frameToSec(VN_frameCurrent))
               ? "The camera follows a constraint, and goes back."
               : nullptr;
}

// `node` is found through `camera`, and `constrains` through `node`, so the class must declare
// these members in that order. Whether others follow is determined once, for the whole drag.
CameraDrag::CameraDrag(__VN_Grafport *view)
    : view(view), camera(view->camera), dragging(std::in_place, view), node(nodeOf(camera)),
      constrains(node && movesOthers())
{
}

// Ends the drag state before the last redraws, which would otherwise still run as part of the
// drag. If nothing was shown, there is nothing to redraw or report.
CameraDrag::~CameraDrag()
{
    dragging.reset();
    if (!moved)
        return;
    for (const int swap : {int(VN_REFRESH_SWAP), 0})
        refresh(VN_REFRESH_GHOSTED | swap);
    gl::winset(VN_sysid);
    // Needs a change of place: a camera that was just rolled gets no message.
    if (const char *reason = node && leftPlace ? whyGoesBack(camera) : nullptr)
        VN_statusDisplayMessage(reason, VN_SEVERITY_MESSAGE);
}

// A camera that is displayed as an object, or that moves others, changes more than its own view.
// No single view is named then.
void CameraDrag::refresh(int flags) const
{
    const bool isSeen = node && (node->display == VN_SHOW_VISIBLE || constrains);
    VN_refreshSystem(isSeen ? nullptr : view, nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_DECOR | flags);
}

// Call it after the camera has been changed: it doesn't move the camera, but passes on the offset
// by which it has moved. `leftPlace` stays set once any offset wasn't zero, even if the camera
// later returns to its start.
void CameraDrag::show(VN_Vector offset)
{
    moved = true;
    leftPlace |= offset.x != 0 || offset.y != 0 || offset.z != 0;
    VN_fastSetDirty(view);
    // Brings the followers along before the redraw. The time is in seconds: frame 30 at 25 frames
    // per second is 1.2.
    if (constrains)
        VN_sceneConstrUpdate(VN_CNSMODE_TRANSLATION, float(VN_frameCurrent) / VN_frameRate, &offset);
    VN_refreshAllControls();
    refresh(VN_REFRESH_SWAP);
}

// Moves both ends of the line of sight, so that its direction and length stay the same.
void CameraDrag::shift(VN_Vector offset)
{
    camera->position += offset;
    camera->interest += offset;
    show(offset);
}

// ---- The commands ----

static __VN_Grafport *viewOf(const VN_Event *event)
{
    // Null if the event, its view or the view's camera is missing. The commands test this before
    // they make a CameraDrag, whose constructor reads the camera through the view.
    auto *view = event ? static_cast<__VN_Grafport *>(event->data) : nullptr;
    return view && view->camera ? view : nullptr;
}

struct Pixels {
    float x, y;
};

static Pixels pointer()
{
    const int x = gl::getvaluator(VN_coordx), y = gl::getvaluator(VN_coordy);
    return {float(x), float(y)};
}

// Calls act(motion of the pointer since the last call, buttons) for as long as a button is held.
template <class Act>
static void followPointer(Act act)
{
    // Starts from where the pointer is now, not from the event, so motion before this call isn't
    // counted.
    Pixels last = pointer();
    for (HeldButtons held = vn_heldButtons(); held.any(); held = vn_heldButtons()) {
        const Pixels position = pointer();
        const Pixels offset = {position.x - last.x, position.y - last.y};
        if (offset.x == 0 && offset.y == 0)
            gl::gsync();
        else
            act(offset, held);
        // Moves on even if act() has ignored the motion, so skipped motion isn't made up for later
        // in one jump.
        last = position;
    }
}

// Turns the camera around its interest, which stays where it is. The left button turns both ways,
// the middle one changes the elevation and the right one the azimuth. A hundred pixels make 1
// radian sideways, but half a radian up or down.
void VN_tumbling(VN_Event *event)
{
    __VN_Grafport *view = viewOf(event);
    if (!view ||
        (view->camera->viewType != VN_VIEW_PERSPECTIVE && view->camera->viewType != VN_VIEW_ORTHOGRAPHIC))
        return;

    CameraDrag drag(view);
    VN_Camera *camera = drag.camera;
    followPointer([&](Pixels offset, HeldButtons held) {
        // In radians
        const float azimuth = held.left || held.right ? 0.01f * offset.x : 0;
        const float elevation = held.left || held.middle ? 0.005f * offset.y : 0;
        // Happens when the motion is across what the button controls, such as sideways with the
        // middle button. Nothing has to be redrawn then.
        if (azimuth == 0 && elevation == 0)
            return;
        // vn_orbitSight changes the position in place, so the old one is kept to find the offset
        // for the followers.
        const VN_Vector former = camera->position;
        vn_orbitSight(&camera->position, camera->interest, azimuth, elevation);
        drag.show(camera->position - former);
    });
}

// The point below the pointer stays there.
void VN_tracking(VN_Event *event)
{
    __VN_Grafport *view = viewOf(event);
    if (!view)
        return;

    CameraDrag drag(view);
    for (HeldButtons held = vn_heldButtons(); held.any(); held = vn_heldButtons()) {
        // The step is already an offset in space, chosen by the held buttons. The camera goes the
        // opposite way, which makes the scene follow the pointer.
        const VN_Vector offset = vn_dragStep(vn_dragDirections(held));
        if (offset.x == 0 && offset.y == 0 && offset.z == 0)
            gl::gsync();
        else
            drag.shift(-offset);
    }
}

void VN_dolly(VN_Event *event)
{
    __VN_Grafport *view = viewOf(event);
    if (!view || view->camera->mode == VN_CAMERA_ORTHOGRAPHIC)
        return;

    CameraDrag drag(view);
    VN_Camera *camera = drag.camera;
    // The division below leaves a length of 1 for distances from 1 to 100. A distance of 500 gives
    // 5, and 0.5 stays 0.5. At distance 0 the divisor is 1, so nothing is divided by zero, but the
    // camera can't move either.
    VN_Vector sight = camera->interest - camera->position; // fixed, as the camera can pass its interest
    // A unit vector, but longer in large scenes and shorter in small ones
    sight *= 1 / std::clamp(length(sight), 1.0f, 100.0f);
    followPointer([&](Pixels offset, HeldButtons held) {
        // Buttons add up here: left and middle together give 0.045.
        const float speed = (held.left ? 0.005f : 0) + (held.middle ? 0.04f : 0) + (held.right ? 0.32f : 0);
        // Vertical motion counts first, and horizontal motion only when there is none. Ten pixels
        // up with the left button and a sight of length 1 move the camera back by 0.05.
        const VN_Vector offsetAlongSight = sight * (-speed * (offset.y != 0 ? offset.y : offset.x));
        // The interest stays, so the distance to it changes, unlike in shift().
        camera->position += offsetAlongSight;
        drag.show(offsetAlongSight);
    });
}

void VN_cameraRoll(VN_Event *event)
{
    __VN_Grafport *view = viewOf(event);
    if (!view || view->camera->mode == VN_CAMERA_ORTHOGRAPHIC)
        return;

    CameraDrag drag(view);
    const VN_Irect &area = view->viewport;
    const Pixels centre = {float(area.xmin + area.xmax) / 2, float(area.ymin + area.ymax) / 2};
    followPointer([&](Pixels offset, HeldButtons held) {
        constexpr float nearest = 5; // to the centre: nearer than that, one pixel would be a large rotation
        const Pixels position = pointer();
        const Pixels arm = {position.x - centre.x, position.y - centre.y};
        const float distance = std::hypot(arm.x, arm.y);
        if (distance < nearest)
            return;
        // One button decides, unlike in VN_dolly: left before right, and the middle one alone
        // gives 1.
        const float speed = held.left ? 0.1f : held.right ? 2.5f : 1;
        // The angle that the motion spans as seen from the centre: 10 pixels at a distance of 100
        // are about 0.1 radians before the speed is applied, and the same motion further out turns
        // less.
        const float turn = std::atan2(std::hypot(offset.x, offset.y), distance) * speed;
        // The sign of the cross product of the former arm and the present one. From (10, 0) to
        // (10, 5) it is 10 * 5 - 0 * 10 = 50, which is anticlockwise, and rotation.z decreases.
        const bool anticlockwise = (arm.x - offset.x) * arm.y - (arm.y - offset.y) * arm.x > 0;
        drag.camera->rotation.z += anticlockwise ? -turn : turn;
        // A zero offset redraws the view but leaves `leftPlace` alone, since rolling doesn't move
        // the camera.
        drag.show({});
    });
}
