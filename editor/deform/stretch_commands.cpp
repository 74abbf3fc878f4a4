// Commands that make missing controls of quick stretches again, and remove quick stretches.

#include <vector>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve.h"
#include "core/database/chapters.h"
#include "core/database/relation.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/model/current_scene.h"
#include "core/model/graflist.h"
#include "core/model/model.h"
#include "core/model/present_frame.h"
#include "core/model/scene_valid.h"
#include "core/system/status.h"
#include "editor/deform/stretch_models.h"

// Keeps those selected models that have a quick stretch. An empty result ends the calling command.
static std::vector<__VN_Model *> selectedStretched()
{
    const std::vector<__VN_Model *> selected = vn_selectedToStretch();
    std::vector<__VN_Model *> stretched;
    for (__VN_Model *model : selected) {
        VN_RelQSData *settings;
        if (VN_QuickStretchGetElem(model, /*index=*/nullptr, &settings))
            stretched.push_back(model);
    }
    // Warns only if there were models to look at; vn_selectedToStretch gives its own message when
    // nothing is selected.
    if (!selected.empty() && stretched.empty())
        displayStatusWarning("Select an item with QStretch first.");
    return stretched;
}

// Runs once after all models are changed, not once for each, and checks the scene before it
// evaluates the frame.
static void updateScene()
{
    vn_checkScene();
    vn_evaluatePresentFrame();
}

void VN_QuickStretchGetControl()
{
    const std::vector<__VN_Model *> models = selectedStretched();
    if (models.empty())
        return;
    bool isMade = false;
    // `|=` evaluates the call every time, so later models get their controls too. A `||` would
    // stop at the first success.
    for (__VN_Model *model : models)
        isMade |= vn_addStretchControls(model);
    // If no control was made, the scene is unchanged and needs no update.
    if (!isMade)
        return VN_displayStatusMessage("QStretch controls already exist for selected models.");
    updateScene();
}

void VN_QuickStretchRelax()
{
    const std::vector<__VN_Model *> models = selectedStretched();
    if (models.empty())
        return;
    for (__VN_Model *model : models)
        vn_removeQuickStretch(model);
    updateScene();
}
