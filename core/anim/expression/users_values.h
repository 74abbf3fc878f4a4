#pragma once

#include <stdint.h>

#include <array>
#include <map>
#include <string>
#include <tuple>
#include <vector>

#include "core/anim/access_info.h"

enum VN_exprErrors : int32_t;
struct vn_ExprMoment;
struct vn_ExprProgram;
struct VN_ElemDict;
struct VN_UpdNode;

// An assignment as a formula has carried it out
struct vn_ExprAssignment {
    int32_t fcvType, coordSys;
    int32_t type; // VN_ExpNodeTypes
    float former; // value of the parameter before
    float value;  // of the formula's right side
};

// Values that formulas change instead of replacing them. "+=" and similar assignments start from the user's value,
// since otherwise each evaluation would add once more. Formulas that set one axis of a position in the world also start
// from there, since they keep the other axes. All formulas that change one placement of a model, or one other value,
// share a vn_ChangedValue, and each formula changes what it finds. `own` is the user's value and `shown`
// what is seen, both as they were last read. For a ball with y = 2 and the formula `ball.etrny += 3`:
//
//                                         trans.y   own   shown
//     after an evaluation                    5       2      5
//     after a command has moved it to 9      9       6      9
//     while a vn_WithUsersValues lives           6       6      9
//     afterwards                             9       6      9
//     after a program has set 4              4       6      9
//     after the next evaluation              7       4      7
struct vn_ChangedValue {
    // Values of `state`. Any other number: a vn_WithUsersValues has set the user's value
    static constexpr int32_t SHOWN = 0;       // the evaluated value is set
    static constexpr int32_t EVALUATING = -1; // an evaluation is under way
    static constexpr int32_t EDITED = -2;     // a vn_ShownPlacement lets a program change what is seen

    int32_t chapter, element;
    int32_t placementType; // f-curve type of the placement's X; 0: a single value
    vn_Parameter parameter;
    int32_t state = EVALUATING;
    bool isSum = false; // at least one formula adds to it
    // For a placement, all values that a formula for one component may change
    std::array<float, 8> own = {}, shown = {};
    std::vector<vn_ExprAssignment> assignments; // that led from `own` to `shown`
};

// object, type, index and cluster, name of an effect's value
using vn_ChangedValueKey = std::tuple<const void *, int32_t, int32_t, int32_t, std::string>;
using vn_ChangedValues = std::map<vn_ChangedValueKey, vn_ChangedValue>;

// The value from which a node's formula starts; null: the formula doesn't depend on it
vn_ChangedValue *vn_exprChangedValue(VN_ElemDict *dict, const VN_UpdNode &node, const vn_Parameter &parameter,
                                     bool adds);
// Runs the formula of a program with such a value, and notes the value before and after it
void vn_exprRunChanging(vn_ExprProgram *program, const vn_ExprMoment &moment, VN_exprErrors *error);

// To be called after the whole scene was sorted: values that no formula changes any more keep the user's value
void vn_exprForgetUnused(VN_ElemDict *dict);
