/*
 * Copies, searches and frees linked lists of parameter values together with the f-curves they own.
 * The list copy goes through copyOf one node at a time, which gives each copy its own strings and
 * curves, so original and copy are disposed of separately.
 */
#include "core/anim/custom_value.h"

#include <stdlib.h>

#include <algorithm>
#include <iterator>

#include "core/anim/fcurve.h"
#include "core/system/alloc.h"
#include "core/system/text.h"

int32_t VN_cusValNumCallback = 0;

// Only colours have more than one curve.
static int nbCurves(const custom_value_struct *value)
{
    return value->type == VN_CUSTOM_COLOUR ? 4 : 1;
}

// Callbacks aren't copied: the init function of a copied effect registers its own.
static custom_value_struct *copyOf(const custom_value_struct *value)
{
    auto *copy = static_cast<custom_value_struct *>(VN_calloc(1, sizeof(custom_value_struct)));
    if (!copy)
        return nullptr;

    *copy = *value;
    // The assignment above also copied the original's pointers, so each is cleared or replaced
    // before use.
    copy->next = nullptr;
    copy->callbacks = copy->pending = nullptr;
    copy->name = stringCopy(value->name);
    copy->text = stringCopy(value->text);
    std::fill(std::begin(copy->fcv), std::end(copy->fcv), nullptr);
    for (int i = 0; i < nbCurves(value); ++i)
        if (value->fcv[i]) {
            copy->fcv[i] = VN_fcurveAllocate(/*type=*/0, copy);
            VN_fcurveTransfer(value->fcv[i], copy->fcv[i]);
            copy->fcv[i]->owner = copy;
        }
    return copy;
}

custom_value_struct *vn_customValueListCopy(custom_value_struct *first)
{
    // end points to the link to fill next, which keeps the order. If an allocation fails, the
    // copies made so far are returned.
    custom_value_struct *copies = nullptr, **end = &copies;
    for (; first; first = first->next) {
        *end = copyOf(first);
        if (!*end)
            break;
        end = &(*end)->next;
    }
    return copies;
}

custom_value_struct *vn_customValueWithCurve(custom_value_struct *first, const fcurve *curve)
{
    // curve mustn't be null: it would match the first value with an empty slot.
    while (first && std::find(std::begin(first->fcv), std::end(first->fcv), curve) == std::end(first->fcv))
        first = first->next;
    return first;
}

void vn_customValueListDispose(custom_value_struct *first)
{
    while (first) {
        custom_value_struct *next = first->next;
        for (fcurve *&curve : first->fcv)
            if (curve)
                VN_fcurveRemove(&curve);
        free(first->name);
        free(first->text);
        free(first);
        first = next;
    }
}
