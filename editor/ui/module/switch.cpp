// The program has five modules, and one of them runs at a time. Its client reads and handles events until an event
// tells it to leave. This file changes from one module to the next, and ends all of them.

#include <stdlib.h>
#include <unistd.h>

#include "core/model/active_module.h"
#include "core/opensyst/call_state.h"
#include "core/opensyst/custom_dso.h"
#include "core/system/event.h"
#include "core/system/hardware.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "draw/boxes.h"
#include "draw/colour_map.h"
#include "draw/graphic_start.h"
#include "draw/interface_colours.h"
#include "editor/system/emergency.h"
#include "editor/system/mouse_settings.h"
#include "editor/ui/canvas.h"
#include "editor/ui/canvas/main_window.h"
#include "editor/ui/canvas/status_boxes.h"
#include "editor/ui/dialog.h"
#include "editor/ui/event.h"
#include "editor/ui/event/keyboard.h"
#include "editor/ui/module.h"
#include "editor/ui/module/client.h"
#include "editor/ui/status.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

static VN_ModuleSlot slots[VN_MODULE_COUNT];
VN_ModuleSlot *VN_network = slots;

int VN_isDialogEditor()
{
    return 0;
}

// ---- The module selector: the names are aligned to the right, with a gap after each ----

static constexpr int NAME_GAP = 10;

static const char *nameOf(int module)
{
    const VN_Canvas *canvas = VN_network[module].canvas;
    return canvas && canvas->name ? canvas->name : "";
}

static int slotLeft(const VN_Canvas *canvas, int module)
{
    const int font = gl::getfont();
    gl::font(VN_irisf); // the font of the names
    int left = canvas->titleZone.xmax;
    for (int i = VN_MODULE_COUNT - 1; i >= module; --i)
        left -= gl::strwidth(nameOf(i)) + NAME_GAP;
    gl::font(font);
    return left;
}

// The baseline that centres a text of the current font
static int baselineAt(int middle)
{
    return middle - gl::getheight() / 2 + gl::getdescender();
}

// In the logo's font, characters 1 to 12 are the letters of the program's name, and rays.
static void drawLogo(int x, int middle)
{
    const bool isSmall = VN_screenRes == VN_SCREEN_SMALL; // the strip is lower than the logo in this size
    const int font = gl::getfont();
    gl::color(VN_serverText);
    gl::font(isSmall ? VN_irisf : VN_logof);
    gl::cmov2i(x, baselineAt(middle));
    gl::charstr(isSmall ? "LUMACAST" : "\1\2\3\4\5\6\7\10\11\12\13\14");
    gl::font(font);
}

void VN_serverDraw(VN_Canvas *canvas)
{
    if (!hasMainWindow())
        return;
    const OnWholeScreen window;
    const VN_Irect zone = canvas->titleZone;
    if (canvas->number >= 0 && canvas->number < VN_MODULE_COUNT) {
        const int16_t *colour = VN_appcol[canvas->number];
        gl::mapcolor(VN_serverBack, colour[0], colour[1], colour[2]);
    }
    gl::color(VN_serverBack);
    VN_sboxfi(zone.xmin, zone.ymin, zone.xmax, zone.ymax);
    gl::color(VN_background);
    gl::sboxi(zone.xmin, zone.ymin, zone.xmax, zone.ymax);

    const int middle = (zone.ymin + zone.ymax + 1) / 2;
    drawLogo(zone.xmin + 20, middle);

    const int baseline = baselineAt(middle);
    for (int i = 0; i < VN_MODULE_COUNT; ++i) {
        const int left = slotLeft(canvas, i);
        gl::color(i == VN_active ? VN_serverTextHilite : VN_serverText);
        gl::cmov2i(left, baseline);
        gl::charstr(nameOf(i));
        if (VN_network[i].disabled) {
            gl::setpattern(VN_PATTERN_CHECKED);
            gl::color(VN_serverBack);
            VN_sboxfi(left, zone.ymin + 1, left + gl::strwidth(nameOf(i)), zone.ymax - 1);
            gl::setpattern(0);
        }
    }
}

static void leaveFor(int module)
{
    if (VN_network[module].disabled)
        return;
    VN_active = module;
    vn_pushQE(VN_EVENT_LEAVE);
}

void vn_serverMonitor(VN_Canvas *canvas, int x, int)
{
    if (x > canvas->titleZone.xmax)
        return;
    for (int i = VN_MODULE_COUNT - 1; i >= 0; --i)
        if (x >= slotLeft(canvas, i))
            return leaveFor(i);
}

void vn_setActiveCanvas(int module)
{
    leaveFor(module);
    VN_modeBoxRefresh();
}

// ---- Running ----

void VN_clientActivate(int module, int views)
{
    VN_ModuleSlot &slot = VN_network[module];
    VN_activeCanvas = slot.canvas;
    VN_modeBoxRefresh();

    VN_buttonBackHilite1 = VN_buttonBackHilite2 = VN_serverBack;
    if (views)
        VN_redrawEverything(/*restoreColourMap=*/0);
    else
        VN_canvasDraw(slot.canvas, /*full=*/0);

    vn_pushQE(slot.started ? VN_EVENT_REENTER : VN_EVENT_START);
    slot.started = 1;
}

int VN_moduleRun(int module, VN_Event **event)
{
    static constexpr int (*clients[])(VN_Event **) = {VN_modelClient, VN_motionClient, VN_actorClient,
                                                      VN_matterClient, VN_toolsClient};
    return clients[VN_network[module].kind](event);
}

// ---- Ending ----

void VN_serverClean()
{
    for (int i = 0; i < VN_MODULE_COUNT; ++i)
        if (i != VN_active && VN_network[i].started) {
            VN_Event *event = nullptr;
            vn_pushQE(VN_EVENT_EXIT);
            VN_moduleRun(i, &event);
        }
}

void VN_vantCleanup(int abnormal)
{
    VN_cusExit(abnormal ? VN_CUS_STATE_CLEANUP_EXIT : VN_CUS_STATE_EXIT);
    vn_statusCloseFile();
    if (VN_standaloneRenderer)
        return;
    VN_colorMapRestore(VN_DESKTOP_COLOURS);
    VN_mouseWarpSet(VN_oldmouse1, VN_oldmouse2);
    vn_resetKeyboard();
    vn_dialogCloseId(/*number=*/0);
    gl::gexit();
}

void VN_serverExit(int signal)
{
    static bool saving = false;
    if (!signal) {
        VN_emergencyCleanup(/*abnormal=*/1);
        VN_vantCleanup(/*abnormal=*/0);
        exit(0);
    }

    // If the emergency save crashes, the signal handler runs this again.
    if (!saving && !VN_standaloneRenderer && VN_emergencySaveEnabled())
        if (const VN_CrashFunction save = VN_emergencySaveFunc()) {
            saving = true;
            save();
        }
    VN_vantCleanup(/*abnormal=*/1);
    _exit(1);
}
