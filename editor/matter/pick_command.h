#pragma once

#include <vector>

#include "core/model/graflist.h"

struct __VN_Material;
struct __VN_Model;
struct VN_Event;

// Commands of one form: the user picks a material or texture in a view, and it is put on, taken off or made current
// for all that is selected.
enum VN_PickOperation : int { VN_PICK_ADD = 1, VN_PICK_REMOVE, VN_PICK_CURRENT };

// The node under the pointer. Null: there is none, or it is of another type, which the user is told
__VN_GrafNode *vn_pickNode(VN_Event *event, VN_GrafType type, const char *otherwise);

// Shows these for half a second, then redraws the views: what was picked, with all that it was applied to
void vn_flashNodes(const std::vector<__VN_GrafNode *> &nodes);

std::vector<__VN_GrafNode *> vn_selectedNodes(); // of the current scene, in the order of its list

// The selected models that can have materials. A metaball looks like its system: the user is told when it is selected alone
std::vector<__VN_Model *> vn_selectedForLooks();

// Tells the user how equal materials become one, after a command that has made several
void vn_tellEqualMaterials(int count);

// Calls apply(node, model, material) for each selected model and material; the other one is null.
template <class Apply>
void vn_forSelected(Apply apply)
{
    for (__VN_GrafNode *node : vn_selectedNodes()) {
        if (__VN_Model *model = vn_grafnodeModel(node))
            apply(node, model, nullptr);
        else if (node->type == VN_GRAF_MATERIAL)
            apply(node, nullptr, static_cast<__VN_Material *>(node->data));
    }
}
