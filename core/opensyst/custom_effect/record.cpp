// The records of effects: registered ones, and their instances in scenes

#include <stdlib.h>
#include <string.h>

#include <string>
#include <utility>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/dialog/dialog.h"
#include "core/dialog/value_dialog.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/opensyst/custom_element.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

// ---- Commands

custom_command_list_struct *vn_cusNewCmd(custom_effect_list_struct *effect)
{
    // The list starts with an entry inside the effect itself that holds no command. Starting from
    // its address lets an empty list grow like a longer one, without a special case.
    custom_command_list_struct *last = &effect->commands;
    while (last->next)
        last = last->next;
    // If no memory is left, the list stays as it was and the caller gets null, which
    // VN_cusCopyEffect tests for.
    last->next = static_cast<custom_command_list_struct *>(VN_calloc(1, sizeof(custom_command_list_struct)));
    return last->next;
}

// The first test is a range, so it depends on the order of the enumerators: a new one placed
// between the two ends counts as a selection too.
bool vn_cusIsSelect(int command)
{
    return (command >= VN_CUS_SELECT_SPLINE && command <= VN_CUS_SELECT_HIERARCHY) ||
           command == VN_CUS_SELECT_NURBS_CURVE || command == VN_CUS_SELECT_NURBS_SURFACE;
}

// These commands name a model in `first`, and vn_cusResolveNameLinks looks up the command that
// holds it. Here too the ranges depend on the order of the enumerators.
bool vn_cusTakesModel(int command)
{
    return (command >= VN_CUS_WRITE && command <= VN_CUS_WRITE_SRT) ||
           (command >= VN_CUS_REPLACE_GEOMETRY && command <= VN_CUS_REPLACE_TAGS) ||
           command == VN_CUS_REPLACE_MATERIAL ||
           (command >= VN_CUS_WRITE_ALL_SRT && command <= VN_CUS_REPLACE_USER_DATA) ||
           command == VN_CUS_REPLACE_ORIGINAL ||
           (command >= VN_CUS_WRITE_SRT_GLOBAL && command <= VN_CUS_KEY_ALL_SHAPES) ||
           command == VN_CUS_REPLACE_GEOMETRY_NORMALS || command == VN_CUS_REPLACE_ALL_NORMALS;
}

// Commands that others can refer to by name. The two fixed types belong here because
// convertCommand turns selections into them, and the names must still resolve in an instance.
static bool holdsModel(int command)
{
    return vn_cusIsSelect(command) || command == VN_CUS_READ || command == VN_CUS_ICON ||
           command == VN_CUS_FIXED_MODEL || command == VN_CUS_FIXED_HIERARCHY;
}

// Links are plain pointers to entries of the same list, so each copy of a list has to be resolved
// anew. Only commands that stand before the referring one are searched, and the first match wins:
// with two selections named "ball", a later write to "ball" gets the first.
void vn_cusResolveNameLinks(custom_effect_list_struct *effect, bool tell)
{
    for (custom_command_list_struct *command = effect->commands.next; command; command = command->next) {
        // Clearing both links first allows a second call on the same list, since the tests below
        // fill only a link that is still null.
        command->modelCommand = command->processLink = nullptr;
        for (custom_command_list_struct *other = effect->commands.next; other != command;
             other = other->next) {
            if (!command->modelCommand && vn_cusTakesModel(command->type) && holdsModel(other->type) &&
                vn_textsEqual(other->first, command->first))
                command->modelCommand = other;
            // A process is matched by the second word of the command, a model by its first.
            if (!command->processLink && other->type == VN_CUS_PROCESS &&
                vn_textsEqual(other->first, command->second))
                command->processLink = other;
        }
        // Only a missing model is reported. A process link that isn't found just stays null.
        if (tell && vn_cusTakesModel(command->type) && !command->modelCommand)
            fprintf(stderr, "Warning: Custom file contains invalid name reference.\n");
    }
}

// VN_cusDeleteEffect uses this to find the models whose count of deforming effects, `nbCus`, has
// to go down.
bool vn_cusMovesPoints(int command)
{
    return command == VN_CUS_REPLACE || command == VN_CUS_REPLACE_KEEP_NORMALS ||
           command == VN_CUS_REPLACE_ORIGINAL || command == VN_CUS_KEY_SHAPE ||
           command == VN_CUS_KEY_ALL_SHAPES;
}

