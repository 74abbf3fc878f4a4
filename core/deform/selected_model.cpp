/*
 * Finds the model that a deformer command works on, warns when something is missing, and saves
 * that model for undo. Both lookups go through the current graflist and its selection mode. The
 * save functions read lastSelected straight from that list without those checks, so a command has
 * to get its model through a lookup first.
 */
#include "core/deform/selected_model.h"

#include "core/model/current_scene.h"
#include "core/model/edited_models.h"
#include "core/model/graflist.h"
#include "core/model/history.h"
#include "core/system/question.h"
#include "core/system/status.h"

__VN_GrafNode *vn_nodeToDeform(const char *purpose)
{
    const VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return nullptr;
    // The mode counts, not the number of selected models: multiple selection is refused even with
    // one model selected.
    if (list->multiSelect) {
        VN_systemNotice(purpose, "you must be in single selection mode.", "");
        return nullptr;
    }
    if (vn_modelOf(list->lastSelected))
        return list->lastSelected;
    displayStatusWarning("A model must be selected.");
    return nullptr;
}

__VN_Model *vn_modelToDeform(const char *purpose)
{
    const __VN_GrafNode *node = vn_nodeToDeform(purpose);
    return vn_modelOf(node);
}

void vn_tellMissingLattice(bool ofBranch)
{
    displayStatusWarning(ofBranch ? "Selected model has no branch lattice."
                                  : "Selected model has no local lattice.");
}

void vn_tellMissingFitting(bool onCurve)
{
    displayStatusWarning(onCurve ? "Selected model has no such curve deformation."
                                 : "Selected model has no such surface deformation.");
}

void vn_saveDeformers()
{
    vn_modelSaveHistoryDeformers(vn_currentGrafList()->lastSelected);
}

void vn_saveBeforeFreeze(bool branch)
{
    __VN_GrafNode *node = vn_currentGrafList()->lastSelected, *each = node;
    const vn_HistoryStep step;
    vn_modelSaveHistoryDeformers(node);
    // The count includes the node itself: with nbSub 3 it runs 3, 2, 1, 0 and saves four nodes
    // along next. Without branch it starts at 0 and saves one.
    for (int nbRemaining = branch ? node->nbSub : 0; each && nbRemaining >= 0;
         --nbRemaining, each = each->next)
        VN_modelSaveHistoryGeometry(each, VN_GEOTARGET_WITH_CLUSTERS);
}
