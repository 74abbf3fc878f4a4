// Plots copies or instances of the selected models, each with the position that the animation gives it at one time.

#include <algorithm>
#include <vector>

#include "core/anim/fcurve.h"
#include "core/anim/key_types.h"
#include "core/anim/path/path_item.h"
#include "core/anim/plot_run.h"
#include "core/database/settings.h"
#include "core/kinematics/algo_type.h"
#include "core/kinematics/dynamics.h"
#include "core/model/current_scene.h"
#include "core/model/duplicate.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "editor/anim/plot_commands.h"
#include "editor/model/duplicate.h"
#include "editor/model/duplicate/copy_in_scene.h"

// Without icons, whose copies would add further effects to the originals
static std::vector<__VN_GrafNode *> selectedModelNodes(VN_GrafList *list)
{
    // Members of a selected branch are kept here, so that they are also checked before copying.
    // The loop that copies leaves them out.
    std::vector<__VN_GrafNode *> result;
    for (__VN_GrafNode *node : vn_nodes(list))
        if (const __VN_Model *model = vn_modelOf(node);
            model && node->selected != VN_SELECTED_NOT && model->role != VN_ALGO_CUS_ICON)
            result.push_back(node);
    return result;
}

static __VN_GrafNode *copyModel(__VN_GrafNode *node, const vn_CopyGroup &group, bool instance)
{
    __VN_Model *model = vn_modelOf(node);
    // Starts empty for each node and step, so nothing carries over from one copy to the next.
    vn_CopiedTogether together;
    __VN_GrafNode *copy = vn_copyModel(
        {.node = node, .model = model, .state = node->selected, .isInstance = instance}, group, together);
    if (copy && instance)
        vn_makeInstanceOf(vn_modelOf(copy), model);
    return copy;
}

// Returns whether the model eases in or out on its path, as on all new paths. Its copies then aren't evenly spaced.
static bool easesAlongPath(const __VN_GrafNode *node)
{
    const VN_PathItem item = vn_pathItem(node->data, node->type);
    // Without a path or its curve the answer is false. Otherwise a single key with an
    // interpolation above VN_INTERP_LINEAR is enough, which relies on the order of that enum.
    const fcurve *curve = item && *item.path ? vn_pathItemCurve(item, item.kind->path) : nullptr;
    return curve && std::any_of(curve->keys, curve->keys + curve->nbKeys,
                                [](const VN_Fcvkey &key) { return key.interp > VN_INTERP_LINEAR; });
}

void VN_duplicateFromAnim(float step, int instance)
{
    VN_GrafList *list = vn_currentGrafList();
    const std::vector<__VN_GrafNode *> nodes = selectedModelNodes(list);
    // Checks all nodes before the first copy is made, so that a refusal leaves the scene as it
    // was. Instances skip this check.
    for (const __VN_GrafNode *node : nodes)
        if (const char *reason = instance ? nullptr : vn_whyNotCopied(node)) {
            displayStatusWarning(reason);
            return;
        }
    if (nodes.empty()) {
        displayStatusWarning("An object must be selected.");
        return;
    }

    const VN_PlotSteps steps(VN_glbDuplic.startFrame, VN_glbDuplic.endFrame, step, VN_glbDuplic.nbCopies);
    const vn_CopyGroup group = vn_groupCopies(list, steps.count);
    __VN_GrafNode *last = nullptr;
    bool hadFather = false;
    {
        VN_PlotRun run(VN_PLOT_NONE, "Duplicating selection, please wait...");
        // The time is the outer loop, so each step is evaluated once for all nodes: 5 steps with 2
        // root models give up to 10 copies. The nodes were collected before, so new copies aren't
        // copied in turn.
        for (int i = 0; i < steps.count && run.evaluate(steps.at(i), steps.start, steps.last()); ++i)
            for (__VN_GrafNode *node : nodes) {
                if (node->selected == VN_SELECTED_MEMBER) // the copy of its branch includes it
                    continue;
                // Only noted here, so that the user gets one warning after the run, not one for
                // each model and step.
                if (instance && vn_modelOf(node)->father)
                    hadFather = true;
                else if (__VN_GrafNode *copy = copyModel(node, group, instance))
                    last = copy;
            }
    }

    // Two copies have a single gap between them, so uneven spacing can show only from three on.
    if (last && steps.count > 2 && std::ranges::any_of(nodes, easesAlongPath))
        VN_displayStatusMessage("For even copies, first make the F-curve \"Path\" linear.");
    if (hadFather)
        displayStatusWarning("Can only create instances from ROOT models.");
    // If nothing was copied, the user keeps the selection.
    if (last)
        vn_unselectAll();
    // Also reached when the run was stopped or made no copy; `last` is then the last copy made, or
    // null.
    vn_closeCopyGroup(list, group, last);
    VN_dynamicChainsUpdate();
    vn_checkScene();
    vn_evaluatePresentFrame(); // with the copies
}
