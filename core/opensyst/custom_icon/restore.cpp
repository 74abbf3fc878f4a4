// Restores the effects of a loaded scene. Each icon stores the name and the values of its effect. The elements come
// from the relations of shared objects, or from the commands of programs, which are run again.

#include <algorithm>
#include <map>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/scenefile.h"
#include "core/kinematics/algo_type.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect/effects.h"
#include "core/opensyst/custom_effect/exchange.h"
#include "core/opensyst/custom_effect/geometry.h"
#include "core/opensyst/custom_icon.h"
#include "core/opensyst/custom_icon/user_data.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/errors.h"
#include "core/system/question.h"
#include "core/system/status.h"

// ---- Finding the effect, or a later version of it

namespace
{
// The order matches the buttons in mayUpgrade(), because the dialog's result is cast to this type.
enum Answer { YES, YES_TO_ALL, NO, NO_TO_ALL };

// The effects chosen while a scene is loaded, by module and name
std::map<std::pair<std::string, std::string>, custom_effect_list_struct *> decisions;
// Only the two answers "to All" outlast one question. YES and NO are asked for again at the next
// outdated effect.
Answer lastAnswer = YES;
} // namespace

// Asks the user unless an earlier answer covered the rest of the scene. The result also tells
// VN_cusPrepareEffect() which of its two messages to print.
static bool mayUpgrade(const char *name)
{
    if (lastAnswer != YES_TO_ALL && lastAnswer != NO_TO_ALL) {
        const std::string question = "\"" + std::string(name) + "\" custom effect appears outdated";
        const int answer = VN_dialogRequest34(question.c_str(), "Automatically upgrade (if feasible) ?", "",
                                              "Yes", "Yes to All", "No", "No to All");
        lastAnswer = answer < 0 ? NO_TO_ALL : Answer(answer); // no user is there to agree
    }
    return lastAnswer != NO && lastAnswer != NO_TO_ALL;
}

// Finds the registered effect for a stored name, settles which version to use and loads it if
// necessary. The result is remembered under module and name, so a scene with ten icons of one
// outdated effect asks once. Returns nullptr if there is no name, no such effect, or loading
// fails.
custom_effect_list_struct *VN_cusPrepareEffect(const char *module, const char *name)
{
    if (!name)
        return nullptr;
    // A missing module and an empty module name share one key, as they also share the search by
    // name alone below.
    const std::pair<std::string, std::string> key(module ? module : "", name);
    if (const auto known = decisions.find(key); known != decisions.end())
        return known->second;

    custom_effect_list_struct *effect = module && *module
                                            ? VN_cusStatusGetEffectByName(VN_cusGetStatusByName(module), name)
                                            : VN_cusGetEffectByName(name, /*module=*/nullptr);
    bool upgraded = false;
    // Nothing has the stored module and name, so the latest effect of this name is taken without a
    // question: there is no older version to stay with.
    if (!effect) {
        effect = vn_cusEffectGetLatest(name);
        upgraded = effect != nullptr;
    } else if (effect->latest != effect) {
        upgraded = mayUpgrade(name);
        if (!upgraded)
            vn_printMessage(VN_SEVERITY_WARNING, "Not upgrading %s custom effect", name);
        effect = upgraded ? effect->latest : effect;
    }
    if (upgraded)
        vn_printMessage(VN_SEVERITY_WARNING, "Automatically upgrading %s custom effect", name);

    if (!effect) {
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s isn't installed: the scene goes on without it",
                        name);
    } else if (!effect->loaded && VN_cusLoadEffect(effect->module, effect) < 0) {
        vn_printMessage(VN_SEVERITY_ERROR, "Error loading custom effect %s in %s", effect->name,
                        effect->folder);
        effect = nullptr;
    }
    // A failure is stored as nullptr too, so that other icons with this effect don't repeat the
    // attempt and the message.
    decisions[key] = effect;
    return effect;
}

