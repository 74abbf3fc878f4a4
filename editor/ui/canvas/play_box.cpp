// The play box in the lower right corner: plays the animation, and sets the range of frames

#include "editor/ui/canvas/play_box.h"
#include "core/anim/updlist.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/system/errors.h"
#include "core/system/log.h"
#include "core/system/status.h"
#include "dialogs/current_frame.h"
#include "dialogs/first_frame.h"
#include "dialogs/last_frame.h"
#include "dialogs/transform_value.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/anim/playback.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/number_entry.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/one_step.h"
#include "editor/ui/spreadsheet.h"
#include "editor/view/fastplay.h"
#include "platform/gl/gl.h"

using namespace gl;

// Finds the button under a click, draws the box and carries out what the button does. VN_playBox
// is the entry for clicks: the fields of the range go to VN_playBoxHandle, the arrows to
// VN_playbackRun with a mode chosen from these three switches, and the others to toggle. Drawing
// and hit testing share areaOf, so they can't drift apart. VN_playBoxDisplay records the state it
// draws, and VN_playboxUpdate compares with that record to skip needless drawing.
int32_t VN_actLoop = 0, VN_actFrame = 0, VN_actKeyfrm = 0;

// Positions are relative to the lower left corner of the box
static VN_Irect areaOf(int button)
{
    // The first index is 1 for the small font, the second a VN_PlayBoxButton, so the rows must
    // follow that enum. Each row is xmin, xmax, ymin, ymax. On a screen without growth, the first
    // row with the box at 1159, 2 gives x from 1218 to 1277 and y from 53 to 75.
    static constexpr VN_Irect areas[2][VN_PLAYBOX_BUTTONS] = {{{59, 118, 51, 73},
                                                               {0, 56, 51, 73},
                                                               {0, 37, 24, 48},
                                                               {0, 17, -1, 22},
                                                               {40, 77, -1, 48},
                                                               {80, 118, -1, 48},
                                                               {20, 37, -1, 22}},
                                                              {{47, 94, 40, 58},
                                                               {0, 44, 40, 58},
                                                               {0, 29, 19, 38},
                                                               {0, 13, -1, 17},
                                                               {32, 61, -1, 38},
                                                               {64, 94, -1, 38},
                                                               {16, 29, -1, 17}}};
    const VN_Irect &area = areas[VN_screenRes == VN_SCREEN_SMALL][button], box = playBox();
    return {box.xmin + area.xmin, box.xmin + area.xmax, box.ymin + area.ymin, box.ymin + area.ymax};
}

int VN_playBoxButton(int x, int y)
{
    // The areas don't overlap, so the order of the search doesn't matter. All edges belong to the
    // button; a point in the gaps between buttons gives -1.
    for (const int button : {VN_PLAYBOX_FORWARD, VN_PLAYBOX_BACK, VN_PLAYBOX_LOOP, VN_PLAYBOX_FRAME,
                             VN_PLAYBOX_KEYS, VN_PLAYBOX_FIRST, VN_PLAYBOX_LAST}) {
        const VN_Irect area = areaOf(button);
        // The forward button also takes the strip between its drawn edge and the edge of the box,
        // so a press at the far right of the screen still hits it: up to 1279 instead of 1277 with
        // the normal font.
        const int right = button == VN_PLAYBOX_FORWARD ? playBox().xmax : area.xmax;
        if (x >= area.xmin && x <= right && y >= area.ymin && y <= area.ymax)
            return button;
    }
    return -1;
}

// ---- Drawing ----

static int32_t *toggleOf(int button)
{
    // Gives the address, so that toggle can change the switch and the drawing can read it. Null
    // marks the buttons without a switch, which callers have to expect.
    return button == VN_PLAYBOX_LOOP    ? &VN_actLoop
           : button == VN_PLAYBOX_FRAME ? &VN_actFrame
           : button == VN_PLAYBOX_KEYS  ? &VN_actKeyfrm
                                        : nullptr;
}

static void fill(const VN_Irect &area, int colour)
{
    color(colour);
    VN_sboxfi(area.xmin, area.ymin, area.xmax, area.ymax);
}

