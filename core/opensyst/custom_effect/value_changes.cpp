// Finds the values of effects that have changed since the last evaluation, and calls their callbacks.

#include "core/opensyst/custom_effect/value_changes.h"

#include <stdlib.h>

#include <utility>

#include "core/anim/custom_value.h"
#include "core/anim/expression.h"
#include "core/anim/fcurve.h"
#include "core/anim/fcurve_types.h"
#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/scene_hooks.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/text.h"

// ---- Callbacks

int VN_customValueCallbackAdd(custom_value_struct *value, int dictIndex, int grafIndex,
                              custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data)
{
    if (!value || !effect || !function)
        return VN_ERR_BAD_ARGUMENT;
    auto *callback =
        static_cast<custom_value_callback_struct *>(VN_calloc(1, sizeof(custom_value_callback_struct)));
    if (!callback)
        return VN_ERR_MEMORY;

    *callback = {dictIndex, grafIndex, effect, function, data, /*next=*/nullptr};
    // New callbacks go to the end, so they are called in the order in which they were added.
    // Adding the same one twice gives two entries.
    custom_value_callback_struct **end = &value->callbacks;
    while (*end)
        end = &(*end)->next;
    *end = callback;
    // Must match the number of entries in all lists, since vn_cusTellChanges looks for changes
    // only while it is above 0.
    ++VN_cusValNumCallback;
    return 0;
}

// Removes the callbacks for which test(callback) is true.
template <class Test>
static bool removeCallbacks(custom_value_struct *value, Test test)
{
    bool isAnyRemoved = false;
    // `link` is the address of the pointer that leads to the entry, so the first entry is removed
    // in the same way as the others.
    for (custom_value_callback_struct **link = &value->callbacks; *link;) {
        if (!test(**link)) {
            link = &(*link)->next;
            continue;
        }
        // After this, `link` already leads to the following entry and must not be moved on.
        custom_value_callback_struct *removed = std::exchange(*link, (*link)->next);
        // callCallbacks may be in the middle of this list. Without this step it would go on with
        // an entry that has been freed.
        if (value->pending == removed)
            value->pending = removed->next;
        free(removed);
        --VN_cusValNumCallback;
        isAnyRemoved = true;
    }
    return isAnyRemoved;
}

int VN_customValueCallbackRemove(custom_value_struct *value, int dictIndex, int grafIndex,
                                 custom_effect_list_struct *effect, VN_CustomValueFunc function, void *data)
{
    // All five fields have to agree. Equal entries are removed together, and an error is returned
    // if there was none or the value is null.
    const bool found = value && removeCallbacks(value, [=](const custom_value_callback_struct &one) {
                           return one.dictIndex == dictIndex && one.grafIndex == grafIndex &&
                                  one.effect == effect && one.function == function && one.data == data;
                       });
    return found ? 0 : VN_ERR_BAD_ARGUMENT;
}

void vn_cusForgetCallbacks(custom_effect_list_struct *effect)
{
    // The effect's own values are handled separately, because VN_cusDeleteIcon has already taken
    // it out of the list that the walk below goes through.
    for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
        removeCallbacks(value, [](const auto &) { return true; });
    vn_cusEachInstance([=](__VN_CustomStatus *, custom_effect_list_struct *other) {
        // Values of other effects keep their callbacks, except those that would be called with the
        // effect that is going away.
        for (custom_value_struct *value = other->dialog.values.next; value; value = value->next)
            removeCallbacks(value, [=](const auto &one) { return one.effect == effect; });
    });
}

// A callback may remove itself or others, so the next one is stored in `pending`, which a removal updates.
static void callCallbacks(custom_value_struct *value)
{
    for (value->pending = value->callbacks; value->pending;) {
        // Copied because the call may free the entry, while `effect` is still needed afterwards.
        // `pending` moves on before the call for the same reason. With entries A and B, if A
        // removes B, `pending` goes from B to null and the loop ends.
        const custom_value_callback_struct callback = *value->pending;
        value->pending = value->pending->next;
        // Tested for each entry, since a refusal from an earlier one may have disabled the same
        // effect.
        if (callback.effect->disabled)
            continue;

        // Disables the effect that the callback was registered for, which need not be the one that
        // owns the value.
        if (vn_cusIsRefusal(vn_cusCallValue(callback, value->name)))
            vn_cusDisable(callback.effect);
    }
}

// ---- Changes

void vn_cusCurveChanged(const fcurve *curve)
{
    vn_cusEachInstance([=](__VN_CustomStatus *, custom_effect_list_struct *effect) {
        if (!vn_customValueWithCurve(effect->dialog.values.next, curve))
            return;
        // Only the icon whose effect owns this curve is marked, so that its element is evaluated
        // again.
        if (__VN_Elem *icon = vn_elementOf(effect->icon))
            VN_elemdictSetDirty(icon, 1);
    });
}

enum { DEEPEST = 17 }; // levels of expressions that read expressions

