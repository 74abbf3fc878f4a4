// The dialog for the settings of a camera: position, interest, depth of field, and the lens shaders of the scene

#include <stdio.h>

#include <algorithm>
#include <string>
#include <vector>

#include "core/database/chapters.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/camera.h"
#include "core/matter/camera/lens.h"
#include "core/matter/camera/shown_camera.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/status.h"
#include "dialogs/camera_settings.h"
#include "editor/anim/key_view.h"
#include "editor/matter/camera.h"
#include "editor/matter/udf/edited_shaders.h"
#include "editor/ui/dialog.h"
#include "editor/ui/dialog/number_fields.h"
#include "editor/ui/dialog/run_dialog.h"

namespace
{
using enum dialogs::camera_settings::Item;
constexpr int depthItems[] = {DOF_NONE, DOF_LENS, DOF_EXPLICIT}; // by VN_DepthOfField
constexpr vn_ShaderListItems shaderItems = {SHADERS, ADD, EDIT, ACTIVATE, MOVE_UP, DELETE, NAME, SET_NAME};
// One degree in radians. The camera keeps roll and field of view in radians while the dialog shows
// degrees: 45 in the field stands for about 0.785 in the camera.
constexpr float DEGREES = 0.0174532925f;
} // namespace

static int32_t vn_camDofFromLens = 0; // whether FROM_LENS is on, also when the dialog is opened again

// ---- The camera ----

static std::vector<vn_NumberField> numbersOf(VN_Camera *camera)
{
    // The same table serves for showing and storing, so a field added here works both ways. It
    // points straight into the camera, so storing changes the camera at once. The far focus and
    // out-of-focus distances are left out because they can also read "infinite".
    return {{POSITION_X, &camera->position.x, "%2.3f"},       {POSITION_Y, &camera->position.y, "%2.3f"},
            {POSITION_Z, &camera->position.z, "%2.3f"},       {INTEREST_X, &camera->interest.x, "%2.3f"},
            {INTEREST_Y, &camera->interest.y, "%2.3f"},       {INTEREST_Z, &camera->interest.z, "%2.3f"},
            {ROLL, &camera->rotation.z, "%2.3f", DEGREES},    {NEAR_PLANE, &camera->nearPlane, "%2.3f"},
            {FAR_PLANE, &camera->farPlane, "%5.3f"},          {FIELD_OF_VIEW, &camera->fov, "%2.3f", DEGREES},
            {NEAR_FOCUS, &camera->nearFocus, "%2.3f"},        {CONFUSION, &camera->maxCoc, "%2.5f"},
            {FOCAL_LENGTH, &camera->focalLength, "%3.2f"},    {F_STOP, &camera->fStop, "%3.2f"},
            {FOCUS_DISTANCE, &camera->focusDistance, "%3.2f"}};
}

// Shows a distance, or "infinite", which is stored as a distance below 0.
static void showDistance(__VN_Dialog *dialog, int item, float distance, bool infinite)
{
    // The field points to the parameter, which is enough because it is used only within this call.
    const vn_NumberField field = {item, &distance, "%2.3f"};
    if (infinite)
        VN_setTexed(dialog, item, "infinite");
    else
        vn_numberFieldsShow(dialog, {&field, 1});
}

static void storeDistance(__VN_Dialog *dialog, int item, float *distance)
{
    const vn_NumberField field = {item, distance, "%2.3f"};
    // A distance that is already -1 or less keeps its value, and others become -1: 20 gives -1, -5
    // stays -5. The result is below 0 in each case, which show() takes as infinite.
    if (vn_typedText(dialog, item) == "infinite")
        *distance = std::min(*distance, -1.0f);
    else
        vn_numberFieldsStore(dialog, {&field, 1});
}

// Computes the range in focus from the values of the lens, if the user wants that. Returns 1 if it has done so.
static int showLensFocus(__VN_Dialog *dialog)
{
    if (!vn_camDofFromLens)
        return 0;
    // The lens values come from the dialog, not the camera, so numbers that the user has just
    // typed count before they are accepted. The results also go only into the fields;
    // vn_camApplyDialog stores them later.
    const vn_LensFocus focus =
        vn_lensFocus(VN_getTexedFloat(dialog, FOCAL_LENGTH), VN_getTexedFloat(dialog, F_STOP),
                     VN_getTexedFloat(dialog, FOCUS_DISTANCE));
    // The confusion grows with the horizontal resolution of the render: 0.001 at 640 pixels gives
    // 0.64. After a change of resolution, the same lens gives another number.
    float near = focus.near, confusion = focus.largestConfusion * float(VN_defaultControl.xres);
    const vn_NumberField fields[] = {{NEAR_FOCUS, &near, "%2.3f"}, {CONFUSION, &confusion, "%2.5f"}};
    vn_numberFieldsShow(dialog, fields);
    showDistance(dialog, FAR_FOCUS, focus.far, /*infinite=*/false);
    showDistance(dialog, OUT_OF_FOCUS, focus.outOfFocus, /*infinite=*/false);
    return 1;
}

