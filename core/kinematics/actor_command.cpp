#include "core/kinematics/actor_command.h"

#include "core/graphic/graflist.h"
#include "core/graphic/pick.h"
#include "core/model/current_scene.h"
#include "core/ui/event.h"
#include "core/ui/status.h"
#include "core/ui/told.h"

void vn_actorTell(const char *text, int severity)
{
    VN_statusDisplayMessage(text, severity);
    vn_actorShowMsg = 1;
}

void vn_actorRefuse(const char *why, int severity)
{
    vn_actorTell(why, severity);
}

__VN_GrafNode *vn_actorSelected()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list || !list->first)
        return nullptr;

    __VN_GrafNode *node = nullptr;
    const char *why = VN_graflistCountSelected(list, &node) != 1 || !node ? "One model must be selected."
                      : !vn_grafnodeModel(node)                           ? "A model must be selected."
                                                                          : nullptr;
    if (why)
        vn_actorRefuse(why);
    return why ? nullptr : node;
}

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
