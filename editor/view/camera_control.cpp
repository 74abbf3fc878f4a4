// The camera control: a small turntable in the corner of a front, top or right view. It turns the camera around the
// selected models, shows the angle in degrees and lets the user type it.

#include "editor/view/camera_control.h"

#include <algorithm>
#include <cmath>
#include <stdio.h>

#include "core/dialog/dialog.h"
#include "core/geometry/bound.h"
#include "core/matter/camera.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/gprops.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/matrix.h"
#include "core/system/vector_operators.h"
#include "dialogs/view_angle.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/devices/tablet.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/view/fastplay.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"
#include "platform/irix/clock.h"

// Radians per degree: multiply to get radians, divide to get degrees.
static constexpr double DEGREE = 3.14159265358979323846 / 180;

static bool canTurn(const VN_Camera &camera)
{
    // Relies on the order of the view types: whatever lies from VN_VIEW_FRONT to VN_VIEW_RIGHT can
    // turn.
    return camera.viewType >= VN_VIEW_FRONT && camera.viewType <= VN_VIEW_RIGHT;
}

void VN_ctrlCamInit(VN_Ctrlcam *control)
{
    if (!control)
        return;
    *control = {};
    control->step = 1;
}

// ---- Layout, in screen pixels ----

namespace
{
// RESET, STEP_DOWN and STEP_UP must stay consecutive and in the order of Layout::buttons, since a
// button's index is added to RESET to get its zone.
enum Zone { NOWHERE, READOUT, RING, RESET, STEP_DOWN, STEP_UP };

// Computed from the view's frame whenever it is needed. Drawing, erasing and hit tests share it,
// so a part is always found where it was drawn.
struct Layout {
    VN_Irect box, readout, buttons[3]; // reset, down, up
    int x, y;                          // centre of the ring

    explicit Layout(const VN_Irect &frame)
    {
        // `reach` is the distance from the ring's centre to the outer edge of the knob. With the
        // centre that far from the left and lower edges of the box, the knob stays inside them at
        // any angle.
        const int top = frame.ymax - VN_titleHeight, reach = VN_ctrlCamBigRay + VN_ctrlCamSmallRay;
        box = {frame.xmax - VN_ctrlWidth, frame.xmax, top - VN_ctrlHeight, top};
        x = box.xmin + reach;
        y = box.ymin + reach;
        const int readoutBottom = y - (VN_texheight + 3) / 2 + VN_texdescend - 2;
        readout = {x - VN_ctrlCamBigRay + 5, x + VN_ctrlCamBigRay - 5, readoutBottom,
                   readoutBottom + VN_texheight + 3};
        const int left = x + reach + 5, right = box.xmax - 5, height = VN_ctrlResetHeight;
        // y grows upwards: reset is at the bottom, and the down button ends exactly where the up
        // button begins.
        buttons[0] = {left, right, box.ymin + 5, box.ymin + 5 + height};
        buttons[1] = {left, right, top - 5 - 2 * height, top - 5 - height};
        buttons[2] = {left, right, top - 5 - height, top - 5};
    }

    // Expects a point inside the box and does not check this. Left of the buttons, whatever is not
    // the readout counts as the ring, so a press need not hit the circle itself.
    Zone zoneAt(int px, int py) const
    {
        const auto within = [=](const VN_Irect &part, int margin) {
            return px > part.xmin + margin && px < part.xmax - margin && py > part.ymin && py < part.ymax;
        };
        if (px < buttons[0].xmin)
            return within(readout, VN_ctrlZoneMarginX) ? READOUT : RING;
        // The lower edge is excluded and the upper one included, so the border shared by the two
        // step buttons belongs to the down button alone.
        for (int i = 0; i < 3; ++i)
            if (py > buttons[i].ymin && py <= buttons[i].ymax)
                return Zone(RESET + i);
        return NOWHERE;
    }

    float angleAt(int px, int py) const // 0 points down, positive angles to the right
    {
        // The arguments of atan2 are arranged so that zero points down. A point 50 pixels right of
        // the centre gives atan2(50, 0), which is 90 degrees; 50 to the left gives -90, and
        // straight above gives 180.
        return px == x && py == y ? 0 : float(std::atan2(double(px - x), double(y - py)) / DEGREE);
    }
};
} // namespace

// ---- Drawing ----

namespace
{
struct Colours {
    int ground, light, lines;
};
} // namespace

