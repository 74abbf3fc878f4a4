// Shows and hides paths together with the items on them.

#include "core/anim/path.h"

#include "core/anim/path/path_item.h"
#include "core/model/current_scene.h"
#include "core/model/edits.h"
#include "core/system/thread.h"

static bool setModelDisplay(VN_GrafList *list, void *model, int display)
{
    __VN_GrafNode *node = model ? VN_findGlData(list, model, VN_GRAF_MODEL) : nullptr;
    if (!node)
        return false;

    // A hidden node may not stay selected, or later commands on the selection would still act on
    // it.
    if (display == VN_SHOW_HIDDEN && node->selected != VN_SELECTED_NOT)
        VN_unselectGrafnode(list, node);
    node->display = display;
    vn_countEdit();
    return true;
}

bool vn_itemShowPath(void *item, VN_GrafType type, int display)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model **path = vn_pathSlot(item, type);
    if (!list || !path)
        return false;

    // Kept in a variable so that both calls run: a model can have a path and an explicit path at
    // once, and either one makes the result true.
    const bool hasPath = setModelDisplay(list, *path, display);
    return (vn_graftypeIsModel(type) &&
            setModelDisplay(list, vn_explicitPath(vn_pathItem(item, type).elem), display)) ||
           hasPath;
}

void vn_itemShowPathAll(int display)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    for (const __VN_GrafNode *node : vn_nodes(list))
        vn_itemShowPath(node->data, node->type, display);
    // The camera of VN_procData is reached directly instead of through a node, once for its
    // position and once for its interest, which have separate paths.
    for (const VN_GrafType type : {VN_GRAF_CAMERA, VN_GRAF_CAMERA_INTEREST})
        vn_itemShowPath(VN_procData->camera, type, display);
}
