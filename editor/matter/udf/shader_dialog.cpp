// The shader controls of the editors: each slot has a switch, a name, and buttons that choose, edit and remove. Slots
// can share the buttons. These then apply to the slot that was used last, or to the only one with a shader.

#include <stdlib.h>

#include <string>

#include "core/database/elemdict.h"
#include "core/database/elemdict/elemname.h"
#include "core/database/listnode.h"
#include "core/database/sceneelem.h"
#include "core/dialog/dialog.h"
#include "core/dialog/typed_text.h"
#include "core/matter/udf.h"
#include "core/system/errors.h"
#include "core/system/status.h"
#include "core/system/text.h"
#include "editor/database/chosen_file.h"
#include "editor/matter/udf.h"

// Finds the slot that shared buttons apply to. A single slot is always meant; otherwise the slot
// whose name field is active wins, and after that the only slot with a shader. Returns null if no
// slot qualifies. dialog->active counts from 0 and items from 1, so active 6 matches nameItem 7.
static VN_UdfUiControls *currentSlot(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count)
{
    if (count == 1)
        return controls;
    for (int i = 0; i < count; ++i)
        if (controls[i].nameItem == dialog->active + 1)
            return &controls[i];

    VN_UdfUiControls *only = nullptr;
    for (int i = 0; i < count; ++i) {
        if (!*controls[i].udfSlot)
            continue;
        if (only)
            return nullptr; // several slots have shaders, so none is meant
        only = &controls[i];
    }
    return only;
}

// True greys a button out. A removeItem of -1 means that the slot has no such button.
static void ghostButtons(__VN_Dialog *dialog, const VN_UdfUiControls &slot, bool choose, bool others)
{
    VN_setStateGhost(dialog, slot.selectItem, choose);
    VN_setStateGhost(dialog, slot.editItem, others);
    if (slot.removeItem != -1)
        VN_setStateGhost(dialog, slot.removeItem, others);
}

// withNames false leaves the name fields alone, so that names still being typed aren't
// overwritten.
static void showSlots(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count,
                      const VN_UdfUiControls *current, bool withNames)
{
    for (int i = 0; i < count; ++i) {
        __VN_UDF *instance = *controls[i].udfSlot;
        VN_setStateItem(dialog, int16_t(controls[i].activeItem), VN_udfIsActive(instance));
        if (withNames) {
            const char *name = instance ? VN_udfGetName(instance) : nullptr;
            VN_setTexed(dialog, controls[i].nameItem, name ? name : "");
        }
        if (&controls[i] != current)
            ghostButtons(dialog, controls[i], /*choose=*/true, /*others=*/true);
    }
    // This has to follow the loop: if slots share buttons, another slot would grey them out again
    // after they were enabled for the current one.
    if (current)
        ghostButtons(dialog, *current, /*choose=*/false, !*current->udfSlot);
}

// ---- Actions

static bool load(__VN_UDF *instance, const char *element, const char *path, int chapter)
{
    // The base name is an allocated string, which is needed only until the new name has been made
    // from it.
    char *base = VN_strBaseName(element);
    const std::string name = VN_elemdictGetNewName(vn_currentDict(), chapter, base);
    free(base);
    return VN_udfInitialize(instance, name.c_str(), path, chapter);
}

// The user chooses a shader file for the slot.
static void choose(const VN_UdfUiControls &slot)
{
    const int chapter = *slot.chapter;
    const auto chosen =
        vn_currentDict() ? vn_chooseElementFile(chapter, "shd", VN_DBLEVEL_DATABASES) : std::nullopt;
    if (!chosen)
        return;

    // A reference, so that the slot itself is updated. A shader already in the slot is initialized
    // again with the new file; if that fails, it is disposed of and the slot ends up empty.
    __VN_UDF *&instance = *slot.udfSlot;
    if (!instance)
        instance = VN_udfAllocate();
    if (instance && load(instance, chosen->fullName.c_str(), chosen->file.c_str(), chapter)) {
        VN_udfSetActive(instance, /*active=*/1);
    } else {
        VN_udfDispose(instance);
        instance = nullptr;
    }
}

static void removeFrom(const VN_UdfUiControls &slot)
{
    if (!*slot.udfSlot)
        return;

    VN_udfDispose(*slot.udfSlot);
    *slot.udfSlot = nullptr;
    VN_displayStatus("Shader removed.");
}