static void fill(const VN_Irect &box, int ground, int lines)
{
    gl::color(ground);
    VN_sboxfi(box.xmin, box.ymin, box.xmax, box.ymax);
    gl::color(lines);
    gl::sboxi(box.xmin, box.ymin, box.xmax, box.ymax);
}

static void drawButton(const VN_Irect &box, Zone zone, const Colours &colours, bool pressed)
{
    fill(box, pressed ? colours.lines : colours.light, colours.lines);
    gl::color(pressed ? colours.light : colours.lines);
    if (zone == RESET) {
        gl::cmov2i((box.xmin + box.xmax) / 2 - 3, box.ymin + VN_texdescend + 2);
        gl::charstr("R");
        return;
    }
    const bool up = zone == STEP_UP;
    // The down arrow is the up arrow mirrored: its offsets count from the top edge of the button
    // instead of the bottom.
    const int foot = up ? box.ymin + VN_arrHOff + 1 : box.ymax - VN_arrHOff - 1,
              tip = up ? box.ymin + VN_arrWOff : box.ymax - VN_arrWOff, middle = (box.xmin + box.xmax) / 2;
    const int points[][2] = {{middle - 5, foot}, {middle + 5, foot}, {middle, tip}};
    gl::bgnclosedline();
    for (const int *point : points)
        gl::v2i(point);
    gl::endclosedline();
}

static void drawControl(const __VN_Grafport *view, const Colours &colours, Zone pressed)
{
    const Layout layout(view->frame);
    const int font = gl::getfont();
    gl::font(VN_appf);
    fill(layout.box, colours.ground, colours.lines);
    for (int i = 0; i < 3; ++i)
        drawButton(layout.buttons[i], Zone(RESET + i), colours, pressed == RESET + i);

    fill(layout.readout, colours.light, colours.lines);
    char text[16];
    snprintf(text, sizeof text, "%3.1f", double(view->ctrlCam->angle));
    gl::cmov2i(layout.readout.xmin + 2, layout.readout.ymin + VN_texdescend + 2);
    gl::charstr(text);

    const double turn = double(view->ctrlCam->angle) * DEGREE;
    gl::circ(float(layout.x), float(layout.y), float(VN_ctrlCamBigRay));
    // The inverse of Layout::angleAt: at 90 degrees the sine is 1 and the cosine 0, so the knob
    // sits one radius to the right of the centre.
    gl::circf(float(layout.x) + float(std::lround(std::sin(turn) * VN_ctrlCamBigRay)),
              float(layout.y) - float(std::lround(std::cos(turn) * VN_ctrlCamBigRay)),
              float(VN_ctrlCamSmallRay));
    gl::font(font);
}

// Calls draw with the overlay planes of a window in screen coordinates, and restores the window's state.
template <class Draw>
static void drawAbove(int window, const Draw &draw)
{
    const int current = gl::winget();
    gl::winset(window);
    const int mode = gl::getmmode(), planes = gl::getdrawmode();
    gl::mmode(gl::MSINGLE);
    gl::drawmode(gl::PUPDRAW);
    gl::pushviewport();
    gl::pushmatrix();
    gl::screenspace();
    draw();
    // The matrix was pushed in MSINGLE mode, so it must be popped before the former matrix mode
    // returns.
    gl::popmatrix();
    gl::popviewport();
    gl::drawmode(planes);
    if (mode != gl::MSINGLE)
        gl::mmode(mode);
    gl::winset(current);
}

// Set while a reset or step button is down, and read when the control is drawn. The view is stored
// too, so that the same button in other views is not drawn as pressed. It must be cleared before
// the last redraw, or the button would stay dark.
static struct {
    const __VN_Grafport *view = nullptr;
    Zone button = NOWHERE;
} held; // the part that a mouse button holds down

void VN_camHandDrawCtrl(__VN_Grafport *view)
{
    const Zone pressed = view == held.view ? held.button : NOWHERE;
    if (!view->active || !view->visible || !view->ctrlCam || !view->ctrlCam->shown || VN_sysid <= 0)
        return;
    // A view with a window of its own gets the control in the overlay planes, with the dialog
    // colours. The others are drawn in the main window with the controller colours.
    if (view->glWindow != -1)
        return drawAbove(view->glWindow, [=] {
            drawControl(view, {VN_dialogGray, VN_dialogLight, VN_dialogDark}, pressed);
        });

    const InMainWindow current;
    gl::writemask(0xFFF);
    drawControl(view, {VN_controlerBack, VN_controlerBack2, VN_gridDark}, pressed);
}

