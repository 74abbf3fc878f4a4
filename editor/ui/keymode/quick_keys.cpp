// Quick keys: the user's table, finding a quick key by the held keys, and repeating its action.

#include "core/model/active_module.h"
#include "editor/ui/keymode/keys.h"

#include <algorithm>
#include <stdio.h>
#include <string.h>
#include <vector>

#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/log.h"
#include "editor/ui/canvas/groups.h"
#include "editor/ui/event.h"
#include "editor/ui/menu.h"
#include "editor/ui/menu/commands.h"
#include "editor/ui/module.h"
#include "editor/view/gadgets.h"
#include "platform/gl/gl.h"

// The index in this vector is the number by which other code refers to a quick key. Adding,
// deleting or clearing can move or destroy records, so pointers to them must not be kept across
// these calls.
static std::vector<VN_DirectKey> quickKeys;

int vn_quickKeyCount()
{
    return static_cast<int>(quickKeys.size());
}

VN_DirectKey *vn_quickKey(int key)
{
    // The one range check that the accessors below rely on: a wrong number gives null, which they
    // turn into a default or into doing nothing.
    return key >= 0 && key < vn_quickKeyCount() ? &quickKeys[key] : nullptr;
}

void vn_quickKeysClear()
{
    quickKeys.clear();
}

void vn_quickKeyDelete(int key)
{
    // Later keys move down by one: after deleting key 2, the former key 3 has number 2. A loop
    // that deletes several should run from the end.
    if (vn_quickKey(key))
        quickKeys.erase(quickKeys.begin() + key);
}

int VN_CreateNewUserQkey()
{
    VN_DirectKey made = {};
    // The empty sequence has its own constant, so it is set explicitly after the rest of the
    // record is zeroed.
    made.keys = vn_noKeys;
    quickKeys.push_back(made);
    return vn_quickKeyCount() - 1;
}

// ---- By index ----

static const char *textOf(int key, char (VN_DirectKey::*field)[40])
{
    // The member pointer selects the field, so that one function serves both texts. The result
    // points into the record and lasts only as long as it does.
    const VN_DirectKey *record = vn_quickKey(key);
    return record ? record->*field : nullptr;
}

static void setText(int key, char (VN_DirectKey::*field)[40], const char *text)
{
    // Each field holds 40 bytes, so a longer text is cut to 39 characters and the terminator. Null
    // is stored as an empty text.
    if (VN_DirectKey *record = vn_quickKey(key))
        snprintf(record->*field, sizeof(record->*field), "%s", text ? text : "");
}

static int numberOf(int key, int32_t VN_DirectKey::*field, int otherwise)
{
    // `otherwise` is returned only if the key does not exist; the callers pass -1, except
    // VN_getCustom, which passes 0.
    const VN_DirectKey *record = vn_quickKey(key);
    return record ? record->*field : otherwise;
}

static void setNumber(int key, int32_t VN_DirectKey::*field, int value)
{
    if (VN_DirectKey *record = vn_quickKey(key))
        record->*field = value;
}

const char *VN_getQuickDescription(int key)
{
    return textOf(key, &VN_DirectKey::description);
}

void VN_setQuickDescription(int key, const char *text)
{
    setText(key, &VN_DirectKey::description, text);
}

const char *VN_getKeyDescription(int key)
{
    return textOf(key, &VN_DirectKey::keyText);
}

void VN_setKeyDescription(int key, const char *text)
{
    setText(key, &VN_DirectKey::keyText, text);
}

int VN_getQuickKeySequence(int key, int index)
{
    const VN_DirectKey *record = vn_quickKey(key);
    // A wrong key or index gives 0, which the caller cannot tell from a stored 0.
    return record && index >= 0 && index < VN_KEYS_OF_SEQUENCE ? record->keys.keys[index] : 0;
}

void VN_setQuickSequence(int key, int index, int device)
{
    VN_DirectKey *record = vn_quickKey(key);
    if (record && index >= 0 && index < VN_KEYS_OF_SEQUENCE)
        record->keys.keys[index] = device;
}

int VN_getQuickModule(int key)
{
    return numberOf(key, &VN_DirectKey::module, -1);
}

void VN_setQuickModule(int key, int module)
{
    setNumber(key, &VN_DirectKey::module, module);
}

int VN_getQuickMenuId(int key)
{
    return numberOf(key, &VN_DirectKey::menuId, -1);
}

void VN_setQuickMenuId(int key, int menuId)
{
    setNumber(key, &VN_DirectKey::menuId, menuId);
}

int VN_getQuickMenuSelection(int key)
{
    return numberOf(key, &VN_DirectKey::menuSelection, -1);
}

void VN_setQuickMenuSelection(int key, int entry)
{
    setNumber(key, &VN_DirectKey::menuSelection, entry);
}

int VN_getX(int key)
{
    return numberOf(key, &VN_DirectKey::x, -1);
}

void VN_setX(int key, int x)
{
    setNumber(key, &VN_DirectKey::x, x);
}

int VN_getY(int key)
{
    return numberOf(key, &VN_DirectKey::y, -1);
}

void VN_setY(int key, int y)
{
    setNumber(key, &VN_DirectKey::y, y);
}

int VN_getCustom(int key)
{
    return numberOf(key, &VN_DirectKey::custom, 0);
}

void VN_setCustom(int key, int custom)
{
    setNumber(key, &VN_DirectKey::custom, custom);
}

int VN_getQuickType(int key)
{
    const VN_DirectKey *record = vn_quickKey(key);
    return record ? record->type : -1;
}

// Other types, which a damaged key file may contain, could end the module or do worse.
void VN_setQuickType(int key, int type)
{
    VN_DirectKey *record = vn_quickKey(key);
    // A refused type leaves the former one in place without any message.
    if (record && (type == VN_EVENT_MENU || type == VN_EVENT_CONTROL || type == VN_EVENT_LEARNED))
        record->type = static_cast<VN_EventType>(type);
}

