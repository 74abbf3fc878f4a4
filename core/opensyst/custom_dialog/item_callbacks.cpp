// Callbacks of an effect in a shared object for the items of its open dialog. They are called when the user changes an
// item, and while a slider is dragged.

#include <stdlib.h>

#include <utility>

#include "core/dialog/value_dialog.h"
#include "core/opensyst/custom_dialog/dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"

// Keeps a linked list of callbacks for each item of an effect's dialog and calls them in the order
// they were added. The lists live in dsoData from vn_cusMakeItemCallbacks until
// vn_cusFreeItemCallbacks. A callback may add or remove callbacks while a round is running; the
// shared pending pointer, which names the next one to call, is corrected by those functions so
// that the round never follows a freed entry.
vn_CusDialogRun vn_cusDialogRun;

bool vn_cusMakeItemCallbacks(VN_CustomDialog *dialog)
{
    if (!dialog->dialog)
        return true;

    auto *data = static_cast<VN_CustomDialogDsoData *>(VN_calloc(1, sizeof(VN_CustomDialogDsoData)));
    if (!data)
        return false;
    data->currentItem = -1;
    data->callbacks = static_cast<custom_item_callback_struct **>(
        VN_calloc(unsigned(dialog->dialog->nitems) + 1, sizeof(custom_item_callback_struct *)));
    dialog->dsoData = data;
    dialog->dialog->customFlag = 1;
    // On failure dsoData stays attached without lists. listOf copes with that, and
    // vn_cusFreeItemCallbacks releases it.
    return data->callbacks != nullptr;
}

void vn_cusFreeItemCallbacks(VN_CustomDialog *dialog)
{
    // The entries must go before the array that holds their lists.
    for (int item = 1; dialog->dialog && item <= dialog->dialog->nitems; ++item)
        VN_cusDialogItemCallbackRemoveAll(dialog, item);
    if (dialog->dsoData)
        free(dialog->dsoData->callbacks);
    // Clearing the pointer makes a second call harmless.
    free(std::exchange(dialog->dsoData, nullptr));
}

// Returns the list of callbacks of an item, or null.
static custom_item_callback_struct **listOf(const VN_CustomDialog *dialog, int item)
{
    const VN_CustomDialogDsoData *data = dialog ? dialog->dsoData : nullptr;
    // Items count from 1 but the array from 0, so item 1 has list 0.
    return data && data->callbacks && vn_dialogItem(dialog->dialog, item) ? &data->callbacks[item - 1]
                                                                          : nullptr;
}

int VN_cusDialogItemCallbackAdd(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data)
{
    custom_item_callback_struct **link = listOf(dialog, item);
    if (!link || !function)
        return VN_ERR_BAD_ARGUMENT;
    auto *callback =
        static_cast<custom_item_callback_struct *>(VN_calloc(1, sizeof(custom_item_callback_struct)));
    if (!callback)
        return VN_ERR_MEMORY;

    *callback = {function, data, nullptr};
    // Appending at the end keeps the order of the calls.
    while (*link)
        link = &(*link)->next;
    *link = callback;
    // A callback that is added during the last call for this item is called in the same round.
    if (dialog->dsoData->currentItem == item && !dialog->dsoData->pending)
        dialog->dsoData->pending = callback;
    return 0;
}

static void removeAt(VN_CustomDialog *dialog, custom_item_callback_struct **link)
{
    // If the next callback to be called is removed, the round goes on with its successor: when A
    // removes B from A, B, C, pending moves to C.
    custom_item_callback_struct *removed = std::exchange(*link, (*link)->next);
    if (dialog->dsoData->pending == removed)
        dialog->dsoData->pending = removed->next;
    free(removed);
}

int VN_cusDialogItemCallbackRemove(VN_CustomDialog *dialog, int item, VN_CustomItemFunc function, void *data)
{
    custom_item_callback_struct **link = listOf(dialog, item);
    if (!link || !function)
        return VN_ERR_BAD_ARGUMENT;
    // Function and data must both match. Of equal entries only the first is removed.
    while (*link && ((*link)->function != function || (*link)->data != data))
        link = &(*link)->next;
    if (*link)
        removeAt(dialog, link);
    return 0;
}

int VN_cusDialogItemCallbackRemoveAll(VN_CustomDialog *dialog, int item)
{
    custom_item_callback_struct **link = listOf(dialog, item);
    if (!link)
        return VN_ERR_BAD_ARGUMENT;
    while (*link)
        removeAt(dialog, link);
    return 0;
}

int VN_cusDialogGetDirtyFlag(const VN_CustomDialog *dialog)
{
    return dialog && dialog->dsoData ? dialog->dsoData->dirty : 0;
}

void VN_cusDialogSetDirtyFlag(VN_CustomDialog *dialog, int dirty)
{
    if (dialog && dialog->dsoData)
        dialog->dsoData->dirty = dirty;
}

int vn_cusItemChanged(custom_effect_list_struct *effect, int item)
{
    custom_item_callback_struct **list = listOf(&effect->dialog, item);
    VN_CustomDialogDsoData *data = effect->dialog.dsoData;
    // A callback that changes an item would otherwise start a new round and overwrite pending and
    // currentItem of the running one.
    if (!list || data->currentItem >= 0) // no nested calls
        return VN_CUS_FINE;

    int answer = VN_CUS_FINE;
    data->currentItem = item;
    for (data->pending = *list; data->pending && !vn_cusIsRefusal(answer);) {
        // Copied, and pending moved on before the call, because the callback may remove itself and
        // free its entry.
        const custom_item_callback_struct callback = *data->pending;
        data->pending = callback.next;
        answer = vn_cusCallItem(effect, callback, item, vn_cusDialogRun.edit);
    }
    data->pending = nullptr;
    data->currentItem = -1;
    // Only a refusal is stored, so a later success doesn't erase an earlier error.
    if (vn_cusIsRefusal(answer))
        vn_cusDialogRun.answer = answer;
    return answer;
}

int VN_cusHandleDragEvents(__VN_Dialog *dialog, int index)
{
    custom_effect_list_struct *effect = vn_cusDialogEffect;
    const VN_Scroll *item = vn_dialogItem(dialog, index + 1);
    // Only sliders and arrows of the effect's own open dialog are handled.
    if (!effect || effect->dialog.dialog != dialog || !item ||
        (!vn_dataOf<VN_SliderData>(item) && !vn_dataOf<VN_ArrowData>(item)))
        return 0;
    vn_cusItemChanged(effect, index + 1);
    return 1;
}
