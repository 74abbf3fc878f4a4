/*
 * Hands the curves of effect and shader values to a callback, from a single list of values up to a
 * whole scene. A shader's values may still be a text, which is parsed first if the shader has a
 * dialog; if it stays a text, what the callback changes is written back into it. The walk over a
 * scene takes the shaders, then the effect instances, and last the icons that have no effect
 * instance.
 */
#include "core/anim/element_anim/value_curves.h"

#include "core/anim/custom_value.h"
#include "core/database/elemdict.h"
#include "core/dialog/value_dialog.h"
#include "core/kinematics/algo_type.h"
#include "core/matter/shader.h"
#include "core/matter/udf.h"
#include "core/model/history/shaders.h"
#include "core/model/model.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_icon/user_data.h"
#include "core/system/text.h"

void vn_eachCurveOfValues(const custom_value_struct *first, const vn_CurveWork &work)
{
    for (const custom_value_struct *value = first; value; value = value->next)
        for (fcurve *curve : value->fcv)
            if (curve)
                work(curve);
}

void vn_eachCurveOfShader(__VN_UDF *shader, const vn_CurveWork &work)
{
    if (shader->valuesText && VN_shaderGetDialog(shader->shader)) // the values are still a text
        vn_udfParseValues(shader);
    // This stands between the parsing, which makes the curves, and the callback, which may change
    // their keys.
    vn_shaderSaveHistoryKeys(shader);
    vn_eachCurveOfValues(shader->values, work);
    if (shader->valuesText) // the shader isn't installed here
        VN_strSet(&shader->valuesText, vn_textWithCurves(shader->valuesText, work).c_str());
}

void vn_eachCurveOfIcon(__VN_Model *icon, const vn_CurveWork &work)
{
    __VN_CustomStatus *module;
    // The walk starts after the head of the list, so the head itself is never taken for a value.
    if (const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module))
        vn_eachCurveOfValues(effect->dialog.values.next, work);
    else
        vn_iconEachCurve(icon, work);
}

void vn_eachValueCurve(VN_ElemDict *dict, const vn_CurveWork &work)
{
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        if (vn_isShaderChapter(vn_chapterKind(chapter)))
            for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
                if (elem->data)
                    vn_eachCurveOfShader(vn_shaderOf(elem), work);
    vn_cusEachInstance([&](const __VN_CustomStatus *, const custom_effect_list_struct *effect) {
        vn_eachCurveOfValues(effect->dialog.values.next, work);
    });
    // Icons with an effect were reached through their instance above. Taking them again would
    // apply a change such as a time shift twice.
    __VN_CustomStatus *module;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models]))
        if (__VN_Model *model = vn_modelOf(elem);
            model && model->role == VN_ALGO_CUS_ICON && !VN_cusGetEffectByIcon(model, &module))
            vn_iconEachCurve(model, work);
}
