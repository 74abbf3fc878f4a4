// Applies an effect in a shared object: picks its elements, then runs it once, or gives it an icon and relations that
// include it in the evaluation of the scene.

#include <stdio.h>

#include <algorithm>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/anim/custom_value.h"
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
#include "core/kinematics/algo_type.h"
#include "core/model/duplicate.h"
#include "core/model/geometry_kind.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_effect/effect_run.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/text.h"
#include "core/system/thread.h"

// Takes an effect from its commands and picked elements to its result. DsoRun goes through a table
// of steps and returns to its caller whenever it needs something from the user. Picker fills the
// argument and result lines of effect->dsoData by the rules of the operator in VN_RD. Then the
// effect either runs once and gives up its lines, or makeInstance hands them to an instance and
// Relations ties its results to its arguments. vn_cusCopyDsoInstance does the latter without the
// user, with the elements of another instance. An effect without an operator has nothing to pick
// and gets no relations.
static int operatorOf(const custom_effect_list_struct *effect)
{
    return VN_reldictGetRelIndexFromName(&VN_RD, effect->module->name, effect->name);
}

// The group is a default for effects without an operator. Picker::add replaces it with the group
// of each instance of the parameter.
static VN_CustomElem iconElem(const custom_effect_list_struct *effect)
{
    return {VN_procData->dictIndex, chapters::models, vn_edModelIndex(effect->icon), VN_RELGR_OTHER,
            /*user_data=*/0};
}

// Must run before a Picker adds elements, because the lines have to exist by then.
bool vn_cusMakeOperatorLines(custom_effect_list_struct *effect)
{
    const int operation = operatorOf(effect);
    if (operation >= 0)
        return vn_cusMakeLines(effect->dsoData, VN_reldictGetNbArgs(&VN_RD, operation),
                               VN_reldictGetNbRes(&VN_RD, operation));
    // Without an operator, the icon is the one possible argument: the condition gives one line
    // with an icon and none without.
    if (!vn_cusMakeLines(effect->dsoData, effect->icon != nullptr, /*nbResults=*/0))
        return false;
    if (effect->icon) {
        // No Picker adds this element, so its count has to be set here too.
        effect->dsoData->args[0] = iconElem(effect);
        effect->dsoData->argOccurrences[0] = 1;
    }
    return true;
}

// ---- Picking the elements

namespace
{

// A parameter of an operator: its rule, and the line of its first instance. Each instance works on the same elements,
// but in another relation group.
struct Parameter {
    // The first parameter of either kind has the index of the operator itself as its rule;
    // addParameters steps on from there.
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

void addParameters(int operation, bool isResult, std::vector<Parameter> &parameters)
{
    Parameter parameter = {operation, /*line=*/0, isResult, /*number=*/1};
    const int count = isResult ? VN_reldictGetNbDistinctRes(&VN_RD, operation)
                               : VN_reldictGetNbDistinctArgs(&VN_RD, operation);
    for (int i = 0; i < count; ++i) {
        parameters.push_back(parameter);
        ++parameter.number;
        // The instances are those of the parameter just stored, so they must be added before the
        // rule moves on.
        parameter.line += parameter.nbInstances();
        parameter.rule = isResult ? VN_reldictGetNextDistinctRes(&VN_RD, parameter.rule)
                                  : VN_reldictGetNextDistinctArg(&VN_RD, parameter.rule);
    }
}

// Fills the lines of an effect: first those of its arguments, then those of its results.
class Picker
{
  public:
    explicit Picker(custom_effect_list_struct *target) : effect(target), data(target->dsoData)
    {
        const int operation = operatorOf(target);
        // With no parameters, isComplete is true at once and nothing is picked.
        if (operation < 0)
            return;
        // Arguments come first, because a result that is changed in place copies the elements of
        // its argument, which must be filled by then.
        addParameters(operation, /*isResult=*/false, parameters);
        addParameters(operation, /*isResult=*/true, parameters);
    }