void VN_eraseTurnTable(__VN_Grafport *view)
{
    if (VN_sysid <= 0)
        return;
    const auto erase = [box = Layout(view->frame).box] {
        // In the overlay planes colour 0 is transparent, so this uncovers the picture below
        // without drawing it again.
        gl::color(0);
        VN_sboxfi(box.xmin, box.ymin, box.xmax, box.ymax);
    };
    drawAbove(VN_sysid, erase);
    if (view->glWindow != -1)
        drawAbove(view->glWindow, erase);
}

// ---- Turning ----

// Returns the middle of the selected models, or the origin if there are none. The camera turns around it.
static VN_Vector middleOfSelection()
{
    // One box grows around all the models, so the result is the middle of their common extent and
    // not the average of their centres: extents of 0 to 2 and 4 to 10 give 5, not 4.
    VN_Bound box = vn_emptyBound;
    const VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        VN_Vector min, max;
        if (!model || !node->selected || node->display == VN_SHOW_HIDDEN ||
            VN_modelComputeBoundingEL(model, &min, &max, VN_identite) != 0)
            continue;
        vn_include(&box, min);
        vn_include(&box, max);
    }
    return vn_isEmpty(box) ? VN_Vector{} : vn_middleOf(box);
}

// Returns the coordinate of the interest that runs along the line of sight of the unturned view.
// Moving it does not shift the picture sideways at angle 0.
static float *depthOfInterest(VN_Camera *camera)
{
    VN_Vector &interest = camera->interest;
    return camera->viewType == VN_VIEW_FRONT ? &interest.z
           : camera->viewType == VN_VIEW_TOP ? &interest.y
                                             : &interest.x;
}

// Places the camera anew from the angle alone, not from its former position, so repeated calls do
// not add up. Of the selection's middle only the depth is used; the other two coordinates of the
// interest stay, and with them the part of the scene that the view is centred on.
static void turnCamera(__VN_Grafport *view)
{
    VN_Camera *camera = view->camera;
    if (!canTurn(*camera))
        return;

    // At 180 degrees the camera's up direction would be undefined.
    constexpr double almostHalf = 180 * DEGREE - 0.0005;
    constexpr float distance = 100;
    // The limit is about 179.97 degrees. The angle in the control keeps its full value, so the
    // readout can still show 180.
    const double angle = std::clamp(double(view->ctrlCam->angle) * DEGREE, -almostHalf, almostHalf);
    const float aside = distance * float(std::sin(angle)), ahead = distance * float(std::cos(angle));
    const VN_Vector middle = middleOfSelection();
    // Cleared first, because a top view at a negative angle may have left a half turn here.
    camera->rotation.z = 0;
    switch (camera->viewType) {
    case VN_VIEW_FRONT:
        camera->interest.z = middle.z;
        // With the interest at (1, 1, 0) and the selection's middle at (4, 2, 7), an angle of 90
        // moves the interest to (1, 1, 7) and the camera to about (101, 1, 7).
        camera->position = camera->interest + VN_Vector{aside, 0, ahead};
        break;
    case VN_VIEW_RIGHT:
        camera->interest.x = middle.x;
        camera->position = camera->interest + VN_Vector{ahead, 0, -aside};
        break;
    default:
        camera->interest.y = middle.y;
        camera->position = camera->interest + VN_Vector{0, ahead, aside};
        // At -30 degrees `aside` is -50, so the camera stands on the negative z side of the
        // interest. The half turn keeps the picture from flipping over when the angle passes zero.
        // The small tolerance lets rounding errors around zero count as zero.
        if (angle < -0.0001)
            camera->rotation.z = float(180 * DEGREE);
    }
}

static void refresh(__VN_Grafport *view, int flags)
{
    VN_refreshSystem(view, vn_currentGrafList(),
                     VN_REFRESH_CLEAR | VN_REFRESH_ALL | VN_REFRESH_GHOSTED | VN_REFRESH_DECOR | flags);
}

static void turnAndRedraw(__VN_Grafport *view)
{
    turnCamera(view);
    if (VN_fastPlayBackActive)
        VN_fastSetDirty(view);
    // Drawn twice, the second time without a swap, so that the buffer now at the back holds the
    // new state too.
    refresh(view, VN_REFRESH_SWAP);
    refresh(view, /*flags=*/0);
}

