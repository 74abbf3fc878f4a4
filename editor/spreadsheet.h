#pragma once

#include <stdint.h>

struct __VN_Grafport;
struct __VN_SprdSetupGroup;
struct VN_ElemDict;
struct VN_Event;
struct VN_SprdSetup;

// The spreadsheet view on the screen. Queries and setups stand in core/database/spreadsheet.h.

void VN_sprdSheetAction(VN_Event *event); // a press in a sheet
void vn_sprdShowButtons();                // what the mouse does in one

// ---- The setup of a view

void VN_sprdLoadPreDefSetup(__VN_Grafport *view, int setup, int redraw); // 0 to 12, else nothing

// 0 unknown, the view keeps its setup
int VN_spdRestoreSprdsheetByName(VN_ElemDict *dict, __VN_Grafport *view, const char *fullName);

void VN_sprdSetupDialogue(VN_SprdSetup *setup); // options

// Columns, or sort keys; group in and out, may be null
void VN_sprdSprdSetupDialogue(VN_SprdSetup *setup, int *group, int sort);
void VN_sprdQueryDialogue(VN_SprdSetup **setup);            // OK changes the setup in place
int VN_queryWithExpressionDial(__VN_SprdSetupGroup *group); // one query as a formula; 1 it was replaced

// ---- What is in it

// What a view reads again when the scene changes
enum VN_SprdUpdate : int32_t { VN_SPRD_ON_REQUEST, VN_SPRD_ALL_CELLS, VN_SPRD_SELECTED_CELLS };

void VN_sprdSetSprdDirty(__VN_Grafport *view);
void VN_sprdUpdateViewContent(__VN_Grafport *view); // before drawing
void vn_spdViewDraw(__VN_Grafport *view, int unused, int front);
void VN_spdViewSizeNew(__VN_Grafport *view); // its frame changed

// The elements of the selected cells, or of all rows, are selected in the scene
void VN_sprdSprdSelectElems(__VN_Grafport *view, int all);
void VN_sprdSprdDeselectElems(__VN_Grafport *view, int all);

void vn_sprdWriteResultContent(__VN_Grafport *view); // as a text file
