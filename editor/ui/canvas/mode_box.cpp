// The mode box in the status area. Its lower row chooses what the mouse transforms; its upper row chooses the mode of
// the transformation that is on in the control panel.

#include <array>
#include <stdio.h>

#include "core/database/settings.h"
#include "core/database/shown_parts.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model_types.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/interface_colours.h"
#include "editor/matter/current_texture.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/event.h"
#include "editor/ui/keymode.h"
#include "editor/ui/status.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

using namespace gl;

static constexpr int COLUMNS = 5;

static const struct {
    const char *labels[COLUMNS]; // null: no button
    int32_t *setting;
} rows[] = {{{"OBJ", "TAG", "CTR", "TXT", "POL"}, &VN_glbManip.target},
            {{"XYZ", "UNI", "VOL", nullptr, nullptr}, &VN_glbManip.scaleMode},
            {{"LCL", "GBL", "ADD", "REF", "PLN"}, &VN_glbManip.rotateMode},
            {{"LCL", "GBL", "PAR", "REF", "DRG"}, &VN_glbManip.translateMode}};

static bool picksReference = false;

// Returns the transformation that is on in the control panel; VN_MODES_TARGET: none
static int activeRow()
{
    return VN_activeCanvas && VN_activeCanvas->transformOn ? VN_activeCanvas->transformGroup
                                                           : int(VN_MODES_TARGET);
}

// Textures can be rotated and moved in one way only. The mode for objects isn't changed meanwhile.
static bool isOfTexture(int row)
{
    return (row == VN_MODES_ROTATE || row == VN_MODES_TRANSLATE) && VN_glbManip.target == VN_MANIP_TXT;
}

// ---- Drawing ----

static VN_Irect buttonAt(int column, bool upper)
{
    const int width = VN_screenRes == VN_SCREEN_SMALL ? 32 : 40,
              height = VN_screenRes == VN_SCREEN_SMALL ? 16 : 21;
    const VN_Irect box = modeBox();
    const int x = box.xmin + 3 + column * (width + 3), y = box.ymin + (upper ? height + 5 : 2);
    return {x, x + width, y, y + height};
}

static void outline(const VN_Irect &area)
{
    sboxi(area.xmin, area.ymin, area.xmax, area.ymax);
}

static void drawRow(int row, bool upper)
{
    for (int column = 0; column < COLUMNS; ++column) {
        const VN_Irect area = buttonAt(column, upper);
        const bool single = upper && isOfTexture(row);
        const char *label =
            (upper && row == VN_MODES_TARGET) || (single && column > 0) ? nullptr : rows[row].labels[column];
        const bool on = label && (single || *rows[row].setting == column);
        color(on ? VN_playHilite1 : VN_statusBack);
        VN_sboxfi(area.xmin, area.ymin, area.xmax, area.ymax);
        color(label ? VN_statusText : VN_dialogGray);
        outline(area);
        if (!label)
            continue;
        color(VN_controlText);
        cmov2i((area.xmin + area.xmax - strwidth(label)) / 2 + 1,
               area.ymin + (VN_screenRes == VN_SCREEN_SMALL ? 5 : 6));
        charstr(label);
    }
}

static std::array<int, 5> shownSettings;

static std::array<int, 5> currentSettings()
{
    return {activeRow(), VN_glbManip.target, VN_glbManip.scaleMode, VN_glbManip.rotateMode,
            VN_glbManip.translateMode};
}

static void drawBox()
{
    if (!hasMainWindow())
        return;
    shownSettings = currentSettings();
    const OnWholeScreen window;
    const VN_Irect box = modeBox();
    color(VN_statusBack);
    VN_sboxfi(box.xmin, box.ymin, box.xmax, box.ymax);
    color(VN_statusText);
    outline(box);
    drawRow(VN_MODES_TARGET, /*upper=*/false);
    drawRow(activeRow(), /*upper=*/true);
}

// ---- What the mouse buttons do ----

// Returns the letter of the axis that is on; 0: all three
static char axisOf(const VN_Canvas *canvas)
{
    const int32_t *axes = canvas->axes;
    if ((axes[0] != 0) == (axes[1] != 0) && (axes[1] != 0) == (axes[2] != 0))
        return '\0';
    return axes[0] ? 'X' : axes[1] ? 'Y' : 'Z';
}

