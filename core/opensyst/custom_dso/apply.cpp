// Applies an effect in a shared object: picks its elements, then runs it once, or gives it an icon and relations that
// include it in the evaluation of the scene.

#include <stdio.h>

#include <algorithm>
#include <span>
#include <string>
#include <utility>

#include "core/anim/updlist.h"
#include "core/database/attdict.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/playctrl.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldata.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/editor_calls.h"
#include "core/kinematics/algo_type.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "core/system/thread.h"
#include "platform/gl/devices.h"

static int operatorOf(const custom_effect_list_struct *effect)
{
    return VN_reldictGetRelIndexFromName(&VN_RD, effect->module->name, effect->name);
}

static VN_CustomElem iconElem(const custom_effect_list_struct *effect)
{
    return {VN_procData->dictIndex, chapters::models, vn_edModelIndex(effect->icon), VN_RELGR_OTHER, 0};
}

int vn_cusMakeOperatorLines(custom_effect_list_struct *effect)
{
    const int operation = operatorOf(effect);
    if (operation >= 0)
        return vn_cusMakeLines(effect->dsoData, VN_reldictGetNbArgs(&VN_RD, operation),
                               VN_reldictGetNbRes(&VN_RD, operation));
    if (!vn_cusMakeLines(effect->dsoData, effect->icon != nullptr, 0))
        return 0;
    if (effect->icon) {
        effect->dsoData->args[0] = iconElem(effect);
        effect->dsoData->argOccurrences[0] = 1;
    }
    return 1;
}

// ---- Picking the elements

namespace
{

// A parameter of an operator: its rule, and the line of its first instance. Each instance works on the same elements,
// but in another relation group.
struct Parameter {
    int rule, line;
    bool isResult;
    int number; // among the arguments or results, from 1

    const char *name() const { return VN_reldictGetName(&VN_RD, rule, isResult); }
    int chapter() const { return VN_reldictGetChap(&VN_RD, rule, isResult); }
    int nbInstances() const
    {
        return isResult ? VN_reldictGetNbResInstances(&VN_RD, rule)
                        : VN_reldictGetNbArgInstances(&VN_RD, rule);
    }
};

template <class Work>
bool eachParameter(int operation, bool isResult, Work work)
{
    Parameter parameter = {operation, 0, isResult, 1};
    const int count = isResult ? VN_reldictGetNbDistinctRes(&VN_RD, operation)
                               : VN_reldictGetNbDistinctArgs(&VN_RD, operation);
    for (int i = 0; i < count; ++i) {
        if (!work(parameter))
            return false;
        ++parameter.number;
        parameter.line += parameter.nbInstances();
        parameter.rule = isResult ? VN_reldictGetNextDistinctRes(&VN_RD, parameter.rule)
                                  : VN_reldictGetNextDistinctArg(&VN_RD, parameter.rule);
    }
    return true;
}

class Picker
{
  public:
    // picked: an instance whose elements are used instead, or null
    explicit Picker(custom_effect_list_struct *target, const VN_CustomDsoData *picked = nullptr)
        : effect(target), data(target->dsoData), source(picked), operation(operatorOf(target))
    {
    }

    bool pickAll()
    {
        return operation < 0 ||
               (eachParameter(operation, false, [this](const Parameter &one) { return pickArgument(one); }) &&
                eachParameter(operation, true, [this](const Parameter &one) { return pickResult(one); }));
    }

  private:
    bool pickArgument(const Parameter &parameter)
    {
        if (!vn_textsEqual(parameter.name(), vn_cusGetIconName(effect)))
            return pick(parameter);
        return add(parameter, iconElem(effect));
    }

    // A result that is also an argument is changed in place. A new element has no entry until the effect creates it.
    bool pickResult(const Parameter &result)
    {
        if (VN_reldictIsNewSrc(&VN_RD, result.rule))
            return true;

        bool isArgument = false;
        const bool done = eachParameter(operation, false, [&](const Parameter &argument) {
            if (!vn_textsEqual(argument.name(), result.name()))
                return true;
            isArgument = true;
            const int first = vn_cusLineStart(data->argOccurrences, argument.line);
            for (int i = 0; i < data->argOccurrences[argument.line]; ++i)
                if (!add(result, data->args[first + i]))
                    return false;
            return true;
        });
        return done && (isArgument || pick(result));
    }

