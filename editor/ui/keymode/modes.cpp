// The meaning of the held-key modes. The table at the end has a row for each mode: its help, what happens when the key
// is pressed or released, and what clicks do meanwhile. The number of a mode is in keymode.h, and its default key in
// held_keys.cpp.

#include <algorithm>
#include <iterator>

#include "core/anim/updlist.h"
#include "core/database/shown_parts.h"
#include "core/matter/camera.h"
#include "core/model/active_module.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "core/system/manipulation.h"
#include "core/system/status.h"
#include "editor/anim/playback.h"
#include "editor/database/scenefile.h"
#include "editor/fcurve_editor.h"
#include "editor/geometry/mesh_command.h"
#include "editor/geometry/model_command.h"
#include "editor/model/transform.h"
#include "editor/spreadsheet.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/play_box.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/keymode/keys.h"
#include "editor/ui/menu.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/status.h"
#include "editor/view/fastplay.h"
#include "editor/view/framing.h"
#include "editor/view/gadgets.h"
#include "editor/view/layout.h"
#include "editor/view/memo_cameras.h"
#include "editor/view/refresh.h"
#include "editor/view/view.h"
#include "platform/gl/gl.h"

namespace
{

// The button texts default to empty strings, not null. A row that gives only a status therefore
// still blanks all three mouse texts when show() writes it.
struct Help {
    const char *status = nullptr; // null: the status area stays as it is
    const char *left = "", *middle = "", *right = "";
};

// Besides testing `needs` against the allowed commands, VN_checkSupra compares it as a whole with
// VN_KEYS_HISTORY and VN_KEYS_SELECT. A row that combined either with another bit would lose its
// special treatment in spreadsheets.
struct Click {
    int needs = 0;                          // VN_KEYS_: a command must allow this
    void (*act)(VN_Event *press) = nullptr; // null: the click does what it does without the key
    const char *refusal = nullptr;          // shown in spreadsheets, where the mode has no effect
};

// Some modes act when their keys go down or up, others while they are held. Actions that take long or ask questions are
// done by the running module: `enter` sends it a fast key, and the module then calls `command`.
struct Mode {
    // Must equal the index of the row, because modeOf() uses the number as an index; isInOrder()
    // checks this.
    VN_TSupraMode mode;
    Help help = {};
    void (*showHelp)() = nullptr; // used instead of `help` if the text depends on more than the mode
    // Runs when the key goes down. It runs again on key repeats, unless actsWhileHeld() is true
    // for the row.
    void (*enter)(VN_TSupraMode mode) = nullptr;
    // Found by the code of the event, not by VN_supraMode, so a mode can have its work done by the
    // command of another row.
    void (*command)(const VN_Event &key) = nullptr;
    Click click = {}; // for clicks in views
    void (*leave)() = nullptr;
};

} // namespace

// ---- Help ----

static void show(const Help &help)
{
    // Returns before the mouse texts too, so entering a mode without help, such as
    // VN_KEYMODE_MODEL, leaves the whole area as it was.
    if (!help.status)
        return;
    VN_statusDisplayMessage(help.status, VN_SEVERITY_STATUS);
    VN_statusDisplayMouse(help.left, help.middle, help.right);
}

// Help for when no mode is on. modeOf() maps numbers outside the table to the same row, so they
// end up here as well.
static void showModuleHelp()
{
    // Indexed by VN_active, so the order must follow the numbers of the modules.
    static void (*const modules[])() = {VN_mdlStatusMessages, VN_scnmodStatus, VN_actorStatus, VN_mtrstatus};

    // Clears the area first, since a module without a function in the array would otherwise keep
    // the help of the mode just left.
    show({""});
    if (VN_activeCanvas && VN_activeCanvas->transformOn)
        VN_modeBoxRefresh();
    else if (VN_active >= 0 && VN_active < static_cast<int>(std::size(modules)))
        modules[VN_active]();
}

static void showSelectHelp()
{
    // The status comes from a call made each time the help is shown, which the constexpr table
    // could not hold.
    show({VN_selectedString("Select Object"), "Toggle Node", "Toggle Branch", "Toggle Tree"});
}

