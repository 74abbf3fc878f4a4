// Tagging points of the selected models

#include "core/model/tag_points.h"

#include <list>
#include <vector>

#include "core/deform/lattice.h"
#include "core/geometry/mesh_changes.h"
#include "core/geometry/point_flag.h"
#include "core/kinematics/constraint.h"
#include "core/model/control_points.h"
#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/history.h"
#include "core/model/model.h"

// CLEAR needs no case of its own: a point ends up tagged by TAG, or by TOGGLE if it was untagged,
// and untagged otherwise.
static bool taggedAfter(bool tagged, vn_TagOper oper)
{
    return oper == vn_TagOper::TAG || (oper == vn_TagOper::TOGGLE && !tagged);
}

// ---- The points of one model, numbered through all contours

int vn_nbTaggable(__VN_Model *model)
{
    const VN_Lattice *lattice = VN_modelLattice(model, nullptr);
    return lattice ? vn_nbLatticePoints(lattice) : vn_nbControlPoints(model->definition, model->type);
}

// Numbers the points as vn_tagPoints does, by lattice point if there is a lattice and otherwise
// contour after contour, so entry i here and `chosen[i]` there mean the same point.
std::vector<bool> vn_tagsOf(__VN_Model *model)
{
    std::vector<bool> tags;
    if (const VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        for (int i = 0; i < vn_nbLatticePoints(lattice); ++i)
            tags.push_back(lattice->flags[i] & VN_POINT_TAGGED);
        return tags;
    }
    vn_PointRun run;
    for (int i = 0; vn_pointRun(model->definition, model->type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index)
            tags.push_back(vn_isTagged(run, index));
    return tags;
}

// `number` counts on through all runs, also past points that aren't chosen. With runs of 4 and 3
// points, index 1 of the second run is number 5. Points beyond the end of `chosen` keep their
// tags.
static void tagGeometry(void *geometry, VN_ModelType type, const std::vector<bool> &chosen, vn_TagOper oper)
{
    vn_PointRun run;
    size_t number = 0;
    for (int i = 0; vn_pointRun(geometry, type, i, &run); ++i)
        for (int index = 0; index < run.count; ++index, ++number)
            if (number < chosen.size() && chosen[number])
                vn_setTagged(run, index, taggedAfter(vn_isTagged(run, index), oper));
}

void vn_tagPoints(__VN_GrafNode *node, const std::vector<bool> &chosen, vn_TagOper oper)
{
    __VN_Model *model = vn_modelOf(node);
    // These objects live until the function returns, so beyond vn_modelMarkChanged at its end. A
    // list grows without moving the ones it already holds.
    std::list<vn_KeepMeshState> shapes;
    if (VN_Lattice *lattice = VN_modelLattice(model, nullptr)) {
        // `chosen` must have an entry for each lattice point, since its size isn't tested here.
        // The new tag is written as 0 or 1, which relies on VN_POINT_TAGGED being the lowest bit.
        // The other flags are kept.
        for (int i = 0; i < vn_nbLatticePoints(lattice); ++i)
            if (chosen[i])
                lattice->flags[i] =
                    uint16_t((lattice->flags[i] & ~VN_POINT_TAGGED) |
                             uint32_t(taggedAfter(lattice->flags[i] & VN_POINT_TAGGED, oper)));
    } else {
        int next = 0;
        // Each shape gets the same point numbers, which keeps the tags of all shapes equal. TOGGLE
        // goes by the shape's own former tag.
        while (void *geometry = VN_modelNextDefGet(model, &next)) {
            tagGeometry(geometry, model->type, chosen, oper);
            if (model->type == VN_MODELTYPE_MESH)
                shapes.emplace_back(static_cast<VN_Mesh *>(geometry));
        }
        if (model->type == VN_MODELTYPE_SPLINE)
            VN_symmetryCheckTagPropagation(model);
    }
    vn_modelMarkChanged(model, VN_CHANGED_TAGS);
}

// ---- All selected models

// Points that the lattice of an ancestor deforms can't be seen apart from the lattice, so such models are left out.
std::vector<__VN_GrafNode *> vn_selectedTaggable()
{
    std::vector<__VN_GrafNode *> models;
    const VN_GrafList *list = vn_currentGrafList();
    for (__VN_GrafNode *node : vn_nodes(list)) {
        __VN_Model *model = vn_modelOf(node);
        // The test for null has to come before vn_nbTaggable, which reads the model. A lattice of
        // its own keeps a model in the list even below a deforming ancestor.
        if (model && node->selected && node->display != VN_SHOW_HIDDEN && vn_nbTaggable(model) > 0 &&
            (VN_modelLattice(model, nullptr) || !VN_isLatticeDeformed(model)))
            models.push_back(node);
    }
    return models;
}

static void tagSelected(vn_TagOper oper, bool saveHistory)
{
    const std::vector<__VN_GrafNode *> models = vn_selectedTaggable();
    const int opened = saveHistory ? VN_historyOpenCluster() : 0;
    for (__VN_GrafNode *node : models) {
        if (saveHistory)
            vn_modelSaveHistoryTags(node);
        // Has to follow the saving of history, which needs the former tags. The vector gets its
        // length from vn_nbTaggable, so it fits a lattice as well as contours.
        vn_tagPoints(node, std::vector<bool>(vn_nbTaggable(vn_modelOf(node)), true), oper);
    }
    if (opened)
        VN_historyCloseCluster();
}

void VN_tagAll()
{
    tagSelected(vn_TagOper::TAG, /*saveHistory=*/true);
}

void VN_tagClear(int saveHistory)
{
    tagSelected(vn_TagOper::CLEAR, saveHistory != 0);
}

void VN_tagInverse()
{
    tagSelected(vn_TagOper::TOGGLE, /*saveHistory=*/true);
}
