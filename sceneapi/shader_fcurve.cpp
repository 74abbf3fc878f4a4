// Curves of the parameters of shaders

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/database/elemdict.h"
#include "core/matter/udf.h"
#include "sceneapi/accessor.h"
#include "sceneapi/fcurve.h"
#include "sceneapi/shader.h"
#include "sceneapi/types.h"

bool qln_isShaderChapter(int chapter)
{
    return vn_isShaderChapter(vn_chapterKind(chapter));
}

// The check itself, without regard to the flags. shaderVerify() makes it depend on a flag, while
// qln_shaderFcurveVerify() calls it directly.
static int checkShader(const QLN_Scene *scene, const QLN_Elem *shader)
{
    if (const int status = qln_elementCheck(scene, shader))
        return status;
    return qln_isShaderChapter(shader->chapid)
               ? 0
               : VN_error(QLN_ERR_ELEMENT_KIND, "shaderVerify(): Element is not a Shader");
}

int shaderVerify(const QLN_Scene *scene, const QLN_Elem *shader)
{
    // With the flag off the handle isn't looked at, and the result is 0.
    return qln_verifyFlagGet(QLN_VERIFY_SHADERS) ? checkShader(scene, shader) : 0;
}

int shaderGetData(const QLN_Elem *shader, __VN_Elem **elem, __VN_UDF **instance)
{
    *elem = nullptr;
    // VN_ERR_ELEMENT is let through to the next test, so that a missing element and one without
    // data end in the same message. Other errors are returned as they came. `instance` is set only
    // on success.
    const int status = QLN_elemQLN2VANT(shader, elem);
    if (status && status != VN_ERR_ELEMENT)
        return status;
    if (status || !*elem || !(*elem)->data)
        return VN_error(VN_ERR_ELEMENT, "shaderGetData():");

    *instance = vn_shaderOf((*elem));

    return 0;
}

static QLN_Elem shaderOf(const QLN_Elem *fcurve)
{
    // Works on a copy, so the caller's handle keeps its chapter: a curve's chapter 190 leads to
    // the shader's chapter 10. The copy's `groupid` is still that of the curve.
    QLN_Elem shader = *fcurve;
    shader.chapid -= qln_curveChapterOffset;
    return shader;
}

int qln_shaderFcurveVerify(const QLN_Scene *scene, const QLN_Elem *fcurve)
{
    const QLN_Elem shader = shaderOf(fcurve);
    return checkShader(scene, &shader);
}

// Splits `groupid` into a place in the list and a slot. With 6, 6 / 4 = 1 steps once to the second
// value, and 6 % 4 = 2 picks its third slot.
int qln_shaderFcurveQLN2VN(const QLN_Elem *fcurve, __VN_Elem **elem, custom_value_struct **value, int *slot)
{
    const QLN_Elem shader = shaderOf(fcurve);
    __VN_UDF *instance;
    if (const int status = shaderGetData(&shader, elem, &instance))
        return status;

    // Parameters from a file are kept as text until they are needed.
    if (!instance->values && instance->valuesText)
        vn_udfParseValues(instance);

    // A negative number has to be stopped here: -1 / 4 is 0 in C++, so the loop would take the
    // first value, with slot -1.
    custom_value_struct *parameter = fcurve->groupid >= 0 ? instance->values : nullptr;
    for (int remaining = fcurve->groupid / qln_curvesOfValue; parameter && remaining > 0; --remaining)
        parameter = parameter->next;
    // Also reached when the list ends before the wanted place.
    if (!parameter)
        return VN_error(VN_ERR_ELEMENT, "qln_shaderFcurveQLN2VN(): fcurve:");

    *value = parameter;
    *slot = fcurve->groupid % qln_curvesOfValue;

    return 0;
}

int qln_shaderFcurveDestroy(const QLN_Scene *scene, QLN_Elem *fcurve)
{
    if (const int status = qln_fcurveVerify(scene, fcurve))
        return status;

    __VN_Elem *elem;
    custom_value_struct *value;
    int slot;
    if (const int status = qln_shaderFcurveQLN2VN(fcurve, &elem, &value, &slot))
        return status;
    // The value exists but this slot has no curve, so there is nothing to dispose of.
    if (!value->fcv[slot])
        return VN_error(VN_ERR_ELEMENT, "fcurveQLN2VN(): fcurve:");

    VN_fcurveDispose(&value->fcv[slot]);
    // The curve belonged to the shader's parameters, so the shader counts as changed once it is
    // gone.
    vn_udfSetDirty(vn_shaderOf(elem), /*dirty=*/1);
    QLN_elemInit(fcurve, /*ed=*/-1, /*wantedChapter=*/-1, /*elemid=*/-1, /*groupid=*/-1);

    return 0;
}
