#pragma once

struct __VN_GrafNode;
struct fcurve;
struct VN_ElemDict;

// Dialogs of the Motion module

// ---- F-curves and their keys

void VN_dialogFcvInfo(fcurve *curve); // the keys of a curve
void VN_selFcvInfo();                 // the keys of the selected curve

// Opens the dialog of a key, counted from 1, where the user can also step to other keys. Returns the key shown last,
// counted from 0; -1: cancelled, or there is no such key
int vn_fcurveSetKeyDialog(fcurve *fcv, int key);
int vn_editKeys(fcurve *fcv, int key, bool movesScene); // false: the caller evaluates the scene

void VN_rawFcurveInfoDialogBox(); // the curve in the copy buffer
void vn_pasteFcurveInfoDialog();  // copies, cuts and pastes sections of the selected curve
void vn_dialogFcurveManager();
void vn_freezeCycleDialog(__VN_GrafNode *first); // first node of VN_scngl

// ---- Frames. The dialogs return 1 if accepted

int vn_playctrlDialogBox();
// Scales and moves the keys in a range of frames; 0: only of the selected elements
void vn_sequenceDialogBox(int wholeScene);

// First and last frame on a path. noTiming: the path has no timing yet, so *newTiming is always 1
int vn_pathTimeDialogBox(int *start, int *end, int *newTiming, int noTiming);
int vn_setExplicitPathTiming(int *frame);                 // frame: the first one on the path
int vn_dialogPlotConfirm(int *start, int *end, int kind); // kind: VN_PlotMode. Limits the frames

// ---- Animation of whole hierarchies, from the database

int VN_dialogFilterTracks();                         // chooses the curves to load; 0: cancelled
void VN_setFilterTrackTable(int value, int fcvType); // switches types of curves; below 0: all

// Loads the record that was just read onto the selected hierarchies. Returns 0 if it was refused
int VN_dbLoadHierAnimFromDict(VN_ElemDict *dict, int chapter, int filter);
int VN_dialogSaveStructKey(); // returns 1 if saved