static void showDeleteHelp()
{
    static constexpr char points[] = "Delete Tagged Points";
    // With tagged points as the target, all three buttons do the same, so the text is repeated for
    // each of them.
    show(VN_glbManip.target == VN_MANIP_TAG
             ? Help{points, points, points, points}
             : Help{"Delete Object", "Delete Node", "Delete Branch", "Delete Tree"});
}

static void showCopyHelp()
{
    static constexpr char points[] = "Duplicate Tagged Points", polygons[] = "Duplicate Selected Polys";
    switch (VN_glbManip.target) {
    case VN_MANIP_TAG:
        return show({"Tagged Points to Duplicate", points, points, points});
    case VN_MANIP_POL:
        return show({"Selected Polygons to Duplicate", polygons, polygons, polygons});
    default:
        return show({"Select Object to Duplicate", "Duplicate Node", "Duplicate Branch", "Duplicate Tree"});
    }
}

// Names the state that holding the key will set
static void showUpdateHelp()
{
    // Relies on vn_enterSupraMode showing help before it calls `enter`. If interactive update is
    // on, the flag is still set here, the text says "Non-Interactive Update", and flipUpdate then
    // turns it off.
    VN_statusDisplayMessage(VN_glbManip.interactiveUpdate ? "Non-Interactive Update" : "Interactive Update",
                            VN_SEVERITY_STATUS);
}

// ---- Keys that the running module handles ----

static void send(VN_TSupraMode mode)
{
    if (!VN_activeEvent)
        return;
    // Rewrites the event being handled instead of queueing a new one. The code is what VN_fastKey
    // later uses to find the row whose command runs.
    VN_activeEvent->type = VN_EVENT_FASTKEY;
    VN_activeEvent->code = mode;
    // Only x is taken from the mouse; y and the other fields keep what the event already held.
    VN_activeEvent->x = gl::getvaluator(gl::MOUSEX);
}

// For rows that have no command of their own: their own number would make VN_fastKey do nothing,
// so the number of the row with the command is sent instead.
template <VN_TSupraMode Other>
static void sendAs(VN_TSupraMode)
{
    send(Other);
}

// Steps by frames, or by keys of the animation if this is on in the play box
template <VN_TSupraMode ToKey>
static void sendStep(VN_TSupraMode mode)
{
    // For the next-frame key this sends VN_KEYMODE_NEXTKEY while VN_actKeyfrm is set, which ends
    // in jumpToKey<true>, and otherwise VN_KEYMODE_NEXTFRAME, which ends in step<1, 0, 0, 0>.
    send(VN_actKeyfrm ? ToKey : mode);
}

// The flags are template arguments because `command` is a plain function pointer and receives only
// the event.
template <int Next, int Previous, int First, int Last>
static void step(const VN_Event &)
{
    VN_sceneStepFrame(Next, Previous, First, Last);
}

template <bool IsNext>
static void jumpToKey(const VN_Event &)
{
    // This call chooses the key; the call after it has all flags at 0 and so asks for no further
    // step.
    VN_nextKeyDisplay(IsNext, VN_actLoop, /*refresh=*/1);
    VN_sceneStepFrame(/*next=*/0, /*previous=*/0, /*first=*/0, /*last=*/0);
}

// Marks the fast playback as dirty, but only if one is active. Both refresh commands do this
// before they update or redraw.
static void forgetPlayback()
{
    if (VN_fastPlayBackActive)
        VN_fastSetDirty();
}

// The spreadsheet is refreshed last, so that it follows the deformation update and the frame call.
// The null argument names no particular spreadsheet.
static void refreshScene(const VN_Event &)
{
    forgetPlayback();
    VN_updateDeformation();
    VN_sceneStepFrame(/*next=*/0, /*previous=*/0, /*first=*/0, /*last=*/0);
    VN_sprdRefreshSprdView(nullptr);
}

