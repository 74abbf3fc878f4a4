// What clients and custom effects can ask about effects

#include <string.h>

#include <string>
#include <vector>

#include "core/anim/custom_value.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/kinematics/algo_type.h"
#include "core/model/model.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "sceneapi/accessor.h"
#include "sceneapi/caller_text.h"
#include "sceneapi/context.h"
#include "sceneapi/types.h"

// Looks up a value of one effect by name and gives the value and its first curve. An unknown name
// isn't an error: the result is still 0, *fcv is null and *value keeps what it held. Callers that
// need to tell the cases apart must set *value to null beforehand, as changeCallback does.
int qln_cusEffectFcurveGet(custom_effect_list_struct *effect, const char *name, custom_value_struct **value,
                           fcurve **fcv)
{
    if (const int status =
            qln_refuseNull("qln_cusEffectFcurveGet():",
                           {{effect, "effect:"}, {name, "OATname:"}, {value, "cusVal:"}, {fcv, "fcv:"}}))
        return status;

    *fcv = nullptr;
    // dialog.values is the head of the list and is itself passed over; the search begins at its
    // successor. Values without a name are skipped, since strcmp can't take null.
    for (custom_value_struct *one = effect->dialog.values.next; one; one = one->next)
        if (one->name && strcmp(one->name, name) == 0) {
            *value = one;
            *fcv = one->fcv[0];
            // The first value of that name wins.
            break;
        }
    return 0;
}

// ---- The instances of an effect

// Calls work(instance) for each instance of that effect in the current scene.
template <class Work>
static int eachInstance(const char *module, const char *effect, Work work)
{
    // An unknown module is an error, but an effect name without instances isn't: work is then not
    // called and the result is 0.
    const __VN_CustomStatus *status = VN_cusGetStatusByName(module);
    if (!status)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_cusOperatorGetNbInstances(): moduleName");
    // The list holds the module's effects of various names in the current scene, so each entry is
    // compared. Callers must have made the right scene current, which both do through qln_inScene.
    for (const auto *one = vn_firstSceneEffect(status); one; one = one->next)
        if (strcmp(one->name, effect) == 0)
            work(*one);
    return 0;
}

int QLN_cusOperatorGetNbInstances(const QLN_Scene *scene, const char *module, const char *effect, int *nb)
{
    if (const int status = qln_refuseNull(
            "QLN_cusOperatorGetNbInstances():",
            {{scene, "scene:"}, {module, "moduleName:"}, {effect, "effectName:"}, {nb, "nb:"}}))
        return status;
    // The lambda copies the pointer `nb`, not the number, so each increment reaches the caller's
    // variable. It is zeroed inside, so a scene that can't be made current leaves it untouched.
    return qln_inScene(scene, [=] {
        *nb = 0;
        return eachInstance(module, effect, [=](const auto &) { ++*nb; });
    });
}

// `nb` is the size of `icons` and should be the number that QLN_cusOperatorGetNbInstances gave for
// the same scene, module and effect.
int QLN_cusOperatorGetInstances(const QLN_Scene *scene, const char *module, const char *effect, int nb,
                                QLN_Elem *icons)
{
    if (const int status = qln_refuseNull(
            "QLN_cusOperatorGetInstances():",
            {{scene, "scene:"}, {module, "moduleName:"}, {effect, "effectName:"}, {icons, "icons:"}}))
        return status;
    return qln_inScene(scene, [=] {
        int count = 0;
        const int status = eachInstance(module, effect, [&](const custom_effect_list_struct &one) {
            // Writing stops at nb, but counting goes on, so that the comparison at the end sees
            // the true number.
            if (count < nb)
                QLN_elemInit(&icons[count], scene->dictIndex, chapters::models, vn_edModelIndex(one.icon),
                             VN_RELGR_OTHER);
            ++count;
        });
        // This reads as (status || count == nb) ? status : error. With three instances and nb = 2,
        // two icons are filled and the result is QLN_ERR_COUNT; with nb = 5, three are filled and
        // the result is the same error.
        return status || count == nb ? status : VN_error(QLN_ERR_COUNT, "QLN_cusOperatorGetInstances(): ");
    });
}

int QLN_cusOperatorReinit(const char *module, const char *effect)
{
    // Null names skip the lookup and end in the same error as an effect that isn't found.
    custom_effect_list_struct *entry =
        module && effect ? VN_cusStatusGetEffectByName(VN_cusGetStatusByName(module), effect) : nullptr;
    // An entry may exist without being loaded; such an effect is refused too.
    if (entry && entry->loaded)
        return VN_cusReinit(entry, module);

    static const char reason[] = "No such effect has been loaded in the given module.";
    // The user sees the reason in the interactive program as well; the standalone renderer only
    // reports the error to the caller.
    if (!VN_standaloneRenderer)
        VN_displayStatusError(reason);
    return VN_error(VN_ERR_ERROR, reason);
}

