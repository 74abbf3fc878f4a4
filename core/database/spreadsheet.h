#pragma once

#include <memory>
#include <stdint.h>
#include <string>
#include <vector>

#include "core/anim/expression.h"
#include "core/database/attdict.h"

struct __VN_Elem;
struct link;
struct VN_ElemDict;
struct vn_SprdCondition;

// The spreadsheet view: a query finds elements, and each gets a row with its attributes in columns, which can be
// edited. Under an element subqueries list what is related to it. Queries, sort keys and columns are the view's setup,
// which is stored with the scene.

// One comparison of a condition: "this.chptyp == ALL"
struct VN_SprdClause {
    std::string attribute = "chptyp"; // by the name of its curve; "chptyp" the kind of element
    int32_t oper = VN_EXPNODE_EQ;     // VN_ExpNodeTypes: LIKE to GE
    std::string value = "ALL";        // as formulas have it, texts in quotes
    int32_t link = VN_EXPNODE_AND;    // or OR: how the next clause joins
    int32_t openParens = 0, closeParens = 0;
};

// A condition is a formula about "this". vn_sprdSetQuery makes the rest from the text
struct VN_SprdQuery {
    std::string text;
    bool valid = false;                          // it parses
    bool hasClauses = false;                     // 0: it is no row of comparisons, and edited as text only
    std::vector<VN_SprdClause> clauses;          // in the order of the text
    std::shared_ptr<vn_SprdCondition> condition; // private: parsed; null fits all elements
};

struct VN_SprdField {
    VN_AttGrpIndex attribute;
    int32_t width; // letters
};

struct VN_SprdSortKey {
    VN_AttGrpIndex attribute;
    bool ascending = true;
};

// A query with what it shows. Under each element that the parent finds, a subquery lists those that a relation leads to
struct __VN_SprdSetupGroup {
    std::string name;
    int32_t relation = -1; // VN_RelationType; -1 none
    int32_t forward = 1;   // 1 the element's forward relations
    VN_SprdQuery query;
    std::vector<VN_SprdSortKey> sortKeys;
    std::vector<VN_SprdField> fields;
    std::vector<__VN_SprdSetupGroup> subs;
};

// What a view shows. Owned by its element in SPREADSHEET_SETUP; copied as a whole
struct VN_SprdSetup {
    std::string name = "Main_Query";
    __VN_SprdSetupGroup root;
    int32_t saved = 0;        // else the user is asked before it goes
    int32_t dirty = 1;        // run the query before the view is shown
    int32_t modified = 0;     // since the scene was saved
    int32_t predefined = 0;   // not saved with the scene
    int32_t refreshScene = 1; // after an edit of cells
    int32_t updateMode = 2;   // VN_SprdUpdate
};

// ---- Setups

void VN_sprdRemoveExtraSetups(VN_ElemDict *dict); // those that no view uses

VN_SprdSetup *vn_sprdNewSetup(); // all elements, without columns; `delete` it

// new; 0 failed: none; an element's data goes through a local
int VN_sprdSetupRead(const char *path, VN_AttributeDict *attributes, VN_SprdSetup **setup);

// 0 nothing written, also when skipped
int VN_sprdSetupWrite(const char *path, VN_AttributeDict *attributes, VN_SprdSetup *setup,
                      int skipPredefined);
int VN_spdIsPredefined(__VN_Elem *elem); // 1 is never saved
