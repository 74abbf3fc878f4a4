#pragma once

#include <vector>

#include "core/model/graflist.h"

struct __VN_Material;
struct __VN_Model;
struct VN_Event;

// Commands for which the user picks a material or texture in a view, which is then added to the selection, removed from
// it, or made current.
enum VN_PickOperation : int { VN_PICK_ADD = 1, VN_PICK_REMOVE, VN_PICK_CURRENT };

// Returns the node under the pointer. Null: there is none, or it has another type, and the user gets the message
// `otherwise`
__VN_GrafNode *vn_pickNode(VN_Event *event, VN_GrafType type, const char *otherwise);

// Shows the picked node and the nodes to which it was applied for half a second, and then redraws the views
void vn_flashNodes(const std::vector<__VN_GrafNode *> &nodes);

std::vector<__VN_GrafNode *> vn_selectedNodes(); // of the current scene, in the order of its list

// Counts the selected models, for commands that need exactly one. Parts that are selected with their branch don't
// count. *last: the last one, or null
int vn_countSelectedModels(__VN_GrafNode **last);

// Returns the selected models that can have materials. Metaballs have the material of their system: if only a metaball
// is selected, the user is told
std::vector<__VN_Model *> vn_selectedForLooks();

// Tells the user how to join equal materials, after a command that has made several
void vn_tellEqualMaterials(int count);

// Calls apply(node, model, material) for each selected model and material. One of the last two is null.
template <class Apply>
void vn_forSelected(Apply apply)
{
    for (__VN_GrafNode *node : vn_selectedNodes()) {
        if (__VN_Model *model = vn_modelOf(node))
            apply(node, model, nullptr);
        else if (node->type == VN_GRAF_MATERIAL)
            apply(node, nullptr, vn_materialOf(node));
    }
}
