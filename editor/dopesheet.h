#pragma once

#include <stdint.h>

struct __VN_Grafport;
struct VN_Event;

// The dope sheet on the screen. What it lists, and its zone, stand in core/anim/dopesheet.h.

int VN_dopeSheetHandle(VN_Event *event); // a press in it; 1 redraw it
void vn_dopeShowButtons();               // what the mouse does in it now
void VN_dopeSetupDialogue();

// Commands on the keys in the zone, each one step of the undo history. Linked keys of a model move, and are cleared, with
// those of its hierarchy
enum VN_DopeOper : int32_t {
    VN_DOPE_LINK,
    VN_DOPE_UNLINK,
    VN_DOPE_COPY,
    VN_DOPE_CUT,   // later keys move up
    VN_DOPE_PASTE, // in the place of what is there, or between it when the zone has no frames
    VN_DOPE_CLEAR,
    VN_DOPE_ACTIVATE, // the relations act then
    VN_DOPE_DEACTIVATE
};
void VN_dopeItemOper(VN_DopeOper oper);

// ---- Drawing

void VN_dopeSheetFrame(__VN_Grafport *view, int force); // shows all rows; not forced: only when the zone is out of sight
void VN_dopeSheetAllItemDraw(__VN_Grafport *view);      // name column
void vn_dopeSheetItemKeysDraw(__VN_Grafport *view);     // key area
void vn_dopeOverlayDraw(__VN_Grafport *view);           // zone and current frame
