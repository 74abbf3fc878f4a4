/*
 * Remembers the selected nodes of the current scene's list and can select them again in that same
 * list.
 */
#include "core/model/graflist/former_selection.h"

#include "core/model/current_scene.h"
#include "core/model/graflist.h"

vn_FormerSelection::vn_FormerSelection()
    : list(vn_currentGrafList()), multiSelect(list ? list->multiSelect : 0),
      last(list ? list->lastSelected : nullptr)
{
    for (const __VN_GrafNode *node : vn_nodes(list))
        if (node->selected != VN_SELECTED_NOT)
            states.emplace(node, node->selected);
}

void vn_FormerSelection::restore() const
{
    if (!list)
        return;
    VN_graflistUnselectAll(list);
    list->multiSelect = multiSelect;
    // Walks the nodes that the list has now and merely compares the remembered pointers, so a node
    // removed since is not touched.
    for (__VN_GrafNode *node : vn_nodes(list)) {
        if (const auto former = states.find(node); former != states.end())
            node->selected = former->second;
        if (node == last)
            list->lastSelected = node;
    }
}