// Returns the data of an expression's relation to one of its elements. All relations of an expression begin at the
// element that it sets, and share a serial number. The relation to the expression itself holds the parameter that is
// set, the others hold the parameters that are read. index -1: any
static const VN_ExprRelData *linkData(const __VN_Elem *driven, int serial, int chapter, int index)
{
    if (driven)
        for (const VN_ARelation &rel : vn_relations(driven->forward)) {
            if (rel.id == VN_REL_EXPRESSION_LINK && rel.serial == serial && rel.chapter == chapter &&
                (index < 0 || rel.elem == index))
                return static_cast<const VN_ExprRelData *>(rel.data);
        }
    return nullptr;
}

static bool noteChange(const __VN_Elem *icon, const char *name)
{
    custom_value_struct *value = VN_cusFetchCustomValue(vn_modelOf(icon), name, /*fcv=*/nullptr);
    // True only if the value exists and wasn't marked yet. markReaders goes on only then, so a
    // value reached in two ways is followed once, and a circle of custom values comes to an end.
    return value && !std::exchange(value->changed, 1);
}

// Marks the values that are set by expressions which read this parameter.
static void markReaders(int chapter, int index, int fcvType, const char *name = nullptr, int depth = 0)
{
    VN_ElemDict *dict = vn_currentDict();
    const __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    // Stops circles that pass through ordinary parameters, which carry no mark. Depths 0 to 16 are
    // searched, and a call with depth 17 returns at once.
    if (depth < DEEPEST && elem)
        for (const VN_ARelation &rel : vn_relations(elem->backward)) {
            if (rel.id != VN_REL_EXPRESSION_LINK)
                continue;
            const __VN_Elem *target = vn_elementAt(dict, rel);
            // The backward relation shows only that some expression on `target` is linked to this
            // element. Which parameter it reads is in the forward relation with the same serial
            // number.
            const VN_ExprRelData *read = linkData(target, rel.serial, chapter, index);
            const bool isCustom = fcvType == VN_FCV_CUSTOM_VALUE;
            // Custom values all share one fcvType, so they are told apart by name. For other
            // parameters the type is enough.
            if (!read || read->fcvType != fcvType || (isCustom && !vn_textsEqual(read->customName, name)))
                continue;

            const VN_ExprRelData *driven = linkData(target, rel.serial, chapters::expressions, /*index=*/-1);
            // Only custom values of models can be marked. Other parameters are followed without a
            // mark, because a custom value may depend on them further on. If a curve moves a model
            // and an expression derives the value X from that, X is marked here, and the next
            // level looks for expressions that read X.
            if (driven && (driven->fcvType != VN_FCV_CUSTOM_VALUE || rel.chapter != chapters::models ||
                           noteChange(target, driven->customName)))
                markReaders(rel.chapter, rel.elem, driven->fcvType, driven->customName, depth + 1);
        }
}

static void markReadersOfCurves()
{
    for (const __VN_Elem *elem : vn_liveElements(vn_currentDict()->chapters[chapters::animation])) {
        // VN_fcurveDirty counts the changed curves that are still to be found, so the search ends
        // with the last one instead of going through the whole chapter.
        if (VN_fcurveDirty <= 0)
            return;
        fcurve *curve = elem->hierRoot != elem->index ? vn_curveOf(elem) : nullptr;
        if (!curve || !curve->changed)
            continue;
        curve->changed = 0;
        --VN_fcurveDirty;
        // The backward relations lead to the elements that the curve drives. Its type names the
        // parameter, and expressions that read that parameter are searched from there.
        for (const VN_ARelation &rel : vn_relations(elem->backward)) {
            if (rel.chapter != chapters::animation)
                markReaders(rel.chapter, rel.elem, curve->type);
        }
    }
}

void vn_cusTellChanges()
{
    if (VN_cusValNumCallback > 0) {
        // Curves in the dictionary come first, then the curves that belong to the effects' values.
        // Both only set marks; no callback runs yet.
        markReadersOfCurves();
        vn_cusEachInstance([](__VN_CustomStatus *, custom_effect_list_struct *effect) {
            for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
                if (value->fcv[0] && std::exchange(value->fcv[0]->changed, 0)) {
                    // Marked directly rather than through noteChange, so the readers are followed
                    // even if an expression has marked this value before.
                    value->changed = 1;
                    markReaders(chapters::models, vn_edModelIndex(effect->icon), VN_FCV_CUSTOM_VALUE,
                                value->name);
                }
        });
        // A second walk, so that all marks are set before the first callback runs. A value that
        // changed in several ways is told once. Its mark is cleared before its callbacks are
        // called, so a mark set meanwhile isn't lost.
        vn_cusEachInstance([](__VN_CustomStatus *, custom_effect_list_struct *effect) {
            for (custom_value_struct *value = effect->dialog.values.next; value; value = value->next)
                if (std::exchange(value->changed, 0))
                    callCallbacks(value);
        });
    }
    // Done even if there are no callbacks, so the counts start from zero for the next evaluation.
    VN_fcurveDirty = VN_cusFcurveDirty = 0;
}