    // Goes on to the next parameter that needs an element from the user. Returns false on failure.
    bool goToNextPick()
    {
        // Leaving a parameter resets the count. A parameter that takes 2 elements is offered with
        // 0 and 1 picked and is left with 2, unless endList left it earlier. The loop stops at a
        // parameter that still wants elements without changing anything, so a repeated call is
        // harmless, and known elements are added just once, when their parameter is passed.
        for (; next < parameters.size(); ++next, nbPicked = 0) {
            const Parameter &current = parameters[next];
            if (isPicked(current) && nbPicked < mostElements(current))
                return true;
            if (!isPicked(current) && !addKnown(current))
                return false;
        }
        return true;
    }

    // goToNextPick returns true in this case too, so ask this before calling wanted or take, which
    // need a current parameter.
    bool isComplete() const { return next == parameters.size(); }

    vn_CusWanted wanted() const
    {
        const Parameter &current = parameters[next];
        const bool takesSeveral = mostElements(current) > 1;
        // The last flag is set as soon as a parameter for several elements has its first one,
        // which is when endList would succeed.
        return {promptOf(current), takesSeveral, takesSeveral && nbPicked > 0};
    }

    // Returns why the element can't be used, or null if it was added.
    const char *take(const QLN_Elem &elem)
    {
        const Parameter &current = parameters[next];
        // This test must come before elemOrRoot, which uses the model without checking that the
        // element exists. It also means that the conditions apply to the element that was picked,
        // not to the root that may replace it.
        if (const char *reason = whyNot(current, elem))
            return reason;
        if (!add(current, elemOrRoot(current, elem)))
            return "No memory";
        ++nbPicked;
        return nullptr;
    }

    // Ends the list of the parameter. Returns false if it is empty.
    bool endList()
    {
        if (nbPicked == 0)
            return false;
        ++next;
        nbPicked = 0;
        return true;
    }

    // Uses the elements of another instance.
    bool copyFrom(const VN_CustomDsoData &source, const vn_CopiedTogether &together)
    {
        // Goes through the parameters in their order and stops at the first failure, leaving the
        // lines partly filled for the caller to free. The icon comes from addKnown, so the copy
        // gets its own and not that of the source.
        return std::ranges::all_of(parameters, [&](const Parameter &parameter) {
            return isPicked(parameter) ? copyLine(parameter, source, together) : addKnown(parameter);
        });
    }

  private:
    static int mostElements(const Parameter &parameter)
    {
        return VN_reldictGetMaxFanout(&VN_RD, parameter.rule, parameter.isResult);
    }

    // The argument with the name of a result, which is changed in place
    const Parameter *argumentOf(const Parameter &result) const
    {
        const auto match = std::ranges::find_if(parameters, [&](const Parameter &parameter) {
            return !parameter.isResult && vn_textsEqual(parameter.name(), result.name());
        });
        return match == parameters.end() ? nullptr : &*match;
    }

    bool isPicked(const Parameter &parameter) const
    {
        // A result needs no pick if the effect creates it or if an argument has its name, and an
        // argument needs none if it is the icon. For an operator with the arguments "path" and the
        // icon and the result "path", the user picks just the argument "path".
        return parameter.isResult ? !VN_reldictIsNewSrc(&VN_RD, parameter.rule) && !argumentOf(parameter)
                                  : !vn_textsEqual(parameter.name(), vn_cusGetIconName(effect));
    }

    // Adds the elements of a parameter that isn't picked. A new element has no entry until the effect creates it.
    bool addKnown(const Parameter &parameter)
    {
        // isPicked is false for just one kind of argument, the icon.
        if (!parameter.isResult)
            return add(parameter, iconElem(effect));
        const Parameter *argument =
            VN_reldictIsNewSrc(&VN_RD, parameter.rule) ? nullptr : argumentOf(parameter);
        if (!argument)
            return true;
        // The first line of the argument is enough, as its other instances hold the same elements
        // and add repeats each one for the instances of the result.
        const int first = vn_cusLineStart(data->argOccurrences, argument->line);
        for (int i = 0; i < data->argOccurrences[argument->line]; ++i)
            if (!add(parameter, data->args[first + i]))
                return false;
        return true;
    }

    bool add(const Parameter &parameter, VN_CustomElem elem)
    {
        for (int i = 0; i < parameter.nbInstances(); ++i) {
            elem.groupid = VN_reldictOpParamInstanceGetGrp(&VN_RD, parameter.rule, i, parameter.isResult);
            if (!(parameter.isResult ? VN_cusParamAdd(&elem, parameter.line + i, /*unused=*/0,
                                                      data->resOccurrences, &data->nbResults, &data->results)
                                     : VN_cusParamAdd(&elem, parameter.line + i, /*unused=*/0,
                                                      data->argOccurrences, &data->nbArgs, &data->args)))
                return false;
        }
        return true;
    }