// Switching off also turns the camera back to angle 0. The view is not redrawn here; only the
// control is erased.
void VN_ctrlCamToggle(__VN_Grafport *view, int on)
{
    VN_Ctrlcam *control = view->ctrlCam;
    if (!control)
        return;
    if (!canTurn(*view->camera)) {
        control->shown = 0;
        return;
    }
    control->shown = on;
    if (on)
        return;
    // turnCamera writes the depth of the selection into the interest, so the depth can only be set
    // to zero after it.
    if (control->angle != 0) {
        control->angle = 0;
        turnCamera(view);
    }
    *depthOfInterest(view->camera) = 0;
    VN_eraseTurnTable(view);
}

// ---- The mouse ----

static int heldButton()
{
    if (VN_tabletActive)
        VN_tabletGetButtonUpEvent();
    // If several buttons are down, left wins over middle and middle over right. The result doubles
    // as a loop condition, with 0 for none.
    for (const int button : {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE})
        if (vn_isPressed(button))
            return button;
    return 0;
}

// The left button turns the view while it drags; other buttons only move the dial, and the view follows on release.
static void dragRing(__VN_Grafport *view, int x, int y)
{
    const Layout layout(view->frame);
    int optimize = 0;
    VN_GpropsGbl *shared = view->gprops ? view->gprops->glbVar : nullptr;
    // The flag is on only during the drag. Its former value returns before the final redraw, so
    // that the picture which remains is drawn with the view's own setting.
    if (shared)
        optimize = std::exchange(shared->do_optimize, 1);

    // lastX starts one pixel off, so the first round always counts as a movement and a click
    // without dragging also sets the angle. The button is read anew in each round, so changing
    // buttons during the drag changes the way it works.
    for (int lastX = x - 1, lastY = y; const int button = heldButton();) {
        if (x != lastX || y != lastY) {
            view->ctrlCam->angle = layout.angleAt(x, y);
            if (button == gl::LEFTMOUSE) {
                turnCamera(view);
                refresh(view, VN_REFRESH_SWAP);
            } else {
                VN_camHandDrawCtrl(view);
                const InMainWindow current;
                gl::swapbuffers();
            }
        }
        lastX = x;
        lastY = y;
        // Waits for the next vertical retrace, so that the loop runs at most once per frame while
        // the mouse rests.
        gl::gsync();
        x = gl::getvaluator(VN_coordx);
        y = gl::getvaluator(VN_coordy);
    }

    if (shared)
        shared->do_optimize = optimize;
    turnAndRedraw(view);
}

static void step(VN_Ctrlcam *control, int direction, int button)
{
    float degrees = control->step;
    // Upwards from 12 with the middle button, 1.2 + 1.001 is rounded down to 2, so the target is
    // 20 and the step 8 degrees. Downwards, 1.2 - 1.001 is rounded up to 1, which gives 10. The
    // extra 0.001 is for rounding errors: 19.999 counts as 20 and goes on to 30, instead of making
    // a tiny step.
    if (button != gl::LEFTMOUSE) { // to the next multiple of 10 or 45 degrees
        const int stepSize = button == gl::MIDDLEMOUSE ? 10 : 45;
        const float next = direction > 0 ? std::floor(control->angle / float(stepSize) + 1.001f)
                                         : std::ceil(control->angle / float(stepSize) - 1.001f);
        degrees = std::fabs(next * float(stepSize) - control->angle);
    }
    control->angle += float(direction) * degrees;
    // Keeps the angle within -180 and 180: 180 itself stays, and a further 10 degrees give 190,
    // which becomes -170.
    if (control->angle > 180)
        control->angle -= 360;
    if (control->angle < -180)
        control->angle += 360;
}

// Steps once, then again and again after half a second, for as long as the button is held
static void stepWhileHeld(__VN_Grafport *view, Zone zone, int button)
{
    const double start = irix::now();
    bool repeats = false;
    held = {view, zone};
    // The first round takes the button from the caller and does not ask whether it is still down,
    // so even a very short click makes one step. Later rounds end as soon as no button is held.
    for (; const int pressed = repeats ? heldButton() : button;) {
        step(view->ctrlCam, zone == STEP_UP ? 1 : -1, pressed);
        turnCamera(view);
        refresh(view, VN_REFRESH_SWAP);
        // The half second counts from the start of the press, so it includes the time of the first
        // redraw. After it there is no further wait: the steps follow each other as fast as the
        // view is drawn.
        while (!repeats && heldButton() && irix::now() - start < 0.5)
            irix::pause(0.001);
        repeats = true;
    }
    held = {};
    turnAndRedraw(view);
}

