#pragma once

#include "core/anim/attribute_value.h"

enum VN_GrafType : int32_t;
struct VN_ExpArgNode;
struct __VN_Elem;
struct fcurve;

// The functions in formulas, such as "ctr_dist( lamp. , ball. )". Trees refer to a function by its row in the table.

// An argument that names an element or its parameter, such as "ball." or "ball.etrnx", and isn't evaluated
struct vn_ExpElement {
    const VN_ExpArgNode *arg; // null: the argument names no element
    __VN_Elem *elem;          // null: there is no such element
    fcurve *fcv;              // of the parameter, or null
    void *object;             // the object whose position is used, and its type
    VN_GrafType type;
};

struct vn_ExpCall {
    const VN_AttributeValue *values; // the other arguments in order
    int nbValues;
    const vn_ExpElement *elements;

    float number(int i) const { return VN_getAttrValInFloat(&values[i]); }
    int integer(int i) const { return VN_getAttrValInInt(&values[i]); }
};

// Which arguments are elements; the values can be combined
enum vn_ExpElementArguments { VN_NO_ARGUMENT, VN_FIRST_ARGUMENT, VN_SECOND_ARGUMENT, VN_BOTH_ARGUMENTS };

struct vn_ExpFunction {
    const char *description, *name, *help;
    float (*run)(const vn_ExpCall &call);
    int nbArgs;                    // -1: any number except 0
    int elements = VN_NO_ARGUMENT; // vn_ExpElementArguments
    int nbOptional = 0;            // number of arguments at the end that may be left out
    bool dependsOnFrame = false;   // the result changes with the current frame

    bool takes(int count) const
    {
        return nbArgs == -1 ? count > 0 : count <= nbArgs && count >= nbArgs - nbOptional;
    }
};
extern const vn_ExpFunction vn_expFunctions[23];

int vn_expFindFunction(const char *name); // its row, or -1