// ---- One instance, by its icon

// Calls work(effect) with the scene made current.
template <class Work>
static int withOperator(const char *function, const QLN_Scene *scene, const QLN_Elem *icon, qln_Argument out,
                        Work work)
{
    // `out` pairs the caller's result pointer with its label, so each function has its own pointer
    // refused by name before the scene is changed.
    if (const int status = qln_refuseNull(function, {{scene, "scene:"}, {icon, "icon:"}, out}))
        return status;
    return qln_inScene(scene, [&] {
        __VN_Elem *elem;
        __VN_Model *model;
        if (const int status = qln_elemGetModel(scene, icon, &elem, &model))
            return status;
        __VN_CustomStatus *module;
        // The role is tested first: only the icon of a custom effect is looked up. Other models,
        // and icons for which no effect is found, end in the same error. `module` is there because
        // the lookup needs a place to write to; callers reach the module through effect.module
        // instead.
        custom_effect_list_struct *effect =
            model->role == VN_ALGO_CUS_ICON ? VN_cusGetEffectByIcon(model, &module) : nullptr;
        return effect ? work(*effect) : VN_error(VN_ERR_BAD_ARGUMENT, "qln_cusOperatorGetEffect(): element ");
    });
}

// The length comes from strlen and so leaves out the terminating zero, as does that of
// QLN_cusOperatorGetNameLength.
int QLN_cusOperatorGetModuleNameLength(const QLN_Scene *scene, const QLN_Elem *icon, int *length)
{
    return withOperator("QLN_cusOperatorGetModuleNameLength():", scene, icon, {length, "len:"},
                        [=](const auto &effect) {
                            *length = int(strlen(effect.module->name));
                            return 0;
                        });
}

int QLN_cusOperatorGetNameLength(const QLN_Scene *scene, const QLN_Elem *icon, int *length)
{
    return withOperator("QLN_cusOperatorGetNameLength():", scene, icon, {length, "len:"},
                        [=](const auto &effect) {
                            *length = int(strlen(effect.name));
                            return 0;
                        });
}

// Turns the yes or no of qln_copyIfItFits into a status, with the caller's own message for a
// buffer that is too small.
static int copyName(const char *name, int size, char *buffer, const char *complaint)
{
    return qln_copyIfItFits(name, size, buffer) ? 0 : VN_error(QLN_ERR_COUNT, complaint);
}

int QLN_cusOperatorGetModuleName(const QLN_Scene *scene, const QLN_Elem *icon, int size, char *moduleName)
{
    return withOperator("QLN_cusOperatorGetModuleName():", scene, icon, {moduleName, "moduleName:"},
                        [=](const auto &effect) {
                            return copyName(effect.module->name, size, moduleName,
                                            "QLN_cusOperatorGetModuleName(): len too small");
                        });
}

int QLN_cusOperatorGetName(const QLN_Scene *scene, const QLN_Elem *icon, int size, char *name)
{
    return withOperator("QLN_cusOperatorGetName():", scene, icon, {name, "name:"}, [=](const auto &effect) {
        return copyName(effect.name, size, name, "QLN_cusOperatorGetName(): len too small");
    });
}

// ---- Its parameters

static std::vector<VN_Attribute *> animatableParameters(const custom_effect_list_struct &effect)
{
    // The attributes of an effect are grouped under "module/effect": for module "m" and effect "e"
    // the path is "m/e".
    const std::string path = std::string(effect.module->name) + "/" + effect.name;
    __VN_AttribGroup *group = VN_attdictGetAttGrpByPath(&VN_ATD, path.c_str());
    std::vector<VN_Attribute *> result;
    // If there is no group for the path, the loop doesn't start and the list is empty, so the
    // effect counts as one without parameters. The order is that of the group. The functions for
    // the count, the lengths and the names all use this list, so index i means the same parameter
    // in each.
    for (int i = 0; group && i < VN_attdictAttGrpGetNbAttributes(group); ++i)
        if (VN_Attribute *one = VN_attdictAttGrpGetAttribute(&VN_ATD, group, i);
            VN_attdictAttributeIsAnimatable(one))
            result.push_back(one);
    return result;
}

// Null: there is no such parameter, or it can't be animated
static const VN_Attribute *animatableParameter(const custom_effect_list_struct &effect, const char *name)
{
    // The pointer outlives the temporary vector, because the vector holds pointers to the
    // dictionary's attributes and not the attributes themselves.
    for (const VN_Attribute *one : animatableParameters(effect))
        if (strcmp(one->name, name) == 0)
            return one;
    return nullptr;
}