static void write(const VN_Irect &area, const std::string &text, int colour)
{
    color(colour);
    // Half of the space left over by the text goes before it, which centres it; the text starts 4
    // pixels below the middle of the area.
    cmov2i((area.xmin + area.xmax - strwidth(text.c_str())) / 2 + 1, (area.ymin + area.ymax) / 2 - 4);
    charstr(text.c_str());
}

static void drawTriangle(const VN_Irect &area, int direction)
{
    const int x = (area.xmin + area.xmax) / 2, y = (area.ymin + area.ymax) / 2;
    const int width = (area.xmax - area.xmin) / 3, height = (area.ymax - area.ymin) * 3 / 8;
    // The direction is 1 for a tip at the right and -1 for one at the left. The width and height
    // count from the middle: an area 37 wide and 49 high gives 12 and 18, so the triangle spans 24
    // by 36.
    const int corners[][2] = {
        {x + direction * width, y}, {x - direction * width, y + height}, {x - direction * width, y - height}};
    color(VN_controlText);
    bgnpolygon();
    for (const auto &corner : corners)
        v2i(corner);
    endpolygon();
}

static VN_Irect numberArea(int button)
{
    const VN_Irect area = areaOf(button);
    // Leaves 12 pixels at the right for the letter of the field. VN_playBoxHandle opens its text
    // entry on the same area, so the typed number covers the old one and not the letter.
    return {area.xmin + 1, area.xmax - 12, area.ymin + 1, area.ymax - 1};
}

static void drawField(int button)
{
    const VN_Irect area = areaOf(button), number = numberArea(button);
    fill(area, VN_controlBack);
    fill(number, VN_statusLight);
    write(number, std::to_string(button == VN_PLAYBOX_FIRST ? VN_frameStart : VN_frameEnd), VN_statusText);
    write({number.xmax, area.xmax, area.ymin, area.ymax}, button == VN_PLAYBOX_FIRST ? "S" : "E",
          VN_controlText);
    color(VN_statusText);
    sboxi(area.xmin, area.ymin, area.xmax, area.ymax);
}

static void drawButton(int button, bool lit)
{
    // Indexed by VN_PlayBoxButton, so the order must follow the enum: L is at 2 for the loop, F at
    // 3 for single frames, K at 6 for keys.
    static const char *const letters[] = {"", "", "L", "F", "", "", "K"};
    const VN_Irect area = areaOf(button);
    // The colour shows whether frames come from the views' caches, which play much faster.
    fill(area, !lit ? VN_statusBack : VN_fastPlayBackActive ? VN_playHilite2 : VN_playHilite1);
    color(VN_statusText);
    sboxi(area.xmin, area.ymin, area.xmax, area.ymax);
    if (button == VN_PLAYBOX_BACK || button == VN_PLAYBOX_FORWARD)
        drawTriangle(area, button == VN_PLAYBOX_BACK ? -1 : 1);
    else
        write(area, letters[button], VN_controlText);
}

void VN_playBoxHilight(int button, int on)
{
    // Rejects -1 from VN_playBoxButton as well as the two fields of the range, which drawField
    // draws and which can't be lit.
    if (VN_playBoxMode == -1 || button < VN_PLAYBOX_LOOP || button >= VN_PLAYBOX_BUTTONS || !hasMainWindow())
        return;
    const OnWholeScreen window;
    drawButton(button, on);
}

// The values at the last drawing, in the order of presentState.
static std::array<int, 6> shown;

static std::array<int, 6> presentState()
{
    // Whatever changes the look of the box has to be listed here, or VN_playboxUpdate won't notice
    // it. The fast playback flag is included because it picks the colour of lit buttons.
    return {VN_frameStart, VN_frameEnd, VN_actLoop, VN_actFrame, VN_actKeyfrm, VN_fastPlayBackActive};
}

void VN_playboxUpdate()
{
    if (shown != presentState())
        VN_playBoxDisplay();
}

