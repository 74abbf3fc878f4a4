// Copies or instances of the selected models, each where the animation has the model at one time.

#include "core/anim/plot_run.h"
#include "core/database/elemdict.h"
#include "core/graphic/graflist.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/kinematics/inverse_kinematics.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/instance.h"
#include "core/model/model.h"
#include "core/model/scene_valid.h"
#include "core/system/settings.h"
#include "core/ui/status.h"
#include "core/view/view.h"

// The nodes are gathered before copying starts, since the copies go into the same list and would
// otherwise be walked too. Members of a selected branch are included, so that they are checked as
// well. A null list gives an empty result.
static std::vector<__VN_GrafNode *> selectedModelNodes(VN_GrafList *list)
{
    std::vector<__VN_GrafNode *> found;
    for (__VN_GrafNode *node = list ? list->first : nullptr; node; node = node->next)
        if (node->selected != VN_SELECTED_NOT && (vn_graftypeIsModel(node->type)))
            found.push_back(node);
    return found;
}

// Returns null if the model may be copied, otherwise the text for the status line. The chain is
// checked first, so a model that fails both checks is reported as part of a chain.
static const char *whyNotCopied(const __VN_GrafNode *node)
{
    auto *model = static_cast<__VN_Model *>(node->data);
    if (vn_modelIsSkeletonPart(model) && !VN_skeValidateCopyDelete(model, node->selected))
        return "A part of a chain cannot be duplicated";
    if (vn_modelHasBodies(model) && !VN_dynaPhyPropsValidateCopyDelete(model, node->selected, 1))
        return "Would lead to an invalid Physical Properties configuration";
    return nullptr;
}

// How copies hang together: under a new null, or where their models do
namespace
{
struct Grouping {
    int link, always, roots;
    __VN_GrafNode *null;
};
} // namespace

// Fewer than two copies, or connectionTo 0, need no null. With 5 copies, connectionTo 1 gives link
// 1, always 1 and a null; connectionTo 2 without createNull gives link 1 and no null, so the
// copies go where their models are.
static Grouping groupCopies(VN_GrafList *list, int copies)
{
    Grouping group = {VN_glbDuplic.connectionTo == 2, 0, 0, nullptr};
    if (copies < 2 || VN_glbDuplic.connectionTo == 0)
        return group;

    group.always = VN_glbDuplic.connectionTo == 1;
    group.roots = VN_glbDuplic.connectionTo == 2 && VN_glbDuplic.createNull;
    // The null has to exist before the first copy is made, because it is handed to each one. The
    // caller deletes it if nothing was put below it.
    if (group.always || group.roots)
        group.null = VN_graflistAddData(list, VN_modelAllocate("null"), VN_GRAF_MODEL, 0);
    group.link = 1;
    return group;
}

static __VN_GrafNode *copyModel(__VN_GrafNode *node, const Grouping &group, int instance)
{
    auto *model = static_cast<__VN_Model *>(node->data);
    __VN_GrafNode *copy =
        VN_duplicAndConnectGrafnode(node, group.null, model, {}, {}, {}, node->selected, group.link,
                                    group.always, group.roots, 0, 0, 0, instance);
    // An instance of an instance is related to the master, so that instances don't form chains.
    if (copy && instance)
        VN_instSetRelation(static_cast<__VN_Model *>(copy->data),
                           model->role == VN_ALGO_INSTANCE ? VN_modelMasterFromInstance(model) : model);
    return copy;
}

void VN_duplicateFromAnim(float step, int instance)
{
    VN_GrafList *list = vn_currentGrafList();
    const std::vector<__VN_GrafNode *> nodes = selectedModelNodes(list);
    // The whole selection is checked before the first copy, so one refused model leaves the scene
    // as it was. Instances skip these checks.
    for (const __VN_GrafNode *node : nodes)
        if (const char *reason = instance ? nullptr : whyNotCopied(node)) {
            displayStatusWarning(reason);
            return;
        }
    if (nodes.empty()) {
        displayStatusWarning("An object must be selected.");
        return;
    }

    // Start 0, end 10 and step 5 give 3 steps, at frames 0, 5 and 10. With step 0, nbCopies copies
    // are made at the start frame.
    const VN_PlotSteps steps(VN_glbDuplic.startFrame, VN_glbDuplic.endFrame, step, VN_glbDuplic.nbCopies);
    const Grouping group = groupCopies(list, steps.count);
    __VN_GrafNode *last = nullptr;
    bool hadFather = false;
    {
        // The inner block ends the run before the null and the selection are dealt with, so the
        // progress display is closed and the present frame is back by then.
        VN_PlotRun run(VN_PLOT_NONE, "Duplicating selection, please wait...");
        for (int i = 0; i < steps.count && run.evaluate(steps.at(i), steps.start, steps.last()); ++i)
            for (__VN_GrafNode *node : nodes) {
                if (node->selected == VN_SELECTED_MEMBER) // copied with its branch
                    continue;
                // A model with a father is left out when instances are made, but the others still
                // get theirs. The message waits until after the loop, so it comes once and not for
                // each step.
                if (instance && static_cast<__VN_Model *>(node->data)->father)
                    hadFather = true;
                else if (__VN_GrafNode *copy = copyModel(node, group, instance))
                    last = copy;
            }
    }

    if (hadFather)
        displayStatusWarning("Can only create instances from ROOT models.");
    // A null that has received copies becomes the selection in place of the last copy. An empty
    // one is removed again.
    if (group.null && group.null->nbSub > 0)
        last = group.null;
    else if (group.null)
        VN_graflistDeleteGrafnode(list, group.null);
    if (last)
        VN_selectGrafnode(list, last, VN_SELECT_NODE);
    VN_dynamicChainsUpdate();
    vn_checkScene();
    VN_refreshAll(1);
}
