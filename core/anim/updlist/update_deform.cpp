// Deformers of a model at a time. They work on its geometry one after the other; a last step finishes it.

#include <algorithm>
#include <utility>

#include "core/anim/element_anim.h"
#include "core/anim/fcurve_types.h"
#include "core/anim/updlist/update_node.h"
#include "core/database/elemdict.h"
#include "core/database/relation_types.h"
#include "core/database/reldict.h"
#include "core/database/sceneelem.h"
#include "core/deform/envelope.h"
#include "core/deform/fitting.h"
#include "core/deform/lattice.h"
#include "core/deform/metaball.h"
#include "core/deform/metaball_engine.h"
#include "core/geometry/mesh.h"
#include "core/model/model.h"
#include "core/qstretch/quick_stretch.h"
#include "core/system/settings.h"

static VN_UpdPostInfo postOf(bool branch)
{
    return branch ? VN_UPDPOST_BRANCH : VN_UPDPOST_NODE;
}

// --- envelopes

// A skin that is switched off shows its own geometry, as a copy where other deformers follow.
static void switchOff(__VN_Model *model)
{
    VN_envelopDispDef(model);
    if (vn_modelHasDeformer(model) || VN_quickStretchActive(model) || model->latdep != model ||
        model->nbCus > 0)
        VN_envelopCopyDef(model, 1);
}

void vn_animEnvelopeUpdate(VN_UpdNode *node, float)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    if (!model || node->nbInputs == 0 || model->envRole < VN_ENV_LOCAL || model->envRole > VN_ENV_FLEXIBLE)
        return;
    if (!node->active || !node->inputs[0].active) {
        switchOff(model);
        return;
    }
    if (!VN_glbAnim.envOptim) {
        VN_envelopCompUpdate(model);
        return;
    }

    __VN_Model *root = VN_envelopSkelRoot(model);
    if (!root)
        return;
    const int global = model->envRole == VN_ENV_GLOBAL || model->envRole == VN_ENV_RIGID;
    if (!(root->flags & VN_MARK_SKELETON_CHANGED))
        VN_envSkelSetFlag(model, root, 0, global);
    if (model->nbdef > 1 || model->clusterAnim || VN_envelopNeedUpdate(model, root, 0, global))
        VN_envelopCompUpdate(model);
}

// --- lattices

void vn_animLatticeParamUpdate(VN_UpdNode *node, float time)
{
    auto *lattice = static_cast<VN_Lattice *>(node->object);
    fcurve *fcv = vn_firstCurve(node);
    if (lattice && fcv)
        lattice->keyValue = VN_fcurveValue(fcv, time, 1);
}

void vn_animLatticeUpdate(VN_UpdNode *node, VN_UpdPostInfo *post)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    const auto *working = node->nbInputs > 0 && node->inputs[0].chapter == VN_cid.id[VN_CHAP_LATTICES]
                              ? static_cast<const VN_Lattice *>(node->inputs[0].object)
                              : nullptr;
    const bool branch = node->relation != VN_REL_NODE_LATTICE;
    __VN_Elem *elem = model && working ? VN_edGetElemFromLattice(model, branch, nullptr) : nullptr;
    if (!elem)
        return;

    VN_Lattice **lattices = branch ? model->branchLat : model->nodeLat;
    const int last = (branch ? model->nbBranchLat : model->nbNodeLat) - 1;
    if (!lattices || last < 0)
        return;
    *post = postOf(branch);
    if (last < 1 ||
        !VN_edFindFcv(elem, VN_RELGR_GEOM, branch ? VN_ATTR_BRANCH_LATTICE_KEYS : VN_ATTR_NODE_LATTICE_KEYS))
        return;

    // Key k, from 1, is shown at the value k - 1.
    const int whole = int(std::clamp(working->keyValue, -1e6f, 1e6f));
    VN_latticeInterpolate(lattices[0], working->keyValue - float(whole),
                          lattices[std::clamp(whole + 1, 1, last)], lattices[std::clamp(whole + 2, 1, last)]);
}