void VN_playBoxDisplay()
{
    // Returns before the state is recorded, so that a later VN_playboxUpdate still sees the
    // difference and draws the box once there is a window.
    if (!hasMainWindow())
        return;
    shown = presentState();
    const OnWholeScreen window;
    VN_Irect box = playBox();
    // Reaches 2 pixels below the box because the lower buttons start at -1, just outside it.
    fill({box.xmin - 2, box.xmax, box.ymin - 2, box.ymax + 1}, VN_statusBack);
    // The arrows have no switch and are drawn unlit here; VN_playBox lights them around the
    // playback.
    for (const int button :
         {VN_PLAYBOX_LOOP, VN_PLAYBOX_FRAME, VN_PLAYBOX_BACK, VN_PLAYBOX_FORWARD, VN_PLAYBOX_KEYS})
        drawButton(button, toggleOf(button) && *toggleOf(button));
    drawField(VN_PLAYBOX_FIRST);
    drawField(VN_PLAYBOX_LAST);
}

// ---- The range of frames ----

using dialogs::transform_value::TEXT; // the dialogs for frames have the same items

static void setFrameText(int number, int frame)
{
    if (__VN_Dialog *dialog = VN_dialogGet(number))
        VN_setTexed(dialog, TEXT, std::to_string(frame).c_str());
}

void VN_getPlaybox(int *current, int *start, int *end, int *step)
{
    *current = VN_frameCurrent;
    *start = VN_frameStart;
    *end = VN_frameEnd;
    *step = VN_frameStep;
}

void VN_setPlaybox(int current, int start, int end, int step)
{
    // Takes the values as they are: nothing checks that start comes before end or that current
    // lies between them, and nothing is drawn. VN_playboxUpdate picks up a new start or end, but
    // not a new current frame or step.
    VN_frameCurrent = current;
    VN_frameStart = start;
    VN_frameEnd = end;
    VN_frameStep = step;
}

static void showFrame()
{
    // If this function is set, it takes the place of the scene refresh, and the refresh isn't
    // done.
    if (vn_showFrameInstead)
        vn_showFrameInstead(VN_frameCurrent);
    else
        VN_sceneRefresh();
}

void VN_playBoxHandle(int first)
{
    if (VN_playBoxMode == -1)
        return;
    const int button = first ? VN_PLAYBOX_FIRST : VN_PLAYBOX_LAST;
    // A reference, so that storing the typed number below changes the global itself.
    int32_t &frame = first ? VN_frameStart : VN_frameEnd;
    setFrameText(first ? int(dialogs::first_frame::DIALOG) : dialogs::last_frame::DIALOG, frame);
    __VN_Dialog *dialog =
        VN_dialogGet(first ? int(dialogs::first_frame::DIALOG) : dialogs::last_frame::DIALOG);
    if (vn_typeInPlace(dialog, numberArea(button))) {
        const int typed = VN_getTexedLong(dialog, TEXT);
        // Each end is checked against the other one, and equal ends are allowed, which gives a
        // range of a single frame. A refused number leaves the range as it was.
        const bool isValid = first ? typed <= VN_frameEnd : typed >= VN_frameStart;
        if (isValid) {
            frame = typed;
            // The new end is already stored, so the clamp uses the new range, and the check above
            // guarantees that its limits are in order. With frame 80 current in 1 to 100, typing
            // 50 as the last frame makes 50 current, and the scene is shown again.
            const int formerFrame =
                std::exchange(VN_frameCurrent, std::clamp(VN_frameCurrent, VN_frameStart, VN_frameEnd));
            if (formerFrame != VN_frameCurrent)
                showFrame();
            VN_displayStatus("");
        } else {
            VN_statusDisplayMessage(first ? "The first frame can't be behind the last one"
                                          : "The last frame can't be before the first one",
                                    VN_SEVERITY_WARNING);
        }
    }
    // Done after a refused or cancelled entry too, so that the field shows the valid number again.
    VN_playBoxDisplay();
    VN_fsliderDraw(VN_frameCurrent);
}