    // If the parameter takes a whole hierarchy, returns its root, whichever model was picked.
    static QLN_Elem elemOrRoot(const Parameter &parameter, QLN_Elem elem)
    {
        // Other chapters don't hold models, so there is no hierarchy to climb.
        if (elem.chapid != chapters::models)
            return elem;
        __VN_Model *model = vn_modelOf(VN_elemdictGetElem(vn_currentDict(), elem.chapid, elem.elemid));
        // An instance is still accepted; the user is just warned if the operator works on its
        // geometry.
        if (model->role == VN_ALGO_INSTANCE)
            for (int i = 0; i < parameter.nbInstances(); ++i)
                if (VN_reldictOpParamInstanceGetGrp(&VN_RD, parameter.rule, i, parameter.isResult) ==
                    VN_RELGR_GEOM)
                    VN_statusDisplayMessage("Instance picked for parameter affecting geometry.",
                                            VN_SEVERITY_WARNING);
        // The chapter stays the same, so replacing the index is enough to refer to the root.
        if (VN_reldictGetScope(&VN_RD, parameter.rule, parameter.isResult) == VN_SCOPE_TREE)
            elem.elemid = vn_edModelIndex(VN_modelRoot(model));
        return elem;
    }

    bool copyLine(const Parameter &parameter, const VN_CustomDsoData &source,
                  const vn_CopiedTogether &together)
    {
        const bool isResult = parameter.isResult;
        const int32_t *occurrences = isResult ? source.resOccurrences : source.argOccurrences;
        // The source may have been made with fewer lines than the operator has now. The copy then
        // fails instead of reading behind the counts.
        if (parameter.line >= (isResult ? source.nbResLines : source.nbArgLines))
            return false;
        const VN_CustomElem *first =
            (isResult ? source.results : source.args) + vn_cusLineStart(occurrences, parameter.line);
        // Reads the line of the first instance alone, since add fills the others. The elements are
        // read from the source, so they don't move when the arrays of the copy grow.
        return std::all_of(first, first + occurrences[parameter.line], [&](const VN_CustomElem &elem) {
            return add(parameter, usedByCopy(elem, together));
        });
    }

    static VN_CustomElem usedByCopy(VN_CustomElem elem, const vn_CopiedTogether &together)
    {
        // Elements that aren't models keep their index, so the copy shares them with the source.
        if (__VN_Model *model = vn_cusModelAt(elem))
            elem.elemid = vn_edModelIndex(together.usedByCopy(model));
        return elem;
    }

    static std::string promptOf(const Parameter &parameter)
    {
        const char *own = parameter.isResult ? VN_reldictGetResPickMessage(&VN_RD, parameter.rule)
                                             : VN_reldictGetArgPickMessage(&VN_RD, parameter.rule);
        // Without a message of its own, a model argument "path" with a condition on "type" gives
        // "Pick model object for path, argument 1 whose type is curve or line".
        return own ? own
                   : std::string("Pick ") + kindOf(parameter.chapter()) + "object for " + parameter.name() +
                         (parameter.isResult ? ", result " : ", argument ") +
                         std::to_string(parameter.number) + conditionText(parameter);
    }

