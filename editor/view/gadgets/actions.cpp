/*
 * Carries out presses on the parts of a view. The vn_click functions have the signature of
 * VN_Gadget::act: they take a VN_ViewClick, do the work or pass it to another module, and report
 * through click->event what is left to do. Event and click are shared with the caller, and the
 * event is input and output at once: on entry its code is the mouse button, and vn_leaveNoEvent
 * and vn_leaveEvent overwrite that with -1. So the button has to be read, and a press put back
 * into the queue, before the event is left.
 */
#include "editor/view/gadgets/actions.h"
#include "core/database/elemdict.h"
#include "editor/ui/module/fcurve_setters.h"

#include <stddef.h>

#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/current_scene.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/dopesheet.h"
#include "editor/fcurve_editor.h"
#include "editor/schematic.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/keymode.h"
#include "editor/view/camera_control.h"
#include "editor/view/display_modes.h"
#include "editor/view/draw_over.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/memo_cameras.h"
#include "editor/view/settings.h"
#include "platform/gl/gl.h"

// Wipes the button and the position of the press, but value and data keep what they held.
void vn_leaveNoEvent(VN_Event *event)
{
    event->type = VN_EVENT_NONE;
    event->code = -1;
    event->x = event->y = 0;
}

// The view goes out twice, as its position in value and as a pointer in data. For a VIEW event,
// viewUnderPointer in framing.cpp casts data back to a __VN_Grafport, so it must hold nothing
// else.
void vn_leaveEvent(VN_Event *event, VN_EventType type, __VN_Grafport *view)
{
    event->type = type;
    event->value = view->position;
    event->code = -1;
    event->x = event->y = 0;
    event->data = view;
}

// Draws into the front buffer, so that the lit gadget shows at once, without a swap of buffers.
static void flash(const VN_ViewClick *click)
{
    VN_windowGadjet(click->view, click->part, /*frontBuffer=*/1);
}

// Has to come last, as both branches overwrite the event. Handlers can still use event->code
// within the argument for changed, because that is evaluated before the call.
static void finishClick(VN_ViewClick *click, bool changed)
{
    if (changed)
        vn_leaveEvent(click->event, VN_EVENT_REDRAW_WINDOW, click->view);
    else
        vn_leaveNoEvent(click->event);
}

// Puts the press back into the event queue, for code that follows the pointer from its beginning.
static void pressAgain(const VN_ViewClick *click)
{
    // Three entries go in under the button's own code: first 1 for the press, then the position. A
    // press at 300, 200 is queued as 1, 300, 200, and the reader depends on this order.
    for (const int value : {1, int(click->x), int(click->y)})
        gl::qenter(click->event->code, short(value));
}

// ---- All views ----

void vn_clickScene(VN_ViewClick *click)
{
    if (!click->view->visible)
        return vn_leaveNoEvent(click->event);

    // vn_leaveEvent sets the code to -1, so the button is kept here and put back afterwards,
    // together with the position: the receiver gets the whole press.
    const int button = click->event->code;
    vn_leaveEvent(click->event, VN_EVENT_VIEW, click->view);
    click->event->code = button;
    click->event->x = click->x;
    click->event->y = click->y;
}

void vn_clickCameraControl(VN_ViewClick *click)
{
    // The press must be queued before the handler runs, and the event cleared only afterwards,
    // since pressAgain takes the button from it.
    pressAgain(click);
    VN_ctrlButHandler(click->view, click->x, click->y);
    vn_leaveNoEvent(click->event);
}

void vn_clickSelect(VN_ViewClick *click)
{
    vn_windowHiliteToggle(click->view);
    click->event->type = VN_EVENT_NONE;
}

void vn_clickTitle(VN_ViewClick *click)
{
    flash(click);
    vn_windowTitleClick(click->view, click->event);
}

void vn_clickZoom(VN_ViewClick *click)
{
    vn_windowZoomClick(click->view, click->event);
}

void vn_clickMemoCamera(VN_ViewClick *click)
{
    finishClick(click, VN_memoCamHandle(click->view, click->event->code, click->x));
}

void vn_clickLayout(VN_ViewClick *click)
{
    flash(click);
    if (click->view->camera->viewType == VN_VIEW_SCHEMATIC)
        VN_dialogSchematicLayout(click->view, vn_currentDict());
    else
        vn_dialogLayout(click->view);
    vn_leaveNoEvent(click->event);
}

void vn_clickOneToOne(VN_ViewClick *click)
{
    // Without a fitted picture there is nothing to reset, so the gadget doesn't even light up.
    if (!click->view->camera->pictureFit)
        return;

    flash(click);
    const int button = click->event->code;
    // Other buttons light the gadget but leave the camera alone.
    if (button != gl::MIDDLEMOUSE && button != gl::LEFTMOUSE)
        return vn_leaveNoEvent(click->event);
    VN_dovViewReset(click->view);
    vn_leaveEvent(click->event, VN_EVENT_REDRAW_VIEW, click->view);
}

