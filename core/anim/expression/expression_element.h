#pragma once

#include <string>

#include "core/anim/expression/expression_lexer.h"
#include "core/anim/expression/expression_tree.h"
#include "core/database/chapters.h"

struct kluster;

// Parameters of elements in formulas, such as "LIG lamp.ligred": looked up in the current scene, or, in formulas of a
// file, left for later.

struct vn_ExpNames {
    bool validate;         // false: elements are looked up by vn_expResolve, when the whole scene is there
    const char **argNames; // of the file, where a place in this list stands for an element; or null
    int nextNumber;        // of the next element without a place there
};

struct vn_ExpFault {
    const char *message = nullptr; // "" none to tell
    std::string_view place;
};

// Where in the formula the parameter stands
enum class vn_ExpPlace { Target, Source, Argument };

extern int vn_expNewObjectsOnly; // VN_expCheckNewObjOnly

// "prefix-name", or else a name, which may hold dashes itself: without prefix, or when there is none, with any. -1: none
int vn_expFindElement(int chapter, const std::string &reference);

// Null: *fault tells why
vn_ExpTree vn_expReadParameter(const vn_ExpToken &token, VN_ChapKind kind, vn_ExpPlace place,
                               vn_ExpNames *names, vn_ExpFault *fault);

// Its element becomes known, and its cluster by the name that it kept
void vn_expResolve(VN_ExpArgNode *arg, int chapter, int index);

// Names of clusters are free, words in formulas aren't: other characters than letters and digits become "_"
std::string vn_expClusterWord(const kluster *cluster);
std::string vn_expCustomWord(const char *name); // a value of an effect, so that it means no other parameter
