#pragma once

#include <string>

#include "core/anim/expression.h"
#include "core/database/chapters.h"

struct __VN_Textnode;

// The vocabulary of formulas: operators, words with a special meaning, kinds of elements. Functions are in a table of
// their own, in expression_functions.h.

struct vn_ExpOperator {
    const char *text; // "" for LEAF, NEG and NOT
    int precedence;   // of binary operators; a higher number binds tighter
};
extern const vn_ExpOperator vn_expOperators[VN_EXPNODE_OR + 1]; // indexed by VN_ExpNodeTypes

struct vn_ExpWord {
    const char *description, *name, *help;
    int leaf;       // VN_ExpNopTypes
    int randomKind; // of a RANDOM
};
extern const vn_ExpWord vn_expWords[15];

int vn_expFindWord(const std::string &name); // row of vn_expWords; -1: no such word

// The kind of chapter for "MOD", "CAM" and so on, of which only three letters count; -1: none
int vn_expChapterKind(const char *code);

// ---- For the dialogs

// These make a new list of descriptions, with new texts, and return their number
int vn_getPredefTokenListDial(__VN_Textnode **list); // of the words
int vn_getFctListDial(__VN_Textnode **list);         // of the functions

// The text that choosing a row adds to the formula: the name with its help; "" for a bad row
std::string vn_getPredefValidToken(int row);
std::string vn_getFctText(int row);
