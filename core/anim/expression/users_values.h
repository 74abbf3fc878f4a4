#pragma once

#include <stdint.h>

#include <array>
#include <map>
#include <string>
#include <tuple>

#include "core/anim/access_info.h"

enum VN_exprErrors : int32_t;
struct vn_ExprMoment;
struct vn_ExprProgram;
struct VN_UpdList;
struct VN_UpdNode;

// "+=" and the like start from what the user has given, or else each evaluation would add once more. So do formulas that set one
// axis of a place in the world: the others come from there. That is kept once for all formulas that change one place of a model,
// or one other value. Before an evaluation, whatever is still as the last one has
// left it becomes the user's again; then each formula adds to what it finds.
struct vn_ChangedValue {
    // With what is added; during an evaluation; else the user's is back, for vn_UsersValues of that number
    static constexpr int32_t SHOWN = 0, EVALUATED = -1;

    int32_t chapter, element;
    int32_t place; // the type of its X; 0: a single value
    vn_Parameter parameter;
    int32_t state = EVALUATED;
    bool isSum = false; // some formula adds to it
    // Of a place: all that a formula for one of its numbers may change
    std::array<float, 8> own = {}, shown = {};
};

// Object, type, rank and cluster, name of an effect's value
using vn_ChangedValueKey = std::tuple<const void *, int32_t, int32_t, int32_t, std::string>;
using vn_ChangedValues = std::map<vn_ChangedValueKey, vn_ChangedValue>;

// That from which the formula of a node starts; null: it gives a value of its own
vn_ChangedValue *vn_exprChangedValue(const VN_UpdNode &node, const vn_Parameter &parameter, bool adds);
void vn_exprRunChanging(vn_ExprProgram *program, const vn_ExprMoment &moment, VN_exprErrors *error);

// Once the whole scene has been sorted: where nothing adds any more, the user's value is back for good
void vn_exprForgetOthers(VN_UpdList *list);