    bool add(const Parameter &parameter, VN_CustomElem elem)
    {
        for (int i = 0; i < parameter.nbInstances(); ++i) {
            elem.groupid = VN_reldictOpParamInstanceGetGrp(&VN_RD, parameter.rule, i, parameter.isResult);
            if (!(parameter.isResult ? VN_cusParamAdd(&elem, parameter.line + i, 0, data->resOccurrences,
                                                      &data->nbResults, &data->results)
                                     : VN_cusParamAdd(&elem, parameter.line + i, 0, data->argOccurrences,
                                                      &data->nbArgs, &data->args)))
                return false;
        }
        return true;
    }

    // Picks as many elements as the parameter takes, or fewer if the user ends the list.
    bool pick(const Parameter &parameter)
    {
        if (source)
            return takeFromSource(parameter);
        const int most = VN_reldictGetMaxFanout(&VN_RD, parameter.rule, parameter.isResult);
        for (int picked = 0; picked < most;) {
            QLN_Elem elem;
            if (!next(parameter, picked > 0, most > 1, &elem))
                return picked > 0 && hasEnough;
            const char *reason = whyNot(parameter, elem);
            if (!reason) {
                if (!add(parameter, wholeOf(parameter, elem)))
                    return false;
                if (node)
                    VN_flashObject(node, 5);
                ++picked;
            } else {
                VN_statusDisplayMessage(reason, VN_SEVERITY_ERROR);
                if (vn_cusPicks)
                    return false;
            }
        }
        return true;
    }

    // If the parameter takes a whole hierarchy, returns its root, whichever model was picked.
    static QLN_Elem wholeOf(const Parameter &parameter, QLN_Elem elem)
    {
        if (elem.chapid != chapters::models)
            return elem;
        __VN_Model *model = vn_modelOf(VN_elemdictGetElem(vn_currentDict(), elem.chapid, elem.elemid));
        if (model->role == VN_ALGO_INSTANCE)
            for (int i = 0; i < parameter.nbInstances(); ++i)
                if (VN_reldictOpParamInstanceGetGrp(&VN_RD, parameter.rule, i, parameter.isResult) ==
                    VN_RELGR_GEOM)
                    VN_statusDisplayMessage("Instance picked for parameter affecting geometry.",
                                            VN_SEVERITY_WARNING);
        if (VN_reldictGetScope(&VN_RD, parameter.rule, parameter.isResult) == VN_SCOPE_TREE)
            elem.elemid = vn_edModelIndex(VN_modelRoot(model));
        return elem;
    }

    bool takeFromSource(const Parameter &parameter)
    {
        const bool isResult = parameter.isResult;
        const int32_t *occurrences = isResult ? source->resOccurrences : source->argOccurrences;
        if (parameter.line >= (isResult ? source->nbResLines : source->nbArgLines))
            return false;
        const VN_CustomElem *first =
            (isResult ? source->results : source->args) + vn_cusLineStart(occurrences, parameter.line);
        return std::all_of(first, first + occurrences[parameter.line],
                           [&](const VN_CustomElem &elem) { return add(parameter, usedByCopy(elem)); });
    }

    static VN_CustomElem usedByCopy(VN_CustomElem elem)
    {
        if (__VN_Model *model = vn_cusModelAt(elem))
            elem.elemid = vn_edModelIndex(vn_usedByCopy(model));
        return elem;
    }

    // Returns false if there is no further element. hasEnough then tells whether the picked ones are sufficient.
    bool next(const Parameter &parameter, bool mayEnd, bool takesSeveral, QLN_Elem *elem)
    {
        hasEnough = true;
        if (vn_cusPicks) {
            if (vn_cusPicks->next == vn_cusPicks->end)
                return false;
            *elem = *vn_cusPicks->next++;
            return elem->elemid >= 0;
        }

        VN_statusDisplayMouse("Pick object", takesSeveral ? "End Mode" : "", "Exit Custom Effect");
        prompt(parameter);
        VN_Event *event = nullptr;
        node = VN_pickGrafNode(&event, mayEnd && takesSeveral ? 1 | 2 : 1);
        VN_statusDisplayMouse("", "", "");
        VN_displayStatus("");
        hasEnough = event && event->type == VN_EVENT_VIEW && event->code == gl::MIDDLEMOUSE;
        *elem = {VN_procData->dictIndex, -1, -1, 0, 0};
        if (node)
            VN_elemdictFindElemFromGrafNode(node, &elem->chapid, &elem->elemid);
        return node != nullptr;
    }