static void refreshAll(const VN_Event &)
{
    // The dirty marks are set before the redraw, so that they are already in place when
    // VN_redrawEverything runs.
    VN_sprdSetSprdDirty(nullptr);
    forgetPlayback();
    VN_redrawEverything(/*restoreColourMap=*/1);
}

static void selectByName(const VN_Event &)
{
    // The selection buttons are shown after the dialog call, so that they can reflect what was
    // chosen in it.
    VN_dialogInfoElemInDatabase();
    vn_showSelectionButtons();
}

// Frames one view, or all views if VN_supraMode, which VN_autozoom reads, is one of the ...ALL modes
template <bool AllNodes>
static void frameViews(const VN_Event &)
{
    // `allViews` stays 0 even for the ...ALL modes. Their keys send the code of the single-window
    // mode, so the event cannot tell the two apart and only VN_supraMode can.
    VN_autozoom(nullptr, nullptr, /*schematic=*/0, AllNodes, /*allViews=*/0);
}

// The position of a key is the number of its camera slot, so the order must follow
// VN_KEYMODE_MEMOCAM1 to VN_KEYMODE_MEMOCAM4.
static constexpr int memoCameraKeys[] = {gl::ONEKEY, gl::TWOKEY, gl::THREEKEY, gl::FOURKEY};

static void sendMemoCamera(VN_TSupraMode mode)
{
    VN_Event *event = VN_activeEvent;
    if (!event)
        return;
    // Must come before send(), which overwrites the type tested below. The event's data is left
    // alone from here on, and recallMemoCamera takes the view from it.
    VN_viewGrafportSelect(VN_activeCanvas, event, gl::getvaluator(VN_coordx), gl::getvaluator(VN_coordy));
    if (event->type == VN_EVENT_NONE)
        return; // the pointer is over no view
    // All four keys send the first mode, since only its row has a command; the camera wanted
    // travels in `value`.
    send(VN_KEYMODE_MEMOCAM1);
    // VN_KEYMODE_MEMOCAM3 gives index 2 and so THREEKEY, which recallMemoCamera turns back into
    // slot 2.
    event->value = memoCameraKeys[mode - VN_KEYMODE_MEMOCAM1];
    // Has to follow send(), which puts the mouse position into x.
    event->x = event->y = 0;
}

static void recallMemoCamera(const VN_Event &key)
{
    // The event must carry a view or null here. Null, or a view without stored cameras, ends the
    // command quietly.
    auto *view = static_cast<__VN_Grafport *>(key.data);
    if (!view || !view->memoCams)
        return;
    const int *match = std::find(std::begin(memoCameraKeys), std::end(memoCameraKeys), key.value);
    // A value that is none of the four keys recalls slot 0.
    const auto slot = match == std::end(memoCameraKeys) ? 0 : match - memoCameraKeys;
    vn_memoCamSet(&view->memoCams[slot], view, gl::LEFTMOUSE);
}

// ---- Keys that act as they go down or up ----

// Shows the mode's help last, since refreshing the mode box writes help too.
static void showSelecting(VN_TSupraMode mode)
{
    VN_modeBoxRefresh();
    VN_displayMessages(mode);
}

static void zoomInstead(VN_TSupraMode)
{
    // The row of this mode has no click, so VN_checkSupra must find the zoom row instead. A caller
    // has to set VN_supraMode before vn_enterSupraMode, or it would undo this. Repeats are
    // harmless, as they set the same value again.
    VN_supraMode = VN_KEYMODE_ZOOM;
}

static void openModule(VN_TSupraMode mode)
{
    // The canvas number is the distance from VN_KEYMODE_MODEL: 0 for that mode, 4 for
    // VN_KEYMODE_TOOLS. The five modes must therefore stay together and in this order.
    vn_setActiveCanvas(mode - VN_KEYMODE_MODEL);
}

static void chooseTarget(VN_TSupraMode mode)
{
    // The entry in the group is the distance from VN_KEYMODE_OBJMANIP, so VN_KEYMODE_TEXTUREMANIP
    // activates entry 3.
    vn_modeBoxActivate(VN_MODES_TARGET, mode - VN_KEYMODE_OBJMANIP);
}

