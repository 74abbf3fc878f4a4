#pragma once

struct __VN_GrafNode;
struct fcurve;
struct VN_ElemDict;

// Dialogs of the Motion module: f-curves and their keys, playback, the timing of paths, plotting, and animation or
// structure keys from the database.

void VN_rawFcurveInfoDialogBox();                // copy buffer
void vn_pasteFcurveInfoDialog();                 // section copy, cut, paste
void VN_dialogFcvInfo(fcurve *curve);            // its keys
void VN_selFcvInfo();                            // the selected f-curve
int vn_fcurveSetKeyDialog(fcurve *fcv, int key); // key from 1; result FROM 0, key shown last, -1 none
void vn_dialogFcurveManager();
void vn_freezeCycleDialog(__VN_GrafNode *first); // first node of VN_scngl
int vn_playctrlDialogBox();                      // 1 accepted
void vn_sequenceDialogBox(int wholeScene);       // 0 selection

// frames in and out; 1 accepted
int vn_pathTimeDialogBox(int *start, int *end, int *newTiming, int noTiming);
int vn_setExplicitPathTiming(int *frame);                 // in and out; 1 accepted
int vn_dialogPlotConfirm(int *start, int *end, int kind); // clamped to the scene; 1 accepted
int VN_dialogFilterTracks();                              // 0 cancelled or nothing selected
void VN_setFilterTrackTable(int value, int fcvType);      // below 0: all
int VN_dialogSaveStructKey();                             // 1 saved

// the record just read, onto the selected hierarchies; 0 refused
int VN_dbLoadHierAnimFromDict(VN_ElemDict *dict, int chapter, int filter);
