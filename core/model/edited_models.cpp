/*
 * Serves commands that edit models: gathers the selected nodes, saves their state for undo,
 * exchanges or alters geometry and selects the results. When a model has several shapes, the first
 * one alone records its renumbering in the global tables VN_gblIndex and VN_gblIndex2, which are
 * put aside for the others. The new numbers are then propagated to what refers to the points.
 * History has to be saved before the model is changed.
 */
#include "core/model/edited_models.h"

#include <algorithm>
#include <numeric>
#include <utility>

#include "core/deform/cluster.h"
#include "core/deform/deform_order.h"
#include "core/deform/envelope.h"
#include "core/deform/lattice.h"
#include "core/deform/point_remap.h"
#include "core/dialog/dialog.h"
#include "core/geometry/mesh/mesh_edit.h"
#include "core/matter/material.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/long_work.h"
#include "core/system/status.h"
#include "core/system/temporary_value.h"
#include "core/system/vector_operators.h"

std::vector<__VN_GrafNode *> vn_selectedModels(vn_SelectionWalk walk)
{
    std::vector<__VN_GrafNode *> nodes;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list))
        if (node->selected && vn_modelOf(node) &&
            (walk == VN_WALK_ALL || node->selected != VN_SELECTED_MEMBER))
            nodes.push_back(node);
    return nodes;
}

bool vn_modelIsSurface(const __VN_Model *model)
{
    return model && model->nbdef &&
           (model->type == VN_MODELTYPE_MESH || model->type == VN_MODELTYPE_PATCH ||
            model->type == VN_MODELTYPE_FACE || model->type == VN_MODELTYPE_NURBS_SURFACE);
}

void vn_warnUser(const char *text)
{
    displayStatusWarning(text);
}

void vn_warnOfClusters(__VN_Model *model)
{
    bool isMoved = vn_hasHeldClusters(model);
    for (const kluster *cluster = model->klusters; cluster; cluster = cluster->next)
        isMoved |= cluster->anim != nullptr;
    if (isMoved)
        vn_warnUser("Keyed or constrained clusters don't move new points.");
}

// ---- After an edit

vn_HistoryStep::vn_HistoryStep() : opened(VN_historyOpenCluster()) {}

// Runs on each way out of the scope, exceptions included, but leaves the history alone if
// VN_historyOpenCluster reported that it opened nothing.
vn_HistoryStep::~vn_HistoryStep()
{
    if (opened)
        VN_historyCloseCluster();
}

void vn_savePointsForUndo(__VN_GrafNode *node)
{
    int branch = 0;
    // VN_modelLattice also sets branch, which tells below whether the lattices of the branch or
    // those of the node are saved with the geometry.
    const bool hasLattice = VN_modelLattice(vn_modelOf(node), &branch);
    if (!hasLattice)
        return (void)vn_modelSaveHistoryPoints(node);
    VN_modelSaveHistoryGeometry(node, branch ? VN_GEOTARGET_BRANCH_LATTICES : VN_GEOTARGET_NODE_LATTICES);
}

__VN_GrafNode *vn_addNewModel(__VN_Model *model)
{
    vn_unselectAll();
    __VN_GrafNode *node = VN_graflistAddData(vn_currentGrafList(), model, VN_GRAF_MODEL, VN_ADD_SELECTED);
    return node;
}

static void select(VN_GrafList *list, __VN_GrafNode *node)
{
    VN_selectGrafnode(list, node, node->nbSub > 0 ? VN_WHOLE_BRANCH : VN_ONLY_NODE);
}

void vn_selectMade(const std::vector<__VN_GrafNode *> &made)
{
    VN_GrafList *list = vn_currentGrafList();
    if (made.size() < 2 || !list)
        return;
    // Clears the earlier selection just when multi-selection has to be switched on; in a list that
    // has it already, the earlier nodes stay selected.
    if (!list->multiSelect) {
        VN_graflistUnselectAll(list);
        VN_graflistSetMultiSelection(list, /*on=*/1);
    }
    for (__VN_GrafNode *node : made)
        if (node->selected == VN_SELECTED_NOT)
            select(list, node);
    VN_graflistCheckMulti();
}

void vn_selectOnlyMade(const std::vector<__VN_GrafNode *> &made)
{
    VN_GrafList *list = vn_currentGrafList();
    if (made.empty() || !list)
        return;
    VN_graflistUnselectAll(list);
    select(list, made[0]);
    vn_selectMade(made);
}

// ---- Exchanging meshes

void vn_ModelDisposer::operator()(__VN_Model *model) const
{
    VN_modelDispose(&model, VN_WITHOUT_BROTHERS);
}