    static const char *kindOf(int chapter)
    {
        static constexpr struct {
            VN_ChapKind chapter;
            const char *name;
        } kinds[] = {{VN_CHAP_MODELS, "model "},          {VN_CHAP_CAMERAS, "Camera "},
                     {VN_CHAP_LIGHTS, "Light "},          {VN_CHAP_MATERIALS, "Material "},
                     {VN_CHAP_TEXTURES2D, "2D Texture "}, {VN_CHAP_TEXTURES3D, "3D Texture "}};
        // The numbers of the chapters are known at run time, so the constant table holds kinds and
        // looks the numbers up here. An unlisted chapter adds no word to the prompt.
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

    static std::string conditionText(const Parameter &parameter)
    {
        const VN_AttribCond *wanted = condition(parameter);
        // An attribute that isn't in the dictionary has no name to show, so the prompt leaves the
        // condition out. whyNot still evaluates it.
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
        // The chapter is checked before the lookup, as a pick may hold an index outside the
        // dictionary.
        __VN_Elem *foundElem = elem.chapid >= 0 && elem.chapid < vn_currentDict()->nbChapters
                                   ? VN_elemdictGetElem(vn_currentDict(), elem.chapid, elem.elemid)
                                   : nullptr;
        // Finding an entry isn't enough, because a deleted element can still have one.
        if (!foundElem || foundElem->deleteState != VN_ELEM_LIVE)
            return "Could not find element in dictionary.  Try again";
        if (parameter.chapter() != VN_ANY_CHAPTER && parameter.chapter() != elem.chapid)
            return "Pick condition not satisfied.  Try again.";
        const __VN_Model *model = vn_modelOf(foundElem, elem.chapid);
        // The icon of an effect is a model as well, so the test of the chapter lets it through.
        if (model && model->role == VN_ALGO_CUS_ICON)
            return "Cannot pick custom icon.  Try again.";

        // Comes last, because the identity needs the element found above. A parameter without a
        // condition accepts whatever has passed the other tests.
        const VN_AttribCond *wanted = condition(parameter);
        const VN_ElemIdentity identity = {elem.chapid, elem.elemid, /*sub=*/-1, foundElem};
        return wanted && !VN_attdictEvalCond(wanted, &identity) ? "Pick condition not satisfied.  Try again."
                                                                : nullptr;
    }

    custom_effect_list_struct *effect;
    VN_CustomDsoData *data;
    std::vector<Parameter> parameters;
    size_t next = 0;  // the parameter being filled
    int nbPicked = 0; // its elements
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
        // Without an operator, the loop doesn't start and the effect counts as related.
        for (int resultLine = 0; operation >= 0 && resultLine < data.nbResLines; ++resultLine)
            for (int resultIndex = 0;
                 resultIndex < lineOf(data.results, data.resOccurrences, resultLine).count; ++resultIndex) {
                // Taken for each element, not for each line: 2 results on one line and 3 arguments
                // give 6 pairs under 2 serial numbers.
                const int serial = VN_elemdictGetRelSerialNumber();
                for (int argLine = 0; argLine < data.nbArgLines; ++argLine)
                    for (int argIndex = 0; argIndex < lineOf(data.args, data.argOccurrences, argLine).count;
                         ++argIndex)
                        if (!relate(resultLine, resultIndex, argLine, argIndex, serial))
                            return false;
            }
        return true;
    }

  private:
    bool relate(int resultLine, int resultIndex, int argLine, int argIndex, int serial)
    {
        const VN_CustomElem &result =
            lineOf(data.results, data.resOccurrences, resultLine).elems[resultIndex];
        const VN_CustomElem &argument = lineOf(data.args, data.argOccurrences, argLine).elems[argIndex];
        // The interest of a camera or light moves with it, so both are related.
        const int ownerElem = argument.chapid == chapters::cameras  ? VN_edGetCamFromCamInt(argument.elemid)
                              : argument.chapid == chapters::lights ? VN_edGetLigFromLigInt(argument.elemid)
                                                                    : argument.elemid;
        bool isRelated = true;
        // Outside the chapters of cameras and lights both indices are the same, and the break
        // below prevents a second, equal relation.
        for (const int index : {argument.elemid, ownerElem}) {
            VN_CustomRelData *record =
                VN_cusRelDataCreate(effect->icon, resultLine + 1, argLine + 1, resultIndex, argIndex,
                                    argument.groupid, result.groupid, effect->name, effect->module->name);
            if (!record || !VN_elemdictAddSerialRelation(
                               vn_currentDict(), &VN_RD, result.chapid, argument.chapid, result.groupid,
                               argument.groupid, result.elemid, index, VN_REL_CUSTOM_EFFECT, serial,
                               argLine * data.nbResLines + resultLine + 1, /*position=*/0, record,
                               /*active=*/1, /*checkFanout=*/1)) {
                // No relation refers to the record, so it must be destroyed here. The loop still
                // tries the other index, but the failure is kept.
                VN_cusRelDataDestroy(&record);
                isRelated = false;
            }
            if (ownerElem == argument.elemid)
                break;
        }
        return isRelated;
    }

