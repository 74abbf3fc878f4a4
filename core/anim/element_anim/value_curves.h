#pragma once

#include <functional>

struct __VN_Model;
struct __VN_UDF;
struct custom_value_struct;
struct fcurve;
struct VN_ElemDict;

// The values of effects and shaders have curves of their own, which are no elements: whoever changes the times of a whole
// scene goes through these, too. Those of shaders are kept for undo first.
using vn_CurveWork = std::function<void(fcurve *)>;

void vn_eachCurveOfValues(const custom_value_struct *first, const vn_CurveWork &work); // of a chain
void vn_eachCurveOfShader(__VN_UDF *shader, const vn_CurveWork &work);
void vn_eachCurveOfIcon(__VN_Model *icon, const vn_CurveWork &work); // of the effect that it stands for
void vn_eachValueCurve(VN_ElemDict *dict, const vn_CurveWork &work); // of all in the current scene
