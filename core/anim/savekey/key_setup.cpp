// Save key for a model's deformations and dynamics, and for the scene's fog.

#include "core/anim/savekey.h"
#include "core/anim/savekey/keying.h"
#include "core/database/relation_types.h"
#include "core/database/sceneelem.h"
#include "core/deform/fitting.h"
#include "core/matter/render/rencontrol.h"
#include "core/model/model.h"

// Makes keys for a model's fittings and dynamics and for the scene's fog by handing lists of
// attributes to vn_keyAttributes. The model commands go through keyModel, which drops a null model
// and finds its element, while the fog commands use the scene's element.
static void keyModel(__VN_Model *model, std::initializer_list<int> attributes)
{
    if (model)
        vn_keyAttributes(vn_elementOf(model), model, attributes);
}

void vn_savekeyFitAll(__VN_Model *model, int branch)
{
    // `branch` has to select the same kind here and in the relation below. A null model gives a
    // null fitting, and then, as for an inactive one, no key is made and no message shown.
    const VN_SplFitting *fitting = !model ? nullptr : branch ? model->branchSplFit : model->nodeSplFit;
    if (fitting && fitting->active)
        keyModel(model, {branch ? VN_REL_BRANCH_CURVE_FITTING : VN_REL_NODE_CURVE_FITTING});
}

void vn_savekeyPFitAll(__VN_Model *model, int branch)
{
    const VN_PtchFitting *fitting = !model ? nullptr : branch ? model->branchPtchFit : model->nodePtchFit;
    if (fitting && fitting->active)
        keyModel(model, {branch ? VN_REL_BRANCH_SURFACE_FITTING : VN_REL_NODE_SURFACE_FITTING});
}

void VN_savekeyDynamicSetup(__VN_Model *model)
{
    keyModel(model, {VN_ATTR_ROOT_ATTACHED});
}

void VN_savekeyPhysicalProps(__VN_Model *model)
{
    keyModel(model, {VN_ATTR_MODEL_ELASTICITY, VN_ATTR_STATIC_FRICTION, VN_ATTR_KINETIC_FRICTION});
}

void VN_depthFadingSaveKey()
{
    // For the scene's element the values are in its render control, so VN_defaultControl is passed
    // as the object.
    vn_keyAttributes(VN_edGetElemFromScene(nullptr), &VN_defaultControl,
                     {VN_ATTR_FADE_START, VN_ATTR_FADE_STOP, VN_ATTR_FADE_COLOUR, VN_ATTR_FADE_TRANSPARENCY});
}

void VN_layerFogSaveKey()
{
    vn_keyAttributes(VN_edGetElemFromScene(nullptr), &VN_defaultControl,
                     {VN_ATTR_FOG_START, VN_ATTR_FOG_STOP, VN_ATTR_FOG_COLOUR, VN_ATTR_FOG_DENSITY,
                      VN_ATTR_FOG_BASE, VN_ATTR_FOG_THICKNESS});
}