void VN_handleCurrentFrame()
{
    __VN_Dialog *dialog = VN_dialogGet(dialogs::current_frame::DIALOG);
    if (VN_playBoxMode == -1 || !dialog)
        return;
    setFrameText(dialogs::current_frame::DIALOG, VN_frameCurrent);
    if (vn_typeInPlace(dialog, frameNumberArea())) {
        const int typed = VN_getTexedLong(dialog, TEXT);
        // A number outside the range is refused, not clamped, and the current frame stays.
        // VN_playBoxHandle differs: there the range changes and the current frame follows.
        if (typed > VN_frameEnd) {
            vn_printMessage(VN_SEVERITY_ERROR, "The last frame is %d.", VN_frameEnd);
        } else if (typed < VN_frameStart) {
            vn_printMessage(VN_SEVERITY_ERROR, "The first frame is %d.", VN_frameStart);
        } else {
            VN_displayStatus("");
            VN_frameCurrent = typed;
        }
    }
    // Reached after a refused or cancelled entry as well, with the old frame.
    showFrame();
}

// ---- Clicks ----

static void toggle(int button)
{
    // The pointer isn't checked, so only the loop, frame and key buttons may be passed.
    int32_t &on = *toggleOf(button);
    on = !on;
    // Single frames exclude loops and jumps to keys. Jumps to keys can be combined with loops only if loops are
    // switched on afterwards.
    if (on && button != VN_PLAYBOX_LOOP)
        VN_actLoop = 0;
    // With K on, pressing L gets past this test and both stay on. With L on, pressing K has
    // cleared the loop above, and only K remains. Pressing F clears both. Switching a button off
    // leaves the others alone.
    if (on && button != VN_PLAYBOX_KEYS && button != VN_PLAYBOX_LOOP)
        VN_actKeyfrm = 0;
    if (on && button != VN_PLAYBOX_FRAME)
        VN_actFrame = 0;
    VN_playBoxDisplay();
}

static VN_Playback playbackFor(bool forward)
{
    // The rows are indexed by kind below, the columns by the direction: 0 back, 1 forward.
    static constexpr VN_Playback playbacks[][2] = {{VN_PLAY_BACK, VN_PLAY_FORWARD},
                                                   {VN_PLAY_BACK_LOOP, VN_PLAY_FORWARD_LOOP},
                                                   {VN_PLAY_STEP_BACK, VN_PLAY_STEP_FORWARD},
                                                   {VN_PLAY_PREVIOUS_KEY, VN_PLAY_NEXT_KEY},
                                                   {VN_PLAY_PREVIOUS_KEY_ROUND, VN_PLAY_NEXT_KEY_ROUND}};
    // Keys are tested first and the loop before single frames, so a definite row results even if
    // the switches were set in some other combination. With K and L on, forward takes row 4,
    // column 1: VN_PLAY_NEXT_KEY_ROUND.
    const int kind = VN_actKeyfrm ? (VN_actLoop ? 4 : 3) : VN_actLoop ? 1 : VN_actFrame ? 2 : 0;
    return playbacks[kind][forward];
}

void VN_playBox(int device, int x, int y)
{
    // In the order of VN_PlayBoxButton, as the button is the index.
    static const char *const names[] = {"end", "start", "loop", "frame", "back", "forward", "keyframe"};
    const int button = VN_playBoxButton(x, y);
    if (button >= 0)
        VN_log(VN_LOGTYPE_USER, "Playbox %s", names[button]);
    switch (button) {
    case VN_PLAYBOX_FIRST:
    case VN_PLAYBOX_LAST:
        vn_asOneStep("Play Control", [&] { VN_playBoxHandle(button == VN_PLAYBOX_FIRST); });
        break;
    case VN_PLAYBOX_BACK:
    case VN_PLAYBOX_FORWARD:
        // The button stays lit for as long as VN_playbackRun takes, since the call that unlights
        // it comes after the return.
        VN_playBoxHilight(button, /*on=*/1);
        VN_playbackRun(playbackFor(button == VN_PLAYBOX_FORWARD), device == VN_buttonRight,
                       device == VN_buttonMiddle);
        VN_playBoxHilight(button, /*on=*/0);
        break;
    case VN_PLAYBOX_LOOP:
    case VN_PLAYBOX_FRAME:
    case VN_PLAYBOX_KEYS:
        toggle(button);
        break;
    default:
        break;
    }
    // The click has been dealt with here, even one between the buttons, so the event is emptied
    // and nothing is left in it for the caller to act on.
    if (VN_activeEvent) {
        VN_activeEvent->type = VN_EVENT_NONE;
        VN_activeEvent->value = -1;
    }
}
