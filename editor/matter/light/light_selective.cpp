// A selective light lights only the models in its set, or all others. The set is stored twice: as flags by the element
// indexes of the models, for the renderers, and as relations, which are saved with the scene.

#include "core/database/chapters.h"
#include "core/database/elemdict.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/matter/light.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/graflist/node_kind.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/alloc.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/matter/light.h"
#include "editor/matter/pick_command.h"
#include "editor/ui/canvas.h"
#include "editor/ui/status.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/devices.h"

// ---- Selection mode

int VN_setSelSelection()
{
    // Without a current list, node stays null and the call ends as if no light were selected.
    const VN_GrafList *list = vn_currentGrafList();
    const __VN_GrafNode *node = list ? list->first : nullptr;
    while (node &&
           !(VN_grafNodeIsSelected(node) &&
             (node->type == VN_GRAF_SPOT || node->type == VN_GRAF_POINT || node->type == VN_GRAF_INFINITE)))
        node = node->next;
    if (!node) {
        VN_displayStatusMessage("Selective light: Select a light to edit.");
        VN_statusDisplayMouse("", "", "End mode");
        return 0;
    }

    const light *lig = vn_lightOf(node);
    if (!lig->selective) {
        VN_displayStatusMessage("This is not a selective light.");
        VN_statusDisplayMouse("", "", "");
        return 0;
    }

    VN_superModeOff(/*refresh=*/1);
    VN_statusDisplayMessage("Selective light: Object selection.", VN_SEVERITY_MODE);
    VN_statusDisplayMouse("Pick node", "Pick branch", "End mode");

    // The views show the models in the set as selected.
    if (lig->selectiveCount > 0)
        for (__VN_GrafNode *shown : vn_nodes(list))
            if (const __VN_Model *model = vn_modelOf(shown))
                shown->selected = vn_lightHasListed(lig, model) ? VN_SELECTED_NODE : VN_SELECTED_NOT;
    // A set that is still empty also gives 1. The loop above is then skipped, so the models keep
    // the selection flags they had.
    return 1;
}

// Flips one model in the set and shows the result at its node. A branch is flipped model by model,
// not brought to one common state: if A is listed and B isn't, a click on their branch takes A out
// and puts B in.
static void toggle(light *lig, __VN_GrafNode *node, __VN_Model *model)
{
    // This must be read before the set changes. The same value then goes to the set and to the
    // node, so that the highlight agrees with the set.
    const bool isIncluded = !vn_lightHasListed(lig, model);
    vn_lightSetListed(lig, model, isIncluded);
    if (node)
        node->selected = isIncluded ? VN_SELECTED_NODE : VN_SELECTED_NOT;
}

static void toggleNamedSelection(light *lig, __VN_GrafNode *selection)
{
    int chapter, index;
    VN_ElemDict *dict = vn_currentDict();
    // The call also fills in chapter and index, but only the element is needed here.
    const __VN_Elem *elem = dict ? VN_elemdictFindElemFromGrafNode(selection, &chapter, &index) : nullptr;
    if (!elem)
        return;

    // A member without data has no model to toggle. A member without a node is still toggled, and
    // just its highlight is left out.
    for (const __VN_Elem *member :
         vn_relationTargets(dict, elem, VN_RELGR_PARAM, VN_REL_SELECTION_MEMBER, chapters::models))
        if (member->data)
            toggle(lig, member->grafNode, vn_modelOf(member));
}

// Handles one click in selection mode. The result tells whether there is a selective light to
// edit, not whether the click hit something: a click beside the models gives 1 as well.
int VN_selectiveLightHandler(VN_Event *event)
{
    // This runs again at each click and marks the models from the set before one is toggled. It
    // gives new flags to nodes with a model only, so the light stays selected and is found again
    // below.
    if (!event || !VN_setSelSelection())
        return 0;

    // If several lights are selected, the last one is edited.
    light *lig = nullptr;
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList()))
        if (VN_grafNodeIsSelected(node) && vn_graftypeIsLight(node->type))
            lig = vn_lightOf(node);
    if (!lig || !lig->selective)
        return 0;

    __VN_GrafNode *picked = VN_gLSelect(static_cast<__VN_Grafport *>(event->data));
    if (!picked || (!vn_graftypeIsModel(picked->type) && picked->type != VN_GRAF_SELECTION))
        return 1;

    if (picked->type == VN_GRAF_SELECTION) {
        toggleNamedSelection(lig, picked);
    } else {
        // The list holds a branch as one run: the picked node and then its nbSub parts. With nbSub
        // = 2, remaining goes 2, 1, 0 and three nodes are toggled. For another button it starts at
        // 0, so only the picked node is.
        const bool isBranch = event->code == gl::MIDDLEMOUSE;
        int remaining = isBranch ? picked->nbSub : 0;
        for (__VN_GrafNode *node = picked; node && remaining >= 0; node = node->next, --remaining)
            toggle(lig, node, vn_modelOf(node));
    }
    return 1;
}

// ---- Add or remove the selected models by a click on the light

static void flash(__VN_GrafNode *lightNode)
{
    if (VN_standaloneRenderer)
        return;

    // Nothing is swapped here. vn_flashNodes draws the light too, swaps the buffers and redraws
    // the views after a pause, so the light and its models appear together.
    VN_myclearSelect();
    VN_foolDisplay(vn_currentGrafList(), /*bothBuffers=*/0, /*highlight=*/2,
                   /*node=*/nullptr); // shows the models
    vn_flashNodes({lightNode});
}

// Works the other way round from the handler above: the models are selected first, and the click
// names the light. It gives the models a fixed state instead of flipping them. A mode other than
// VN_SELECTIVE_ADD removes.
void VN_selLightHandler(VN_Event *event, int mode)
{
    const auto isLight = [](const __VN_GrafNode *node) {
        return vn_kindOfNode(node->type) == VN_CHAP_LIGHTS;
    };
    __VN_GrafNode *picked =
        event ? vn_pickForSelected(static_cast<__VN_Grafport *>(event->data), isLight) : nullptr;
    if (!picked || !isLight(picked))
        return;

    light *lig = vn_lightOf(picked);
    if (!lig->selective) {
        VN_displayStatus("Not a selective light");
        return;
    }

    VN_displayStatus("");
    const bool isAdding = mode == VN_SELECTIVE_ADD;
    bool hasModels = false;
    for (const __VN_GrafNode *node : vn_nodes(vn_currentGrafList())) {
        if (node->selected == VN_SELECTED_NOT || !vn_graftypeIsModel(node->type))
            continue;

        __VN_Model *model = vn_modelOf(node);
        // The flags end at selectiveCount, so when removing, a model beyond them can't be in the
        // set. With a count of 10, element 12 doesn't count as a model to remove. When adding, any
        // selected model counts.
        hasModels |= isAdding || (model->elem >= 0 && model->elem < lig->selectiveCount);
        vn_lightSetListed(lig, model, isAdding);
    }

    if (hasModels)
        flash(picked);
    else
        VN_displayStatus("No selected models");
}