// Sets *position only if the icon has a readable header. Callers therefore have to test the result
// before they use the position.
static custom_effect_list_struct *effectOf(const __VN_Model *icon, int *position)
{
    const std::optional<vn_IconHeader> header = vn_iconHeader(icon);
    if (!header) {
        vn_printMessage(VN_SEVERITY_ERROR, "Error restoring %s custom icon", icon->name);
        return nullptr;
    }
    *position = header->position;
    return VN_cusPrepareEffect(header->module.c_str(), header->effect.c_str());
}

static bool hasInstance(__VN_Model *icon)
{
    __VN_CustomStatus *module;
    return VN_cusGetEffectByIcon(icon, &module) != nullptr;
}

// ---- Effects with a program

// Removes an icon's settings from the registered effect.
static void resetEffect(custom_effect_list_struct *effect)
{
    // The commands work on the registered effect itself, which then holds the values of one icon.
    // Without this reset, the next icon with the effect would start from those values instead of
    // the defaults. The first list element is only a head, so the values begin at its next.
    vn_customValueListDispose(effect->dialog.values.next);
    effect->dialog.values.next = vn_customValueListCopy(effect->dialog.defaults.next);
    vn_cusForgetModels(effect);
}

namespace
{
// Runs the commands again, with the models and tags stored in the icon.
class Replay
{
  public:
    // The picked models take precedence over the names in the script. The script is a view into
    // the icon's user data, so the block CUSB mustn't be replaced while the commands run.
    Replay(custom_effect_list_struct *registered, __VN_Model *ownIcon, std::vector<__VN_Model *> picked)
        : effect(registered), icon(ownIcon), models(std::move(picked)), script(ownIcon)
    {
    }

    // Stops at the first command that fails. What was started until then is cleaned up by
    // repeatCommands().
    bool run()
    {
        for (custom_command_list_struct *command = effect->commands.next; command; command = command->next)
            if (!repeat(command))
                return false;
        return true;
    }

  private:
    bool repeat(custom_command_list_struct *command)
    {
        switch (command->type) {
        case VN_CUS_ICON:
            // The model is the icon itself, so the stored name isn't needed. Its line is taken
            // nevertheless, because the next command would otherwise read it as its own.
            script.nextModel();
            effect->icon = command->model = icon;
            if (command->processLink)
                vn_cusSkipModel(command);
            return true;
        case VN_CUS_WRITE_TAGS:
            // The stored tags replace those in the command before they are sent. If nothing can be
            // sent, the replay fails.
            script.nextTags(command);
            return vn_cusSendTags(command) > 0;
        // These commands count as done without being run. The values that a dialog would supply
        // have already been read in repeatCommands().
        case VN_CUS_DIALOG:
        case VN_CUS_MOUSE:
        case VN_CUS_MESSAGE:
        case VN_CUS_QUIT:
        case VN_CUS_CHANNELS:
        case VN_CUS_WRITE_ANIMATED_SCENE:
            return true;
        default:
            break;
        }
        if (vn_cusIsSelect(command->type) || command->type == VN_CUS_READ)
            return findModel(command);

        // The call needs a place for this flag, but the replay has no use for it. Only a negative
        // result counts as a failure.
        int changed = 0;
        return vn_cusCommand({effect->module, effect, VN_frameToSec(VN_frameCurrent), /*update=*/0, &changed,
                              /*driver=*/nullptr},
                             command) >= 0;
    }

    bool findModel(custom_command_list_struct *command)
    {
        // The name is taken even if a picked model is used, to keep the script in step with the
        // commands. With one picked model and two commands that select, the first command gets the
        // picked model and the second looks up its stored name.
        const std::string name = script.nextModel();
        command->model = next < models.size() ? models[next++]
                                              : static_cast<__VN_Model *>(VN_itemGetByName(
                                                    vn_currentGrafList(), name.c_str(), VN_GRAF_SUBMODEL));
        if (command->type == VN_CUS_READ && command->processLink)
            vn_cusSkipModel(command);
        if (!command->model)
            vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s: model %s does not exist!", effect->name,
                            name.c_str());
        // A picked model may be null as well. It ends the replay just like a name that isn't
        // found.
        return command->model != nullptr;
    }

