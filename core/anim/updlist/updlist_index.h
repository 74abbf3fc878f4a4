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

// Nodes that have to see where a model on a plane comes to stand
struct VN_UpdCarried {
    std::vector<int32_t> nodes;
    float seen[4][4]; // its matrix, when the plane had done with it
};

// What one evaluation notes on a model
struct VN_UpdModel {
    int32_t matrices = -1;                 // its last VN_UPD_MODEL_MATRICES in the list, -1 none
    VN_UpdPostInfo post = VN_UPDPOST_NONE; // what its VN_UPD_END_OF_GEOMETRY has to do
    bool held = false;                     // a position constraint is in the list
    bool listed = false;                   // it has nodes at all
};

// The groups of relations that a sort has visited, and which others each of them reads
struct VN_UpdVisits {
    std::vector<VN_RelList *> groups; // in the order of the visits
    std::vector<std::pair<int32_t, const VN_RelList *>> reads;
};

// Where the nodes of an object stand in a list, and what one evaluation notes on them. A list has one index, and drops
// it when nodes come or go.
struct VN_UpdIndex {
    VN_UpdIndex();
    ~VN_UpdIndex();

    int32_t firstModel = 0; // element of MODELS that stands first in `models`
    std::vector<VN_UpdModel> models;
    std::vector<char> fatherMoved; // by node: the model's father has moved and left it to this node
    std::vector<int32_t> planes;   // nodes that lay a model down
    std::unordered_map<int32_t, VN_UpdCarried> carried; // by element of such a model: VN_UpdNode::carrier

    std::vector<int32_t> byObject;      // nodes in order of their objects; filled by VN_edFindUpdateNode
    VN_UpdVisits visits;                // of a whole scene's sort
    std::unique_ptr<VN_UpdNeeds> needs; // made from them when first asked for

    // null for one that the list doesn't hold
    VN_UpdModel *model(int element)
    {
        const int64_t place = int64_t(element) - firstModel;
        return place >= 0 && place < int64_t(models.size()) ? &models[place] : nullptr;
    }
};

// By which a model rests on one
inline bool vn_isPlane(const VN_UpdNode &node)
{
    return (node.relation == VN_REL_BOUND_PLANE || node.relation == VN_REL_PIVOT_PLANE) && node.object;
}

VN_UpdIndex *vn_updlistIndex(VN_UpdList *list); // made when missing
void vn_updlistDropIndex(VN_UpdList *list);

// What elements need of a sorted scene: its nodes by number, or an empty list filled with them. False: `scene` can't tell
bool vn_updlistFindNeeded(VN_UpdList *scene, std::span<const __VN_Elem *const> elems,
                          std::vector<int32_t> *nodes);
bool vn_updlistTakeNeeded(VN_UpdList *scene, const __VN_Elem *elem, VN_UpdList *list);