bool vn_cusExchangesScenes(const custom_effect_list_struct *effect)
{
    for (const custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        if (command->type == VN_CUS_WRITE_SCENE || command->type == VN_CUS_READ_SCENE ||
            command->type == VN_CUS_READ_ANIMATED_SCENE)
            return true;
    return false;
}

// In an instance the icon command has become a fixed model as well. Comparing with the instance's
// icon keeps the effect's own result from counting as one of its inputs.
__VN_Model *vn_cusInputOf(const custom_effect_list_struct *instance,
                          const custom_command_list_struct *command)
{
    const bool isPicked = command->type == VN_CUS_FIXED_MODEL || command->type == VN_CUS_FIXED_HIERARCHY;
    return isPicked && command->model != instance->icon ? command->model : nullptr;
}

// The lookup goes to the current dictionary and only for elements of the models chapter. For
// others, vn_modelOf gets null.
__VN_Model *vn_cusModelAt(const QLN_Elem &elem)
{
    const __VN_Elem *foundElem = elem.chapid == chapters::models
                                     ? vn_elemdictLiveElem(vn_currentDict(), elem.chapid, elem.elemid)
                                     : nullptr;
    return vn_modelOf(foundElem);
}

void vn_cusFreeCommandList(custom_effect_list_struct *effect)
{
    // The programs have to go first: they are C++ objects that hang on the entries, and free()
    // would run no destructor for them.
    VN_cusClosePipes(effect);
    // Detaching the list leaves the effect with an empty one, so it can be filled again.
    custom_command_list_struct *command = std::exchange(effect->commands.next, nullptr);
    while (command) {
        free(command->first);
        free(command->second);
        free(command->text);
        free(command->tags);
        // The exchange moves `command` on to the next entry before the old one is freed, so no
        // freed memory is read.
        free(std::exchange(command, command->next));
    }
}

// Only drops the pointers. The reference counts of the models stay as they are, because an
// instance may have counted them for itself.
void vn_cusForgetModels(custom_effect_list_struct *effect)
{
    effect->icon = nullptr;
    for (custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        command->model = nullptr;
}

void VN_cusClosePipes(custom_effect_list_struct *effect)
{
    // Deleting the object ends its program. Commands without one hold null, which delete accepts,
    // and the exchange prevents a second deletion by a later call.
    for (custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        delete std::exchange(command->program, nullptr);
}

// ---- Registered effects

custom_effect_list_struct *vn_cusEffectCreate()
{
    auto *effect = static_cast<custom_effect_list_struct *>(VN_calloc(1, sizeof(custom_effect_list_struct)));
    if (effect) {
        // Values for which zero would be wrong. A new effect is its own latest version until
        // registerEffect or VN_cusCopyEffect says otherwise.
        effect->menuItem = -1;
        effect->dialog.kind = -1;
        effect->active = 1;
        effect->latest = effect;
    }
    return effect;
}

bool vn_cusIsDso(const custom_effect_list_struct *effect)
{
    return effect && effect->dsoData && effect->dsoData->link;
}

// The name in the first icon command, or null if there is none. The text still belongs to the
// command.
const char *vn_cusGetIconName(const custom_effect_list_struct *effect)
{
    for (const custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        if (command->type == VN_CUS_ICON)
            return command->first;
    return nullptr;
}

// Takes back what loading added but keeps the entry with its name, folder and file name. As
// `loaded` becomes 0, VN_cusFindEffect or vn_cusMakeReady can load it again later.
void vn_cusUnload(custom_effect_list_struct *effect)
{
    vn_cusRetireOperator(effect->module->name, effect->name);
    vn_cusFreeCommandList(effect);
    // The link is inside the data that is deleted next, so it has to be closed before.
    if (effect->dsoData)
        VN_dynamicLinkDelete(&effect->dsoData->link);
    vn_cusDsoDataDelete(std::exchange(effect->dsoData, nullptr));

    VN_CustomDialog &dialog = effect->dialog;
    vn_cusFreeItemCallbacks(&dialog);
    vn_customValueListDispose(std::exchange(dialog.values.next, nullptr));
    vn_customValueListDispose(std::exchange(dialog.defaults.next, nullptr));
    if (dialog.dialog)
        VN_dialogDispose(dialog.dialog);
    // This dialog is shared with all copies of the effect, see VN_cusCopyEffect. That is why
    // VN_cusReinit refuses to unload while a scene has an instance.
    free(std::exchange(dialog.dialog, nullptr));
    VN_strSet(&effect->description, nullptr);
    effect->icon = nullptr;
    effect->loaded = 0;
}

// ---- Copies

// Returns whether instances of an effect keep this command.
static bool isKept(int command)
{
    // Types that aren't listed are kept, so a new command type gets into instances unless it is
    // added here.
    switch (command) {
    case VN_CUS_NOTHING:
    case VN_CUS_DIALOG:
    case VN_CUS_MESSAGE:
    case VN_CUS_MOUSE:
    case VN_CUS_REPLACE_TAGS:
    case VN_CUS_CHANNELS:
    case VN_CUS_WRITE_ANIMATED_SCENE:
        return false;
    default:
        return true;
    }
}

// Moves the picked models and the running program to the instance.
static void convertCommand(custom_command_list_struct *from, custom_command_list_struct *to)
{
    // A program must have one owner, since each list deletes the programs it holds. The registered
    // effect therefore gives it up, and the instance goes on talking to the same process.
    to->model = from->model;
    to->program = std::exchange(from->program, nullptr);
    // The original type decides. A read or a selected branch becomes a fixed hierarchy; other
    // holders, the icon included, become a fixed model.
    if (from->type == VN_CUS_READ || from->type == VN_CUS_SELECT_BRANCH ||
        from->type == VN_CUS_SELECT_HIERARCHY)
        to->type = VN_CUS_FIXED_HIERARCHY;
    else if (holdsModel(from->type))
        to->type = VN_CUS_FIXED_MODEL;
    else if (from->type == VN_CUS_WRITE_TAGS) {
        to->type = VN_CUS_KEPT_TAGS;
        // The tags change owner too. If both lists kept the pointer, vn_cusFreeCommandList would
        // free it twice.
        to->nbTags = std::exchange(from->nbTags, 0);
        to->tags = std::exchange(from->tags, nullptr);
    }
    // An instance counts as a user of its inputs but not of its own icon. VN_cusDeleteEffect takes
    // the count back.
    if (to->model && from->type != VN_CUS_ICON && holdsModel(from->type))
        ++to->model->cusRefs;
}

void VN_cusCopyEffect(custom_effect_list_struct *from, custom_effect_list_struct *to, int convert)
{
    // `to` must be fresh from vn_cusEffectCreate: its strings are overwritten without being freed,
    // and commands are added behind existing ones. `active` and the dialog's defaults aren't
    // copied. Without `convert`, neither are models, tags and programs.
    to->kind = from->kind;
    to->menuItem = from->menuItem;
    to->name = stringCopy(from->name);
    to->fileName = stringCopy(from->fileName);
    to->folder = stringCopy(from->folder);
    to->description = stringCopy(from->description);
    to->loaded = from->loaded;
    to->icon = from->icon;
    to->latest = from->latest;
    to->module = from->module;
    to->disabled = from->disabled;
    to->dialog.kind = from->dialog.kind;
    // Shared, not copied. VN_cusDeleteEffect therefore leaves it alone, and only vn_cusUnload
    // frees it.
    to->dialog.dialog = from->dialog.dialog;
    to->dialog.dsoData = from->dialog.dsoData;
    to->dialog.values.next = vn_customValueListCopy(from->dialog.values.next);
    if (from->dsoData && (to->dsoData = vn_cusDsoDataCreate()))
        vn_cusDsoDataCopy(from->dsoData, to->dsoData);

    for (custom_command_list_struct *command = from->commands.next; command; command = command->next) {
        // For example, the commands dialog, select, write become fixed model, write in the
        // instance.
        if (convert && !isKept(command->type))
            continue;
        custom_command_list_struct *copy = vn_cusNewCmd(to);
        // When memory runs out the copy ends early, and the links below are resolved among the
        // commands it has.
        if (!copy)
            break;
        copy->type = command->type;
        copy->first = stringCopy(command->first);
        copy->second = stringCopy(command->second);
        copy->text = stringCopy(command->text);
        if (convert)
            convertCommand(command, copy);
    }
    // The links of the copies are still null here. They must point into the new list, not to
    // entries of `from`, which may be freed earlier.
    vn_cusResolveNameLinks(to, /*tell=*/false);
}

// The caller has to take the effect out of its list first, as nothing is unlinked here.
void VN_cusDeleteEffect(custom_effect_list_struct *effect)
{
    if (!effect)
        return;

    // This has to come before the commands are freed, because the counts are reached through their
    // models and links.
    for (const custom_command_list_struct *command = effect->commands.next; command;
         command = command->next) {
        if (__VN_Model *input = vn_cusInputOf(effect, command))
            --input->cusRefs;
        __VN_Model *deformed = vn_cusMovesPoints(command->type) && command->modelCommand
                                   ? command->modelCommand->model
                                   : nullptr;
        // The test keeps the count from going below zero.
        if (deformed && deformed->nbCus > 0) {
            --deformed->nbCus;
            VN_modelUpdateDependency(deformed, nullptr);
        }
    }
    vn_cusFreeCommandList(effect);
    vn_customValueListDispose(effect->dialog.values.next);
    vn_customValueListDispose(effect->dialog.defaults.next);
    vn_cusDsoDataDelete(effect->dsoData);
    for (char *text : {effect->name, effect->fileName, effect->folder, effect->description})
        free(text);
    free(effect);
}

// ---- Instances

custom_effect_list_struct *vn_cusAddInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                             int position)
{
    // Without an icon there is nothing in the scene to attach an instance to. ProgramRun relies on
    // the null result to close the programs.
    if (!module->sceneEffects || !effect->icon)
        return nullptr;
    custom_effect_list_struct *instance = vn_cusEffectCreate();
    if (!instance)
        return nullptr;

    VN_cusCopyEffect(effect, instance, /*convert=*/1);
    custom_effect_list_struct *before = module->sceneEffects;
    // The list starts with an entry that is no instance. Position 0 inserts right behind it,
    // position 2 behind the second instance. With -1 the counter never gets to 0, so the instance
    // goes to the end.
    while (before->next && position-- != 0)
        before = before->next;
    // Puts the instance behind `before` and hands it the former successor in one step.
    instance->next = std::exchange(before->next, instance);
    return instance;
}

void vn_cusDisable(custom_effect_list_struct *effect)
{
    // vn_cusRunInstance returns at once for an effect that isn't active.
    effect->active = 0;
    effect->disabled = 1;
}

int VN_cusEffectClassGetPathname(__VN_Model *icon, char **path)
{
    if (!path)
        return 0;
    *path = nullptr;
    __VN_CustomStatus *module;
    if (const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module))
        *path = stringCopy((std::string(module->name) + "/" + effect->name).c_str());
    // This is 1 even if the icon belongs to no effect. The caller has to look at *path, and owns
    // the text.
    return 1;
}

void vn_cusMakeLevel(fcurve *curve, float value)
{
    // Two keys of equal value, at both ends of the frame range, make the curve constant in
    // between.
    VN_fcurveRemoveAllKeys(curve);
    for (const int frame : {VN_frameStart, VN_frameEnd})
        if (VN_Fcvkey *key = vn_newFrameKey(frame, value, curve->interp))
            VN_fcurveAddKey(curve, key);
}

int vn_cusCreateFcurves(custom_effect_list_struct *effect)
{
    __VN_AttribGroup *group =
        VN_attdictGetAttGrpByPath(&VN_ATD, (std::string(effect->module->name) + "/" + effect->name).c_str());
    // An effect without an attribute group has nothing to animate, which counts as success.
    for (int i = 0; group && i < VN_attdictAttGrpGetNbAttributes(group); ++i) {
        VN_Attribute *attribute = VN_attdictAttGrpGetAttribute(&VN_ATD, group, i);
        if (!attribute || !VN_attdictAttributeIsAnimatable(attribute))
            continue;
        custom_value_struct *value = effect->dialog.values.next;
        while (value && !vn_textsEqual(value->name, attribute->name))
            value = value->next;
        // Values that have a curve keep it, so another call adds only those that are missing.
        if (!value || value->fcv[0])
            continue;

        value->fcv[0] = VN_fcurveAllocate(VN_FCV_CUSTOM_VALUE, effect);
        // Curves made before the failure stay with their values.
        if (!value->fcv[0])
            return 0;
        // Only floats start with a level; the curves of other types get no keys here.
        if (value->type == VN_CUSTOM_FLOAT)
            vn_cusMakeLevel(value->fcv[0], value->fvalue);
    }
    return 1;
}