// --- fittings and waves

void vn_animSplFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    const bool branch = node->relation != VN_REL_NODE_CURVE_FITTING;
    VN_SplFitting *fitting = !model ? nullptr : branch ? model->branchSplFit : model->nodeSplFit;
    if (!fitting)
        return;

    *post = postOf(branch);
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = vn_drivenValue(node, fcv, time);
        // Curves of the node or of the branch: either will do.
        for (const int first : {VN_FCV_NODE_CURVE_FITTING_SCALING_X, VN_FCV_BRANCH_CURVE_FITTING_SCALING_X}) {
            vn_setComponent(&fitting->scaling, fcv->type, first, fcv->nbKeys > 0 ? value : 1.0f);
            if (fcv->type == first + 3)
                fitting->rotation = vn_radians(value);
            vn_setComponent(&fitting->translation, fcv->type, first + 4, value);
        }
    });
    VN_fittingUpdateMatrix(fitting);
}

void vn_animPtchFittingUpdate(VN_UpdNode *node, float time, VN_UpdPostInfo *post)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    const bool branch = node->relation != VN_REL_NODE_SURFACE_FITTING;
    VN_PtchFitting *fitting = !model ? nullptr : branch ? model->branchPtchFit : model->nodePtchFit;
    if (!fitting)
        return;

    *post = postOf(branch);
    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = vn_drivenValue(node, fcv, time);
        for (const int first :
             {VN_FCV_NODE_SURFACE_FITTING_SCALING_X, VN_FCV_BRANCH_SURFACE_FITTING_SCALING_X}) {
            vn_setComponent(&fitting->scaling, fcv->type, first, fcv->nbKeys > 0 ? value : 1.0f);
            vn_setComponent(&fitting->rotation, fcv->type, first + 3, vn_radians(value));
            vn_setComponent(&fitting->translation, fcv->type, first + 6, value);
        }
    });
    VN_pfittingUpdateMatrix(fitting);
}

void vn_animWaveDeformUpdate(VN_UpdNode *node, VN_UpdPostInfo *post)
{
    if (node->object && node->nbInputs > 0 && node->inputs[0].active)
        *post = postOf(node->relation == VN_REL_BRANCH_WAVE);
}

// --- metaballs

void vn_animMetaballUpdate(VN_UpdNode *node, float time)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    auto *ball = model && model->type == VN_MODELTYPE_METABALL ? static_cast<VN_Metaball *>(model->definition)
                                                               : nullptr;
    if (!ball)
        return;

    vn_eachCurve(node, [=](fcurve *fcv) {
        const float value = VN_fcurveValue(fcv, time, 1);
        if (fcv->type == VN_FCV_METABALL_WEIGHT) {
            ball->weight = value;
            ball->ratio = VC_ratioFromWeight(value);
        } else if (fcv->type >= VN_FCV_METABALL_FIELD1 && fcv->type <= VN_FCV_METABALL_FIELD3) {
            ball->exponents[fcv->type - VN_FCV_METABALL_FIELD1] = value;
        }
    });
    VN_metaballTouch(ball, nullptr);
}

// --- the end

void vn_animPostGeomUpdate(VN_UpdNode *node, VN_UpdPostInfo *post)
{
    auto *model = static_cast<__VN_Model *>(node->object);
    if (!model)
        return;

    switch (std::exchange(*post, VN_UPDPOST_NONE)) {
    case VN_UPDPOST_NONE:
        break;
    case VN_UPDPOST_BRANCH:
        VN_postAnimTouch(model, 1);
        break;
    case VN_UPDPOST_NODE:
        VN_postAnimTouch(model, 0);
        break;
    case VN_UPDPOST_QUICK_STRETCH:
    case VN_UPDPOST_CLUSTER_CENTRE:
        VN_modelReadjustDefinition(model);
        break;
    }
    if (model->type == VN_MODELTYPE_MESH && model->definition)
        VN_meshComputesPolygonNormal(static_cast<VN_Mesh *>(model->definition), -1);
}
