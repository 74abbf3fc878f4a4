#pragma once

struct __VN_GrafNode;
struct fcurve;
struct VN_ElemDict;

// Dialogs of the Motion module.

// ---- F-curves and their keys

void VN_dialogFcvInfo(fcurve *curve); // its keys
void VN_selFcvInfo();                 // those of the selected curve

// One key, from 1, and from there the others. The key shown last, counted from 0; -1 none
int vn_fcurveSetKeyDialog(fcurve *fcv, int key);
int vn_editKeys(fcurve *fcv, int key, int saves); // saves 0: the caller sees to the undo

void VN_rawFcurveInfoDialogBox(); // what the copy buffer holds
void vn_pasteFcurveInfoDialog();  // copies, cuts and pastes sections
void vn_dialogFcurveManager();
void vn_freezeCycleDialog(__VN_GrafNode *first); // first node of VN_scngl

// ---- Frames. 1 accepted

int vn_playctrlDialogBox();
void vn_sequenceDialogBox(int wholeScene); // 0: of the selection

// Frames in and out. noTiming: the path has none yet, so it gets a new one in any case
int vn_pathTimeDialogBox(int *start, int *end, int *newTiming, int noTiming);
int vn_setExplicitPathTiming(int *frame);                 // the first one on the path
int vn_dialogPlotConfirm(int *start, int *end, int kind); // VN_PlotMode; they stay within the scene

// ---- Animation of whole hierarchies, from the database

int VN_dialogFilterTracks();                         // which curves are taken; 0 cancelled or nothing selected
void VN_setFilterTrackTable(int value, int fcvType); // of one type; below 0: of all

// From the record just read, onto the selected hierarchies; 0 refused
int VN_dbLoadHierAnimFromDict(VN_ElemDict *dict, int chapter, int filter);
int VN_dialogSaveStructKey(); // 1 saved