    custom_effect_list_struct *effect;
    __VN_Model *icon;
    std::vector<__VN_Model *> models;
    // Index of the picked model for the next command that needs one.
    size_t next = 0;
    vn_IconScript script;
};
} // namespace

// Returns false on failure, which was reported.
static bool repeatCommands(custom_effect_list_struct *effect, __VN_Model *icon, int position,
                           std::vector<__VN_Model *> models)
{
    // Read all values now, not for each Data command: a later version of the effect may have other commands.
    vn_iconReadValues(icon, effect);
    // Stays null if a command fails, so that both kinds of failure are reported at one place
    // below.
    custom_effect_list_struct *instance = nullptr;
    if (Replay(effect, icon, std::move(models)).run())
        instance = vn_cusAddInstance(effect->module, effect, position);
    // Closing the pipes and resetting the effect also follow a failed replay, because the
    // registered effect is used again for other icons. The reset has to come after
    // vn_cusAddInstance(), which needs the effect with this icon's values and models.
    VN_cusClosePipes(effect);
    resetEffect(effect);
    if (!instance) {
        vn_printMessage(VN_SEVERITY_ERROR, "Error restoring %s custom icon", icon->name);
        return false;
    }
    // From here on, the settings go to the icon's own instance and no longer to the registered
    // effect.
    instance->active = !vn_iconIsDetached(icon);
    // Damaged curves don't undo the restored effect: the curves that could be read are used, and
    // the result is still true.
    if (!vn_iconReadCurves(icon, instance))
        vn_printMessage(VN_SEVERITY_WARNING, "Some animation of %s custom icon is damaged", icon->name);
    return true;
}

// Effects that exchange a whole scene with their program wait until loading has finished, because the elements of both
// scenes would be mixed up.
namespace
{
// What repeatCommands() needs later. The models are held in a vector of its own, since the
// caller's array may be gone by then.
struct PendingEffect {
    custom_effect_list_struct *effect;
    __VN_Model *icon;
    int position;
    std::vector<__VN_Model *> models;
};
} // namespace

// Filled by VN_cusCreateRelations() during loading and emptied by vn_cusRestoreWaiting().
static std::vector<PendingEffect> waiting;

// A waiting icon has no instance yet, so hasInstance() alone would let it be queued twice.
static bool isWaiting(const __VN_Model *icon)
{
    return std::any_of(waiting.begin(), waiting.end(),
                       [=](const PendingEffect &one) { return one.icon == icon; });
}

void vn_cusRestoreWaiting()
{
    // The list is emptied before the first effect runs. An effect that is queued meanwhile goes to
    // the new list and doesn't disturb this loop.
    for (const PendingEffect &one : std::exchange(waiting, {}))
        if (VN_findGlData(vn_currentGrafList(), one.icon, VN_GRAF_MODEL)) // false if loading has failed
            repeatCommands(one.effect, one.icon, one.position, one.models);
}

// Returns 2 if the icon already has its effect or waits for it, 1 if the effect was restored,
// queued, or is left to the code for shared objects, and -1 if this is no custom icon or the
// effect can't be restored.
int VN_cusCreateRelations(__VN_Model *icon, int count, __VN_Model **models)
{
    if (!icon || icon->role != VN_ALGO_CUS_ICON)
        return -1;
    if (hasInstance(icon) || isWaiting(icon))
        return 2;
    int position;
    custom_effect_list_struct *effect = effectOf(icon, &position);
    if (!effect)
        return -1;
    // Effects in shared objects get their elements from relations, in
    // VN_cusRestoreCustomEffects().
    if (vn_cusIsDso(effect))
        return 1;

    // A count of 0 with a null array gives an empty vector. The replay then finds the models by
    // their stored names.
    std::vector<__VN_Model *> inputs(models, models + count);
    if (vn_isLoading() && vn_cusExchangesScenes(effect)) {
        waiting.push_back({effect, icon, position, std::move(inputs)});
        return 1;
    }
    return repeatCommands(effect, icon, position, std::move(inputs)) ? 1 : -1;
}

