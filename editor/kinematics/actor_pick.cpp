/*
 * Picks the node under the pointer and hands it on only if it holds a model; otherwise the caller
 * gets null and the user one of two messages.
 */
#include "editor/kinematics/actor_pick.h"
#include "core/model/graflist.h"
#include "core/model/view.h"
#include "core/system/event.h"
#include "core/system/status.h"
#include "editor/ui/message_field.h"

__VN_GrafNode *vn_actorPicked(const VN_Event *event, const vn_NodeTest &canUse, const char *ifNoModel)
{
    __VN_GrafNode *node = vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), canUse);
    if (vn_modelOf(node))
        return node;
    if (node)
        displayStatusWarning(ifNoModel);
    else
        vn_statusNothingPicked("object");
    return nullptr;
}
