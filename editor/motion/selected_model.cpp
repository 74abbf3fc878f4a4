// Shapes, clusters and lattices of the selected model, and the display of models as boxes

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/anim/updlist.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/database/shown_parts.h"
#include "core/deform/cluster.h"
#include "core/deform/lattice.h"
#include "core/deform/shape.h"
#include "core/model/current_scene.h"
#include "core/model/history.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/question.h"
#include "core/system/status.h"
#include "editor/anim/animation_owner.h"
#include "editor/deform/cluster_dialogs.h"
#include "editor/fcurve_editor.h"
#include "editor/info_dialog.h"
#include "editor/matter/pick_command.h"
#include "editor/motion/commands.h"
#include "editor/motion/constrain.h"
#include "editor/ui/module.h"
#include "editor/view/pick.h"

// ---- Shapes

void vn_shapeDialog()
{
    if (__VN_Model *model = vn_modelActive()) {
        VN_dialogShapeInfo(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL));
        VN_setInterpDot(model);
    }
}

void vn_shapeKeyClick(VN_Event *event)
{
    __VN_Model *model = vn_modelActive();
    // The pick is made only if there is a model to receive the shape.
    __VN_GrafNode *picked = model ? vn_pickForSelected(static_cast<__VN_Grafport *>(event->data)) : nullptr;
    if (!model)
        return;
    if (!vn_modelOf(picked))
        return VN_displayStatusError("You need to pick a model.");
    VN_flashObject(picked, /*unused=*/0);
    // The active model gets the key, and the picked one serves as its shape.
    vn_itemSetShapeKey(model, VN_GRAF_MODEL, vn_modelOf(picked));
    VN_sceneRefresh();
}

void vn_shapeInterpolation(int kind)
{
    if (__VN_Model *model = vn_modelActive()) {
        // The history must store the old interpolation before it is overwritten. The geometry is
        // then marked as changed, since the blend between shapes gives other points.
        vn_modelSaveHistoryBlending(model);
        model->shapeInterp = int16_t(kind);
        vn_modelMarkChanged(model, VN_CHANGED_GEOMETRY);
        VN_setInterpDot(model);
        VN_sceneRefresh();
    }
}

// ---- Clusters

void vn_clusterDialog()
{
    __VN_GrafNode *node = nullptr;
    // `node` is used below without a further check, which holds because exactly one model was
    // counted.
    if (vn_countSelectedModels(&node) != 1)
        return displayStatusWarning("One model must be selected.");
    vn_setPartShown(VN_SHOWN_TAGS, /*on=*/1);
    VN_dialogClusterInfo(node);
    VN_setInterpDot(vn_modelOf(node));
}

void vn_saveClusterKey()
{
    __VN_Model *model = vn_modelActive();
    if (!model)
        return;
    VN_modelSaveHistoryGeometry(VN_findGlData(vn_currentGrafList(), model, VN_GRAF_MODEL),
                                VN_GEOTARGET_WITH_CLUSTERS); // the first key stores the original points
    // Counts up from -3, so REPLACED is -2 and FAILED is -1. Results from 0 on are numbers of
    // keys.
    enum : int { CANCELLED = -3, REPLACED, FAILED };
    const int key = vn_clusterAddKey(model);
    // The negative results must be handled before the last message, which prints the result as a
    // key number.
    if (key == FAILED)
        return VN_displayStatusError("Cannot save cluster key");
    if (key == CANCELLED)
        return;
    if (key == REPLACED)
        VN_displayStatus("Cluster replaced");
    else
        vn_printMessage(VN_SEVERITY_STATUS, "Cluster key %d has been added.", key);
    VN_setInterpDot(model);
}

void vn_deleteClusterAnimation()
{
    __VN_Model *model = vn_modelActive();
    // The question is put only if there are clusters to lose, and any answer but 0, "Ok", stops
    // here. Without clusters the call below fails and leads to the error.
    if (!model || (model->klusters && vn_dialogAskLoss("You will lose all your cluster animation...", "",
                                                       "Delete anyway?", "Ok", "Cancel") != 0))
        return;
    if (!vn_modelDeleteAllClusterAnim(model))
        return VN_displayStatusError("No model cluster");
    VN_sceneRefresh();
    VN_setInterpDot(model);
}

void vn_clusterInterpolation(int kind)
{
    __VN_Model *model = vn_modelActive();
    const kluster *active = model ? VN_klusterGetActive(model) : nullptr;
    if (!model)
        return;
    // The interpolation is stored in the animation of the active cluster, so a cluster without
    // animation has no place for it.
    if (!active || !active->anim)
        return VN_displayStatusError("No model cluster or no active cluster");
    vn_modelSaveHistoryClusters(model);
    active->anim->kind = int16_t(kind);
    VN_setInterpDot(model);
    VN_sceneRefresh();
}

