#pragma once

#include <stdint.h>

struct __VN_Grafport;
struct __VN_SprdSetupGroup;
struct VN_ElemDict;
struct VN_Event;
struct VN_SprdSetup;

// The spreadsheet view. core/database/spreadsheet.h has its queries and setups.

void VN_sprdSheetAction(VN_Event *event); // handles a press in a sheet
void vn_sprdShowButtons();                // shows what the mouse buttons do in a sheet

// ---- The setup of a view

void VN_sprdLoadPreDefSetup(__VN_Grafport *view, int setup, int redraw); // setup: 0 to 12; others do nothing

// 0: there is no such setup, and the view keeps its own
int VN_spdRestoreSprdsheetByName(VN_ElemDict *dict, __VN_Grafport *view, const char *fullName);

void VN_sprdSetupDialogue(VN_SprdSetup *setup); // the options

// Lets the user choose columns, or with `sort` the sort keys. *group: number of the setup's query that the dialog shows
// first, and afterwards of the one that it showed last; `group` may be null
void VN_sprdSprdSetupDialogue(VN_SprdSetup *setup, int *group, int sort);
void VN_sprdQueryDialogue(VN_SprdSetup **setup);            // "OK" changes the setup in place
int VN_queryWithExpressionDial(__VN_SprdSetupGroup *group); // edits a query as an expression; 1: it was replaced

// ---- What is in it

// Which cells a view updates when the scene changes
enum VN_SprdUpdate : int32_t { VN_SPRD_ON_REQUEST, VN_SPRD_ALL_CELLS, VN_SPRD_SELECTED_CELLS };

void VN_sprdExec(__VN_Grafport *view, VN_ElemDict *dict, int redraw); // runs the view's query
void VN_sprdSetSprdDirty(__VN_Grafport *view); // the next update runs the query again; null: all spreadsheets
void VN_sprdRefreshSprdView(__VN_Grafport *view); // shows present values; null: in all spreadsheets
void VN_sprdUpdateSelect(); // highlights what is selected in the scene. Drawing does this, too

// Call this before drawing: it runs the view's query again if needed, otherwise it only reads the values anew
void VN_sprdUpdateViewContent(__VN_Grafport *view);
void vn_spdViewDraw(__VN_Grafport *view, int unused, int front); // front: also into the front buffer
void VN_spdViewSizeNew(__VN_Grafport *view); // call this when the view's frame has changed

// Selects in the scene the elements of the selected cells, or of all rows
void VN_sprdSprdSelectElems(__VN_Grafport *view, int all);
void VN_sprdSprdDeselectElems(__VN_Grafport *view, int all);

void vn_sprdWriteResultContent(__VN_Grafport *view); // writes the sheet as a text file