static void chooseTargetOfTransformation(VN_TSupraMode mode)
{
    // The same five keys act on whichever transformation group the active canvas has now; without
    // a canvas they do nothing.
    if (VN_activeCanvas)
        vn_modeBoxActivate(VN_activeCanvas->transformGroup, mode - VN_KEYMODE_MANIP1);
}

static void learn(VN_TSupraMode mode)
{
    // The row has no command, so VN_fastKey accepts this event and does nothing more with it.
    send(mode);
    vn_learnDirectKey();
}

static void flipUpdate(VN_TSupraMode)
{
    // A toggle, so it must run exactly once per press: off becomes on, and a repeat would turn it
    // off again. This is why actsWhileHeld() names this function.
    VN_glbManip.interactiveUpdate = !VN_glbManip.interactiveUpdate;
}

static void flipUpdateBack()
{
    // Restores the old state by flipping a second time, which works only if flipUpdate ran once
    // when the key went down.
    flipUpdate(VN_KEYMODE_INTERACTIVE_UPDATE);
    // If the update is on again, it was off during the hold, so the scene is refreshed to catch
    // up.
    if (VN_glbManip.interactiveUpdate)
        VN_sceneRefresh();
}

// Sent on release. VN_fastKey answers this code with 0, unlike the codes of other modes.
static void endMode()
{
    send(VN_KEYMODE_ESCAPEMODE);
}

// ---- Clicks while the keys are held ----

template <VN_SelectOper Oper>
static void select(VN_Event *press)
{
    VN_displayStatus(""); // clears the name of the former selection
    vn_selectPicked(press, Oper);
}

static void tag(VN_Event *press)
{
    vn_setPartShown(VN_SHOWN_TAGS, /*on=*/1); // tagged points must be visible
    vn_tagRectangle(press);
}

static void selectPolygons(VN_Event *press)
{
    // Done first for the same reason as in tag(). The row has no `leave`, so releasing the key
    // does not hide the polygons again.
    vn_setPartShown(VN_SHOWN_POLYGONS, /*on=*/1);
    VN_rectSelectPolygonMode(press);
}

static void changeSlope(VN_Event *press)
{
    // The press is passed on whole, and the meaning of each button is decided by the called
    // function. The button texts in the table must agree with it.
    VN_fcurveSlopeManagement(press, VN_KEY_AT_POINTER);
}

static void changeInterpolation(VN_Event *press)
{
    VN_fcurveInterpPoint(press, VN_KEY_AT_POINTER);
}

static void undo(VN_Event *press)
{
    // The middle button changes nothing, in line with its empty help text, though the spreadsheet
    // is still refreshed.
    if (press->code == gl::LEFTMOUSE)
        vn_historyUndoCommand();
    else if (press->code == gl::RIGHTMOUSE)
        vn_historyRedoCommand();
    VN_sprdRefreshSprdView(nullptr);
}

// Not the same as a null `act`. With null, VN_checkSupra returns 0 and the click keeps its
// ordinary effect; with this it returns 1 and the click is used up.
static void doNothing(VN_Event *) {}

// ---- The table, in the order of VN_TSupraMode ----

