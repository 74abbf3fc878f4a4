// Finds the effect of an icon in the scene, and its animated values.

#include <string.h>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/scene_hooks.h"

// Leads from an icon to its instance, from a model to the icon of an effect that works on it, and
// from a name to an animated value. The searches go through the instances of the current scene in
// five modules; Channels isn't among them. The first match wins, and null means that there is
// none. VN_cusFetchCustomValue builds on the search by icon, which sets `module` only when it
// succeeds.
custom_effect_list_struct *VN_cusGetEffectByIcon(__VN_Model *icon, __VN_CustomStatus **module)
{
    if (!icon || !module)
        return nullptr;

    for (__VN_CustomStatus *from : {&VN_cusMotion, &VN_cusModel, &VN_cusActor, &VN_cusTools, &VN_cusMatter}) {
        custom_effect_list_struct *effect = vn_firstSceneEffect(from);
        while (effect && effect->icon != icon)
            effect = effect->next;
        if (effect) {
            *module = from;
            return effect;
        }
    }
    return nullptr;
}

static bool placesModel(int command)
{
    return command == VN_CUS_REPLACE_SRT || command == VN_CUS_REPLACE_SRT_GLOBAL ||
           command == VN_CUS_REPLACE_ALL_SRT || command == VN_CUS_REPLACE_MATRIX ||
           command == VN_CUS_REPLACE_MATRIX_GLOBAL;
}

// An effect with a program names the model in a command. An effect in a shared object has a relation to the model's
// shape or place.
const __VN_Model *vn_cusEffectOn(__VN_Model *model)
{
    // Commands are searched before relations, so a program that moves the model's points or places
    // it is found ahead of a shared object.
    for (__VN_CustomStatus *from : {&VN_cusMotion, &VN_cusModel, &VN_cusActor, &VN_cusTools, &VN_cusMatter})
        for (custom_effect_list_struct *effect = vn_firstSceneEffect(from); effect; effect = effect->next)
            for (const custom_command_list_struct *command = effect->commands.next; command;
                 command = command->next)
                if ((vn_cusMovesPoints(command->type) || placesModel(command->type)) &&
                    command->modelCommand && command->modelCommand->model == model)
                    return effect->icon;

    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = vn_elementOf(model);
    // Without groups there is no array to index, so this has to come before the loop below.
    if (!elem || elem->forward.nbGroups == 0)
        return nullptr;
    // Shape comes before place: if one effect changes the shape and another the place, the icon of
    // the first is returned.
    for (const int group : {VN_RELGR_GEOM, VN_RELGR_TRANSFO})
        for (const VN_ARelation &rel : vn_relations(elem->forward.groups[group]))
            if (rel.id == VN_REL_CUSTOM_EFFECT && rel.data) {
                // The relation stores the icon's index in the chapter of models, not a pointer, so
                // the icon is looked up in the dictionary.
                const int number = static_cast<const VN_CustomRelData *>(rel.data)->iconElem;
                const __VN_Elem *icon = VN_elemdictGetElem(dict, chapters::models, number);
                return vn_modelOf(icon);
            }
    return nullptr;
}

custom_value_struct *VN_cusFetchCustomValue(__VN_Model *icon, const char *name, fcurve **fcv)
{
    // Other models are turned away by their role, which saves a search through all instances.
    if (!icon || !name || icon->role != VN_ALGO_CUS_ICON)
        return nullptr;

    __VN_CustomStatus *module;
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    // An icon without an instance gives an empty loop and so null. Only float values with a curve
    // are considered, so a value that isn't animated isn't found even if its name fits.
    for (custom_value_struct *value = effect ? effect->dialog.values.next : nullptr; value;
         value = value->next)
        if (value->type == VN_CUSTOM_FLOAT && value->fcv[0] && value->name &&
            strcmp(value->name, name) == 0) {
            // The curve is handed out only on success, and callers that need just the value may
            // pass null.
            if (fcv)
                *fcv = value->fcv[0];
            return value;
        }
    return nullptr;
}