    static void prompt(const Parameter &parameter)
    {
        const char *own = parameter.isResult ? VN_reldictGetResPickMessage(&VN_RD, parameter.rule)
                                             : VN_reldictGetArgPickMessage(&VN_RD, parameter.rule);
        if (own)
            VN_statusDisplayMessage(own, VN_SEVERITY_MODE);
        else
            vn_printMessage(VN_SEVERITY_MODE, "Pick %sobject for %s, %s %d%s", kindOf(parameter.chapter()),
                            parameter.name(), parameter.isResult ? "result" : "argument", parameter.number,
                            conditionOf(parameter).c_str());
    }

    static const char *kindOf(int chapter)
    {
        static constexpr struct {
            VN_ChapKind chapter;
            const char *name;
        } kinds[] = {{VN_CHAP_MODELS, "model "},          {VN_CHAP_CAMERAS, "Camera "},
                     {VN_CHAP_LIGHTS, "Light "},          {VN_CHAP_MATERIALS, "Material "},
                     {VN_CHAP_TEXTURES2D, "2D Texture "}, {VN_CHAP_TEXTURES3D, "3D Texture "}};
        for (const auto &kind : kinds)
            if (VN_cid.id[kind.chapter] == chapter)
                return kind.name;
        return "";
    }

    static const VN_AttribCond *condition(const Parameter &parameter)
    {
        return parameter.isResult ? VN_reldictGetResCond(&VN_RD, parameter.rule)
                                  : VN_reldictGetArgCond(&VN_RD, parameter.rule);
    }

    static std::string conditionOf(const Parameter &parameter)
    {
        const VN_AttribCond *wanted = condition(parameter);
        if (!wanted || wanted->attrib < 0 || wanted->attrib >= VN_ATD.nbAttribs)
            return "";
        const VN_Attribute &attribute = VN_ATD.attribs[wanted->attrib];
        std::string text = std::string(" whose ") + attribute.name + " is";
        for (int i = 0; i < wanted->nbValues; ++i)
            if (const char *value =
                    VN_enmdictEnumValGetNameById(&VN_EVD, attribute.enumType, wanted->values[i]))
                text += (i > 0 ? " or " : " ") + std::string(value);
        return text;
    }

    // Returns why an element can't be used, or null if it can.
    const char *whyNot(const Parameter &parameter, const QLN_Elem &elem) const
    {
        __VN_Elem *found = elem.chapid >= 0 && elem.chapid < vn_currentDict()->nbChapters
                               ? VN_elemdictGetElem(vn_currentDict(), elem.chapid, elem.elemid)
                               : nullptr;
        if (!found || found->deleteState != VN_ELEM_LIVE)
            return "Could not find element in dictionary.  Try again";
        if (parameter.chapter() != VN_ANY_CHAPTER && parameter.chapter() != elem.chapid)
            return "Pick condition not satisfied.  Try again.";
        const __VN_Model *model = vn_modelOf(found, elem.chapid);
        if (model && model->role == VN_ALGO_CUS_ICON)
            return "Cannot pick custom icon.  Try again.";

        const VN_AttribCond *wanted = condition(parameter);
        const VN_ElemIdentity identity = {elem.chapid, elem.elemid, -1, found};
        return wanted && !VN_attdictEvalCond(wanted, &identity) ? "Pick condition not satisfied.  Try again."
                                                                : nullptr;
    }

    custom_effect_list_struct *effect;
    VN_CustomDsoData *data;
    const VN_CustomDsoData *source;
    const int operation;
    __VN_GrafNode *node = nullptr; // the last one picked with the mouse
    bool hasEnough = true;
};

// ---- Relations

struct Line {
    const VN_CustomElem *elems;
    int count;
};

Line lineOf(const VN_CustomElem *elems, const int32_t *occurrences, int line)
{
    return {elems + vn_cusLineStart(occurrences, line), occurrences[line]};
}

class Relations
{
  public:
    explicit Relations(custom_effect_list_struct *target)
        : effect(target), data(*target->dsoData), operation(operatorOf(target))
    {
    }

    // Relates each result to all arguments. The relations of one result share a serial number.
    bool add()
    {
        for (int r = 0; operation >= 0 && r < data.nbResLines; ++r)
            for (int k = 0; k < lineOf(data.results, data.resOccurrences, r).count; ++k) {
                const int serial = VN_elemdictGetRelSerialNumber();
                for (int a = 0; a < data.nbArgLines; ++a)
                    for (int j = 0; j < lineOf(data.args, data.argOccurrences, a).count; ++j)
                        if (!relate(r, k, a, j, serial))
                            return false;
            }
        return true;
    }

