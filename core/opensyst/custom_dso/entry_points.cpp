// Finds the functions of an effect's shared object by the names in its description, and calls them with a context, or
// in the older form with values and elements.

#include <unistd.h>

#include <string>

#include "core/anim/custom_value.h"
#include "core/opensyst/custom_dialog.h"
#include "core/opensyst/custom_dso/dso.h"
#include "core/opensyst/custom_dso/guard.h"
#include "core/opensyst/custom_effect/program.h"
#include "core/system/errors.h"
#include "core/system/memory_refusals.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "core/system/thread.h"
#include "platform/gl/no_input.h"

using ContextFunc = int (*)(const __VN_CustomContext *);
using ListFunc = int (*)(custom_value_struct *, int nbArgs, VN_CustomElem *, int nbResults, VN_CustomElem *,
                         void **instanceData);

static dynamic_symbol *symbolOf(const custom_effect_list_struct *effect, int entry)
{
    dynamic_symbol *symbol = vn_cusIsDso(effect) ? effect->dsoData->link->symbols.first : nullptr;
    while (symbol && symbol->type != entry)
        symbol = symbol->next;
    return symbol;
}

static void *addressOf(const custom_effect_list_struct *effect, int entry)
{
    const dynamic_symbol *symbol = symbolOf(effect, entry);
    return symbol ? symbol->address : nullptr;
}

// Looks up all functions named in the description. The effect doesn't run if one is missing.
static bool findFunctions(custom_effect_list_struct *effect)
{
    dynamic_link *link = effect->dsoData->link;
    for (dynamic_symbol *symbol = link->symbols.first; symbol; symbol = symbol->next)
        if (VN_dynalinkResolveSymbol(link->handle, symbol->name, &symbol->address) != 0) {
            vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s: %s isn't in %s", effect->name, symbol->name,
                            link->path);
            return false;
        }
    effect->dsoData->update = reinterpret_cast<ContextFunc>(addressOf(effect, VN_CUS_ENTRY_UPDATE));
    effect->dsoData->customUpdate =
        reinterpret_cast<decltype(effect->dsoData->customUpdate)>(addressOf(effect, VN_CUS_ENTRY_OLD_UPDATE));
    return true;
}

bool vn_cusEffectOpen(custom_effect_list_struct *effect)
{
    dynamic_link *link = effect->dsoData->link;
    const std::string beside = std::string(effect->folder) + "/" + link->path;
    const bool isBeside = access(beside.c_str(), R_OK) == 0;
    void *handle;
    if (VN_dynalinkLoad(isBeside ? beside.c_str() : link->path, &handle) != 0) {
        vn_printMessage(VN_SEVERITY_ERROR,
                        "Could not load dynamic/shared library/object for custom effect %s.", effect->name);
        return false;
    }
    link->handle = handle;
    ++link->users;
    if (findFunctions(effect))
        return true;
    vn_cusEffectClose(effect);
    return false;
}

void vn_cusEffectClose(custom_effect_list_struct *effect)
{
    dynamic_link *link = effect->dsoData->link;
    if (link->users == 0)
        return;

    VN_dynalinkUnload(link->handle);
    if (--link->users > 0)
        return;
    link->handle = nullptr;
    for (dynamic_symbol *symbol = link->symbols.first; symbol; symbol = symbol->next)
        symbol->address = nullptr;
}

int vn_cusContextInit(__VN_CustomContext *context, custom_effect_list_struct *effect, int entry,
                      VN_CusCallState state, int resultIndex)
{
    *context = {};
    context->entry = entry;
    context->effect = effect;
    context->resultIndex = resultIndex;
    context->dictIndex = VN_procData->dictIndex;
    context->grafIndex = VN_procData->grafIndex;
    context->state = state;
    return 1;
}

static int callOlder(custom_effect_list_struct *effect, int entry, int resultIndex)
{
    VN_CustomDsoData &data = *effect->dsoData;
    custom_value_struct *values = effect->dialog.values.next;
    const int nbArgs = data.nbArgs - (effect->icon && data.nbArgs > 0); // the last one is the icon
    if (entry == VN_CUS_ENTRY_OLD_UPDATE)
        return data.customUpdate ? data.customUpdate(values, nbArgs, data.args, data.nbResults, data.results,
                                                     resultIndex, &data.instanceData)
                                 : VN_CUS_FINE;
    const auto function = reinterpret_cast<ListFunc>(addressOf(effect, entry));
    return function ? function(values, nbArgs, data.args, data.nbResults, data.results, &data.instanceData)
                    : VN_CUS_FINE;
}

