#pragma once

#include <stdint.h>

enum VN_EventType : int32_t;
struct __VN_Grafport;
struct VN_Camera;
struct VN_Canvas;
struct VN_Event;

// The gadgets in the title bar of a view: buttons with a text. Some are in all views, the others belong to one kind of
// view. A gadget is a row of the table in gadgets/table.cpp.

// The parts of a view that can be clicked. GRAFPORT is the drawing area, SELECT the view's menu.
enum VN_ViewPart : int32_t {
    VN_PART_NONE = -1, // VN_windowGadjet: the whole title bar
    VN_PART_GRAFPORT,
    VN_PART_CAM_HANDLER,
    VN_PART_SELECT,
    VN_PART_ZOOM,
    VN_PART_MEMO_CAM,
    VN_PART_DISP_MODE,
    VN_PART_SETUP,
    VN_PART_LAYOUT,
    VN_PART_ONE_TO_ONE,
    VN_PART_TITLE,
    VN_PART_CPTAG,
    VN_PART_EDITFCV,
    VN_PART_EDITKEY,
    VN_PART_EDITTAG,
    VN_PART_SETKEY,
    VN_PART_SLOPE,
    VN_PART_INTERP,
    VN_PART_CON,
    VN_PART_LIN,
    VN_PART_SPL,
    VN_PART_OPEN_CLOSE,
    VN_PART_CLEAN_ALL,
    VN_PART_CLEAN,
    VN_PART_SCHEM_MODES,
    VN_PART_CUT,
    VN_PART_COPY,
    VN_PART_PASTE,
    VN_PART_CLEAR,
    VN_PART_ACTIV,
    VN_PART_DEACT,
    VN_PART_LINK,
    VN_PART_UNLINK,
    VN_PART_FCV_LIST,
    VN_PART_SL0,
    VN_PART_PLA,
    VN_PART_SWAP,
    VN_PART_SNAP,
    VN_PART_X,
    VN_PART_Y,
    VN_PART_Z,
    VN_PART_DEFCOL = 41,
    VN_PART_QUERY,
    VN_PART_SORT,
    VN_PART_COLUMNS,
    VN_PART_UPDATE,
    VN_PART_SEL,
    VN_PART_DESEL,
    VN_PART_QUERIES,
    VN_PART_SPRD_SETUP,
    VN_PART_DOPE_SETUP,
    VN_PART_CLIP
};

// A press on a part of a view. It lives on the caller's stack.
struct VN_ViewClick {
    VN_Event *event;
    int32_t x, y;
    __VN_Grafport *view;
    VN_ViewPart part;
};

struct VN_Gadget {
    VN_ViewPart part;
    const char *label; // null: a figure, or not drawn
    bool opensMenu;    // draws the menu mark behind the label
    int viewType;      // the kind of view that has this gadget in its row; 0: none
    void (*act)(VN_ViewClick *click);
};

// Where a gadget lies, in pixels from the left end of the title bar. Gadgets at the right end count from the right.
struct VN_GadgetExtent {
    int x, width;
};

const VN_Gadget *vn_gadget(VN_ViewPart part); // null: no such part
VN_GadgetExtent vn_gadgetExtent(VN_ViewPart part);

// Calls visit(gadget, extent) for the gadgets of a kind of view.
template <class Visit>
void vn_eachGadget(int viewType, const Visit &visit)
{
    for (int part = 0; part <= VN_PART_CLIP; ++part)
        if (const VN_Gadget *gadget = vn_gadget(VN_ViewPart(part)); gadget && gadget->viewType == viewType)
            visit(*gadget, vn_gadgetExtent(gadget->part));
}

constexpr const char *MENU_MARK = "\6", *LAYOUT_GLYPHS = "\7\5";
int vn_gadgetTextWidth(const char *text); // in pixels, in the small font of all gadgets

// Draws the title bar, or with hilitePart only that gadget, which is lit until the mouse button is released.
void VN_windowGadjet(__VN_Grafport *view, VN_ViewPart hilitePart, int frontBuffer);
void vn_windowGadjetAll(int frontBuffer);

// ---- Presses on views, called by the event layer

// Carries out a press on a view. event->code holds the mouse button. Afterwards event says what has to be redrawn, or
// holds the press itself for the running module.
void VN_viewSelect(VN_Canvas *unused, VN_Event *event, int x, int y);
void VN_viewGrafportSelect(VN_Canvas *unused, VN_Event *event, int x, int y); // makes a VIEW event, or type 0
VN_ViewPart vn_viewPartAt(const __VN_Grafport *view, int x, int y);           // NONE: nothing there
// The same for a part that is known already
void vn_viewSelectHandle(VN_Event *event, int x, int y, VN_ViewPart part, __VN_Grafport *view);

// A gadget's action ends with one of these: vn_leaveNoEvent leaves nothing to do, vn_leaveEvent leaves an event.
void vn_leaveNoEvent(VN_Event *event);
void vn_leaveEvent(VN_Event *event, VN_EventType type, __VN_Grafport *view);
void vn_waitForRelease(); // waits until the mouse button is released; the gadget is lit meanwhile

// ---- Shared by several gadgets and menus

void vn_windowTitleClick(__VN_Grafport *view, VN_Event *event); // changes the view's kind or active state
void vn_windowZoomClick(__VN_Grafport *view, VN_Event *event);
void vn_windowHiliteToggle(__VN_Grafport *view);

// Chooses and marks an entry of the camera menu: a kind of view, or VN_ENTRY_INACTIVE.
void vn_windowCameraMenuSet(__VN_Grafport *view, int entry);
void VN_windowGhostMenu(__VN_Grafport *view); // greys the kinds that the view's display type can't show

int vn_windowPopupSchematic(__VN_Grafport *view);       // 1: changed
int vn_windowPopupSprdSetup(__VN_Grafport *view);       // 1: changed
const char *vn_windowModeText(const VN_Camera *camera); // what a schematic view shows, until the next call