  private:
    bool relate(int r, int k, int a, int j, int serial)
    {
        const VN_CustomElem &result = lineOf(data.results, data.resOccurrences, r).elems[k];
        const VN_CustomElem &argument = lineOf(data.args, data.argOccurrences, a).elems[j];
        // The interest of a camera or light moves with it, so both are related.
        const int camera = argument.chapid == chapters::cameras  ? VN_edGetCamFromCamInt(argument.elemid)
                           : argument.chapid == chapters::lights ? VN_edGetLigFromLigInt(argument.elemid)
                                                                 : argument.elemid;
        bool done = true;
        for (const int index : {argument.elemid, camera}) {
            VN_CustomRelData *record =
                VN_cusRelDataCreate(effect->icon, r + 1, a + 1, k, j, argument.groupid, result.groupid,
                                    effect->name, effect->module->name);
            if (!record || !VN_elemdictAddSerialRelation(vn_currentDict(), &VN_RD, result.chapid,
                                                         argument.chapid, result.groupid, argument.groupid,
                                                         result.elemid, index, VN_REL_CUSTOM_EFFECT, serial,
                                                         a * data.nbResLines + r + 1, 0, record, 1, 1)) {
                VN_cusRelDataDestroy(&record);
                done = false;
            }
            if (camera == argument.elemid)
                break;
        }
        return done;
    }

    custom_effect_list_struct *effect;
    const VN_CustomDsoData &data;
    const int operation;
};

bool allThere(const VN_CustomElem *elems, const int32_t *occurrences, int lines)
{
    for (int line = 0; line < lines; ++line) {
        const Line one = lineOf(elems, occurrences, line);
        for (int i = 0; i < one.count; ++i) {
            const bool isChapter =
                one.elems[i].chapid >= 0 && one.elems[i].chapid < vn_currentDict()->nbChapters;
            const __VN_Elem *elem =
                isChapter ? VN_elemdictGetElem(vn_currentDict(), one.elems[i].chapid, one.elems[i].elemid)
                          : nullptr;
            if (!elem || elem->deleteState != VN_ELEM_LIVE)
                return false;
        }
    }
    return true;
}

bool areElementsThere(const custom_effect_list_struct *effect)
{
    const VN_CustomDsoData &data = *effect->dsoData;
    const bool results = allThere(data.results, data.resOccurrences, data.nbResLines);
    const bool arguments = allThere(data.args, data.argOccurrences, data.nbArgLines);
    if (!results || !arguments)
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s: Invalid %s", effect->name,
                        results ? "argument" : "result");
    return results && arguments;
}

} // namespace

bool vn_cusRelateElements(custom_effect_list_struct *instance)
{
    return areElementsThere(instance) && Relations(instance).add();
}

// ---- Running the effect

static int abandon(custom_effect_list_struct *effect)
{
    vn_cusFreeLines(effect->dsoData);
    vn_cusAbandonIcon(std::exchange(effect->icon, nullptr));
    vn_cusEffectClose(effect);
    return -1;
}

// Calls the init function, which can get the running effect by VN_cusGetCurrentDsoEffect.
int vn_cusInitInstance(custom_effect_list_struct *instance, VN_CusCallState state)
{
    custom_effect_list_struct *outer = std::exchange(vn_cusRunningDso, instance);
    const int answer = vn_cusCall(instance, VN_CUS_ENTRY_INIT, state);
    vn_cusRunningDso = outer;
    return answer;
}

// From here on, the instance owns the elements and keeps the shared object open until its icon is deleted.
static int makeInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect, int update,
                        bool isCopy = false)
{
    custom_effect_list_struct *instance = vn_cusAddInstance(module, effect, -1);
    if (!instance) {
        VN_statusDisplayMessage("Error instancing persistent effect", VN_SEVERITY_ERROR);
        return abandon(effect);
    }
    vn_cusFreeLines(effect->dsoData);
    effect->icon = nullptr;
    vn_cusAddNbPostDefFX(vn_cusIsBehindDeformations(instance));

    const int answer =
        vn_cusCreateFcurves(instance) ? vn_cusInitInstance(instance, VN_CUS_STATE_CREATE) : VN_CUS_STOP;
    if (vn_cusIsRefusal(answer) || !vn_cusRelateElements(instance)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s can't stay in the scene", instance->name);
        if (isCopy)
            VN_cusDeleteIcon(instance->icon);
        else
            vn_cusAbandonIcon(instance->icon);
        return -1;
    }
    if (!update)
        VN_sceneRefresh();
    return answer == VN_CUS_FINE ? 1 : -1;
}

