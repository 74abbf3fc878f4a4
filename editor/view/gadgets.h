#pragma once

#include "editor/view/view.h"

enum VN_EventType : int32_t;
struct __VN_Grafport;
struct VN_Camera;
struct VN_Canvas;
struct VN_Event;
struct VN_ViewClick;

// The gadgets in the title bar of a view: buttons that are texts. All views share some, and each kind of view has a row
// of its own. A gadget is a row of the table in gadgets/table.cpp.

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

void vn_waitForRelease(); // of the button that hit a gadget, which is lit so long

// ---- Clicks ----

VN_ViewPart vn_viewPartAt(const __VN_Grafport *view, int x, int y); // NONE: nothing there
void vn_windowTitleClick(__VN_Grafport *view, VN_Event *event);     // another kind, or active or not
void vn_windowZoomClick(__VN_Grafport *view, VN_Event *event);
void vn_windowHiliteToggle(__VN_Grafport *view);

// Entry of the camera menu: a kind of view, or VN_ENTRY_INACTIVE. Marks it, too
void vn_windowCameraMenuSet(__VN_Grafport *view, int entry);
void VN_windowGhostMenu(__VN_Grafport *view); // greys the kinds that its display can't show

int vn_windowPopupSchematic(__VN_Grafport *view);       // 1 changed
int vn_windowPopupSprdSetup(__VN_Grafport *view);       // 1 changed
const char *vn_windowModeText(const VN_Camera *camera); // what a schematic shows; valid until the next call

// What the event layer has to do after a click
void vn_clickDone(VN_Event *event); // nothing
void vn_clickChanged(VN_Event *event, VN_EventType type, __VN_Grafport *view);

// NONE: the whole title bar, else that gadget is lit until the button is released
void VN_windowGadjet(__VN_Grafport *view, VN_ViewPart hilitePart, int frontBuffer);
void vn_windowGadjetAll(int frontBuffer);

// What lies under a press does its work. event->code in: the button; out: what is to be redrawn, or the press itself,
// for the running module
void VN_viewSelect(VN_Canvas *unused, VN_Event *event, int x, int y);
void vn_viewSelectHandle(VN_Event *event, int x, int y, VN_ViewPart part,
                         __VN_Grafport *view);                                // a known part
void VN_viewGrafportSelect(VN_Canvas *unused, VN_Event *event, int x, int y); // VIEW event, or type 0
