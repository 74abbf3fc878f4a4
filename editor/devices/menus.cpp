// Check marks in the channel menus of the Motion module, and the command that copies connections between objects

#include <string.h>

#include "core/anim/access_info.h"
#include "core/channel/setup.h"
#include "core/database/elemdict.h"
#include "core/database/sceneelem.h"
#include "core/model/active_module.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/devices/channel.h"
#include "editor/ui/menu/commands.h"
#include "editor/view/pick.h"

// ---- Check marks

static constexpr struct {
    const char *command;
    // Pointers to members of the setup, so that one table serves both for reading a flag into its
    // check mark and for toggling it on a click.
    bool _vn_Chns::*state;
} marks[] = {
    {"capture channels", &_vn_Chns::capture},
    {"control channels", &_vn_Chns::control},
    {"show channel frame rate", &_vn_Chns::showFrameRate},
    {"show channels in view tools", &_vn_Chns::viewTools},
};

void VN_channelMenuInit()
{
    VN_chnInitialisation();
    for (const auto &mark : marks)
        vn_markCommand(mark.command, vn_vantChn->*mark.state);
}

void VN_channelMenuSet(int menuId, int entry)
{
    VN_chnInitialisation();
    const char *command = vn_commandOfEntry(VN_MODULE_MOTION, menuId, entry);
    for (const auto &mark : marks) {
        if (!command || strcmp(mark.command, command) != 0)
            continue;
        // Toggles the flag through a reference, so that the check below can take the change back.
        // If capture is on, control is off and the user clicks on capture, both would be off:
        // capture is set to true again and the user is told.
        bool &state = vn_vantChn->*mark.state;
        state = !state;
        if (!vn_vantChn->capture && !vn_vantChn->control) {
            state = true;
            vn_printMessage(VN_SEVERITY_WARNING, "Cannot turn both capture and control modes off");
        }
    }
    // Sets the marks again from the flags, which also covers a change that was just taken back.
    VN_channelMenuInit();
}

// ---- Copies

// Copies the connection to the same parameter of another object. Returns false if the object has no such parameter.
static bool copyTo(const channel_item_strct &connection, const __VN_Elem *elem, int chapter)
{
    channel_item_strct copy = connection;
    VN_ExpArgNode &target = *copy.formula.target()->leaf->data.arg;
    // A match needs the same chapter and a parameter of the same type and name in the other
    // object. The lookup also fills in the access data of the copy's target. If it fails, the list
    // of connections is still untouched.
    if (target.chapter != chapter || !vn_edFindParameter(const_cast<__VN_Elem *>(elem), chapter,
                                                         target.fcvType, &target.access, target.name)
                                          .kind)
        return false;
    target.elemIndex = elem->index;
    // A parameter that already has a connection gets the new one in its place, so a second copy to
    // the same object doesn't add a duplicate.
    if (channel_item_strct *former = vn_chnFindConnection(*vn_vantChn, vn_chnTarget(copy)))
        *former = std::move(copy);
    else
        vn_vantChn->items.push_back(std::move(copy));
    return true;
}

static int copyConnections(const __VN_GrafNode *from, __VN_GrafNode *to)
{
    int chapter, index, copied = 0;
    const __VN_Elem *elem = VN_elemdictFindElemFromGrafNode(to, &chapter, &index);
    // The loop runs over a copy because copyTo() can append to the list or overwrite its items,
    // which would invalidate iterators and references into it.
    const std::vector<channel_item_strct> before = vn_vantChn->items;
    for (const channel_item_strct &connection : before)
        copied += elem && vn_chnDrivenNode(connection) == from && copyTo(connection, elem, chapter);
    return copied;
}

void VN_chnCopySelection(VN_Event *event)
{
    auto *view = static_cast<__VN_Grafport *>(event->data);
    __VN_GrafNode *picked = view ? vn_chnMainNode(vn_pickForSelected(view)) : nullptr;
    if (!picked)
        return;
    VN_chnInitialisation();
    vn_chnValidate(*vn_vantChn);

    int copied = 0;
    // The picked object is the source and is often selected itself, so it is left out of the
    // targets.
    for (__VN_GrafNode *node : vn_chnSelectedObjects())
        if (node != picked)
            copied += copyConnections(picked, node);
    vn_chnValidate(*vn_vantChn);
    const char *name = VN_grafnodeGetName(picked);
    vn_printMessage(VN_SEVERITY_MESSAGE, "%d channel item(s) copied from %s to selected objects", copied,
                    name ? name : "");
}
