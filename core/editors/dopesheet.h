#pragma once

#include <stdint.h>

#include "core/database/hieranim.h"

struct VN_DopeItem;
struct VN_DopeSheet;
struct VN_Event;
struct VN_HierAnim;
struct __VN_Elem;
struct __VN_Grafport;

struct VN_DopeItem;

// The dope sheet: a view with a row for each animated element, relation and f-curve, and their keys along the frames.
// Operations work on the zone, a rectangle of rows and frames.

// the rows and the zone; how a row is made is the dope sheet's own affair
struct VN_DopeSheet {
    int32_t count;
    VN_DopeItem **items;
    int32_t zoneShown;
    int32_t startFrame, endFrame, bottomRow, topRow; // the zone: 0, 2, 0, 5
    int32_t current, currentRel, currentFcv;         // = -1
    float startTime, endTime;
    VN_HierAnim copy;
    uint32_t requests; // 1 rebuild, 2 prune, 4 relations, 8 f-curves
};
extern VN_DopeSheet VN_dopeSh;
extern int16_t VN_dopeFcvTable[568]; // by f-curve type, 0 = its keys take no part

// asks for an update; cheap; nothing without an open dope sheet
void VN_dopeFlagsSet(int rebuild, int prune, int relations, int fcurves);
void VN_dopeItemTableUpdate(int prune, int relations, int fcurves); // does it
void VN_dopeSheetFree();                                            // all items
int VN_dopeIsElemActive(int chapter, int element); // 0 also while no zone is shown: test zoneShown first
int VN_dopeIsRelActive(int relation);              // 0 also while no zone is shown
void VN_dopeItemChangeName(__VN_Elem *elem, int chapter); // after a new name: items borrow it
void VN_dopeFcvTableSet(int value);                       // every entry of VN_dopeFcvTable

// 2 link, 3 unlink, 4 copy, 5 cut, 6 paste, 7 clear, 14 activate, 15 deactivate; seconds; gadgets
// pass 0, 1
void VN_dopeItemOper(__VN_Grafport *view, int operation, float offset, float factor);
void VN_dopeSetupDialogue();
int VN_dopeSheetHandle(VN_Event *event); // 1 redraw it
void VN_dopeSheetFrame(__VN_Grafport *view, int force);
int vn_dopeZoneAdjust();                            // new zoneShown
void VN_dopeSheetAllItemDraw(__VN_Grafport *view);  // name column
void vn_dopeSheetItemKeysDraw(__VN_Grafport *view); // key area
void vn_dopeOverlayDraw(__VN_Grafport *view);       // zone and current frame
void VN_setDopFcvTableFromDopeMode(); // fills VN_dopeFcvTable and the flags of the attribute dictionary