// Gives the `nb` that QLN_cusOperatorGetFcurveNameLengths and QLN_cusOperatorGetFcurveNames
// expect. These three count animatable parameters, whether or not a curve exists for them.
int QLN_cusOperatorGetNbFcurves(const QLN_Scene *scene, const QLN_Elem *icon, int *nb)
{
    return withOperator("QLN_cusOperatorGetNbFcurves():", scene, icon, {nb, "nb:"}, [=](const auto &effect) {
        *nb = int(animatableParameters(effect).size());
        return 0;
    });
}

int QLN_cusOperatorGetFcurveNameLengths(const QLN_Scene *scene, const QLN_Elem *icon, int nb, int *lengths)
{
    return withOperator("QLN_cusOperatorGetFcurveNameLengths():", scene, icon, {lengths, "len:"},
                        [=](const auto &effect) {
                            const std::vector<VN_Attribute *> attributes = animatableParameters(effect);
                            // Stops at the smaller of the two numbers, so neither the caller's
                            // array nor the list is overrun. The cast is needed because size() is
                            // unsigned, and comparing a negative nb with it would go wrong.
                            for (int i = 0; i < nb && i < int(attributes.size()); ++i)
                                lengths[i] = int(strlen(attributes[size_t(i)]->name));
                            // A wrong nb is reported after the lengths that fit have been written.
                            return nb == int(attributes.size())
                                       ? 0
                                       : VN_error(QLN_ERR_COUNT, "QLN_cusOperatorGetFcurveNameLengths(): nb");
                        });
}

int QLN_cusOperatorGetFcurveNames(const QLN_Scene *scene, const QLN_Elem *icon, int nb, const int *sizes,
                                  char **names)
{
    // Checked apart, because withOperator takes one caller's pointer and that place is used for
    // `names`.
    if (const int status = qln_refuseNull("QLN_cusOperatorGetFcurveNames():", {{sizes, "len:"}}))
        return status;
    return withOperator(
        "QLN_cusOperatorGetFcurveNames():", scene, icon, {names, "names:"}, [=](const auto &effect) {
            const std::vector<VN_Attribute *> attributes = animatableParameters(effect);
            // The wrong count is noted but doesn't stop the work: the names that both sides have
            // room for are still copied.
            int status = nb == int(attributes.size())
                             ? 0
                             : VN_error(QLN_ERR_COUNT, "QLN_cusOperatorGetFcurveNames(): nb");
            // Each name is handled by itself, so a null or short buffer doesn't keep the later
            // ones from being filled.
            for (int i = 0; i < nb && i < int(attributes.size()); ++i) {
                int nameStatus =
                    qln_refuseNull("QLN_cusOperatorGetFcurveNames():", {{names[i], "names[i]:"}});
                if (nameStatus == 0)
                    nameStatus = copyName(attributes[size_t(i)]->name, sizes[i], names[i],
                                          "QLN_cusOperatorGetFcurveNames(): len[i]");
                // A buffer whose name didn't fit gets an empty string, provided it has room for
                // one character, so that the caller doesn't read old contents.
                if (nameStatus && names[i] && sizes[i] > 0)
                    names[i][0] = 0;
                // Keeps the first error. If nb is wrong and a buffer is too small as well, the
                // caller gets the status for nb.
                status = status ? status : nameStatus;
            }
            return status;
        });
}

int QLN_cusOperatorFcurveGet(const QLN_Scene *scene, const QLN_Elem *icon, const char *name, QLN_Elem *curve)
{
    if (const int status = qln_refuseNull("QLN_cusOperatorFcurveGet():", {{name, "OATname:"}}))
        return status;
    return withOperator("QLN_cusOperatorFcurveGet():", scene, icon, {curve, "fcurve:"},
                        [=](custom_effect_list_struct &effect) {
                            // Asked first, because qln_cusEffectFcurveGet doesn't report an
                            // unknown name and knows nothing of whether a parameter can be
                            // animated.
                            const VN_Attribute *attribute = animatableParameter(effect, name);
                            if (!attribute)
                                return VN_error(VN_ERR_BAD_ARGUMENT,
                                                "QLN_cusOperatorFcurveGet():localOATname");
                            custom_value_struct *value;
                            fcurve *record;
                            if (const int status = qln_cusEffectFcurveGet(&effect, name, &value, &record))
                                return status;
                            constexpr int valuesOfEffects = 200;
                            // The handle names the curve by the icon's elemid and the attribute's
                            // place in the dictionary: the difference of the pointers is the
                            // index, so VN_ATD.attribs + 12 gives 12. A parameter without a curve
                            // still succeeds, with -1 as the elemid, and callers have to look at
                            // that rather than at the status.
                            QLN_elemInit(curve, scene->dictIndex, valuesOfEffects, record ? icon->elemid : -1,
                                         int(attribute - VN_ATD.attribs));
                            return 0;
                        });
}

// ---- Callbacks for changed values

