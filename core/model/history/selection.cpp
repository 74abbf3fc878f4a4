/*
 * Copies the selection of the current list of nodes, with the last selected object and the switch
 * for multiple selection, and later puts it back in place of the selection that it finds.
 */
#include "core/model/history/selection.h"

#include "core/model/current_scene.h"

using namespace history;

Selection::Selection()
{
    const VN_GrafList *list = vn_currentGrafList();
    isMultiple = list ? list->multiSelect : 0;
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        if (node->selected != VN_SELECTED_NOT)
            objects.push_back({Object(node), node->selected});
        if (node == list->lastSelected)
            last.emplace(node);
    }
}

void Selection::restore() const
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;
    // Clears the present selection first, since the loop below only touches nodes that were
    // selected.
    VN_graflistUnselectAll(list);
    list->multiSelect = isMultiple;
    list->lastSelected = last ? last->node() : nullptr;
    for (const SelectedObject &selected : objects)
        if (__VN_GrafNode *node = selected.object.node())
            node->selected = selected.state;
}