// ---- The object of a quick key: a panel group of its module, or a view ----

static VN_Canvas *canvasNumbered(int number)
{
    // The search includes the tools slot and skips slots without a canvas. An unknown number falls
    // back to the active canvas.
    for (int slot = 0; VN_network && slot <= VN_MODULE_TOOLS; ++slot)
        if (VN_network[slot].canvas && VN_network[slot].canvas->number == number)
            return VN_network[slot].canvas;
    return VN_activeCanvas;
}

static __VN_Grafport *findView(int position, int x, int y)
{
    // Remembers a view only as second choice; a view with the wanted position is returned at once,
    // visible or not.
    __VN_Grafport *viewAtPoint = nullptr;
    for (int i = 0; VN_template.views && i < VN_template.nbViews; ++i) {
        __VN_Grafport *view = &VN_template.views[i];
        if (view->position == position)
            return view;
        // Edges count as inside. If one frame ends at x = 100 and the next begins there, a point
        // at 100 lies in both, and the later view wins.
        const VN_Irect &frame = view->frame;
        if (view->visible && x >= frame.xmin && x <= frame.xmax && y >= frame.ymin && y <= frame.ymax)
            viewAtPoint = view;
    }
    return viewAtPoint;
}

int VN_getQuickGroupId(int key)
{
    const VN_DirectKey *record = vn_quickKey(key);
    if (!record || !record->group)
        return -1;
    // `group` is an untyped pointer whose meaning depends on the type: a view for learned keys, a
    // panel group for the others.
    return record->type == VN_EVENT_LEARNED ? static_cast<const __VN_Grafport *>(record->group)->position
                                            : static_cast<const VN_Group *>(record->group)->id;
}

void VN_setQuickGroup(int key, int groupId)
{
    VN_DirectKey *record = vn_quickKey(key);
    if (!record)
        return;
    // Type, module, x and y must be set before this call, because they decide what is searched and
    // where. If nothing is found, or the id is -1 for a panel group, the key has no object.
    if (record->type == VN_EVENT_LEARNED)
        record->group = findView(groupId, record->x, record->y);
    else
        record->group =
            findGroup(canvasNumbered(record->module), PanelOrder::FIRST,
                      [&](const VN_Group &group) { return groupId != -1 && group.id == groupId; });
}

// ---- Finding and repeating ----

int vn_findDirectKey(int /*pressed*/, const int keys[4], int *count, int first)
{
    int best = -1, bestLength = 0;
    for (int key = std::max(first, 0); key < vn_quickKeyCount(); ++key) {
        const int length = vn_lengthIfHeld(quickKeys[key].keys, keys);
        // The longest sequence wins, and the first one on a tie: lengths 2, 3 and 3 give index 1.
        // A length of 0 can never win.
        if (length > bestLength) {
            best = key;
            bestLength = length;
        }
    }

    // With Ctrl or Alt held, a quick key that uses neither is refused, so a key set on a plain
    // letter does not fire for Ctrl with that letter.
    if (best >= 0 && vn_hasCtrlOrAlt(keys) && !vn_hasCtrlOrAlt(quickKeys[best].keys.keys)) {
        *count = 0;
        return -1;
    }
    // Without a match the count is left untouched, so callers must initialise it.
    if (best >= 0)
        *count = bestLength;
    return best;
}

int VN_handleDirectKey(int key)
{
    const VN_DirectKey *record = vn_quickKey(key);
    VN_Event *event = VN_activeEvent;
    if (!record || !event)
        return 0;
    VN_log(VN_LOGTYPE_USER, "[%d] Quick Key: %s", key, record->description);

    // Menu and control keys only rewrite the active event; acting on it is left to whoever handles
    // that event next.
    if (record->type != VN_EVENT_LEARNED) {
        event->type = record->type;
        event->value = record->menuId;
        // The entry was recorded in the module of the key, so it is converted to the matching
        // entry of the module active now.
        event->code = record->type == VN_EVENT_MENU
                          ? vn_entryInModule(record->menuId, record->menuSelection, record->module, VN_active)
                          : record->menuSelection;
        event->data = record->group;
        event->subCode = record->custom;
        return 1;
    }

    // A learned key whose view was not found does nothing but still counts as handled.
    if (record->group) {
        event->x = record->x;
        event->y = record->y;
        // Learned records reuse two menu fields: `menuSelection` holds the mouse button and
        // `menuId` the part of the view that was clicked.
        event->code = record->menuSelection;
        event->value = 1;
        gl::qenter(record->menuSelection, 4); // simulates the release of the button
        vn_viewSelectHandle(event, record->x, record->y, static_cast<VN_ViewPart>(record->menuId),
                            static_cast<__VN_Grafport *>(record->group));
    }
    return 1;
}

void VN_setKbShortcuts(VN_DirectKey *table, int count)
{
    // Null stands for the user's own table, and the count passed with it is then ignored.
    if (!table) {
        table = quickKeys.data();
        count = vn_quickKeyCount();
    }
    for (int key = 0; key < count; ++key)
        vn_quickKeyShow(table[key], table[key].keyText);
}

void vn_quickKeyShow(const VN_DirectKey &key, const char *text)
{
    // Only menu keys have an entry to label. The entry is converted for each module, since the
    // same command may have another number there.
    for (int module = 0; key.type == VN_EVENT_MENU && module < VN_MODULE_COUNT; ++module)
        vn_menuSetKbShortcut(module, key.menuId,
                             vn_entryInModule(key.menuId, key.menuSelection, key.module, module), text,
                             /*custom=*/1);
}