    custom_effect_list_struct *effect;
    const VN_CustomDsoData &data;
    const int operation;
};

// Empty lines pass, so a result that hasn't been created yet doesn't count as missing. An entry
// with an invalid chapter or a deleted element fails.
bool areAllLive(const VN_CustomElem *elems, const int32_t *occurrences, int lines)
{
    for (int line = 0; line < lines; ++line) {
        const Line elements = lineOf(elems, occurrences, line);
        for (int i = 0; i < elements.count; ++i) {
            const bool isChapter =
                elements.elems[i].chapid >= 0 && elements.elems[i].chapid < vn_currentDict()->nbChapters;
            const __VN_Elem *elem = isChapter ? VN_elemdictGetElem(vn_currentDict(), elements.elems[i].chapid,
                                                                   elements.elems[i].elemid)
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
    // Both are tested before the message is chosen. If both are invalid, it names the result.
    const bool results = areAllLive(data.results, data.resOccurrences, data.nbResLines);
    const bool arguments = areAllLive(data.args, data.argOccurrences, data.nbArgLines);
    if (!results || !arguments)
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s: Invalid %s", effect->name,
                        results ? "argument" : "result");
    return results && arguments;
}

} // namespace

bool vn_cusRelateElements(custom_effect_list_struct *instance)
{
    // The test comes first, so that no relation is made to an element that is gone. Call this
    // after the init function, which may create results.
    return areElementsThere(instance) && Relations(instance).add();
}

// ---- Running the effect

// Calls the init function, which can get the running effect by VN_cusGetCurrentDsoEffect.
int vn_cusInitInstance(custom_effect_list_struct *effect, VN_CusCallState state)
{
    // The object needs a name to live until the call returns; an unnamed one would end before it.
    const TemporaryValue running(vn_cusRunningDso, effect);
    return vn_cusCall(effect, VN_CUS_ENTRY_INIT, state);
}

// From here on, the instance owns the elements and keeps the shared object open until its icon is deleted. removeIcon
// deletes the icon on failure.
template <class RemoveIcon>
static int makeInstance(__VN_CustomStatus *module, custom_effect_list_struct *effect, bool update,
                        RemoveIcon removeIcon)
{
    custom_effect_list_struct *instance = vn_cusAddInstance(module, effect, /*position=*/-1);
    // The instance has its own lines by now, so those of the effect are freed and the effect is
    // ready for another run.
    vn_cusFreeLines(effect->dsoData);
    // Clearing the pointer leaves the icon to the instance. The local copy is kept for removeIcon.
    __VN_Model *icon = std::exchange(effect->icon, nullptr);
    if (!instance) {
        VN_statusDisplayMessage("Error instancing persistent effect", VN_SEVERITY_ERROR);
        removeIcon(icon);
        // Without an instance, nothing else would close the shared object. The failure below
        // leaves this to the deletion of the icon.
        vn_cusEffectClose(effect);
        return -1;
    }
    vn_cusAddNbPostDefFX(vn_cusIsBehindDeformations(instance));

    // The order matters: curves first, then the init function, which may create the results that
    // vn_cusRelateElements needs. If the curves can't be made, the init function isn't called.
    const int answer =
        vn_cusCreateFcurves(instance) ? vn_cusInitInstance(instance, VN_CUS_STATE_CREATE) : VN_CUS_STOP;
    if (vn_cusIsRefusal(answer) || !vn_cusRelateElements(instance)) {
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s can't stay in the scene", instance->name);
        removeIcon(icon);
        return -1;
    }
    if (!update)
        VN_sceneRefresh();
    // After an answer that is neither a refusal nor VN_CUS_FINE, the instance stays in the scene,
    // but the caller gets -1.
    return answer == VN_CUS_FINE ? 1 : -1;
}

bool vn_cusCopyDsoInstance(custom_effect_list_struct *effect, const custom_effect_list_struct *source,
                           __VN_Model *icon, const vn_CopiedTogether &together)
{
    if (!vn_cusEffectOpen(effect))
        return false;
    // The effect borrows a copy of the source's values for the new instance. Its own are put back
    // at the end, whether the copy succeeds or not.
    custom_value_struct *former =
        std::exchange(effect->dialog.values.next, vn_customValueListCopy(source->dialog.values.next));
    // Must be set before the lines are made and filled, as both take the icon from the effect.
    effect->icon = icon;
    bool isCopied = vn_cusMakeOperatorLines(effect) && Picker(effect).copyFrom(*source->dsoData, together);
    if (isCopied) {
        isCopied = makeInstance(effect->module, effect, /*update=*/true, VN_cusDeleteIcon) > 0;
    } else {
        // makeInstance wasn't reached, so its clean-up has to be done here.
        vn_cusFreeLines(effect->dsoData);
        vn_cusEffectClose(effect);
    }
    effect->icon = nullptr;
    // Frees the borrowed list, which the exchange returns, after restoring the former one.
    vn_customValueListDispose(std::exchange(effect->dialog.values.next, former));
    return isCopied;
}

// Saves the results for undo. Effects with an icon needn't do this, as each evaluation repeats their changes.
static void saveResults(const VN_CustomDsoData &data)
{
    for (int line = 0; line < data.nbResLines; ++line) {
        const Line results = lineOf(data.results, data.resOccurrences, line);
        // Results that aren't models, or whose type has no geometry, are skipped.
        for (const VN_CustomElem &result : std::span(results.elems, size_t(results.count)))
            if (__VN_Model *model = vn_cusModelAt(result); model && vn_geometryKind(model->type))
                vn_modelSaveHistoryShapes(model);
    }
}

static int runOnce(custom_effect_list_struct *effect, bool update)
{
    // Must come before the init function, which may already change the results.
    saveResults(*effect->dsoData);
    int answer = vn_cusInitInstance(effect, VN_CUS_STATE_CREATE);
    // The elements are tested after the init function, since it may create or delete some. If one
    // is missing, the update isn't called.
    if (answer == VN_CUS_FINE)
        answer = areElementsThere(effect) ? vn_cusCall(effect, VN_CUS_ENTRY_UPDATE,
                                                       VN_cusInteractiveEdit ? VN_CUS_STATE_INTERACTIVE_UPDATE
                                                                             : VN_CUS_STATE_UPDATE)
                                          : VN_CUS_STOP;
    // Called even if the init function or the update failed. It must come before the lines are
    // freed and the shared object is closed, as the function needs both.
    const int end = vn_cusCall(effect, VN_CUS_ENTRY_CLEANUP, VN_CUS_STATE_REMOVE);
    vn_cusFreeLines(effect->dsoData);
    vn_cusEffectClose(effect);
    if (!update)
        VN_sceneRefresh();
    return answer == VN_CUS_FINE && end == VN_CUS_FINE ? 1 : -1;
}

namespace
{

class DsoRun final : public vn_EffectRun
{
  public:
    DsoRun(__VN_CustomStatus *module, custom_effect_list_struct *effect, const vn_EffectStart &start)
        : vn_EffectRun(module, effect, start.time, start.update, /*driver=*/nullptr),
          hasDialog(start.hasDialog && effect->dialog.dialog),
          picksBeforeDialog(hasDialog && !effect->dsoData->picksAfterDialog)
    {
    }

