// What a custom effect can ask about the call that it is in

#include "sceneapi/context.h"

#include <algorithm>
#include <string>

#include "core/anim/custom_value.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dso.h"
#include "core/opensyst/custom_effect.h"
#include "core/system/errors.h"
#include "sceneapi/accessor.h"
#include "sceneapi/types.h"

// Answers the questions of a custom effect about the call that it is in: its state, arguments,
// results, instance data, dialog and icon. Most functions go through withEffect, which demands an
// effect with loaded data; those that need less check the context themselves. Lists are copied by
// fill, which never writes more than the caller has room for or than exists. An icon is hidden
// from the argument functions but has its own getter. New results are added only during certain
// entry calls, after checks against the relation dictionary.
static int internalError(int line)
{
    return VN_error(VN_ERR_INTERNAL, "dialog/context", line);
}

// Calls work(effect, data) for a context that has both.
template <class Work>
static int withEffect(const char *function, const __VN_CustomContext *context, qln_Argument out, Work work)
{
    // The receiver is checked here too, so the lambdas can write through it without testing it
    // again.
    if (const int status = qln_refuseNull(function, {{context, "context:"}, out}))
        return status;
    // A missing effect or missing data is reported as an internal error, since the caller can't
    // cause it through the arguments. The order matters: dsoData is read through effect.
    if (!context->effect || !context->effect->dsoData)
        return internalError(__LINE__);
    // The data is passed without const even though the context is const, because constness doesn't
    // reach through its pointers. That is what lets the setters below change it.
    return work(*context->effect, *context->effect->dsoData);
}

// The number of arguments that effects don't get to see: the last one is the icon, if there is one.
static int nbHidden(const custom_effect_list_struct &effect)
{
    // The comparison converts to 1 with an icon and 0 without, so it can be subtracted directly.
    return effect.icon != nullptr;
}

static int sum(const int32_t *occurrences, int lines)
{
    int count = 0;
    for (int i = 0; i < lines; ++i)
        count += occurrences[i];
    return count;
}

// Fills in as many items as exist and fit.
template <class Item, class Next>
static int fill(int count, int existing, const char *complaint, Item *items, Next next)
{
    // A wrong count is an error but doesn't stop the copy. With 3 existing items, a count of 5
    // writes 3 and a count of 2 writes 2, and both return the error.
    const int status = count == existing ? 0 : VN_error(QLN_ERR_COUNT, complaint);
    // The inner max keeps the upper bound from falling below 0, which std::clamp requires. A
    // negative count writes nothing.
    std::generate_n(items, std::clamp(count, 0, std::max(existing, 0)), next);
    return status;
}

int QLN_customContextGetState(const __VN_CustomContext *context, VN_CusCallState *state)
{
    // The state lies in the context itself, so this also works for a context without an effect.
    if (const int status =
            qln_refuseNull("QLN_customContextGetState():", {{context, "context:"}, {state, "state:"}}))
        return status;
    *state = context->state;
    return 0;
}

int QLN_customContextGetNbArgumentLines(const __VN_CustomContext *context, int *nbargLines)
{
    return withEffect("QLN_customContextGetNbArgumentLines():", context, {nbargLines, "nbargLines:"},
                      [=](const auto &effect, const VN_CustomDsoData &data) {
                          *nbargLines = std::max(data.nbArgLines - nbHidden(effect), 0);
                          return 0;
                      });
}

int QLN_customContextGetArgumentOccurrences(const __VN_CustomContext *context, int count, int *occurrences)
{
    return withEffect("QLN_customContextGetArgumentOccurrencess():", context, {occurrences, "occurrences:"},
                      [=](const auto &effect, const VN_CustomDsoData &data) {
                          // The lambda below advances this pointer on each call. It holds the
                          // pointer by reference, which is fine because fill finishes before the
                          // variable goes out of scope.
                          const int32_t *next = data.argOccurrences;
                          // The hidden line is the last one, so lowering the count is enough to
                          // leave it out.
                          return fill(count, data.nbArgLines - nbHidden(effect),
                                      "QLN_customContextGetArgumentOccurrencess(): Incorrect size given",
                                      occurrences, [&] { return *next++; });
                      });
}

int QLN_customContextGetNbArguments(const __VN_CustomContext *context, int *nbargs)
{
    return withEffect("QLN_customContextGetNbArguments():", context, {nbargs, "nbargs:"},
                      [=](const auto &effect, const VN_CustomDsoData &data) {
                          *nbargs = std::max(sum(data.argOccurrences, data.nbArgLines) - nbHidden(effect), 0);
                          return 0;
                      });
}

// Returns the next element of a list. Lines without elements have empty places in the list, which are skipped.
template <class Elems>
static auto nextFilled(Elems *elems)
{
    // The copy of the pointer inside the lambda moves along the list, hence mutable. There is no
    // test for the end of the list: the caller must not ask for more elements than nbFilled
    // counts, and fill's limit sees to that.
    return [elems]() mutable {
        while (elems->elemid < 0)
            ++elems;
        return *elems++;
    };
}