void VN_cusSceneRead()
{
    // The icons are collected first, so that the walk over the nodes has ended before commands run
    // and possibly change the scene.
    std::vector<__VN_Model *> icons;
    for (__VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (__VN_Model *model = vn_modelOf(node); model && model->role == VN_ALGO_CUS_ICON)
            icons.push_back(model);
    // The check comes again for each icon, as of its turn. VN_cusCreateRelations() then deals with
    // icons that wait or belong to shared objects.
    for (__VN_Model *icon : icons)
        if (!hasInstance(icon))
            VN_cusCreateRelations(icon, /*count=*/0, /*models=*/nullptr);
}

// The name belongs to the effect and isn't copied. The result is nullptr if the icon has no
// instance.
const char *VN_cusGetRelName(__VN_Model *icon)
{
    __VN_CustomStatus *module;
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    return effect ? effect->name : nullptr;
}

// ---- Copies

std::vector<__VN_Model *> vn_cusModelsOf(__VN_Model *icon)
{
    __VN_CustomStatus *module;
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!effect)
        return {};
    // The inputs of commands come first, then, for a shared object, the models of its arguments
    // and results. A model that occurs in several places is listed as often.
    std::vector<__VN_Model *> models = vn_cusInputsOf(effect);
    if (const VN_CustomDsoData *data = effect->dsoData)
        for (const auto &elems :
             {std::span(data->args, size_t(data->nbArgs)), std::span(data->results, size_t(data->nbResults))})
            for (const VN_CustomElem &elem : elems)
                if (__VN_Model *model = vn_cusModelAt(elem))
                    models.push_back(model);
    return models;
}

// The copy of a model has the shape that effects have given the original. Before a copied effect works on it, it gets
// the original's own shape.
static void takeOwnShape(__VN_Model *model, const vn_CopiedTogether &together)
{
    // Walks the whole branch below the model. A null model ends the loop at once.
    for (__VN_Model *from = model; from; from = VN_modelNextSon(model, from)) {
        // For a model that wasn't copied along, usedByCopy() gives the model itself. It is left
        // out below, because it would overwrite its own points.
        __VN_Model *copy = together.usedByCopy(from);
        // The model has its own points in data[0], is its own last deformed state and has no
        // deformer, so that effects alone account for the changed shape.
        const bool hasOnlyEffects = from->nbdef > 0 && from->latdep == from && !vn_modelHasDeformer(from);
        if (copy != from && copy->nbdef > 0 && hasOnlyEffects &&
            vn_cusTransferPoints(copy->type, from->data[0], copy->data[0]))
            VN_modelTouchGeometry(copy);
    }
}

static void takeOwnShapes(const custom_effect_list_struct &effect, const vn_CopiedTogether &together)
{
    // Effects with a program have no such data, and this loop is then skipped. Their models come
    // from the commands below.
    const VN_CustomDsoData *data = effect.dsoData;
    for (int i = 0; data && i < data->nbResults; ++i)
        if (data->results[i].groupid == VN_RELGR_GEOM)
            takeOwnShape(vn_cusModelAt(data->results[i]), together);
    // A command that moves points refers to the command that holds its model, which may be
    // missing.
    for (const custom_command_list_struct *command = effect.commands.next; command; command = command->next)
        if (vn_cusMovesPoints(command->type) && command->modelCommand)
            takeOwnShape(command->modelCommand->model, together);
}