// Waits until the mouse buttons are released, and drops the queued events of the press on the control.
static void dropPress()
{
    while (heldButton())
        gl::gsync();
    const int mouse[] = {gl::LEFTMOUSE, gl::MIDDLEMOUSE, gl::RIGHTMOUSE, VN_coordx, VN_coordy};
    // Stops at the first event of another device or when the queue is empty, so that keys typed in
    // the meantime still reach the text field.
    for (short value; std::find(std::begin(mouse), std::end(mouse), gl::qtest()) != std::end(mouse);)
        gl::qread(&value);
}

// Opens a text field for the angle. All of its text is selected, so that typing replaces it.
static void editAngle(__VN_Grafport *view)
{
    using enum dialogs::view_angle::Item;
    __VN_Dialog *dialog = VN_dialogGet(DIALOG);
    if (!dialog || dialog->nitems < TEXT)
        return;

    const VN_Irect readout = Layout(view->frame).readout;
    char text[32];
    snprintf(text, sizeof text, "%1.1f", double(view->ctrlCam->angle));
    VN_setTexed(dialog, TEXT, text);
    // The number is read back from the field to compare it later with what was typed: an angle of
    // 12.34 is shown as 12.3, and 12.3 is what an unchanged text returns.
    const float shown = VN_getTexedFloat(dialog, TEXT);
    // The dialog and its text item both get the bounds of the readout, so the field appears
    // exactly in its place.
    dialog->x1 = dialog->item(TEXT).x1 = readout.xmin;
    dialog->x2 = dialog->item(TEXT).x2 = readout.xmax;
    dialog->y1 = dialog->item(TEXT).y1 = readout.ymin;
    dialog->y2 = dialog->item(TEXT).y2 = readout.ymax;
    dialog->defined = {};
    // Must come before the dialog starts, or the dialog would receive the press that opened it.
    dropPress();
    VN_setTextedSelectionCursor(dialog, TEXT, /*from=*/0, /*to=*/-1, /*redraw=*/0);
    VN_dialogStart();
    const VN_Event *event;
    do
        event = VN_dialogHandleEvent(dialog);
    while (event && event->code != ACCEPT);
    // A missing event ends the loop just as ACCEPT does, and a changed text is applied in both
    // cases. Values out of range are limited and not wrapped: 200 becomes 180.
    VN_dialogEnd();
    // The text has fewer digits than the angle: without a change, the angle keeps all of its own.
    if (const float typed = VN_getTexedFloat(dialog, TEXT); typed != shown)
        view->ctrlCam->angle = std::clamp(typed, -180.0f, 180.0f);
    VN_eraseTurnTable(view);
    turnAndRedraw(view);
}

// Acts on the whole press before it returns: the functions called here run their own loops until
// the buttons are released or the text field is closed.
void VN_ctrlButHandler(__VN_Grafport *view, int x, int y)
{
    if (!view->ctrlCam || !view->ctrlCam->shown || !canTurn(*view->camera))
        return;

    const Zone zone = Layout(view->frame).zoneAt(x, y);
    const int button = heldButton();
    switch (zone) {
    case READOUT:
        editAngle(view);
        break;
    case RING:
        dragRing(view, x, y);
        break;
    case RESET:
        // The button is drawn as pressed while it is held, and the angle is only reset on release.
        held = {view, RESET};
        refresh(view, VN_REFRESH_SWAP);
        while (heldButton())
            gl::gsync();
        held = {};
        view->ctrlCam->angle = 0;
        turnCamera(view);
        *depthOfInterest(view->camera) = 0;
        turnAndRedraw(view);
        break;
    case STEP_DOWN:
    case STEP_UP:
        // If the button is already up again, the click counts as one of the left button and makes
        // one plain step.
        stepWhileHeld(view, zone, button ? button : gl::LEFTMOUSE);
        break;
    case NOWHERE:
        break;
    }

    // The rest of the press is dropped, so that no command handles it.
    for (short value; const int device = gl::qtest();) {
        // Redraw, input focus and window events must reach the main loop, so the clearing stops at
        // the first of them and leaves it in the queue, with all that follows it.
        if (device == gl::REDRAW || device == gl::INPUTCHANGE || device >= gl::WINFREEZE)
            break;
        gl::qread(&value);
    }
}
