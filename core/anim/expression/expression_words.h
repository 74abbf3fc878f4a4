#pragma once

#include <string>

#include "core/anim/expression.h"
#include "core/database/chapters.h"

struct __VN_Textnode;

// The vocabulary of formulas: operators, words with a meaning of their own, kinds of elements. The functions have a
// table too, in expression_functions.h.

struct vn_ExpOperator {
    const char *text; // "" for LEAF, NEG and NOT
    int precedence;   // of those between two operands: more binds tighter
};
extern const vn_ExpOperator vn_expOperators[VN_EXPNODE_OR + 1]; // by VN_ExpNodeTypes

struct vn_ExpWord {
    const char *description, *name, *help;
    int leaf;       // VN_ExpNopTypes
    int randomKind; // of a RANDOM
};
extern const vn_ExpWord vn_expWords[15];

int vn_expFindWord(const std::string &name); // row of vn_expWords, -1 none

// Kind of chapter for "MOD", "CAM" and the like, of which three letters count; -1 none
int vn_expChapterKind(const char *code);

// ---- For the dialogs

// A new list of descriptions, with new texts; how many
int vn_getPredefTokenListDial(__VN_Textnode **list); // of the words
int vn_getFctListDial(__VN_Textnode **list);         // of the functions

// What choosing a row adds to the formula: the name with its help; "" for a bad row
std::string vn_getPredefValidToken(int row);
std::string vn_getFctText(int row);