// Renames the instance of a slot, or removes it if the name was cleared.
static void storeName(__VN_Dialog *dialog, const VN_UdfUiControls &slot)
{
    const std::string name = vn_typedText(dialog, slot.nameItem);
    __VN_UDF *instance = *slot.udfSlot;
    if (name.empty()) {
        removeFrom(slot);
        return;
    }

    // An instance without a name counts as having an empty one. An unchanged name causes neither a
    // call nor a message.
    const char *former = instance ? VN_udfGetName(instance) : nullptr;
    if (instance && name != (former ? former : "")) {
        VN_udfSetName(instance, name.c_str());
        VN_displayStatus("Shader renamed.");
    }
}

static void toggle(__VN_Dialog *dialog, const VN_UdfUiControls &slot)
{
    if (*slot.udfSlot) {
        VN_udfSetActive(*slot.udfSlot, !VN_udfIsActive(*slot.udfSlot));
        return;
    }
    // Switching on an empty slot means choosing a shader for it. If the user cancels, the slot
    // stays empty.
    VN_setTexed(dialog, slot.nameItem, "");
    choose(slot);
}

// Returns the slot with this item. Only the low 16 bits of a field are the item's number.
static const VN_UdfUiControls *slotOf(const VN_UdfUiControls *controls, int count,
                                      int32_t VN_UdfUiControls::*field, int item)
{
    for (int i = 0; i < count; ++i)
        if (int16_t(controls[i].*field) == item)
            return &controls[i];
    return nullptr;
}

int VN_udfUiHandleAction(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count, int item)
{
    // Only shows the state, with the names, and stores nothing.
    if (item == -1) {
        showSlots(dialog, controls, count, currentSlot(dialog, controls, count), /*withNames=*/true);
        return 1;
    }

    // The slot is determined before the action, because the action can move the cursor or empty a
    // slot. It is determined again for the display at the end.
    const VN_UdfUiControls *current = currentSlot(dialog, controls, count);
    bool isHandled = true, withNames = false;
    if (const VN_UdfUiControls *switched = slotOf(controls, count, &VN_UdfUiControls::activeItem, item)) {
        // Has to be read before toggle(), which may fill the slot. The name of a newly chosen
        // shader must then be shown.
        withNames = !*switched->udfSlot;
        toggle(dialog, *switched);
        // Makes the shared buttons apply to this slot.
        VN_setTexedCursorPos(dialog, switched->nameItem, /*position=*/-1);
    } else if (const VN_UdfUiControls *named = slotOf(controls, count, &VN_UdfUiControls::nameItem, item)) {
        storeName(dialog, *named);
    } else if (current && item == current->selectItem) {
        choose(*current);
        withNames = true;
    } else if (current && item == current->editItem) {
        if (*current->udfSlot)
            VN_udfEditParms(*current->udfSlot);
    } else if (current && item == current->removeItem) {
        removeFrom(*current);
        withNames = true;
    } else {
        // A foreign item, such as the button that closes the dialog, still stores the name typed
        // in the current slot, but 0 tells the caller to handle the item itself.
        isHandled = false;
        if (current)
            storeName(dialog, *current);
    }

    showSlots(dialog, controls, count, currentSlot(dialog, controls, count), withNames);
    return isHandled;
}

// ---- Names when the dialog is accepted

static bool renameElement(__VN_Dialog *dialog, const VN_UdfUiControls &slot)
{
    // Renames the scene element together with its shader instance. Returns false if the element
    // has no name to change, if the field is empty or if the new name is refused.
    const char *former = slot.element->listNode ? slot.element->listNode->name : nullptr;
    const std::string typed = vn_typedText(dialog, slot.nameItem);
    if (!former || typed.empty())
        return false;
    if (typed == former)
        return true;

    // VN_edElementChangeName takes the address of the pointer, so it gets an allocated copy, and
    // whatever the pointer holds afterwards is freed below.
    char *name = stringCopy(typed.c_str());
    const bool renamed =
        VN_edElementChangeName(slot.element, *slot.chapter, slot.element->listNode->prefix, &name);
    // After a refusal the instance takes the element's present name, so that the two agree.
    VN_udfSetName(*slot.udfSlot, renamed ? typed.c_str() : slot.element->listNode->name);
    VN_statusDisplayMessage(renamed ? "Shader renamed." : "Shader NOT renamed.",
                            renamed ? VN_SEVERITY_STATUS : VN_SEVERITY_WARNING);
    free(name);
    return renamed;
}

int VN_udfUiChangeName(__VN_Dialog *dialog, VN_UdfUiControls *controls, int count)
{
    // Slots without an element or a shader are skipped. The first refusal ends the loop, and slots
    // before it keep their new names.
    for (int i = 0; i < count; ++i)
        if (controls[i].element && *controls[i].udfSlot && !renameElement(dialog, controls[i]))
            return 0;
    return 1;
}