// Undoes what framing or the user has done to the clipping planes. If there are no defaults for
// this kind of view, usual is not used and the planes stay. The next perspective framing sees a
// near plane other than the one it left and starts from this one.
void vn_clickClip(VN_ViewClick *click)
{
    flash(click);
    VN_Camera usual, *camera = click->view->camera;
    if (VN_camGetDefaultFromId(camera->viewType, &usual)) {
        camera->nearPlane = usual.nearPlane;
        camera->farPlane = usual.farPlane;
    }
    vn_leaveEvent(click->event, VN_EVENT_REDRAW_WINDOW, click->view);
}

void vn_clickDisplaySetup(VN_ViewClick *click)
{
    flash(click);
    finishClick(click, VN_displayModeSetup(click->view, click->event));
}

void vn_clickDisplayMode(VN_ViewClick *click)
{
    flash(click);
    finishClick(click, VN_displayModeHandle(click->view, click->event));
}

// The part itself names the axis: VN_orthoCamSetInterest subtracts VN_PART_X, so VN_PART_Y picks
// row 1 of the model's matrix. The window is redrawn even if that call only shows a warning.
void vn_clickAxis(VN_ViewClick *click)
{
    flash(click);
    VN_orthoCamSetInterest(click->view, click->part);
    vn_leaveEvent(click->event, VN_EVENT_REDRAW_WINDOW, click->view);
}

// ---- F-curve editor ----

void vn_clickCurveList(VN_ViewClick *click)
{
    vn_fcvTxtLstHandler(click->view, click->x, click->y);
    vn_leaveNoEvent(click->event);
}

// Each module has its own modes for editing keys.
void vn_clickKeyMode(VN_ViewClick *click)
{
    // Rows are found by part, but columns are indexed with VN_active directly, so their order has
    // to follow the module numbers.
    static const struct {
        VN_ViewPart part;
        void (*begin[5])(); // Model, Motion, Actor, Matter, Tools
    } modes[] = {
        {VN_PART_CPTAG,
         {VN_modSetCutPasteKeyMode, VN_motSetCutPasteKeyMode, VN_actSetCutPasteKeyMode,
          VN_matSetCutPasteKeyMode, VN_tolSetCutPasteKeyMode}},
        {VN_PART_SLOPE,
         {VN_modSetSlopeManagementMode, VN_motSetSlopeManagementMode, VN_actSetSlopeManagementMode,
          VN_matSetSlopeManagementMode, VN_tolSetSlopeManagementMode}},
        {VN_PART_INTERP,
         {VN_modSetInterpManagementMode, VN_motSetInterpManagementMode, VN_actSetInterpManagementMode,
          VN_matSetInterpManagementMode, VN_tolSetInterpManagementMode}},
        {VN_PART_SETKEY,
         {VN_modSetSetKeyMode, VN_motSetSetKeyMode, VN_actSetSetKeyMode, VN_matSetSetKeyMode,
          VN_tolSetSetKeyMode}},
        {VN_PART_EDITKEY,
         {VN_modSetEditKeyMode, VN_motSetEditKeyMode, VN_actSetEditKeyMode, VN_matSetEditKeyMode,
          VN_tolSetEditKeyMode}},
        {VN_PART_EDITTAG,
         {VN_modSetEditTagMode, VN_motSetEditTagMode, VN_actSetEditTagMode, VN_matSetEditTagMode,
          VN_tolSetEditTagMode}},
        {VN_PART_EDITFCV,
         {VN_modSetEditFcvMode, VN_motSetEditFcvMode, VN_actSetEditFcvMode, VN_matSetEditFcvMode,
          VN_tolSetEditFcvMode}}};

    flash(click);
    // The range check keeps other values of VN_active from indexing past the five columns; then no
    // mode begins.
    for (const auto &mode : modes)
        if (mode.part == click->part && VN_active >= VN_MODULE_MODEL && VN_active <= VN_MODULE_TOOLS)
            mode.begin[VN_active]();
    vn_leaveNoEvent(click->event);
}

void vn_clickSnapshot(VN_ViewClick *click)
{
    flash(click);
    VN_snapshotSelectedFcvs();
    vn_leaveNoEvent(click->event);
}

void vn_clickSwap(VN_ViewClick *click)
{
    flash(click);
    VN_swapSelectedFcvsToAux();
    vn_leaveNoEvent(click->event);
}