static void copyEffect(__VN_Model *icon, __VN_Model *copy, const vn_CopiedTogether &together)
{
    // Bring the original's user data up to date first. The copy would otherwise get the settings
    // from the last time they were written.
    VN_cusAddUserData(icon);
    vn_iconCopyUserData(icon, copy);
    __VN_CustomStatus *module;
    const custom_effect_list_struct *source = VN_cusGetEffectByIcon(icon, &module);
    custom_effect_list_struct *effect = source ? VN_cusFindEffect(module, source->name) : nullptr;
    if (!effect || !effect->loaded)
        return; // the copy keeps the user data, as if it came from another system

    // This has to precede the effect's first run on the copies, or it would be applied to points
    // that it has already moved.
    takeOwnShapes(*source, together);
    if (vn_cusIsDso(effect)) {
        vn_cusCopyDsoInstance(effect, source, copy, together);
        // Combined rather than assigned: a detached original gives a detached copy, but an
        // instance that was left inactive when it was created isn't switched on here.
        if (custom_effect_list_struct *instance = VN_cusGetEffectByIcon(copy, &module))
            instance->active &= source->active;
        return;
    }
    // Inputs that were copied along are replaced by their copies. The others stay shared between
    // the original and the copied effect.
    std::vector<__VN_Model *> inputs = vn_cusInputsOf(source);
    for (__VN_Model *&input : inputs)
        input = together.usedByCopy(input);
    if (repeatCommands(effect, copy, /*position=*/-1, std::move(inputs)))
        vn_cusRelateInputs(VN_cusGetEffectByIcon(copy, &module));
}

// Walks both branches in step, so the copies must have the same structure as the originals. It
// ends with the shorter one, and pairs in which one model isn't a custom icon are passed over.
void VN_cusCopyEffects(__VN_Model *branch, __VN_Model *copies, const vn_CopiedTogether &together)
{
    __VN_Model *from = branch, *to = copies;
    for (; from && to; from = VN_modelNextSon(branch, from), to = VN_modelNextSon(copies, to))
        if (from->role == VN_ALGO_CUS_ICON && to->role == VN_ALGO_CUS_ICON)
            copyEffect(from, to, together);
}

// ---- Effects in shared objects

static void restoreInstance(__VN_Model *icon)
{
    // Set by effectOf() and read only after the test below, when there is an effect.
    int position;
    custom_effect_list_struct *effect = hasInstance(icon) ? nullptr : effectOf(icon, &position);
    if (!vn_cusIsDso(effect))
        return;

    // The registered effect names the icon just for the time in which the instance is made from
    // it. Cleared afterwards, it doesn't refer to an icon that may be deleted later.
    effect->icon = icon;
    custom_effect_list_struct *instance = vn_cusAddInstance(effect->module, effect, position);
    effect->icon = nullptr;
    if (!instance || !vn_cusMakeOperatorLines(instance)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Error restoring %s custom icon", icon->name);
        return;
    }
    instance->active = !vn_iconIsDetached(icon);
    // The result is the number of stored values that the effect doesn't know. They are passed
    // over, and the effect is restored with the rest.
    if (vn_iconReadValues(icon, instance) > 0)
        vn_printMessage(VN_SEVERITY_WARNING, "Custom symbol mismatch in %s custom icon", icon->name);
    if (!vn_iconReadCurves(icon, instance))
        vn_printMessage(VN_SEVERITY_WARNING, "Some animation of %s custom icon is damaged", icon->name);
    vn_cusCreateFcurves(instance); // for values that only a later version has
}

// Stores an element at its former place. The interest of a camera or light belongs to the same argument as the camera
// or light: the first one is stored.
static bool putBack(VN_CustomDsoData *data, bool isResult, int line, int occurrence,
                    const VN_CustomElem &elem, int mostElems)
{
    // Arguments and results have the same layout: the elements of all lines in one array, and the
    // number of elements per line in a second one. Lines are stored starting from 1, occurrences
    // from 0.
    const int lines = isResult ? data->nbResLines : data->nbArgLines;
    int32_t *occurrences = isResult ? data->resOccurrences : data->argOccurrences;
    int32_t *count = isResult ? &data->nbResults : &data->nbArgs;
    VN_CustomElem **elems = isResult ? &data->results : &data->args;
    // The upper limit for the occurrence keeps a damaged number from filling the array with empty
    // places in the loop below.
    if (line < 1 || line > lines || occurrence < 0 || occurrence >= mostElems)
        return false;

    constexpr VN_CustomElem empty = {-1, -1, -1, -1, 0};
    // Relations may arrive in any order, so gaps are filled with empty places. For occurrence 2 in
    // a line without elements, the loop adds places 0, 1 and 2. It relies on VN_cusParamAdd() to
    // raise the line's count.
    while (occurrences[line - 1] <= occurrence)
        if (!VN_cusParamAdd(&empty, line - 1, lines, occurrences, count, elems))
            return false;
    // The reference is taken after the loop, because adding places may move the array.
    VN_CustomElem &slot = (*elems)[vn_cusLineStart(occurrences, line - 1) + occurrence];
    // A negative elemid marks an empty place. One that is taken keeps its element, which isn't an
    // error.
    if (slot.elemid < 0)
        slot = elem;
    return true;
}

