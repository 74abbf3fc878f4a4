#pragma once

#include <stdint.h>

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

// The scene comes to the current frame outside of the zone, too, and views show it there. Objects that the user has moved
// at this frame stay, though they have no key for it
void vn_dopeCatchUp();

void VN_dopeFcvTableSet(int value);   // every entry of VN_dopeFcvTable
void VN_setDopFcvTableFromDopeMode(); // fills it and the flags of the attribute dictionary

// While one lives the whole scene moves with time, wherever the zone is
class vn_DopeZoneAside
{
  public:
    vn_DopeZoneAside() { ++VN_dopeSh.aside; }
    ~vn_DopeZoneAside() { --VN_dopeSh.aside; }
    vn_DopeZoneAside(const vn_DopeZoneAside &) = delete;
};
