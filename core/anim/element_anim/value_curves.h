#pragma once

#include <functional>

struct __VN_Model;
struct __VN_UDF;
struct custom_value_struct;
struct fcurve;
struct VN_ElemDict;

// The curves of values of effects and shaders, which aren't elements. Code that changes the times of a whole scene has
// to call these too. Curves of shaders are saved for undo first.
using vn_CurveWork = std::function<void(fcurve *)>;

void vn_eachCurveOfValues(const custom_value_struct *first, const vn_CurveWork &work); // for a list of values
void vn_eachCurveOfShader(__VN_UDF *shader, const vn_CurveWork &work);
void vn_eachCurveOfIcon(__VN_Model *icon, const vn_CurveWork &work); // curves of the effect it stands for
void vn_eachValueCurve(VN_ElemDict *dict, const vn_CurveWork &work); // all such curves of the scene