static constexpr Mode modes[] = {
    {.mode = VN_KEYMODE_NIL, .showHelp = showModuleHelp},
    {.mode = VN_KEYMODE_COLORBOX, .help = {""}, .click = {VN_KEYS_ALL, vn_colourPicked}},
    {.mode = VN_KEYMODE_SELECT,
     .showHelp = showSelectHelp,
     .enter = showSelecting,
     .click = {VN_KEYS_SELECT, select<VN_SELECT_TOGGLE>},
     .leave = VN_modeBoxRefresh},
    {.mode = VN_KEYMODE_DELETE, .showHelp = showDeleteHelp, .click = {VN_KEYS_DELETE, vn_supraDelete}},
    {.mode = VN_KEYMODE_COPY, .showHelp = showCopyHelp, .click = {VN_KEYS_DELETE, vn_supraDuplicate}},
    {.mode = VN_KEYMODE_ZOOM,
     .help = {"Zoom Camera", "Drag Camera", "Zoom In", "Zoom Out"},
     .click = {VN_KEYS_CAMERA, VN_doCam, "Cannot zoom in a spreadsheet view"}},
    {.mode = VN_KEYMODE_RECTANGULAR_SELECT,
     .help = {"Select All Objects in Rectangle", "Select All Nodes", "Select All Branches",
              "Select All Trees"},
     .enter = showSelecting,
     .click = {VN_KEYS_SELECT, select<VN_SELECT_ON>},
     .leave = VN_modeBoxRefresh},
    {.mode = VN_KEYMODE_RECTANGULAR_UNSELECT,
     .help = {"Unselect All Objects in Rectangle", "Unselect Node", "Unselect Branch", "Unselect Tree"},
     .enter = showSelecting,
     .click = {VN_KEYS_SELECT, select<VN_SELECT_OFF>},
     .leave = VN_modeBoxRefresh},
    {.mode = VN_KEYMODE_RECTANGULAR_ZOOM,
     .help = {"Rectangular Zoom", "Rect Zoom In", "Rect Zoom In", "Rect Zoom Out"},
     .click = {VN_KEYS_CAMERA, VN_mdlrectzoom, "Cannot zoom in a spreadsheet view"}},
    {.mode = VN_KEYMODE_TAG,
     .help = {"Rectangular Tagging", "Tag Rectangle", "Untag Rectangle", "Toggle Tag Rectangle"},
     .click = {VN_KEYS_EDIT, tag}},
    {.mode = VN_KEYMODE_SLOPE,
     .help = {"Key Slope", "Unify Key Slope", "Break Key Slope", "Release Key Slope"},
     .click = {VN_KEYS_EDIT, changeSlope}},
    {.mode = VN_KEYMODE_INTERPOLATION,
     .help = {"Interpolation", "Spline", "Linear", "Constant"},
     .click = {VN_KEYS_EDIT, changeInterpolation}},
    {.mode = VN_KEYMODE_MOVE,
     .help = {"Drag Point", "Pick Point", "Pick Point", "Pick Point"},
     .click = {VN_KEYS_EDIT, vn_dragPicked}},
    {.mode = VN_KEYMODE_REFRESH_SCENE, .help = {"Refresh Scene"}, .enter = send, .command = refreshScene},
    {.mode = VN_KEYMODE_REFRESH_ALL, .help = {"Refresh Lumacast"}, .enter = send, .command = refreshAll},
    {.mode = VN_KEYMODE_NEXTFRAME,
     .help = {"Next Frame"},
     .enter = sendStep<VN_KEYMODE_NEXTKEY>,
     .command = step</*Next=*/1, 0, 0, 0>},
    {.mode = VN_KEYMODE_PREVIOUSFRAME,
     .help = {"Previous Frame"},
     .enter = sendStep<VN_KEYMODE_PREVIOUSKEY>,
     .command = step<0, /*Previous=*/1, 0, 0>},
    {.mode = VN_KEYMODE_FIRSTFRAME,
     .help = {"First Frame"},
     .enter = send,
     .command = step<0, 0, /*First=*/1, 0>},
    {.mode = VN_KEYMODE_LASTFRAME,
     .help = {"Last Frame"},
     .enter = send,
     .command = step<0, 0, 0, /*Last=*/1>},
    {.mode = VN_KEYMODE_HISTORY, .help = {"History", "Undo", "", "Redo"}, .click = {VN_KEYS_HISTORY, undo}},
    {.mode = VN_KEYMODE_ORBIT,
     .help = {"Orbit Camera", "All", "Longitude", "Latitude"},
     .click = {VN_KEYS_CAMERA, VN_tumbling, "Cannot orbit a spreadsheet view"}},
    {.mode = VN_KEYMODE_DOLLY,
     .help = {"Dolly Camera", "Slow", "Medium", "Fast"},
     .click = {VN_KEYS_CAMERA, VN_dolly, "Cannot dolly a spreadsheet view"}},
    {.mode = VN_KEYMODE_SELECTBYNAME,
     .help = {"Select Object", "Select Node", "Select Branch", "Select Tree"},
     .enter = send,
     .command = selectByName},
    {.mode = VN_KEYMODE_FRAMESELECTION,
     .help = {"Frame Selection (Single Window)"},
     .enter = send,
     .command = frameViews<false>},
    {.mode = VN_KEYMODE_FRAMESELECTIONALL,
     .help = {"Frame Selection (Top-Front-Right)"},
     .enter = sendAs<VN_KEYMODE_FRAMESELECTION>},
    {.mode = VN_KEYMODE_FRAME,
     .help = {"Frame All (Single Window)"},
     .enter = send,
     .command = frameViews<true>},
    {.mode = VN_KEYMODE_FRAMEALL, .help = {"Frame All (Top-Front-Right)"}, .enter = sendAs<VN_KEYMODE_FRAME>},
    {.mode = VN_KEYMODE_MEMOCAM1, .help = {"MemoCam"}, .enter = sendMemoCamera, .command = recallMemoCamera},
    {.mode = VN_KEYMODE_MEMOCAM2, .help = {"MemoCam"}, .enter = sendMemoCamera},
    {.mode = VN_KEYMODE_MEMOCAM3, .help = {"MemoCam"}, .enter = sendMemoCamera},
    {.mode = VN_KEYMODE_MEMOCAM4, .help = {"MemoCam"}, .enter = sendMemoCamera},
    {.mode = VN_KEYMODE_ESCAPEMODE, .help = {"End of Mode"}, .leave = endMode},
    {.mode = VN_KEYMODE_NEXTKEY, .help = {"Next Key"}, .command = jumpToKey<true>}, // sent by NEXTFRAME
    {.mode = VN_KEYMODE_PREVIOUSKEY, .help = {"Previous Key"}, .command = jumpToKey<false>},
    {.mode = VN_KEYMODE_POLYGON,
     .help = {"Polygon Selection", "Select Polygon", "Unselect Polygon", "Toggle Polygon"},
     .click = {VN_KEYS_EDIT, selectPolygons}},
    {.mode = VN_KEYMODE_SCALE,
     .showHelp = VN_modeBoxRefresh,
     .enter = vn_chooseTransformation,
     .click = {VN_KEYS_EDIT, vn_transformAlong}},
    {.mode = VN_KEYMODE_ROTATION,
     .showHelp = VN_modeBoxRefresh,
     .enter = vn_chooseTransformation,
     .click = {VN_KEYS_EDIT, vn_transformAlong}},
    {.mode = VN_KEYMODE_TRANSLATION,
     .showHelp = VN_modeBoxRefresh,
     .enter = vn_chooseTransformation,
     .click = {VN_KEYS_EDIT, vn_transformAlong}},
    {.mode = VN_KEYMODE_HORIZONTAL_ZOOM,
     .help = {"Zoom Camera", "Drag Camera", "Zoom In", "Zoom Out"},
     .enter = zoomInstead},
    {.mode = VN_KEYMODE_VERTICAL_ZOOM,
     .help = {"Zoom Camera", "Drag Camera", "Zoom In", "Zoom Out"},
     .enter = zoomInstead},
    {.mode = VN_KEYMODE_MODEL, .enter = openModule},
    {.mode = VN_KEYMODE_MOTION, .enter = openModule},
    {.mode = VN_KEYMODE_ACTOR, .enter = openModule},
    {.mode = VN_KEYMODE_MATTER, .enter = openModule},
    {.mode = VN_KEYMODE_TOOLS, .enter = openModule},
    {.mode = VN_KEYMODE_OBJMANIP, .enter = chooseTarget},
    {.mode = VN_KEYMODE_TAGMANIP, .enter = chooseTarget},
    {.mode = VN_KEYMODE_CENTERMANIP, .enter = chooseTarget},
    {.mode = VN_KEYMODE_TEXTUREMANIP, .enter = chooseTarget},
    {.mode = VN_KEYMODE_POLYGONMANIP, .enter = chooseTarget},
    {.mode = VN_KEYMODE_MANIP1, .enter = chooseTargetOfTransformation},
    {.mode = VN_KEYMODE_MANIP2, .enter = chooseTargetOfTransformation},
    {.mode = VN_KEYMODE_MANIP3, .enter = chooseTargetOfTransformation},
    {.mode = VN_KEYMODE_MANIP4, .enter = chooseTargetOfTransformation},
    {.mode = VN_KEYMODE_MANIP5, .enter = chooseTargetOfTransformation},
    {.mode = VN_KEYMODE_LEARNMODE, .help = {"Learning Quick Key"}, .enter = learn},
    {.mode = VN_KEYMODE_INTERACTIVE_UPDATE,
     .showHelp = showUpdateHelp,
     .enter = flipUpdate,
     .leave = flipUpdateBack},
    {.mode = VN_KEYMODE_CUSTOM_LAYOUT,
     .showHelp = vn_winCusLayDispMsg,
     .click = {VN_KEYS_ALL, doNothing}, // clicks on the handle between views are already handled there
     .leave = vn_winCusLayClear},
    {.mode = VN_KEYMODE_RAYCASTPOLYGON,
     .help = {"Raycast Polygon Selection", "Select Polygon", "Unselect Polygon", "Toggle Polygon"},
     .click = {VN_KEYS_EDIT, [](VN_Event *) { VN_polySelection(); }}},
    {.mode = VN_KEYMODE_HIGHLIGHTPOLYGON, .click = {VN_KEYS_ALL, doNothing}},
    {.mode = VN_KEYMODE_ZADOZOVUZU_TRIGGER},
};

