/*
 * Turns a pick in the event's graphic port into a node with a model, or reports why there is none
 * and returns null.
 */
#include "core/graphic/graflist.h"
#include "core/graphic/pick.h"
#include "core/kinematics/actor_command.h"
#include "core/ui/event.h"
#include "core/ui/told.h"

__VN_GrafNode *vn_actorPicked(const VN_Event *event, const char *otherwise)
{
    __VN_GrafNode *node = VN_gLSelect(static_cast<__VN_Grafport *>(event->data));
    if (node && vn_grafnodeModel(node))
        return node;
    if (node)
        vn_actorRefuse(otherwise);
    else
        vn_statusNothingPicked("object");
    return nullptr;
}
