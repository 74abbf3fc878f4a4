/*
 * Turns a click or the current selection into the nodes and models that a command works on, and
 * gives the user feedback about them. The selection itself is kept as flags in the nodes of the
 * scene. vn_selectedNodes collects these nodes in a new vector, from which the functions for
 * models pick theirs, so a caller can change the flags while it goes through the result. The
 * vectors hold plain pointers and don't own the nodes.
 */
#include "editor/matter/pick_command.h"

#include "core/deform/metaball.h"
#include "core/model/current_scene.h"
#include "core/model/model.h"
#include "core/model/view.h"
#include "core/system/errors.h"
#include "core/system/event.h"
#include "core/system/process.h"
#include "core/system/status.h"
#include "editor/ui/event.h"
#include "editor/view/draw_list.h"
#include "editor/view/pick.h"
#include "editor/view/refresh.h"
#include "platform/gl/gl.h"

__VN_GrafNode *vn_pickNode(VN_Event *event, VN_GrafType type, const char *otherwise)
{
    __VN_GrafNode *node = event ? VN_gLSelect(static_cast<__VN_Grafport *>(event->data)) : nullptr;
    // A click on nothing returns null without a message. The message is for a node of another
    // type.
    if (!node || node->type == type)
        return node;

    VN_displayStatusMessage(otherwise);
    return nullptr;
}

void vn_flashNodes(const std::vector<__VN_GrafNode *> &nodes)
{
    if (VN_standaloneRenderer)
        return;

    // Use the second selection colour, as the first one looks almost like unselected lines.
    vn_showNodes(/*highlight=*/2, nodes);
    // The swap brings the highlighted nodes to the screen, and the refresh after the pause removes
    // them.
    gl::swapbuffers();
    vn_letUserLook(0.5f);
    VN_refreshSystem(/*view=*/nullptr, /*list=*/nullptr,
                     VN_REFRESH_CLEAR | VN_REFRESH_GHOSTED | VN_REFRESH_SWAP);
}

std::vector<__VN_GrafNode *> vn_selectedNodes()
{
    std::vector<__VN_GrafNode *> nodes;
    __VN_GrafNode *node = nullptr;
    while (VN_nextGrafnode(vn_currentGrafList(), &node))
        if (VN_grafNodeIsSelected(node))
            nodes.push_back(node);
    return nodes;
}

int vn_countSelectedModels(__VN_GrafNode **last)
{
    *last = nullptr;
    int count = 0;
    for (__VN_GrafNode *node : vn_selectedNodes())
        if (vn_modelOf(node)) {
            *last = node;
            ++count;
        }
    return count;
}

std::vector<__VN_Model *> vn_selectedForLooks()
{
    std::vector<__VN_Model *> models;
    bool isRefused = false;
    for (__VN_GrafNode *node : vn_selectedNodes()) {
        __VN_Model *model = vn_modelOf(node);
        if (!model)
            continue;
        if (model->type != VN_MODELTYPE_METABALL) {
            models.push_back(model);
            continue;
        }
        // A metaball is never returned itself. If its system is selected too, the system stands
        // for it and there is no warning. Otherwise one warning is given after the loop, however
        // many metaballs were passed over.
        __VN_Model *system = VN_metaballGetParentSystem(static_cast<VN_Metaball *>(model->definition));
        isRefused |=
            !system || !VN_grafNodeIsSelected(VN_findGlData(vn_currentGrafList(), system, VN_GRAF_MODEL));
    }
    if (isRefused)
        VN_statusDisplayMessage("In meta-clay, only meta-systems can have materials", VN_SEVERITY_WARNING);
    return models;
}

void vn_tellEqualMaterials(int count)
{
    if (count > 1)
        vn_printMessage(VN_SEVERITY_MESSAGE, "%d materials now: \"Materials, Merge All\" joins them.", count);
}
