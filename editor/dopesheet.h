#pragma once

#include <stdint.h>

struct __VN_Grafport;
struct VN_Event;

// The dope sheet view. core/anim/dopesheet.h has its rows and its zone.

int VN_dopeSheetHandle(VN_Event *event); // handles a press in it; 1: it has to be drawn again
void vn_dopeShowButtons();               // shows what the mouse buttons do in it
void VN_dopeSetupDialogue();

// Commands on the keys in the zone. Each is one step for undo. Linked keys of a model are moved and cleared together
// with those of its hierarchy
enum VN_DopeOper : int32_t {
    VN_DOPE_LINK,
    VN_DOPE_UNLINK,
    VN_DOPE_COPY,
    VN_DOPE_CUT,   // later keys move up
    VN_DOPE_PASTE, // replaces the keys in the zone, or inserts between keys if the zone has no frames
    VN_DOPE_CLEAR,
    VN_DOPE_ACTIVATE, // switches relations on in the zone
    VN_DOPE_DEACTIVATE
};
void VN_dopeItemOper(VN_DopeOper oper);

// ---- Drawing

void VN_dopeSheetFrame(__VN_Grafport *view, int force); // shows all rows; force 0: only if the zone is out of sight
void VN_dopeSheetAllItemDraw(__VN_Grafport *view);      // the column of names
void vn_dopeSheetItemKeysDraw(__VN_Grafport *view);     // the area of keys
void vn_dopeOverlayDraw(__VN_Grafport *view);           // the zone and the current frame