// Runs at compile time, so a misplaced row stops the build instead of giving a key the actions of
// another mode.
static consteval bool isInOrder()
{
    for (size_t i = 0; i < std::size(modes); ++i)
        if (modes[i].mode != static_cast<int>(i))
            return false;
    // The loop sees only the rows that exist. Without this comparison, a missing row at the end
    // would go unnoticed.
    return std::size(modes) == VN_KEYMODE_COUNT;
}
// A new mode needs a row at the same place here as in the enumeration, even if the row is
// otherwise empty.
static_assert(isInOrder());

static const Mode &modeOf(int mode)
{
    // Numbers below or beyond the table, such as -1 or VN_KEYMODE_COUNT, give the first row. It
    // has help but no enter, command, click or leave, so callers can use the result unchecked.
    return modes[mode > VN_KEYMODE_NIL && mode < VN_KEYMODE_COUNT ? mode : VN_KEYMODE_NIL];
}

// ---- Functions that use the table ----

void VN_displayMessages(VN_TSupraMode mode)
{
    // Leaves the status area alone while a quick key is being learned.
    if (vn_learnMode())
        return;
    const Mode &row = modeOf(mode);
    row.showHelp ? row.showHelp() : show(row.help);
}

// Whether the mode changes clicks or moves of the mouse while it is on. Other modes act when their keys go down
static bool actsWhileHeld(const Mode &row)
{
    // Interactive update has no click of its own, yet its effect lasts as long as the key is down,
    // so it is named here. The answer decides both whether repeats are dropped and whether
    // vn_heldModeOfKeys may return the mode.
    return row.click.act || row.enter == flipUpdate;
}