static void clearHelp()
{
    VN_statusDisplayMessage("", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("", "", "");
}

static void showHelp(int row)
{
    static const char *const titles[] = {"", "Scale", "Rotate", "Translate"};
    static const char *const actions[] = {"", "Scale in", "Rotate about", "Translate in"};
    static const char *const speeds[] = {"Slowly", "Medium", "Fast"};
    static const char *const drags[] = {"Free Drag", "Vertical Drag", "Horizontal Drag"};
    static char texts[3][40]; // static, since the status line keeps pointers to them
    if (row == VN_MODES_TARGET || vn_isSelectMode())
        return clearHelp();

    // While the key of a transformation is held, each button has its own axis, regardless of the axis that is on.
    const bool isHeld = VN_supraMode >= VN_KEYMODE_SCALE && VN_supraMode <= VN_KEYMODE_TRANSLATION;
    const char axis = isHeld ? '\0' : axisOf(VN_activeCanvas);
    const bool isPlane = row == VN_MODES_ROTATE && VN_glbManip.rotateMode == VN_MANIP_PLN;
    const bool isDrag = row == VN_MODES_TRANSLATE && VN_glbManip.translateMode == VN_MANIP_DRG;
    const bool isUniform = row == VN_MODES_SCALE && VN_glbManip.scaleMode == VN_MANIP_UNI;
    for (int button = 0; button < 3; ++button) {
        char *text = texts[button];
        constexpr size_t size = sizeof texts[0];
        if (isPlane)
            snprintf(text, size, "Plane of View%s%s", axis ? " " : "", axis ? speeds[button] : "");
        else if (isDrag && axis)
            snprintf(text, size, "Drag in %c", axis);
        else if (isDrag && isHeld)
            snprintf(text, size, "Drag in %c", 'X' + button);
        else if (isDrag)
            snprintf(text, size, "%s", drags[button]);
        else if (axis)
            snprintf(text, size, "%s %c %s", actions[row], axis, speeds[button]);
        else if (isUniform && !isHeld)
            snprintf(text, size, "Scale %s", button == 0 ? "Slow" : speeds[button]);
        else
            snprintf(text, size, "%s %c", actions[row], 'X' + button);
    }
    VN_statusDisplayMessage(isDrag ? "Drag" : titles[row], VN_SEVERITY_MODE);
    VN_statusDisplayMouse(texts[0], texts[1], texts[2]);
}

void vn_modeBoxInit()
{
    picksReference = false;
}

void vn_statusDisplayModeBox()
{
    drawBox();
}

void vn_modeBoxUpdate()
{
    if (shownSettings != currentSettings())
        drawBox();
}

void VN_modeBoxRefresh()
{
    if (!hasMainWindow())
        return;
    drawBox();
    showHelp(activeRow());
}

// ---- The reference object of the REF modes ----

// Sets the reference object, and lets it flash.
static void setReference(__VN_GrafNode *node)
{
    VN_glbManip.refNode = node;
    VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, /*highlight=*/1, node);
    swapbuffers();
    vn_letUserLook(0.4f);
    VN_refreshSystem(nullptr, nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED | VN_REFRESH_BOTH | VN_REFRESH_SWAP);
}

// Returns 1 if there is a reference object
static int pickReference()
{
    VN_statusDisplayMessage("Choose reference object", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick reference", "Keep reference", "Cancel");
    int answer = -1;
    while (answer < 0) {
        const VN_Event *event = VN_getEvent();
        if (!event || (event->type == VN_EVENT_NONE && !picksReference)) {
            answer = 0; // no more input, or the user has chosen another mode
        } else if (event->type == VN_EVENT_VIEW && event->code == VN_buttonLeft) {
            __VN_GrafNode *node = VN_gLSelect(static_cast<__VN_Grafport *>(event->data));
            if (node && vn_graftypeIsModel(node->type)) {
                setReference(node);
                answer = 1;
            } else if (node) {
                VN_statusDisplayMessage("An object must be selected.", VN_SEVERITY_WARNING);
            }
        } else if (event->type == VN_EVENT_VIEW && VN_glbManip.refNode) {
            answer = 1;
        } else if (event->type == VN_EVENT_VIEW) {
            VN_statusDisplayMessage("There is no reference object.", VN_SEVERITY_ERROR);
            answer = event->code == VN_buttonRight ? 0 : -1;
        } else if (event->type != VN_EVENT_NONE) {
            VN_gotcha = 1; // the module handles the event
            answer = 0;
        }
    }
    clearHelp();
    return answer;
}

// ---- Choosing ----

static void chooseTarget(int target)
{
    VN_glbManip.target = target;
    VN_shwTxt = target == VN_MANIP_TXT;
    vn_showTarget();
    if (target == VN_MANIP_TXT)
        VN_currentCurrentMap(/*transform=*/1, /*verbose=*/1);
}

static void chooseMode(int row, int mode)
{
    if (isOfTexture(row))
        return;
    int32_t &setting = *rows[row].setting;
    const int32_t before = setting;
    setting = mode;
    drawBox();
    picksReference = row != VN_MODES_SCALE && setting == VN_MANIP_REF;
    // While the user picks, a click on another mode ends with picksReference false. That mode must stay.
    if (picksReference && !pickReference() && picksReference)
        setting = before;
    picksReference = false;
    if (row == VN_MODES_TRANSLATE)
        VN_glbManip.inputKind = setting == VN_MANIP_DRG ? VN_INPUT_DRAG : VN_INPUT_MOUSE;
}

void vn_modeBoxActivate(int row, int value)
{
    if (row < VN_MODES_TARGET || row > VN_MODES_TRANSLATE || value < 0 || value >= COLUMNS ||
        !rows[row].labels[value])
        return;
    if (row == VN_MODES_TARGET)
        chooseTarget(value);
    else
        chooseMode(row, value);
    VN_modeBoxRefresh();

    // Waits until the key that made this choice is released, or it would choose again.
    const auto keyHeld = [] {
        for (int mode = VN_KEYMODE_OBJMANIP; mode <= VN_KEYMODE_MANIP5; ++mode)
            if (VN_isSupraModeValid(VN_TSupraMode(mode)))
                return true;
        return false;
    };
    while (inputPossible() && keyHeld())
        gsync();
}

void VN_modeBoxHandle(int x, int y)
{
    const bool upper = y >= buttonAt(/*column=*/0, /*upper=*/true).ymin - 1;
    for (int column = 0; column < COLUMNS; ++column)
        if (x <= buttonAt(column, upper).xmax) {
            const int row = upper ? activeRow() : int(VN_MODES_TARGET);
            if (!upper || row != VN_MODES_TARGET)
                vn_modeBoxActivate(row, column);
            return;
        }
}