void vn_clickInterpolation(VN_ViewClick *click)
{
    // The place in this array is the number handed to VN_setSelectedFcurveInterp, VN_PART_SPL
    // giving 2, so entries can't be reordered freely.
    static constexpr VN_ViewPart byNumber[] = {VN_PART_CON, VN_PART_LIN, VN_PART_SPL, VN_PART_SL0,
                                               VN_PART_PLA};
    flash(click);
    for (int i = 0; i < 5; ++i)
        if (byNumber[i] == click->part)
            VN_setSelectedFcurveInterp(i);
    vn_leaveNoEvent(click->event);
}

// ---- Schematic ----

void vn_clickSort(VN_ViewClick *click)
{
    flash(click);
    VN_schematicSort(click->view, vn_currentDict(), click->part == VN_PART_CLEAN);
    vn_leaveNoEvent(click->event);
}

void vn_clickSchematicModes(VN_ViewClick *click)
{
    flash(click);
    finishClick(click, vn_windowPopupSchematic(click->view));
}

void vn_clickOpenClose(VN_ViewClick *click)
{
    // Toggles between 0 and 1; a negative value counts as off and becomes 1.
    VN_schematicMode = VN_schematicMode <= 0;
    if (VN_schematicMode)
        VN_superModeOff(/*refresh=*/1);
    flash(click);
    if (VN_schematicMode) {
        vn_schemShowButtons();
        VN_displayStatusMessage("The middle button closes nodes, the left one opens.");
    } else {
        VN_displayMessages(VN_supraMode);
    }
    vn_leaveNoEvent(click->event);
}

void vn_clickDefaultColours(VN_ViewClick *click)
{
    flash(click);
    VN_schemSetDefaultColors();
    vn_leaveNoEvent(click->event);
}

// ---- Dope sheet ----

void vn_clickDopeSheet(VN_ViewClick *click)
{
    // VN_PART_DOPE_SETUP has no row here: it opens its dialogue below, and the loop then finds
    // nothing to do.
    static constexpr struct {
        VN_ViewPart part;
        VN_DopeOper operation;
    } operations[] = {{VN_PART_LINK, VN_DOPE_LINK},      {VN_PART_UNLINK, VN_DOPE_UNLINK},
                      {VN_PART_COPY, VN_DOPE_COPY},      {VN_PART_CUT, VN_DOPE_CUT},
                      {VN_PART_PASTE, VN_DOPE_PASTE},    {VN_PART_CLEAR, VN_DOPE_CLEAR},
                      {VN_PART_ACTIV, VN_DOPE_ACTIVATE}, {VN_PART_DEACT, VN_DOPE_DEACTIVATE}};

    flash(click);
    if (click->part == VN_PART_DOPE_SETUP)
        VN_dopeSetupDialogue();
    for (const auto &each : operations)
        if (each.part == click->part)
            VN_dopeItemOper(each.operation);
    vn_leaveEvent(click->event, VN_EVENT_REDRAW_LAYOUT, click->view);
}

// ---- Spreadsheet ----

static void updateSpreadsheet(__VN_Grafport *view)
{
    // No redraw is needed here, because vn_clickSpreadsheet ends by leaving a redraw event.
    VN_sprdExec(view, vn_currentDict(), /*redraw=*/0);
    // The keys are read only after the update has run, so both must still be held down then.
    if (gl::getbutton(gl::LEFTALTKEY) && gl::getbutton(gl::LEFTCTRLKEY))
        vn_sprdWriteResultContent(view);
}

void vn_clickSpreadsheet(VN_ViewClick *click)
{
    __VN_Grafport *view = click->view;
    // The right button makes selecting and deselecting pass 1 instead of 0; the other parts ignore
    // it.
    const int all = click->event->code == gl::RIGHTMOUSE;
    flash(click);
    switch (click->part) {
    case VN_PART_SPRD_SETUP:
        VN_sprdSetupDialogue(view->sprdSetup);
        break;
    case VN_PART_QUERY:
        // Takes the address of the view's pointer, unlike the other two dialogues, so it is able
        // to put another setup in its place.
        VN_sprdQueryDialogue(&view->sprdSetup);
        break;
    case VN_PART_COLUMNS:
    case VN_PART_SORT:
        VN_sprdSprdSetupDialogue(view->sprdSetup, nullptr, click->part == VN_PART_SORT);
        break;
    case VN_PART_UPDATE:
        updateSpreadsheet(view);
        break;
    case VN_PART_SEL:
        VN_sprdSprdSelectElems(view, all);
        break;
    case VN_PART_DESEL:
        VN_sprdSprdDeselectElems(view, all);
        break;
    default:
        break;
    }
    finishClick(click, /*changed=*/true);
}

void vn_clickQueries(VN_ViewClick *click)
{
    flash(click);
    finishClick(click, vn_windowPopupSprdSetup(click->view));
}