// Needs a model with at least one mesh. All new meshes are made before the geometry of the model
// is touched, so a failing make returns false with the old meshes in place, and the finished ones
// are freed.
bool vn_remakeMeshes(__VN_GrafNode *node, vn_MeshMaker make, void *data)
{
    __VN_Model *model = vn_modelOf(node);
    std::vector<VN_Mesh *> old;
    int next = 0;
    while (void *mesh = VN_modelNextDefGet(model, &next))
        old.push_back(static_cast<VN_Mesh *>(mesh));

    const vn_FreeIndexTables tables;
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_REMOVED);
    std::vector<vn_MeshPtr> made;
    for (VN_Mesh *mesh : old) {
        // Only the first call writes to the index tables. The others would record the same changes
        // again.
        if (made.empty()) {
            made.emplace_back(make(mesh, data));
        } else {
            const vn_IgnoreIndexTables aside;
            made.emplace_back(make(mesh, data));
        }
        if (!made.back())
            return false;
    }

    const bool isSkin = vn_modelIsSkin(model) && VN_gblIndex;
    std::vector<int32_t> numbers;
    // Compares positions, so it must run before the swap, while old[0] still has the old points.
    if (isSkin)
        numbers = vn_numbersByPosition({VN_gblIndex, old[0]->nbVertices}, old[0], VN_MODELTYPE_MESH,
                                       made[0].get(), VN_MODELTYPE_MESH);

    // The mesh records keep their addresses, since other records point to them.
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    for (size_t i = 0; i < old.size(); ++i) {
        // From here on made holds the old contents and old the new ones. That is why made[0] gives
        // the old vertex count below, and why the old contents are freed on return.
        std::swap(*old[i], *made[i]);
        vn_meshChanged(old[i]);
    }
    vn_clustersFollowSplitVertices(model, made[0].get());
    const TemporaryValue clusters(model->klusters, nullptr); // the table has no replaced points
    if (isSkin) {
        vn_renumberClusters(model, {VN_gblIndex, made[0]->nbVertices}, /*withClusterElements=*/true);
        vn_skinRenumber(model, {numbers.data(), int32_t(numbers.size())});
        VN_indexModifFree(&VN_gblIndex);
    }
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    return true;
}

void vn_changeDefinitions(__VN_GrafNode *node, const std::function<void(void *geometry)> &change)
{
    __VN_Model *model = vn_modelOf(node);
    VN_modelSaveHistoryGeometry(node, VN_GEOTARGET_WITH_CLUSTERS);
    VN_gblIndex = VN_indexModifAllocate(model, VN_IMODIF_IDENTITY);
    VN_gblIndex2 = VN_indexPolygonAllocate(model);

    int next = 0;
    // The cursor is shared with the loop below, which goes on at the second shape. The tables are
    // back in use when the inner block ends, as the propagation needs them.
    change(VN_modelNextDefGet(model, &next));
    {
        const vn_IgnoreIndexTables aside;
        while (void *geometry = VN_modelNextDefGet(model, &next))
            change(geometry);
    }
    VN_indexModifPropagate(model, &VN_gblIndex, /*withClusterElements=*/1);
    VN_indexPolygonPropagate(model, &VN_gblIndex2);
    VN_modelTouchGeometry(model);
    vn_checkScene();
}

std::vector<VN_Vector> vn_verticesOf(const VN_Mesh *mesh)
{
    std::vector<VN_Vector> positions;
    for (int i = 0; i < mesh->nbVertices; ++i)
        positions.push_back(mesh->vertices[i].position);
    return positions;
}

// Fills VN_gblIndex[i] with the number of the free vertex nearest to old[i] within reach, or -1.
// The table needs room for all of old. Matching is greedy in the order of old: of two old vertices
// at one place, the second gets another vertex within reach or -1.
void vn_matchVertices(const std::vector<VN_Vector> &old, const VN_Mesh *mesh, float reach)
{
    if (!VN_gblIndex)
        return;

    // Sorted along the longest side of the mesh, so that only a slice has to be searched
    VN_Vector low = VN_origin, high = VN_origin;
    for (int i = 0; i < mesh->nbVertices; ++i) {
        const VN_Vector &p = mesh->vertices[i].position;
        low = i ? VN_Vector{std::min(low.x, p.x), std::min(low.y, p.y), std::min(low.z, p.z)} : p;
        high = i ? VN_Vector{std::max(high.x, p.x), std::max(high.y, p.y), std::max(high.z, p.z)} : p;
    }
    const VN_Vector size = high - low;
    // Ties go to x, then y: sides of 2, 5 and 5 give y.
    const auto longestAxis = size.x >= std::max(size.y, size.z) ? &VN_Vector::x
                             : size.y >= size.z                 ? &VN_Vector::y
                                                                : &VN_Vector::z;
    std::vector<int32_t> order(size_t(mesh->nbVertices));
    std::iota(order.begin(), order.end(), 0);
    const auto alongAxis = [&](int32_t i) { return mesh->vertices[i].position.*longestAxis; };
    std::stable_sort(order.begin(), order.end(),
                     [&](int32_t a, int32_t b) { return alongAxis(a) < alongAxis(b); });
    std::vector<char> isTaken(size_t(mesh->nbVertices));
    for (size_t i = 0; i < old.size(); ++i) {
        vn_throwIfStopped();
        float nearest = reach;
        int32_t &newIndex = VN_gblIndex[i] = -1;
        // With a coordinate of 10 and a reach of 0.5, only vertices from 9.5 to 10.5 are measured.
        for (auto candidate = std::lower_bound(order.begin(), order.end(), old[i].*longestAxis - reach,
                                               [&](int32_t a, float limit) { return alongAxis(a) < limit; });
             candidate != order.end() && alongAxis(*candidate) <= old[i].*longestAxis + reach; ++candidate) {
            const float distance = length(mesh->vertices[*candidate].position - old[i]);
            // The first hit may lie exactly at reach, so a reach of 0 still finds equal positions.
            // After that a vertex has to be strictly nearer, so ties stay with the earlier one
            // along the axis.
            if (!isTaken[size_t(*candidate)] && (newIndex < 0 ? distance <= nearest : distance < nearest)) {
                nearest = distance;
                newIndex = *candidate;
            }
        }
        if (newIndex >= 0)
            isTaken[size_t(newIndex)] = 1;
    }
}