// The dialog itself holds the choice until it is applied. If neither item is on, there is no depth
// of field.
static int depthOf(__VN_Dialog *dialog)
{
    return vn_itemIsOn(dialog, DOF_LENS)       ? VN_DOF_LENS
           : vn_itemIsOn(dialog, DOF_EXPLICIT) ? VN_DOF_EXPLICIT
                                               : VN_DOF_NONE;
}

// Leaves open only the numbers that matter for the chosen depth of field and field of view. It
// reads the states of the items, so call it after they are set.
static void greyNumbers(__VN_Dialog *dialog)
{
    const int depth = depthOf(dialog);
    VN_setStateGhost(dialog, FIELD_OF_VIEW, vn_itemIsOn(dialog, AUTOMATIC_FIELD));
    for (const int item : {FOCAL_LENGTH, F_STOP, FOCUS_DISTANCE})
        VN_setStateGhost(dialog, item, depth != VN_DOF_LENS);
    for (const int item : {NEAR_FOCUS, FAR_FOCUS, CONFUSION, OUT_OF_FOCUS, FROM_LENS})
        VN_setStateGhost(dialog, item, depth != VN_DOF_EXPLICIT);
}

static void show(__VN_Dialog *dialog, VN_Camera *camera)
{
    vn_numberFieldsShow(dialog, numbersOf(camera));
    showDistance(dialog, FAR_FOCUS, camera->farFocus, camera->farFocus < 0);
    // With an infinite far focus, nothing beyond it gets out of focus, so this distance reads
    // "infinite" too, whatever the camera holds. Applying the dialog then stores it that way: 50
    // becomes -1.
    showDistance(dialog, OUT_OF_FOCUS, camera->outOfFocus, camera->outOfFocus < 0 || camera->farFocus < 0);

    // Only a camera with a node in the scene can be hidden. Without one, the item is off and
    // greyed.
    const __VN_GrafNode *node = vn_cameraNode(camera, VN_GRAF_CAMERA);
    VN_setStateItem(dialog, HIDDEN, node && node->display == VN_SHOW_HIDDEN);
    VN_setStateGhost(dialog, HIDDEN, !node);
    // The format is an index into the tables of names and aspects, so a value outside them is
    // brought to the nearest end: -1 becomes 0.
    const int format = std::clamp(camera->pictureFormat, 0, int{VN_FORMAT_CUSTOM_SIZE});
    VN_setItemTitle(dialog, FORMAT, VN_fmtName[format]);
    char aspect[32];
    snprintf(aspect, sizeof aspect, "%4.3f", double(VN_fmtAspect[format]));
    VN_setItemTitle(dialog, ASPECT, aspect);
    VN_setStateItem(dialog, AUTOMATIC_FIELD, camera->autoFov != 0);
    VN_setStateItem(dialog, OWN_FIELD, camera->autoFov == 0);
    // An unknown type counts as none, which keeps the index into depthItems within its three
    // entries.
    const int depth =
        camera->dofType == VN_DOF_LENS || camera->dofType == VN_DOF_EXPLICIT ? camera->dofType : VN_DOF_NONE;
    vn_chooseRadio(dialog, depthItems, depthItems[depth]);
    VN_setStateItem(dialog, FROM_LENS, vn_camDofFromLens);
    greyNumbers(dialog);
}

// Reads the fields back into the camera, both for OK and for a key. Format and aspect are only
// shown as titles, so they aren't stored, and visibility is left to VN_setCamera. The dialog must
// still be open.
static void vn_camApplyDialog(__VN_Dialog *dialog, VN_Camera *camera)
{
    vn_numberFieldsStore(dialog, numbersOf(camera));
    storeDistance(dialog, FAR_FOCUS, &camera->farFocus);
    storeDistance(dialog, OUT_OF_FOCUS, &camera->outOfFocus);
    camera->dofType = depthOf(dialog);
    camera->autoFov = int16_t(vn_itemIsOn(dialog, AUTOMATIC_FIELD));
}

