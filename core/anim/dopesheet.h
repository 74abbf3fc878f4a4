#pragma once

#include <stdint.h>

// The dope sheet: a view with a row for each animated object, relation and f-curve, and with their keys along the
// frames. All dope sheet views show the same one. It lists the selection, or the whole scene if nothing is selected.
//
// Commands on keys work in the zone, which is a range of whole frames in one row. While the zone is shown, only the
// objects of its row are animated, playback stays in its frames, and characters are keyed in it.
//
// Code that changes the selection, f-curves or keys requests an update, which is made when such a view is drawn next.

struct VN_DopeSheet {
    int32_t zoneShown;            // 0: the members below are invalid
    int32_t startFrame, endFrame; // the end isn't included; if both are equal, keys can only be inserted
    int32_t requests;             // VN_DopeRequest
    int32_t nbIgnoring;           // number of living vn_IgnoreDopeZone
};
extern VN_DopeSheet VN_dopeSh;
extern int16_t VN_dopeFcvTable[568]; // by f-curve type; 0: the character tools don't change its keys

// What has changed since the rows were made
enum VN_DopeRequest {
    VN_DOPE_REBUILD = 1, // part of every request
    VN_DOPE_NEW_SELECTION = 2,
    VN_DOPE_NEW_RELATIONS = 4,
    VN_DOPE_NEW_KEYS = 8,
    VN_DOPE_ALL_NEW = 14
};

// Request an update after a change. This is fast, and the update waits until a dope sheet is seen
void VN_dopeFlagsSet(int rebuild, int selection, int relations, int fcurves);
inline void vn_dopeRequest(int changes)
{
    VN_dopeFlagsSet(/*rebuild=*/1, (changes & VN_DOPE_NEW_SELECTION) != 0,
                    (changes & VN_DOPE_NEW_RELATIONS) != 0, (changes & VN_DOPE_NEW_KEYS) != 0);
}
void VN_dopeItemTableUpdate(); // makes the update; the zone stays as long as its row exists
void VN_dopeSheetFree();       // removes all rows and the zone

int VN_dopeIsElemActive(int chapter, int element); // also 0 while no zone is shown, so test zoneShown first
int VN_dopeIsRelActive(int relation);              // also 0 while no zone is shown

// Evaluates the objects outside of the zone at the current frame too. Objects that the user has moved at this frame
// without a key stay. False: a scene is being loaded
bool vn_dopeEvaluateRest();
void vn_dopeCatchUp(); // the same if a zone is shown, and shows the scene

void VN_dopeFcvTableSet(int value);   // sets all entries of VN_dopeFcvTable
void VN_setDopFcvTableFromDopeMode(); // fills the table, and sets the flags of the attribute dictionary

// While an object of this class lives, the whole scene is animated, whatever the zone is
class vn_IgnoreDopeZone
{
  public:
    vn_IgnoreDopeZone() { ++VN_dopeSh.nbIgnoring; }
    ~vn_IgnoreDopeZone() { --VN_dopeSh.nbIgnoring; }
    vn_IgnoreDopeZone(const vn_IgnoreDopeZone &) = delete;
};