static void restoreElements(VN_ElemDict *dict, int chapter, const __VN_Elem *result, const VN_ARelation *rel,
                            int most)
{
    // The relation leads from a result to an argument and carries the line and occurrence of both,
    // together with the icon that owns the effect.
    const auto *data = static_cast<const VN_CustomRelData *>(rel->data);
    const __VN_Elem *icon = VN_elemdictGetElem(dict, chapters::models, data->iconElem);
    __VN_CustomStatus *module;
    const custom_effect_list_struct *effect =
        icon ? VN_cusGetEffectByIcon(vn_modelOf(icon), &module) : nullptr;
    if (!effect || !effect->dsoData)
        return; // reported before

    // Each relation puts back one argument and one result. If several relations name the same
    // argument, the first one fills its place and the others leave it as it is.
    const int scene = VN_procData->dictIndex;
    if (!putBack(effect->dsoData, /*isResult=*/false, data->argLine, data->argOccurrence,
                 {scene, rel->chapter, rel->elem, data->argGroup, /*user_data=*/0}, most) ||
        !putBack(effect->dsoData, /*isResult=*/true, data->resLine, data->resOccurrence,
                 {scene, chapter, result->index, data->resGroup, /*user_data=*/0}, most))
        vn_printMessage(VN_SEVERITY_ERROR, "Error restoring %s custom effect", data->effectName);
}

// Calls work(chapter, element, relation) for the relations created by effects.
template <class Work>
static void forEachEffectRelation(VN_ElemDict *dict, Work work)
{
    // Elements that were in the scene before loading are passed over, since their effects already
    // have their elements.
    for (int chapter = 0; chapter < dict->nbChapters; ++chapter)
        for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapter]))
            if (elem->isNew == VN_ELEM_LOADING)
                for (const VN_ARelation &rel : vn_relations(elem->forward))
                    if (rel.id == VN_REL_CUSTOM_EFFECT && rel.data)
                        work(chapter, elem, &rel);
}

// Starts an effect. If its shared object is missing, the effect stays in the scene and is saved with it.
static void startEffect(__VN_Model *icon)
{
    __VN_CustomStatus *module;
    custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!vn_cusIsDso(effect))
        return;

    // Counted before the effect is opened, and hence also for one that is disabled right
    // afterwards.
    vn_cusAddNbPostDefFX(vn_cusIsBehindDeformations(effect));
    // The instance is initialised only if the effect could be opened. A refusal has the same
    // consequence as a failure to open.
    if (!vn_cusEffectOpen(effect) || vn_cusIsRefusal(vn_cusInitInstance(effect, VN_CUS_STATE_RESTORE)))
        vn_cusDisable(effect);
}

