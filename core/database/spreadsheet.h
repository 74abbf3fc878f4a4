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

// The spreadsheet view. A query finds elements, and each has a row with its attributes in columns, which can be edited.
// Subqueries list related elements under each element. Queries, sort keys and columns form the view's setup, which is
// stored with the scene.

// One comparison of a condition: "this.chptyp == ALL"
struct VN_SprdClause {
    std::string attribute = "chptyp"; // name of the attribute's curve; "chptyp" is the type of element
    int32_t oper = VN_EXPNODE_EQ;     // a VN_ExpNodeTypes from LIKE to GE
    std::string value = "ALL";        // as written in expressions, with texts in quotes
    int32_t link = VN_EXPNODE_AND;    // AND or OR: connects this clause with the next one
    int32_t openParens = 0, closeParens = 0;
};

// A condition is an expression about "this". vn_sprdSetQuery computes the other fields from the text
struct VN_SprdQuery {
    std::string text;
    bool valid = false;                          // the text could be parsed
    bool hasClauses = false;                     // false: no row of comparisons; edited as text
    std::vector<VN_SprdClause> clauses;          // in the order of the text
    std::shared_ptr<vn_SprdCondition> condition; // private: the parsed condition; null: all elements fit
};

struct VN_SprdField {
    VN_AttGrpIndex attribute;
    int32_t width; // in characters
};

struct VN_SprdSortKey {
    VN_AttGrpIndex attribute;
    bool ascending = true;
};

// A query and the columns that it shows. A subquery lists, under each element of its parent, the elements that a
// relation leads to
struct __VN_SprdSetupGroup {
    std::string name;
    int32_t relation = -1; // VN_RelationType; -1: none
    int32_t forward = 1;   // 1: follows the element's forward relations
    VN_SprdQuery query;
    std::vector<VN_SprdSortKey> sortKeys;
    std::vector<VN_SprdField> fields;
    std::vector<__VN_SprdSetupGroup> subs;
};

// The setup of a view. Owned by its element in SPREADSHEET_SETUP; copied as a whole
struct VN_SprdSetup {
    std::string name = "Main_Query";
    __VN_SprdSetupGroup root;
    int32_t saved = 0;        // 0: the user is asked before the setup is dropped
    int32_t dirty = 1;        // 1: the query must run before the view is drawn
    int32_t modified = 0;     // changed since the scene was saved
    int32_t predefined = 0;   // 1: not saved with the scene
    int32_t refreshScene = 1; // 1: editing cells updates the scene
    int32_t updateMode = 2;   // VN_SprdUpdate
};

// ---- Setups

void VN_sprdRemoveExtraSetups(VN_ElemDict *dict); // setups that no view uses
void VN_sprdAllContentDispose(); // lets all views run their queries again, after the scene was deleted

VN_SprdSetup *vn_sprdNewSetup(); // lists all elements, without columns; `delete` it

// Creates a new setup. 0: failed, and *setup becomes null, so don't pass the address of an element's data
int VN_sprdSetupRead(const char *path, VN_AttributeDict *attributes, VN_SprdSetup **setup);

// 0: nothing was written, perhaps because the user skipped it
int VN_sprdSetupWrite(const char *path, VN_AttributeDict *attributes, VN_SprdSetup *setup,
                      int skipPredefined);
int VN_spdIsPredefined(__VN_Elem *elem); // 1: the setup is never saved