static void saveKey(__VN_Dialog *dialog, VN_Camera *camera)
{
    // The node is looked up first, so a camera without one stays unchanged when the key is
    // refused.
    __VN_GrafNode *node = vn_cameraNode(camera, VN_GRAF_CAMERA);
    if (!node) {
        VN_displayStatusError("Cannot save key.");
        return;
    }
    // The key is made from the camera, so the fields must be stored in it first. The camera keeps
    // these values even if the dialog is cancelled afterwards.
    vn_camApplyDialog(dialog, camera);
    VN_savekeyCamera(camera, node);
}

static void handle(__VN_Dialog *dialog, VN_Camera *camera, int item)
{
    // Handles the items that aren't part of the shader list. The three depth items exclude each
    // other, and so do the two for the field of view. Apart from a key, changes stay in the dialog
    // until OK.
    if (std::count(std::begin(depthItems), std::end(depthItems), item)) {
        vn_chooseRadio(dialog, depthItems, item);
    } else if (item == AUTOMATIC_FIELD || item == OWN_FIELD) {
        VN_setStateItem(dialog, AUTOMATIC_FIELD, item == AUTOMATIC_FIELD);
        VN_setStateItem(dialog, OWN_FIELD, item == OWN_FIELD);
    } else if (item == HIDDEN) {
        vn_flipItem(dialog, HIDDEN);
    } else if (item == FROM_LENS) {
        // Takes effect at once and isn't undone by Cancel, since it is a habit of the dialog and
        // not a value of the camera.
        vn_camDofFromLens = vn_flipItem(dialog, FROM_LENS);
    } else if (item == KEY) {
        saveKey(dialog, camera);
    }
    greyNumbers(dialog);
    // Each item that can change the result of the lens formula leads to a new computation, which
    // showLensFocus skips unless FROM_LENS is on.
    for (const int lensItem : {DOF_EXPLICIT, DOF_LENS, FROM_LENS, FOCAL_LENGTH, F_STOP, FOCUS_DISTANCE})
        if (item == lensItem)
            showLensFocus(dialog);
}

// Runs the dialog from opening to closing. The camera gets the fields after OK, or earlier when a
// key is saved. A null camera is ignored silently, whereas a dialog that can't be opened is told.
void VN_setCamera(VN_Camera *camera)
{
    __VN_Dialog *dialog = camera ? VN_dialogOpen(DIALOG) : nullptr;
    if (!dialog) {
        if (camera)
            VN_displayStatusError("Cannot open the dialog!!!");
        return;
    }
    // Links the dialog to its camera while it is open. Both members are reset before it closes, so
    // the link doesn't outlast this call.
    dialog->source = camera;
    dialog->sourceKind = VN_SOURCE_CAMERA;
    show(dialog, camera);
    int item = 0;
    {
        // Lens shaders are settings of the render, not of this camera.
        vn_ShaderList shaders(dialog, shaderItems, &VN_defaultControl.tracer.mrlenshd,
                              &VN_defaultControl.tracer.mrnlnshd, VN_CHAP_CAMERA_SHADERS);
        VN_dialogDraw(dialog);
        while (item != OK && item != CANCEL) {
            item = vn_dialogGetItem(dialog);
            // The shader list sees each item first, and only what it doesn't take goes on to the
            // camera. OK and CANCEL pass through here too before the loop ends.
            if (item > 0 && !shaders.handle(item))
                handle(dialog, camera, item);
        }
        // The list must be accepted or dropped inside this block, while it and the dialog still
        // exist.
        if (item == OK)
            shaders.accept();
        else
            shaders.drop();
    }
    if (item == OK) {
        // History must be saved before the visibility and the values change, or undo would find
        // the new state instead of the former one.
        for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
            vn_grafnodeSaveHistoryDisplay(vn_cameraNode(camera, type));
        if (vn_cameraNode(camera, VN_GRAF_CAMERA))
            vn_cameraShow(camera, vn_itemIsOn(dialog, HIDDEN) ? VN_SHOW_HIDDEN : VN_SHOW_VISIBLE);
        // Must come before VN_dialogClose, because the values are read from the fields.
        vn_camApplyDialog(dialog, camera);
    }
    dialog->source = nullptr;
    dialog->sourceKind = VN_SOURCE_NONE;
    VN_dialogClose(dialog);
}