static int nbFilled(const VN_CustomElem *elems, int count)
{
    // Counts by the same rule that nextFilled skips by, a negative elemid being an empty place.
    // The two must stay in step, or the copy would run past the end.
    return int(std::count_if(elems, elems + count, [](const VN_CustomElem &one) { return one.elemid >= 0; }));
}

int QLN_customContextGetArguments(const __VN_CustomContext *context, int count, QLN_Elem *args)
{
    return withEffect("QLN_customContextGetArguments():", context, {args, "args:"},
                      [=](const auto &effect, const VN_CustomDsoData &data) {
                          // With ids 4, -1, 7, 9 and an icon, three places are filled and two are
                          // visible, so the caller gets 4 and 7 and the reading stops before the
                          // icon.
                          const int existing = nbFilled(data.args, data.nbArgs) - nbHidden(effect);
                          return fill(count, existing, "Incorrect ARG count given", args,
                                      nextFilled(data.args));
                      });
}

int QLN_customContextGetNbResultLines(const __VN_CustomContext *context, int *nbresLines)
{
    // Results have no hidden last line, so unlike the argument counts these are not reduced.
    return withEffect("QLN_customContextGetNbResultLines():", context, {nbresLines, "nbresLines:"},
                      [=](const auto &, const VN_CustomDsoData &data) {
                          *nbresLines = data.nbResLines;
                          return 0;
                      });
}

int QLN_customContextGetResultOccurrences(const __VN_CustomContext *context, int count, int *occurrences)
{
    return withEffect("QLN_customContextGetResultOccurrencess():", context, {occurrences, "occurrences:"},
                      [=](const auto &, const VN_CustomDsoData &data) {
                          const int32_t *next = data.resOccurrences;
                          return fill(count, data.nbResLines,
                                      "QLN_customContextGetResultOccurrencess(): Incorrect size given",
                                      occurrences, [&] { return *next++; });
                      });
}

int QLN_customContextGetNbResults(const __VN_CustomContext *context, int *nbres)
{
    return withEffect("QLN_customContextGetNbResults():", context, {nbres, "nbres:"},
                      [=](const auto &, const VN_CustomDsoData &data) {
                          *nbres = sum(data.resOccurrences, data.nbResLines);
                          return 0;
                      });
}

int QLN_customContextGetResults(const __VN_CustomContext *context, int count, QLN_Elem *res)
{
    return withEffect("QLN_customContextGetResults():", context, {res, "res:"},
                      [=](const auto &, const VN_CustomDsoData &data) {
                          // The total of filled places is used rather than nbResults, as empty
                          // places are skipped in the copy.
                          return fill(count, nbFilled(data.results, data.nbResults),
                                      "Incorrect RES count given", res, nextFilled(data.results));
                      });
}

int QLN_customContextGetCurrentResultIndex(const __VN_CustomContext *context, int *resIndex)
{
    // The index is in the context, but the call still fails without an effect and its data.
    return withEffect("QLN_customContextGetCurrentResultIndex():", context, {resIndex, "resIndex:"},
                      [=](const auto &, const auto &) {
                          *resIndex = context->resultIndex;
                          return 0;
                      });
}

int QLN_customContextGetInstanceData(const __VN_CustomContext *context, void **instdata)
{
    return withEffect("QLN_customContextGetInstanceData():", context, {instdata, "instdata:"},
                      [=](const auto &, const VN_CustomDsoData &data) {
                          *instdata = data.instanceData;
                          return 0;
                      });
}

int QLN_customContextSetInstanceData(const __VN_CustomContext *context, void *instdata)
{
    return withEffect("QLN_customContextSetInstanceData():", context, {instdata, "instdata:"},
                      [=](const auto &, VN_CustomDsoData &data) {
                          // Only the pointer is stored. The memory stays the effect's own and must
                          // remain valid for as long as later calls may fetch it.
                          data.instanceData = instdata;
                          return 0;
                      });
}

int QLN_customContextGetCustomValueList(const __VN_CustomContext *context, custom_value_struct **val)
{
    // Needs the effect but not its data, so withEffect would refuse too much here.
    if (const int status =
            qln_refuseNull("QLN_customContextGetCustomValueList():", {{context, "context:"}, {val, "val:"}}))
        return status;
    if (!context->effect)
        return internalError(__LINE__);
    *val = context->effect->dialog.values.next;
    return 0;
}

int QLN_customContextGetDialog(const __VN_CustomContext *context, VN_CustomDialog **dialog)
{
    if (const int status =
            qln_refuseNull("QLN_customContextGetDialog():", {{context, "context:"}, {dialog, "dialog:"}}))
        return status;
    // The caller gets a pointer to the dialog inside the effect, not a copy, so it must not
    // outlive the effect.
    if (!context->effect)
        return internalError(__LINE__);
    *dialog = &context->effect->dialog;
    return 0;
}