using CallbackChange = int (*)(custom_value_struct *, int, int, custom_effect_list_struct *,
                               VN_CustomValueFunc, void *);

// With scene and icon: a value of that instance; without both: a value of the instance that the context is for
static int changeCallback(const std::string &function, const QLN_Scene *scene, const QLN_Elem *icon,
                          const char *name, const __VN_CustomContext *context, QLN_FcurveFunc callback,
                          void *data, CallbackChange change)
{
    // The list of arguments holds object pointers, so the function pointer has to be cast for the
    // null test.
    if (const int status = qln_refuseNull(
            (function + "():").c_str(),
            {{context, "context:"}, {name, "OATname:"}, {reinterpret_cast<const void *>(callback), "func:"}}))
        return status;
    // True if just one of the two is given. The message names the one that is missing: a scene
    // without an icon yields "(): icon".
    if (!scene != !icon)
        return VN_error(VN_ERR_BAD_ARGUMENT, (function + (scene ? "(): icon" : "(): scene")).c_str());
    // Only dictIndex is compared, because the change below is made with the indices of the context
    // and not with those of `scene`.
    if (scene && scene->dictIndex != context->dictIndex)
        return VN_error(VN_ERR_NOT_SUPPORTED, (function + "(): an effect in another scene").c_str());
    // Needed even if scene and icon name another instance, because the context's own effect is
    // what `change` receives along with the callback.
    if (!context->effect || !context->effect->icon)
        return VN_error(VN_ERR_NOT_SUPPORTED,
                        (function + ": Callbacks on custom values of an immediate effect").c_str());

    // Shared by both ways of naming the instance. `effect` is the one that owns the value, while
    // context->effect is the one the callback is registered or removed for; they are the same if
    // no scene is given.
    const auto work = [=](custom_effect_list_struct &effect) {
        custom_value_struct *value = nullptr;
        fcurve *record;
        // The order matters: the parameter must be animatable, then the lookup must succeed, and
        // `value` is read last. It was set to null above, so it is still null if the effect has no
        // value of that name.
        if (!animatableParameter(effect, name) || qln_cusEffectFcurveGet(&effect, name, &value, &record) ||
            !value)
            return VN_error(VN_ERR_BAD_ARGUMENT, (function + "():lCusvalName").c_str());
        return change(value, context->dictIndex, context->grafIndex, context->effect, callback, data);
    };
    // With a scene, withOperator makes it current and finds the effect by its icon. `name` merely
    // fills the place of the result pointer there, and is known not to be null by now. Without a
    // scene, work runs at once in whatever scene is current.
    return scene ? withOperator((function + "():").c_str(), scene, icon, {name, "OATname:"}, work)
                 : work(*context->effect);
}

int QLN_cusOperatorAddFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                     const __VN_CustomContext *context, QLN_FcurveFunc function, void *data)
{
    // A null context passes this test and is refused in changeCallback, so the null check must
    // stay there. At these two entries callbacks can't be added yet; removal has no such limit.
    if (context &&
        (context->entry == VN_CUS_ENTRY_DIALOG_SETUP || context->entry == VN_CUS_ENTRY_ITEM_OF_NEW))
        return VN_error(VN_ERR_NOT_SUPPORTED,
                        "QLN_cusOperatorAddFcurveCallback: Callbacks added before init called");
    return changeCallback("QLN_cusOperatorAddFcurveCallback", scene, icon, name, context, function, data,
                          VN_customValueCallbackAdd);
}

int QLN_cusOperatorRemoveFcurveCallback(const QLN_Scene *scene, const QLN_Elem *icon, const char *name,
                                        const __VN_CustomContext *context, QLN_FcurveFunc function,
                                        void *data)
{
    // Pass the same name, context, function and data as for adding: all of them go to
    // VN_customValueCallbackRemove in the same places.
    return changeCallback("QLN_cusOperatorRemoveFcurveCallback", scene, icon, name, context, function, data,
                          VN_customValueCallbackRemove);
}

// ---- The status line

int QLN_statusBarSet(const char *message, int kind)
{
    // Comes before the checks of the arguments, so the standalone renderer gives this error
    // whatever is passed.
    if (VN_standaloneRenderer)
        return VN_error(VN_ERR_ERROR, "This API is only valid for plug-ins.\n");
    if (const int status = qln_refuseNull("QLN_statusBarSet():", {{message, "message:"}}))
        return status;
    // Both ends are allowed. The test relies on the severities being numbered in order from
    // message to error.
    if (kind < VN_SEVERITY_MESSAGE || kind > VN_SEVERITY_ERROR)
        return VN_error(VN_ERR_ERROR,
                        "Invalid message code in QLN_statusBarSet() [QLN_MESSAGE_CODE..QLN_ERROR_CODE].\n");
    VN_statusDisplayMessage(message, kind);
    return 0;
}
