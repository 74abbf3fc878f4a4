// The effect that an icon in the scene stands for, and its animated values

#include <string.h>

#include "core/anim/fcurve.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_effect.h"

custom_effect_list_struct *VN_cusGetEffectByIcon(__VN_Model *icon, __VN_CustomStatus **module)
{
    if (!icon || !module)
        return nullptr;

    for (__VN_CustomStatus *from : {&VN_cusMotion, &VN_cusModel, &VN_cusActor, &VN_cusTools, &VN_cusMatter}) {
        custom_effect_list_struct *effect = from->sceneEffects ? from->sceneEffects->next : nullptr;
        while (effect && effect->icon != icon)
            effect = effect->next;
        if (effect) {
            *module = from;
            return effect;
        }
    }
    return nullptr;
}

custom_value_struct *VN_cusFetchCustomValue(__VN_Model *icon, const char *name, fcurve **fcv)
{
    if (!icon || !name || icon->role != VN_ALGO_CUS_ICON)
        return nullptr;

    __VN_CustomStatus *module;
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    for (custom_value_struct *value = effect ? effect->dialog.values.next : nullptr; value;
         value = value->next)
        if (value->type == VN_CUSTOM_FLOAT && value->fcv[0] && value->name &&
            strcmp(value->name, name) == 0) {
            if (fcv)
                *fcv = value->fcv[0];
            return value;
        }
    return nullptr;
}