bool vn_cusCopyDsoInstance(custom_effect_list_struct *effect, const custom_effect_list_struct *source,
                           __VN_Model *icon)
{
    if (!vn_cusEffectOpen(effect))
        return false;
    custom_value_struct *former =
        std::exchange(effect->dialog.values.next, vn_customValueListCopy(source->dialog.values.next));
    effect->icon = icon;
    bool done = vn_cusMakeOperatorLines(effect) && Picker(effect, source->dsoData).pickAll();
    if (done) {
        done = makeInstance(effect->module, effect, 1, true) > 0;
    } else {
        vn_cusFreeLines(effect->dsoData);
        vn_cusEffectClose(effect);
    }
    effect->icon = nullptr;
    vn_customValueListDispose(std::exchange(effect->dialog.values.next, former));
    return done;
}

// Saves the results for undo. Effects with an icon needn't do this, as each evaluation repeats their changes.
static void saveResults(const VN_CustomDsoData &data)
{
    for (int line = 0; line < data.nbResLines; ++line) {
        const Line results = lineOf(data.results, data.resOccurrences, line);
        for (const VN_CustomElem &result : std::span(results.elems, size_t(results.count)))
            if (__VN_Model *model = vn_cusModelAt(result); model && vn_geometryKind(model->type))
                vn_modelSaveHistoryShapes(model);
    }
}

static int runOnce(custom_effect_list_struct *effect, int update)
{
    saveResults(*effect->dsoData);
    int answer = vn_cusInitInstance(effect, VN_CUS_STATE_CREATE);
    if (answer == VN_CUS_FINE)
        answer = areElementsThere(effect) ? vn_cusCall(effect, VN_CUS_ENTRY_UPDATE,
                                                       VN_cusInteractiveEdit ? VN_CUS_STATE_INTERACTIVE_UPDATE
                                                                             : VN_CUS_STATE_UPDATE)
                                          : VN_CUS_STOP;
    const int end = vn_cusCall(effect, VN_CUS_ENTRY_CLEANUP, VN_CUS_STATE_REMOVE);
    vn_cusFreeLines(effect->dsoData);
    vn_cusEffectClose(effect);
    if (!update)
        VN_sceneRefresh();
    return answer == VN_CUS_FINE && end == VN_CUS_FINE ? 1 : -1;
}

int vn_cusDsoEffect(__VN_CustomStatus *module, custom_effect_list_struct *effect, float time, int update,
                    int dialog)
{
    int changed = 0;
    for (custom_command_list_struct *command = effect->commands.next; command; command = command->next)
        if (command->type != VN_CUS_DIALOG &&
            VN_cusCmd(module, effect, command, time, update, &changed, nullptr) < 0) {
            vn_cusAbandonIcon(std::exchange(effect->icon, nullptr));
            return -1;
        }

    if (!vn_cusEffectOpen(effect)) {
        vn_cusAbandonIcon(std::exchange(effect->icon, nullptr));
        return -1;
    }
    if (!vn_cusMakeOperatorLines(effect))
        return abandon(effect);

    // Some effects need their elements first, to set up the dialog.
    const bool hasDialog = dialog && effect->dialog.dialog;
    const bool picksFirst = hasDialog && !effect->dsoData->pickTime;
    if (picksFirst && !Picker(effect).pickAll())
        return abandon(effect);
    if (hasDialog) {
        vn_cusShowValues(effect->dialog.dialog, effect->dialog.values.next, VN_frameCurrent);
        bool accepted =
            !vn_cusIsRefusal(vn_cusCall(effect, VN_CUS_ENTRY_DIALOG_SETUP, VN_CUS_STATE_DIALOG_SETUP));
        for (custom_command_list_struct *command = effect->commands.next; command && accepted;
             command = command->next)
            if (command->type == VN_CUS_DIALOG)
                accepted = VN_cusCmd(module, effect, command, time, update, &changed, nullptr) >= 0;
        if (!accepted) {
            vn_cusCall(effect, VN_CUS_ENTRY_CLEANUP, VN_CUS_STATE_REMOVE);
            return abandon(effect);
        }
    }
    if (!picksFirst && !Picker(effect).pickAll())
        return abandon(effect);

    return effect->icon ? makeInstance(module, effect, update) : runOnce(effect, update);
}