    bool addElement(const QLN_Elem &picked) override
    {
        // A refused element leaves the parameter as it is, so the same one is asked for again. The
        // picker exists here, because elements are requested by pick, which runs after open.
        const char *reason = picker->take(picked);
        if (reason)
            VN_statusDisplayMessage(reason, VN_SEVERITY_ERROR);
        return !reason;
    }

    void endElements(bool hasEnough) override
    {
        // Setting the result is enough: the next call of work skips the remaining steps and
        // abandons the run.
        if (!hasEnough || !picker->endList())
            result = -1;
    }

  private:
    vn_CusNeed work() override
    {
        // Elements picked before the dialog leave the picker complete, so the last step then finds
        // nothing more to ask for.
        static constexpr vn_CusNeed (DsoRun::*const steps[])() = {&DsoRun::prepare,          &DsoRun::open,
                                                                  &DsoRun::pickBeforeDialog, &DsoRun::setUp,
                                                                  &DsoRun::showDialog,       &DsoRun::pick};
        // The step advances only when it needs nothing. One that returned a need is called again
        // after the answer, so prepare, pick and showDialog must be able to continue where they
        // stopped, while open and setUp run once.
        for (; result >= 0 && step < std::size(steps); ++step) {
            const auto next = steps[step]; // GCC checks the bounds of (this->*steps[step])() wrongly
            if (const vn_CusNeed need = (this->*next)())
                return need;
        }
        if (result < 0)
            abandon();
        else
            result = effect->icon ? makeInstance(module, effect, update,
                                                 [this](__VN_Model *icon) { abandonIcon(icon); })
                                  : runOnce(effect, update);
        return VN_CUS_NEEDS_NOTHING;
    }