// Shows the help before calling `enter`, an order that showUpdateHelp and showSelecting depend on.
// VN_supraMode is not set here; that is left to the caller.
void vn_enterSupraMode(VN_TSupraMode mode, bool isRepeated)
{
    // Without the key structure, only the log and the marking of the key are skipped; help and
    // `enter` still follow. An id of -1 means there is no key to mark.
    if (mode != VN_KEYMODE_NIL && VN_getSupraKeyStruct()) {
        VN_log(VN_LOGTYPE_USER, "[%d] entering supramode %s", mode, VN_getSupraDescription(mode));
        if (VN_getSupraIdKey(mode) != -1)
            VN_activeSupraMode(VN_getSupraIdKey(mode), VN_getSupraSide(mode));
    }
    if (!isRepeated)
        VN_displayMessages(mode);
    // Holding the next-frame key thus sends a step at every repeat, while the select mode is
    // entered once however long its key is held.
    if (const Mode &row = modeOf(mode); row.enter && !(isRepeated && actsWhileHeld(row)))
        row.enter(mode);
}

VN_TSupraMode vn_heldModeOfKeys(int pressed, const int keys[4])
{
    // Both start at 0 because vn_findDirectKey does not write its count when nothing matches.
    int length = 0, quickLength = 0;
    const VN_TSupraMode mode = vn_findCurrentMode(pressed, keys, &length);
    // A quick key wins a tie: with two keys each, the quick key hides the mode, but a quick key of
    // one key loses to a mode of two.
    const bool isQuickKey =
        vn_findDirectKey(pressed, keys, &quickLength, /*first=*/0) >= 0 && quickLength >= length;
    // Modes that act on the press also give VN_KEYMODE_NIL, so that merely finding their keys held
    // does not set them off.
    return isQuickKey || !actsWhileHeld(modeOf(mode)) ? VN_KEYMODE_NIL : mode;
}

