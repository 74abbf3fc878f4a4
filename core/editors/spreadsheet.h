#pragma once

#include <stdint.h>

#include "core/anim/attribute_value.h"
#include "core/database/elemdict.h"

struct VN_AttGrpIndex;
struct VN_AttributeDict;
struct VN_AttributeValue;
struct VN_ElemDict;
struct VN_ElemIdentity;
struct VN_Event;
struct VN_ExprRelData;
struct VN_Expression;
struct VN_SprdClause;
struct VN_SprdColumns;
struct VN_SprdElem;
struct VN_SprdQuery;
struct VN_SprdSetup;
struct __VN_Elem;
struct __VN_Grafport;
struct __VN_SprdElemList;
struct __VN_SprdSetupGroup;
struct __VN_StructSpdsheet;
struct link;

// The spreadsheet view: a query finds elements, and each gets a row with its attributes in columns, which can be
// edited. The query, its sort keys and columns are the view's setup, which is stored with the scene.

// one comparison
struct VN_SprdClause {
    const char *attribute; // "chptyp" for the chapter type
    int32_t oper;          // VN_ExpNodeTypes 13 to 19
    VN_AttributeValue value;
    int32_t link; // AND or OR: how the next clause joins
    char *text;   // owned, or null; built by VN_sprdGenClauseStr
    int32_t openParens, closeParens;
    int32_t selected; // in the query dialog
};

struct VN_SprdQuery {
    VN_Expression *expr;     // owned; null selects everything, as does null relData
    VN_ExprRelData *relData; // owned
    char *text;              // owned
    int32_t noClauses;       // 1: text only
    int32_t nbClauses;
    VN_SprdClause **clauses; // owned
    int32_t invalid;         // what was typed did not parse at the last check
};

// sort keys, shown columns
struct VN_SprdColumns {
    int32_t count;
    VN_AttGrpIndex *attribs; // owned
    int16_t *values;         // owned; sort keys: 1 ascending; columns: width
};

// a query group
struct __VN_SprdSetupGroup {
    char *name; // owned, or null
    // followed from the parent's elements, -1 none; VN_RelationType
    int32_t relation;
    int32_t direction; // = 1; 1 the element's forward relations
    VN_SprdQuery query;
    VN_SprdColumns sortList, fieldList;
    int32_t nbSub;
    __VN_SprdSetupGroup *subs; // owned, by value: they move
    int32_t current;           // last chosen in the columns dialog
};

// found elements
struct __VN_SprdElemList {
    int32_t count;
    VN_SprdElem *elems; // owned
    int32_t needSort;
};

struct VN_SprdElem {
    VN_ElemIdentity id;
    int32_t nbLists;
    __VN_SprdElemList *lists; // owned, one for each subgroup
};

// owned by its element
struct VN_SprdSetup {
    char *name; // = "Main_Query"
    int32_t saved;
    __VN_SprdSetupGroup root;
    __VN_SprdElemList result;
    int32_t dirty; // = 1; run the query before the view is shown
    int32_t modified;
    int32_t predefined;   // not saved with the scene
    int32_t refreshScene; // = 1; after an edit of cells
    int32_t updateMode;   // = 2
    int32_t queryError;
};

struct __VN_StructSpdsheet;                                              // the sheet's widget
void VN_sprdExec(__VN_Grafport *view, VN_ElemDict *dict, int redraw);    // runs the view's query
void VN_sprdLoadPreDefSetup(__VN_Grafport *view, int setup, int redraw); // 0 to 12, else nothing

// 0 unknown, the view keeps its setup
int VN_spdRestoreSprdsheetByName(VN_ElemDict *dict, __VN_Grafport *view, const char *fullName);
void VN_sprdUpdateViewContent(__VN_Grafport *view); // before drawing
void VN_sprdRefreshSprdView(__VN_Grafport *view);   // values and redraw; null: all views
void VN_sprdSetSprdDirty(__VN_Grafport *view);      // null: all views
void VN_sprdUpdateSelect();                         // cells follow the scene's selection
void vn_sprdSelectCells(__VN_Grafport *view);       // those of one sheet

// selects the elements of the selected cells, or of all rows
void VN_sprdSprdSelectElems(__VN_Grafport *view, int all);
void VN_sprdSprdDeselectElems(__VN_Grafport *view, int all);
void VN_sprdAllContentDispose();                  // all sheets are built anew
void VN_sprdRemoveExtraSetups(VN_ElemDict *dict); // setups that no view uses
void VN_sprdSheetAction(VN_Event *event);         // a press in a sheet
void VN_spdViewSizeNew(__VN_Grafport *view);      // its frame changed
void vn_spdViewDraw(__VN_Grafport *view, int unused, int front);
void VN_sprdSetupDialogue(VN_SprdSetup *setup); // options

// columns, or sort keys; group in and out, may be null
void VN_sprdSprdSetupDialogue(VN_SprdSetup *setup, int *group, int sort);
void VN_sprdQueryDialogue(VN_SprdSetup **setup); // OK replaces it: pass &view->sprdSetup, keep no copy

// new; 0 failed: none; an element's data goes through a local
int VN_sprdSetupRead(const char *path, VN_AttributeDict *attributes, VN_SprdSetup **setup);

// 0 nothing written, also when skipped
int VN_sprdSetupWrite(const char *path, VN_AttributeDict *attributes, VN_SprdSetup *setup,
                      int skipPredefined);
int VN_spdIsPredefined(__VN_Elem *elem);                                 // 1 is never saved
VN_SprdClause *VN_sprdCreateDefaultClause();                             // new, or null
void VN_sprdGenClauseStr(int count, VN_SprdClause **clauses, int index); // rebuilds that clause's text
void vn_sprdWriteResultContent(__VN_Grafport *view);                     // as a text file