// Returns the time limit of a call in seconds. 0: none, because the function may be waiting for the user
static double timeLimit(VN_CusCallState state)
{
    const bool asks = state == VN_CUS_STATE_CREATE || state == VN_CUS_STATE_DIALOG_SETUP ||
                      state == VN_CUS_STATE_DIALOG_EDIT || state == VN_CUS_STATE_ITEM_NEW ||
                      state == VN_CUS_STATE_ITEM_EDIT;
    return asks && !VN_standaloneRenderer ? 0 : EffectProgram::timeLimit();
}

// Calls code of the effect and returns its result, even if it crashes, hangs or throws. function: any function of its
// shared object
template <class Call>
static int callGuarded(const custom_effect_list_struct *effect, VN_CusCallState state, const void *function,
                       Call call)
{
    int answer = VN_CUS_FATAL;
    const vn_CallEnd end = vn_guardedCall(function, timeLimit(state), [&] {
        try {
            answer = call();
        } catch (const gl::NoInput &) {
            throw; // the display is gone
        } catch (const std::bad_alloc &) {
            vn_noteMemoryRefusal();
        } catch (...) {
        }
    });
    if (end != VN_CALL_RETURNED)
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s %s. It is left out.", effect->name,
                        end == VN_CALL_CRASHED ? "has crashed" : "takes too long");
    else if (answer == VN_CUS_FATAL)
        vn_printMessage(VN_SEVERITY_ERROR, "Custom effect %s reported unrecoverable error.", effect->name);
    return answer;
}

int vn_cusCall(custom_effect_list_struct *effect, VN_CusEntry entry, VN_CusCallState state, int resultIndex)
{
    if (!vn_cusIsDso(effect) || !effect->dsoData->link->handle)
        return VN_CUS_FINE;

    if (const auto function = reinterpret_cast<ContextFunc>(addressOf(effect, entry))) {
        __VN_CustomContext context;
        vn_cusContextInit(&context, effect, entry, state, resultIndex);
        return callGuarded(effect, state, reinterpret_cast<const void *>(function),
                           [&] { return function(&context); });
    }
    const int older = entry == VN_CUS_ENTRY_INIT      ? VN_CUS_ENTRY_OLD_INIT
                      : entry == VN_CUS_ENTRY_UPDATE  ? VN_CUS_ENTRY_OLD_UPDATE
                      : entry == VN_CUS_ENTRY_CLEANUP ? VN_CUS_ENTRY_OLD_CLEANUP
                                                      : 0;
    const void *function = older ? addressOf(effect, older) : nullptr;
    return function
               ? callGuarded(effect, state, function, [&] { return callOlder(effect, older, resultIndex); })
               : VN_CUS_FINE;
}

int vn_cusCallItem(custom_effect_list_struct *effect, const custom_item_callback_struct &callback, int item,
                   bool edit)
{
    const int entry = edit ? VN_CUS_ENTRY_ITEM_OF_EDITED : VN_CUS_ENTRY_ITEM_OF_NEW;
    const VN_CusCallState state = edit ? VN_CUS_STATE_ITEM_EDIT : VN_CUS_STATE_ITEM_NEW;
    __VN_CustomContext context;
    vn_cusContextInit(&context, effect, entry, state, /*resultIndex=*/-1);
    return callGuarded(effect, state, reinterpret_cast<const void *>(callback.function),
                       [&] { return callback.function(&context, item, callback.data); });
}

int vn_cusCallValue(const custom_value_callback_struct &callback, const char *name)
{
    __VN_CustomContext context;
    vn_cusContextInit(&context, callback.effect, VN_CUS_ENTRY_VALUE, VN_CUS_STATE_VALUE_CHANGE,
                      /*resultIndex=*/-1);
    context.dictIndex = callback.dictIndex;
    context.grafIndex = callback.grafIndex;
    return callGuarded(callback.effect, VN_CUS_STATE_VALUE_CHANGE,
                       reinterpret_cast<const void *>(callback.function),
                       [&] { return callback.function(&context, name, callback.data); });
}