int QLN_customContextGetIcon(const __VN_CustomContext *context, QLN_Elem *icon)
{
    if (const int status =
            qln_refuseNull("QLN_customContextGetIcon():", {{context, "context:"}, {icon, "icon:"}}))
        return status;
    if (!context->effect)
        return internalError(__LINE__);
    // Having no icon is an ordinary case with its own error, kept apart from the internal error
    // for an icon whose index can't be found.
    if (!context->effect->icon)
        return VN_error(VN_ERR_NOT_SUPPORTED, "QLN_customContextGetIcon(): Non-persistent custom effect");
    const int index = vn_edModelIndex(context->effect->icon);
    if (index < 0)
        return internalError(__LINE__);
    // The handle is built with the context's own dictionary index, so it doesn't depend on which
    // scene is current.
    QLN_elemInit(icon, context->dictIndex, chapters::models, index, VN_RELGR_OTHER);
    return 0;
}

// ---- New results

static bool maySetResult(int entry)
{
    return entry == VN_CUS_ENTRY_OLD_INIT || entry == VN_CUS_ENTRY_DIALOG_SETUP ||
           entry == VN_CUS_ENTRY_ITEM_OF_NEW || entry == VN_CUS_ENTRY_INIT;
}

// The same element goes to all lines of its result, which differ in their relation groups.
static int addResult(const custom_effect_list_struct &effect, VN_CustomDsoData &data, int line,
                     const QLN_Elem &res)
{
    // This is the dictionary index of the operator's first line; adding a line number gives the
    // entry for that line.
    const int first = VN_reldictGetRelIndexFromName(&VN_RD, effect.module->name, effect.name);
    if (first < 0)
        return VN_error(VN_ERR_NOT_SUPPORTED, "QLN_customContextSetResult: No operator definition");
    int start = 0;
    // Finds the first line of the result that contains the given line. If results span 1, 2 and 1
    // lines and line is 2, start goes from 0 to 1 and stays there, as the next result begins at 3.
    // The test next > start ends the loop if the dictionary reports no instances.
    for (int next;
         (next = start + VN_reldictGetNbResInstances(&VN_RD, first + start)) <= line && next > start;)
        start = next;

    const int rule = first + start;
    // The occurrences of the first line stand for the whole result, since all its lines are filled
    // together. With a maximum of 1 and one element present, another is refused.
    if (VN_reldictGetMaxFanout(&VN_RD, rule, /*result=*/1) <= data.resOccurrences[start])
        return VN_error(VN_ERR_NOT_SUPPORTED,
                        "QLN_customContextSetResult: Exceeding max allowable occurrences");
    if (!VN_reldictIsNewSrc(&VN_RD, rule))
        return VN_error(VN_ERR_NOT_SUPPORTED,
                        "QLN_customContextSetResult: Setting a result not declared as NEWRES");
    // Last of the checks that come before any change: up to here a refusal leaves the results
    // untouched.
    if (VN_reldictGetChap(&VN_RD, rule, /*result=*/1) != res.chapid)
        return VN_error(VN_ERR_BAD_ARGUMENT, "QLN_customContextSetResult: Incorrect chapter for new result");

    for (int i = 0; i < VN_reldictGetNbResInstances(&VN_RD, rule); ++i) {
        QLN_Elem elem = res;
        elem.groupid = VN_reldictOpParamInstanceGetGrp(&VN_RD, rule, i, /*result=*/1);
        // The count and the list are passed by address and may change, so don't hold on to
        // data.results across this call. If it fails on a later line, the lines before it keep
        // their new element.
        if (!VN_cusParamAdd(&elem, start + i, data.nbResLines, data.resOccurrences, &data.nbResults,
                            &data.results))
            return internalError(__LINE__);
    }
    return 0;
}

int QLN_customContextSetResult(const __VN_CustomContext *context, int line, const QLN_Elem *res)
{
    return withEffect("QLN_customContextSetResult():", context, {res, "res:"},
                      [=](const custom_effect_list_struct &effect, VN_CustomDsoData &data) {
                          // The entry is tested first, so a call at the wrong time gets this
                          // message even if its line is wrong too.
                          if (!maySetResult(context->entry))
                              return VN_error(
                                  VN_ERR_NOT_SUPPORTED,
                                  "QLN_customContextSetResult called from other than the init or dialog "
                                  "setup functions or a setup callback ");
                          // Protects the reads of resOccurrences in addResult, where start never
                          // exceeds line.
                          if (line < 0 || line >= data.nbResLines)
                              return VN_error(VN_ERR_BAD_ARGUMENT, "Invalid index number.");
                          return addResult(effect, data, line, *res);
                      });
}