// Goes to the next key if `next` is nonzero, otherwise to the previous one. A negative result
// means there is no key to go to.
void vn_stepClusterKey(int next)
{
    __VN_Model *model = vn_modelActive();
    if (!model)
        return;
    const int key = next ? vn_clusterNextKey(model) : vn_clusterPreviousKey(model);
    if (key < 0)
        return VN_displayStatusError("No cluster key or no active cluster");
    vn_printMessage(VN_SEVERITY_STATUS, "Cluster key %d.", key);
}

void vn_deleteClusterKey()
{
    __VN_Model *model = vn_modelActive();
    if (!model)
        return;
    const int key = vn_clusterDeleteKey(model);
    if (key < 0)
        return VN_displayStatusError("Cannot remove cluster key");
    // The names of the weight curves are updated after the key is gone, so that they fit the keys
    // that are left.
    VN_updateWeightFcvNames(vn_elementOf(VN_klusterGetActive(model)), VN_RELGR_GEOM, VN_ATTR_CLUSTER_WEIGHTS);
    vn_printMessage(VN_SEVERITY_STATUS, "Cluster key %d has been removed.", key);
    VN_sceneRefresh();
}

// ---- Lattices

static bool hasKeys(__VN_Model *model, bool branch)
{
    // A model without an element for its lattice counts as having no keys.
    __VN_Elem *elem = VN_edGetElemFromLattice(model, branch, nullptr);
    return elem && VN_edFindFcv(elem, VN_RELGR_GEOM,
                                branch ? VN_ATTR_BRANCH_LATTICE_KEYS : VN_ATTR_NODE_LATTICE_KEYS);
}

// Returns the selected model if its node lattice or, failing that, its branch lattice has keys. Otherwise tells the
// user and returns null.
static __VN_Model *selectedWithLatticeKeys(int *branch)
{
    __VN_Model *model = vn_modelActive();
    if (!model)
        return nullptr;
    // Separates a model without any lattice from one whose lattices have no keys, as each gets its
    // own message.
    if (!vn_modelHasActiveLattice(model) && !model->nbNodeLat && !model->nbBranchLat) {
        VN_displayStatusError("No lattice on the model");
        return nullptr;
    }
    *branch = !hasKeys(model, /*branch=*/false);
    // `*branch` is 0 if the node lattice has keys, and this check then repeats the first.
    // Otherwise it is 1 and the branch lattice is tested. If both have keys, the node lattice is
    // used.
    if (hasKeys(model, *branch))
        return model;
    VN_displayStatusError("No model lattice keys.");
    return nullptr;
}

void vn_stepLatticeKey(int next)
{
    int branch = 0;
    __VN_Model *model = selectedWithLatticeKeys(&branch);
    // Without a model the key is -1 too. The user has already been told by then, so the function
    // just returns.
    const int key = model ? vn_modelSetLattice(model, next, branch) : -1;
    if (key < 0)
        return;
    vn_printMessage(VN_SEVERITY_STATUS, "Model lattice key # %d", key);
}

void vn_deleteLatticeKey()
{
    int branch = 0;
    __VN_Model *model = selectedWithLatticeKeys(&branch);
    if (!model)
        return;
    const int key = vn_latticeRemoveKey(model, branch);
    // Key 0 can't be removed, and a negative result reports that.
    if (key < 0)
        return VN_displayStatusError("Cannot remove key # 0.");
    vn_printMessage(VN_SEVERITY_STATUS, "Model lattice key # %d has been removed.", key);
    VN_sceneRefresh();
}

// ---- Boxes

static void setBox(__VN_Model *model, bool on)
{
    model->bboxDisp = on;
    // The bounds are computed anew whether the box is switched on or off.
    VN_modelComputeBounding(model);
}

void vn_boxWithNewBounds(int on)
{
    if (__VN_Model *model = vn_modelActive())
        setBox(model, on);
    VN_sceneRefresh();
}

void vn_boxAllWithNewBounds(int on)
{
    __VN_GrafNode *node = nullptr;
    // The search starts from null and moves `node` on until the list ends. The selection plays no
    // part, and nodes that aren't models are passed over.
    while (VN_nextGrafnode(vn_currentGrafList(), &node))
        if (__VN_Model *model = vn_modelOf(node))
            setBox(model, on);
    // One redraw after the loop serves all the models.
    VN_sceneRefresh();
}
