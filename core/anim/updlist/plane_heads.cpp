/*
 * Finds which models move along with a model that rests on a plane, and marks the nodes to
 * evaluate again once it is there. The constructor maps each part to its head while the sort's
 * temporary relations exist. Through this table, rootOf reduces an element to the one that carries
 * it, and markHeldParts compares these roots to trace the movement through the nodes.
 */
#include "core/anim/updlist/plane_heads.h"

#include <algorithm>
#include <span>
#include <unordered_set>

#include "core/anim/updlist/relation_traits.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict/elemhierarchy.h"

vn_PlaneHeads::vn_PlaneHeads(VN_ElemDict *scene) : dict(scene)
{
    const VN_ElemList &models = dict->chapters[chapters::models];
    for (__VN_Elem *elem : vn_liveElements(models)) {
        if (vn_relCheck(&elem->forward, VN_RELGR_TRANSFO, VN_REL_ORDER_ROOT_LEAF) < 0)
            continue;
        // Keeps the entries of earlier heads. Without a head the table stays empty, which headOf
        // checks before it indexes.
        heads.resize(size_t(models.nbElems));
        for (const VN_TreeElem &part : vn_elemdictTree(dict, elem))
            heads[size_t(part.elem->index)] = elem;
    }
}

// The element that moves another with it: the head for its parts, else the root of the hierarchy
const __VN_Elem *vn_PlaneHeads::rootOf(int chapter, int index) const
{
    const __VN_Elem *elem = VN_elemdictGetElem(dict, chapter, index);
    if (!elem || chapter != chapters::models)
        return elem;
    const __VN_Elem *head = headOf(index);
    const __VN_Elem *root = head ? head : VN_elemdictGetElem(dict, chapter, elem->hierRoot);
    return root ? root : elem;
}

static bool hasPosition(int chapter)
{
    return chapter == chapters::models || chapter == chapters::cameras || chapter == chapters::lights ||
           chapter == chapters::waves;
}

// Whether a part needs anything that doesn't move with the head
bool vn_PlaneHeads::isHeld(const VN_UpdNode &node, const __VN_Elem *head) const
{
    // Translation curves let a part follow its head, unless it moves by a goal. Their inputs don't
    // matter here.
    if (node.relation == VN_ATTR_MODEL_TRANSLATION)
        return vn_movesByGoal(vn_modelOf(&node));
    return vn_relationIs(node.relation, VN_HOLDS_PARTS) ||
           std::ranges::any_of(std::span(node.inputs, size_t(node.nbInputs)), [&](const VN_UpdElem &input) {
               return hasPosition(input.chapter) && rootOf(input.chapter, input.element) != head;
           });
}

void vn_PlaneHeads::markHeldParts(VN_UpdList *list, int first, const __VN_Elem *head) const
{
    const std::span<VN_UpdNode> nodes(list->nodes + first, size_t(list->count - first));
    const auto isOfHead = [&](const VN_UpdNode &node) {
        return node.chapter == chapters::models && node.element == head->index;
    };
    // If no part is held, all move with the head and nothing is marked.
    if (std::ranges::none_of(nodes, [&](const VN_UpdNode &node) {
            return node.chapter == chapters::models && !isOfHead(node) &&
                   rootOf(node.chapter, node.element) == head && isHeld(node, head);
        }))
        return;

    // Grows along the list, so followers of followers are found in one pass. If a camera follows a
    // part and a later light follows the camera, the part's root is the head, so the camera is
    // marked and added, and then the light.
    std::unordered_set<const __VN_Elem *> moved = {head};
    for (VN_UpdNode &node : nodes) {
        // The head's own placing isn't repeated with its parts, but its other groups are.
        if (isOfHead(node) && node.group == VN_RELGR_TRANSFO)
            continue;
        const __VN_Elem *root = rootOf(node.chapter, node.element);
        const auto follows = [&](const VN_UpdElem &input) {
            return moved.contains(rootOf(input.chapter, input.element));
        };
        if (moved.contains(root) || std::any_of(node.inputs, node.inputs + node.nbInputs, follows)) {
            node.carrier = head->index;
            moved.insert(root);
        }
    }
}
