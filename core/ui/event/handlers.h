#pragma once

#include <stdint.h>

enum VN_TSupraMode : int32_t;
struct VN_Control;
struct VN_Group;

// What the event reader hands its input to: a press to the part of the screen page below it, a key to the held-key
// modes and the quick keys. What comes of it stands in VN_activeEvent.

// ---- Presses (ui/canvas/). Double clicks are told apart before (VN_DoubleClickStatus) ----

int vn_mouseButtonDown(int device, int value, int x, int y);

// part as of vn_groupFindIt; control null: the group. 1: to be acted on
int vn_controlChoose(VN_Group *group, VN_Control *control, int part, int device, int value, int x, int y);

bool vn_exitAgreed(); // asks the user when work isn't saved

// a held-key mode's group and its first control look active; side 0 the first group list
void VN_activeSupraMode(int group, int side);

// ---- Held-key modes (ui/keymode/): keys, here and below, as vn_getKeySequence fills them ----

// The mode that the held keys select; pressed: the newest of them, 0 none. count: length of its sequence
VN_TSupraMode vn_findCurrentMode(int pressed, const int keys[4], int *count);
void vn_enterSupraMode(VN_TSupraMode mode);
void vn_leaveSupraMode(VN_TSupraMode mode);
int vn_deactivateSupraMode(
    VN_TSupraMode mode); // 1 its keys are still held; else the mode of those held now is entered
void VN_initSupraKeys(); // no mode has a key: a key file is read next, or VN_defaultSupraKeys called

// ---- Quick keys (ui/keymode/) ----

int vn_findDirectKey(int pressed, const int keys[4], int *count,
                     int first); // quick key from `first` on, -1 none
int VN_handleDirectKey(int key); // repeats what it was taught; 0 for -1
