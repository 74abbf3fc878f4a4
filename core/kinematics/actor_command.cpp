/*
 * Returns the single selected node if it stands for a model, and otherwise warns in the status
 * display and returns null.
 */
#include "core/kinematics/actor_command.h"

#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/system/status.h"

__VN_GrafNode *vn_actorSelected()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || !list->first)
        return nullptr;

    __VN_GrafNode *node = nullptr;
    // The order matters: vn_modelOf is reached only with exactly one selected node that isn't
    // null.
    const char *why = VN_graflistCountSelected(list, &node) != 1 || !node ? "One model must be selected."
                      : !vn_modelOf(node)                                 ? "A model must be selected."
                                                                          : nullptr;
    if (why)
        displayStatusWarning(why);
    return why ? nullptr : node;
}