    vn_CusNeed prepare()
    {
        // The dialog has to wait for the shared object, and for some effects also for the
        // elements, so its commands are left to showDialog.
        return runCommands([](int type) { return type != VN_CUS_DIALOG; });
    }

    vn_CusNeed open()
    {
        // Remembered separately from the result, because abandon must close the shared object if
        // making the lines fails.
        isOpen = vn_cusEffectOpen(effect);
        if (!isOpen || !vn_cusMakeOperatorLines(effect))
            return fail();
        picker.emplace(effect);
        return VN_CUS_NEEDS_NOTHING;
    }

    // Some effects need their elements first, to set up the dialog.
    vn_CusNeed pickBeforeDialog() { return picksBeforeDialog ? pick() : VN_CUS_NEEDS_NOTHING; }

    vn_CusNeed setUp()
    {
        if (!hasDialog)
            return VN_CUS_NEEDS_NOTHING;
        // The items get their values before the setup function is called, so that it finds them
        // filled and its own changes aren't overwritten.
        vn_cusShowValues(effect->dialog.dialog, effect->dialog.values.next, VN_frameCurrent);
        // Set before the call, so that abandon calls the cleanup function even if the setup is
        // refused.
        isSetUp = true;
        // prepare has already gone through the list, so showDialog has to start again from its
        // beginning.
        command = effect->commands.next;
        return vn_cusIsRefusal(vn_cusCall(effect, VN_CUS_ENTRY_DIALOG_SETUP, VN_CUS_STATE_DIALOG_SETUP))
                   ? fail()
                   : VN_CUS_NEEDS_NOTHING;
    }

    vn_CusNeed showDialog()
    {
        if (const vn_CusNeed need = runCommands([](int type) { return type == VN_CUS_DIALOG; }))
            return need;
        // Stays true if the dialog ended with a failure. Once it was accepted, giving up a later
        // pick no longer calls the cleanup function.
        isSetUp = isSetUp && result < 0;
        return VN_CUS_NEEDS_NOTHING;
    }

    vn_CusNeed pick()
    {
        if (!picker->goToNextPick())
            return fail();
        if (picker->isComplete())
            return VN_CUS_NEEDS_NOTHING;
        wanted = picker->wanted();
        return VN_CUS_NEEDS_ELEMENT;
    }

    vn_CusNeed fail()
    {
        // Returning no need lets work go on to its loop condition, which sees the negative result
        // and ends the steps.
        result = -1;
        return VN_CUS_NEEDS_NOTHING;
    }

    void abandon()
    {
        // The cleanup function comes first, while the lines, the icon and the shared object still
        // exist, and closing comes last. The flags limit this to what the run has reached.
        if (isSetUp)
            vn_cusCall(effect, VN_CUS_ENTRY_CLEANUP, VN_CUS_STATE_REMOVE);
        if (isOpen)
            vn_cusFreeLines(effect->dsoData);
        // The exchange keeps the effect from pointing to an icon that is given up.
        abandonIcon(std::exchange(effect->icon, nullptr));
        if (isOpen)
            vn_cusEffectClose(effect);
    }

    // Keep this order: members are initialised as they are declared, and picksBeforeDialog is
    // computed from hasDialog.
    const bool hasDialog, picksBeforeDialog;
    size_t step = 0;
    bool isOpen = false;
    bool isSetUp = false; // for a dialog that the user hasn't accepted yet
    // Empty until open has made the lines that it fills.
    std::optional<Picker> picker;
};

} // namespace

std::unique_ptr<vn_EffectRun> vn_cusBeginDsoRun(__VN_CustomStatus *module, custom_effect_list_struct *effect,
                                                const vn_EffectStart &start)
{
    return std::make_unique<DsoRun>(module, effect, start);
}
