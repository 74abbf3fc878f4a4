#pragma once

#include <stdint.h>

struct VN_Event;
struct __VN_Grafport;

// The dope sheet: a view with a row for each animated object, relation and f-curve, and their keys along the frames.
// There is one, which all views of its kind show. It lists what is selected, or the scene when nothing is.
//
// Operations on keys work in the zone: whole frames of one row. While it is shown, only what its row stands for moves
// with time; playback keeps to its frames, and characters are keyed in it.
//
// Whoever changes the selection, f-curves or keys asks for an update; the next drawing of such a view does it.

struct VN_DopeSheet {
    int32_t zoneShown;            // 1: the rest of the zone holds
    int32_t startFrame, endFrame; // the end lies outside; both are equal where keys shall only be inserted
    int32_t requests;             // bits: 1 rebuild, 2 selection, 4 relations, 8 f-curves
    int32_t aside;                // how many vn_DopeZoneAside live
};
extern VN_DopeSheet VN_dopeSh;
extern int16_t VN_dopeFcvTable[568]; // by f-curve type, 0 = the character tools leave its keys alone

// asks for an update; cheap; nothing without an open dope sheet
void VN_dopeFlagsSet(int rebuild, int selection, int relations, int fcurves);
void VN_dopeItemTableUpdate(); // does it; the zone stays where it was as long as its row is there
void VN_dopeSheetFree();       // no rows, no zone

int VN_dopeIsElemActive(int chapter, int element); // 0 also while no zone is shown: test zoneShown first
int VN_dopeIsRelActive(int relation);              // 0 also while no zone is shown
void VN_dopeFcvTableSet(int value);                // every entry of VN_dopeFcvTable
void VN_setDopFcvTableFromDopeMode();              // fills it and the flags of the attribute dictionary

// While one lives the whole scene moves with time, wherever the zone is
class vn_DopeZoneAside
{
  public:
    vn_DopeZoneAside() { ++VN_dopeSh.aside; }
    ~vn_DopeZoneAside() { --VN_dopeSh.aside; }
    vn_DopeZoneAside(const vn_DopeZoneAside &) = delete;
};

// Of the keys in the zone. Linked keys of a model move, and are cleared, with those of its hierarchy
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
void VN_dopeItemOper(VN_DopeOper oper); // one step of the undo history

// ---- The view

int VN_dopeSheetHandle(VN_Event *event); // a press in it; 1 redraw it
void vn_dopeShowButtons();               // what the mouse does in it now
void VN_dopeSheetFrame(__VN_Grafport *view,
                       int force); // shows all rows; not forced: only when the zone is out of sight
void VN_dopeSheetAllItemDraw(__VN_Grafport *view);  // name column
void vn_dopeSheetItemKeysDraw(__VN_Grafport *view); // key area
void vn_dopeOverlayDraw(__VN_Grafport *view);       // zone and current frame
void VN_dopeSetupDialogue();