// Takes up a mode from the keys that are already down, without a new key press. If they form no
// such mode, VN_supraMode keeps its value.
void vn_enterHeldMode()
{
    int held[VN_KEYS_OF_SEQUENCE];
    vn_getKeySequence(held);
    const VN_TSupraMode mode = vn_heldModeOfKeys(/*pressed=*/0, held);
    if (mode == VN_KEYMODE_NIL)
        return;
    // Set before entering, since an `enter` function may replace it and VN_checkSupra reads it for
    // the clicks that follow.
    VN_supraMode = mode;
    vn_enterSupraMode(mode);
}

// The counterpart of vn_enterSupraMode. It should get the mode that was entered, since the key to
// unmark and the `leave` function are both looked up by it.
void vn_leaveSupraMode(VN_TSupraMode mode)
{
    if (mode != VN_KEYMODE_NIL && VN_getSupraKeyStruct()) {
        VN_log(VN_LOGTYPE_USER, "[%d] leaving supramode %s", mode, VN_getSupraDescription(mode));
        if (VN_getSupraIdKey(mode) != -1)
            VN_deactiveSupraMode(VN_getSupraIdKey(mode), VN_getSupraSide(mode));
    }
    if (const auto leave = modeOf(mode).leave)
        leave();
}

int VN_fastKey(VN_Event *event)
{
    // These are the only two cases that return 0. A code without a command still returns 1.
    if (!event || event->code == VN_KEYMODE_ESCAPEMODE)
        return 0;
    if (const auto command = modeOf(event->code).command)
        command(*event);
    return 1;
}

// Returns 0 if the caller should treat the click as if no key were held, and 1 if the click is
// used up.
int VN_checkSupra(VN_Event *event, int allowed)
{
    const Click &click = modeOf(VN_supraMode).click;
    // The colour box mode counts only while the canvas mask has the box shown; otherwise its
    // clicks keep their ordinary meaning.
    if (!click.act || (VN_supraMode == VN_KEYMODE_COLORBOX && !(VN_canvasMask & COLOUR_BOX_SHOWN)))
        return 0;

    const auto *view = static_cast<const __VN_Grafport *>(event->data);
    // History is exempt because undo and redo do not depend on the view clicked, so they work over
    // a spreadsheet too.
    if (view && view->camera && view->camera->viewType == VN_VIEW_SPREADSHEET &&
        click.needs != VN_KEYS_HISTORY) {
        if (click.refusal)
            VN_statusDisplayMessage(click.refusal, VN_SEVERITY_WARNING);
        // Tagging in a spreadsheet, for example, has no refusal text: nothing is shown, nothing is
        // done, and the click is still used up.
        return click.needs != VN_KEYS_SELECT; // spreadsheets handle selecting themselves
    }
    // A command that the caller does not allow is skipped, but the result is still 1, so the click
    // does not fall back to its ordinary effect.
    if (allowed & click.needs)
        click.act(event);
    return 1;
}