// Restores in four passes: instances for the loaded icons, their elements from the relations, the
// start of the effects, then the effects with a program. A pass needs the former one to be
// complete for all icons.
void VN_cusRestoreCustomEffects(VN_ElemDict *dict)
{
    std::vector<__VN_Model *> icons;
    for (const __VN_Elem *elem : vn_liveElements(dict->chapters[chapters::models])) {
        __VN_Model *model = vn_modelOf(elem);
        if (elem->isNew == VN_ELEM_LOADING && model && model->role == VN_ALGO_CUS_ICON)
            icons.push_back(model);
    }
    // The instances come before the relations, because restoreElements() finds an effect through
    // the instance of its icon.
    for (__VN_Model *icon : icons)
        restoreInstance(icon);

    // The number of relations serves as the limit for occurrences in putBack(), so they are
    // counted in a pass of their own.
    int count = 0;
    forEachEffectRelation(dict, [&](int, const __VN_Elem *, const VN_ARelation *) { ++count; });
    forEachEffectRelation(dict, [&](int chapter, const __VN_Elem *elem, const VN_ARelation *rel) {
        restoreElements(dict, chapter, elem, rel, count);
    });
    // An effect is started once its lists of arguments and results are filled, since the restoring
    // call works on them.
    for (__VN_Model *icon : icons)
        startEffect(icon);

    VN_cusSceneRead(); // for programs that work on no model, and so have no relations
    // Answers and chosen versions hold for one scene. The next one asks again, even after an
    // answer "to All".
    decisions.clear();
    lastAnswer = YES;
}

// ---- Undo of deleted icons

vn_KeptEffect::vn_KeptEffect(__VN_Model *ownIcon) : icon(ownIcon)
{
    // Without an instance there is nothing to keep, and the other members stay as they were
    // initialised.
    const custom_effect_list_struct *effect = VN_cusGetEffectByIcon(icon, &module);
    if (!effect)
        return;
    name = effect->name;
    // Counts the instances in front of this one, so that restore() can put it back at the same
    // place in the module's list.
    for (const auto *one = module->sceneEffects->next; one != effect; one = one->next)
        ++position;
    isDisabled = effect->disabled;
    // This also writes the icon's user data anew, so the current values and curves are kept.
    settings = vn_iconSettings(icon);
    if (vn_cusIsDso(effect) && (elements = vn_cusDsoDataCreate())) {
        vn_cusDsoDataCopy(effect->dsoData, elements);
        // The instance data belongs to the effect that is about to go. The kept copy has to get by
        // with the elements.
        elements->instanceData = nullptr;
    }
    inputs = vn_cusInputsOf(effect);
}

// The kept elements are owned here. restoreElements() lends them to the registered effect, but
// takes them back.
vn_KeptEffect::~vn_KeptEffect()
{
    vn_cusDsoDataDelete(elements);
}

bool vn_KeptEffect::restoreElements(custom_effect_list_struct *effect)
{
    elements->link = effect->dsoData->link; // the description may have been read again since then
    effect->icon = icon;
    // vn_cusAddInstance() takes the elements from the effect it is given, so the kept ones are
    // exchanged for its own during the call. The second exchange follows whether or not the call
    // succeeds, and leaves both owners with their data for a further undo.
    std::swap(effect->dsoData, elements);
    custom_effect_list_struct *instance = vn_cusAddInstance(module, effect, position);
    std::swap(effect->dsoData, elements);
    effect->icon = nullptr;
    return instance && vn_cusRelateElements(instance);
}

void vn_KeptEffect::restore()
{
    // An icon that has an instance again is left alone, as is one that had none when it was kept.
    custom_effect_list_struct *effect =
        module && !hasInstance(icon) ? VN_cusFindEffect(module, name.c_str()) : nullptr;
    // The effect may have been registered anew since then. Kept elements fit only a shared object,
    // and kept inputs only a program.
    if (!effect || !effect->loaded || vn_cusIsDso(effect) != (elements != nullptr))
        return;
    // An icon whose effect can't be put back is deleted again. The inputs are passed as a copy, so
    // they remain for another attempt.
    if (!(elements ? restoreElements(effect) : repeatCommands(effect, icon, position, inputs)))
        return VN_cusDeleteIcon(icon);

    // The settings precede the start, so that a shared object is initialised with the kept values.
    // For a program, startEffect() does nothing.
    vn_iconSetSettings(icon, settings);
    startEffect(icon);
    custom_effect_list_struct *instance = VN_cusGetEffectByIcon(icon, &module);
    if (!elements)
        vn_cusRelateInputs(instance);
    // Comes last, because setting and starting the effect may have made it active.
    if (isDisabled)
        vn_cusDisable(instance);
}
