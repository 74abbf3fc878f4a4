#pragma once

#include "core/anim/attribute_value.h"

enum VN_GrafType : int32_t;
struct VN_ExpArgNode;
struct __VN_Elem;
struct fcurve;

// The functions of formulas, such as "ctr_dist( lamp. , ball. )". Trees store the row of a function.

// A parameter that a function gets itself, not its value
struct vn_ExpElement {
    const VN_ExpArgNode *arg; // null: something else stands in the formula
    __VN_Elem *elem;          // null: there is none
    fcurve *fcv;              // the parameter's or null
    void *object;             // whose place is meant, and what it is
    VN_GrafType type;
};

struct vn_ExpCall {
    const VN_AttributeValue *values; // the other arguments, in their order
    int nbValues;
    const vn_ExpElement *elements;

    float number(int i) const { return VN_getAttrValInFloat(&values[i]); }
    int whole(int i) const { return VN_getAttrValInInt(&values[i]); }
};

struct vn_ExpFunction {
    const char *description, *name, *help;
    float (*run)(const vn_ExpCall &call);
    int nbArgs;              // -1 any number but 0
    int elements;            // which arguments are elements: 1 the first, 2 the second
    int nbOptional = 0;      // so many of the last ones may be left out
    bool isOfFrames = false; // it changes with the current one

    bool takes(int count) const
    {
        return nbArgs == -1 ? count > 0 : count <= nbArgs && count >= nbArgs - nbOptional;
    }
};
extern const vn_ExpFunction vn_expFunctions[23];

int vn_expFindFunction(const char *name); // its row, -1 none
