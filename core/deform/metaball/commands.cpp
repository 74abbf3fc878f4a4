// Commands that create systems and balls, and find the selected system.

#include "core/deform/metaball.h"
#include "core/deform/metaball/balls.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/parenting.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/status.h"

// The search begins at the model itself, so a system's own model gives its system. A null model or
// one outside any system gives null.
static VN_MetaSystem *systemAbove(const __VN_Model *model)
{
    while (model && model->type != VN_MODELTYPE_META_SYSTEM)
        model = model->father;
    return model ? static_cast<VN_MetaSystem *>(model->definition) : nullptr;
}

// Counts different systems. Nodes of the same system must be added one after the other.
struct Systems {
    int count = 0;
    VN_MetaSystem *last = nullptr;

    void add(VN_MetaSystem *system)
    {
        // Only the last system is compared: A, A, B counts 2, but A, B, A would count 3. Null,
        // from a ball outside any system, is not counted.
        if (!system || system == last)
            return;
        last = system;
        ++count;
    }
};

__VN_Model *vn_newMetaSystemModel()
{
    VN_MetaSystem *system = VN_metaSystemAllocate();
    if (!system)
        return nullptr;

    system->owner = VN_modelAllocate("meta");
    // Links both ways: `owner` leads from the system to its model, `definition` from the model
    // back to the system.
    VN_modelAddDefinition(system->owner, VN_MODELTYPE_META_SYSTEM, system);
    return system->owner;
}

__VN_Model *vn_newMetaballModel()
{
    __VN_Model *model = VN_modelAllocate("ball");
    VN_Metaball *ball = VN_metaballAllocate(model);
    if (ball)
        VN_modelAddDefinition(model, VN_MODELTYPE_METABALL, ball);
    return ball ? model : nullptr;
}

static VN_MetaSystem *addSystem(bool select)
{
    VN_GrafList *list = vn_currentGrafList();
    __VN_Model *model = list ? vn_newMetaSystemModel() : nullptr;
    if (!model)
        return nullptr;

    VN_graflistAddData(list, model, VN_GRAF_MODEL, select);
    return static_cast<VN_MetaSystem *>(model->definition);
}

// Selected nodes outrank the rest. With three systems and one ball selected, `selected.count` is 1
// and that ball's system is returned. With nothing selected, a lone system in the scene is enough.
VN_MetaSystem *VN_getActiveMetaSystem(int create)
{
    Systems selected, others;
    VN_GrafList *list = vn_currentGrafList();
    for (const __VN_GrafNode *node : vn_nodes(list)) {
        const __VN_Model *model = vn_modelOf(node);
        if (!model)
            continue;
        const bool isSystem = model->type == VN_MODELTYPE_META_SYSTEM;
        if (VN_grafNodeIsSelected(node)) {
            if (isSystem || model->type == VN_MODELTYPE_METABALL)
                selected.add(systemAbove(model));
        } else if (isSystem) {
            others.add(systemAbove(model));
        }
    }

    const Systems &candidates = selected.count ? selected : others;
    if (candidates.count == 1)
        return candidates.last;
    // Creates only if there is no system at all; with several to choose from, `create` doesn't
    // help and the result is null.
    if (candidates.count == 0 && create)
        return addSystem(/*select=*/false);

    VN_statusDisplayMessage(selected.count ? "Too many metaball system selected"
                            : others.count ? "There are many metaball systems, select one"
                                           : "There is no metaball system.",
                            VN_SEVERITY_WARNING);
    return nullptr;
}

void VN_metaballAddInSystem(__VN_GrafNode *ball, VN_MetaSystem *system)
{
    if (!system)
        system = VN_getActiveMetaSystem(/*create=*/1);
    // Joining works on nodes, so the node of the system's model is looked up in the current list.
    // If it isn't there, the ball keeps its place.
    __VN_GrafNode *father =
        system ? VN_findGlData(vn_currentGrafList(), system->owner, VN_GRAF_MODEL) : nullptr;
    if (father)
        vn_modelJoinInPlace(father, ball);
}

void VN_addMetaSystem()
{
    vn_unselectAll();
    addSystem(/*select=*/true);
}

void VN_addMetaball()
{
    VN_GrafList *list = vn_currentGrafList();
    if (!list)
        return;

    // The selection tells which system gets the ball, so the system is found before the selection is cleared.
    VN_MetaSystem *system = VN_getActiveMetaSystem(/*create=*/1);
    vn_unselectAll();
    __VN_Model *model = vn_newMetaballModel();
    __VN_GrafNode *node = model ? VN_graflistAddData(list, model, VN_GRAF_MODEL, VN_ADD_SELECTED) : nullptr;
    // The ball stays in the scene even if no system was found. A null system must not be passed
    // on, since VN_metaballAddInSystem would then search again, now without the former selection.
    if (system && node)
        VN_metaballAddInSystem(node, system);
}
