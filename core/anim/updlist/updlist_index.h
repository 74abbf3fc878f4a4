#pragma once

#include <memory>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include "core/anim/updlist.h"
#include "core/database/relation_types.h"

struct VN_RelList;
struct VN_UpdNeeds;

// Nodes that need the final place of a model on a plane
struct VN_UpdCarried {
    std::vector<int32_t> nodes;
    float seen[4][4]; // the model's matrix when it was put on the plane
};

// What an evaluation notes about a model
struct VN_UpdModel {
    int32_t matricesNode = -1;             // its last VN_UPD_MODEL_MATRICES node, -1: none
    VN_UpdPostInfo post = VN_UPDPOST_NONE; // for its VN_UPD_END_OF_GEOMETRY node
    bool held = false;                     // the list has a position constraint for it
    bool listed = false;                   // the list has nodes for it
};

// The groups of relations that a sort has visited, and the groups that each of them reads
struct VN_UpdVisits {
    std::vector<VN_RelList *> groups; // in the order of visits
    std::vector<std::pair<int32_t, const VN_RelList *>> reads;
};

// Finds the nodes of an object in a list, and holds what an evaluation notes about them. A list has one index, which is
// dropped when nodes are added or removed.
struct VN_UpdIndex {
    VN_UpdIndex();
    ~VN_UpdIndex();

    int32_t firstModel = 0; // index in MODELS of the first entry of `models`
    std::vector<VN_UpdModel> models;
    std::vector<char> fatherMoved; // for each node: the model's father has moved, so the node moves the model
    std::vector<int32_t> starts;   // nodes for which vn_startsFromOwnPosition is true
    std::vector<int32_t> switches; // nodes that start and end simulations
    std::unordered_map<int32_t, VN_UpdCarried> carried; // by the number in VN_UpdNode::carrier

    std::vector<int32_t> byObject;      // nodes sorted by their objects; filled by VN_edFindUpdateNode
    VN_UpdVisits visits;                // from sorting the whole scene
    std::unique_ptr<VN_UpdNeeds> needs; // computed from `visits` when first needed

    // Null: the list has no such model
    VN_UpdModel *model(int element)
    {
        const int64_t index = int64_t(element) - firstModel;
        return index >= 0 && index < int64_t(models.size()) ? &models[index] : nullptr;
    }
};

// Whether the node puts a model on a plane
inline bool vn_putsOnPlane(const VN_UpdNode &node)
{
    return (node.relation == VN_REL_BOUND_PLANE || node.relation == VN_REL_PIVOT_PLANE) && node.object;
}

// Whether the node moves a model away from the place that the user gave it, and starts there again in each frame
bool vn_startsFromOwnPosition(const VN_UpdNode &node);

VN_UpdIndex *vn_updlistIndex(VN_UpdList *list); // made if it is missing
void vn_updlistDropIndex(VN_UpdList *list);

// Finds what elements need from a sorted scene: the indexes of nodes, or an empty list that gets copies of them.
// Returns false if `scene` can't tell
bool vn_updlistFindNeeded(VN_UpdList *scene, std::span<const __VN_Elem *const> elems,
                          std::vector<int32_t> *nodes);
bool vn_updlistCopyNeeded(VN_UpdList *scene, const __VN_Elem *elem, VN_UpdList *list);
