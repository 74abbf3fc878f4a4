#pragma once

#include <string>

#include "core/anim/expression/expression_lexer.h"
#include "core/anim/expression/expression_tree.h"
#include "core/database/chapters.h"

struct kluster;

// Parameters of elements in formulas, such as "LIG lamp.ligred". They are looked up in the current scene; those in
// formulas from files are looked up later.

struct vn_ExpNames {
    bool elementsMustExist; // false: vn_expResolve looks the elements up when the whole scene is loaded
    const char **argNames; // list of a file, whose entries stand for elements; or null
    int nextNumber;        // number for the next element that isn't in this list
};

struct vn_ExpFault {
    const char *message = nullptr; // "": no message
    std::string_view location;
};

// The part of the formula in which the parameter stands
enum class vn_ExpRole { Target, Source, Argument };

extern int vn_expNewObjectsOnly; // set by VN_expCheckNewObjOnly

// Finds an element by "prefix-name" or by its name, which may contain dashes itself. A name alone finds elements
// without prefix first, then with any prefix. -1: none
int vn_expFindElement(int chapter, const std::string &reference);

// Null: `*fault` has the reason
vn_ExpTree vn_expReadParameter(const vn_ExpToken &token, VN_ChapKind kind, vn_ExpRole role,
                               vn_ExpNames *names, vn_ExpFault *fault);

// Sets the element of a parameter, and finds its cluster by the stored name
void vn_expResolve(VN_ExpArgNode *arg, int chapter, int index);

// The name of a cluster as a word in formulas: all characters except letters and digits become "_"
std::string vn_expClusterWord(const kluster *cluster);
std::string vn_expCustomWord(const char *name); // an effect's value; never another parameter's name
