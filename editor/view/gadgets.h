#pragma once

#include <stdint.h>

enum VN_EventType : int32_t;
struct __VN_Grafport;
struct VN_Camera;
struct VN_Canvas;
struct VN_Event;

// The gadgets in the title bar of a view: buttons that are texts. All views share some, and each kind of view has a row
// of its own. A gadget is a row of the table in gadgets/table.cpp.

// Parts of a view, by which presses are told apart. GRAFPORT is the drawing area, SELECT the view's menu
enum VN_ViewPart : int32_t {
    VN_PART_NONE = -1, // also: all, when the title bar is drawn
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

// A press on one, on the caller's stack
struct VN_ViewClick {
    VN_Event *event;
    int32_t x, y;
    __VN_Grafport *view;
    VN_ViewPart part;
};

struct VN_Gadget {
    VN_ViewPart part;
    const char *label; // null: drawn as a figure, or nowhere
    bool opensMenu;    // and shows the mark for it
    int viewType;      // whose row it stands in, 0 none
    void (*act)(VN_ViewClick *click);
};

// Where it stands, in pixels. From the left end of the title bar; gadgets of the right end count from there
struct VN_GadgetPlace {
    int x, width;
};

const VN_Gadget *vn_gadget(VN_ViewPart part); // null: no such part
VN_GadgetPlace vn_gadgetPlace(VN_ViewPart part);

// Calls visit(gadget, place) for the row of a kind of view
template <class Visit>
void vn_eachGadget(int viewType, const Visit &visit)
{
    for (int part = 0; part <= VN_PART_CLIP; ++part)
        if (const VN_Gadget *gadget = vn_gadget(VN_ViewPart(part)); gadget && gadget->viewType == viewType)
            visit(*gadget, vn_gadgetPlace(gadget->part));
}

constexpr const char *MENU_MARK = "\6", *LAYOUT_GLYPHS = "\7\5";
int vn_gadgetTextWidth(const char *text); // in the small font, which all gadgets are written in

// NONE: the whole title bar, else that gadget is lit until the button is released
void VN_windowGadjet(__VN_Grafport *view, VN_ViewPart hilitePart, int frontBuffer);
void vn_windowGadjetAll(int frontBuffer);

// ---- Presses on views, from the event layer

// What lies under a press does its work. event->code in: the button; out: what is to be redrawn, or the press itself,
// for the running module
void VN_viewSelect(VN_Canvas *unused, VN_Event *event, int x, int y);
void VN_viewGrafportSelect(VN_Canvas *unused, VN_Event *event, int x, int y); // VIEW event, or type 0
VN_ViewPart vn_viewPartAt(const __VN_Grafport *view, int x, int y);           // NONE: nothing there
void vn_viewSelectHandle(VN_Event *event, int x, int y, VN_ViewPart part,
                         __VN_Grafport *view); // a known part

// How a gadget ends its work: nothing is left to do, or an event is
void vn_clickDone(VN_Event *event);
void vn_clickChanged(VN_Event *event, VN_EventType type, __VN_Grafport *view);
void vn_waitForRelease(); // of the button that hit it, which is lit so long

// ---- What several gadgets and menus do

void vn_windowTitleClick(__VN_Grafport *view, VN_Event *event); // another kind, or active or not
void vn_windowZoomClick(__VN_Grafport *view, VN_Event *event);
void vn_windowHiliteToggle(__VN_Grafport *view);

// Entry of the camera menu: a kind of view, or VN_ENTRY_INACTIVE. Marks it, too
void vn_windowCameraMenuSet(__VN_Grafport *view, int entry);
void VN_windowGhostMenu(__VN_Grafport *view); // greys the kinds that its display can't show

int vn_windowPopupSchematic(__VN_Grafport *view);       // 1 changed
int vn_windowPopupSprdSetup(__VN_Grafport *view);       // 1 changed
const char *vn_windowModeText(const VN_Camera *camera); // what a schematic shows; valid until the next call
